/*
 * Merges the user data file of one installation into that of another with lm::mergeUserData and
 * checks what comes, what is already known and what is only reported as differing. init() fills
 * other() with one note, one bookmark and one highlight, then opens m_store on the empty own().
 * Tests change either file through a second store or plain SQL, merge, and read the result back
 * through m_store, which stays open meanwhile. Many merge twice, because a repeated merge must
 * bring nothing new. Where notes meet at one place JoinNotes() follows the merge, and for books
 * that users write followOwnBook() finds the items that the notes belong to.
 */
#include "userdata/UserDataImport.h"

#include "base/SafeFile.h"
#include "books/tests/BookStandIn.h"
#include "locations/BookLocation.h"
#include "userdata/AnnotationStore.h"
#include "userdata/OwnBookNotes.h"
#include "userdata/UserDataBackup.h"
#include "words/HtmlWords.h"

#include <QTemporaryDir>
#include <QTest>

using lm::BookId;

namespace
{

/// A book that somebody writes: the name and the text of each item.
class OwnBook : public BookStandIn, public CLMBookStructure
{
public:
    using Items = std::map<std::int32_t, std::pair<const char*, const char*>>;
    // Two books made with the default number and title stand for two states of the same book;
    // another number makes a copy or a different book. The items hold bare pointers, so texts that
    // aren't literals must outlive the book.
    explicit OwnBook(Items items, BookId id = BookId(0xFF0001), const char* title = "Psalms")
        : BookStandIn({.id = id, .category = ebcUserBooks, .title = title})
        , m_items(std::move(items))
    {
    }
    // The place must be a CLMBookLocation with an existing item, else the cast or at() throws.
    CLMMemBufPtr GetContent(const CLMLocation& place, CLMPageRequest) const override
    {
        return std::make_shared<CLMMemBuf>(m_items.at(dynamic_cast<const CLMBookLocation&>(place).GetSection()).second);
    }
    // The structure is a copy with the same items, so it doesn't depend on the lifetime of this
    // book.
    std::shared_ptr<CLMBookStructure> GetStructure() const override { return std::make_shared<OwnBook>(m_items); }
    QString GetTitle(std::int32_t key) const override { return m_items.contains(key) ? m_items.at(key).first : ""; }
    std::vector<Child> GetChildKeys(std::int32_t parent) const override
    {
        // The book is flat: every item is a child of 0, in the order of the keys, and no item has
        // children.
        std::vector<Child> children;
        for (const auto& [key, item] : m_items)
            if (parent == 0)
                children.push_back({key, item.first});
        return children;
    }

private:
    Items m_items;
};

} // namespace

