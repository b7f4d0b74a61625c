/*
 * Splits a page into numbered words and finds a place or passage again after the text has changed.
 * The constructors all end in the one for a QString, which fills the words and sections that the
 * searches read. find() compares position by position and turns to findAltered() when the middle
 * word doesn't fit; findMost() aligns a whole passage. Since at() gives an empty string beyond
 * either end, windows may run over the edges, and empty words are kept from counting as matches.
 */
#include "userdata/PageWords.h"

#include "base/FoldDiacritics.h"
#include "words/HtmlWords.h"

#include <QRegularExpression>

#include <deque>
#include <tuple>

namespace lm
{

namespace
{

QString readable(const QByteArray& page)
{
    const qsizetype end = page.indexOf("<p class='damage'>");
    return QString::fromUtf8(end < 0 ? page : page.first(end));
}

/// How many words of the first list are in the second one, in the same order.
qsizetype countInOrder(const QStringList& first, const QStringList& second)
{
    // One row of the table for the longest common subsequence is enough, as `before` saves the
    // value diagonally above. "a b c" against "a x c" gives 2.
    std::vector<qsizetype> row(std::size_t(second.size()) + 1);
    for (const QString& word : first) {
        qsizetype before = 0; // in the last row and column
        for (qsizetype i = 0; i < second.size(); ++i) {
            const qsizetype above = row[i + 1];
            row[i + 1] = !word.isEmpty() && word == second[i] ? before + 1 : std::max(above, row[i]);
            before = above;
        }
    }
    return row.back();
}

} // namespace

PageWords::PageWords(const CLMMemBufPtr& page)
    : PageWords(page ? readable(page->bytes()) : QString())
{
}

// Escaped, so that a "<" in the text isn't taken for a tag.
PageWords::PageWords(const std::string& text)
    : PageWords(QString::fromStdString(text).toHtmlEscaped())
{
}

PageWords::PageWords(const QString& page)
{
    static const QRegularExpression anchor("<a name=(?:'SyncTree' id=)?['\"]([^'\"]+)['\"]>");
    qsizetype end = 0;
    for (const QRegularExpressionMatch& found : anchor.globalMatch(page)) {
        // The words before the anchor are added first, so size() + 1 is the number of the first
        // one after it: 4 after three words. An anchor at the very end points one past the last
        // word.
        m_words += countedWords(QStringView(page).sliced(end, found.capturedStart() - end));
        end = found.capturedStart();
        m_sections.push_back({found.captured(1).toStdString(), std::int32_t(m_words.size() + 1)});
    }
    m_words += countedWords(QStringView(page).sliced(end));
}

std::string PageWords::around(std::int32_t word) const
{
    QStringList words;
    // Always nine places, blank ones included: around(1) begins with four spaces. Thus the word
    // itself has index `reach` after a split.
    for (std::int32_t i = word - reach; i <= word + reach; ++i)
        words += at(i);
    return words.join(u' ').toStdString();
}

std::int32_t PageWords::find(const QString& around, std::int32_t old, WordRange within) const
{
    const QStringList words = FoldDiacritics(around).split(u' ');
    std::deque<QString> here; // and those beside it
    for (std::int32_t i = -reach; i < reach; ++i)
        here.push_back(FoldDiacritics(at(within.first + i)));
    const qsizetype count = words.size() - words.count(QString());
    // Compared by matches, then by nearness to the old place, then by the higher number. Of nine
    // words five must match; at the start of a page, where only five are known, three.
    std::tuple best{count / 2, 0, -1};
    for (std::int32_t word = within.first; word <= std::min(within.last, all().last); ++word) {
        here.push_back(FoldDiacritics(at(word + reach)));
        qsizetype same = 0;
        for (std::int32_t i = 0; i < words.size() && i < std::ssize(here); ++i)
            same += !words[i].isEmpty() && words[i] == here[std::size_t(i)];
        here.pop_front();
        if (same > count / 2)
            best = std::max(best, std::tuple(same, -std::abs(word - old), word));
    }
    const std::int32_t found = std::get<2>(best);
    const auto isItself = [&](std::int32_t word) { return words.value(reach) == FoldDiacritics(at(word)); };
    if (found < 0 || isItself(found))
        return found;
    // In lists, lines are alike: one like its own may have come in, or its own stands elsewhere.
    const auto isSide = [&](std::int32_t word, std::int32_t step) {
        for (std::int32_t i = 1; i <= reach; ++i)
            if (words.value(reach + step * i) != FoldDiacritics(at(word + step * i)))
                return false;
        return true;
    };
    // Starts one step beyond the allowed distance, so a word exactly `moved` away still counts.
    std::tuple nearest{-moved - 1, -1};
    for (std::int32_t word = std::max(within.first, found - moved); word <= std::min(within.last, found + moved);
         ++word)
        if (isItself(word) && (isSide(word, 1) || isSide(word, -1)))
            nearest = std::max(nearest, std::tuple(-std::abs(word - found), word));
    if (std::get<1>(nearest) >= 0)
        return std::get<1>(nearest);
    // It has changed, or a new one has come in beside it.
    const std::int32_t beside = findAltered(around, old, within);
    // The altered place is taken only if the word itself is there; otherwise the majority decides.
    return beside >= 0 && isItself(beside) ? beside : found;
}

std::int32_t PageWords::findAltered(const QString& words, std::int32_t old, WordRange within) const
{
    const QStringList around = FoldDiacritics(words).split(u' ');
    const qsizetype count = around.size() - around.count(QString());
    // Two more than `reach`, so that two words may come in on one side and its four old ones still
    // be seen.
    constexpr std::int32_t far = reach + 2;
    QStringList here; // with those beside it
    for (std::int32_t word = within.first - far; word <= std::min(within.last, all().last) + far; ++word)
        here += FoldDiacritics(at(word));
    std::tuple best{qsizetype(0), 0, -1};
    for (qsizetype i = far; i < here.size() - far; ++i) {
        const bool isSame = around.value(reach) == here[i];
        // Each side is counted separately, so a word that has changed sides doesn't count. Of nine
        // words, six are needed below.
        const qsizetype same =
            isSame + countInOrder(around.first(std::min<qsizetype>(reach, around.size())), here.sliced(i - far, far)) +
            countInOrder(around.sliced(std::min<qsizetype>(reach + 1, around.size())), here.sliced(i + 1, far));
        const auto word = std::int32_t(within.first + i - far);
        // In a long article, another sentence may be much like one that is gone.
        if (3 * same >= 2 * count && std::abs(word - old) <= moved)
            best = std::max(best, std::tuple(same, -std::abs(word - old), word));
    }
    return std::get<2>(best);
}

WordRange PageWords::findMost(const PageWords& passage, WordRange within) const
{
    /// Ends with the same word; each one that only one of both texts has counts against it.
    struct Part {
        // The order of the fields matters for the comparison: worth decides first.
        std::int32_t worth = 0, same = 0, first = 0;
        auto operator<=>(const Part&) const = default;
    };
    QStringList words;
    for (const QString& word : passage.words())
        words += FoldDiacritics(word).toCaseFolded();
    std::vector<Part> row(std::size_t(words.size()) + 1);
    Part best;
    std::int32_t end = -1;
    for (std::int32_t word = within.first; word <= std::min(within.last, all().last); ++word) {
        const QString here = FoldDiacritics(at(word)).toCaseFolded();
        Part before; // in the last row and column
        for (std::size_t i = 1; i < row.size(); ++i) {
            Part part = std::max(row[i], row[i - 1]);
            // A match adds 3, a skipped word on either side takes 1, and a run that has sunk to
            // nothing starts afresh. "a b c" in "a x b c" goes 3, 2, 5, 8 and yields words 1 to 4.
            part = part.worth > 1 ? Part{part.worth - 1, part.same, part.first} : Part{};
            if (here == words[qsizetype(i) - 1])
                part = std::max(part, Part{before.worth + 3, before.same + 1, before.same ? before.first : word});
            before = std::exchange(row[i], part);
            if (part.worth > best.worth) {
                best = part;
                end = word;
            }
        }
    }
    // An empty passage has no match and gives -1, too; of three words, two are enough.
    return best.same > 0 && 3 * best.same >= 2 * words.size() ? WordRange{best.first, end} : WordRange{-1, -1};
}

} // namespace lm
