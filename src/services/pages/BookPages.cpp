/*
 * Builds two pages about a book: what it holds at a place, and a table of its particulars. Both
 * ask the catalogue first and the cache after it, so a book that only the cache has gives no
 * content. The table is gathered in a Properties object, one add() for each row, and the template
 * is filled once at the end; the rows are handed over in the order of the calls.
 */
#include "pages/BookPages.h"

#include "books/BookCache.h"
#include "library/Library.h"
#include "locations/BookLocation.h"
#include "markup/PageFrames.h"
#include "markup/Template.h"

namespace
{

constexpr int propertiesTemplate = 276;
constexpr CLMPageRequest wholePage{.withHead = true, .withTail = true, .wholePage = true};

// Tries the place as it stands. Only a place without a section, marked by -1, gets a second try:
// its reference is looked up in the book's structure, and the section found there is asked for
// instead. Such a place must have a reference, since it is dereferenced here.
CLMMemBufPtr findContent(const CLMBook& book, const CLMBookLocation& place)
{
    if (const CLMMemBufPtr page = book.GetContent(place, wholePage))
        return page;
    if (place.GetSection() != -1)
        return nullptr;
    const auto section = book.GetStructure()->FindKey(*place.GetReference(), true);
    return section ? book.GetContent(CLMBookLocation(place.GetBookId(), *section), wholePage) : nullptr;
}

/// The rows of a table of names and values. What a book doesn't tell has none.
class Properties
{
public:
    // The value goes through toHtml() but the name doesn't, so a name must be fit for HTML as it
    // is written.
    void add(const char* name, const std::string& value, bool isBold = false)
    {
        if (value.empty())
            return;
        lm::TemplateValues row;
        row.set("NAME", name);
        row.set("VALUE", lm::toHtml(value));
        row.set("VALUE_BOLD", isBold ? "TRUE" : "");
        m_values.addRow("PROPS", std::move(row));
    }
    CLMMemBufPtr makePage() const { return lm::fillPage(propertiesTemplate, m_values); }

private:
    lm::TemplateValues m_values;
};

void addInformation(Properties& properties, const CLMBookInformation& book)
{
    properties.add("Author", book.GetAuthor());
    properties.add("Edition", book.GetEdition());
    properties.add("Copyright", book.GetCopyright());
    properties.add("Publisher", book.GetPublisher());
    properties.add("Publisher location", book.GetPublisherLocation());
    properties.add("Permission to quote", book.GetPermission());
    properties.add("SyncType", GetSyncTypeName(book.GetSyncType()));
}

} // namespace

CLMMemBufPtr BuildBookInfoPage(const CLMLocation& location, LMLibrary::CLibrary& library, CLMBookCache& books)
{
    CLMMemBufPtr page;
    // Null for a location of another kind, which ends in the empty page below.
    const auto* place = dynamic_cast<const CLMBookLocation*>(&location);
    // A book may still be open when it has left the library.
    if (place && library.FindBook(place->GetBookId())) {
        if (const CLMBookPtr book = books.GetBook(place->GetBookId()))
            page = findContent(*book, *place);
    }
    return page ? page : std::make_shared<CLMMemBuf>();
}

CLMMemBufPtr BuildBookPropertiesPage(lm::BookId id, LMLibrary::CLibrary& library, CLMBookCache& books)
{
    const LMLibrary::BookPtr record = library.FindBook(id);
    if (!record)
        return nullptr;

    Properties properties;
    properties.add("Title", record->TITLE.toStdString(), true);
    properties.add("Translation", record->TRANSLATION.toStdString());
    // A book that can't be opened still gets the rows that come from the catalogue.
    if (const CLMBookPtr book = books.GetBook(id))
        addInformation(properties, *book->GetInformation());
    // Two characters for the 0x, eight digits and the closing zero make 11.
    char fullId[11];
    std::snprintf(fullId, sizeof fullId, "0x%08X", static_cast<unsigned>(record->BOOKID));
    properties.add("Full book ID", fullId);
    // The low 16 bits, read as a signed number: 0x0012FFFE gives -2, and 0x00120005 gives 5.
    properties.add("Book ID", std::to_string(static_cast<std::int16_t>(record->BOOKID)));
    // The shift binds before the mask, so this is bits 16 to 23: 0x01120005 gives 0x12, shown as
    // 18.
    properties.add("Publisher ID", std::to_string(record->BOOKID >> 16 & 0xFF));
    properties.add("Edition number", std::to_string(record->EDITIONID));
    properties.add("Category", CLMLibraryLocation::CategoryName(_EBookCategory(record->CATEGORY)).toStdString());
    properties.add("Location", record->LOCATION.toStdString());
    return properties.makePage();
}

std::string GetSyncTypeName(SyncType type)
{
    switch (type) {
    case SyncType::None:
        return "None";
    case SyncType::Verse:
        return "Verse";
    case SyncType::Word:
        return "Word";
    case SyncType::Date:
        return "Date";
    case SyncType::Strong:
        return "Strong";
    }
    // Reached by a value without a case above. The table of properties then has no such row, as
    // add() skips empty values.
    return {};
}
