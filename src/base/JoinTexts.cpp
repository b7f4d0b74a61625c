#include "base/JoinTexts.h"

#include <QRegularExpression>

#include <algorithm>
#include <vector>

namespace
{

/// Letters, and tags and entities as a whole.
using Pieces = std::vector<QStringView>;

Pieces split(QStringView text)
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

/// Any two words have letters in common. Those between changes are the same only with others beside them.
void dropChance(std::vector<int>& places, const Pieces& before)
{
    constexpr std::size_t many = 3;
    for (std::size_t start = 0, end = 0; start < places.size(); start = end) {
        const auto goesOn = [&] { return places[end] >= 0 && places[end] == places[end - 1] + 1; };
        for (end = start + 1; end < places.size() && goesOn();)
            ++end;
        const bool hasTag = std::any_of(before.begin() + start, before.begin() + end,
                                        [](QStringView piece) { return piece.startsWith(u'<'); });
        if (start > 0 && end < places.size() && end - start < many && !hasTag)
            std::fill(places.begin() + start, places.begin() + end, -1);
    }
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

Change changeOf(const Pieces& now, int from, int to, const std::vector<bool>& areAdded)
{
    Change change{textOf(now, from, to), {}};
    for (int i = from; i < to; ++i)
        if (areAdded[i])
            change.added += now[i];
    return change;
}

std::vector<bool> findAdded(const Pieces& now, const std::vector<int>& places)
{
    std::vector<bool> areAdded(now.size(), true);
    for (const int place : places)
        if (place >= 0)
            areAdded[place] = false;
    return areAdded;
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
    return theirs.added + mine.added;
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
    const Pieces base = split(known), first = split(theirs), second = split(mine);
    std::vector<int> inFirst = findPlaces(base, first), inSecond = findPlaces(base, second);
    for (auto* const places : {&inFirst, &inSecond})
        dropChance(*places, base);
    endLinesEarly(inFirst, base, first);
    endLinesEarly(inSecond, base, second);
    const std::vector<bool> areAddedFirst = findAdded(first, inFirst), areAddedSecond = findAdded(second, inSecond);
    QString joined;
    int from = 0, fromFirst = 0, fromSecond = 0;
    for (int i = 0; i <= int(base.size()); ++i) {
        const bool isEnd = i == int(base.size());
        if (!isEnd && (inFirst[i] < 0 || inSecond[i] < 0))
            continue;
        // What stands between two pieces that both have kept.
        const int toFirst = isEnd ? int(first.size()) : inFirst[i];
        const int toSecond = isEnd ? int(second.size()) : inSecond[i];
        const QString before = textOf(base, from, i);
        joined += joinChanges(before, changeOf(first, fromFirst, toFirst, areAddedFirst),
                              changeOf(second, fromSecond, toSecond, areAddedSecond));
        if (!isEnd)
            joined += base[i];
        from = i + 1;
        fromFirst = toFirst + 1;
        fromSecond = toSecond + 1;
    }
    return joined;
}
