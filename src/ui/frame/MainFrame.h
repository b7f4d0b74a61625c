#pragma once

#include "base/DriveTimer.h"
#include "shell/MainWindow.h"
#include "shell/StudyView.h"

namespace lm
{
class Ribbon;
}

/// The program's main window, with all that the rooms have entered: ribbon, panes, status bar, and the documents that
/// were open when it was last there.
class CMainFrame : public lm::MainWindow
{
    Q_OBJECT

public:
    /// Windows and panes come back as they were last time, unless that is what keeps the program from starting: then
    /// they stand as for a new user, and the former ones are kept as a study view.
    enum class Arrangement { last, fresh };
    explicit CMainFrame(Arrangement arrangement = Arrangement::last);
    ~CMainFrame() override;

    /// A sentence for the user about each thing of last time that doesn't come back.
    QStringList GetProblems() const { return m_problems; }

    /// While it stores what was written, and asks the reader if that fails.
    bool IsClosing() const { return m_isClosing; }
    /// Closes it for the system, which may not wait until somebody answers.
    void End();

    void ShowQuickDefine(const QPoint& point, const std::string& url) override;
    void ShowMorphology(const QPoint& point, const std::string& url) override;
    void ShowHoverInfo(const QPoint& point, const std::string& url) override;
    void ShowGlossary(const QPoint& point, const std::string& url) override;
    void ShowWorkbook(const QString& path, int question) override;
    void RefreshWebServices() override;
    void ShowImageUrl(const std::string& url) override;
    void ShowMediaUrl(const std::string& url) override;

protected:
    bool event(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    void addRooms();
    void addStatusBar();
    void restoreWorkspace();
    void setWorkspaceAside();
    void followChanges();
    void saveSoon();
    /// False when the windows and their places can't be stored.
    bool saveWorkspace(bool isEnd = false);
    /// Asks the reader while that fails. False when he wants to go on.
    bool storeAtEnd();
    void showTitle();
    void addRibbon();
    void saveCommandBars();

    bool isInformationPopup() const;
    /// False when there is nothing to show.
    bool showInformation(const QPoint& point, const std::string& url);
    bool explain(const QPoint& point, const std::string& url);
    void hideLeftInformation();
    void hideInformationPopup();

    lm::Ribbon* m_ribbon = nullptr;
    CLMStudyView m_workspace; ///< as it comes back at the next start
    QStringList m_problems;
    bool m_isToldToEnd = false;
    bool m_isClosing = false;
    lm::DriveTimer m_saveTimer;
    QTimer m_leaveTimer;
    QString m_explainedAt; ///< the title of this window when the popup came
    QTimer m_ribbonTimer;
};
