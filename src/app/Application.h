#pragma once

#include "app/Notices.h"
#include "app/Server.h"
#include "locations/Ids.h"

#include <QDeadlineTimer>

#include <memory>
#include <optional>

class CLMProtocolHandler;
class CLMSplash;
class CMainFrame;
class CSingleInstance;
namespace lm
{
class Bookshelf;
class StartMark;
} // namespace lm

/// The running program. It lives as long as it has a main window, another program holds the server, or a text is being
/// printed.
class CLMApp : public QObject
{
    Q_OBJECT

public:
    CLMApp();
    ~CLMApp() override;

    /// Whether a main window shows at once, or when another program asks for it.
    enum class Mode { window, automation };
    /// Until the end of the program. The arguments are books, by their full paths, and addresses.
    static int Run(CSingleInstance& instance, const QStringList& arguments, Mode mode);

private:
    int RunOnce(CSingleInstance& instance, const QStringList& arguments, Mode mode);
    /// For another start, which gets a window then. Who comes too late runs on his own.
    bool IsReady() const;
    void OpenLibrary(Mode mode);
    void OpenUserData();
    /// The main window closes, unless the reader takes that back.
    bool IsClosing() const;
    /// Installs the books, and shows the main window with the address and the books that were named one by one.
    void ProcessCommandLine(const QStringList& arguments);
    /// What a start has asked for while the main window was closing.
    void OpenNext();
    /// Or brings it to the front when there is one. What the reader has `written` in keeps the keys.
    void CreateMainWindow(const std::string& address = {}, const std::vector<lm::BookId>& books = {},
                          const QPointer<QWidget>& written = {});
    void MakeFrame();
    /// The window is built unseen, and shows once, with the first page in it.
    void ShowWithPage();
    /// A window that somebody waits for counts as one that is there.
    bool IsUsed() const;
    void EndWhenUnused();
    void End();
    void Quit();
    void SaveSettings() const;

    lm::Notices m_notices;
    CLMServer m_server;
    std::unique_ptr<lm::Bookshelf> m_books;
    std::unique_ptr<CLMProtocolHandler> m_pages;
    /// Before that begins.
    std::unique_ptr<CLMSplash> m_earlySplash;
    /// While the main window is being made.
    std::unique_ptr<CLMSplash> m_splash;
    /// Until it has stood for a while.
    std::unique_ptr<lm::StartMark> m_startMark;
    QPointer<CMainFrame> m_frame;
    /// Of a start that waits until the window before is gone. If the program ends with it, all is opened anew, as the
    /// reader may need that for a file that was replaced.
    std::optional<QStringList> m_next;
    int m_requests = 0;           ///< that wait until the window before is gone
    QDeadlineTimer m_printingEnd; ///< at the latest, from the end of the main window on
    bool m_isToldToEnd = false;
    bool m_isOver = false;
};
