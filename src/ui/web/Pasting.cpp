// What comes from elsewhere into a text that the reader writes.

#include "kit/ProgressWnd.h"
#include "web/Copied.h"
#include "web/HtmlEditing.h"
#include "web/HtmlView.h"
#include "web/PageOutput.h"

#include <QApplication>
#include <QClipboard>
#include <QDeadlineTimer>
#include <QDropEvent>
#include <QImage>
#include <QMimeData>
#include <QPointer>
#include <QThreadPool>

#include <atomic>

/// Threads that read pictures. The common ones help to paint, and the windows would stand still with them.
static QThreadPool& readers()
{
    static auto* const pool = new QThreadPool(qApp);
    return *pool;
}

void HtmlEditing::paste(std::function<void()> byEngine)
{
    if (pastePictures())
        return;
    keepCopied();
    put({.pass = std::move(byEngine)});
}

/// False when the engine is to paste what the clipboard holds.
bool HtmlEditing::pastePictures()
{
    if (lm::isClipboardSilent()) {
        emit clipboardSilent();
        return true;
    }
    if (const QList<QUrl> files = lm::copiedFiles(); !files.isEmpty()) {
        insertFiles(files);
        return true;
    }
    // Then the engine pastes nothing, and doesn't say so.
    const QMimeData* const data = QGuiApplication::clipboard()->mimeData();
    if (data && data->hasImage() && !data->hasHtml() && !data->hasText() &&
        qvariant_cast<QImage>(data->imageData()).isNull())
        emit pictureUnread();
    if (data && !data->hasImage() && lm::leavesPictures(*data))
        emit picturesLeft();
    return false;
}

/// The engine reads the clipboard when the page comes to it, and a busy one may find there what was copied since. So
/// what he pastes is kept for a page that is late.
void HtmlEditing::keepCopied()
{
    constexpr int moment = 100; // nobody copies anything else so soon
    struct Copied {
        QTimer late;
        QJsonArray kept;
        bool isGone = false;
    };
    const auto copied = std::make_shared<Copied>();
    connect(&copied->late, &QTimer::timeout, this, [this, &copied = *copied] {
        const QMimeData* const data = QGuiApplication::clipboard()->mimeData();
        if (data)
            copied.kept = {"pasteKept", data->html(), data->text(), m_view.GetExternal().ReadCopiedPicture()};
    });
    // What he has copied in a busy page just before comes later than the key, and is what he means.
    connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, &copied->late,
            [&copied = *copied, isAwaited = lm::isCopyAwaited()]() mutable {
                if (std::exchange(isAwaited, false) || copied.late.isActive())
                    copied.late.start();
                else
                    copied.isGone = true;
            });
    copied->late.setSingleShot(true);
    copied->late.start(moment);
    give({.lateCall = [copied] { return copied->isGone ? copied->kept : QJsonArray(); }});
    ++m_typed; // he pastes behind that
}

/// The text of others belongs to the programs that open them.
void HtmlEditing::insertFiles(const QList<QUrl>& files)
{
    lm::arePictures(files) ? insertPictures(files) : emit filesLeft();
}

/// Reading photos takes seconds. The program goes on meanwhile, and what the reader does in this text waits for them.
/// If one can't be read, or the text would become too long for its page, none comes.
void HtmlEditing::insertPictures(const QList<QUrl>& files)
{
    struct Pictures {
        std::vector<QString> read;
        std::atomic<qsizetype> count = 0;
        std::atomic<qsizetype> letters = 0;
        std::atomic<bool> areWanted = true;
    };
    constexpr qsizetype most = 16 << 20;
    constexpr int moment = 20;
    constexpr int longWork = 500;

    const auto pictures = std::make_shared<Pictures>();
    pictures->read.resize(files.size());
    for (qsizetype i = 0; i < files.size(); ++i)
        readers().start([pictures, file = files[i], &picture = pictures->read[i]] {
            if (pictures->areWanted) {
                picture = lm::readPicture(file);
                if (picture.isEmpty() || (pictures->letters += picture.size()) > most)
                    pictures->areWanted = false;
            }
            ++pictures->count;
        });

    const auto waits = std::make_shared<int>(1);
    const auto insert = [this, pictures, typed = ++m_typed] {
        if (pictures->areWanted)
            send(
                {.call = {"insertPictures", QJsonArray::fromStringList({pictures->read.begin(), pictures->read.end()})},
                 .typed = typed});
    };
    put({.pass = insert, .waits = waits});
    askSoon();

    auto* const look = new QTimer(this);
    look->start(moment);
    const auto follow = [=, this, progress = QPointer<CProgressWnd>(), time = QDeadlineTimer(longWork)]() mutable {
        s_sinceAnswer.start(); // nobody is stuck
        const bool isGivenUp = progress && progress->isHidden();
        if (!isGivenUp && pictures->areWanted && pictures->count < files.size()) {
            if (!progress && time.hasExpired()) {
                progress = new CProgressWnd(m_view.window(), tr("Inserting pictures"));
                progress->SetRange(0, int(files.size()));
                connect(look, &QObject::destroyed, progress, &QObject::deleteLater);
            }
            if (progress) {
                progress->SetPos(int(pictures->count));
                progress->SetText(files[std::min<qsizetype>(pictures->count, files.size() - 1)].fileName());
            }
            return;
        }
        look->stop();
        look->deleteLater();
        if (isGivenUp)
            pictures->areWanted = false;
        else if (!pictures->areWanted)
            emit pictureUnread();
        *waits = 0;
        flow();
    };
    connect(look, &QTimer::timeout, this, follow);
}

/// What comes from elsewhere begins the writing, too. Where it's on, the engine takes the words.
bool HtmlEditing::takeDropped(QDropEvent& event)
{
    if (!m_isOn && !canBegin())
        return false;
    const QMimeData& data = *event.mimeData();
    // Pages give theirs as files, too. Other files the window opens, such as books.
    const QList<QUrl> files = lm::arePictures(data.urls()) ? data.urls() : QList<QUrl>();
    const auto* const source = qobject_cast<QWidget*>(event.source());
    const bool isOwn = source && (source == &m_view || m_view.isAncestorOf(source));
    if (!m_isOn && isOwn)
        return false;
    if (files.isEmpty() && (m_isOn || data.hasUrls() || !data.hasText()))
        return false;
    event.setDropAction(Qt::CopyAction);
    event.accept();
    if (event.type() != QEvent::Drop)
        return true;
    const QString html = data.hasHtml() ? data.html() : data.text().toHtmlEscaped().replace("\n", "<br>");
    const auto insert = [this, files, html] {
        m_view.setFocus(); // he goes on writing
        files.isEmpty() ? Execute("insertHTML", html) : insertFiles(files);
        later([this] { m_view.activateWindow(); });
    };
    if (m_isOn) {
        give({.call = callAt("goToPlace", event.position())});
        insert();
        return true;
    }
    // The bar above the text, which comes with the writing, may move it.
    give({.call = callAt("goToPlace", event.position()), .answered = [this, insert] {
              emit writingWanted();
              if (m_isOn)
                  insert();
          }});
    return true;
}

/// The engine puts it in. He goes on here, not where it was taken from.
void HtmlEditing::comeToDropped(const QMimeData& data)
{
    if (lm::leavesPictures(data))
        emit picturesLeft();
    later([this] {
        m_view.setFocus();
        if (QApplication::activeWindow())
            m_view.activateWindow();
    });
}
