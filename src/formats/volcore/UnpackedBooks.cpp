/*
 * Keeps unpacked books by the address of their BookFile, up to a limit of bytes. One mutex guards
 * the map, the sum of bytes and the counter of uses, by which the book to drop is chosen.
 */
#include "volcore/UnpackedBooks.h"

#include <unistd.h>

namespace lm
{

UnpackedBooks::UnpackedBooks(std::size_t memory)
    : m_memory(memory)
{
}

UnpackedBooks& UnpackedBooks::ofProgram()
{
    static UnpackedBooks books(std::size_t(sysconf(_SC_PHYS_PAGES)) * std::size_t(sysconf(_SC_PAGESIZE)) / 8);
    return books;
}

UnpackedBookPtr UnpackedBooks::find(const BookFile& book)
{
    const std::lock_guard lock(m_mutex);
    const auto found = m_books.find(&book);
    if (found == m_books.end())
        return nullptr;
    found->second.lastUse = ++m_uses;
    return found->second.book;
}

void UnpackedBooks::add(const BookFile& book, UnpackedBookPtr unpacked)
{
    const std::lock_guard lock(m_mutex);
    // The book must not be kept yet, or the bytes of its old entry would stay counted.
    m_used += unpacked->bytes();
    m_books[&book] = {std::move(unpacked), ++m_uses};
    // A book larger than the whole memory goes again at once, as the last one, while its caller
    // still holds it.
    while (m_used > m_memory) {
        const auto oldest =
            std::ranges::min_element(m_books, {}, [](const auto& entry) { return entry.second.lastUse; });
        m_used -= oldest->second.book->bytes();
        m_books.erase(oldest);
    }
}

void UnpackedBooks::remove(const BookFile& book)
{
    const std::lock_guard lock(m_mutex);
    const auto found = m_books.find(&book);
    if (found == m_books.end())
        return;
    m_used -= found->second.book->bytes();
    m_books.erase(found);
}

} // namespace lm
