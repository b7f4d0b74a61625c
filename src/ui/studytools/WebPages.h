#pragma once

#include "core/Settings.h"
#include "studytools/SettingsPage.h"

/// The services of the web that words and places are looked up with.
class CLMWebSettingsDialog : public lm::SettingsPage
{
    Q_OBJECT

public:
    CLMWebSettingsDialog();

private:
    void addServices(const QString& heading, const QString& explanation,
                     std::vector<CLMInternetSettings::CLMDictionary> CLMInternetSettings::*services);
};

class CLMSettingsDialogRSS : public lm::SettingsPage
{
    Q_OBJECT

public:
    CLMSettingsDialogRSS();
};

/// How passages look that other programs ask for.
class CLMSettingsDialogSmarttags : public lm::SettingsPage
{
    Q_OBJECT

public:
    CLMSettingsDialogSmarttags();
};
