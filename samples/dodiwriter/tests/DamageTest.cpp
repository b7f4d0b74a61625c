/*
 * Damages small books on disk and checks that reading them still ends in an answer or a
 * std::runtime_error, not in a crash or another exception. readAll walks through the sections,
 * verses, words and languages of a book and puts the answers into one byte array; outlives opens a
 * folder, reads it that way and turns the outcome into a bool. Most tests write a book into a
 * temporary folder, change its files there and open or ask it again. The thread test leaves the
 * files whole and compares the bytes of many simultaneous readings.
 */
#include "SmallBooks.h"

#include "base/SafeFile.h"
#include "voldata/DodiBook.h"

#include <QtTest>

#include <thread>

using lm::DodiWriter;

namespace
{

/// Asks a book for all it has, and tells the answers. A damaged book may give any answer, but must give one.
QByteArray readAll(const cDodiBook& book)
{
    QByteArray answers;
    QDataStream out(&answers, QIODevice::WriteOnly);
    // A damaged book may claim a huge number of sections, so at most 20 count. The two keys past
    // the count reach the glossary entry of smallBible, which has key 9 where the count is 9, and
    // key 10, which has no entry.
    const int sections = std::min(book.GetSectionCount(), 20);
    for (int key = 0; key < sections + 2; ++key) {
        if (const auto entry = book.GetEntry(key))
            out << entry->name << entry->next << entry->child << entry->lastOfBlock
                << book.GetViewableArea(entry->block);
    }
    for (const int section : book.GetNonBibleSections())
        out << section << book.SectionWordCount(section).value_or(-1);
    for (const int number : {43, 44}) {
        const std::optional<int> section = book.GetVSyncKey(number, 1, 2);
        out << section.value_or(-1);
        // A std::logic_error is no std::runtime_error, so it passes the catch in outlives and
        // fails the test.
        if (section && !book.GetEntry(*section))
            throw std::logic_error("a verse leads out of the book");
    }
    for (const auto& [word, section] : book.GetSyncKeys())
        out << word << section;
    for (const int number : {1, 43, 45}) {
        for (const int section : book.GetAllOccurrences(number))
            out << section;
    }
    for (const quint16 language : book.ListLanguages()) {
        // The limit of 50 keeps a damaged word count from making the loop endless in practice.
        for (int word = 0; word < std::min(book.WordCount(language), 50); ++word) {
            out << book.GetWord(language, word);
            for (const auto& [section, positions] : book.GetWordPlaces(language, word))
                out << section << QList<int>(positions.begin(), positions.end());
        }
    }
    return answers;
}

/// Whether the book opened and was read to its end.
bool outlives(const QString& folder)
{
    try {
        // The book is a temporary and is gone at the end of this statement, before a test changes
        // the files again.
        readAll(cDodiBook(folder));
        return true;
    } catch (const std::runtime_error&) {
        return false;
    }
}

} // namespace

/// Means most when run with the address sanitizer.
class DamageTest : public QObject
{
    Q_OBJECT

private slots:
    void outlivesAnyChange_data();
    void outlivesAnyChange();
    void missesNoFileButTheText();
    void doesntOpenWithoutItsEnd();
    void tellsThatItWasReplaced();
    void threadsShareABook();
};

void DamageTest::outlivesAnyChange_data()
{
    QTest::addColumn<bool>("isBible");
    QTest::addColumn<DodiWriter::Form>("form");
    QTest::newRow("a Bible") << true << DodiWriter::Form::Plain;
    QTest::newRow("a packed Bible") << true << DodiWriter::Form::Packed;
    QTest::newRow("a lexicon") << false << DodiWriter::Form::Plain;
}

