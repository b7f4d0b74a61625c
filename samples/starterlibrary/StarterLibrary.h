#pragma once

#include "zidwriter/ZidWriter.h"

#include <QStringList>

#include <vector>

namespace lm
{

/// A book of the library that a new user finds, made from public-domain texts installed on this machine.
struct StarterBook {
    QString name; ///< of its file, without ending
    QStringList texts;
    ZidWriter (*make)(const QStringList& texts);

    /// Whether its texts are installed.
    bool canBeMade() const;
};

const std::vector<StarterBook>& starterBooks();

} // namespace lm
