#pragma once

#include <QByteArray>

#include <span>
#include <vector>

/// Ascending numbers in few bits: each is kept as its distance from the one before, in a code made for the distance to
/// be expected.
namespace lm::dodi
{

/// `range` is what all numbers of a list lie in.
quint32 expectedGap(quint32 range, quint32 count);

/// Up to `count` numbers above `previous`; fewer when the bits end, or when one reaches `limit`.
std::vector<quint32> readGaps(QByteArrayView bits, quint32 count, quint32 gap, qint64 previous, qint64 limit);

void writeGaps(QByteArray& bytes, std::span<const quint32> numbers, quint32 gap, qint64 previous);

} // namespace lm::dodi
