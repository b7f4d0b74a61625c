#pragma once

#include "core/Settings.h"
#include "studytools/SettingsPage.h"

/// What links do, kind by kind.
class CLMSettingsDialogLinks : public lm::SettingsPage
{
    Q_OBJECT

public:
    CLMSettingsDialogLinks();

private:
    /// To another book, which may be read in its own window or, where it fits, in this one.
    void addBookLinks(const QString& heading, CLMLinkPolicy& policy);
};
