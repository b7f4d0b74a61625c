/*
 * Finds the book to use when only its purpose is known. Mostly that is the user's choice from the
 * settings, or else the first book of the category; for a Bible the file must also exist if
 * possible, and a substitute should be in the same language. Some special books are looked up by
 * fixed ids, and groups of dictionaries by the low half of their ids.
 * RefreshBibleCatalogueRecords() works the other way and writes into the library what the opened
 * Bibles say.
 */
#include "books/DefaultBooks.h"

#include "books/BookCache.h"
#include "books/BookSelection.h"
#include "core/Settings.h"
#include "locations/BibleReference.h"
#include "locations/BookLookup.h"

#include <QFile>

using LMLibrary::BookPtr;
using LMLibrary::CLibrary;
using BookName = lm::BookLookup::BookName;

namespace
{

constexpr std::int32_t illustrationBook = 0x7F28018B;
constexpr std::int32_t mapBook = 0x7F280188;
constexpr std::int32_t taggedGreekNewTestament = 0x7F3F01F0;
constexpr std::int32_t greekMorphologyText = 0x7F3F01F1;
constexpr std::int32_t lemmaDictionary = 0x7F280187;

/// The dictionaries whose number, which doesn't tell the edition, is one of these.
std::vector<std::int32_t> findDictionaries(CLibrary& library, std::initializer_list<std::int32_t> numbers)
{
    std::vector<std::int32_t> ids;
    for (const BookPtr& book : library.FindBooksByCategory(ebcDictionaries)) {
        // The low 16 bits are the number: 0x7F280187 gives 0x0187, which is 391, whatever stands
        // above it. The ids come out in the library's order, not in that of the numbers.
        if (std::find(numbers.begin(), numbers.end(), book->BOOKID & 0xFFFF) != numbers.end())
            ids.push_back(book->BOOKID);
    }
    return ids;
}

/// What the reader compares is in a language that he knows.
std::vector<BookPtr> getBibles(CLibrary& library)
{
    // The Bibles ticked for comparison go in front of the whole category, so a search from the
    // start prefers them. A ticked Bible therefore stands in the list twice.
    std::vector<BookPtr> bibles = LMBookSelect::GetSelectedCatalogueBooks(
        library, ebcBibles, CLMSettings::Instance()->m_booksettings.m_parallelbibles);
    std::ranges::copy(library.FindBooksByCategory(ebcBibles), std::back_inserter(bibles));
    return bibles;
}

/// Whether the two Bibles call most books alike that both have: they are in one language then.
bool areNamedAlike(const std::vector<BookName>& one, const std::vector<BookName>& other)
{
    int common = 0, alike = 0;
    for (const BookName& its : one) {
        const auto same = std::ranges::find(other, its.book, &BookName::book);
        common += same != other.end();
        alike += same != other.end() && same->name == its.name;
    }
    // More than half must agree: of 66 common books 34 are enough and 33 are not. Without common
    // books 0 > 0 is false, so a Bible whose names are unknown is like no other.
    return alike * 2 > common;
}

} // namespace

BookPtr FindLibraryBookOrFirst(CLibrary& library, std::int32_t id, _EBookCategory category)
{
    if (const BookPtr found = library.FindBook(id))
        return found;
    const std::vector<BookPtr> books = library.FindBooksByCategory(category);
    return books.empty() ? nullptr : books.front();
}

BookPtr FindDefaultBible(CLibrary& library)
{
    // The library may list a Bible whose file is not there, so being listed isn't enough.
    const auto isThere = [](const BookPtr& bible) { return QFile::exists(bible->LOCATION); };
    const BookPtr chosen = library.FindBook(CLMSettings::Instance()->m_masterBible);
    if (chosen && isThere(chosen))
        return chosen;
    const std::vector<BookPtr> bibles = getBibles(library);
    const auto namesOf = [&library](const BookPtr& bible) { return library.GetBookNames(lm::BookId(bible->BOOKID)); };
    auto other = bibles.end();
    // The chosen Bible is in the library but its file is missing, so its book names serve to find
    // a substitute in the same language. Without a choice, or without names for it, `other` stays
    // at the end.
    if (const std::vector<BookName> own = chosen ? namesOf(chosen) : std::vector<BookName>(); !own.empty())
        other = std::ranges::find_if(
            bibles, [&](const BookPtr& bible) { return isThere(bible) && areNamedAlike(own, namesOf(bible)); });
    // Nothing alike was found, or there was nothing to compare; now any Bible whose file exists
    // will do.
    if (other == bibles.end())
        other = std::ranges::find_if(bibles, isThere);
    if (other != bibles.end())
        return *other;
    // No file exists at all. The chosen Bible is returned even so, or else the first one listed;
    // null is left only for a library that has neither.
    return chosen || bibles.empty() ? chosen : bibles.front();
}

