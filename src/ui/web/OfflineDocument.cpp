/*
 * Carries out work on a page in a hidden web view: copying, printing, counting words or reading
 * the body. A task waits in m_pending until StartNextTask() makes it m_current, stores its page
 * and loads that by its address. loadFinished() leads to RunTask(), which sends a script or
 * prints, and the answer ends in Finish(), which sets the state that Wait() watches and starts the
 * next task. When m_patience runs out or the reader gives up on the current task, the document
 * goes too, and the next task gets a new one.
 */
#include "web/OfflineDocument.h"

#include "base/Resources.h"
#include "core/LetterSizes.h"
#include "core/Settings.h"
#include "kit/TaskDialog.h"
#include "locations/InternalUrl.h"
#include "markup/DocumentStyleSheet.h"
#include "pages/PageStore.h"
#include "web/PageOutput.h"
#include "web/WebScheme.h"

#include <QApplication>
#include <QJsonDocument>
#include <QJsonObject>
#include <QWebEngineScript>
#include <QWebEngineSettings>
#include <QWebEngineView>

#include <algorithm>

namespace
{

/// A page that takes longer will never be there. What a search found in many books may be a hundred times a chapter.
std::chrono::milliseconds patienceWith(const CLMMemBuf& page)
{
    // Half a minute for any page, and a second more for each 100,000 bytes: 5,000,000 bytes give
    // 30 + 50 = 80 seconds. The longest page allowed, of 50,000,000 bytes, gets 530.
    constexpr int leastBytesEachMillisecond = 100;
    return std::chrono::seconds(30) + std::chrono::milliseconds(page.bytes().size() / leastBytesEachMillisecond);
}

/// Shows what it is told to. The text that it holds may come from anywhere, and leads nowhere.
class OfflinePage : public QWebEnginePage
{
public:
    using QWebEnginePage::QWebEnginePage;

protected:
    bool acceptNavigationRequest(const QUrl&, NavigationType type, bool isMainFrame) override
    {
        // load() counts as typed, so the queue's own pages pass. Clicked links, redirects, forms
        // and whatever a frame wants to load are refused.
        return isMainFrame && type == NavigationTypeTyped;
    }
};

QString loadScript(const char* name)
{
    return QString::fromUtf8(LoadResourceByName(name)->bytes() + '\n');
}

/// Writes the user's colours into the page.
QString colouringScript()
{
    const auto settings = CLMSettings::Instance();
    const CLMDocColorSettings& colours = settings->m_doccolors;
    const auto colour = [](std::int32_t value) { return QString::fromStdString(ColorToHtml(value)); };
    const auto link = [&](std::int32_t value, LMColors::_TextDecoration decoration) {
        return QJsonObject{{"color", colour(value)}, {"textDecoration", LMColors::GetDecorationName(decoration)}};
    };
    // Compact JSON is also a valid script literal, so it can stand as the argument of the call.
    const QJsonObject values{
        {"background", colour(colours.m_color_background)},
        {"jesus", colour(colours.m_color_text_jesus)},
        {"text", colours.m_override_text_color ? colour(colours.m_color_text) : QJsonValue()},
        {"links",
         QJsonObject{
             {"GlossaryLink", link(colours.m_color_link_glossary, colours.m_decoration_link_glossary)},
             {"InternalLink", link(colours.m_color_link_internal, colours.m_decoration_link_internal)},
             {"NormalLink", link(colours.m_color_link_normal, colours.m_decoration_link_normal)},
             {"MediaLink", link(colours.m_color_link_media, colours.m_decoration_link_media)},
             {"DictionaryLink", link(colours.m_color_link_dictionary, colours.m_decoration_link_dictionary)},
         }},
    };
    return loadScript("lmoffline.js") + "InlineDocumentColors(" +
           QString::fromUtf8(QJsonDocument(values).toJson(QJsonDocument::Compact)) + ");";
}

/// Passages are as large as the reader has them in his books; what he has written is the same for all.
QString layingOutScript()
{
    // :where() adds no weight to the selector, so a heavier rule of the page itself wins over this
    // one. With a scale of 1.5, the body's letters become one and a half times as large as those
    // of the element around it.
    const QString size =
        QStringLiteral(":where(body:not(.own)) { --letters: %1; font-size: calc(1em * var(--letters)); }")
            .arg(lm::letterScale(CLMSettings::Instance()->m_bookfontsize));
    const QJsonObject values{{"style", size + QString::fromUtf8(LoadResourceByName("lmprint.css")->bytes())}};
    return loadScript("lmpage.js") + loadScript("lmoffline.js") + "layOutAsInWindows(" +
           QString::fromUtf8(QJsonDocument(values).toJson(QJsonDocument::Compact)) + ");";
}

/// Once the window that shows the progress is closed.
void tellFailure(const QString& what, const QString& why)
{
    QTimer::singleShot(0, qApp, [what, why] {
        ShowMessageTaskDialog(QApplication::activeWindow(), why, what, OkButton, lm::TaskIcon::warning);
    });
}

} // namespace

