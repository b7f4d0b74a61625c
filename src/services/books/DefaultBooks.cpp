#include "books/DefaultBooks.h"

#include "books/BookCache.h"
#include "books/BookSelection.h"
#include "core/Settings.h"
#include "locations/BibleReference.h"

#include <QFile>

using LMLibrary::BookPtr;
using LMLibrary::CLibrary;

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
        if (std::find(numbers.begin(), numbers.end(), book->BOOKID & 0xFFFF) != numbers.end())
            ids.push_back(book->BOOKID);
    }
    return ids;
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
    const auto isThere = [](const BookPtr& bible) { return QFile::exists(bible->LOCATION); };
    const BookPtr chosen = library.FindBook(CLMSettings::Instance()->m_masterBible);
    if (chosen && isThere(chosen))
        return chosen;
    const std::vector<BookPtr> bibles = GetOtherBibles(library);
    const auto other = std::ranges::find_if(bibles, isThere);
    if (other != bibles.end())
        return *other;
    return chosen || bibles.empty() ? chosen : bibles.front();
}

std::vector<BookPtr> GetOtherBibles(CLibrary& library)
{
    // What the reader compares is in a language that he knows.
    std::vector<BookPtr> bibles = LMBookSelect::GetSelectedCatalogueBooks(
        library, ebcBibles, CLMSettings::Instance()->m_booksettings.m_parallelbibles);
    std::ranges::copy(library.FindBooksByCategory(ebcBibles), std::back_inserter(bibles));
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
        if (!bible->TRANSLATION.isEmpty())
            continue;
        if (const CLMBookPtr book = books.GetBook(bible->BOOKID)) {
            bible->TRANSLATION = QString::fromStdString(book->GetInformation()->GetAbbreviation());
            library.UpdateBook(*bible);
        } else {
            allOpened = false;
        }
    }
    return allOpened;
}
