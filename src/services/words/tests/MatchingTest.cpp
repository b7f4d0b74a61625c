/*
 * Checks how words are folded and compared, how wildcards match, how accents and points join their
 * letters, and how morphology tags are read. Most tests come in pairs: a slot ending in "_data"
 * fills a table, and Qt Test runs the slot of the same name once for each row. Columns are fetched
 * by name and type, so both slots have to agree on them. The tests share no state and can run in
 * any order.
 */
#include "words/Matching.h"
#include "base/Diacritics.h"
#include "words/MorphTags.h"

#include <QTest>

class MatchingTest : public QObject
{
    Q_OBJECT

private slots:
    /// What a reader types, what the book says, and how much has to be asked for until they differ.
    void typedWordsFindTheirWord_data()
    {
        // The values are stored as plain numbers, and the test below compares them with 0 to 3, so
        // their order matters.
        enum { Never, WithDiacritics, WithCase, Always };
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("written");
        QTest::addColumn<int>("differs");
        const auto row = [](const char* typed, const char* written, int differs) {
            QTest::addRow("%s / %s", typed, written) << typed << written << differs;
        };
        row("lord", "Lord", WithCase);
        row("don't", "don’t", Never);
        row("Jesus", "Jesus’", Never);
        row("well-known", "well–known", Never);
        row("flesh", "\uFB02esh", Never);
        row("größe", "GRÖßE", WithCase);
        // The umlaut makes another letter here, and so does the tilde in "año" below, while the
        // marks in "corazón", "noël" and "garçon" are accents that can be ignored.
        row("schon", "schön", Always);
        row("strasse", "Straße", Always);
        row("u\u0308ber", "über", Never);
        row("corazon", "corazón", WithDiacritics);
        row("ano", "año", Always);
        row("coeur", "cœur", WithDiacritics);
        row("noel", "noël", WithDiacritics);
        row("garcon", "garçon", WithDiacritics);
        row("λογος", "λόγος", WithDiacritics);
        // U+03CC and U+1F79 are two codes for the same omicron with an acute, so they match even
        // when accents count.
        row("λ\u03CCγος", "λ\u1F79γος", Never);
        row("λο\u0301γος", "λόγος", Never);
        row("θεός", "θεὸς", Never); // before another word
        row("ὅν", "ὁν", WithDiacritics);
        // The capital sigma has to match the final form as well as the one inside a word.
        row("ΛΟΓΟΣ", "λογος", WithCase);
        row("Ανθρωπος", "Ἄνθρωπος", WithDiacritics);
        row("ΘΕΟΥ\u0342", "θεοῦ", WithCase);
        // The accent is typed before the breathing, against the usual order, and still has to
        // match.
        row("α\u0301\u0313νθρωπος", "ἄνθρωπος", Never);
        row("ω", "ᾧ", WithDiacritics);
        row("λόγος", "λόγου", Always);
        row("ἄγνωστος", "ἄ-γνωστος", Never);
        row("ברא", "בָּרָא", WithDiacritics);
        // The book's word lacks the second vowel point, so the two differ once points count.
        row("בָּרָא", "ב\u05B8\u05BCרא", WithDiacritics);
        row("ש\u05B8\u05C1ם", "\uFB2A\u05B8ם", Never);
        row("כל", "כׇּל", WithDiacritics);
        // The final form of a Hebrew letter is treated like a difference of case.
        row("מלכ", "מלך", WithCase);
        // A typed hyphen stands for the maqaf; what differs is the points.
        row("על-פני", "עַל־פְּנֵי", WithDiacritics);
        row("слово", "Слово", WithCase);
        row("ışık", "Işık", WithCase);
        row("istanbul", "İstanbul", WithCase);
    }

    void typedWordsFindTheirWord()
    {
        QFETCH(QString, typed);
        QFETCH(QString, written);
        QFETCH(int, differs);
        const auto same = [&](lm::WordMatching matching) {
            return lm::wordKey(typed, matching) == lm::wordKey(written, matching);
        };
        // A pair marked WithCase, 2, such as "lord" and "Lord", is the same in the first two
        // checks and differs in the third. One marked WithDiacritics, 1, differs in the second
        // alone.
        QCOMPARE(same({}), differs != 3);
        QCOMPARE(same({.diacritics = true}), differs == 0 || differs == 2);
        QCOMPARE(same({.caseSensitive = true}), differs == 0 || differs == 1);
    }

