#include "web/WrittenText.h"

#include "base/JoinTexts.h"
#include "web/LostTexts.h"

#include <QCoreApplication>
#include <QRegularExpression>
#include <QThreadPool>

#include <algorithm>
#include <map>
#include <ranges>

namespace
{

constexpr int keepInterval = 1500;

std::map<QString, std::weak_ptr<WrittenText>>& openTexts()
{
    static std::map<QString, std::weak_ptr<WrittenText>> texts;
    return texts;
}

std::vector<WrittenTextPtr>& waitingTexts()
{
    static auto* const texts = new std::vector<WrittenTextPtr>; // at the end of all, their places are gone
    return *texts;
}

/// Some store themselves once more when they go, and others hear of it.
void releaseStoredTexts()
{
    std::vector<WrittenTextPtr> stored;
    std::erase_if(waitingTexts(), [&stored](const WrittenTextPtr& text) {
        if (!text->IsModified())
            stored.push_back(text);
        return !text->IsModified();
    });
}

/// One thread, so that texts are stored in the order in which they were written.
QThreadPool& writer()
{
    static QThreadPool pool;
    pool.setMaxThreadCount(1);
    return pool;
}

QString withPictures(QString html, const QStringList& pictures)
{
    for (int i = 0; i < pictures.size(); ++i)
        html.replace(QString("src=\"<%1>\"").arg(i), "src=\"" + pictures[i] + '"');
    return html;
}

} // namespace

WrittenTextPtr WrittenText::Open(Place place)
{
    if (place.name.isEmpty())
        return std::make_shared<WrittenText>(std::move(place));
    std::weak_ptr<WrittenText>& open = openTexts()[place.name];
    WrittenTextPtr text = open.lock();
    if (!text)
        open = text = std::make_shared<WrittenText>(std::move(place));
    return text;
}

void WrittenText::Leave(const WrittenTextPtr& text)
{
    text->m_isLeft = true;
    text->storeLate();
    if (!text->m_isModified || !text->m_place.keep)
        return;
    static const auto end = QObject::connect(qApp, &QCoreApplication::aboutToQuit, [] {
        const std::vector<WrittenTextPtr> last = std::exchange(waitingTexts(), {}); // they try it once more
    });
    std::vector<WrittenTextPtr>& waiting = waitingTexts();
    if (std::ranges::find(waiting, text) != waiting.end())
        return;
    waiting.push_back(text);
}

std::vector<WrittenTextPtr> WrittenText::GetWaiting()
{
    std::vector<WrittenTextPtr> found;
    std::ranges::copy_if(waitingTexts(), std::back_inserter(found),
                         [](const WrittenTextPtr& text) { return text.use_count() == 1; });
    return found;
}

std::vector<WrittenTextPtr> WrittenText::StoreAll()
{
    std::vector<WrittenTextPtr> open;
    for (const auto& [name, text] : openTexts())
        open.push_back(text.lock());
    std::erase_if(open, [](const WrittenTextPtr& text) { return !text || text->Store(); });
    return open;
}

bool WrittenText::IsStoring()
{
    return writer().activeThreadCount() > 0;
}

WrittenText::WrittenText()
    : WrittenText(Place())
{
}

WrittenText::WrittenText(Place place)
    : m_place(std::move(place))
    , m_history(lm::TextHistory::of(m_place.name))
{
    m_keepTimer.setSingleShot(true);
    m_keepTimer.setInterval(keepInterval);
    connect(&m_keepTimer, &QTimer::timeout, this, &WrittenText::storeLate);
    connect(this, &WrittenText::renewed, qApp, releaseStoredTexts, Qt::QueuedConnection);
    if (!m_place.read)
        return;
    m_known = m_place.read();
    m_blank = m_place.blank();
    m_html = shorten(shown(m_known));
    const lm::TextHistory::State* const last = m_history.present();
    if (last && withPictures(last->html, last->pictures) != m_known)
        m_history.clear();
    else if (!last)
        takeLostText();
}

WrittenText::~WrittenText()
{
    Store();
    const auto open = openTexts().find(m_place.name);
    if (open != openTexts().end() && open->second.expired())
        openTexts().erase(open);
}

// --- pages

QString WrittenText::GetHtml() const
{
    return withPictures(m_html, m_pictures);
}

int WrittenText::AddPicture(const QString& source)
{
    return numberOf(source.toHtmlEscaped());
}

int WrittenText::numberOf(const QString& picture)
{
    const auto number = m_pictures.indexOf(picture);
    if (number >= 0)
        return int(number);
    m_pictures += picture;
    return int(m_pictures.size()) - 1;
}

