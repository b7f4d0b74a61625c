/*
 * Lists a book's words for callers that number languages by their rows in wordListLanguages, while
 * the book has codes of its own. GetLanguages() goes from code to row, and the other methods go
 * back through codeOf(). A language or index out of range gives 0 or an empty string without
 * asking the book for a word.
 */
#include "dodibooks/DiriWordList.h"

namespace
{

/// The book's own code; 0 for a language that these books don't have.
quint16 codeOf(int language)
{
    const bool isKnown = language >= 0 && language < static_cast<int>(wordListLanguages.size());
    // A negative code in the table becomes 0 too, which GetWordCount() takes as having no words.
    return isKnown ? static_cast<quint16>(std::max(wordListLanguages[language].diriLanguage, 0)) : 0;
}

} // namespace

std::vector<int> CLMBookWordListDIRI::GetLanguages() const
{
    std::vector<int> languages;
    for (const quint16 code : m_book.ListLanguages()) {
        const auto row = std::ranges::find(wordListLanguages, code, &_sWordListLanguage::diriLanguage);
        if (row != wordListLanguages.end())
            languages.push_back(static_cast<int>(row - wordListLanguages.begin()));
    }
    return languages;
}

int CLMBookWordListDIRI::GetWordCount(int language) const
{
    const quint16 code = codeOf(language);
    return code == 0 ? 0 : m_book.WordCount(code);
}

QString CLMBookWordListDIRI::GetWord(int language, int index) const
{
    // An unknown language has a count of 0, so this test turns it away as well.
    return index >= 0 && index < GetWordCount(language)
               ? m_book.GetWord(codeOf(language), index).normalized(QString::NormalizationForm_C)
               : QString();
}

int CLMBookWordListDIRI::CountSections(int language, int index) const
{
    return index >= 0 && index < GetWordCount(language)
               ? static_cast<int>(m_book.GetWordPlaces(codeOf(language), index).size())
               : 0;
}
