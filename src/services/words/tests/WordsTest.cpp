/*
 * Covers four readings of a page's HTML: its words with their numbers, the place of each word in
 * the source, a check of given word numbers, and the plain text of a preview. Numbers start at 0
 * and follow the order of the words, so a change in where words are cut moves each number after
 * it. What divides words is therefore fixed here tag by tag and sign by sign.
 */
#include "words/Words.h"
#include "words/HtmlWords.h"

#include <QTest>

class WordsTest : public QObject
{
    Q_OBJECT

private slots:
    void htmlIsCutIntoWords_data()
    {
        QTest::addColumn<QString>("html");
        QTest::addColumn<QStringList>("words");
        const auto row = [](const char* html, const QStringList& words) { QTest::newRow(html) << html << words; };
        // Tags that only change the look don't divide a word, so "be" and "ginning" are one. Those
        // that start a new line, cell or paragraph do, as the next rows show.
        row("In the <b>be</b>ginning", {"In", "the", "beginning"});
        row("end<p>start", {"end", "start"});
        row("end<td class=\"b\">start", {"end", "start"});
        row("end<br>start</blockquote>again<IMG src='x'>and<I></I> again", {"end", "start", "again", "and", "again"});
        row("<span style='font-size: 24pt'>Z</span>ebulun, <SPAN lang=de>Caper</SPAN><s>na</s>um",
            {"Zebulun", "Capernaum"});
        // A plain span joins its surroundings, but one with this id stands apart, as does raised
        // text; otherwise the lemma would be glued to its word.
        row("λόγος<span id=\"lemma\">λόγος</span> end<sup>1</sup>start", {"λόγος", "λόγος", "end", "1", "start"});
        // A number in a tag of its own is parted from the letters after it, so a verse number
        // doesn't become "16For".
        row("<span>16</span><b>For</b> God <a>17</a>sent", {"16", "For", "God", "17", "sent"});
        row("the world<span style='vertical-align: super'>a</span>, that", {"the", "world", "a", "that"});
        // Soft hyphens and zero-width spaces are dropped without dividing the word.
        row("Nebu\u00ADchad\u200Bnezzar", {"Nebuchadnezzar"});
        row("Jesus&nbsp;wept", {"Jesus", "wept"});
        row("A&amp;B", {"A", "B"});
        row("Law & order; grace", {"Law", "order", "grace"});
        // A colon, comma or point between digits stays, but a hyphen there divides: "3:16-18"
        // gives "3:16" and "18". Next to a letter the hyphen stays, as in "5-fold" below.
        row("John 3:16-18: 1,000 or 2.5.", {"John", "3:16", "18", "1,000", "or", "2.5"});
        row("a 5-fold well-known thing", {"a", "5-fold", "well-known", "thing"});
        row("‘Don’t,’ Jesus’ word…", {"Don't", "Jesus", "word"});
        row("Größe, Übermut; ¿Qué? ¡Señor!", {"Größe", "Übermut", "Qué", "Señor"});
        row("δι᾽ αὐτοῦ· ἀλλ’ ὁ", {"δι", "αὐτοῦ", "ἀλλ", "ὁ"});
        row("ḥesed, ʿāḇōḏ; Её ɔdɔ", {"ḥesed", "āḇōḏ", "Её", "ɔdɔ"});
        row("עַל־פְּנֵי הַמָּיִם׃", {"עַל־פְּנֵי", "הַמָּיִם"});
        // A tag cut off by the end of the text is dropped, not read as a word.
        row("one<b", {"one"});
        row("", {});
    }

    void htmlIsCutIntoWords()
    {
        QFETCH(QString, html);
        QFETCH(QStringList, words);
        QStringList found;
        for (const auto& entry : TokenizeHtmlWords(html, false)) {
            // The number of a word is its index in the list, with no gaps.
            QCOMPARE(entry.position, found.size());
            found += entry.word;
        }
        QStringList composed;
        for (const QString& word : words)
            composed += word.normalized(QString::NormalizationForm_C);
        QCOMPARE(found, composed);
    }

    void longWordsAreCut()
    {
        // A word holds at most 255 characters, and the rest becomes the next word: 300 letters
        // give 255 and 45. Nothing is lost, but later words are numbered one higher.
        const auto entries = TokenizeHtmlWords(QString(300, u'a'), false);
        QCOMPARE(entries.size(), 2U);
        QCOMPARE(entries[0].word.size(), 255);
        QCOMPARE(entries[1].word.size(), 45);
    }

    void anIndexHoldsSmallLetters()
    {
        // With true the words come in small letters. A Σ at the end of a word must become ς, not
        // σ; accents stay.
        const auto entries = TokenizeHtmlWords(u"ΛΌΓΟΣ ΣΟΦΊΑ Éxodo ÄRGER СЛОВО", true);
        QStringList words;
        for (const auto& entry : entries)
            words += entry.word;
        QCOMPARE(words, QStringList({"λόγος", "σοφία", "éxodo", "ärger", "слово"}));
    }

