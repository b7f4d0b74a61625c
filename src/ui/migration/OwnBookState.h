#pragma once

#include "books/user/BookStates.h"

#include <QString>

#include <vector>

namespace lm
{

/// What is written in a book of the reader's. It is read from a copy, as the file may lie where nothing can be written.
/// Empty when it can't be read.
QString fingerprintOf(const QString& file);

/// What tells which of two states of a reader's book is the later one, and whether one came from the other: they may
/// lie in two libraries, and somebody may have written in either.
struct OwnBook {
    explicit OwnBook(const QString& location);
    /// Each of its items stands in the later one, with all its words.
    bool isPartOf(const OwnBook& later) const;
    /// Whatever was written in it was written in the other one, too, though that may have been changed since.
    bool isBefore(const OwnBook& later) const;

    QString file;
    QString text;                      ///< its fingerprint; empty when it can't be read
    QString origin;                    ///< the state in which it came; empty when it was begun in this library
    std::vector<LMUserBook::Run> runs; ///< until it came, when nobody has written in it since
    bool isOnlyRead = false;           ///< nobody has written in it since it came
    bool hasHistory = false;           ///< else only its words tell something
};

/// Nothing of the book there has to come: the one here says it, or has said it.
bool isKnownState(const OwnBook& there, const OwnBook& here);
/// There, somebody has gone on with what is here: whoever wrote that, the reader himself, or else the library from
/// which it came. What others make of it is a book of its own.
bool isLaterState(const OwnBook& there, const OwnBook& here);

} // namespace lm
