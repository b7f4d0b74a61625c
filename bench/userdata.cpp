// How long the user's own data takes to come in, and to be stored, among 100,000 notes and 100,000 highlights.

#include "books/BookCache.h"
#include "library/Library.h"
#include "libraryui/AnnotLibTree.h"
#include "userdata/NotesManager.h"

#include "words/HtmlWords.h"
#include "words/Matching.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QTemporaryDir>

#include <cstdio>

namespace
{

// Fills a database with notes and highlights by plain SQL, then times the annotation store, the
// notes manager and the library tree on it. A first store makes the tables and is gone before
// fill() writes; a second one opens the same file and is shared by everything after it. Reading is
// measured before writing, and the tree is painted last, from a store that the writing steps have
// already been through.
constexpr int records = 100'000;
constexpr int verses = 31'102; // so three or four notes each
const lm::BookId bible(7);

// The words depend on nothing but i, so every run of the program stores the same notes: note 1
// begins with w31 w32 w35 w40. The tags give the tokenizer markup to get past.
std::string noteText(int i)
{
    QString text;
    for (int word = 0; word < 40; ++word)
        text += QStringLiteral("<b>w%1</b> ").arg((i * 31 + word * word) % 5000);
    return text.toStdString();
}

/// In one transaction: one by one each would wait for the disk.
void fill(const QString& path)
{
    sqlite3x::sqlite3_connection database(path);
    database.execute("pragma cache_size = -500000"); // in KB
    sqlite3x::sqlite3_txn transaction(database);
    // The parameter ?3 stands twice, so one bound time fills both CREATED and CHANGED.
    sqlite3x::sqlite3_statement note(database, "insert into NOTES (BOOKID, SECTIONKEY, POSITION, NAME, TEXT, CREATED, "
                                               "CHANGED) values (7, ?, -1, '', ?, ?3, ?3)");
    sqlite3x::sqlite3_statement word(database, "insert into NOTESWORDSEARCH values (?, ?, ?, ?)");
    sqlite3x::sqlite3_statement mark(database,
                                     "insert into BOOKMARKS (BOOKID, SECTIONKEY, MSTART, MEND, WORDCOUNTER, "
                                     "COLOR, NAME, MTEXT, CREATED) values (7, ?, ?, ?, 1, 255, '', 'words', ?)");
    // Going round the verses, the highlights of one verse don't overlap: i = 62,209 is verse 5 in
    // round 2 and gets 20 to 25, after 0 to 5 and 10 to 15.
    for (int i = 0; i < records; ++i) {
        const std::string text = noteText(i);
        note.bind_all(i % verses, text, "2026-01-31T09:30:00Z").execute();
        // Has to be read before the words are inserted, as those inserts on the same connection
        // could change it. The rows of the word index point to their note by this id.
        const int id = int(database.last_insert_id());
        for (const auto& entry : TokenizeHtmlWords(QString::fromStdString(text), false))
            word.bind_all(id, entry.position, entry.word, ToLowerMultilingual(entry.word)).execute();
        mark.bind_all(i % verses, i / verses * 10, i / verses * 10 + 5, "2026-01-31T09:30:00Z").execute();
    }
    transaction.commit();
}

// Run 0 warms up and isn't timed; the others get 1 to runs, so that work can vary its question.
// Time and records are averages, and the whole-number division makes a yes-or-no result show 1
// only if every run gave 1.
template <class Work>
void measure(const char* text, int runs, Work work)
{
    work(0);
    QElapsedTimer clock;
    clock.start();
    std::size_t found = 0;
    for (int i = 1; i <= runs; ++i)
        found += work(i);
    std::printf("%8.3f ms  %s (%zu records)\n", double(clock.nsecsElapsed()) / 1e6 / runs, text, found / runs);
}

} // namespace

int main(int argc, char** argv)
{
    // Must be set before QApplication is made, which picks its platform then; without a display
    // the default one could fail.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("userdata.db3"));
    {
        CLMAnnotationStore store;
        store.Open(path);
    }
    fill(path);

    CLMAnnotationStore store;
    measure("open the store", 20, [&](int) { return std::size_t(store.Open(path)); });
    // The factor scatters the chapters over the Bible: 1 starts at 997, 32 at 832. The start is at
    // most 31,071, so the 30 verses from there end at 31,100, still below the number of verses.
    const auto chapter = [](int i) { return i * 997 % (verses - 30); };
    measure("the notes of a chapter", 1000,
            [&](int i) { return store.GetNotesInRange(bible, chapter(i), chapter(i) + 29).size(); });
    measure("the highlights of a chapter", 1000,
            [&](int i) { return store.GetBookmarks(bible, chapter(i), chapter(i) + 29).size(); });
    measure("has the verse a note?", 1000,
            [&](int i) { return std::size_t(store.GetSectionNotes(bible, chapter(i))); });
    // A different word in each run, w7 to w700, all within the 5000 that noteText() can make.
    measure("a word in all notes", 100,
            [&](int i) { return store.FindNoteWord(QStringLiteral("w%1").arg(i * 7), {}).size(); });
    measure("all highlights", 3, [&](int) { return store.GetAllBookmarks().size(); });
    measure("the books with notes", 10, [&](int) { return store.GetNotedBooks().size(); });
    measure("store a note of 40 words, flushed to the disk", 50, [&](int i) {
        CLMNote note({bible, i}, noteText(i));
        return std::size_t(store.UpdateNote(note));
    });

    lmnotes::CNotesManager manager(store);
    // Uses the same verses and texts as the step before, so that the two times can be compared.
    measure("the same by an editor", 50, [&](int i) {
        CLMNote note({bible, i}, noteText(i));
        return std::size_t(manager.SaveNoteText(note).isEmpty());
    });

    LMLibrary::CLibrary library;
    library.Open(folder.filePath(QStringLiteral("lib.db3")));
    const CLMBookFactory factory;
    CLMBookCache books(factory, library);
    // grab() paints the tree without a window on the screen. The size is set before, since it
    // decides how much there is to paint.
    const auto show = [](CLMAnnotLibTree& tree) {
        tree.resize(300, 900);
        tree.grab();
        return std::size_t(tree.topLevelItem(0)->child(0)->childCount());
    };
    measure("the library of notes, painted", 9, [&](int) {
        CLMAnnotLibTree tree(store, library, books);
        return show(tree);
    });
    measure("with all notes of the book", 5, [&](int) {
        CLMAnnotLibTree tree(store, library, books);
        // Expanded before show() paints, so that the rows of the notes are part of the time.
        tree.topLevelItem(0)->child(0)->setExpanded(true);
        return show(tree);
    });
}
