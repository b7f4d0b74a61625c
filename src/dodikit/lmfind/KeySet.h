#pragma once

#include <QByteArray>

#include <vector>

namespace lm
{

/// What a search has found: sections, or places of words in one. Ascending, each once, from 0.
class KeySet
{
public:
    KeySet() = default;
    explicit KeySet(std::vector<int> keys);

    const std::vector<int>& keys() const { return m_keys; }
    bool contains(int key) const;
    bool operator==(const KeySet&) const = default;

    enum class Operator { And, Or, Xor, AndNot };
    KeySet combined(Operator with, const KeySet& other) const;

    /// All keys moved, where `end` is the first that can't be.
    KeySet shifted(int by, int end) const;
    /// With all keys that are up to `distance` away.
    KeySet widened(int distance, int end) const;

    /// As search results are kept: a bit for each key below `end`.
    QByteArray stored(int end) const;
    static KeySet fromStored(QByteArrayView bytes);

private:
    std::vector<int> m_keys;
};

} // namespace lm
