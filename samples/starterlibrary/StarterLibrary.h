#pragma once

#include <QStringList>

#include <vector>

namespace lm
{

/// A book of the library that a new user finds, made from public-domain texts installed on this machine.
struct StarterBook {
    QString name; ///< of its file, without ending
    QStringList texts;
    void (*write)(const QStringList& texts, const QString& path);

    /// Whether its texts are installed.
    bool canBeMade() const;
    void make(const QString& folder) const;
};

const std::vector<StarterBook>& starterBooks();

} // namespace lm
