#pragma once

#include "volumectl/DiriDocument.h"

#include <mutex>

namespace lm
{

/// The words, Strong's numbers or days by which a DODI book is looked up. They are read when first asked for; any
/// thread may ask.
class SyncKeys
{
public:
    explicit SyncKeys(const DIRIDocument& document)
        : m_document(document)
    {
    }

    /// Accents only decide between words that are alike without them. When not exact, a word that begins so will do.
    std::optional<int> find(const QString& word, bool exact) const;
    /// Empty for a section that no word leads to.
    QString wordOf(int section) const;

private:
    struct Key {
        QString folded;
        QString word;
        int section;
    };
    const std::vector<Key>& keys() const;

    const DIRIDocument m_document;
    mutable std::once_flag m_isRead;
    mutable std::vector<Key> m_keys;
    mutable std::map<int, QString> m_words;
};

} // namespace lm
