/*
 * Finds a section by a word, and a word by a section. keys() reads the book's keys once and fills
 * both the sorted list and the map from sections, so either lookup calls it first. find() searches
 * the list by a form without letter case and accents, and lets the exact spelling decide only
 * among equals.
 */
#include "dodibooks/SyncKeys.h"

#include "words/GreekFont.h"
#include "words/Matching.h"

namespace lm
{

namespace
{

/// Who asks may use the letters of the old Greek font: "<Greek:lo/gos".
QString readableWord(const QString& word)
{
    return word.startsWith(u'<') ? SplitGreekEnglishText(word.toLatin1()) : word;
}

/// Keys may be more than one word.
QString fold(const QString& text, WordMatching matching = {})
{
    // Each word is folded by itself and joined by one space, so extra spaces make no difference.
    QStringList words;
    for (const QStringView word : QStringView(text).split(u' ', Qt::SkipEmptyParts))
        words.append(wordKey(word, matching));
    return words.join(u' ');
}

} // namespace

const std::vector<SyncKeys::Key>& SyncKeys::keys() const
{
    // Threads that come during the reading wait for it. If it throws, the next call tries again.
    std::call_once(m_isRead, [this] {
        for (auto& [word, section] : m_document.GetBook().GetSyncKeys()) {
            // Several words may lead to a section; its own is what it is called.
            const auto own = m_words.try_emplace(section, word).first;
            // The first word stays the section's own unless a later one equals its name.
            if (word == m_document.SectionByKey(section).value_or(cSectionsData()).name)
                own->second = word;
            // Braces are evaluated from left to right, so the word is folded before it is moved
            // away.
            m_keys.push_back({fold(word), std::move(word), section});
        }
        // Words that fold alike keep the order of the book, which makes the first of them the one
        // that find() falls back on.
        std::ranges::stable_sort(m_keys, {}, &Key::folded);
    });
    return m_keys;
}

std::optional<int> SyncKeys::find(const QString& word, bool exact) const
{
    const QString wanted = readableWord(word);
    const QString folded = fold(wanted);
    const auto found = std::ranges::equal_range(keys(), folded, {}, &Key::folded);
    if (found.empty()) {
        // The empty range stands where the word would be, so a key that begins with it comes right
        // there: "ark" leads to "ark of noah".
        const bool isBegun = !exact && !folded.isEmpty() && found.begin() != keys().end() &&
                             found.begin()->folded.startsWith(folded);
        return isBegun ? std::optional(found.begin()->section) : std::nullopt;
    }
    constexpr WordMatching strict{.caseSensitive = true, .diacritics = true};
    // "ποτέ" and "πότε" fold alike and are told apart here. If none is spelt the same, the first
    // will do.
    const QString accented = fold(wanted, strict);
    const auto same = std::ranges::find_if(found, [&](const Key& key) { return fold(key.word, strict) == accented; });
    return (same == found.end() ? found.begin() : same)->section;
}

QString SyncKeys::wordOf(int section) const
{
    // Called only to have m_words filled.
    keys();
    const auto found = m_words.find(section);
    return found == m_words.end() ? QString() : found->second;
}

} // namespace lm