    void patterns_data()
    {
        QTest::addColumn<QString>("pattern");
        QTest::addColumn<QString>("word");
        QTest::addColumn<bool>("anyCase");
        QTest::addColumn<bool>("sameCase");
        const auto row = [](const char* pattern, const char* word, bool anyCase, bool sameCase) {
            QTest::addRow("%s in %s", pattern, word) << pattern << word << anyCase << sameCase;
        };
        row("l*d", "Lord", true, false);
        row("Lo*D", "Lord", true, false);
        // A star may stand for nothing at all, while "?" needs exactly one character, as "a?"
        // shows.
        row("*", "", true, true);
        row("*", "any", true, true);
        row("a*", "a", true, true);
        row("a?", "a", false, false);
        // A pattern has to cover the whole word, so neither a longer word nor a shorter one
        // matches.
        row("ab", "abc", false, false);
        row("abc", "ab", false, false);
        row("*ing", "singing", true, true);
        row("*n*ng*", "singing", true, true);
        row("*ng?", "singing", false, false);
        row("λογοσ", "ΛΟΓΟς", true, false);
        // The word has no "b", so this can't match. A matcher that tried every way to share the
        // letters among the stars would take far too long to find that out.
        row("*a*a*a*a*a*a*a*a*a*a*a*a*a*a*a*b", "aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa", false,
            false);
    }

    void patterns()
    {
        QFETCH(QString, pattern);
        QFETCH(QString, word);
        QFETCH(bool, anyCase);
        QFETCH(bool, sameCase);
        QCOMPARE(MatchWildcard(pattern, word, false), anyCase);
        QCOMPARE(MatchWildcard(pattern, word, true), sameCase);
        // The two encodings agree for ASCII alone. The Greek row therefore skips the overload for
        // std::string, where a letter would take several bytes.
        if (pattern.toLatin1() == pattern.toUtf8()) {
            QCOMPARE(MatchWildcard(pattern.toStdString(), word.toStdString(), false), anyCase);
            QCOMPARE(MatchWildcard(pattern.toStdString(), word.toStdString(), true), sameCase);
        }
    }

    void wordsHaveAnOrder()
    {
        // The results are compared with exactly -1, 0 and 1, so the sign alone wouldn't do. A
        // capital sorts before its small letter when case counts, and a word before a longer one
        // that begins with it. "lot" follows "LORDS", since "t" comes after "r".
        QCOMPARE(CompareFolded(u"Λόγος", u"λόγος", false), 0);
        QCOMPARE(CompareFolded(u"Lord", u"lord", true), -1);
        QCOMPARE(CompareFolded(u"lord", u"LORDS", false), -1);
        QCOMPARE(CompareFolded(u"lot", u"LORDS", false), 1);
    }

    void titlesAreSearchedByWords_data()
    {
        QTest::addColumn<QString>("word");
        QTest::addColumn<bool>("found");
        QTest::newRow("before a comma") << "love" << true;
        QTest::newRow("part of a word") << "joy" << false;
        QTest::newRow("reference") << "5:22" << true;
        QTest::newRow("accent") << "exodo" << true;
        QTest::newRow("Greek") << "αγαπη" << true;
    }

    void titlesAreSearchedByWords()
    {
        QFETCH(QString, word);
        QFETCH(bool, found);
        // Each row looks in this one title with nothing asked for, so "exodo" finds "Éxodo". "joy"
        // isn't found, since it stands inside "enjoyment".
        QCOMPARE(ContainsWord(u"Love, enjoyment (Gal 5:22, Éxodo, ἀγάπη)", word, {}), found);
    }

