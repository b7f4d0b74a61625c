#include "base/JoinTexts.h"

#include <QRegularExpression>
#include <QSet>

#include <algorithm>
#include <vector>

namespace
{

using Pieces = std::vector<QStringView>;

/// Letters, and tags and entities as a whole.
Pieces splitLetters(QStringView text)
{
    constexpr qsizetype longestEntity = 10;
    Pieces pieces;
    while (!text.isEmpty()) {
        qsizetype length = text[0].isHighSurrogate() && text.size() > 1 ? 2 : 1;
        if (text[0] == u'<')
            length = std::max(length, text.indexOf(u'>') + 1);
        else if (text[0] == u'&')
            length = std::max(length, text.first(std::min(longestEntity, text.size())).indexOf(u';') + 1);
        pieces.push_back(text.first(length));
        text = text.sliced(length);
    }
    return pieces;
}

/// Where each piece of the one stands in the other; -1: nowhere.
std::vector<int> findPlaces(const Pieces& before, const Pieces& now)
{
    std::vector<int> places(before.size(), -1);
    int start = 0, end = int(before.size()), endNow = int(now.size());
    for (; start < std::min(end, endNow) && before[start] == now[start]; ++start)
        places[start] = start;
    while (start < std::min(end, endNow) && before[end - 1] == now[endNow - 1])
        places[--end] = --endNow;

    // Between them the way with the fewest steps: each leaves a piece out or puts one in. steps[n] tells how far ways
    // of n steps come, by how much more they have left out than put in.
    constexpr int mostSteps = 1000; // what differs more is another text
    const int left = end - start, put = endNow - start;
    std::vector<std::vector<int>> steps;
    const auto reach = [&](int step, int more) { return steps[step][more + step]; };
    const auto leavesOut = [&](int step, int more) { // the last step
        return more != -step && (more == step || reach(step - 1, more - 1) >= reach(step - 1, more + 1));
    };
    for (int step = 0; step <= std::min(left + put, mostSteps); ++step) {
        steps.emplace_back(2 * step + 1);
        for (int more = -step; more <= step; more += 2) {
            int at = step == 0 ? 0 : leavesOut(step, more) ? reach(step - 1, more - 1) + 1 : reach(step - 1, more + 1);
            while (at < left && at - more < put && before[start + at] == now[start + at - more])
                ++at;
            steps[step][more + step] = at;
            if (at < left || at - more < put)
                continue;
            for (; step >= 0; --step) { // and back
                const bool isOut = step > 0 && leavesOut(step, more);
                const int from = step == 0 ? 0 : isOut ? reach(step - 1, more - 1) + 1 : reach(step - 1, more + 1);
                while (at > from) {
                    --at;
                    places[start + at] = start + at - more;
                }
                at -= isOut;
                more += isOut ? -1 : 1;
            }
            return places;
        }
    }
    return places;
}

/// Any two lines have blanks in common. Those are the same that stand beside the same word.
std::vector<int> findWords(const Pieces& before, const Pieces& now)
{
    const auto isBlank = [](QStringView piece) { return !piece.startsWith(u'<') && !piece[0].isLetterOrNumber(); };
    const auto findSolid = [&isBlank](const Pieces& pieces) {
        std::vector<int> solid;
        for (int i = 0; i < int(pieces.size()); ++i)
            if (!isBlank(pieces[i]))
                solid.push_back(i);
        return solid;
    };
    const auto take = [](const Pieces& pieces, const std::vector<int>& indexes) {
        Pieces taken;
        for (const int i : indexes)
            taken.push_back(pieces[i]);
        return taken;
    };
    const std::vector<int> solid = findSolid(before), solidNow = findSolid(now);
    const std::vector<int> found = findPlaces(take(before, solid), take(now, solidNow));
    std::vector<int> places(before.size(), -1);
    std::vector<bool> areTaken(now.size());
    const auto put = [&](int piece, int place) {
        places[piece] = place;
        areTaken[place] = true;
    };
    for (std::size_t i = 0; i < solid.size(); ++i)
        if (found[i] >= 0)
            put(solid[i], solidNow[found[i]]);
    const auto follow = [&](int piece, int step) {
        const int place = places[piece - step] < 0 ? -1 : places[piece - step] + step;
        if (places[piece] < 0 && place >= 0 && place < int(now.size()) && !areTaken[place] &&
            now[place] == before[piece])
            put(piece, place);
    };
    for (int i = 1; i < int(before.size()); ++i)
        follow(i, 1);
    for (int i = int(before.size()) - 2; i >= 0; --i)
        follow(i, -1);
    return places;
}

/// Where the element ends that is open at `next`: before `last`, or there.
int findEnd(const Pieces& now, int next, int last)
{
    const QStringView end = now[last], name = end.sliced(2, end.size() - 3);
    const auto opens = [name](QStringView piece) {
        return piece.startsWith(u'<') && piece.sliced(1).startsWith(name) &&
               QStringView(u" >").contains(piece[name.size() + 1]);
    };
    for (int depth = 0; next < last; ++next)
        if (now[next] == end && depth-- == 0)
            break;
        else if (opens(now[next]))
            ++depth;
    return next;
}

/// Behind a line that has changed, new ones stand behind its end, and not before it.
void endLinesEarly(std::vector<int>& places, const Pieces& before, const Pieces& now)
{
    int next = 0; // behind the last piece that was found
    for (std::size_t i = 0; i < places.size(); ++i) {
        if (places[i] < 0)
            continue;
        if (before[i].startsWith(u"</"))
            places[i] = findEnd(now, next, places[i]);
        next = places[i] + 1;
    }
}

QString textOf(const Pieces& pieces, int from, int to)
{
    return from < to ? QString(pieces[from].data(), pieces[to - 1].end() - pieces[from].begin()) : QString();
}

/// Between two pieces that both have kept.
struct Change {
    QString text;
    QString added; ///< without what stood there
};

/// The blank between two words may have gone with one that stood there.
void append(QString& text, QStringView words)
{
    if (!text.isEmpty() && !words.isEmpty() && text.back().isLetterOrNumber() && words.front().isLetterOrNumber())
        text += u' ';
    text += words;
}

/// Of words that one has taken out, or written anew, only what the other has added to them stays.
QString joinChanges(const QString& before, const Change& theirs, const Change& mine)
{
    const QString &their = theirs.text, &my = mine.text;
    if (their == before || my == their)
        return my;
    if (my == before)
        return their;
    if (!before.isEmpty() && my.startsWith(before))
        return their + my.sliced(before.size());
    if (!before.isEmpty() && their.startsWith(before))
        return my + their.sliced(before.size());
    if (!before.isEmpty() && their.endsWith(before))
        return their.chopped(before.size()) + my;
    if (!before.isEmpty() && my.endsWith(before))
        return my.chopped(before.size()) + their;
    QString both = theirs.added;
    append(both, mine.added);
    return both;
}

const QRegularExpression& lineTag()
{
    static const QRegularExpression tag("</?(?:p|div|h\\d|ul|ol|li|table|blockquote|pre|center)\\b",
                                        QRegularExpression::CaseInsensitiveOption);
    return tag;
}

/// Paragraphs, lists and the like, with all that is in them, and what stands between them.
Pieces splitLines(QStringView text)
{
    Pieces lines;
    const QChar* start = text.data();
    int depth = 0;
    const auto end = [&lines, &start](const QChar* at) {
        if (at > start)
            lines.emplace_back(start, at);
        start = at;
    };
    for (const QStringView piece : splitLetters(text)) {
        if (!piece.startsWith(u'<') || !lineTag().match(piece.toString()).hasMatch())
            continue;
        const bool isEnd = piece.startsWith(u"</");
        if (!isEnd && depth++ == 0)
            end(piece.begin());
        else if (isEnd && --depth <= 0)
            end(piece.end());
        depth = std::max(depth, 0);
    }
    end(text.end());
    return lines;
}

Pieces splitWords(QStringView text)
{
    Pieces words;
    const auto isPart = [](QStringView piece) { return piece[0].isLetterOrNumber() || piece[0].isMark(); };
    for (const QStringView piece : splitLetters(text))
        if (!words.empty() && isPart(words.back()) && isPart(piece))
            words.back() = QStringView(words.back().begin(), piece.end());
        else
            words.push_back(piece);
    return words;
}

/// Each element ends within the one in which it has begun.
bool arePaired(const QString& html)
{
    static const QRegularExpression tag("<(/?)(\\w+)[^>]*>");
    static const QStringList alone{"br", "hr", "img", "input", "col", "wbr"};
    QStringList open;
    for (const QRegularExpressionMatch& found : tag.globalMatch(html)) {
        const QString name = found.captured(2).toLower();
        if (alone.contains(name))
            continue;
        if (found.capturedLength(1) == 0)
            open += name;
        else if (open.isEmpty() || open.takeLast() != name)
            return false;
    }
    return open.isEmpty();
}

/// What one has made of the pieces of a text.
class Version
{
public:
    Version(Pieces pieces, std::vector<int> places)
        : m_pieces(std::move(pieces))
        , m_places(std::move(places))
        , m_areAdded(m_pieces.size(), true)
    {
        for (const int place : m_places)
            if (place >= 0)
                m_areAdded[place] = false;
    }

