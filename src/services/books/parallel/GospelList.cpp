/*
 * Reads a harmony of the gospels from an SQLite table and answers questions about it: which event
 * a verse belongs to, and what a page with its passages looks like. Load turns the rows into
 * sections, and the lookups search these in the order of the table. Their results are plain
 * positions, which mean something only until the next Load. BuildSectionHtml takes such a position
 * and gets the text from a Bible out of the book cache.
 */
#include "books/parallel/GospelList.h"

#include "base/Sqlite.h"
#include "books/BookCache.h"
#include "books/Subjects.h"
#include "locations/ReferenceFormatter.h"
#include "locations/Versification.h"
#include "markup/PageFrames.h"
#include "markup/Template.h"

namespace
{

constexpr int sectionTemplate = 394;

bool isBible(const CLMBookPtr& book)
{
    return book && book->GetInformation()->GetCategory() == ebcBibles;
}

// Takes book, chapter and verse from three columns in a row, beginning with the given one.
BCV readVerse(const sqlite3x::sqlite3_cursor& row, int column)
{
    const auto number = [&row](int column) { return static_cast<std::uint32_t>(row.get_int(column)); };
    return {number(column), number(column + 1), number(column + 2), CLMBookMap::usualNumbering};
}

} // namespace

CLMGospelList::CLMGospelList(CLMBookCache& books, const CLMBookMap& map)
    : m_books(books)
    , m_map(map)
{
}

// Rows with the same name become one section as long as they follow each other: the names A, A, B,
// A give three sections, the first with two passages. A row without a name adds nothing, but it
// parts its neighbours, so A, nameless, A gives two sections.
bool CLMGospelList::Load(const QString& path)
{
    m_sections.clear();
    try {
        sqlite3x::sqlite3_connection database(path, sqlite3x::sqlite3_connection::Access::readOnly);
        sqlite3x::sqlite3_statement statement(database,
                                              "SELECT sGospelName, iBStart, iCStart, iVStart, iBEnd, iCEnd, iVEnd "
                                              "FROM FullGospelInfo ORDER BY PKID");
        std::string previous;
        for (sqlite3x::sqlite3_cursor rows = statement.execute_reader(); rows.read();) {
            // An event whose name comes back later is another one.
            const std::string name = rows.get_string(0);
            if (!name.empty()) {
                if (name != previous)
                    m_sections.push_back({name, {}});
                // There is a section to add to, because the first row with a name differs from the
                // empty `previous` and has just made one.
                m_sections.back().entries.push_back({readVerse(rows, 1), readVerse(rows, 4)});
            }
            previous = name;
        }
        return true;
    } catch (const sqlite3x::database_error&) {
        // An error may come after some rows were read; half a harmony must not stay behind.
        m_sections.clear();
        return false;
    }
}

// Any number is allowed here, negative ones too. The empty section is static so that the reference
// stays valid after the return.
const CLMGospelList::CLMGospelSection& CLMGospelList::find(int section) const
{
    static const CLMGospelSection none;
    return section >= 0 && section < GetSectionCount() ? m_sections[section] : none;
}

const std::vector<BCVRange>& CLMGospelList::GetSection(int section) const
{
    return find(section).entries;
}

const std::string& CLMGospelList::GetSectionName(int section) const
{
    return find(section).name;
}

std::optional<CLMGospelPair> CLMGospelList::FindPair(const BCV& verse) const
{
    for (int section = 0; section < GetSectionCount(); ++section) {
        const std::vector<BCVRange>& entries = m_sections[section].entries;
        for (std::size_t entry = 0; entry < entries.size(); ++entry) {
            const BCV& start = entries[entry].start;
            // The translation is left out of the comparison, since the stored verses all carry the
            // usual numbering.
            if (start.b == verse.b && start.c == verse.c && start.v == verse.v)
                return CLMGospelPair{section, static_cast<std::int32_t>(entry)};
        }
    }
    return {};
}

// A passage that starts with the verse wins over one that merely contains it, even when the latter
// belongs to an earlier event.
std::optional<int> CLMGospelList::FindEvent(const BCV& verse) const
{
    if (const auto place = FindPair(verse))
        return place->section;
    const auto event = std::ranges::find_if(m_sections, [&verse](const CLMGospelSection& section) {
        return std::ranges::any_of(section.entries, [&verse](const BCVRange& passage) {
            return passage.Overlaps({verse, verse});
        });
    });
    return event == m_sections.end() ? std::nullopt : std::optional(int(event - m_sections.begin()));
}

CLMMemBufPtr CLMGospelList::BuildSectionHtml(CLMGospelPair place, lm::BookId wanted) const
{
    // A copy, because it is cut down below. Entry -1 keeps all passages of the event; another
    // entry outside the list leaves none, and the result is then null.
    std::vector<BCVRange> passages = GetSection(place.section);
    if (place.entry >= 0 && place.entry < static_cast<int>(passages.size()))
        passages = {passages[place.entry]};
    else if (place.entry != -1)
        passages.clear();
    const CLMBookPtr chosen = m_books.GetBook(wanted);
    const CLMBookPtr bible = isBible(chosen) ? chosen : m_books.GetDefaultBible();
    if (passages.empty() || !bible)
        return nullptr;

    lm::TemplateValues values;
    values.set("COLUMNS", std::to_string(passages.size()));
    for (const BCVRange& passage : passages) {
        lm::TemplateValues row;
        // Whole percents, so three passages get 33% each. The check above has made sure that there
        // is at least one to divide by.
        row.set("CELLWIDTH", std::to_string(100 / passages.size()) + '%');
        row.set("REFERENCE",
                FormatBCVRanges(m_map, m_map.InTranslation(passage, bible->GetInformation()->GetAbbreviation())));
        row.set("VERSES", bible->MarkLanguage(lm::passageOf(*bible, passage)));
        values.addRow("GOSPELS", std::move(row));
    }
    const CLMMemBufPtr page = LoadHtmlPageHead();
    const std::string text = lm::fillTemplate(LoadBinaryResource(sectionTemplate), values);
    page->Append(std::make_shared<CLMMemBuf>(QByteArray::fromStdString(text)));
    page->Append(MakeHtmlPageTail());
    return page;
}
