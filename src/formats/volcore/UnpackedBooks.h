#pragma once

#include "volcore/QueryTerms.h"
#include "volcore/SearchText.h"

#include <mutex>
#include <unordered_map>

namespace lm
{

/// What a search needs of a book.
struct UnpackedBook {
    explicit UnpackedBook(const BookFile& book)
        : text(book)
        , dictionary(book)
    {
    }
    std::size_t bytes() const { return text.bytes() + dictionary.bytes(); }

    const SearchText text;
    const Dictionary dictionary;
};
using UnpackedBookPtr = std::shared_ptr<const UnpackedBook>;

/// Keeps the books searched last, as many as its memory holds; those not used for longest go first. Who searches one
/// holds it meanwhile. Any thread may ask.
class UnpackedBooks
{
public:
    /// In bytes.
    explicit UnpackedBooks(std::size_t memory);
    /// Those of the program, in an eighth of the machine's memory.
    static UnpackedBooks& ofProgram();

    /// Null when it isn't kept (any longer).
    UnpackedBookPtr find(const BookFile& book);
    void add(const BookFile& book, UnpackedBookPtr unpacked);
    void remove(const BookFile& book);

private:
    struct Entry {
        UnpackedBookPtr book;
        std::uint64_t lastUse;
    };

    const std::size_t m_memory;
    std::mutex m_mutex;
    std::unordered_map<const BookFile*, Entry> m_books;
    std::size_t m_used = 0;
    std::uint64_t m_uses = 0;
};

} // namespace lm
