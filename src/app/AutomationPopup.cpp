/*
 * Gives another program a small window of its own and shows passages, topics or HTML in it.
 * LM9CreateWindow has to come first: the other methods reach the window through frame(), which
 * answers with an error while there is none. The show methods share one wrapper that fetches the
 * window, runs the given lambda and returns an empty answer. Clicks in the window go the other
 * way, through the server to the main window.
 */
#include "app/AutomationPopup.h"

#include "app/AutomationBook.h"
#include "app/Server.h"
#include "books/DefaultBooks.h"
#include "core/GlobalObjects.h"
#include "shell/MainWindow.h"
#include "views/Links.h"
#include "views/information/TabbedPage.h"

using lm::RemoteCall;
using lm::RemoteError;

namespace
{

LMLibrary::CLibrary& library()
{
    return *LM::services().m_library;
}

// Turns a missing book into an error for the caller, so that the show methods go on with the id of
// a book that was found.
lm::BookId require(const LMLibrary::BookPtr& book)
{
    if (!book)
        throw RemoteError(QDBusError::Failed, "The library has no such book.");
    return book->BOOKID;
}

} // namespace

CLM12PopupWindow::CLM12PopupWindow(CLMServer& server)
    : RemoteObject(QStringLiteral("lanternist.ILM12PopupWindow"))
{
    // A second call keeps the window that is there. After the user has closed it, a call makes a
    // new one.
    addMethod(QStringLiteral("LM9CreateWindow"), [this, &server](const RemoteCall&) {
        if (!m_frame)
            create(server);
        return QVariantList();
    });
    addMethod(QStringLiteral("LM9MoveWindow"), [this](const RemoteCall& call) {
        frame().moveTo({call.number(0), call.number(1), call.number(2), call.number(3)});
        return QVariantList();
    });
    addShowMethods();
}

// The user may have closed the window before the caller went; then the pointer is null and nothing
// is left to close.
CLM12PopupWindow::~CLM12PopupWindow()
{
    if (m_frame)
        m_frame->close();
}

void CLM12PopupWindow::create(CLMServer& server)
{
    // The server is the context of both connections, so they end with it and the captured
    // reference isn't used after that.
    m_frame = new CLMSTFrame;
    // What is chosen there is shown in the main window.
    QObject::connect(m_frame, &CLMSTFrame::linkClicked, &server, [&server](const std::string& url) {
        emit server.runRequested();
        OpenUrl(url);
    });
    QObject::connect(m_frame, &CLMSTFrame::wordCommandChosen, &server, [&server](int command, const QString& word) {
        // A link asks for the program to run each time, a word command just when there is no main
        // window yet.
        if (!lm::MainWindow::get())
            emit server.runRequested();
        lm::TabbedPage::runWordCommand(command, word);
    });
    m_frame->show();
}

CLMSTFrame& CLM12PopupWindow::frame() const
{
    if (!m_frame)
        throw RemoteError(QDBusError::Failed, "There is no window, or the user has closed it.");
    return *m_frame;
}

void CLM12PopupWindow::addShowMethods()
{
    // The window is fetched before the lambda looks at the arguments, so a missing window is
    // reported ahead of a bad verse.
    const auto add = [this](const char* name, auto show) {
        addMethod(QLatin1String(name), [this, show](const RemoteCall& call) {
            show(frame(), call);
            return QVariantList();
        });
    };
    add("ShowReference", [](CLMSTFrame& frame, const RemoteCall& call) {
        frame.ShowReference(require(FindDefaultBible(library())), CLMBookReference(lm::readPassage(call.text(0))));
    });
    add("ShowBCV", [](CLMSTFrame& frame, const RemoteCall& call) {
        frame.ShowReference(require(FindDefaultBible(library())), CLMBookReference(lm::requireVerse(call, 0)));
    });
    // The translation is argument 0, so the verse is read from argument 1 on, and the translation
    // is passed along for reading it.
    add("ShowBCVForTranslation", [](CLMSTFrame& frame, const RemoteCall& call) {
        frame.ShowReference(require(library().FindBookByTrans(call.text(0))),
                            CLMBookReference(lm::requireVerse(call, 1, call.text(0).toStdString())));
    });
    add("ShowTopic", [](CLMSTFrame& frame, const RemoteCall& call) {
        frame.ShowReference(require(FindDefaultTopicalBook(library())), CLMBookReference(call.text(0)));
    });
    for (const char* const name : {"ShowPictureReference", "ShowMapReference"})
        add(name, [](CLMSTFrame& frame, const RemoteCall& call) {
            if (call.text(0).isEmpty())
                throw RemoteError(QDBusError::InvalidArgs, "There is nothing to show.");
            frame.ShowHtml(call.text(0));
        });
}
