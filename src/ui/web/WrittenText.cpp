#include "web/WrittenText.h"

#include "base/JoinTexts.h"
#include "web/LostTexts.h"

#include <QCoreApplication>
#include <QRegularExpression>
#include <QSet>
#include <QThreadPool>

#include <algorithm>
#include <deque>
#include <map>
#include <optional>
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

/// What stood in a text before each thing that the reader did there, and what stands there since he left it.
struct Former {
    QString name, html; ///< with numbers for the pictures
    QStringList pictures;
    bool isOfLastSession = false;
    bool isTakenBack = false; ///< the reader may want it again
    bool wasLeft = false;     ///< he has been elsewhere since
};
std::deque<Former> formers; ///< the oldest go first: of what is left, each is still one step from the next
constexpr std::size_t mostFormers = 2000;
constexpr qsizetype mostLetters = 20'000'000;      ///< with those of pictures; the last one may have more
constexpr auto mostSteps = 100;                    ///< of one text, as its page gets them all
constexpr qsizetype mostLettersOfText = 4'000'000; ///< of those steps

void forgetFormers(const QString& name)
{
    std::erase_if(formers, [&name](const Former& former) { return former.name == name; });
}

QString withPictures(QString html, const QStringList& pictures)
{
    for (int i = 0; i < pictures.size(); ++i)
        html.replace(QString("src=\"<%1>\"").arg(i), "src=\"" + pictures[i] + '"');
    return html;
}

/// Those of the same text share their pictures.
qsizetype countLetters()
{
    qsizetype letters = 0;
    QSet<const QChar*> pictures;
    for (const Former& former : formers) {
        letters += former.html.size();
        for (const QString& picture : former.pictures) {
            if (!pictures.contains(picture.constData()))
                letters += picture.size();
            pictures.insert(picture.constData());
        }
    }
    return letters;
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
    const auto last = std::ranges::find_if(formers.rbegin(), formers.rend(), [this](const Former& former) {
        return former.name == m_place.name && !former.isTakenBack;
    });
    if (last != formers.rend() && withPictures(last->html, last->pictures) != m_known)
        forgetFormers(m_place.name);
    else if (last == formers.rend())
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

/// He has gone back to what stood there before, or forward again. What he has taken back lies ahead of him then.
void WrittenText::FollowStep(const QString& step)
{
    if (step.isEmpty())
        return forgetTakenBack();
    const auto isHere = [this](const Former& former) { return former.name == m_place.name; };
    const auto isReached = [&](const Former& former) { return isHere(former) && former.html == m_html; };
    const auto reached = std::ranges::find_if(formers.rbegin(), formers.rend(), isReached);
    if (reached == formers.rend()) {
        // A part of a step, or of several: what stood there has just been kept, and went with all that was between.
        const qsizetype now = m_html.size();
        std::optional<qsizetype> before;
        for (Former& former : formers | std::views::reverse) {
            if (!isHere(former) || former.isTakenBack)
                continue;
            const qsizetype length = former.html.size();
            if (!before)
                before = length;
            if (step != u"undo" || length < std::min(*before, now) || length > std::max(*before, now))
                break;
            former.isTakenBack = true;
        }
        return;
    }
    for (auto former = formers.begin(); former != formers.end(); ++former)
        if (isHere(*former))
            former->isTakenBack = former >= reached.base();
}

/// Once he writes on, "Undo" doesn't lead to what he has taken back; unless that was one step too many, and he would
/// lose all that he wrote. Whoever took back only what he had just done, such as what he pasted, meant it.
void WrittenText::forgetTakenBack()
{
    const auto isTakenBack = [this](const Former& former) { return former.name == m_place.name && former.isTakenBack; };
    const auto wasLeft = [&](const Former& former) { return isTakenBack(former) && former.wasLeft; };
    const bool isMeant = std::ranges::count_if(formers, isTakenBack) == 1 && std::ranges::none_of(formers, wasLeft);
    const auto reached = std::ranges::find_if(formers.rbegin(), formers.rend(), [this](const Former& former) {
        return former.name == m_place.name && !former.isTakenBack;
    });
    const QString before = reached == formers.rend() ? m_html : reached->html;
    std::erase_if(formers, [&](Former& former) {
        if (former.name != m_place.name || !std::exchange(former.isTakenBack, false))
            return false;
        return isMeant || !lm::hasLostMost(before, former.html);
    });
}

/// One that was empty is no help, and with one "Undo" too many all that he wrote would go.
void WrittenText::keepFormer(const QString& html)
{
    if (m_place.name.isEmpty())
        return;
    const auto isHere = [this](const Former& former) { return former.name == m_place.name; };
    const auto isBefore = [&](const Former& former) { return isHere(former) && !former.isTakenBack; };
    const auto last = std::ranges::find_if(formers.rbegin(), formers.rend(), isBefore);
    if (last != formers.rend() && last->html == html && last->pictures == m_pictures) {
        last->isOfLastSession = false; // he has gone back to it
        return;
    }
    std::erase_if(formers, [&](const Former& former) { return isHere(former) && former.html.isEmpty(); });
    // What he has taken back lies ahead of it.
    const auto ahead =
        std::ranges::find_if(formers, [&](const Former& former) { return isHere(former) && former.isTakenBack; });
    formers.insert(ahead, {m_place.name, html, m_pictures});

    auto steps = std::ranges::count_if(formers, isHere);
    qsizetype letters = 0;
    for (const Former& former : formers)
        letters += isHere(former) ? former.html.size() : 0;
    for (; steps > 1 && (steps > mostSteps || letters > mostLettersOfText); --steps) {
        const auto first = std::ranges::find_if(formers, isHere);
        letters -= first->html.size();
        formers.erase(first);
    }
    while (formers.size() > 1 && (formers.size() > mostFormers || countLetters() > mostLetters))
        formers.pop_front();
}

void WrittenText::takeLostText()
{
    const QString lost = m_place.name.isEmpty() ? QString() : shorten(lm::findLostText(m_place.name));
    if (!lm::hasLostMost(shorten(m_known), lost)) // he has it, by a backup perhaps
        return;
    formers.push_back({m_place.name, lost, m_pictures, true});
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
    Formers all;
    for (Former& former : formers) {
        if (former.name != m_place.name || former.html.isEmpty())
            continue;
        former.wasLeft = true;
        QString html;
        qsizetype done = 0;
        for (const QRegularExpressionMatch& picture : number.globalMatch(former.html)) {
            html += former.html.mid(done, picture.capturedStart() - done);
            html += QString::number(numberOf(former.pictures.value(picture.captured().toInt())));
            done = picture.capturedEnd();
        }
        former.html = html + former.html.mid(done);
        former.pictures = m_pictures;
        QStringList& found = former.isTakenBack ? all.takenBack : all.before;
        if (found.isEmpty() || found.last() != former.html)
            found += former.html;
    }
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
    for (auto former = formers.rbegin(); !isOther && former != formers.rend(); ++former)
        if (former->name == m_place.name && !former->html.isEmpty())
            former->html = ++steps > fewSteps ? QString() : lm::joinTexts(m_html, html, former->html);
    if (isOther)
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
    for (const bool isTakenBack : {false, true})
        for (const Former& former : formers | std::views::reverse)
            if (former.name == m_place.name && !former.isOfLastSession && former.isTakenBack == isTakenBack)
                copy->formers.emplace_back(former.html, former.pictures);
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
    return !m_isModified;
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
