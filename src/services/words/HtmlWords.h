#pragma once

#include "words/Matching.h"

#include <QString>

#include <cstdint>
#include <vector>

/// The words of an HTML text and their numbers, as the word indexes of user books and notes keep them.

namespace lm
{

/// Walks the words of an HTML text, which has to outlive it.
class HtmlWords
{
public:
    explicit HtmlWords(QStringView html);

    /// Goes on to the next word, at first to the first; false when there is none.
    bool next();

    /// Counts from 0.
    std::int32_t number() const { return m_number; }
    /// As it stands in the text, without the tags inside.
    QStringView word() const { return m_word; }
    /// Where the word stands in the HTML, from its first letter to behind its last. Tags inside are included.
    qsizetype begin() const { return htmlPosition(m_word.data() - m_plain.constData()); }
    qsizetype end() const { return htmlPosition(m_word.data() - m_plain.constData() + m_word.size() - 1) + 1; }

private:
    /// From `plain` on, a character of the plain text stands `shift` further on in the HTML.
    struct Gap {
        qsizetype plain;
        qsizetype shift;
    };
    qsizetype htmlPosition(qsizetype plain) const;

    QString m_plain;
    std::vector<Gap> m_gaps;
    qsizetype m_at = 0;
    QStringView m_word;
    std::int32_t m_number = -1;
};

} // namespace lm

namespace LMUserBook
{

struct _sWordEntry {
    QString word;
    std::int32_t position = 0;
};

} // namespace LMUserBook

/// The words for an index, in the form of lm::plainWord().
std::vector<LMUserBook::_sWordEntry> TokenizeHtmlWords(QStringView html, bool lowerCase);

/// Those of the given word numbers, which ascend, at which the searched word stands. It may be a pattern.
std::vector<std::int32_t> FindWordsInText(QStringView html, QStringView word, const std::vector<std::int32_t>& numbers,
                                          lm::WordMatching matching);

namespace lm
{

/// The words of a page as its script counts them, from 1 on: bookmarks and highlights stand at these numbers.
QStringList countedWords(QStringView html);

} // namespace lm

/// What a reader sees of a page, on one line: no verse numbers, hidden words, styles or scripts.
QString HtmlToPlainText(QStringView html);