std::vector<BookPtr> GetOtherBibles(CLibrary& library)
{
    const lm::BookLookup& books = lm::BookLookup::current();
    const std::vector<BookName> own = books.bookNames(books.defaultTranslation());
    std::vector<BookPtr> bibles = getBibles(library);
    // Bibles in the language of the default translation move to the front, and the others follow
    // rather than being dropped. The partition is stable to keep the ticked ones first within both
    // groups. If the default translation has no known names, the order doesn't change.
    std::ranges::stable_partition(bibles, [&](const BookPtr& bible) {
        return areNamedAlike(own, books.bookNames(bible->TRANSLATION.toStdString()));
    });
    return bibles;
}

BookPtr FindDefaultDictionary(CLibrary& library)
{
    return FindLibraryBookOrFirst(library, CLMSettings::Instance()->m_masterDictionary, ebcDictionaries);
}

BookPtr FindDefaultGreekStrongDictionary(CLibrary& library)
{
    return FindLibraryBookOrFirst(library, CLMSettings::Instance()->m_masterGreekStrong, ebcDictionaries);
}

BookPtr FindDefaultHebrewStrongDictionary(CLibrary& library)
{
    return FindLibraryBookOrFirst(library, CLMSettings::Instance()->m_masterHebrewStrong, ebcDictionaries);
}

BookPtr FindDefaultTopicalBook(CLibrary& library)
{
    return FindLibraryBookOrFirst(library, CLMSettings::Instance()->m_masterTopical, ebcDictionaries);
}

BookPtr FindDefaultBookFor(CLibrary& library, const CLMBookReference& reference)
{
    switch (reference.GetKind()) {
    case CLMBookReference::Kind::Verses:
        return FindDefaultBible(library);
    case CLMBookReference::Kind::Strong:
        // Strong's numbers count Hebrew and Greek words separately, so the same number means
        // another word in each, and the language has to choose the dictionary.
        return reference.GetStrongLanguage() == CLMBookReference::StrongLanguage::Hebrew
                   ? FindDefaultHebrewStrongDictionary(library)
                   : FindDefaultGreekStrongDictionary(library);
    default:
        return FindDefaultDictionary(library);
    }
}

BookPtr FindIllustrationBook(CLibrary& library)
{
    return library.FindBook(illustrationBook);
}

BookPtr FindMapBook(CLibrary& library)
{
    return library.FindBook(mapBook);
}

BookPtr FindTaggedGreekNewTestament(CLibrary& library)
{
    return library.FindBook(taggedGreekNewTestament);
}

BookPtr FindGreekMorphologyText(CLibrary& library)
{
    return library.FindBook(greekMorphologyText);
}

BookPtr FindLemmaDictionary(CLibrary& library)
{
    return library.FindBook(lemmaDictionary);
}

std::vector<std::int32_t> GetHebrewStrongDictionaryIds(CLibrary& library)
{
    // 228 and 389 stand in the Greek list as well; only the last number differs.
    return findDictionaries(library, {228, 389, 396});
}

std::vector<std::int32_t> GetGreekStrongDictionaryIds(CLibrary& library)
{
    return findDictionaries(library, {228, 389, 397});
}

std::vector<std::int32_t> GetTopicalBookIds(CLibrary& library)
{
    return findDictionaries(library, {231, 238, 251});
}

bool RefreshBibleCatalogueRecords(CLibrary& library, CLMBookCache& books)
{
    bool allOpened = true;
    for (const BookPtr& bible : library.FindBooksByCategory(ebcBibles)) {
        // A record that has its name already is skipped, which spares opening its book.
        if (!bible->TRANSLATION.isEmpty())
            continue;
        if (const CLMBookPtr book = books.GetBook(bible->BOOKID)) {
            bible->TRANSLATION = QString::fromStdString(book->GetInformation()->GetAbbreviation());
            library.UpdateBook(*bible);
        } else {
            // One Bible that can't be opened doesn't stop the rest; the result tells the caller
            // that a record still lacks its name.
            allOpened = false;
        }
    }
    return allOpened;
}
