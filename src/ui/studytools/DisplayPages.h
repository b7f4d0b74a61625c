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
    using Color = CLMSetting<std::int32_t> CLMDocColorSettings::*;

    QWidget* makeColor(const QString& name, Color setting);
    void addLink(const QString& label, Color color, CLMSetting<LMColors::_TextDecoration>& decoration);
};
