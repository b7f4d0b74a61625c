#pragma once

#include <QStringList>

/// Other forms of English words: "loved" and "unloved" for "love".

/// What stays of a word without its endings. `dropped` is an "e" or "i" that stood behind it, else null.
struct WordStem {
    QString text;
    QChar dropped;
};

/// M. F. Porter's rules of 1980 with a few more endings. Letters keep their case.
WordStem StemWord(const QString& word);

/// The word, and under what else a dictionary may have it, the likeliest first: "love" for "loved".
QStringList GetDictionaryForms(const QString& word);

/// Is the word the stem with a common prefix and ending, or one of them, or none?
bool MatchesWordForm(const WordStem& stem, const QString& word, Qt::CaseSensitivity letterCase = Qt::CaseInsensitive);