/// Another installation has a note, a bookmark in a category of its own, and a highlight.
class UserDataImportTest : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        CLMAnnotationStore old;
        QVERIFY(old.Open(other()));
        CLMNote note(place, "<p>Old thought</p>");
        QVERIFY(old.UpdateNote(note));
        CLMBookMark bookmark(place, 12);
        // The category is added first, because the bookmark refers to it by the id that
        // AddCategory() returns.
        bookmark.SetCategory(old.AddCategory("Sermons"));
        QVERIFY(old.UpdateBookmark(bookmark));
        // Words 5 to 9 in colour 0xFF. The highlight tests below compute their overlaps from these
        // numbers.
        CLMBookMark highlight(place, {5, 9}, 0xFF);
        QVERIFY(old.UpdateBookmark(highlight));
        old.Finish(); // else it may be writing
        writeEarlier();
        QVERIFY(m_store.Open(own()));
    }

    // The one m_store serves all tests, so it is closed here before init() replaces the folder and
    // opens it on a new file.
    void cleanup() { m_store.Close(); }

    void everythingComesOnce()
    {
        lm::MergedUserData merged;
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        // One of each kind. The counts are those of the last merge alone, which is why the same
        // object can be used again below and then shows 0.
        QCOMPARE(merged.notes + merged.bookmarks + merged.highlights, 3);
        QCOMPARE(m_store.FindNoteWord("thought", {}).size(), 1u);
        QCOMPARE(m_store.GetBookmarksInCategory(m_store.GetCategories().back().id).size(), 1u);
        QCOMPARE(m_store.GetCategories().back().name, "Sermons");

        // What was changed here since stays.
        CLMNote note = m_store.GetNotesInRange(BookId(7)).front();
        note.SetText("<p>New thought</p>");
        QVERIFY(m_store.UpdateNote(note));
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        QCOMPARE(merged.notes + merged.bookmarks + merged.highlights, 0);
        // The bookmark and the highlight. The note was found too, but its text is another one now,
        // so it counts under differs instead.
        QCOMPARE(merged.known, 2);
        QCOMPARE(merged.differs.size(), 1u);
        QCOMPARE(m_store.GetNotesInRange(BookId(7)).size(), 1u);
        QCOMPARE(m_store.GetNotesInRange(BookId(7)).front().GetText(), "<p>New thought</p>");
        // The bookmark and the highlight, neither of them doubled by the second merge.
        QCOMPARE(m_store.GetAllBookmarks().size(), 2u);
    }

    void whatStandsInAnotherEditionHereComesOnce()
    {
        // The end of an update statement. It gives the marks a subject and an origin, by which
        // they can be recognised when book, section and printing no longer agree.
        const std::string made = " set SUBJECT = 'John', PRINTING = 'first', MADEIN = 'first', MADEKEY = 1";
        for (const std::string table : {"NOTES", "BOOKMARKS"})
            sqlite3x::sqlite3_connection(other()).execute("update " + table + made);
        lm::MergedUserData merged;
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        // Now the marks here stand in another book number, and after the next update also at
        // another section and in another printing. Subject, MADEIN and MADEKEY are left as they
        // were.
        QVERIFY(m_store.MoveMarks(BookId(7), BookId(0x03000007)));
        for (const std::string table : {"NOTES", "BOOKMARKS"}) // where the same has another place
            sqlite3x::sqlite3_connection(own()).execute("update " + table + " set SECTIONKEY = 5, PRINTING = 'third'");
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        QCOMPARE(merged.notes + merged.bookmarks + merged.highlights, 0);
        // Another note there has taken it in.
        sqlite3x::sqlite3_connection(own()).execute("update NOTES set CREATED = '2020', MADEIN = 'third', TEXT = "
                                                    "'<p>Mine</p><!--' || CREATED || '-->' || TEXT");
        // SQLite evaluates the right sides of an update with the old values of the row. So the
        // comment within the text holds the former CREATED, although the same statement sets
        // CREATED to 2020. That comment is what is left to recognise the imported note by, since
        // MADEIN has changed as well.
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        QCOMPARE(merged.notes, 0);
    }

    /// A program of former days may have given all of them one time.
    void whatWasMadeInTheSameSecondStaysInItsEdition()
    {
        // In another edition and at a section far from that of the imported note.
        CLMNote mine({BookId(0x03000007), 900}, "<p>Mine</p>");
        QVERIFY(m_store.UpdateNote(mine));
        // With the same CREATED in both files, the time can't tell the two notes apart, and must
        // not make them one.
        for (const QString& file : {own(), other()})
            sqlite3x::sqlite3_connection(file).execute("update NOTES set CREATED = '2009'");
        lm::MergedUserData merged;
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        // The note of the other file has come to book 7, instead of being taken for the one in the
        // other edition.
        QCOMPARE(m_store.GetNotesInRange(BookId(7)).size(), 1u);
    }

    void whatAnotherNoteHasTakenInComesOnce()
    {
        CLMNote mine(place, "<p>Mine</p>");
        QVERIFY(m_store.UpdateNote(mine));
        // Earlier than the imported note, which init() has only just made, so the order of the two
        // is certain when they are joined.
        sqlite3x::sqlite3_connection(own()).execute("update NOTES set CREATED = '2020'");
        lm::MergedUserData merged;
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        QCOMPARE(merged.notes, 1);
        m_store.JoinNotes();
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        // The bookmark, the highlight, and the note that is now only a part of the joined one.
        QCOMPARE(merged.known, 3);

        CLMNote joined = m_store.GetNotesInRange(BookId(7)).front();
        // Changes a word within the part that was taken in. The merge must compare that part with
        // the note it came from, report the difference, and not bring the note a second time.
        joined.SetText(QString::fromStdString(joined.GetText()).replace("Old", "New").toStdString());
        QVERIFY(m_store.UpdateNote(joined));
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        QCOMPARE(merged.differs.size(), 1u);
        QCOMPARE(m_store.GetNotesInRange(BookId(7)).size(), 1u);
    }

    /// Each with words of the other beside it, whichever was first.
    void joinedNotesAreHereWordForWord()
    {
        lm::MergedUserData merged;
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        // The reverse of the test above: here the imported note is in the file before the reader
        // writes one at the same place.
        CLMNote mine(place, "<p>Mine</p>");
        QVERIFY(m_store.UpdateNote(mine));
        m_store.JoinNotes();
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        QCOMPARE(merged.differs.size(), 0u);
        QCOMPARE(merged.known, 3);

        // In another edition of the book, where the section has another key.
        sqlite3x::sqlite3_connection(own()).execute("update NOTES set SUBJECT = 'John', SECTIONKEY = 9, CREATED = "
                                                    "'2020', TEXT = '<p>Mine</p><!--' || CREATED || '-->' || TEXT");
        // Both files name the same subject, but the section here is 9 and there still 1, so the
        // place alone would not match.
        sqlite3x::sqlite3_connection(other()).execute("update NOTES set SUBJECT = 'John'");
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        QCOMPARE(merged.notes, 0);
        QCOMPARE(merged.known, 3);
    }

    /// Such as those in a backup from before it.
    void notesAreKnownWhereANewEditionHasThem()
    {
        lm::MergedUserData merged;
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        // Ends in the middle of the assignment, so that each file can add its own subject. The
        // origin is the same in both, while subject and section differ, so only the origin can
        // show that it's one note.
        const std::string song = "MADEIN = 'first', MADEKEY = 5, SUBJECT = ";
        sqlite3x::sqlite3_connection(other()).execute("update NOTES set " + song + "'Song 5'");
        sqlite3x::sqlite3_connection(own()).execute("update NOTES set SECTIONKEY = 19, " + song + "'Song 19'");
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        QCOMPARE(merged.notes, 0);
    }

    /// Nothing of a colleague's is missing where he gives back what the reader has written on in since.
    void whatWasWrittenOnIsKnown()
    {
        // Goes through a store of its own, so the note is saved just as if a reader had edited it,
        // with the present time as the time of change.
        const auto write = [](const QString& file, const std::string& text) {
            CLMAnnotationStore store;
            QVERIFY(store.Open(file));
            CLMNote note = store.GetNotesInRange(BookId(7)).front();
            note.SetText(text);
            QVERIFY(store.UpdateNote(note));
        };
        const std::string seed = "<p>Sow, and <a href=\"lm://bible/KJV/1/1/1\">reap</a></p>";
        write(other(), seed);
        // Needed after every write to the other file: saving has set the time of change to now,
        // and the other text must be older than the reader's.
        writeEarlier();
        lm::MergedUserData merged;
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        // The reader's text and the number of differences expected. Nothing is missing as long as
        // the words and links of the seed are still there in their order, with whatever between
        // them: "Sow early, and late, reap" keeps sow, and, reap. It differs when words are gone,
        // when they stand in another order as in "And reap, sow", when the link is gone, or when
        // it leads to another verse.
        const std::pair<const char*, unsigned> cases[] = {
            {"<p>Sow, and <a href=\"lm://bible/KJV/1/1/1\">reap</a> in joy</p><p>More</p>", 0},
            {"<p>First: s<b>ow</b></p>", 1},
            {"<p>Sow early, <b>and</b> late, <a href=\"lm://bible/KJV/1/1/1\">reap</a></p>", 0},
            {"<p>And reap, sow</p>", 1},
            {"<p>Sow, and reap</p>", 1},
            {"<p>Sow, and <a href=\"lm://bible/KJV/1/1/2\">reap</a></p>", 1}};
        for (const auto& [text, differing] : cases) {
            write(own(), text);
            QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
            QCOMPARE(merged.differs.size(), differing);
            // A note that differs is only reported. It doesn't come as a second note.
            QCOMPARE(merged.notes, 0);
        }
        // Differences that a comparison of letters between spaces could overlook: a punctuation
        // mark, a number, and Chinese text, which has no spaces between its words.
        const std::pair<const char*, const char*> changed[] = {
            {"<p>Here?</p>", "<p>Here!</p>"}, {"<p>At 5</p>", "<p>At 6</p>"}, {"<p>神愛世人</p>", "<p>神不愛</p>"}};
        for (const auto& [his, mine] : changed) {
            write(other(), his);
            writeEarlier();
            write(own(), mine);
            QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
            QCOMPARE(merged.differs.size(), 1u);
        }
    }

    void whatAColleagueHasTakenOutIsNamed()
    {
        // Plain SQL, because here the time of change must be chosen, which a save through the
        // store wouldn't allow. It changes all rows, which is right only while the file has a
        // single note.
        const auto write = [](const QString& file, const std::string& text, const std::string& changed) {
            sqlite3x::sqlite3_connection database(file, sqlite3x::sqlite3_connection::Access::existing);
            lm::changeRows(database, "update NOTES set TEXT = ?, CHANGED = ?", text, changed);
        };
        lm::MergedUserData merged;
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        write(own(), "<p>Sow. And reap.</p>", "2030");
        // The reader's text is from 2030 and has one sentence more. If the shorter text is from
        // 2029, the reader has simply written on, and nothing is reported. If it's from 2031, the
        // colleague has taken the sentence out later, which is reported. The reader's text stays
        // in both cases.
        for (const auto& [changed, differing] : {std::pair("2029", 0u), std::pair("2031", 1u)}) {
            write(other(), "<p>Sow.</p>", changed);
            QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
            QCOMPARE(merged.differs.size(), differing);
            QCOMPARE(m_store.GetNotesInRange(BookId(7)).front().GetText(), "<p>Sow. And reap.</p>");
        }
    }

    /// What a colleague has written into the reader's note later comes, once, and the reader's words stay as they are.
    void wordsInTheSameParagraphCome()
    {
        // The attributes contain a word and a number on purpose. The case with "Default, Sow"
        // shows that "Default" within a tag doesn't count as a word that is already there.
        const std::string font = "<font face=\"Default\" size=\"3\">", end = "</font></p>";
        const std::string mine = "<p>" + font + "Sow <b>and</b> reap." + end, word = "<p>" + font + "Sow" + end;
        // The reader's text, the colleague's, and the plain text after joining. Words added before
        // or after the reader's words come alone: "He: Sow and reap." gives "Sow and reap. He:". A
        // change in between brings the whole paragraph, since "early" alone would mean nothing.
        // "Sowing" is a word of its own and not "Sow" with something added. In the last case the
        // addition comes from the first of two paragraphs, but still goes to the end.
        const std::tuple<std::string, std::string, std::string> cases[] = {
            {mine, "<p>" + font + "Sow <b>and</b> reap. Amen" + end, "Sow and reap. Amen"},
            {mine, "<p>" + font + "He: Sow <b>and</b> reap." + end, "Sow and reap. He:"},
            {mine, "<p>" + font + "Sow early <b>and</b> reap." + end, "Sow and reap. Sow early and reap."},
            {mine, "<p>" + font + "Sow <b>or</b> reap." + end, "Sow and reap. Sow or reap."},
            {word, "<p>" + font + "Sowing" + end, "Sow Sowing"},
            {word, "<p>" + font + "Default, Sow" + end, "Sow Default,"},
            {word + mine, "<p>" + font + "Sow, he" + end + mine, "Sow Sow and reap. , he"}};
        for (const auto& [my, his, joined] : cases) {
            const auto write = [](const QString& file, const std::string& text, const std::string& changed) {
                sqlite3x::sqlite3_connection database(file, sqlite3x::sqlite3_connection::Access::existing);
                lm::changeRows(database, "update NOTES set TEXT = ?, CHANGED = ?", text, changed);
            };
            lm::MergedUserData merged;
            QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
            // Sets the reader's note back to the start of the case, older than both writes of the
            // colleague that follow.
            write(own(), my, "2030");
            // The second round has the same words with a later time. They are here already, so the
            // count must be 0: a new time alone is nothing to import.
            for (const std::string changed : {"2031", "2032"}) {
                write(other(), his, changed);
                QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
                m_store.JoinNotes();
                QCOMPARE(merged.differs.size(), 0u);
                QCOMPARE(merged.notes, changed == "2031" ? 1 : 0);
                const std::vector<CLMNote> notes = m_store.GetNotesInRange(BookId(7));
                QCOMPARE(notes.size(), 1u);
                // The reader's own part must stay the same to the letter, markup included, and
                // come first.
                QVERIFY(notes.front().GetText().starts_with(my));
                QCOMPARE(HtmlToPlainText(QString::fromStdString(notes.front().GetText())).simplified(),
                         QString::fromStdString(joined));
            }
        }

        // Of a second colleague, too, who had the same text.
        const auto give = [&](const std::string& text, const std::string& changed) {
            // Plays several colleagues with one file: each call overwrites the same note, so the
            // texts all have the same origin.
            sqlite3x::sqlite3_connection database(other(), sqlite3x::sqlite3_connection::Access::existing);
            lm::changeRows(database, "update NOTES set TEXT = ?, CHANGED = ?", text, changed);
            lm::MergedUserData merged;
            QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
            m_store.JoinNotes();
        };
        sqlite3x::sqlite3_connection(own()).execute("update NOTES set TEXT = '<p>Sow</p>', CHANGED = '2030'");
        // The third text repeats the first. Since "first" has already been taken in, it must not
        // come again, though the text in between was another one.
        for (const char* const text : {"<p>Sow first</p>", "<p>Sow second</p>", "<p>Sow first</p>"})
            give(text, "2031");
        QCOMPARE(HtmlToPlainText(QString::fromStdString(m_store.GetNotesInRange(BookId(7)).front().GetText())),
                 "Sow first second");

        // And whoever has that text gets theirs with the reader's notes.
        CLMAnnotationStore third;
        const QString file = m_folder->filePath("third.db3");
        QVERIFY(QFile::copy(other(), file));
        // As a copy of the other file it has a note of the same origin, now with the short text
        // that all began with. So the merge in the other direction has to extend this note, and
        // ends with the same markup as the reader's.
        sqlite3x::sqlite3_connection(file).execute("update NOTES set TEXT = '<p>Sow</p>', CHANGED = '2030'");
        QVERIFY(third.Open(file));
        lm::MergedUserData merged;
        QCOMPARE(lm::mergeUserData(own(), file, merged), QString());
        third.JoinNotes();
        QCOMPARE(third.GetNotesInRange(BookId(7)).front().GetText(),
                 m_store.GetNotesInRange(BookId(7)).front().GetText());
    }

    /// On two computers: what was written first isn't taken for something that was deleted here since.
    void whatWasWrittenOnOnBothSidesComes_data()
    {
        QTest::addColumn<QString>("mine"); // the later one
        QTest::addColumn<QString>("his");
        QTest::addColumn<QString>("now");
        const auto row = [](const char* name, const char* mine, const char* his, const char* now) {
            QTest::newRow(name) << QString(mine) << QString(his) << QString(now);
        };
        // The reader's text has a paragraph of its own, so it isn't just a shortened form of the
        // other. The other's extra paragraph therefore is new here and comes, without the first
        // one, which both have.
        row("a paragraph each", "<p>Read it!</p><p>To the choir, too?</p>",
            "<p>Read it!</p><p>Pablo: good for Easter</p>", "Read it! To the choir, too? Pablo: good for Easter");
        // Here the two additions are in the same paragraph. The other's paragraph comes as a
        // whole, so "Read it!" stands there twice.
        row("a sentence each", "<p>Read it! To the choir, too?</p>", "<p>Read it! Pablo: good for Easter</p>",
            "Read it! To the choir, too? Read it! Pablo: good for Easter");
        // One word replaced within the same sentence counts as a correction, and the later text
        // wins. The next row does the same for a number.
        row("corrected", "<p>Read it on Sunday at five to all</p>", "<p>Read it on Monday at five to all</p>",
            "Read it on Sunday at five to all");
        row("another number", "<p>Read it. Song 5</p>", "<p>Read it. Song 6</p>", "Read it. Song 5");
        // The later text has nothing that the earlier one lacks. So the missing paragraph counts
        // as deleted and doesn't come.
        row("deleted", "<p>Read it!</p>", "<p>Read it!</p><p>Pablo: good for Easter</p>", "Read it!");
    }
    void whatWasWrittenOnOnBothSidesComes()
    {
        QFETCH(QString, mine);
        QFETCH(QString, his);
        QFETCH(QString, now);
        lm::MergedUserData merged;
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        // The reader's text is the later one, so the time alone would speak for keeping it and
        // leaving out whatever it lacks.
        for (const auto& [file, text, changed] : {std::tuple(own(), mine, "2031"), {other(), his, "2030"}}) {
            sqlite3x::sqlite3_connection database(file, sqlite3x::sqlite3_connection::Access::existing);
            lm::changeRows(database, "update NOTES set TEXT = ?, CHANGED = ?", text.toStdString(), changed);
        }
        for (int time = 0; time < 2; ++time) {
            QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
            m_store.JoinNotes();
            const std::string text = m_store.GetNotesInRange(BookId(7)).front().GetText();
            QCOMPARE(HtmlToPlainText(QString::fromStdString(text)).simplified(), now);
            // Either the other's words have come, and then "Pablo" is in the expected text, or
            // they are reported. Neither both nor none.
            QCOMPARE(merged.differs.empty(), now.contains("Pablo"));
            if (!merged.differs.empty()) { // he can still copy it
                // The second part of an entry is the text that stayed out. Its last ten characters
                // are enough to see that it's the other's.
                const std::string& other = merged.differs.begin()->second;
                QVERIFY(his.endsWith(QString::fromStdString(other).right(10)));
            }
        }

        // What he deletes here then doesn't come back, though it's still there.
        sqlite3x::sqlite3_connection database(own(), sqlite3x::sqlite3_connection::Access::existing);
        // The same text that lacked the words before they came. At first they were new, but now
        // they have been here, so their absence means a deletion. They are reported and don't come
        // again.
        lm::changeRows(database, "update NOTES set TEXT = ?, CHANGED = '2033'", mine.toStdString());
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        QCOMPARE(merged.differs.size(), 1u);
        QCOMPARE(merged.notes, 0);
    }

    /// It was here, and has not been deleted.
    void whatCameAfterABackupComesAgain()
    {
        lm::MergedUserData merged;
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        for (const auto& [file, text, changed] : {std::tuple(own(), "<p>Read it!</p><p>To the choir, too?</p>", "2031"),
                                                  {other(), "<p>Read it!</p><p>Pablo: good for Easter</p>", "2030"}}) {
            sqlite3x::sqlite3_connection database(file, sqlite3x::sqlite3_connection::Access::existing);
            lm::changeRows(database, "update NOTES set TEXT = ?, CHANGED = ?", text, changed);
        }
        // The backup is made after both texts are written, but before the other's paragraph has
        // come.
        const QString backup = own() + QStringLiteral(".backup.db3");
        QCOMPARE(lm::backUpUserData(own(), backup), QString());
        for (int time = 0; time < 2; ++time) {
            QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
            QVERIFY(merged.differs.empty());
            QCOMPARE(merged.notes, 1);
            // Brings back the state before the import. The next round must count one note again,
            // so what tells a deleted text from one that hasn't come yet has to go back with the
            // file.
            QCOMPARE(lm::restoreUserData(backup, own()), QString());
        }
    }

    void marksFollowTheirBook()
    {
        CLMAnnotationStore old;
        QVERIFY(old.Open(other()));
        CLMNote note = old.GetNotesInRange(BookId(7)).front();
        // A link to section 7 of book 7, so that the number of the book and the number of the
        // section look the same.
        note.SetText("<a href=\"lm://book/default/7/7/\">7</a>");
        QVERIFY(old.UpdateNote(note));
        old.Close();
        lm::MergedUserData merged;
        // The map leads from numbers there to numbers here, and swaps 7 and 8. Each must be
        // translated once: one replacement after the other would turn 7 into 8 and back into 7. In
        // the link only the book changes, the section stays 7. The second round shows that the
        // marks are looked for under the new number.
        for (int time = 0; time < 2; ++time)
            QCOMPARE(lm::mergeUserData(other(), own(), merged, {{7, 8}, {8, 7}}), QString());
        QCOMPARE(merged.known, 3);
        QCOMPARE(m_store.GetNotesInRange(BookId(8)).size(), 1u);
        QCOMPARE(m_store.GetNotesInRange(BookId(8)).front().GetText(), "<a href=\"lm://book/default/8/7/\">7</a>");
        QCOMPARE(m_store.GetAllBookmarks().front().GetLocation().GetBookId(), BookId(8));
    }

    /// Two who write about one verse and give each other their notes.
    void joinedNotesComeBack()
    {
        // Before and after the time of the reader's note, which is made while the test runs. So
        // his words stand first in one round and second in the other.
        for (const std::string made : {"2020", "2040"}) {
            CLMAnnotationStore his;
            const QString file = m_folder->filePath(QString::fromStdString(made));
            QVERIFY(his.Open(file));
            CLMNote note(place, "<p>His</p>");
            QVERIFY(his.UpdateNote(note));
            sqlite3x::sqlite3_connection(file).execute("update NOTES set CREATED = '" + made + "'");
            lm::MergedUserData merged;
            QCOMPARE(lm::mergeUserData(other(), file, merged), QString());
            his.JoinNotes();
            const std::string joined = his.GetNotesInRange(BookId(7)).front().GetText();

            CLMAnnotationStore hers;
            const QString copy = file + "-hers";
            // She starts with a copy of the original file, which has the first note but not his.
            QVERIFY(QFile::copy(other(), copy));
            QVERIFY(hers.Open(copy));
            // His joined note contains hers. It comes once, and joining must give exactly his
            // text, not the shared part twice. The second time nothing comes.
            for (const int come : {1, 0}) {
                QCOMPARE(lm::mergeUserData(file, copy, merged), QString());
                QCOMPARE(merged.notes, come);
                QCOMPARE(merged.differs.size(), 0u);
                hers.JoinNotes();
                QCOMPARE(hers.GetNotesInRange(BookId(7)).size(), 1u);
                QCOMPARE(hers.GetNotesInRange(BookId(7)).front().GetText(), joined);
            }
        }
    }

    /// Each of two has the reader's note, and has written below it, or above.
    void wordsOfSeveralComeTogether()
    {
        // Makes a colleague's file: a copy of the original, with a second note at the same place
        // joined to the first. The update names the id of the new note, because at that moment the
        // file has two, and the time of the original must stay.
        const auto make = [this](const QString& file, const std::string& made, const std::string& text) {
            QVERIFY(QFile::copy(other(), file));
            CLMAnnotationStore store;
            QVERIFY(store.Open(file));
            CLMNote note(place, text);
            QVERIFY(store.UpdateNote(note));
            sqlite3x::sqlite3_connection(file).execute("update NOTES set CREATED = '" + made +
                                                       "' where PKID = " + std::to_string(note.GetId()));
            store.JoinNotes();
            QCOMPARE(store.GetNotesInRange(BookId(7)).size(), 1u);
        };
        int count = 0;
        // Three kinds of block times three orders: both notes made before the reader's, one before
        // and one after, and both after it.
        for (const std::string block : {"p", "ul", "div"})
            for (const auto& [first, second] : {std::pair("2020", "2021"), {"2020", "2041"}, {"2040", "2041"}}) {
                // The counter keeps the file names of the nine runs apart. The local own hides the
                // method of that name, so the file merged into here is a fresh copy and not that
                // of m_store.
                const QString x = m_folder->filePath(QStringLiteral("x%1").arg(++count)), y = x + "y", own = x + "own";
                make(x, first, '<' + block + ">Of x</" + block + '>');
                make(y, second, '<' + block + ">Of y</" + block + '>');
                QVERIFY(QFile::copy(other(), own));
                CLMAnnotationStore store;
                QVERIFY(store.Open(own));
                lm::MergedUserData merged;
                // In the first round each of the two files brings its addition, in the second
                // neither does, although the joined note now differs from both files.
                for (const int come : {1, 0})
                    for (const QString& file : {x, y}) {
                        QCOMPARE(lm::mergeUserData(file, own, merged), QString());
                        QCOMPARE(merged.notes, come);
                        QCOMPARE(merged.differs.size(), 0u);
                        store.JoinNotes();
                    }
                QCOMPARE(store.GetNotesInRange(BookId(7)).size(), 1u);
                const QString text = QString::fromStdString(store.GetNotesInRange(BookId(7)).front().GetText());
                // Both files contain the reader's note, but it must be there once, like each of
                // the additions.
                for (const char* const words : {"Old thought", "Of x", "Of y"})
                    QCOMPARE(text.count(words), 1);
                // The joined note must be found by a word that came from the other file, and as a
                // single note.
                QCOMPARE(store.FindNoteWord("y", {}).size(), 1u);
            }
    }

    /// They don't come, so the reader must hear of them.
    void otherWordsAboutABookmarkAreNoted()
    {
        lm::MergedUserData merged;
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        const auto write = [](const QString& file, const std::string& name, const std::string& text) {
            CLMAnnotationStore store;
            QVERIFY(store.Open(file));
            for (CLMBookMark mark : store.GetAllBookmarks()) {
                // GetAllBookmarks() returns highlights as well, and those must stay as they are.
                if (mark.IsHighlight())
                    continue;
                mark.SetName(name);
                mark.SetText(text);
                QVERIFY(store.UpdateBookmark(mark));
            }
        };
        write(other(), "Theirs", "");
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        QCOMPARE(merged.otherBookmarks, QStringList("Theirs"));
        // The note and the highlight. A bookmark whose name is missing here doesn't count as
        // known.
        QCOMPARE(merged.known, 2);
        // The name is the same now, and only this side has a text. Nothing of the other's is
        // missing, so the bookmark is known again. Once the other has a different text, it is
        // listed again by its name.
        write(own(), "Theirs", "Mine");
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        QCOMPARE(merged.otherBookmarks, QStringList());
        QCOMPARE(merged.known, 3);
        write(other(), "Theirs", "His");
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        QCOMPARE(merged.otherBookmarks, QStringList("Theirs"));
    }

    void highlightedWordsKeepTheirColour()
    {
        // Words 8 to 20, which overlap 8 and 9 of the imported highlight on 5 to 9.
        CLMBookMark mine(place, {8, 20}, 0xFF00);
        QVERIFY(m_store.UpdateBookmark(mine));
        lm::MergedUserData merged;
        // Only 5 to 7 are free, so that is what comes. Ranges 5 to 7 and 8 to 100 then have one
        // highlight each, and together there are two. In the second round the missing words 8 and
        // 9 must not be taken for something new.
        for (const int come : {1, 0}) { // those beside them
            QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
            QCOMPARE(merged.highlights, come);
            QCOMPARE(m_store.CountOverlappingHighlights(place, {5, 7}), 1);
            QCOMPARE(m_store.CountOverlappingHighlights(place, {8, 100}), 1);
            QCOMPARE(m_store.CountOverlappingHighlights(place, {0, 100}), 2);
        }
    }

    void wordsAroundAHighlightHaveTheOthersColour_data()
    {
        // The printing noted with the reader's highlights, either none or one that differs from
        // that in the other file. The result must be the same.
        QTest::addColumn<QString>("printing");
        QTest::newRow("noted since") << "";
        QTest::newRow("a copy of the file") << "1200 99";
    }
    void wordsAroundAHighlightHaveTheOthersColour()
    {
        QFETCH(QString, printing);
        // A single word in the middle of 5 to 9. The imported highlight is split into 5 to 6 and 8
        // to 9, hence two that come and three in all.
        CLMBookMark mine(place, {7, 7}, 0xFF00);
        QVERIFY(m_store.UpdateBookmark(mine));
        // What the store still has to write must be in the file before another connection changes
        // the same table.
        m_store.Finish();
        for (const auto& [file, its] : {std::pair(own(), printing), std::pair(other(), QString("1200 11"))}) {
            sqlite3x::sqlite3_connection database(file, sqlite3x::sqlite3_connection::Access::existing);
            lm::changeRows(database, "update BOOKMARKS set PRINTING = ?", its);
        }
        lm::MergedUserData merged;
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        QCOMPARE(merged.highlights, 2);
        QCOMPARE(m_store.CountOverlappingHighlights(place, {0, 100}), 3);
    }

    /// There, two editions have the same words in two colours; here is one of them.
    void highlightsOfTwoEditionsMeet()
    {
        constexpr std::int32_t edition = 0x02000007;
        {
            CLMAnnotationStore old;
            QVERIFY(old.Open(other()));
            // Overlaps the highlight on 5 to 9 in words 7 to 9 as soon as both editions have
            // become book 7.
            CLMBookMark longer({BookId(edition), place.GetSection()}, {7, 12}, 0xFF00);
            QVERIFY(old.UpdateBookmark(longer));
        }
        lm::MergedUserData merged;
        // Both numbers lead to book 7 here: the edition through the map, and 7 because it isn't in
        // the map.
        QCOMPARE(lm::mergeUserData(other(), own(), merged, {{edition, 7}}), QString());
        m_store.JoinNotes();
        // The shared words 7 to 9 keep one colour. The first highlight stays whole and the other
        // one is cut to what is left, 10 to 12.
        for (const auto& [words, color] : {std::pair(lm::WordRange{5, 9}, 0xFF), {{10, 12}, 0xFF00}}) {
            const std::vector<CLMBookMark> marks = m_store.GetBookmarks(BookId(7));
            const auto found = std::ranges::find(marks, color, &CLMBookMark::GetColor);
            QVERIFY(found != marks.end());
            QCOMPARE(std::pair(found->GetStart(), found->GetEnd()), std::pair(words.first, words.last));
        }
    }

    void anotherPrintingHasTheMarksAlready()
    {
        // Gives the marks a printing and a subject, and moves them by some sections, as if the
        // same text stood elsewhere in that printing.
        const auto print = [](const QString& file, const char* printing, int shift) {
            sqlite3x::sqlite3_connection database(file, sqlite3x::sqlite3_connection::Access::existing);
            lm::changeRows(database, "update NOTES set PRINTING = ?, SUBJECT = 'John', SECTIONKEY = SECTIONKEY + ?",
                           printing, shift);
            lm::changeRows(database,
                           "update BOOKMARKS set PRINTING = ?, SUBJECT = 'John', AROUND = 'beginning', SECTIONKEY = "
                           "SECTIONKEY + ?",
                           printing, shift);
        };
        print(other(), "first", 0);
        // Tells the merge that book 7 there is book 8 here, through a function and not through the
        // map of numbers. All marks must come under 8.
        const auto findEdition = [](std::int32_t book) { return book == 7 ? 8 : book; };
        lm::MergedUserData merged;
        QCOMPARE(lm::mergeUserData(other(), own(), merged, {}, {findEdition}), QString());
        QCOMPARE(m_store.GetMarkedBooks(), std::vector{BookId(8)});
        // Moves the marks here from section 1 to 5. Subject and surrounding words still agree, and
        // by those they must be recognised.
        print(own(), "second", 4);
        QCOMPARE(lm::mergeUserData(other(), own(), merged, {}, {findEdition}), QString());
        QCOMPARE(merged.known, 3);
        QCOMPARE(m_store.GetAllBookmarks().size(), 2u);

        // The reader has made the same ones himself.
        sqlite3x::sqlite3_connection(own()).execute("update BOOKMARKS set CREATED = '2020'");
        // With another CREATED the bookmarks can't be recognised as imported ones. That they are
        // about the same words must be enough.
        QCOMPARE(lm::mergeUserData(other(), own(), merged, {}, {findEdition}), QString());
        QCOMPARE(merged.known, 3);
    }

    /// Both have the book, and have gone on writing in it since.
    void notesOnAnItemComeToTheSameItem()
    {
        // Kept in variables, because the texts built from them are passed on as bare pointers and
        // both books need the same wording.
        const char* const psalm = "O LORD our Lord, how excellent is thy name in all the earth!";
        const char* const song = "Make a joyful noise unto the LORD, all ye lands.";
        // Contains the text of two other items in full, so finding an item's words somewhere is
        // not enough to identify it.
        const std::string palms = std::string(psalm) + ' ' + song + ' ' + psalm;
        const std::string revised = "Begin outside, with the donkey. " + palms;
        // What the notes on these items must do in the other book: item 1 is found despite a
        // changed text, as its name and most words agree. Item 2 is found at 4, where the psalm
        // stands there. Item 3 has the same name and key but tells something else, so its note has
        // to wait. Item 5 is found although a sentence was put before its text.
        const OwnBook hers({{1, {"Psalm 8", psalm}},
                            {2, {"Psalm 100", song}},
                            {3, {"Week 5", "Ruth gleans."}},
                            {5, {"Palm Sunday", revised.c_str()}}});
        const OwnBook his({{1, {"Psalm 8", "<b>Psalm 8.</b> O LORD our Lord, how excellent is thy name in all lands!"}},
                           {2, {"Parents", "Bring a cake."}},
                           {3, {"Week 5", "Jonah flees from Tarshish."}},
                           {4, {"Psalm 100", song}},
                           {5, {"Palm Sunday", palms.c_str()}}});
        const BookId book = hers.GetInformation()->GetBookId();
        CLMAnnotationStore old;
        QVERIFY(old.Open(other()));
        for (const int item : {1, 2, 3, 5}) {
            // The text of each note is the key of its item, so places() can show where each one
            // has gone.
            CLMNote note(CLMBookLocation(book, item), std::to_string(item));
            QVERIFY(old.UpdateNote(note));
        }
        const auto places = [&] {
            std::map<std::string, std::int32_t> found;
            for (const CLMNote& note : m_store.GetNotesInRange(book))
                found[note.GetText()] = note.GetSectionKey();
            return found;
        };
        using Places = std::map<std::string, std::int32_t>;
        lm::MergedUserData merged;
        // An older program hasn't told what they are about.
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        // Without a description of the items the keys alone prove nothing, since the books may
        // differ. So all notes wait at -1, even where the key exists.
        lm::followOwnBook(m_store, his);
        QCOMPARE(places(), Places({{"1", -1}, {"2", -1}, {"3", -1}, {"5", -1}}));
        // Clears the place for the next part. The notes may come again from the same file, as the
        // count of 4 below shows.
        QVERIFY(m_store.DeleteNotes(book));

        // Notes in the other file what her items are about. Finish() then makes sure that the
        // merge can read it.
        lm::followOwnBook(old, hers, true);
        old.Finish();
        for (int time = 0; time < 2; ++time) {
            QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
            // The second merge must find the notes again although they were moved or are waiting
            // here.
            QCOMPARE(merged.notes, time == 0 ? 4 : 0);
            lm::followOwnBook(m_store, his);
            QCOMPARE(places(), Places({{"1", 1}, {"2", 4}, {"3", -1}, {"5", 5}}));
        }
        QVERIFY(m_store.DeleteNotes(book));

        // The whole library came with them.
        QCOMPARE(lm::mergeUserData(other(), own(), merged, {{book, book}}), QString());
        // The map says that the book itself came along under the same number, so the keys hold.
        // Note 3 too gets its place now, because this time the book here is hers.
        lm::followOwnBook(m_store, hers);
        QCOMPARE(places(), Places({{"1", 1}, {"2", 2}, {"3", 3}, {"5", 5}}));
    }

    /// Somebody goes on writing in a note that has been imported, and gives it once more.
    void whatIsAddedToANoteOnAnItemComesOnce_data()
    {
        // Whether the first merge is told that the book has come along. If so the note stands at
        // its key, else it waits at -1. The second column is the section expected in the end.
        QTest::addColumn<bool>("isItemKnown"); // the first time
        QTest::addColumn<int>("there");
        QTest::newRow("at its item, which is another one here") << true << 1;
        QTest::newRow("while it waits for its item") << false << -1;
    }
    void whatIsAddedToANoteOnAnItemComesOnce()
    {
        const OwnBook hers({{1, {"Psalm 8", "O LORD our Lord"}}});
        // The same number and key as in her book, but a different item, so the note would be wrong
        // here if its key were simply trusted.
        const OwnBook his({{1, {"Parents", "Bring a cake."}}});
        const BookId book = hers.GetInformation()->GetBookId();
        CLMAnnotationStore old;
        QVERIFY(old.Open(other()));
        CLMNote note(CLMBookLocation(book, 1), "<p>Stars</p>");
        QVERIFY(old.UpdateNote(note));
        lm::followOwnBook(old, hers);
        QFETCH(bool, isItemKnown);
        lm::MergedUserData merged;
        const std::map<std::int32_t, std::int32_t> numbers{{book, book}};
        QCOMPARE(lm::mergeUserData(other(), own(), merged, isItemKnown ? numbers : decltype(numbers)()), QString());
        // The same note object as before, so this changes the stored note and doesn't add another.
        note.SetText("<p>Stars</p><p>Moon</p>");
        QVERIFY(old.UpdateNote(note));
        // These merges get no map, unlike the first one in one of the rows. The added paragraph
        // comes once and must go to the note where it is now. The third round runs after the
        // others have been joined.
        for (const int come : {1, 0, 0}) {
            QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
            QCOMPARE(merged.notes, come);
            lm::followOwnBook(m_store, his);
            m_store.JoinNotes();
        }
        QFETCH(int, there);
        // Collects all notes on the book, waiting ones included. If anything had come twice, one
        // of the words would be there again.
        std::string text;
        for (const CLMNote& here : m_store.GetNotesInRange(book, -1, 10)) {
            QCOMPARE(here.GetSectionKey(), there);
            text += here.GetText();
        }
        QCOMPARE(HtmlToPlainText(QString::fromStdString(text)).simplified(), "Stars Moon");
    }

    /// The notes came alone, out of a backup that doesn't tell what they are about; then all that was there.
    void notesOnAnItemFindItWhenTheirBookComes()
    {
        const OwnBook hers({{1, {"Psalm 8", "O LORD our Lord"}}});
        const BookId book = hers.GetInformation()->GetBookId();
        CLMAnnotationStore old;
        QVERIFY(old.Open(other()));
        CLMNote note(CLMBookLocation(book, 1), "<p>Stars</p>");
        QVERIFY(old.UpdateNote(note));
        lm::MergedUserData merged;
        // First without the map, so the note waits, as nothing tells which item it means. Then
        // with it, which settles the key.
        for (const auto& numbers : {std::map<std::int32_t, std::int32_t>(), {{book, book}}}) {
            QCOMPARE(lm::mergeUserData(other(), own(), merged, numbers), QString());
            lm::followOwnBook(m_store, hers);
        }
        // Counts the second merge alone: the waiting note was given its place, and no second one
        // was made beside it.
        QCOMPARE(merged.notes, 0);
        QCOMPARE(m_store.GetNotesInRange(book, -1, 10).size(), 1u);
        QCOMPARE(m_store.GetNotesInRange(book, 1, 1).size(), 1u);
    }

    /// He has written in her book, and deleted that again with a note on it. Her next item has the same key.
    void notesOnADeletedItemStandAtNoOther()
    {
        // The book as it comes: it no longer has item 2, on which the note was made.
        const OwnBook::Items hers{{1, {"Psalm 8", "O LORD our Lord"}}};
        OwnBook::Items later = hers;
        later[2] = {"Psalm 100", "Make a joyful noise"};
        const OwnBook now(later);
        const BookId book = OwnBook(hers).GetInformation()->GetBookId();
        CLMAnnotationStore old;
        QVERIFY(old.Open(other()));
        CLMNote note(CLMBookLocation(book, 2), "<p>Golden calf</p>");
        QVERIFY(old.UpdateNote(note));
        lm::MergedUserData merged;
        // The merge sees that the book has no item 2. So the note has to wait although the map
        // says that the keys hold. Without this look the note would stand at key 2 and seem to
        // belong to whatever gets that key next.
        const lm::BooksHere books{.own = {std::make_shared<OwnBook>(hers)}};
        QCOMPARE(lm::mergeUserData(other(), own(), merged, {{book, book}}, books), QString());
        // Now the book has an item 2, but it is another one, and the waiting note must not go
        // there.
        lm::followOwnBook(m_store, now);
        QCOMPARE(m_store.GetNotesInRange(book, -1, 10).size(), 1u);
        QCOMPARE(m_store.GetNotesInRange(book, 2, 2).size(), 0u);
    }

    /// She sends her notes, gives an item another name, and sends the book; then her notes once more.
    void notesFindAnItemThatWasRenamed()
    {
        const OwnBook::Items others{{1, {"Psalm 8", "O LORD our Lord"}}, {3, {"Psalm 23", "The LORD is my shepherd"}}};
        OwnBook::Items before = others, now = others;
        before[2] = {"Golden calf", "And when the people saw that Moses delayed"};
        now[2] = {"The calf of gold", before[2].second};
        // The order matters: each book copies the items as they are at that moment. So hers has
        // the renamed item alone, and only the book made below has the copy of its text too.
        const OwnBook then(before), hers(now);
        now[4] = {"Copy", before[2].second};
        const OwnBook twice(now);
        const BookId book = hers.GetInformation()->GetBookId();
        CLMAnnotationStore old;
        QVERIFY(old.Open(other()));
        CLMNote note(CLMBookLocation(book, 2), "<p>Aaron</p>");
        QVERIFY(old.UpdateNote(note));
        // Describes the note by the old name of the item, which neither of the later books has.
        lm::followOwnBook(old, then, true);
        old.Finish();
        lm::MergedUserData merged;
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        const auto place = [&] { return m_store.GetNotesInRange(book, -1, 10).at(0).GetSectionKey(); };
        lm::followOwnBook(m_store, twice);
        QCOMPARE(place(), -1); // either may be meant
        // Kept from before the note gets its place, so that the waiting state can be brought back
        // below.
        CLMAnnotationStore::Mark waiting = m_store.GetMarksOfOtherPrintings(book, "-").at(0);
        // Here a single item has the text, so it is found in spite of its new name.
        lm::followOwnBook(m_store, hers);
        QCOMPARE(place(), 2);

        m_store.PlaceMarks({waiting}, {});
        m_store.Finish();
        QCOMPARE(place(), -1);
        // Describes the note anew, now with the present name of the item. The merge must bring
        // this description to the note that waits here.
        lm::followOwnBook(old, hers, true);
        old.Finish();
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        // The same book that left two possible items before. The name now decides between the
        // renamed item and its copy.
        lm::followOwnBook(m_store, twice);
        QCOMPARE(place(), 2);
    }

    /// He had another book of that number, so hers has got a new one. Then he gives her all his notes.
    void notesComeBackToTheBookThatTheyWereMadeOn()
    {
        const OwnBook hers({{1, {"Psalm 8", "O LORD our Lord"}}, {2, {"Psalm 100", "Make a joyful noise"}}});
        const BookId book = hers.GetInformation()->GetBookId();
        CLMNote note(CLMBookLocation(book, 1), "<p>Stars</p>");
        QVERIFY(m_store.UpdateNote(note));
        lm::followOwnBook(m_store, hers);
        const BookId copy(0xFF0002);
        lm::MergedUserData merged;
        // Goes the other way than elsewhere, from own() into other(), where the book gets a new
        // number.
        QCOMPARE(lm::mergeUserData(own(), other(), merged, {{book, copy}}), QString());
        CLMAnnotationStore old;
        QVERIFY(old.Open(other()));
        // A new note that was never in own(), made on the book under its new number.
        CLMNote his(CLMBookLocation(copy, 2), "<p>Joy</p>");
        QVERIFY(old.UpdateNote(his));
        // No map is given, so the files themselves must tell that the copy there is the book here.
        // The first note is recognised, the second comes, and both stand at the old number.
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        QCOMPARE(m_store.GetNotesInRange(book, -1, 10).size(), 2u);
        QCOMPARE(m_store.GetNotesInRange(copy, -1, 10).size(), 0u);
    }

    /// She has sent her book anew, which came as a copy beside the former one, and then her notes.
    void notesComeToTheCopyThatHasTheirItems()
    {
        const OwnBook::Items now{{1, {"Psalm 8", "O LORD our Lord"}}, {2, {"Psalm 100", "Make a joyful noise"}}};
        const OwnBook hers(now);
        const BookId book = hers.GetInformation()->GetBookId(), copy(0xFF0002);
        // The same items under another title and number. Equal items alone must not draw the notes
        // there.
        const auto another = std::make_shared<OwnBook>(now, BookId(0xFF0003), "Lessons");
        lm::BooksHere books{.own = {another}};
        lm::MergedUserData merged;
        CLMAnnotationStore old;
        QVERIFY(old.Open(other()));
        // In the first round there is only a note on item 1, in the second also one on item 2.
        for (const int item : {1, 2}) {
            CLMNote note(CLMBookLocation(book, item), std::to_string(item));
            QVERIFY(old.UpdateNote(note));
            lm::followOwnBook(old, hers);
            old.Finish();
            // At first they wait for their book.
            if (item == 1)
                QCOMPARE(lm::mergeUserData(other(), own(), merged, {}, books), QString());
            // Beside the unrelated book there are the former one with item 1 only, and the new
            // copy with both items.
            books.own = {another, std::make_shared<OwnBook>(OwnBook::Items{*now.begin()}),
                         std::make_shared<OwnBook>(now, copy, "Psalms (imported today)")};
            for (int time = 0; time < 2; ++time)
                QCOMPARE(lm::mergeUserData(other(), own(), merged, {}, books), QString());
            QCOMPARE(m_store.GetNotesInRange(another->GetInformation()->GetBookId(), -1, 10).size(), 0u);
            // As long as both copies have them, they go to the book with her number.
            QCOMPARE(m_store.GetNotesInRange(book, -1, 10).size(), 1u);
            // In the second round only the copy has all items that the notes stand on, so both
            // notes come to it. The one placed in the former book in the first round stays there
            // too, hence 1 and 2.
            QCOMPARE(m_store.GetNotesInRange(copy, -1, 10).size(), item == 1 ? 0u : 2u);
        }
    }

    void plansComeWhereTheReaderFollowsNone()
    {
        // Makes the file one whose reader follows a plan: the plan in row 1 gets a name and a
        // start, and one passage that is marked as read.
        const auto follow = [](const QString& file, const char* name) {
            sqlite3x::sqlite3_connection database(file, sqlite3x::sqlite3_connection::Access::existing);
            lm::changeRows(database, "update PLAN set NAME = ?, STARTDATE = '2026-12-20' where PKID = 1", name);
            lm::changeRows(database,
                           "insert into SCHEDULE_ITEM (PLANID, SEGMENTID, DAY, PARTOFTHEDAY, TRANSLATION, B1, "
                           "C1, V1, B2, C2, V2, READ) values (1, 1, 0, 0, 'KJV', 1, 1, 1, 1, 3, 24, 1)");
        };
        // Name and read mark in one text, so "Class1" shows that the plan came together with its
        // progress.
        const auto read = [this] {
            sqlite3x::sqlite3_connection database(own(), sqlite3x::sqlite3_connection::Access::existing);
            return database.execute_string("select NAME || READ from PLAN join SCHEDULE_ITEM on PLANID = PLAN.PKID");
        };
        lm::MergedUserData merged;
        follow(other(), "Class");
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        QCOMPARE(merged.plans, 1);
        QCOMPARE(read(), "Class1");
        // The reader follows a plan now, so the other's must neither replace it nor add to it.
        follow(other(), "Another");
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        QCOMPARE(merged.plans, 0);
        QCOMPARE(read(), "Class1");
    }

    void articlesComeWithWhatWasRead()
    {
        const auto run = [](const QString& file, const char* sql) {
            sqlite3x::sqlite3_connection(file, sqlite3x::sqlite3_connection::Access::existing).execute(sql);
        };
        const std::string feed =
            "insert into RSSCHANNEL (URL, TITLE, LINK, REFRESHED) values ('http://a/', '', '', '')";
        // Ends before the list of articles, which is added as a JSON array. Every value becomes
        // the guid of an article in every channel of the file, and only article 1 is marked as
        // read.
        const std::string articles = "insert into RSSITEM (CHANNELID, GUID, TITLE, LINK, DESCRIPTION, ENCLOSUREURL, "
                                     "PUBDATE, LISTED, READ) select PKID, value, '', '', '', '', '', '', value = 1 "
                                     "from RSSCHANNEL join json_each";
        run(own(), feed.c_str());
        run(own(), (articles + "('[1, 2]')").c_str());
        // Turns the marks round: here 2 is read and 1 is not, the opposite of what was read there.
        run(own(), "update RSSITEM set READ = GUID = '2'");
        // Inserted before the feed that both have, so that this feed has different row numbers in
        // the two files and must be matched by its address.
        run(other(), "insert into RSSCHANNEL (URL, TITLE, LINK, REFRESHED) values ('http://b/', '', '', '')");
        run(other(), feed.c_str());
        run(other(), (articles + "('[1, 3]')").c_str());
        lm::MergedUserData merged;
        // New are article 3 of the common feed and both articles of the other one. Article 1 is
        // here already and isn't counted, though its read mark comes.
        for (const int count : {3, 0}) {
            QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
            QCOMPARE(merged.articles, count);
        }
        sqlite3x::sqlite3_connection database(own(), sqlite3x::sqlite3_connection::Access::existing);
        // Each entry is address, guid and read mark, so one ending in 21 is article 2, read. What
        // was read on either side is read now, and article 3 came unread.
        QCOMPARE(database.execute_string("select group_concat(URL || GUID || READ, ' ') from (select * from RSSITEM "
                                         "join RSSCHANNEL on RSSCHANNEL.PKID = CHANNELID order by URL, GUID)"),
                 "http://a/11 http://a/21 http://a/30 http://b/11 http://b/30");
    }

    void otherFilesChangeNothing()
    {
        lm::MergedUserData merged;
        // Has the ending of a database but plain text inside, so the content must be checked.
        const QString text = m_folder->filePath("list.db3");
        lm::writeFile(text, "my shopping list");
        // No database, the very file that is merged into, and a file that doesn't exist. Each
        // problem must name its file, so the reader knows which one was meant.
        for (const QString& file : {text, own(), m_folder->filePath("missing.db3")}) {
            const QString problem = lm::mergeUserData(file, own(), merged);
            QVERIFY2(problem.contains(file), qPrintable(problem));
        }
        QVERIFY(m_store.GetAllBookmarks().empty());
    }

private:
    /// Than what the reader writes in the same second.
    void writeEarlier() { sqlite3x::sqlite3_connection(other()).execute("update NOTES set CHANGED = '2020'"); }

    QString other() const { return m_folder->filePath("other.db3"); }
    QString own() const { return m_folder->filePath("userdata.db3"); }

    // Where init() puts all its marks. Tests that need a second mark at the same place use it
    // again.
    const CLMBookLocation place{BookId(7), 1};
    // Declared before the store, so that the store is destroyed first, while its folder still
    // exists.
    std::unique_ptr<QTemporaryDir> m_folder;
    CLMAnnotationStore m_store;
};

QTEST_GUILESS_MAIN(UserDataImportTest)
#include "UserDataImportTest.moc"
