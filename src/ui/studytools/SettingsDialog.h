#pragma once

#include "core/Settings.h"
#include "kit/VistaDialog.h"

class QListWidget;
class QStackedWidget;
namespace LMLibrary
{
class CLibrary;
}
namespace lm
{
class SettingsPage;
}

/// The preferences. What is changed shows at once in all open windows; Cancel takes everything back.
class CLMSettingsDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    enum Page {
        defaultBooksPage,
        shownBooksPage,
        appearancePage,
        colorsPage,
        linksPage,
        copyPage,
        webPage,
        feedsPage,
        otherProgramsPage
    };

    explicit CLMSettingsDialog(QWidget* parent, Page first = defaultBooksPage);

    void reject() override;
    void done(int result) override;

private:
    void addPage(lm::SettingsPage* page);

    const CLMSettings m_before;
    CLMSettings m_shown; ///< by the open windows
    QListWidget* m_names;
    QStackedWidget* m_pages;
    QTimer m_apply;
};

/// One page alone.
class CLMSingleCategorySettingsDlg : public CLMVistaDialog
{
    Q_OBJECT

public:
    CLMSingleCategorySettingsDlg(QWidget* parent, const QString& title, lm::SettingsPage* page);

    void reject() override;

private:
    const CLMSettings m_before;
    CLMSettings m_shown; ///< by the open windows
};