    /// Null for a piece that he has taken out.
    QString at(int piece) const { return m_places[piece] < 0 ? QString() : m_pieces[m_places[piece]].toString(); }
    /// What he has up to that piece, or to the end, since the last one that was asked for.
    Change changeUntil(int piece)
    {
        const int end = piece < int(m_places.size()) ? m_places[piece] : int(m_pieces.size());
        if (end < 0)
            return {};
        Change change{textOf(m_pieces, m_next, end), {}};
        for (int i = m_next; i < end; ++i)
            if (m_areAdded[i])
                append(change.added, m_pieces[i]);
        m_next = end + 1;
        return change;
    }

private:
    Pieces m_pieces;
    std::vector<int> m_places; ///< of those that stood there before
    std::vector<bool> m_areAdded;
    int m_next = 0;
};

QString joinWords(const QString& known, const QString& theirs, const QString& mine)
{
    if (known == theirs || mine == theirs)
        return mine;
    if (known == mine)
        return theirs;
    const Pieces base = splitWords(known);
    const auto compare = [&base](const QString& text) {
        Pieces pieces = splitWords(text);
        std::vector<int> places = findWords(base, pieces);
        endLinesEarly(places, base, pieces);
        return Version(std::move(pieces), std::move(places));
    };
    Version first = compare(theirs), second = compare(mine);
    QString joined;
    int from = 0;
    for (int i = 0; i <= int(base.size()); ++i) {
        const bool isEnd = i == int(base.size());
        if (!isEnd && (first.at(i).isNull() || second.at(i).isNull()))
            continue;
        const Change their = first.changeUntil(i), my = second.changeUntil(i);
        append(joined, joinChanges(textOf(base, from, i), their, my));
        if (!isEnd)
            append(joined, base[i]);
        from = i + 1;
    }
    return joined;
}

QSet<QStringView> wordsIn(QStringView line)
{
    QSet<QStringView> words;
    for (const QStringView piece : splitWords(line))
        if (piece[0].isLetterOrNumber())
            words.insert(piece);
    return words;
}

/// Where each line stands in another version, also when it has changed there. `isSplit`: one may have become two, or
/// two one.
std::vector<int> findLines(const Pieces& before, const Pieces& now, bool& isSplit)
{
    constexpr int farthest = 100; // or two long texts with nothing in common would take minutes
    std::vector<int> places = findPlaces(before, now);
    std::vector<QSet<QStringView>> wordsNow(now.size());
    int next = 0;
    for (std::size_t i = 0; i < places.size(); ++i) {
        if (places[i] < 0) {
            const auto known = std::find_if(places.begin() + i, places.end(), [](int place) { return place >= 0; });
            const int end = std::min(next + farthest, known == places.end() ? int(now.size()) : *known);
            const QSet<QStringView> words = wordsIn(before[i]);
            const auto countLike = [&](int line) { // 0: it is another one
                if (wordsNow[line].isEmpty())
                    wordsNow[line] = wordsIn(now[line]);
                const auto common = QSet(words).intersect(wordsNow[line]).size();
                return 2 * common >= std::min(words.size(), wordsNow[line].size()) ? common : 0;
            };
            int alike = end;
            qsizetype most = 0; // any two lines may have an "and"
            for (int line = next; line < end; ++line)
                if (const qsizetype common = countLike(line); common > most) {
                    alike = line;
                    most = common;
                }
            if (words.isEmpty() && next < end && known - places.begin() - std::ptrdiff_t(i) == end - next)
                alike = next; // somebody has written in an empty line
            for (const int beside : {alike < end ? alike - 1 : next - 1, alike + 1})
                isSplit = isSplit || (beside >= 0 && beside < end && countLike(beside) > 0);
            if (alike >= end)
                continue;
            places[i] = alike;
        }
        next = places[i] + 1;
    }
    return places;
}

QString joinLines(const QString& known, const QString& theirs, const QString& mine);

/// Null for one who has taken it out: what the other has added to it stays.
QString joinLine(const QString& line, const QString& theirs, const QString& mine)
{
    static const QRegularExpression list("^(<(?:ul|ol|li|div|blockquote)\\b[^>]*>)(.*)(</\\w+>)$",
                                         QRegularExpression::CaseInsensitiveOption |
                                             QRegularExpression::DotMatchesEverythingOption);
    const QRegularExpressionMatch before = list.match(line), first = list.match(theirs), second = list.match(mine);
    const auto isSame = [&before](const QString& text, const QRegularExpressionMatch& now) {
        return text.isNull() || (now.hasMatch() && now.capturedView(1) == before.capturedView(1));
    };
    if (before.hasMatch() && before.capturedView(2).contains(lineTag()) && isSame(theirs, first) &&
        isSame(mine, second)) {
        const QString lines = joinLines(before.captured(2), first.captured(2), second.captured(2));
        return lines.isEmpty() ? lines : before.captured(1) + lines + before.captured(3);
    }
    const auto orEmpty = [&line](const QString& version) {
        static const QRegularExpression words("<(?:img|br|hr)\\b[^>]*>|(?<=^|>)[^<]+");
        return version.isNull() ? QString(line).remove(words) : version;
    };
    const QString both = joinWords(line, orEmpty(theirs), orEmpty(mine));
    if ((theirs.isNull() || mine.isNull()) && lm::isBlankText(both))
        return {};
    return arePaired(both) ? both : theirs + mine;
}

QString joinLines(const QString& known, const QString& theirs, const QString& mine)
{
    if (known == theirs || mine == theirs)
        return mine;
    if (known == mine)
        return theirs;
    const Pieces base = splitLines(known);
    bool isSplit = false;
    const auto compare = [&base, &isSplit](const QString& text) {
        Pieces lines = splitLines(text);
        std::vector<int> places = findLines(base, lines, isSplit);
        return Version(std::move(lines), std::move(places));
    };
    Version first = compare(theirs), second = compare(mine);
    if (isSplit)
        if (const QString words = joinWords(known, theirs, mine); arePaired(words))
            return words;
    QString joined;
    for (int i = 0; i <= int(base.size()); ++i) {
        const QString their = first.changeUntil(i).text, my = second.changeUntil(i).text;
        joined += their == my ? my : their + my;
        if (i == int(base.size()))
            break;
        joined += joinLine(base[i].toString(), first.at(i), second.at(i));
    }
    return joined;
}

} // namespace

bool lm::isBlankText(const QString& html)
{
    // The Tab key writes spaces that aren't ASCII's.
    static const QRegularExpression tags("<(?!img|hr)[^>]*>|&nbsp;|\\s",
                                         QRegularExpression::CaseInsensitiveOption |
                                             QRegularExpression::UseUnicodePropertiesOption);
    return QString(html).remove(tags).isEmpty();
}

QString lm::joinTexts(const QString& known, const QString& theirs, const QString& mine)
{
    if (known == theirs || mine == theirs)
        return mine;
    if (known == mine)
        return theirs;
    if (isBlankText(known)) { // there are several ways to write nothing
        const bool isMineBlank = isBlankText(mine);
        return isBlankText(theirs) ? mine : isMineBlank ? theirs : theirs + mine;
    }
    return joinLines(known, theirs, mine);
}
