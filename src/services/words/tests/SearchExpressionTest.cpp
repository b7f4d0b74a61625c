/*
 * Feeds queries to ParseSearchExpression() and compares the terms it makes, written out as one
 * string by describe(). The same characters mean different things under different modes, so each
 * row names its query, the expected terms and, where needed, the modes. A second table holds
 * queries that must be refused, with the error expected and nothing left in the result.
 */
#include "words/SearchExpression.h"

#include <QTest>

namespace
{

/// Each term as its kind and text: "1:love AND (1:peace 2:λόγος)".
QString describe(const CLMSearchExpression& expression)
{
    // The operator's value is the index here, so the order must be that of the enum.
    static const QStringList operators = {"OR", "AND", "NOT", "XOR"};
    QStringList terms;
    // Groups are written by recursion, so the brackets show how deep a term lies. A word gives the
    // number of its kind, "~" for a pattern or ":" for plain text, and its tag behind "|":
    // "5:λόγος|N-GSM" is a word of kind 5 that must have this tag.
    for (const CLMSearchTerm& term : expression) {
        if (term.group)
            terms += u'(' + describe(*term.group) + u')';
        else if (term.kind == CLMSearchTerm::Kind::Operator)
            terms += operators[int(term.op)];
        else
            terms += QString::number(int(term.kind)) + (term.isPattern ? u'~' : u':') + term.text +
                     (term.tag.isEmpty() ? QString() : u'|' + term.tag);
    }
    return terms.join(u' ');
}

constexpr QueryModes greek{.greek = true};
// Lemma queries set the Greek flag too. Under it alone λόγος is of kind 2; with both it is 4, and
// 5 once a tag is tied to it.
constexpr QueryModes lemma{.greek = true, .lemma = true};
constexpr QueryModes phrase{.phrase = true};
constexpr QueryModes titles{.titles = true};

} // namespace

class SearchExpressionTest : public QObject
{
    Q_OBJECT

private slots:
    void queriesAreUnderstood_data()
    {
        QTest::addColumn<QString>("query");
        QTest::addColumn<QueryModes>("modes");
        QTest::addColumn<QString>("expression");
        const auto row = [](const char* query, const char* expression, QueryModes modes = {}) {
            QTest::newRow(query) << query << modes << expression;
        };
        // Words side by side get no operator between them; it is not filled in as AND.
        row("love peace", "1:love 1:peace");
        row("\"love peace\"", "1:love 1:peace");
        row("a AND b OR c", "1:a AND 1:b OR 1:c");
        // Signs are operators when they stand alone. Further down, "&b" is just the word b,
        // "love&" still counts as AND, and the "!" of "love!" is punctuation, not NOT.
        row("a & b | c ! d X e", "1:a AND 1:b OR 1:c NOT 1:d XOR 1:e");
        row("a ΑΝΔ b ΟΡ c ΝΟΤ d ΧΟΡ e", "1:a AND 1:b OR 1:c NOT 1:d XOR 1:e"); // typed by a Greek keyboard
        row("x AND (a OR b) OR c", "1:x AND (1:a OR 1:b) OR 1:c");
        row("(a (b)) c", "(1:a (1:b)) 1:c");
        // A bracket left open is closed at the end of the query, while one that closes without
        // having been opened is refused below.
        row("( a b", "(1:a 1:b)");
        // Operators are written in capitals; a small "and" is a word to search for.
        row("rock and sand", "1:rock 1:and 1:sand");
        row("a &b", "1:a 1:b");
        row("love& joy| peace", "1:love AND 1:joy OR 1:peace");
        row("God is love! Yes", "1:God 1:is 1:love 1:Yes");
        row("Jesus , son - of", "1:Jesus 1:son 1:of");
        // A curly apostrophe becomes a straight one inside a word, and is dropped at either end.
        row("don’t 'tis Jesus'", "1:don't 1:tis 1:Jesus");
        row("3:16, 144,000 and 1st", "1:3:16 1:144,000 1:and 1:1st");
        row("l*d ?ord *3 a *", "1~l*d 1~?ord 1~*3 1:a 1~*");
        // X with nothing behind it is a word, where OR in the same place is an error.
        row("Malcolm X", "1:Malcolm 1:X");
        row("Größe „Übermut“ «Ärger»", "1:Größe 1:Übermut 1:Ärger");
        // A "?" at the end is a wildcard even in a question, so the last word becomes a pattern;
        // "¿" is dropped.
        row("¿Dónde está el corazón?", "1:Dónde 1:está 1:el 1~corazón?");
        row("corazo\u0301n\u00A0de\tDios", "1:corazón 1:de 1:Dios");
        row("δι’ αὐτοῦ, λόγος· *ογος", "2:δι 2:αὐτοῦ 2:λόγος 2~*ογος");
        row("בְּרֵאשִׁית על־פני", "6:בְּרֵאשִׁית 6:על־פני");
        row("слово ещё Ісус", "1:слово 1:ещё 1:Ісус");
        row("ḥesed psychḗ ɔdɔ", "1:ḥesed 1:psychḗ 1:ɔdɔ");
        row("λόγος N-GSM V??A", "2:λόγος 3:N-GSM 3~V??A", greek);
        row("λόγος AND N-GSM", "4:λόγος AND 3:N-GSM", lemma);
        // A colon standing alone ties the tag to the word before it, making one term of two. With
        // "*" for the word, as in the next row, the tag remains as a term of its own.
        row("λόγος : N-GSM θεός", "5:λόγος|N-GSM 4:θεός", lemma);
        row("λόγος *:N-GSM", "4:λόγος 3:N-GSM", lemma);
        row("Love, joy (never)", "1:Love 1:joy (1:never)", titles);
        row("the LORD, my shepherd", "1:the 1:LORD 1:my 1:shepherd", phrase);
        row("* πίστεως ?* Χριστοῦ", "2~* 2:πίστεως 2~?* 2:Χριστοῦ", phrase);
        // In a phrase the signs and brackets are dropped instead of building groups, but the word
        // AND is refused, as the other table shows.
        row("asked for, v. 12 (the share) & Malcolm X !", "1:asked 1:for 1:v 1:12 1:the 1:share 1:Malcolm 1:X", phrase);
    }