CLMMSHtmlQueue::CLMMSHtmlQueue()
{
    m_patience.setSingleShot(true);
    // The document has to go before Finish(), which may start the next task at once and would load
    // that into the document that is stuck.
    connect(&m_patience, &QTimer::timeout, this, [this] {
        DropDocument();
        Finish(CLMMSHtmlTask::failed);
    });
}

CLMMSHtmlQueue::~CLMMSHtmlQueue()
{
    // When the document goes, it answers what it was asked for this task.
    m_current.reset();
}

void CLMMSHtmlQueue::Enqueue(std::shared_ptr<CLMMSHtmlTask> task)
{
    // The second half of a double click comes before the reader was asked how to print.
    const auto isSame = [&task](const auto& other) {
        return other->m_kind == CLMMSHtmlTask::taskPrint && other->m_page->bytes() == task->m_page->bytes();
    };
    // A current print task counts while its page loads. Once RunTask() has begun to print, asking
    // for the same page again is a new wish and is queued.
    if (task->m_kind == CLMMSHtmlTask::taskPrint &&
        ((m_isLoading && m_current && isSame(m_current)) || std::ranges::any_of(m_pending, isSame))) {
        task->m_state = CLMMSHtmlTask::givenUp;
        return;
    }
    m_pending.push_back(std::move(task));
    StartNextTask();
}

bool CLMMSHtmlQueue::Wait(const CLMMSHtmlTask& task)
{
    // Events of all kinds are handled meanwhile, so even another Enqueue() may run before this
    // returns. The caller must hold a share of the task, as the queue lets go of its own in
    // Finish().
    while (task.m_state == CLMMSHtmlTask::waiting)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    return task.m_state == CLMMSHtmlTask::done;
}

void CLMMSHtmlQueue::Wait(const CLMMSHtmlTask& task, ILMProgressHandler& progress, const QString& text)
{
    constexpr int moment = 50;
    while (task.m_state == CLMMSHtmlTask::waiting) {
        // The timer ends the pause even when nothing happens, so OnProgress() is asked about
        // twenty times a second and can stop the wait.
        QEventLoop pause;
        QTimer::singleShot(moment, &pause, &QEventLoop::quit);
        pause.exec(QEventLoop::ExcludeUserInputEvents);
        if (!progress.OnProgress(100, text) && task.m_state == CLMMSHtmlTask::waiting)
            return GiveUp(task);
    }
    if (task.m_state == CLMMSHtmlTask::failed && task.m_kind == CLMMSHtmlTask::taskCopy)
        tellFailure(tr("The text was not copied"), tr("It may be too long. Copy less at a time."));
}

void CLMMSHtmlQueue::GiveUp(const CLMMSHtmlTask& task)
{
    if (m_current.get() != &task) {
        std::erase_if(m_pending, [&](const auto& other) { return other.get() == &task; });
        return;
    }
    DropDocument();
    Finish(CLMMSHtmlTask::givenUp);
}

void CLMMSHtmlQueue::DropDocument()
{
    // Cut off first, so that no loadFinished() of the old page reaches the queue. It is deleted
    // later because this may run while the document is still at work, as at the end of a print.
    m_document->disconnect(this);
    m_document.release()->deleteLater();
}

