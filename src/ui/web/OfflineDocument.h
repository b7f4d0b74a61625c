#pragma once

#include "base/MemBuf.h"
#include "base/Progress.h"

#include <QTimer>

#include <deque>

class QWebEngineView;

/// Work on a page that no window shows. Whoever wants its result shares it with the queue.
struct CLMMSHtmlTask {
    enum Kind {
        taskCopy = 0,        ///< to the clipboard, as formatted and as plain text
        taskPrint = 1,       ///< where the user wants it
        taskWordOffsets = 4, ///< letters before both ends of a selection become words
        taskAnchorWords = 6, ///< the words of an anchor that has a number for its name
        taskBodyHtml = 7,    ///< what the body holds, with the user's colours if he wants them along
    };
    enum State { waiting, done, failed, givenUp };
    /// Open pages share the memory of this one, and would end with it. A longer page fails.
    static constexpr std::size_t mostBytes = 50'000'000;

    CLMMSHtmlTask(Kind kind, CLMMemBufPtr page)
        : m_kind(kind)
        , m_page(std::move(page))
    {
    }

    const Kind m_kind;
    const CLMMemBufPtr m_page; ///< a whole HTML document
    State m_state = waiting;

    /// How much lies before either end. An anchor counts as a letter of its own. From word m_start + 1 to word m_end is
    /// what bookmarks and highlights keep.
    int m_start = 0;
    int m_end = 0;
    int m_anchor = 0;
    std::string m_text;
};

/// Carries out one task after the other, in a document in which no script of the page runs.
class CLMMSHtmlQueue : public QObject
{
    Q_OBJECT

public:
    CLMMSHtmlQueue();
    ~CLMMSHtmlQueue() override;

    /// Returns at once; the work is done while the program runs on.
    void Enqueue(std::shared_ptr<CLMMSHtmlTask> task);
    /// Lets the program run on until the task has ended. False when it failed.
    bool Wait(const CLMMSHtmlTask& task);
    /// The same for a task that the reader waits for, and may give up.
    void Wait(const CLMMSHtmlTask& task, ILMProgressHandler& progress, const QString& text);

private:
    void GiveUp(const CLMMSHtmlTask& task);
    void StartNextTask();
    void RunTask();
    void Finish(CLMMSHtmlTask::State state);
    /// What the document still reports would be taken for the next page's.
    void DropDocument();
    /// The answer is an invalid value when the script fails.
    void Ask(const QString& script, const std::function<bool(const QVariant&)>& useAnswer);

    std::deque<std::shared_ptr<CLMMSHtmlTask>> m_pending;
    std::shared_ptr<CLMMSHtmlTask> m_current;
    std::uint32_t m_storedPage = 0;
    bool m_isLoading = false;
    std::unique_ptr<QWebEngineView> m_document;
    QTimer m_patience;
};