/// Pictures can be longer than a book, and aren't passed around with each letter.
QString WrittenText::shorten(const QString& html)
{
    const QString start = "src=\"data:";
    QString text = html.isNull() ? QString("") : html;
    for (qsizetype at = text.indexOf(start); at >= 0; at = text.indexOf(start, at + 1)) {
        const qsizetype source = at + 5;
        const qsizetype length = text.indexOf(u'"', source) - source;
        if (length < 0)
            break;
        text.replace(source, length, QString("<%1>").arg(numberOf(text.mid(source, length))));
    }
    return text;
}

void WrittenText::Change(int& version, const QString& before, const QString& now, bool isOnlyPage)
{
    if (!m_isModified)
        keepFormer(shorten(m_known));
    const bool isLatest = version == m_version;
    if (isLatest)
        m_html = now;
    else // others were quicker, or he himself in another page
        m_html =
            isOnlyPage && m_place.isShared ? lm::joinTexts(before, now, m_html) : lm::joinTexts(before, m_html, now);
    ++m_changes;
    ++m_version;
    if (isLatest)
        version = m_version;
    m_isModified = true;
    m_isLeft = false;
    if (!m_keepTimer.isActive())
        m_keepTimer.start();
}

// --- what stood there before

void WrittenText::FollowStep(const QString& step, bool isOneOfMany)
{
    if (step.isEmpty())
        m_history.goOn(m_html);
    else if (step == u"undo")
        m_history.undo(m_html);
    else
        m_history.redo(m_html);
    if (isOneOfMany) // by a key held too long, perhaps
        for (lm::TextHistory::State& state : m_history.ahead())
            state.wasLeft = true;
}

void WrittenText::keepFormer(const QString& html)
{
    if (!m_place.name.isEmpty())
        m_history.keep({.html = html, .pictures = m_pictures});
}

void WrittenText::takeLostText()
{
    const QString lost = m_place.name.isEmpty() ? QString() : shorten(lm::findLostText(m_place.name));
    if (!lm::hasLostMost(shorten(m_known), lost)) // he has it, by a backup perhaps
        return;
    m_history.keep({.html = lost, .pictures = m_pictures, .isOfLastSession = true});
    keepFormer(shorten(m_known));
}

/// What stands in the place is kept anyway.
void WrittenText::KeepFormer()
{
    if (m_isModified)
        keepFormer(m_html);
}

/// Its pictures have the numbers that they have in the text now.
WrittenText::Formers WrittenText::TakeFormers()
{
    static const QRegularExpression number("(?<=src=\"<)\\d+(?=>\")");
    m_history.leave();
    Formers all;
    const auto take = [&](std::span<lm::TextHistory::State> states, QStringList& found) {
        for (lm::TextHistory::State& state : states) {
            if (state.html.isEmpty())
                continue;
            QString html;
            qsizetype done = 0;
            for (const QRegularExpressionMatch& picture : number.globalMatch(state.html)) {
                html += state.html.mid(done, picture.capturedStart() - done);
                html += QString::number(numberOf(state.pictures.value(picture.captured().toInt())));
                done = picture.capturedEnd();
            }
            state.html = html + state.html.mid(done);
            state.pictures = m_pictures;
            if (found.isEmpty() || found.last() != state.html)
                found += state.html;
        }
    };
    take(m_history.before(), all.before);
    take(m_history.ahead(), all.takenBack);
    if (!all.before.isEmpty() && all.before.last() == m_html)
        all.before.removeLast();
    return all;
}

// --- the place

/// `known` is what both have begun with. Whoever goes back in his text doesn't take theirs away.
void WrittenText::join(const QString& known, const QString& theirs)
{
    const QString html = m_place.isShared ? lm::joinTexts(known, m_html, shorten(theirs))
                                          : lm::joinTexts(known, shorten(theirs), m_html);
    if (html == m_html)
        return;
    TakeFormers();               // now they have the same numbers for pictures
    constexpr int fewSteps = 20; // each takes a long text a moment
    int steps = 0;
    const bool isOther = lm::isOtherText(html, m_html); // such as that of a backup, which adds nothing to earlier ones
    const auto joined = [&](const lm::TextHistory::State& state) {
        const QString& former = state.html;
        // Others had it still, and went on there, while the reader had lost it.
        if (lm::isOtherText(m_html, former) && !lm::isOtherText(html, former))
            return html;
        // They went on in another text, and not in what he has left of this one.
        if (!lm::isBlankText(m_html) && lm::hasLostMost(m_html, former) &&
            (state.isOfLastSession || lm::isOtherText(former, m_html)))
            return former;
        return ++steps > fewSteps ? QString() : lm::joinTexts(m_html, html, former);
    };
    for (const std::span<lm::TextHistory::State> states : {m_history.ahead(), m_history.before()})
        for (lm::TextHistory::State& state : states | std::views::reverse)
            if (!isOther && !state.html.isEmpty())
                state.html = joined(state);
    if (isOther || m_isModified) // what he writes next is one thing, and theirs isn't part of it
        keepFormer(html);
    m_html = html;
    ++m_version;
}

