/*
 * Writes the hits of one book as a flat row of numbers and reads them back. EncodeResData needs
 * sections and words sorted, as it looks them up by halving. DecodeResData goes through a
 * NumberReader, which answers a shortage with zeros and remembers it, so that one check at the end
 * can refuse the whole record.
 */
#include "search/ResultData.h"

#include <QtEndian>

namespace lm
{

namespace
{

/// Takes numbers from the front of a record, as long as there are any.
class NumberReader
{
public:
    explicit NumberReader(QByteArrayView bytes)
        : m_bytes(bytes)
    {
    }

    qsizetype left() const { return m_bytes.size() / qsizetype(sizeof(std::int32_t)); }
    std::int32_t next()
    {
        if (left() == 0) {
            m_isWhole = false;
            return 0;
        }
        const auto number = qFromLittleEndian<std::int32_t>(m_bytes.data());
        m_bytes = m_bytes.sliced(sizeof number);
        return number;
    }
    /// A number of things that follow, each at least `size` numbers long.
    std::int32_t nextCount(int size)
    {
        const std::int32_t count = next();
        // Checked before anyone loops over it: a count of 1000 with 10 numbers left becomes 0, and
        // the record is refused in the end.
        m_isWhole = m_isWhole && count >= 0 && count <= left() / size;
        return m_isWhole ? count : 0;
    }
    /// Whether all was there that was asked for, and nothing more.
    bool isWhole() const { return m_isWhole && m_bytes.isEmpty(); }

private:
    QByteArrayView m_bytes;
    bool m_isWhole = true;
};

void sortOnce(auto& list)
{
    std::sort(list.begin(), list.end());
    list.erase(std::unique(list.begin(), list.end()), list.end());
}

} // namespace

QByteArray EncodeResData(const BookHits& hits)
{
    // Sections {3, 7} of 10, with words at 3:5, 3:9 and 7:2, give 2, 10, 3, then 3, 2, 5, 9, then
    // 7, 1, 2. The third number grows as append runs.
    std::vector<std::int32_t> numbers = {std::int32_t(hits.sections.size()), hits.sectionCount, 0};
    const auto append = [&](std::int32_t section) {
        const auto words = std::equal_range(hits.words.begin(), hits.words.end(), section, BySection());
        for (const WordHit& word : std::ranges::subrange(words.first, words.second))
            numbers.push_back(word.position);
        const auto count = std::int32_t(words.second - words.first);
        numbers[2] += count;
        return count;
    };
    for (const std::int32_t section : hits.sections) {
        numbers.insert(numbers.end(), {section, 0});
        const std::size_t count = numbers.size() - 1;
        numbers[count] = append(section);
    }
    // Words of section 0 form the rest of the record, without a count before them. If 0 is listed
    // as a section, the loop has written them already.
    if (!std::binary_search(hits.sections.begin(), hits.sections.end(), 0))
        append(0);

    QByteArray bytes(qsizetype(numbers.size() * sizeof(std::int32_t)), Qt::Uninitialized);
    qToLittleEndian<std::int32_t>(numbers.data(), qsizetype(numbers.size()), bytes.data());
    return bytes;
}

std::optional<BookHits> DecodeResData(BookId book, QByteArrayView bytes)
{
    BookHits hits{.book = book};
    NumberReader numbers(bytes);
    const std::int32_t sections = numbers.next();
    hits.sectionCount = numbers.next();
    numbers.next();
    for (std::int32_t i = 0; i < sections && numbers.left() > 0; ++i) {
        const std::int32_t section = numbers.next();
        hits.sections.push_back(section);
        for (std::int32_t count = numbers.nextCount(1); count > 0; --count)
            hits.words.push_back({section, numbers.next()});
    }
    // This also refuses a negative number of sections, for which the loop above doesn't run at
    // all.
    if (std::int32_t(hits.sections.size()) != sections)
        return std::nullopt;
    while (numbers.left() > 0)
        hits.words.push_back({0, numbers.next()});
    if (!numbers.isWhole())
        return std::nullopt;
    sortOnce(hits.sections);
    sortOnce(hits.words);
    return hits;
}

} // namespace lm