    void aWordIsFoundAgainInItsHtml()
    {
        const QString html = QStringLiteral("<p><b>1</b>So&nbsp;he <i>Je</i><b>sus</b>’ w<span>e</span>p\u00ADt</p>");
        lm::HtmlWords words(html);
        QStringList found;
        // The two offsets count in the source, with the end excluded, so a word may have tags
        // within it. The tag before "Je" is left out, but the one after "sus" and the apostrophe
        // behind it are included, although the word itself has neither.
        while (words.next())
            found += html.sliced(words.begin(), words.end() - words.begin());
        QCOMPARE(found, QStringList({"1", "So", "he", "Je</i><b>sus</b>’", "w<span>e</span>p\u00ADt"}));
    }

    void wordNumbersAreCheckedInTheText_data()
    {
        QTest::addColumn<QString>("word");
        QTest::addColumn<bool>("caseSensitive");
        QTest::addColumn<bool>("diacritics");
        QTest::addColumn<std::vector<std::int32_t>>("found");
        using Numbers = std::vector<std::int32_t>;
        // The word at number 5 is "Light", so with letter case counted just number 2 remains.
        QTest::newRow("letter case") << "light" << true << true << Numbers{2};
        QTest::newRow("pattern") << "l*t" << true << true << Numbers{2};
        // With accents ignored "clarte" finds "clarté"; the next row counts them and finds
        // nothing.
        QTest::newRow("accents") << "clarte" << true << false << Numbers{6};
        QTest::newRow("accents count") << "clarte" << false << true << Numbers{};
        QTest::newRow("at a number not asked for") << "be" << true << true << Numbers{};
        QTest::newRow("elsewhere") << "dark" << true << true << Numbers{};
    }

    void wordNumbersAreCheckedInTheText()
    {
        QFETCH(QString, word);
        QFETCH(bool, caseSensitive);
        QFETCH(bool, diacritics);
        QFETCH(std::vector<std::int32_t>, found);
        // The numbers run: Let 0, be 1, light 2, and 3, then 4, Light 5, clarté 6.
        const QString html = QStringLiteral("Let be <i>li</i>ght, and then Light clart\u00E9");
        // Just the numbers handed in are looked at: "be" stands at 1, which isn't among them. 90
        // lies beyond the last word and must be passed over.
        QCOMPARE(FindWordsInText(html, word, {2, 5, 6, 90}, {caseSensitive, diacritics}), found);
    }

    void previewsShowWhatAReaderSees_data()
    {
        QTest::addColumn<QString>("html");
        QTest::addColumn<QString>("text");
        QTest::newRow("verse number") << "<sup>16</sup>For God<sup class=\"note\">a</sup> so loved"
                                      << "For God so loved";
        // Inner spans have to be counted: the first closing tag ends the one around "y", and "z"
        // is still hidden.
        QTest::newRow("hidden words") << "<span style=\"display: none\">x<span>y</span>z</span>God <span>is</span> love"
                                      << "God is love";
        QTest::newRow("lemma") << "λόγος<span id=\"lemma\">λόγος</span>, <span id=\"morphology\">N-NSM</span>θεός"
                               << "λόγος, θεός";
        // What stands in a script or style is skipped up to its closing tag, so the "<" in "a < b"
        // isn't taken for the start of one. The line break between the paragraphs becomes a single
        // space.
        QTest::newRow("style and script")
            << "<style type=\"text/css\">p { }</style><script>if (a < b) c();</script><p>One</p>\r\n<p>t<i>w</i>o"
            << "One two";
        // The small capitals join their word, while a line break or quotation leaves one space.
        QTest::newRow("lines and small capitals")
            << "The L<small>ORD</small><br>is <SPAN class=\"x\">my</SPAN><blockquote>rock"
            << "The LORD is my rock";
        // The dash entity gives nothing, and the spaces around it shrink to one. A "&" that begins
        // no entity stays.
        QTest::newRow("entities") << "Law &amp; &#39;grace&#39;&nbsp;&mdash; &lt;ever&gt; & more"
                                  << "Law & 'grace' <ever> & more";
        QTest::newRow("capital with a mark") << "\u00C2ge"
                                             << "\u00C2ge";
        // Raised text that is never closed hides the rest, and the space left at the end is
        // removed.
        QTest::newRow("no end") << "one <sup>2"
                                << "one";
    }

    void previewsShowWhatAReaderSees()
    {
        QFETCH(QString, html);
        QFETCH(QString, text);
        QCOMPARE(HtmlToPlainText(html), text);
    }
};

QTEST_GUILESS_MAIN(WordsTest)
#include "WordsTest.moc"