void WrittenText::Refresh()
{
    if (m_copy || !m_place.read) // it hears of it then
        return;
    if (!m_problem.isEmpty()) // a place that can't be written may not be readable, and would seem empty
        return;
    const QString stored = m_place.read();
    const QString blank = m_isModified ? m_blank : m_place.blank();
    if ((stored == m_known && (blank == m_blank || !stored.isEmpty())) || (stored.isEmpty() && !m_place.isThere()))
        return;
    const QString before = m_isModified ? shorten(shown(m_known)) : m_html;
    m_blank = blank;
    join(before, shorten(shown(stored)));
    m_known = stored;
    emit renewed();
}

std::shared_ptr<WrittenText::Copy> WrittenText::makeCopy(bool isWriting, bool isLate) const
{
    auto copy = std::make_shared<Copy>(Copy{
        .isWriting = isWriting, .isLate = isLate, .shortHtml = m_html, .html = GetHtml(), .known = shown(m_known)});
    // What he has taken back he may have lost by one "Undo" too many.
    const std::span<lm::TextHistory::State> ahead = m_history.ahead();
    for (const std::span<lm::TextHistory::State> states :
         {m_history.before(), m_history.isMeant() ? ahead.first(0) : ahead})
        for (const lm::TextHistory::State& state : states | std::views::reverse)
            if (!state.isOfLastSession)
                copy->formers.emplace_back(state.html, state.pictures);
    return copy;
}

void WrittenText::keep(Copy& copy, const Place& place)
{
    const auto length = [](const auto& former) { return former.first.size(); };
    const auto isLonger = [&copy](const auto& former) { // whoever has written as much in its place meant that
        return copy.shortHtml.size() < former.first.size() && lm::hasLostMost(copy.shortHtml, former.first);
    };
    // To look at all of them takes a while, and most texts have lost nothing.
    const auto longest = std::ranges::max_element(copy.formers, {}, length);
    const bool isLost = longest != copy.formers.end() && isLonger(*longest);
    if (const auto lost = isLost ? std::ranges::find_if(copy.formers, isLonger) : longest; isLost)
        lm::keepLostText(place.name, withPictures(lost->first, lost->second));
    const QString written = copy.html;
    copy.problem = place.keep(copy.html, copy.known, copy.isWriting);
    copy.isJoined = copy.html != written && !copy.html.isEmpty();
    if (!isLost && copy.problem.isEmpty())
        lm::forgetLostText(place.name);
}

/// The reader waits for no disk.
void WrittenText::storeLate()
{
    if (!m_isModified || !m_place.keep)
        return;
    if (m_copy) {
        m_keepTimer.start();
        return;
    }
    m_copy = makeCopy(!m_isLeft, true);
    writer().start([this, copy = m_copy, place = m_place] {
        keep(*copy, place);
        QMetaObject::invokeMethod(this, [this, copy] {
            if (m_copy != copy) // it has been taken
                return;
            takeAnswer();
            if (m_isLeft && m_problem.isEmpty()) // he did so meanwhile
                storeLate();
            Refresh();
        });
    });
}

bool WrittenText::Store()
{
    if (!m_isModified || !m_place.keep)
        return true;
    if (m_copy && !m_copy->isLate) // the caller has just heard of it
        return true;
    writer().waitForDone(); // another text may be on its way into the same place
    if (m_copy)
        takeAnswer();
    if (!m_isModified)
        return true;
    m_keepTimer.stop();
    m_copy = makeCopy(false, false);
    keep(*m_copy, m_place);
    takeAnswer();
    return !m_isModified || IsInPlace();
}

void WrittenText::takeAnswer()
{
    const std::shared_ptr<Copy> copy = std::exchange(m_copy, nullptr);
    m_problem = copy->problem;
    if (!m_problem.isEmpty())
        m_keepTimer.start();
    else
        m_known = copy->html;
    const bool isDone = m_problem.isEmpty() && !copy->isWriting && m_html == copy->shortHtml;
    if (m_problem.isEmpty() && copy->isJoined)
        join(copy->shortHtml, copy->html);
    if (isDone) {
        m_isModified = false;
        keepFormer(shorten(m_known));
    }
    emit renewed();
}
