#pragma once

#include <QByteArray>
#include <QString>

#include <vector>

namespace lm
{

/// A word of a Greek New Testament that tells of each word what it is.
struct GreekWord {
    int book = 0; ///< Matthew is 40
    int chapter = 0;
    int verse = 0;
    QString before, form, after; ///< with the signs around it
    QString lemma;
    QString longLemma; ///< some words are listed with or without their last letter: "οὕτω", "οὕτως"
    QByteArray tag;    ///< as "N-NM-S"
};

/// Reads the files of the text, one for each book. Throws FileError when one is missing or damaged.
std::vector<GreekWord> readGreekText(const QString& folder);

/// What the program calls a form that the source calls "V-" and "3AAI-S--". A preposition has no case of its own.
QByteArray morphologyTag(const QByteArray& partOfSpeech, const QByteArray& parsing, const QString& lemma);

} // namespace lm