    void marksJoinTheirLetter_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("adjusted");
        QTest::newRow("breathing, accent") << "\u03B1\u0313\u0301"
                                           << "\u1F04";
        QTest::newRow("accent, breathing") << "\u03B1\u0301\u0313"
                                           << "\u1F04";
        QTest::newRow("half composed") << "\u03AC\u0345"
                                       << "\u1FB4";
        QTest::newRow("acute") << "\u03B1\u0301"
                               << "\u1F71";
        // The result is the older code U+1F71, not U+03AC, so text adjusted this way isn't in form
        // C.
        QTest::newRow("acute of today's Greek") << "\u03AC"
                                                << "\u1F71";
        // Alpha takes the macron, but there is no single code with the acute as well, so that
        // stays behind it.
        QTest::newRow("one mark too many") << "\u03B1\u0304\u0301"
                                           << "\u1FB1\u0301";
        QTest::newRow("no such letter") << "\u03B2\u0301"
                                        << "\u03B2\u0301";
        QTest::newRow("iota below, then circumflex") << "\u03C9\u0345\u0342."
                                                     << "\u1FF7.";
        QTest::newRow("plain iota") << "\u03B9 a"
                                    << "\u03B9 a";
        // The breathing after a space stands for a dropped vowel: it becomes U+1FBD and its space
        // goes. The apostrophe U+02BC becomes U+2019 and keeps its space.
        QTest::newRow("dropped vowel") << "\u03B4\u03B9 \u0313 \u02BC"
                                       << "\u03B4\u03B9\u1FBD \u2019";
        // The dagesh goes before the vowel, which is the reverse of Unicode's canonical order.
        // Normalizing afterwards would swap them back.
        QTest::newRow("dagesh") << "\u05D1\u05B8\u05BC"
                                << "\u05D1\u05BC\u05B8";
        QTest::newRow("shin") << "\u05E9\u05B4\u05C1\u05BC"
                              << "\u05E9\u05BC\u05C1\u05B4";
        // Latin letters are left alone, even where a mark could be composed with its letter.
        QTest::newRow("nothing to do") << "e\u0301 caf\u00E9 \u05D0"
                                       << "e\u0301 caf\u00E9 \u05D0";
    }

    void marksJoinTheirLetter()
    {
        QFETCH(QString, text);
        QFETCH(QString, adjusted);
        QCOMPARE(AdjustDiacriticalSymbols(text), adjusted);
    }

    void separateAccentsJoinTheirLetter()
    {
        // These accents are characters of their own that follow their letter. The last case has
        // none before the accent, so the text has to stay as it is.
        QCOMPARE(ComposeSeparateAccents("α\u1FBF\u1FFDνθρωπος"), "ἄνθρωπος");
        QCOMPARE(ComposeSeparateAccents("τω\u1FC0\u1FBE λογω"), "τῷ λογω");
        QCOMPARE(ComposeSeparateAccents("\u1FFDα"), "\u1FFDα");
    }

    void tagsAreExplained()
    {
        // Eight characters give seven names, as the hyphen gives none.
        QCOMPARE(DecodeMorphTag("VPAANM-S"), std::vector<std::string>({"Verb", "Participle", "Aorist", "Active",
                                                                       "Nominative", "Masculine", "Singular"}));
        QCOMPARE(DecodeMorphTag("NN"), std::vector<std::string>()); // too short
    }

    void greekInLatinLettersIsNoTag()
    {
        // Small letters, wildcards and tags joined by "^" have to pass, too. The messages name the
        // tag or word that failed.
        for (const char* tag : {"N", "N-DF", "via", "VPAANM-S", "V?A*", "DNMS+", "APDNM-S^APDNF-S", "*"})
            QVERIFY2(IsMorphTag(tag), tag);
        for (const char* word : {"agape", "doxa", "nomos", "pistis", "logos", "N-DF-SS"})
            QVERIFY2(!IsMorphTag(word), word);
    }

    void shortTagsAreFilledUp()
    {
        // Each "?" added matches one character. How many are needed depends on the kind of tag:
        // "VIAA-" grows to eight characters, "n" to six. A star needs none, and "X-" gives an
        // empty text.
        QCOMPARE(PadMorphTag("VIAA-"), "VIAA-???");
        QCOMPARE(PadMorphTag("n"), "n?????");
        QCOMPARE(PadMorphTag("*"), "*");
        QCOMPARE(PadMorphTag("X-"), "");
    }
};

// Runs the tests without a GUI. The include below is needed because a class with Q_OBJECT is
// defined in this source file.
QTEST_GUILESS_MAIN(MatchingTest)
#include "MatchingTest.moc"
