#pragma once

#include "lmglyph/LanguageTable.h"

#include <vector>

/// Text in which every character knows its language.
class cLanguageString
{
public:
    cLanguageString() = default;
    cLanguageString(const QString& text, quint16 language = lm::LanguageId::English);

    const QString& text() const { return m_text; }
    bool IsEmpty() const { return m_text.isEmpty(); }
    qsizetype GetLength() const { return m_text.size(); }
    /// 0 for an empty text, and for one in several languages.
    quint16 GetLanguage() const { return m_runs.size() == 1 ? m_runs.front().language : quint16(0); }
    quint16 languageAt(qsizetype index) const;

    cLanguageString& operator+=(const cLanguageString& other);
    cLanguageString Mid(qsizetype first, qsizetype count = -1) const;
    bool operator==(const cLanguageString&) const = default;

    void InsertAt(qsizetype index, const cLanguageString& text);
    void RemoveAt(qsizetype index, qsizetype count = 1);
    void SetLanguage(quint16 language);
    /// Leaves a text in several languages as it is.
    void ChangeCase(bool upper);
    void TrimLeft();
    void TrimRight();
    /// Where the text stands in this language, or -1.
    qsizetype Find(QStringView text, quint16 language, qsizetype from = 0) const;

    // Letters are one with their marks and count from 1.
    int GetNumLetters() const;
    cLanguageString MidLetters(int first, int count = -1) const;
    cLanguageString LeftLetters(int count) const { return MidLetters(1, std::max(count, 0)); }
    cLanguageString RightLetters(int count) const;
    /// The last letter comes first.
    void MakeReverse();

    /// Parts in one language each.
    struct Run {
        quint16 language = 0;
        qsizetype end = 0;
        bool operator==(const Run&) const = default;
    };
    const std::vector<Run>& runs() const { return m_runs; }

    /// What a query has between blanks; brackets may stand alone. Moves behind it; empty at the end.
    cLanguageString GetNextToken(qsizetype& at, bool parentheses) const;
    /// The next word; CleanupToken() takes off what stands at its ends.
    cLanguageString GetNextWord(qsizetype& at) const;
    bool IsWordBreak(qsizetype index) const;
    /// Without punctuation at its ends. "*" and "?" may stay, which stand for letters.
    cLanguageString CleanupToken(bool keepWildcards) const;

private:
    QString m_text;
    std::vector<Run> m_runs;
};

/// For those who write from left to right only: the letters of Hebrew words and passages the other way round.
cLanguageString ReverseHebrew(const cLanguageString& text);

/// Does a text begin with a pattern, up to the end of a word? "?" stands for a character, and "*" for any within a
/// word, or for all that follows at the pattern's end.
bool WildStringCompare(QStringView text, QStringView pattern, bool caseSensitive);