void DamageTest::outlivesAnyChange()
{
    QFETCH(bool, isBible);
    QFETCH(DodiWriter::Form, form);
    QTemporaryDir folder;
    (isBible ? smallBible() : smallLexicon()).write(folder.path(), form);
    QVERIFY(outlives(folder.path()));

    for (const QFileInfo& info : QDir(folder.path()).entryInfoList(QDir::Files)) {
        QFile file(info.filePath());
        // Without a buffer each changed byte is in the file at once, where the book finds it when
        // it opens the file by itself.
        QVERIFY(file.open(QIODevice::ReadWrite | QIODevice::Unbuffered));
        const QByteArray whole = file.readAll();
        for (qsizetype i = 0; i < whole.size(); ++i) {
            // Flips the lowest bit, then all eight, each time from the byte in `whole`: 0x41
            // becomes 0x40 and then 0xBE.
            for (const char bits : {'\x01', '\xFF'}) {
                QVERIFY(file.seek(i) && file.putChar(char(whole[i] ^ bits)));
                // The answer doesn't matter here, as a changed byte may or may not spoil the book.
                // What counts is that the call returns.
                outlives(folder.path());
            }
            // Puts the byte back, so that there is just one wrong byte in the file at a time.
            QVERIFY(file.seek(i) && file.putChar(whole[i]));
        }
        // The size is lowered before the body runs: a file of 3 bytes is tried with 2, 1 and 0.
        for (qsizetype size = whole.size(); size-- > 0;) {
            QVERIFY(file.resize(size));
            outlives(folder.path());
        }
        // The file is empty by now and has to be whole again before the next one is damaged; the
        // reading after it proves that.
        QVERIFY(file.seek(0) && file.write(whole) == whole.size());
        QVERIFY(outlives(folder.path()));
    }
}

void DamageTest::missesNoFileButTheText()
{
    QTemporaryDir folder;
    smallBible().write(folder.path());
    for (const char* name : {"vsync.idx", "concord.idx", "viewable.idx", "sections.idx"}) {
        // The files stay away once removed, so the last round reads a book that lacks all four.
        QVERIFY(QFile::remove(folder.filePath(QString::fromLatin1(name))));
        QVERIFY(outlives(folder.path()));
    }
    QVERIFY(QFile::remove(folder.filePath(QStringLiteral("book.dat"))));
    QVERIFY(!outlives(folder.path()));
}

void DamageTest::doesntOpenWithoutItsEnd()
{
    for (const DodiWriter::Form form : {DodiWriter::Form::Plain, DodiWriter::Form::Packed}) {
        QTemporaryDir folder;
        smallLexicon().write(folder.path(), form);
        QFile text(folder.filePath(QStringLiteral("book.dat")));
        QVERIFY(text.resize(text.size() - 9));
        // The constructor itself has to throw; a book that fails at a later question would not
        // pass.
        QVERIFY_EXCEPTION_THROWN(cDodiBook{folder.path()}, lm::FileError);
    }
}

void DamageTest::tellsThatItWasReplaced()
{
    QTemporaryDir folder, other;
    smallLexicon().write(folder.path());
    smallBible().write(other.path());
    const cDodiBook book(folder.path());
    QVERIFY(!book.GetViewableArea(1).isEmpty());
    QFile file(folder.filePath(QStringLiteral("book.dat")));
    // Opening for writing empties the file but keeps it the same one, so the open book now meets
    // other content.
    QVERIFY(file.open(QIODevice::WriteOnly)); // into the same file, as some file managers copy
    file.write(lm::readFile(other.filePath(QStringLiteral("book.dat"))));
    file.close();
    // The same block was read a moment ago, yet it must neither come from the new file nor be
    // given as if nothing had happened.
    QVERIFY_EXCEPTION_THROWN(book.GetViewableArea(1), lm::FileError);
}

void DamageTest::threadsShareABook()
{
    QTemporaryDir folder;
    smallBible().write(folder.path());
    // Read from a book of its own, so that the threads are the first to ask the shared one.
    const QByteArray expected = readAll(cDodiBook(folder.path()));
    const cDodiBook shared(folder.path());
    // Atomic because four threads add to it. The comparison with 4 * 50 = 200 waits until they
    // have ended.
    std::atomic<int> same = 0;
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([&] {
            for (int round = 0; round < 50; ++round)
                same += readAll(shared) == expected;
        });
    }
    // The threads hold references to the local variables, so they must end before the function
    // does.
    for (std::thread& thread : threads)
        thread.join();
    QCOMPARE(same, 200);
}

QTEST_GUILESS_MAIN(DamageTest)
#include "DamageTest.moc"
