/*
 * Writes up to three starter Bibles into a temporary folder and checks, for one book per data row,
 * that copied text, looked-up words and highlights match John 3:16 as printed. A row opens its
 * book, waits for the verse, and then builds one selection upon another, so the order of the steps
 * matters. A row is skipped if its file could not be made.
 */
#include "ReadingDesk.h"

#include "core/GlobalObjects.h"
#include "shell/CommandIds.h"
#include "starterlibrary/StarterLibrary.h"
#include "userdata/AnnotationStore.h"
#include "views/BookDoc.h"
#include "views/QuickFind.h"

#include <QClipboard>
#include <QMimeData>
#include <QSignalSpy>
#include <QTest>

#include <future>

/// What leaves the Bibles that everybody starts with: copied, looked up and highlighted.
class CopiedTextTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void holdsTheWordsAndNothingElse_data();
    void holdsTheWordsAndNothingElse();

private:
    /// What Copy leaves in the clipboard after a script has selected something.
    QString copy(const CLMBookDoc& document, const QString& selection);

    // Members are destroyed in reverse order, so the program ends first and the folder with the
    // books goes last.
    QTemporaryDir m_folder;
    ReadingDesk m_library;
    Program m_program;
};

// Runs once before the rows. The books are written at the same time in threads of their own, and
// the futures wait in their destructors, so this function does not return before the writing is
// over.
void CopiedTextTest::initTestCase()
{
    std::vector<std::future<void>> makers;
    for (const lm::StarterBook& book : lm::starterBooks())
        if (QStringList{"kjv", "web", "rv1909"}.contains(book.name) && book.canBeMade())
            makers.push_back(std::async(std::launch::async, [&book, this] { book.write(m_folder.path()); }));
    for (const LMLibrary::BookPtr& other : LM::services().m_library->GetBooks()) // other printings of them
        QFile::remove(other->LOCATION);
}

// Both spies listen before the script runs, so no signal is missed. Copying has to wait until the
// selection has settled, or it might take the previous one. A failure is returned as words, which
// then show up in the caller's comparison.
QString CopiedTextTest::copy(const CLMBookDoc& document, const QString& selection)
{
    QSignalSpy settled(FindDocView<CLMView>(&document), &CLMHtmlView::selectionSettled);
    QSignalSpy copied(QGuiApplication::clipboard(), &QClipboard::dataChanged);
    askPage(document, selection);
    if (!settled.wait())
        return "nothing selected";
    m_program.commands().run(lm::copyCommand);
    return copied.wait() ? QGuiApplication::clipboard()->text() : "nothing copied";
}

void CopiedTextTest::holdsTheWordsAndNothingElse_data()
{
    QTest::addColumn<QString>("part"); // from within the second word to the end of the third
    QTest::addColumn<QString>("wholeWords");
    QTest::addColumn<QString>("verse");
    // The part is the whole words less their first letter: od so out of God so. Copying keeps to
    // the letters selected, while a highlight grows to whole words.
    QTest::newRow("kjv") << "od so"
                         << "God so"
                         << "For God so loved the world, that he gave his only begotten Son, that whosoever believeth "
                            "in him should not perish, but have everlasting life.";
    QTest::newRow("web") << "od so"
                         << "God so"
                         << "For God so loved the world, that he gave his only born Son, that whoever believes in him "
                            "should not perish, but have eternal life.";
    QTest::newRow("rv1909") << "e tal"
                            << "de tal"
                            << "Porque de tal manera amó Dios al mundo, que ha dado á su Hijo unigénito, para que todo "
                               "aquel que en él cree, no se pierda, mas tenga vida eterna.";
}

void CopiedTextTest::holdsTheWordsAndNothingElse()
{
    QFETCH(QString, verse);
    // The name of the data row is also the name of the book's file.
    const QString path = m_folder.filePath(QString(QTest::currentDataTag()) + ".zid");
    if (!QFileInfo::exists(path))
        QSKIP("its text is not installed");
    auto* const document = dynamic_cast<CLMBookDoc*>(m_program.documents().open(path));
    QVERIFY(document && QuickFind("John 3:16"));
    // last is the index of the current verse, so this waits until the page has really arrived at
    // verse 16.
    QTRY_VERIFY_WITH_TIMEOUT(askPage(*document, "verses[last] === 16").toBool(), 20000);

    QCOMPARE(copy(*document, "SelectAnchor(last)"), verse);
    QVERIFY(!QGuiApplication::clipboard()->mimeData()->html().contains("<a"));

    // The verse is still selected from the copy before, and its first word is the starting point:
    // one and two further on are the second and third. The old range is removed before the new one
    // is added, since a browser may ignore a second range.
    QTEST(copy(*document, "var first = getSelectedWords()[0], part = getWordRange(first + 1, first + 2);"
                          "part.setStart(part.startContainer, part.startOffset + 1);"
                          "document.getSelection().removeAllRanges(); document.getSelection().addRange(part)"),
          "part");
    QTEST(FindDocView<CLMView>(document)->GetHitInfo().m_selectedText, "part");
    m_program.commands().run(lm::highlightCommand);
    const auto& notes = *LM::services().m_annotations;
    const lm::BookId book = document->GetBook()->GetInformation()->GetBookId();
    // The store is asked for this book alone, so marks made in other rows do not count.
    QTRY_COMPARE(notes.GetBookmarks(book).size(), 1u);
    QTEST(QString::fromStdString(notes.GetBookmarks(book).front().GetText()), "wholeWords");

    // Whole verses have lines of their own, and half ones are read on.
    const QString select = "{ const words = [last, findVerse(last + 1, 1)].map(verse => {"
                           "    document.getSelection().removeAllRanges();"
                           "    document.getSelection().addRange(getVerseRange(verse)); return getSelectedWords(); });"
                           "document.getSelection().removeAllRanges();"
                           "document.getSelection().addRange(getWordRange(words[0][0], words[1][1] - %1)); }";
    // With 0 the selection runs from the first word of this verse to the last of the next, two
    // whole verses with one line break. With 1 it ends a word earlier, the second verse is no
    // longer whole, and the break must go.
    QCOMPARE(copy(*document, select.arg(0)).count('\n'), 1);
    QCOMPARE(copy(*document, select.arg(1)).count('\n'), 0);

    const QString chapter = copy(*document, "document.getSelection().selectAllChildren(bookView)");
    // The first word of the page is left out, so the copy must not contain it either.
    const QString pageWords =
        "getPageWords().slice(1).map(word => word.node.data.slice(word.start, word.end)).join(' ')";
    // Letters, combining marks and digits form a word, and an apostrophe or hyphen joins two
    // pieces, so God's is one word while a closing quotation mark stays outside.
    static const QRegularExpression word("[\\p{L}\\p{M}\\p{N}]+(?:['’-][\\p{L}\\p{M}\\p{N}]+)*");
    QStringList words;
    for (const QRegularExpressionMatch& match : word.globalMatch(chapter))
        words += match.captured();
    // Spacing and punctuation fall away, but order and number of words count. As digits are words
    // too, a verse number that slipped into the copy would show.
    QCOMPARE(words.join(' '), askPage(*document, pageWords).toString());
}

int main(int argc, char** argv)
{
    return runTest<CopiedTextTest>(argc, argv);
}
#include "CopiedTextTest.moc"
