/*
 * Reads the pages of an SQLite file from its bare bytes, and builds new inner pages.
 * readFirstRowBelow() walks down a tree and hands the page where it ends to readFirstRow(), which
 * decodes the first key and the kinds of its values. findFreePages() follows the chain of free
 * pages. makeInnerPage() puts a parent above leaves whose own parent is of no use. Since the file
 * may be damaged, walks through it are bounded.
 */
#include "base/DatabasePages.h"

#include "base/Bytes.h"

namespace lm
{

namespace
{

constexpr std::uint8_t innerPage = 5, leafPage = 13;
constexpr int cellsOfLeaf = 8, cellsOfInner = 12, rightmost = 8;

template <class Number>
Number bigEndianAt(QByteArrayView bytes, qint64 offset)
{
    return qFromBigEndian(numberAt<Number>(bytes, offset));
}

/// Of one to nine bytes; all but the last one have their upper bit.
std::int64_t readNumber(QByteArrayView bytes, qint64& at)
{
    std::uint64_t number = 0;
    for (int i = 0; i < 8; ++i) {
        const auto byte = numberAt<std::uint8_t>(bytes, at++);
        number = number << 7 | (byte & 0x7F);
        // The bytes 0x81 0x00 give 1, then 1 << 7 | 0 = 128.
        if (!(byte & 0x80))
            return std::int64_t(number);
    }
    // The ninth byte counts with all its bits: 8 * 7 + 8 = 64.
    return std::int64_t(number << 8 | numberAt<std::uint8_t>(bytes, at++));
}

QByteArray toNumber(std::int64_t number)
{
    // 128 gives 0x00, then 0x81 goes before it. The number must not be negative: shifting would
    // never bring it to 0.
    QByteArray bytes(1, char(number & 0x7F));
    while (number >>= 7)
        bytes.prepend(char((number & 0x7F) | 0x80));
    return bytes;
}

char kindOf(std::int64_t type)
{
    constexpr int real = 7, firstText = 12;
    // 12 is an empty blob and 13 an empty text. 8 and 9 stand for the integers 0 and 1, so they
    // end as 'i' below.
    if (type >= firstText)
        return type % 2 ? 't' : 'b';
    return type == 0 ? 'n' : type == real ? 'r' : 'i';
}

QByteArrayView pageOf(QByteArrayView file, qint64 pageSize, std::uint32_t page)
{
    const qint64 start = (qint64(page) - 1) * pageSize;
    return page > 0 && start + pageSize <= file.size() ? file.sliced(start, pageSize) : QByteArrayView();
}

} // namespace

std::optional<FirstRow> readFirstRow(QByteArrayView file, qint64 pageSize, std::uint32_t page)
{
    const QByteArrayView bytes = pageOf(file, pageSize, page);
    // Page 1 is left out: the header of the file comes first there, so these offsets don't fit.
    if (page < 2 || numberAt<std::uint8_t>(bytes, 0) != leafPage || bigEndianAt<std::uint16_t>(bytes, 3) == 0)
        return {};
    qint64 at = bigEndianAt<std::uint16_t>(bytes, cellsOfLeaf);
    readNumber(bytes, at); // length of the row
    FirstRow row{readNumber(bytes, at), {}};
    const qint64 start = at;
    const std::int64_t length = readNumber(bytes, at);
    // The length includes its own bytes, so it counts from start: 3 leaves two bytes of types. A
    // damaged length ends at the page.
    while (at < std::min(start + length, pageSize))
        row.kinds += kindOf(readNumber(bytes, at));
    return row;
}

std::optional<FirstRow> readFirstRowBelow(QByteArrayView file, qint64 pageSize, std::uint32_t page)
{
    // Damaged pages may lead in a circle. If the last one reached is still no leaf, readFirstRow()
    // answers with nothing.
    constexpr int deepest = 20;
    for (int depth = 0; depth < deepest; ++depth) {
        const QByteArrayView bytes = pageOf(file, pageSize, page);
        if (page < 2 || numberAt<std::uint8_t>(bytes, 0) != innerPage)
            break;
        const bool hasCells = bigEndianAt<std::uint16_t>(bytes, 3) > 0;
        page =
            bigEndianAt<std::uint32_t>(bytes, hasCells ? bigEndianAt<std::uint16_t>(bytes, cellsOfInner) : rightmost);
    }
    return readFirstRow(file, pageSize, page);
}

std::set<std::uint32_t> findFreePages(QByteArrayView file, qint64 pageSize)
{
    constexpr int firstList = 32, listed = 8;
    std::set<std::uint32_t> pages;
    auto list = bigEndianAt<std::uint32_t>(file, firstList);
    // A page that is already known ends the walk, even in a circle. The 0 that closes a chain gets
    // into the set too, but names no page.
    while (pages.insert(list).second) {
        const QByteArrayView bytes = pageOf(file, pageSize, list);
        // Of 1024 numbers in a page of 4096 bytes, two are the next list and this count, so at
        // most 1022 follow.
        const qint64 count = std::min<qint64>(bigEndianAt<std::uint32_t>(bytes, 4), pageSize / 4 - 2);
        for (qint64 i = 0; i < count; ++i)
            pages.insert(bigEndianAt<std::uint32_t>(bytes, listed + 4 * i));
        list = bigEndianAt<std::uint32_t>(bytes, 0);
    }
    return pages;
}

// Needs at least one leaf. Those it has used are taken off the front of the span, so the caller
// can go on with the rest.
QByteArray makeInnerPage(std::span<const Leaf>& leaves, qint64 pageSize)
{
    QByteArray page(pageSize, 0);
    const auto write = [&page](qint64 at, auto number) { qToBigEndian(number, page.data() + at); };
    qint64 free = pageSize;
    std::uint16_t cells = 0;
    for (; leaves.size() > 1; leaves = leaves.subspan(1)) {
        // The highest key that the leaf may hold: 49 if the next one begins with 50. The lower
        // bound keeps toNumber() from a negative number.
        const QByteArray last = toNumber(std::max<std::int64_t>(leaves[1].firstKey - 1, 0));
        const qint64 start = free - 4 - last.size();
        // Cells grow down from the end and their 2-byte offsets up from 12; they must not meet.
        if (start < cellsOfInner + 2 * (cells + 1))
            break;
        free = start;
        write(free, leaves[0].page);
        page.replace(free + 4, last.size(), last);
        write(cellsOfInner + 2 * cells++, std::uint16_t(free));
    }
    page[0] = char(innerPage);
    write(3, cells);
    write(5, std::uint16_t(free));
    // The leaf left without a cell, being the last or no longer fitting, goes here, where no key
    // is needed.
    write(rightmost, leaves[0].page);
    leaves = leaves.subspan(1);
    return page;
}

} // namespace lm
