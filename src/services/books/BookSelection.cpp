/*
 * Fills the book lists of the settings, pairs of a book id and a tick, from the library, and reads
 * the ticked ones back. The Init functions append a whole category unticked and tick the defaults
 * afterwards; the order matters, since select() can only tick what is already in the list. They
 * don't look for duplicates, so GetSelection() calls them on empty lists only. A list that has
 * entries gets its new books through MergeCatalogue().
 */
#include "books/BookSelection.h"

#include "books/DefaultBooks.h"
#include "library/Editions.h"

using LMLibrary::BookPtr;
using LMLibrary::CLibrary;

namespace LMBookSelect
{

namespace
{

// The commentaries that a new user starts with.
constexpr std::int32_t firstCommentaries[] = {355, 356};

void select(BookList& selection, const BookPtr& book)
{
    if (!book)
        return;
    // Searches for the unticked pair. An entry that is ticked already isn't found and keeps its
    // tick, so selecting a book twice does no harm; a book that the list lacks is not added.
    const auto entry = std::find(selection.begin(), selection.end(), BookList::value_type(book->BOOKID, false));
    if (entry != selection.end())
        entry->second = true;
}

} // namespace

void InitBibleSelection(CLMBookSettings& settings, CLibrary& library)
{
    AppendCategoryToSelection(settings.m_refbibles, library, ebcBibles);
    select(settings.m_refbibles, FindDefaultBible(library));
}

void InitSecondBibleSelection(CLMBookSettings& settings, CLibrary& library)
{
    AppendCategoryToSelection(settings.m_passagebibles, library, ebcBibles);
    select(settings.m_passagebibles, FindDefaultBible(library));
}

void InitDictionarySelection(CLMBookSettings& settings, CLibrary& library)
{
    AppendCategoryToSelection(settings.m_dictionaries, library, ebcDictionaries);
    select(settings.m_dictionaries, FindDefaultDictionary(library));
}

void InitCommentarySelection(CLMBookSettings& settings, CLibrary& library)
{
    BookList& selection = settings.m_commentaries;
    AppendCategoryToSelection(selection, library, ebcCommentaries);
    bool isAnyThere = false;
    for (const std::int32_t id : firstCommentaries) {
        const BookPtr book = library.FindEdition(id);
        select(selection, book);
        isAnyThere |= book != nullptr;
    }
    // When the library has none of the starting commentaries, the first of the list is ticked in
    // their place, so that the user doesn't begin without one.
    if (!isAnyThere && !selection.empty())
        selection.front().second = true;
}

void InitCompareSelection(CLMBookSettings& settings, CLibrary& library)
{
    AppendCategoryToSelection(settings.m_parallelbibles, library, ebcBibles);
    select(settings.m_parallelbibles, FindDefaultBible(library));
    // The default Bible may be one of these; its second selection changes nothing. A translation
    // that the library lacks comes as null and is passed over.
    for (const char* translation : {"KJV", "NKJV", "ASV"})
        select(settings.m_parallelbibles, library.FindBookByTrans(translation));
}

void FollowEditions(CLMSettings& settings, CLibrary& library)
{
    // The id is a reference into the settings, so assigning to it changes the preference in place.
    // Numbers from lm::newestEdition up are not looked up, and an id without a book stays as it
    // is.
    settings.ForEachBook([&library](std::int32_t& id) {
        const BookPtr book = id < lm::newestEdition ? library.FindBook(id) : nullptr;
        if (book)
            id = book->BOOKID;
    });
}

void MergeCatalogue(CLMBookSettings& settings, CLibrary& library, _EBookCategory category)
{
    BookList* const selection = category == ebcBibles         ? &settings.m_refbibles
                                : category == ebcCommentaries ? &settings.m_commentaries
                                : category == ebcDictionaries ? &settings.m_dictionaries
                                                              : nullptr;
    // Other categories leave the pointer null and change nothing. The lists m_passagebibles and
    // m_parallelbibles are not extended here, though they hold Bibles too.
    if (selection)
        AppendNewBooksToSelection(*selection, library, category);
}

void AppendNewBooksToSelection(BookList& selection, CLibrary& library, _EBookCategory category)
{
    std::vector<BookPtr> books = library.FindBooksByCategory(category);
    // Compares ids alone, whatever the tick, so that a book the user has unticked isn't added
    // again. With 5 ticked and 7 unticked in the list, and 5, 7 and 9 in the library, only 9 is
    // appended.
    std::erase_if(books, [&](const BookPtr& book) {
        return std::any_of(selection.begin(), selection.end(),
                           [&](const auto& entry) { return entry.first == book->BOOKID; });
    });
    AppendCatalogueBooksToSelection(selection, books);
}

std::vector<BookPtr> GetSelection(CLMBookSettings& settings, CLibrary& library, _EBookCategory category)
{
    switch (category) {
    case ebcBibles:
        // Only an empty list is filled. One that has entries but no ticks is left alone and gives
        // no books, since the user may want none.
        if (settings.m_refbibles.empty())
            InitBibleSelection(settings, library);
        return GetSelectedCatalogueBooks(library, category, settings.m_refbibles);
    case ebcDictionaries:
        if (settings.m_dictionaries.empty())
            InitDictionarySelection(settings, library);
        return GetSelectedCatalogueBooks(library, category, settings.m_dictionaries);
    default:
        return {};
    }
}

BookList GetCompareSelection(const CLMBookSettings& settings)
{
    return GetSelectedEntries(settings.m_parallelbibles);
}

void AppendCatalogueBooksToSelection(BookList& selection, const std::vector<BookPtr>& books)
{
    for (const BookPtr& book : books)
        selection.emplace_back(book->BOOKID, false);
}

void AppendCategoryToSelection(BookList& selection, CLibrary& library, _EBookCategory category)
{
    AppendCatalogueBooksToSelection(selection, library.FindBooksByCategory(category));
}

std::vector<BookPtr> GetSelectedCatalogueBooks(CLibrary& library, _EBookCategory category, const BookList& selection)
{
    std::vector<BookPtr> books = library.FindBooksByCategory(category);
    // Starts from the library's books, so ids that it no longer has drop out by themselves. The
    // pair must carry the tick: an unticked entry counts like a missing one.
    std::erase_if(books, [&](const BookPtr& book) {
        return std::find(selection.begin(), selection.end(), BookList::value_type(book->BOOKID, true)) ==
               selection.end();
    });
    return books;
}

BookList GetSelectedEntries(const BookList& selection)
{
    BookList selected;
    // Asks no library, so ticked entries of books that are gone are kept, in the order of the
    // list.
    std::copy_if(selection.begin(), selection.end(), std::back_inserter(selected),
                 [](const auto& entry) { return entry.second; });
    return selected;
}

} // namespace LMBookSelect
