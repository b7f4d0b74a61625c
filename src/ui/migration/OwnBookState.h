#pragma once

#include <QString>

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

    QString file;
    QString text;            ///< its fingerprint; empty when it can't be read
    QString origin;          ///< the state in which it came from another library; empty when it was begun in this one
    QString state;           ///< that it has now
    bool isOnlyRead = false; ///< nobody has written in it since it came
    bool hasHistory = false; ///< else only its words tell something
};

/// Nothing of the book there has to come: the one here says it, or has said it.
bool isKnownState(const OwnBook& there, const OwnBook& here);
/// The book here came from there, nobody has written in it since, and there somebody has. Or the reader himself has
/// gone on with his own there, as on another computer.
bool isLaterState(const OwnBook& there, const OwnBook& here);

} // namespace lm
