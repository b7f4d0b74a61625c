#pragma once

#include <QByteArray>

namespace lm::dodi
{

/// The packing of a book's text: bytes that came before are named by their place among the last 4096.
/// Unpacks `size` bytes at most; a damaged block gives fewer.
QByteArray unpackLzss(QByteArrayView packed, qint64 size);
QByteArray packLzss(QByteArrayView text);

} // namespace lm::dodi
