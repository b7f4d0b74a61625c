/*
 * Converts between book ids and their names, and between the last verses of chapters and a line of
 * text. Each writer has a reader that takes its output.
 */
#include "locations/BibleChapters.h"

#include <QByteArray>
#include <QByteArrayList>

namespace lm
{

static constexpr std::string_view ofOneBook = "Book ";

std::string nameCounting(BookId book)
{
    // Book 7 becomes "Book 7". The id is written as a signed number because toInt reads it back as
    // one.
    return std::string(ofOneBook) + std::to_string(std::int32_t(book));
}

std::optional<BookId> findCountingBook(std::string_view name)
{
    if (!name.starts_with(ofOneBook))
        return {};
    name.remove_prefix(ofOneBook.size());
    return BookId(QByteArray(name.data(), qsizetype(name.size())).toInt());
}

std::string writeLastVerses(const std::vector<BCV>& ends)
{
    std::string text;
    std::uint32_t book = 0, chapter = 0;
    for (const BCV& end : ends) {
        if (end.b != book) {
            text += (text.empty() ? "" : ";") + std::to_string(end.b) + ':';
            book = end.b;
            chapter = 0;
        }
        // Chapters must come in rising order within a book. Last verses 31 for chapter 1 and 24
        // for chapter 3 give "1:31,0,24,".
        while (++chapter < end.c) // it isn't there
            text += "0,";
        text += std::to_string(end.v) + ',';
    }
    return text;
}

std::vector<BCV> readLastVerses(std::string_view text)
{
    std::vector<BCV> ends;
    for (const QByteArray& book : QByteArray(text.data(), qsizetype(text.size())).split(';')) {
        const qsizetype colon = book.indexOf(':');
        const std::uint32_t number = book.left(colon).toUInt();
        std::uint32_t chapter = 0;
        for (const QByteArray& last : book.mid(colon + 1).split(',')) {
            ++chapter;
            // The 0 of a missing chapter is counted but not stored, and so is the empty piece
            // behind the last comma.
            if (const std::uint32_t verse = last.toUInt(); number && verse)
                ends.emplace_back(number, chapter, verse);
        }
    }
    return ends;
}

} // namespace lm
