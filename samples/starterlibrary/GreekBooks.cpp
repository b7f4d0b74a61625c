/*
 * Builds a Greek New Testament word by word and takes the paragraphs from another Bible.
 * paragraphStarts first collects the verses that begin one; makeGreekTestament then compares the
 * place of each word with that of the word before and opens pages, sections and paragraphs where
 * they differ. Both sides use the numbers in which Matthew is 40.
 */
#include "starterlibrary/GreekBooks.h"

#include "starterlibrary/BibleBooks.h"
#include "starterlibrary/GreekText.h"
#include "starterlibrary/TagReader.h"
#include "starterlibrary/VerseModule.h"

#include <set>

namespace lm
{

namespace
{

constexpr int matthew = 40;
/// In ZID books others stand before it.
constexpr int matthewOfZid = 58;

const Run title{.halfPoints = 40, .bold = true};
const Run heading{.halfPoints = 32, .bold = true};
const Run raised{.raised = true};

/// As in the Bibles beside it.
const Placement indented{.first = 320, .before = 60};

const QStringList& bookNames()
{
    static const QStringList names =
        QString("Matthew,Mark,Luke,John,Acts,Romans,1 Corinthians,2 Corinthians,Galatians,Ephesians,Philippians,"
                "Colossians,1 Thessalonians,2 Thessalonians,1 Timothy,2 Timothy,Titus,Philemon,Hebrews,James,1 Peter,"
                "2 Peter,1 John,2 John,3 John,Jude,Revelation")
            .split(u',');
    return names;
}

using Verse = std::array<quint16, 3>;

/// The verses with which a paragraph begins.
std::set<Verse> paragraphStarts(const VerseModule& text)
{
    std::set<Verse> starts;
    // Lives on from passage to passage: a paragraph mark behind the last words of a verse counts
    // for the next verse that has words.
    bool isAwaited = false;
    for (const VerseModule::Passage& passage : text.passages()) {
        // Mark is 59 in the ZID books and becomes 41. Books before Matthew get numbers below 40
        // and are left out further down.
        const int book = bibleBook(passage.book) - matthewOfZid + matthew;
        TagReader reader(passage.text);
        bool hasWords = false;
        while (reader.next()) {
            if (reader.attribute("type") == "x-p" && !reader.attribute("sID").isEmpty())
                isAwaited = true;
            // Only the first words of a verse matter. A paragraph that begins in the middle of it
            // therefore moves to the next verse.
            if (hasWords || !reader.isText() || reader.text().trimmed().isEmpty() || passage.verse == 0)
                continue;
            hasWords = true;
            // The request is used up even in books that are left out, so it can't pass from the
            // Old Testament to Matthew.
            if (std::exchange(isAwaited, false) && book >= matthew)
                starts.insert({quint16(book), quint16(passage.chapter), quint16(passage.verse)});
        }
    }
    return starts;
}

} // namespace

DodiWriter makeGreekTestament(const DodiWriter::About& about, const QString& folder, const VerseModule& paragraphs)
{
    const std::set<Verse> starts = paragraphStarts(paragraphs);
    DodiWriter book(about);
    // All zeros, which is no real place, so the first word opens a book, a chapter and a verse.
    Verse place{};
    for (const GreekWord& word : readGreekText(folder)) {
        const Verse next{quint16(word.book), quint16(word.chapter), quint16(word.verse)};
        const QString name = bookNames().value(word.book - matthew);
        const QString chapter = name + u' ' + QString::number(word.chapter);
        // Before the sections, so that a book and its first chapter share one page.
        if (next[0] != place[0] || next[1] != place[1])
            book.beginPage();
        if (next[0] != place[0]) {
            book.beginSection(1, name, {next[0], 1, 1});
            book.text(name, title);
            book.newParagraph();
        }
        if (next[0] != place[0] || next[1] != place[1]) {
            book.beginSection(2, chapter, {next[0], next[1], 1});
            book.text(chapter, heading);
            book.newParagraph(indented);
        }
        if (next != place) {
            // Verse 1 is left out because its chapter has just begun a paragraph.
            if (starts.contains(next) && next[2] > 1)
                book.newParagraph(indented);
            book.beginSection(3, chapter + u':' + QString::number(word.verse), next);
            book.text(QString::number(word.verse), raised);
            // Only now, since the tests above need the place of the word before.
            place = next;
        }
        book.text(word.before);
        book.greekWord(word.form, word.lemma, word.tag, word.longLemma);
        book.text(word.after + u' ');
    }
    return book;
}

} // namespace lm
