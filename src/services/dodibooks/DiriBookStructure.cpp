/*
 * Finds the way between section keys, pages, anchors and references in one book. A page is a run
 * of neighbouring sections, and paging and anchors are reckoned from its first and last key.
 * GetReference leads from a section to a verse, word or day, and FindKey leads back; both choose
 * by the book's sync type. Verses are first brought into the book's own numbering, because its
 * sections are looked up by that. Passages can fall into several key ranges, some of them empty.
 */
#include "dodibooks/DiriBookStructure.h"

#include "locations/ChapterStart.h"
#include "locations/Versification.h"

#include <QRegularExpression>

namespace
{

constexpr int yearOfDays = 2008; // it has all of them

const QStringList& monthNames()
{
    static const QStringList names = {"january", "february", "march",     "april",   "may",      "june",
                                      "july",    "august",   "september", "october", "november", "december"};
    return names;
}

} // namespace

std::pair<int, int> ParseMonthDay(const QString& title)
{
    // Either a month with or without a day, or a number alone: "January 5" gives {1, 5}, "March"
    // gives {3, 0} and "17" gives {0, 17}. A title with neither gives {0, 0}, so zero means that
    // the part is not known.
    static const QRegularExpression date(QStringLiteral("(%1)\\s*(\\d*)|(\\d+)").arg(monthNames().join(u'|')),
                                         QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch match = date.match(title);
    const QString month = match.captured(1).toLower();
    const QString day = month.isEmpty() ? match.captured(3) : match.captured(2);
    return {month.isEmpty() ? 0 : static_cast<int>(monthNames().indexOf(month)) + 1, day.toInt()};
}

// The parameters have been moved from by the time the numbering and the keys are built, so these
// read the members. That works only while m_document, m_information and m_map are declared before
// them in the class, as members are set up in that order.
CLMDiriBookStructure::CLMDiriBookStructure(DIRIDocument document, std::shared_ptr<const CLMBookInformation> information,
                                           const CLMBookMap& map)
    : m_document(std::move(document))
    , m_information(std::move(information))
    , m_map(map)
    , m_numbering(numberingOf(*m_information, &m_map))
    , m_keys(m_document)
{
}

std::vector<CLMBookStructure::Child> CLMDiriBookStructure::GetChildKeys(std::int32_t key) const
{
    std::vector<Child> children;
    for (const int child : m_document.ChildKeys(key))
        children.push_back({child, GetTitle(child)});
    return children;
}

bool CLMDiriBookStructure::HasKey(std::int32_t key) const
{
    // The root at 0 counts even in a book without sections below it. Other keys count only if they
    // have children, so this is false for a section at the bottom.
    return key == 0 || !m_document.ChildKeys(key).empty();
}

QString CLMDiriBookStructure::GetTitle(std::int32_t key) const
{
    const auto section = m_document.SectionByKey(key);
    return section ? section->name : QString();
}

std::int32_t CLMDiriBookStructure::FindNextPageKey(std::int32_t key) const
{
    const std::int32_t next = GetPageRange(key).last + 1;
    return next < m_document.SectionCount() ? next : -1;
}

std::int32_t CLMDiriBookStructure::FindPreviousPageKey(std::int32_t key) const
{
    // This is the last section of the page before, not its first. On the page that begins at 0 it
    // becomes -1, which callers take as none.
    return GetPageRange(key).first - 1;
}

std::int32_t CLMDiriBookStructure::GetNextKey(std::int32_t key) const
{
    // The last key stays where it is, and so does 0.
    return key > 0 && key < m_document.SectionCount() - 1 ? key + 1 : key;
}

std::int32_t CLMDiriBookStructure::GetPreviousKey(std::int32_t key) const
{
    return key > 0 ? key - 1 : key;
}

std::int32_t CLMDiriBookStructure::GetNextPage(std::int32_t key) const
{
    const std::int32_t next = FindNextPageKey(key);
    return next < 0 ? key : next;
}

std::int32_t CLMDiriBookStructure::GetPreviousPage(std::int32_t key) const
{
    const std::int32_t before = FindPreviousPageKey(key);
    // The page that begins at 0 is never the answer. With pages 0, 1 to 9 and 10 to 19, key 12
    // leads to 1, but key 5 stays at 5.
    const std::int32_t page = before < 0 ? 0 : GetPageRange(before).first;
    return page > 0 ? page : key;
}

CLMBookStructure::KeyRange CLMDiriBookStructure::GetPageRange(std::int32_t key) const
{
    const auto section = m_document.SectionByKey(key);
    // A key without a section counts as a page of its own, so callers always get a range.
    return section ? KeyRange{section->firstOfBlock, section->lastOfBlock} : KeyRange{key, key};
}

std::int32_t CLMDiriBookStructure::GetPageKey(std::int32_t key) const
{
    return key - GetPageRange(key).first;
}

std::string CLMDiriBookStructure::GetAnchor(std::int32_t key) const
{
    // The anchor is the distance from the start of the page: section 42 on a page from 40 to 49
    // has "2".
    return std::to_string(GetPageKey(key));
}

std::optional<std::int32_t> CLMDiriBookStructure::ParseAnchor(const std::string& anchor, std::int32_t keyOfPage) const
{
    bool isNumber = false;
    const int offset = QByteArray::fromStdString(anchor).toInt(&isNumber);
    const auto [first, last] = GetPageRange(keyOfPage);
    // The way back from GetAnchor: on that same page "2" gives 42, while "10" lies beyond its end
    // and gives nothing, as does text that is no number.
    return isNumber && offset >= 0 && offset <= last - first ? std::optional(first + offset) : std::nullopt;
}

std::shared_ptr<CLMBookReference> CLMDiriBookStructure::GetReference(std::int32_t key) const
{
    const auto section = m_document.SectionByKey(key);
    // A section whose book number is 0 has no verse. It ends in the empty reference at the bottom,
    // so the result is never null.
    if (section && m_information->GetSyncType() == SyncType::Verse && section->verse[0] != 0)
        return std::make_shared<CLMBookReference>(GetPassage(*section));
    if (m_information->GetSyncType() == SyncType::Word) {
        if (const QString word = m_keys.wordOf(key); !word.isEmpty())
            return std::make_shared<CLMBookReference>(word);
    }
    if (m_information->GetSyncType() == SyncType::Date) {
        if (const QDate day = GetDay(key); day.isValid())
            return std::make_shared<CLMBookReference>(day);
    }
    return std::make_shared<CLMBookReference>();
}

/// Headings of books and chapters carry the first verse below them, but stand for all of them.
BCV CLMDiriBookStructure::GetPassage(const cSectionsData& section) const
{
    const bool isBible = m_information->GetCategory() == ebcBibles;
    BCV passage(section.verse[0], section.verse[1], section.verse[2], m_numbering);
    // A heading of the first level at 1:1 becomes the whole book, one of the second level at 3:1
    // the whole chapter 3:0. FindPassage reads the zeros in the same way.
    if (isBible && section.level == 1 && passage.c == 1 && passage.v == 1)
        passage.c = passage.v = 0;
    else if (isBible && section.level == 2 && passage.v == 1)
        passage.v = 0;
    return passage;
}

/// A day may stand under its month.
QDate CLMDiriBookStructure::GetDay(std::int32_t key) const
{
    int month = 0;
    int day = 0;
    // Climbs from the section to its parents until month and day are both known. For "5" under
    // "January", the first round finds the day and the second the month.
    for (auto section = m_document.SectionByKey(key); section && !(month && day);
         section = m_document.SectionByKey(section->parent)) {
        const auto [itsMonth, itsDay] = ParseMonthDay(section->name);
        month = itsMonth ? itsMonth : month;
        day = itsDay ? itsDay : day;
    }
    // A month alone stands for its first day. A day that the month lacks makes the date invalid,
    // and GetReference then passes it over.
    return month ? QDate(yearOfDays, month, std::max(day, 1)) : QDate();
}

std::optional<std::int32_t> CLMDiriBookStructure::FindKey(const CLMBookReference& reference, bool exact) const
{
    using Kind = CLMBookReference::Kind;
    const Kind kind = reference.GetKind();
    switch (m_information->GetSyncType()) {
    case SyncType::Verse:
        // A reference of a kind that doesn't suit the book finds nothing, here and in the cases
        // below.
        return kind == Kind::Verses ? FindPassage(lm::startIn(m_map, reference.GetRange().start, m_numbering), exact)
                                    : std::nullopt;
    case SyncType::Word:
        return kind == Kind::Word || kind == Kind::Strong ? m_keys.find(reference.GetWord(), exact) : std::nullopt;
    case SyncType::Date:
        // The year is dropped, so 5 January of any year is looked up as "0105". The match is exact
        // whatever the caller asked for.
        return kind == Kind::Date ? m_keys.find(reference.GetDate().toString(QStringLiteral("MMdd")), true)
                                  : std::nullopt;
    default:
        return kind == Kind::Path ? m_document.SectionByPath(reference.GetSecondText()) : std::nullopt;
    }
}

std::optional<std::int32_t> CLMDiriBookStructure::FindVerse(const BCV& verse) const
{
    const cDodiBook& book = m_document.GetBook();
    // A chapter or verse of 0 stands for the whole and is looked up as 1.
    const auto number = [](std::uint32_t part) { return static_cast<int>(std::max(part, 1u)); };
    return book.GetVSyncKey(static_cast<int>(verse.b), number(verse.c), number(verse.v));
}

bool CLMDiriBookStructure::IsLeftOut(const BCV& verse) const
{
    return m_information->GetCategory() == ebcBibles && !FindVerse(m_map.InTranslation(verse, m_numbering));
}

/// A verse that the text lacks is followed to the one before it.
std::optional<std::int32_t> CLMDiriBookStructure::FindPassage(const BCV& verse, bool exact) const
{
    auto key = FindVerse(verse);
    // If 3:18 is missing, 3:17 is tried, then 3:16, down to the first verse of the chapter. This
    // happens even when an exact match is wanted; "exact" only rules out the start of the book as
    // a last resort.
    for (BCV before = verse; !key && before.v > 1;) {
        --before.v;
        key = FindVerse(before);
    }
    if (!key && !exact)
        key = FindVerse({verse.b, 1, 1, verse.translation});
    // A whole chapter or book begins with its heading, when that is on the same page.
    for (int level = verse.c == 0   ? 1
                     : verse.v == 0 ? 2
                                    : 0;
         key && level > 0 && m_information->GetCategory() == ebcBibles;) {
        // Climbs from the verse found to the heading of the wanted level, 1 for a book and 2 for a
        // chapter. It stops earlier if the parent lies before the first section of this page.
        const auto section = m_document.SectionByKey(*key);
        if (section->level <= level || section->parent < section->firstOfBlock)
            break;
        key = section->parent;
    }
    return key;
}

std::vector<CLMBookStructure::KeyRange> CLMDiriBookStructure::FindRange(const BCVRange& range) const
{
    std::vector<KeyRange> parts;
    // One range can become several in the book's numbering. One that isn't found stays in the list
    // as 0 to -1, over which a loop from first to last does nothing.
    for (const BCVRange& own : m_map.InTranslation(range, m_numbering))
        parts.push_back(FindOwnRange(own));
    return parts;
}

CLMBookStructure::KeyRange CLMDiriBookStructure::FindOwnRange(const BCVRange& range) const
{
    constexpr KeyRange none{0, -1};
    const BCV& end = range.end.IsEmpty() ? range.start : range.end;
    const auto first = FindPassage(range.start, true);
    auto last = FindPassage(end, true);
    if (!first || !last)
        return none;
    // All of a chapter or book.
    while (end.v == 0) {
        // Goes on while the next section belongs to the same book and, if a chapter was named, to
        // the same chapter. An end of 3:0 thus reaches the last section of chapter 3.
        const auto next = m_document.SectionByKey(*last + 1);
        if (!next || next->verse[0] != end.b || (end.c != 0 && next->verse[1] != end.c))
            break;
        ++*last;
    }
    // For a verse that the text lacks, FindPassage gave the one before it, which doesn't belong to
    // the range, so one is added. If verse 17 is at key 57 and 18 is missing, 18 to 20 starts at
    // 58, and 18 alone gives 58 to 57, which is empty.
    return {*first + IsLeftOut(range.start), *last};
}
