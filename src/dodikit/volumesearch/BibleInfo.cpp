/*
 * Answers questions about the books of one translation from the Bible data that the whole program
 * shares. The constructor turns the name into a number, and the methods look the translation up by
 * it when asked. An unknown translation gives an empty name and no books.
 */
#include "volumesearch/BibleInfo.h"

#include "lmref/BookNames.h"

#include <algorithm>

namespace
{

/// All forms of the book, the most usual one first.
std::vector<int> booksCalled(const QString& name)
{
    const auto isMeant = [&name](QStringView other) { return name.compare(other, Qt::CaseInsensitive) == 0; };
    const auto names = lm::BookNames();
    // The list of books is filled up with zeros, so it is read up to the first one.
    if (const auto row = std::ranges::find_if(names, isMeant, &lm::BookName::name); row != names.end())
        return {row->books.begin(), std::ranges::find(row->books, 0)};
    for (int book = 1; !lm::AbbrevBookName(book).isEmpty(); ++book)
        if (isMeant(lm::AbbrevBookName(book)))
            return {book};
    return {};
}

} // namespace

DIRIBibleInfo::DIRIBibleInfo(const QString& translation)
    : m_id(m_data.GetTranslationIDFromName(translation))
{
}

QString DIRIBibleInfo::TranslationName() const
{
    const cTranslation* translation = m_data.translation(m_id);
    return translation ? translation->GetTranslationName() : QString();
}

int DIRIBibleInfo::TotalBooks() const
{
    const cTranslation* translation = m_data.translation(m_id);
    return translation ? int(translation->books().size()) : 0;
}

int DIRIBibleInfo::BookByIndex(int index) const
{
    // The total is 0 for an unknown translation, so no index passes the check and the pointer
    // isn't used when null.
    return index >= 1 && index <= TotalBooks() ? m_data.translation(m_id)->books()[std::size_t(index - 1)] : 0;
}

int DIRIBibleInfo::BookNumberByName(const QString& name) const
{
    std::vector<int> books = booksCalled(name);
    if (books.empty())
        return 0;
    // Similar books go behind those that the name itself means, so they are chosen only when the
    // translation has none of these.
    std::ranges::copy(m_data.verses.GetSimilarBooks(books.front()), std::back_inserter(books));
    const cTranslation* translation = m_data.translation(m_id);
    const auto known = std::ranges::find_if(
        books, [translation](int book) { return translation && translation->GetBookPosition(book) > 0; });
    // A known name gives its usual number even if the translation lacks the book; 0 is kept for
    // names that mean no book.
    return known == books.end() ? books.front() : *known;
}
