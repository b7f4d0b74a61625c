#pragma once

#include "core/CopySettings.h"
#include "studytools/SettingsPage.h"

/// What goes along when passages are copied, and in which order.
class CLMEnhancedDlg : public lm::SettingsPage
{
    Q_OBJECT

public:
    CLMEnhancedDlg();

private:
    /// Options that the user can put in order come last.
    QWidget* makeTab(const std::vector<LMEcSettings::SettingDesc*>& options);
};