void CLMMSHtmlQueue::StartNextTask()
{
    if (m_current || m_pending.empty())
        return;
    m_current = m_pending.front();
    m_pending.pop_front();
    if (std::size_t(m_current->m_page->bytes().size()) > CLMMSHtmlTask::mostBytes)
        return Finish(CLMMSHtmlTask::failed);
    if (!m_document) {
        m_document = std::make_unique<QWebEngineView>();
        m_document->setPage(new OfflinePage(m_document.get()));
        m_document->settings()->setAttribute(QWebEngineSettings::JavascriptEnabled, false);
        m_document->settings()->setAttribute(QWebEngineSettings::AutoLoadImages, false);
        connect(m_document.get(), &QWebEngineView::loadFinished, this, [this](bool isLoaded) {
            // A page that wanted to lead elsewhere reports once more, even when the next one is on its way.
            if (!m_isLoading || m_document->url() != lm::toWebAddress(MakeMemoryUrl(m_storedPage)))
                return;
            // Cleared before going on, because Finish() may start the next load at once, which
            // sets it again.
            m_isLoading = false;
            isLoaded ? RunTask() : Finish(CLMMSHtmlTask::failed);
        });
    }
    m_storedPage = lm::pageStore().Store(m_current->m_page);
    m_isLoading = true;
    // Runs on past the end of loading and covers the script's answer too; Finish() stops it, or
    // RunTask() before a print.
    m_patience.start(patienceWith(*m_current->m_page));
    m_document->load(lm::toWebAddress(MakeMemoryUrl(m_storedPage)));
}

void CLMMSHtmlQueue::RunTask()
{
    // For offsets, m_start and m_end go in as letters and come back as words. An answer that isn't
    // a pair leaves them as they were, and the task fails.
    const auto takeWords = [this](const QVariant& answer) {
        const QVariantList words = answer.toList();
        if (words.size() == 2) {
            m_current->m_start = words[0].toInt();
            m_current->m_end = words[1].toInt();
        }
        return words.size() == 2;
    };
    const auto measure = [&](const QString& question) {
        Ask(loadScript("lmpage.js") + loadScript("lmoffline.js") + question, takeWords);
    };
    switch (m_current->m_kind) {
    case CLMMSHtmlTask::taskCopy:
        Ask(loadScript("lmpage.js") + loadScript("lmoffline.js") + "getCopy()", [](const QVariant& answer) {
            const QVariantList forms = answer.toList();
            if (forms.size() == 2)
                lm::copyToClipboard(forms[0].toString(), forms[1].toString());
            return forms.size() == 2;
        });
        break;
    case CLMMSHtmlTask::taskPrint:
        // The reader may take his time over the print, so no limit applies from here on.
        m_patience.stop();
        lm::printView(
            *m_document, m_document->title(), m_document->title(),
            [page = m_document->page()](const auto& makeSheets) {
                // Sent before the sheets are asked for, so that they are made from the new layout.
                page->runJavaScript(layingOutScript(), QWebEngineScript::ApplicationWorld);
                makeSheets();
            },
            [this] {
                DropDocument(); // the engine may still be at work on it, though the reader has given up
                Finish(CLMMSHtmlTask::done);
            });
        break;
    case CLMMSHtmlTask::taskWordOffsets:
        measure(QString("getWordOffsets(%1, %2)").arg(m_current->m_start).arg(m_current->m_end));
        break;
    case CLMMSHtmlTask::taskAnchorWords:
        measure(QString("getAnchorWords('%1')").arg(m_current->m_anchor));
        break;
    case CLMMSHtmlTask::taskBodyHtml:
        Ask((CLMSettings::Instance()->m_stretainformat ? colouringScript() : QString()) + "document.body.innerHTML",
            [this](const QVariant& html) {
                m_current->m_text = html.toString().toStdString();
                return html.isValid();
            });
        break;
    }
}

void CLMMSHtmlQueue::Ask(const QString& script, const std::function<bool(const QVariant&)>& useAnswer)
{
    // In a world of its own, since that of the page is closed.
    m_document->page()->runJavaScript(script, QWebEngineScript::ApplicationWorld,
                                      [this, asker = m_current, useAnswer](const QVariant& answer) {
                                          // The callback shares the asker, so its memory can't be
                                          // taken by a newer task while the answer is out, and
                                          // comparing pointers is enough. An answer for a task
                                          // that has ended meanwhile is dropped.
                                          if (asker == m_current)
                                              Finish(useAnswer(answer) ? CLMMSHtmlTask::done : CLMMSHtmlTask::failed);
                                      });
}

void CLMMSHtmlQueue::Finish(CLMMSHtmlTask::State state)
{
    m_patience.stop();
    lm::pageStore().Take(m_storedPage);
    m_current->m_state = state;
    if (state == CLMMSHtmlTask::failed && m_current->m_kind == CLMMSHtmlTask::taskPrint)
        tellFailure(tr("The text was not printed"), tr("It may be too long. Print less at a time."));
    // StartNextTask() does nothing while there is a current task, so this one has to be let go
    // first. Whoever shares it can still read its results.
    m_current.reset();
    StartNextTask();
}
