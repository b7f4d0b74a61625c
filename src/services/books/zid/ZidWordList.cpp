/*
 * Offers the words of a ZID book by language and index. A language is an index into
 * wordListLanguages, which gives the reader's own number for it. The public methods check it with
 * isKnown before GetWords uses it to pick an array element.
 */
#include "books/zid/ZidWordList.h"

namespace
{

// A negative zidLanguage marks a language that can't be asked of the reader.
bool isKnown(int language)
{
    return language >= 0 && language < static_cast<int>(wordListLanguages.size()) &&
           wordListLanguages[language].zidLanguage >= 0;
}

} // namespace

std::vector<int> CLMBookWordListZID::GetLanguages() const
{
    std::vector<int> languages;
    for (int language = 0; language < static_cast<int>(wordListLanguages.size()); ++language) {
        if (isKnown(language) && m_reader.LangSize(wordListLanguages[language].zidLanguage) > 0)
            languages.push_back(language);
    }
    return languages;
}

int CLMBookWordListZID::GetWordCount(int language) const
{
    return isKnown(language) ? static_cast<int>(GetWords(language).size()) : 0;
}

QString CLMBookWordListZID::GetWord(int language, int index) const
{
    // The count is 0 for an unknown language, so no index passes and GetWords isn't reached.
    return index >= 0 && index < GetWordCount(language) ? GetWords(language)[index] : QString();
}

const std::vector<QString>& CLMBookWordListZID::GetWords(int language) const
{
    auto& words = m_words[language];
    // Threads that ask at the same time wait until the list is complete. It doesn't change after
    // that, so a reference can be handed out without a lock.
    std::call_once(m_read[language], [&] {
        auto list = m_reader.LangInit(wordListLanguages[language].zidLanguage);
        while (const auto word = list.LangNext())
            words.push_back(QString::fromUtf8(word->data(), word->size()));
        // QString compares by code unit, so "Zion" comes before "abel".
        std::sort(words.begin(), words.end());
    });
    return words;
}
