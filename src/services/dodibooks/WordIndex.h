#pragma once

#include "voldata/DodiBook.h"
#include "words/Matching.h"
#include "words/SortedLists.h"

#include <mutex>

namespace lm
{

/// The languages of a DODI book's index.
enum class BookLanguage : quint16 {
    English = 0x0409,
    Greek = 0x0217,
    Hebrew = 0x000D,
    Lemma = 0x8617,
    Morphology = 0x8A17
};

/// The words of a DODI book, found the way readers write them. Files keep them in an order of their own, so they are
/// put in ours when a language is first asked for. Searches share the index; any thread may ask.
class WordIndex
{
public:
    explicit WordIndex(cDodiBook book)
        : m_book(std::move(book))
    {
    }

    /// The numbers of the words that match. In English the index doesn't tell capitals from small letters.
    std::vector<int> find(BookLanguage language, const QString& word, WordMatching matching) const;
    /// The same for a word with "*" and "?".
    std::vector<int> match(BookLanguage language, const QString& pattern, WordMatching matching) const;
    /// Whether the book counts a word with hyphens as one. Of the Hebrew ones, it does so with all or none.
    bool isOneWord(const QString& word) const;
    bool joinsHebrew() const { return language(BookLanguage::Hebrew).hasMaqafs; }
    /// Tags are compared letter by letter.
    std::vector<int> matchTag(const QString& pattern) const;

    /// Where the word stands.
    PositionTable places(BookLanguage language, int word) const;

private:
    struct Word {
        QString key;
        int number;
    };
    struct Language {
        std::once_flag isRead;
        std::vector<Word> words;
        bool hasMaqafs = false; ///< within words
    };
    const Language& language(BookLanguage language) const;
    const std::vector<Word>& words(BookLanguage language) const { return this->language(language).words; }
    bool isSame(BookLanguage language, int word, const QString& pattern, WordMatching matching) const;

    const cDodiBook m_book;
    mutable std::mutex m_mutex;
    mutable std::map<BookLanguage, Language> m_languages;
    mutable std::map<std::pair<BookLanguage, int>, PositionTable> m_places;
};

} // namespace lm
