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

/// Takes back what pages have changed, and nothing that others have changed meanwhile. The same when the program ends
/// before the dialog has its answer.
class SettingsUndo : public QObject
{
public:
    explicit SettingsUndo(const QDialog& dialog);
    ~SettingsUndo() override;

    /// When the pages are made.
    void begin() { m_known = *CLMSettings::Instance(); }
    void follow(lm::SettingsPage* page);
    void takeBack();

private:
    CLMSettings m_without = *CLMSettings::Instance(); ///< the settings as they were without these pages
    CLMSettings m_known;                              ///< after the last change of a page
    bool m_isAnswered = false;
};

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

    SettingsUndo m_undo{*this};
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
    SettingsUndo m_undo{*this};
    CLMSettings m_shown; ///< by the open windows
};
