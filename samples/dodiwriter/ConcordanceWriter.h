#pragma once

#include <QByteArray>
#include <QHash>
#include <QString>

#include <map>
#include <vector>

namespace lm
{

/// Gathers the words of a book, and where they stand, for its search.
class ConcordanceWriter
{
public:
    /// Words come in the order of the text. Capitals of A to Z make no other word.
    void add(quint16 language, const QString& word, quint32 section, quint16 position);
    /// What the file holds behind its version. Packed lists are smaller, and a little slower to read.
    QByteArray bytes(quint32 offset, quint32 sections, bool packed) const;

private:
    struct Place {
        quint32 section = 0;
        std::vector<quint32> positions;
    };
    struct Word {
        QString text;
        std::vector<Place> places;
    };
    using Words = QHash<QString, Word>; ///< by the text with small letters
    class Lists;

    std::map<int, Words> m_languages; ///< by their place in the file
};

} // namespace lm
