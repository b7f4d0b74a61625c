/*
 * Looks up a book's words by keys that leave out letter case and accents, and then checks the
 * candidates as strictly as the search asks. language() reads and sorts a language's words once;
 * find() and match() narrow them by binary search and pass each candidate to isSame(). places()
 * gives the places of a word by its number and remembers them. The mutex guards the two maps, and
 * a flag for each language guards its reading.
 */
#include "dodibooks/WordIndex.h"

#include "words/Words.h"

namespace lm
{

const WordIndex::Language& WordIndex::language(BookLanguage language) const
{
    // Only the access to the map needs the lock, as its elements stay where they are. It is
    // released before the reading, so that one language doesn't hold up the others.
    std::unique_lock lock(m_mutex);
    Language& found = m_languages[language];
    lock.unlock();
    // Threads that want the same language wait here until it is read. Afterwards its words no
    // longer change and are read without a lock.
    std::call_once(found.isRead, [&] {
        const auto id = static_cast<quint16>(language);
        const int count = m_book.WordCount(id);
        found.words.reserve(count);
        for (int number = 0; number < count; ++number) {
            const QString word = m_book.GetWord(id, number);
            found.words.push_back({wordKey(word, {}), number});
            // A maqaf by itself is a word in books that count the parts apart, so only one inside
            // a longer word shows that they are joined.
            found.hasMaqafs |= word.size() > 1 && word.contains(maqaf);
        }
        std::ranges::stable_sort(found.words, {}, &Word::key);
    });
    return found;
}

bool WordIndex::isOneWord(const QString& word) const
{
    // A maqaf is settled for the whole book; any other word counts as one if the Greek list has
    // it.
    return word.contains(maqaf) ? joinsHebrew() : !find(BookLanguage::Greek, word, {}).empty();
}

/// Does the word fit when accents and letter case count as well?
bool WordIndex::isSame(BookLanguage language, int word, const QString& pattern, WordMatching matching) const
{
    // Comparing letter case here would lose English words, so that is left to
    // CLMSearchWordFinderDIRI, which looks at the page.
    matching.caseSensitive &= language != BookLanguage::English;
    // The caller has already compared the loose keys, so the word is read again only for a
    // stricter search.
    return (!matching.caseSensitive && !matching.diacritics) ||
           MatchWildcard(pattern, wordKey(m_book.GetWord(static_cast<quint16>(language), word), matching), true);
}

std::vector<int> WordIndex::find(BookLanguage language, const QString& word, WordMatching matching) const
{
    std::vector<int> found;
    const QString strict = wordKey(word, matching);
    // "ἄλλα" and "ἀλλὰ" share a loose key, so both are candidates; when accents count, the strict
    // key keeps one.
    for (const Word& candidate : std::ranges::equal_range(words(language), wordKey(word, {}), {}, &Word::key)) {
        if (isSame(language, candidate.number, strict, matching))
            found.push_back(candidate.number);
    }
    return found;
}

std::vector<int> WordIndex::match(BookLanguage language, const QString& pattern, WordMatching matching) const
{
    const QString key = wordKey(pattern, {});
    const QString strict = wordKey(pattern, matching);
    const auto isWildcard = [](QChar c) { return c == u'*' || c == u'?'; };
    // The letters before the first wildcard bound the scan: "s*" visits only keys that begin with
    // "s", while "*d" has no such letters and visits the whole list.
    const QStringView start(key.cbegin(), std::ranges::find_if(key, isWildcard));

    std::vector<int> found;
    const std::vector<Word>& all = words(language);
    for (auto word = std::ranges::lower_bound(all, start, {}, &Word::key);
         word != all.end() && word->key.startsWith(start); ++word) {
        if (MatchWildcard(key, word->key, true) && isSame(language, word->number, strict, matching))
            found.push_back(word->number);
    }
    return found;
}

std::vector<int> WordIndex::matchTag(const QString& pattern) const
{
    constexpr auto language = static_cast<quint16>(BookLanguage::Morphology);
    std::vector<int> found;
    // Goes through the book's own list instead of language(), whose keys leave out letter case.
    for (int word = 0; word < m_book.WordCount(language); ++word) {
        if (MatchWildcard(pattern, m_book.GetWord(language, word), false))
            found.push_back(word);
    }
    return found;
}

PositionTable WordIndex::places(BookLanguage language, int word) const
{
    const std::pair key(language, word);
    {
        // The lock isn't held while the book is read. Two threads may thus read the same word, but
        // emplace() keeps the first result and both return that.
        const std::lock_guard lock(m_mutex);
        if (const auto known = m_places.find(key); known != m_places.end())
            return known->second;
    }
    PositionTable places;
    for (const auto& [section, positions] : m_book.GetWordPlaces(static_cast<quint16>(language), word)) {
        for (const int position : positions)
            places.push_back({section, position});
    }
    std::ranges::sort(places);
    const std::lock_guard lock(m_mutex);
    // The result is copied while the lock is still held.
    return m_places.emplace(key, std::move(places)).first->second;
}

} // namespace lm
