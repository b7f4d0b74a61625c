/*
 * Decides whether two books with the same id but different titles are different works or merely
 * editions of one. Headings are reduced to plain words and matched first, which needs only the
 * book structures. Only if enough headings match and the series titles differ are the texts under
 * the matching headings compared, by pairs of neighbouring words.
 */
#include "volinstall/AnotherMaker.h"

#include "base/FoldDiacritics.h"
#include "books/Subjects.h"
#include "locations/BookLocation.h"
#include "words/HtmlWords.h"

#include <QRegularExpression>

#include <algorithm>
#include <map>
#include <ranges>
#include <set>

namespace LMVolinstall
{

namespace
{

/// "The Sower" may be "41. THE SOWER" in the next edition.
QString plainHeading(const QString& heading)
{
    static const QRegularExpression numbersAndSigns(QStringLiteral("\\b[IVXLC]+\\b|[^\\pL]+"));
    const QString folded = FoldDiacritics(heading);
    const QString words = QString(folded).replace(numbersAndSigns, QStringLiteral(" ")).simplified();
    // A heading of nothing but numbers, such as "XIV", would end up empty and collide with the key
    // for the book's beginning, so it keeps its folded form.
    return (words.isEmpty() ? folded : words).toCaseFolded();
}

/// Of the first two levels, without their numbers; of equal ones the first section. The book's beginning has none.
std::map<QString, std::int32_t> headingsOf(const CLMBook& book)
{
    std::map<QString, std::int32_t> headings;
    const std::shared_ptr<CLMBookStructure> structure = book.GetStructure();
    for (const CLMBookStructure::Child& part : structure->GetChildKeys(0)) {
        // The empty key sorts first in the map, so two books that both have sections always share
        // this entry, and their beginnings are among the texts compared.
        headings.try_emplace(QString(), part.key);
        headings.try_emplace(plainHeading(part.title), part.key);
        for (const CLMBookStructure::Child& section : structure->GetChildKeys(part.key))
            headings.try_emplace(plainHeading(section.title), section.key);
    }
    return headings;
}

/// The neighbours among the first words from that section on: other texts have few of them, even in one language. Only
/// one edition may have numbers of verses, or Strong's.
std::set<QString> firstPairs(const CLMBook& book, std::int32_t section)
{
    constexpr std::size_t enough = 50;
    constexpr int mostSections = 20;
    const std::shared_ptr<CLMBookStructure> structure = book.GetStructure();
    std::set<QString> pairs;
    QString before;
    for (int i = 0; i < mostSections && pairs.size() < enough; ++i) {
        const CLMMemBufPtr text = book.GetContent(CLMBookLocation(book.GetInformation()->GetBookId(), section), {});
        for (const auto& entry : TokenizeHtmlWords(text ? QString::fromUtf8(text->bytes()) : QString(), true)) {
            // Skipped before it can become the previous word, so "God 430 created" gives the same
            // pair as "God created".
            if (std::ranges::any_of(entry.word, [](QChar c) { return c.isDigit(); }))
                continue;
            pairs.insert(before + u' ' + entry.word);
            before = entry.word;
        }
        // The last section is recognised by getting its own key back.
        const std::int32_t next = structure->GetNextKey(section);
        if (next == section)
            break;
        section = next;
    }
    return pairs;
}

} // namespace

bool isOfAnotherMaker(const CLMBook& one, const CLMBook& other)
{
    const auto first = one.GetInformation();
    const auto second = other.GetInformation();
    if (first->GetBookId() != second->GetBookId() || first->GetTitle() == second->GetTitle())
        return false;
    const std::map<QString, std::int32_t> headings = headingsOf(one);
    const std::map<QString, std::int32_t> others = headingsOf(other);
    std::vector<std::pair<std::int32_t, std::int32_t>> common;
    for (const auto& [heading, section] : headings)
        if (const auto same = others.find(heading); same != others.end())
            common.emplace_back(section, same->second);
    // With 10 and 30 headings, 4 in common give 8 < 10 and settle it, while 5 go on to the next
    // checks. A book without headings never settles it here.
    if (common.size() * 2 < std::min(headings.size(), others.size()))
        return true;
    if (lm::titleOfSeries(*first) == lm::titleOfSeries(*second))
        return false;

    constexpr std::size_t mostCompared = 20;
    constexpr std::size_t fewestPairs = 20; // else there is too little text to tell
    std::size_t all = 0;
    std::size_t equal = 0;
    for (const auto& [section, otherSection] : common | std::views::take(mostCompared)) {
        const std::set<QString> pairs = firstPairs(one, section);
        const std::set<QString> otherPairs = firstPairs(other, otherSection);
        // The smaller set limits how many pairs can match, so a shorter text is not counted as
        // different for its length.
        all += std::min(pairs.size(), otherPairs.size());
        equal +=
            std::size_t(std::ranges::count_if(pairs, [&](const QString& pair) { return otherPairs.contains(pair); }));
    }
    // Of 200 possible pairs, 99 equal ones mean another maker and 100 do not.
    return all >= fewestPairs && equal * 2 < all;
}

} // namespace LMVolinstall
