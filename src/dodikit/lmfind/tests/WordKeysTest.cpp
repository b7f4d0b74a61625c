/*
 * Checks both word lookups against a tiny book in three languages. The book is written once and
 * opened anew by each test, so the expected words depend on its one line of text and its title.
 */
#include "lmfind/WordKeys.h"
#include "dodiwriter/DodiWriter.h"

#include <QtTest>

using namespace lm;

class WordKeysTest : public QObject
{
    Q_OBJECT

private slots:
    // Qt Test runs this by its name before the other slots, which need the written book.
    void initTestCase();
    void findsWordsOfAQuery_data();
    void findsWordsOfAQuery();
    void findsTheNearestWord();

private:
    QTemporaryDir m_folder;
};

void WordKeysTest::initTestCase()
{
    DodiWriter::About about;
    // The title's word is in the concordance, too: "*s" below finds "words", which the text
    // doesn't have.
    about.title = QStringLiteral("Words");
    DodiWriter writer(about);
    writer.text(QStringLiteral(" The Law is lawful, laws are low. ἀλλά ἄλλα λόγος דָּבָר"));
    writer.write(m_folder.path());
}

void WordKeysTest::findsWordsOfAQuery_data()
{
    QTest::addColumn<QString>("pattern");
    QTest::addColumn<int>("language");
    QTest::addColumn<bool>("allMarks");
    QTest::addColumn<QString>("words");
    const auto row = [](const char* pattern, int language, bool allMarks, const char* words) {
        QTest::addRow("%s%s", pattern, allMarks ? " with its marks" : "")
            << QString::fromUtf8(pattern) << language << allMarks << QString::fromUtf8(words);
    };
    row("LAW", LanguageId::English, false, "law");
    row("law*", LanguageId::English, false, "law lawful laws");
    row("l?w", LanguageId::English, false, "law low");
    row("l?w*", LanguageId::English, false, "law lawful laws low");
    row("*s", LanguageId::English, false, "is laws words");
    // The words come in the order of the book's list, not of the text, where ἀλλά stands first.
    row("αλλα", LanguageId::Greek, false, "ἄλλα ἀλλά");
    row("ἄλλα", LanguageId::Greek, true, "ἄλλα");
    row("αλ*", LanguageId::Greek, false, "ἄλλα ἀλλά");
    row("ἀλ*", LanguageId::Greek, true, "ἀλλά");
    row("דבר", LanguageId::Hebrew, false, "דָּבָר");
    // The language chooses the list, so an English word asked for as Greek finds nothing.
    row("law", LanguageId::Greek, false, "");
}

void WordKeysTest::findsWordsOfAQuery()
{
    QFETCH(QString, pattern);
    QFETCH(int, language);
    QFETCH(bool, allMarks);
    const cDodiBook book(m_folder.path());
    QStringList found;
    // Capitals are dropped because the book may keep "Law" as written; the order of the keys stays
    // and is compared as well.
    for (const int key : GetWordKeys(book, {pattern, quint16(language)}, allMarks))
        found += book.GetWord(quint16(language), key).toLower();
    QFETCH(QString, words);
    // Only the expected words are composed here, so GetWord has to give composed text by itself.
    QCOMPARE(found.join(u' '), words.normalized(QString::NormalizationForm_C));
}

void WordKeysTest::findsTheNearestWord()
{
    const cDodiBook book(m_folder.path());
    const auto nearest = [&book](const char* word, quint16 language) {
        const auto found = FindNearestMatchingWord(book, {QString::fromUtf8(word), language});
        return found ? book.GetWord(language, *found).toLower() : QString();
    };
    QCOMPARE(nearest("LAW", LanguageId::English), "law");
    // No word begins so; "low" is the first behind it.
    QCOMPARE(nearest("lb", LanguageId::English), "low");
    // Behind the last word, "words", there is nothing.
    QCOMPARE(nearest("zeal", LanguageId::English), "");
    QCOMPARE(nearest("βίος", LanguageId::Greek), "λόγος");
}

QTEST_GUILESS_MAIN(WordKeysTest)
#include "WordKeysTest.moc"
