/*
 * Finds the language in which most of a book's words are written, and marks HTML with it. The
 * answer is worked out once and then kept.
 */
#include "books/Book.h"

#include "books/WordList.h"

#include <algorithm>

const std::string& CLMBook::GetLanguage() const
{
    if (!m_language) {
        const std::shared_ptr<const CLMBookWordList> words = GetWordList();
        const std::vector<int> languages = words ? words->GetLanguages() : std::vector<int>();
        const auto most = std::ranges::max_element(languages, {}, [&](int one) { return words->GetWordCount(one); });
        // Without a word list there is nothing to compare and the code stays empty; on a tie the
        // first language wins.
        m_language = most == languages.end() ? "" : wordListLanguages[*most].code;
    }
    return *m_language;
}

std::string CLMBook::MarkLanguage(const std::string& text) const
{
    const std::string& language = GetLanguage();
    return text.empty() || language.empty() ? text : "<div lang=\"" + language + "\">" + text + "</div>";
}
