/*
 * Writes a small book into a temporary folder, opens it again and checks that two counts of words
 * agree: the positions kept in the book's index, and the order of the words that the page gives
 * when its text is cut up. Each word of each language in the index is looked up in the page at its
 * positions and compared with the spelling, lemma or morphology found there.
 */
#include "dodiwriter/DodiWriter.h"
#include "richtext/RtfDoc.h"
#include "voldata/DodiBook.h"

#include <QTemporaryDir>
#include <QTest>

class BookWordsTest : public QObject
{
    Q_OBJECT

private slots:
    /// Searches ask the text for words by the numbers that the book's index has.
    void wordsCountAsInTheIndex()
    {
        const lm::Run raised{.raised = true};
        const QTemporaryDir folder;
        lm::DodiWriter writer({.publisher = 1, .book = 1, .syncType = "verse", .title = "Words"});
        writer.beginPage();
        writer.beginSection(1, "John", {43, 1, 1});
        writer.text("1", raised);
        writer.text("Don't stop: well-known places, such as 3:16 and 1,000 (or 41), and/or ");
        // A change of look doesn't part a word: with the letters that follow, this is one word,
        // "halfbold".
        writer.text("half", {.bold = true});
        writer.text("bold words\u2014see Ps 40");
        writer.text("a", raised);
        writer.beginSection(1, "Mark", {41, 1, 1});
        writer.text("2", raised);
        writer.greekWord("κατ\u2019", "κατά", "PA");
        writer.text(" ");
        writer.greekWord("ἀρχῇ", "ἀρχή", "N-DF-S");
        writer.text(", חקל־דמא end");
        writer.write(folder.path());

        const cDodiBook book(folder.path());
        CRtfDoc page;
        int words = 0;
        for (const quint16 language : book.ListLanguages()) {
            for (int word = 0; word < book.WordCount(language); ++word) {
                for (const auto& [section, positions] : book.GetWordPlaces(language, word)) {
                    const cSectionsData entry = *book.GetEntry(section);
                    page.SetText(book.GetViewableArea(entry.block));
                    // The index numbers sections through the whole book, but the page counts
                    // levels within its block, so the first section of the block is taken off.
                    const auto all = page.GetAllWordSpellings(section - entry.firstOfBlock);
                    for (const int position : positions) {
                        const auto& found = all.at(static_cast<std::size_t>(position));
                        const cLanguageString text = language == lm::LanguageId::Lemma        ? found.lemmas.at(0)
                                                     : language == lm::LanguageId::Morphology ? found.morphologies.at(0)
                                                                                              : found.spelling;
                        QCOMPARE(text.text().normalized(QString::NormalizationForm_C).toLower(),
                                 book.GetWord(language, word).normalized(QString::NormalizationForm_C).toLower());
                        ++words;
                    }
                }
            }
        }
        // An empty index would pass through the loops without one comparison; this makes sure that
        // they did run.
        QVERIFY(words > 20);
    }
};

QTEST_GUILESS_MAIN(BookWordsTest)
#include "BookWordsTest.moc"
