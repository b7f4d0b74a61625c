/*
 * Writes a one-line book into a temporary folder, opens it and looks up patterns in it. The keys
 * found are turned back into words and compared, in the order they come, with the words of the
 * row.
 */
#include "lmfind/WordKeys.h"
#include "dodiwriter/DodiWriter.h"

#include <QtTest>

using namespace lm;

class WordKeysTest : public QObject
{
    Q_OBJECT

private slots:
    void findsWordsOfAQuery_data();
    void findsWordsOfAQuery();
};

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
    // A star also stands for no letter at all, so "law" itself is found.
    row("law*", LanguageId::English, false, "law lawful laws");
    // A question mark stands for exactly one letter, so "laws" stays out.
    row("l?w", LanguageId::English, false, "law low");
    row("l?w*", LanguageId::English, false, "law lawful laws low");
    // "words" comes from the title of the book, not from its text.
    row("*s", LanguageId::English, false, "is laws words");
    // Without allMarks a bare pattern finds both accentuations; with it, as in the next row, the
    // marks must agree.
    row("αλλα", LanguageId::Greek, false, "ἄλλα ἀλλά");
    row("ἄλλα", LanguageId::Greek, true, "ἄλλα");
    row("αλ*", LanguageId::Greek, false, "ἄλλα ἀλλά");
    row("ἀλ*", LanguageId::Greek, true, "ἀλλά");
    row("דבר", LanguageId::Hebrew, false, "דָּבָר");
    // The word is in the book, but not among its Greek words.
    row("law", LanguageId::Greek, false, "");
}

void WordKeysTest::findsWordsOfAQuery()
{
    QFETCH(QString, pattern);
    QFETCH(int, language);
    QFETCH(bool, allMarks);
    QTemporaryDir folder;
    DodiWriter::About about;
    about.title = QStringLiteral("Words");
    DodiWriter writer(about);
    writer.text(QStringLiteral(" The Law is lawful, laws are low. ἀλλά ἄλλα λόγος דָּבָר"));
    writer.write(folder.path());

    const cDodiBook book(folder.path());
    QStringList found;
    for (const int key : GetWordKeys(book, {pattern, quint16(language)}, allMarks))
        found += book.GetWord(quint16(language), key).toLower();
    QFETCH(QString, words);
    // The literals may hold accents in another composition than the book gives, so they are
    // composed first.
    QCOMPARE(found.join(u' '), words.normalized(QString::NormalizationForm_C));
}

QTEST_GUILESS_MAIN(WordKeysTest)
#include "WordKeysTest.moc"
