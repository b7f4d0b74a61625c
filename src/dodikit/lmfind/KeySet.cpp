/*
 * Keeps a set of numbers as an ascending vector without duplicates, and offers set operations,
 * shifting, widening and a packed form with one bit per key. Only the constructor sorts. The other
 * methods build new sets by appending in ascending order, and searching and combining depend on
 * that order.
 */
#include "lmfind/KeySet.h"

#include <QtEndian>

#include <algorithm>

namespace lm
{

KeySet::KeySet(std::vector<int> keys)
    : m_keys(std::move(keys))
{
    std::ranges::sort(m_keys);
    m_keys.erase(std::unique(m_keys.begin(), m_keys.end()), m_keys.end());
}

bool KeySet::contains(int key) const
{
    return std::ranges::binary_search(m_keys, key);
}

KeySet KeySet::combined(Operator with, const KeySet& other) const
{
    KeySet result;
    const auto end = std::back_inserter(result.m_keys);
    switch (with) {
    case Operator::And:
        std::ranges::set_intersection(m_keys, other.m_keys, end);
        break;
    case Operator::Or:
        std::ranges::set_union(m_keys, other.m_keys, end);
        break;
    case Operator::Xor:
        std::ranges::set_symmetric_difference(m_keys, other.m_keys, end);
        break;
    case Operator::AndNot:
        std::ranges::set_difference(m_keys, other.m_keys, end);
        break;
    }
    return result;
}

KeySet KeySet::shifted(int by, int end) const
{
    KeySet result;
    for (const int key : m_keys) {
        // Keys that leave the range from 0 to end - 1 are dropped: {1, 5} shifted by -2 gives {3}.
        if (key + by >= 0 && key + by < end)
            result.m_keys.push_back(key + by);
    }
    return result;
}

KeySet KeySet::widened(int distance, int end) const
{
    KeySet result;
    for (const int key : m_keys) {
        // Starting after the last key written avoids repeats where neighbourhoods overlap: {3, 4}
        // with distance 1 gives 2, 3, 4 and then only 5.
        const int next = result.m_keys.empty() ? 0 : result.m_keys.back() + 1;
        for (int near = std::max(next, key - distance); near < end && near - key <= distance; ++near)
            result.m_keys.push_back(near);
    }
    return result;
}

QByteArray KeySet::stored(int end) const
{
    // The count comes first, then the bits, highest first. With end 10 there are two bytes of
    // bits, and key 9 sets 0x40 in the second.
    const quint32 count = qToLittleEndian(quint32(end));
    QByteArray bytes(reinterpret_cast<const char*>(&count), sizeof count);
    bytes.resize(bytes.size() + (end + 7) / 8, '\0');
    for (const int key : m_keys) {
        if (key < end)
            bytes[qsizetype(sizeof count) + key / 8] |= char(0x80 >> key % 8);
    }
    return bytes;
}

KeySet KeySet::fromStored(QByteArrayView bytes)
{
    KeySet result;
    if (bytes.size() < qsizetype(sizeof(quint32)))
        return result;
    const QByteArrayView bits = bytes.sliced(sizeof(quint32));
    // The stored count may promise more than there is, so the bits present limit it too.
    const qint64 end = std::min<qint64>(qFromLittleEndian<quint32>(bytes.data()), bits.size() * 8);
    for (qint64 key = 0; key < end; ++key) {
        if (bits[key / 8] & 0x80 >> key % 8)
            result.m_keys.push_back(int(key));
    }
    return result;
}

} // namespace lm
