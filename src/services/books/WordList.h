#pragma once

#include <QString>

#include <array>
#include <cstdint>
#include <vector>

/// A language whose words a book may list. Its place in the table is the number by which word lists know it.
struct _sWordListLanguage {
    const char* name;
    int diriLanguage; ///< the code in the concordance of a DODI book, -1 for none
    int zidLanguage;  ///< the code in the dictionary of a ZID book, -1 for none
    const char* code; ///< as pages name it; empty for what nobody could read aloud
};

extern const std::array<_sWordListLanguage, 13> wordListLanguages;
inline constexpr int greekWords = 2;
inline constexpr int greekLemmas = 4;

/// The words of a book by language, for browsing. Any thread may ask.
class CLMBookWordList
{
public:
    virtual ~CLMBookWordList() = default;

    virtual std::vector<int> GetLanguages() const = 0;
    virtual int GetWordCount(int language) const = 0;
    /// Null behind the last word.
    virtual QString GetWord(int language, int index) const = 0;
    /// In how many sections it stands; 0 where the book doesn't tell.
    virtual int CountSections(int /*language*/, int /*index*/) const { return 0; }
};
