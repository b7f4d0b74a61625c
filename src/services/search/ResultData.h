#pragma once

#include "search/BookHits.h"

/// How the hits of one book are stored: numbers of 32 bits, the lowest byte first.
///
///     number of sections, sectionCount, number of words
///     for each section: its number, how many words it has, their positions
///     the words that are counted through the whole book
namespace lm
{

QByteArray EncodeResData(const BookHits& hits);
/// Nothing when the bytes are no such record.
std::optional<BookHits> DecodeResData(BookId book, QByteArrayView bytes);

} // namespace lm