    void queriesAreUnderstood()
    {
        QFETCH(QString, query);
        QFETCH(QueryModes, modes);
        QFETCH(QString, expression);
        CLMSearchExpression parsed;
        QCOMPARE(int(ParseSearchExpression(query, modes, parsed)), 0);
        // The parser gives composed text, and the marks in a literal, as in the Hebrew row, may
        // stand in another order.
        QCOMPARE(describe(parsed), expression.normalized(QString::NormalizationForm_C));
    }

    void wrongQueriesAreRefused_data()
    {
        QTest::addColumn<QString>("query");
        QTest::addColumn<QueryModes>("modes");
        QTest::addColumn<int>("error");
        const auto row = [](const char* query, SearchError error, QueryModes modes = {}) {
            QTest::newRow(query) << query << modes << int(error);
        };
        row("", SearchError::EmptyQuery);
        // A "*" with no real word beside it counts as no query, though it is kept as a term next
        // to other words.
        row(" , * ! ", SearchError::EmptyQuery);
        row("a OR", SearchError::WordOrder);
        row("OR a", SearchError::WordOrder);
        row("a AND OR b", SearchError::WordOrder);
        row("a AND ()", SearchError::WordOrder);
        row("a (b AND)", SearchError::WordOrder);
        row(") a", SearchError::BracketOrder);
        // One word can't mix two alphabets: the first two letters here are Latin, the rest Greek.
        row("loγος", SearchError::InvalidWord);
        row("love 愛", SearchError::InvalidWord);
        row("love AND peace", SearchError::InvalidWord, phrase);
        row("λόγος", SearchError::InvalidWord, titles);
        row("λόγος:", SearchError::InvalidWord, lemma);
        // Open brackets are otherwise accepted, so it is their number that is refused here. A
        // parser that went one call deeper for each would run out of stack.
        QTest::newRow("endless brackets")
            << QString(200000, u'(') + u'a' << QueryModes() << int(SearchError::BracketOrder);
    }

    void wrongQueriesAreRefused()
    {
        QFETCH(QString, query);
        QFETCH(QueryModes, modes);
        QFETCH(int, error);
        CLMSearchExpression parsed;
        QCOMPARE(int(ParseSearchExpression(query, modes, parsed)), error);
        // An error must leave no terms behind, even in "a (b AND)", where words were read before
        // the fault was met.
        QVERIFY(parsed.empty());
        QVERIFY(!GetSearchErrorText(SearchError(error)).isEmpty());
    }
};

QTEST_GUILESS_MAIN(SearchExpressionTest)
#include "SearchExpressionTest.moc"
