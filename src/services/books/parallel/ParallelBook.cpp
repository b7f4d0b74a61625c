/*
 * Presents an arrangement of several books, kept in a file, as if it were one book. Open loads the
 * arrangement and has to succeed before the other methods that read it are called. GetContent
 * sends gospel events to the harmony and other places to an HTML builder, which gets the settings
 * as they are at that moment, so changes show on the next page. The free function at the end uses
 * the same builder with the program's settings instead of a file.
 */
#include "books/parallel/ParallelBook.h"

#include "books/BookCache.h"
#include "books/parallel/GospelList.h"
#include "books/parallel/ParallelBookFile.h"
#include "books/parallel/ParallelHtmlBuilder.h"
#include "core/Settings.h"
#include "locations/GospelLocation.h"
#include "locations/LocationKinds.h"
#include "locations/Versification.h"

namespace
{

SyncType syncTypeOf(_ParallelBookType type)
{
    switch (type) {
    case ParallelBibles:
    case ParallelGospels:
    case ParallelBiblesPlus:
        return SyncType::Verse;
    case ParallelDictionariesPlus:
        return SyncType::Word;
    }
    // Reached by a number that is none of the enumerators; the switch has no default.
    return SyncType::None;
}

} // namespace

CLMParallelBook::CLMParallelBook(CLMBookCache& books, const CLMGospelList& gospels)
    : m_books(books)
    , m_gospels(gospels)
{
}

void CLMParallelBook::Open(const CLMLibraryLocation& location)
{
    // Loaded apart and taken over only when whole: after a failure the book keeps the arrangement
    // it had, and the caller gets the reason as an exception.
    auto file = std::make_shared<CLMParallelBookFile>(QString::fromStdString(location.BookPath()));
    std::string reason;
    if (!file->Load(&reason))
        throw std::runtime_error(reason);
    m_file = std::move(file);
}

CLMMemBufPtr CLMParallelBook::GetContent(const CLMLocation& location, CLMPageRequest) const
{
    if (const auto* place = dynamic_cast<const CLMParallelLocation*>(&location))
        return BuildParallelBookContent(*place);
    // The first id in the list need not be a Bible; BuildSectionHtml then takes the default one.
    // An empty list gives no page.
    const auto& bibles = m_file->GetSettings().m_TranslationList;
    if (const auto* event = dynamic_cast<const CLMGospelLocation*>(&location); event && !bibles.empty())
        return m_gospels.BuildSectionHtml(event->GetPair(), lm::BookId(bibles.front()));
    return nullptr;
}

CLMMemBufPtr CLMParallelBook::BuildParallelBookContent(const CLMParallelLocation& location) const
{
    const CLMParallelHtmlBuilder builder(m_books, location, m_file->GetSettings());
    switch (m_file->GetDescriptor().m_eType) {
    case ParallelBibles:
        return builder.BuildParallelHtml();
    case ParallelBiblesPlus:
        return builder.BuildParallelPlusHtml();
    case ParallelDictionariesPlus:
        return builder.BuildParallelBooksHtml();
    // Such a book has no page for a parallel place; its pages come from gospel locations in
    // GetContent.
    case ParallelGospels:
        break;
    }
    return nullptr;
}

bool CLMParallelBook::CanDisplay(const CLMLocation& location) const
{
    return dynamic_cast<const CLMParallelLocation*>(&location) != nullptr;
}

std::string CLMParallelBook::GetNumbering() const
{
    const std::vector<std::int32_t>& shown = m_file->GetSettings().m_TranslationList;
    CLMBookPtr bible = m_books.GetDefaultBible();
    if (bible && std::ranges::find(shown, bible->GetInformation()->GetBookId()) != shown.end())
        return bible->GetInformation()->GetAbbreviation();
    // The search stops at the first Bible and leaves it in `bible`. Without a match `bible` holds
    // the last book looked up, or null, so only `hasBible` tells whether it may be used.
    const bool hasBible = std::ranges::any_of(shown, [&](std::int32_t book) {
        bible = m_books.GetBook(lm::BookId(book));
        return bible && bible->GetInformation()->GetCategory() == ebcBibles;
    });
    return hasBible ? bible->GetInformation()->GetAbbreviation() : CLMBookMap::usualNumbering;
}

std::shared_ptr<const CLMBookInformation> CLMParallelBook::GetInformation() const
{
    const CLMParallelBookDesc& descriptor = m_file->GetDescriptor();
    // Made anew on each call, so a changed title or type in the descriptor shows at once.
    return std::make_shared<CLMBookInformation>(lm::BookFacts{.id = lm::BookId(descriptor.m_lBookId),
                                                              .syncType = syncTypeOf(descriptor.m_eType),
                                                              .category = ebcParallelBooks,
                                                              .title = descriptor.m_cTitle});
}

CLMMemBufPtr BuildParallelContent(CLMBookCache& books, const CLMParallelLocation& location)
{
    return CLMParallelHtmlBuilder(books, location, CLMSettings::Instance()->m_parallel).BuildParallelHtml();
}
