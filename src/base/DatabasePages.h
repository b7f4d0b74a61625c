#pragma once

#include <QByteArray>

#include <cstdint>
#include <optional>
#include <set>
#include <span>
#include <vector>

/// The pages of an SQLite file, for what SQLite itself no longer finds in a damaged one. Its rows lie in leaves, below
/// inner pages that lead to them.
namespace lm
{

/// What tells which table a leaf belongs to.
struct FirstRow {
    std::int64_t key;
    QByteArray kinds; ///< of its values: 'n'one, 'i'nteger, 'r'eal number, 't'ext, 'b'lob
};

/// Nothing when that is no leaf of a table, or an empty one. Pages count from 1.
std::optional<FirstRow> readFirstRow(QByteArrayView file, qint64 pageSize, std::uint32_t page);
/// The same for the first leaf below that page.
std::optional<FirstRow> readFirstRowBelow(QByteArrayView file, qint64 pageSize, std::uint32_t page);
/// What was deleted may still stand in them.
std::set<std::uint32_t> findFreePages(QByteArrayView file, qint64 pageSize);

struct Leaf {
    std::int64_t firstKey;
    std::uint32_t page;
};
/// An inner page that leads to as many of these leaves as it can hold, in the order of their keys.
QByteArray makeInnerPage(std::span<const Leaf>& leaves, qint64 pageSize);

} // namespace lm
