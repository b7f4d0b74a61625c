#pragma once

#include "core/DocColorSettings.h"
#include "studytools/SettingsPage.h"

/// How the program's own windows look and open.
class CLMAppearanceDialog : public lm::SettingsPage
{
    Q_OBJECT

public:
    CLMAppearanceDialog();
};

/// The colours of texts and links in books.
class CLMDocColorsDialog : public lm::SettingsPage
{
    Q_OBJECT

public:
    CLMDocColorsDialog();

private:
    void addLink(const QString& label, CLMSetting<std::int32_t>& color,
                 CLMSetting<LMColors::_TextDecoration>& decoration);
};
