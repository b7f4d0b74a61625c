#pragma once

#include "dodiwriter/DodiWriter.h"
#include "zidwriter/ZidWriter.h"

#include <QStringList>

#include <variant>
#include <vector>

namespace lm
{

/// A book of the library that a new user finds, made from public-domain texts on this machine.
struct StarterBook {
    QString name; ///< of its file, without ending, or of its folder
    QStringList texts;
    std::variant<ZidWriter (*)(const QStringList& texts), DodiWriter (*)(const QStringList& texts)> make;

    /// Whether its texts are there.
    bool canBeMade() const;
    /// Makes the book in a folder and answers where.
    QString write(const QString& folder) const;
};

const std::vector<StarterBook>& starterBooks();

} // namespace lm
