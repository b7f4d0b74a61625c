#include "userdata/AnnotationStore.h"

#include "base/SafeFile.h"
#include "base/Sqlite.h"
#include "base/tests/FullDisk.h"
#include "userdata/NotesManager.h"

#include <QFileInfo>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

#include <sys/mount.h>
#include <thread>

using lm::BookId;
using lm::WordRange;

namespace
{

constexpr std::int32_t yellow = 0x80FFFF;
constexpr std::int32_t red = 0x0000FF;

/// Highlights as "5-9 text", bookmarks as "7 name".
QStringList marks(const CLMAnnotationStore& store, const CLMBookLocation& section)
{
    QStringList texts;
    for (const CLMBookMark& mark :
         store.GetBookmarks(section.GetBookId(), section.GetSection(), section.GetSection())) {
        texts += mark.IsHighlight()
                     ? QStringLiteral("%1-%2 %3").arg(mark.GetStart()).arg(mark.GetEnd()).arg(mark.GetText().c_str())
                     : QStringLiteral("%1 %2").arg(mark.GetWordPosition()).arg(mark.GetName().c_str());
    }
    texts.sort();
    return texts;
}

class Editor : public lmnotes::CNoteEditor
{
public:
    explicit Editor(const CLMBookLocation& section)
        : m_location(std::make_shared<CLMBookLocation>(section))
    {
    }
    void ShowNote(const std::string& html) override { shown += QString::fromStdString(html); }
    std::shared_ptr<CLMBookLocation> GetLocation() const override { return m_location; }
    bool IsBeingWritten() const override { return isWriting; }

    QStringList shown;
    bool isWriting = false;

private:
    std::shared_ptr<CLMBookLocation> m_location;
};

} // namespace

static QString save(lmnotes::CNotesManager& manager, CLMNote note, const std::string& known = {},
                    bool isWriting = false)
{
    return manager.SaveNoteText(note, known, isWriting);
}

class AnnotationStoreTest : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        reopen();
    }

    void cleanup()
    {
        m_store->Close();
        umount(QFile::encodeName(m_folder->path())); // where a test mounted a disk
    }

    void notesAreFoundByPlaceAndWord()
    {
        CLMNote grace({BookId(7), 31}, "<p>Grace, Ἀγάπη</p>");
        CLMNote later({BookId(7), 90}, "<p>grace and <b>tr</b>uth</p>");
        CLMNote other({BookId(-5), 31}, "elsewhere");
        for (CLMNote* note : {&later, &grace, &other})
            QVERIFY(m_store->UpdateNote(*note));
        reopen();

        QCOMPARE(m_store->GetNote(grace.GetId())->GetText(), grace.GetText());
        QCOMPARE(m_store->GetNote(grace.GetId())->GetCreationTime(), grace.GetCreationTime());
        QVERIFY(std::abs(grace.GetCreationTime().secsTo(QDateTime::currentDateTime())) < 60);
        QVERIFY(!m_store->GetNote(99));
        QCOMPARE(m_store->GetSectionNotesAt({BookId(7), 31})->GetId(), grace.GetId());
        QVERIFY(m_store->GetSectionNotes(BookId(-5), 31));
        QVERIFY(!m_store->GetSectionNotes(BookId(-5), 90));
        QCOMPARE(m_store->GetNotesInRange(BookId(7)).front().GetId(), grace.GetId());
        QCOMPARE(m_store->GetNotesInRange(BookId(7), 32, 90).size(), 1u);
        QCOMPARE(m_store->GetNotedBooks(), (std::vector{BookId(-5), BookId(7)}));

        const auto find = [&](const char* word, bool caseSensitive) {
            return m_store->FindNoteWord(QString::fromUtf8(word), {.caseSensitive = caseSensitive});
        };
        QCOMPARE(find("Grace", true), (PositionTable{{grace.GetId(), 0}}));
        QCOMPARE(find("GRACE", false), (PositionTable{{later.GetId(), 0}, {grace.GetId(), 0}}));
        QCOMPARE(find("αγαπη", false), (PositionTable{{grace.GetId(), 1}}));
        QCOMPARE(find("gr*", false), (PositionTable{{later.GetId(), 0}, {grace.GetId(), 0}}));
        QCOMPARE(find("truth", true), (PositionTable{{later.GetId(), 2}}));

        later.SetText("<p>grace, more truth and</p>");
        QVERIFY(m_store->UpdateNote(later));
        QCOMPARE(find("truth", true), (PositionTable{{later.GetId(), 2}}));
        QCOMPARE(find("and", true), (PositionTable{{later.GetId(), 3}}));
        later.SetText("mercy");
        QVERIFY(m_store->UpdateNote(later));
        QVERIFY(m_store->DeleteNote(grace));
        QVERIFY(!m_store->DeleteNote(grace));
        QVERIFY(find("grace", false).empty());
        QCOMPARE(find("mercy", true).size(), 1u);
    }

    void theIdOfADeletedNoteIsNeverGivenAgain()
    {
        CLMNote first({BookId(7), 1}), second({BookId(7), 1});
        QVERIFY(m_store->UpdateNote(first));
        QVERIFY(m_store->DeleteNote(first));
        reopen();
        QVERIFY(m_store->UpdateNote(second));
        QVERIFY(second.GetId() > first.GetId());
    }

    /// Or open searches would call it deleted.
    void anEmptiedNoteThatComesBackHasItsId()
    {
        lmnotes::CNotesManager manager(*m_store);
        const CLMBookLocation here(BookId(7), 3);
        for (const char* const text : {"<p>Anna</p>", "<p><br></p>", "<p>Anna</p>"})
            QCOMPARE(save(manager, CLMNote(here, text)), "");
        QCOMPARE(m_store->GetSectionNotesAt(here)->GetId(), 1);
        CLMNote next({BookId(7), 4});
        QVERIFY(m_store->UpdateNote(next, 1)); // another one has that by now
        QCOMPARE(next.GetId(), 2);
    }

    void aHighlightTakesItsWordsFromOthers_data()
    {
        QTest::addColumn<int>("first");
        QTest::addColumn<int>("last");
        QTest::addColumn<QStringList>("left");
        QTest::newRow("encloses the new one") << 5 << 30 << QStringList{"21-30 old", "5-9 old"};
        QTest::newRow("inside") << 12 << 15 << QStringList{};
        QTest::newRow("the same words") << 10 << 20 << QStringList{};
        QTest::newRow("reaches out behind") << 15 << 25 << QStringList{"21-25 old"};
        QTest::newRow("reaches out before") << 5 << 12 << QStringList{"5-9 old"};
        QTest::newRow("from the first word of all") << 0 << 10 << QStringList{"0-9 old"};
        QTest::newRow("ends before") << 5 << 9 << QStringList{"5-9 old"};
        QTest::newRow("begins behind") << 21 << 22 << QStringList{"21-22 old"};
    }

    void aHighlightTakesItsWordsFromOthers()
    {
        QFETCH(int, first);
        QFETCH(int, last);
        QFETCH(QStringList, left);
        const CLMBookLocation here(BookId(7), 3), there(BookId(7), 4);
        addHighlight(here, {first, last}, red, "old");
        addHighlight(there, {first, last}, red, "old");
        CLMBookMark bookmark(here, 12);
        bookmark.SetName("bookmark");
        QVERIFY(m_store->UpdateBookmark(bookmark));
        const auto withLeft = [&](QStringList texts) {
            texts += left;
            texts.sort();
            return texts;
        };

        addHighlight(here, {10, 20}, yellow, "new");
        QCOMPARE(marks(*m_store, here), withLeft({"10-20 new", "12 bookmark"}));
        QCOMPARE(marks(*m_store, there).size(), 1);
        QCOMPARE(m_store->CountOverlappingHighlights(here, {20, 20}), 1);

        QVERIFY(m_store->TrimHighlights(here, {12, 14}));
        QCOMPARE(marks(*m_store, here), withLeft({"10-11 new", "12 bookmark", "15-20 new"}));
        QCOMPARE(m_store->CountOverlappingHighlights(here, {12, 14}), 0);
        for (const CLMBookMark& mark : m_store->GetBookmarks(BookId(7), 3, 3)) {
            if (mark.IsHighlight())
                QCOMPARE(mark.GetColor(), mark.GetText() == "old" ? red : yellow);
        }
    }

    void whatIsLeftOfAHighlightSaysItsOwnWords()
    {
        const CLMBookLocation here(BookId(7), 3);
        addHighlight(here, {5, 9}, red, "in the beginning, God's <men>");
        QVERIFY(m_store->TrimHighlights(here, {7, 7}));
        QCOMPARE(marks(*m_store, here), (QStringList{"5-6 in the", "8-9 God's <men"}));
        QVERIFY(m_store->TrimHighlights(here, {8, 8}));
        QCOMPARE(marks(*m_store, here), (QStringList{"5-6 in the", "9-9 men"}));
    }

    void whatIsLeftOfAHighlightIsCalledAfterItsVerse()
    {
        const CLMBookLocation here(BookId(7), 3);
        CLMBookMark verses(here, {5, 50}, red), word(here, {20, 20}, yellow);
        verses.SetName("John 3:1");
        word.SetName("John 3:2");
        QVERIFY(m_store->UpdateBookmark(verses, {}));
        QVERIFY(m_store->UpdateBookmark(word, "John 3:2"));
        QVERIFY(m_store->TrimHighlights(here, {1, 30}, "John 3:3"));
        QVERIFY(m_store->TrimHighlights(here, {40, 40}, "John 3:4"));
        QStringList names;
        for (const CLMBookMark& mark : m_store->GetBookmarks(BookId(7)))
            names += QString("%1 %2").arg(mark.GetStart()).arg(QString::fromStdString(mark.GetName()));
        names.sort();
        QCOMPARE(names, (QStringList{"31 John 3:3", "41 John 3:4"}));
    }

    void bookmarksKeepWhatTheUserSaysAboutThem()
    {
        const int study = m_store->AddCategory("Study");
        CLMBookMark bookmark({BookId(7), 3}, 0);
        bookmark.SetName("Ἐν ἀρχῇ");
        bookmark.SetCategory(study);
        QVERIFY(m_store->UpdateBookmark(bookmark));
        CLMBookMark highlight = addHighlight({BookId(8), 1}, {1, 2}, red, "In the beginning");
        highlight.SetColor(yellow);
        QVERIFY(m_store->UpdateBookmark(highlight));
        reopen();

        QCOMPARE(m_store->GetAllBookmarks().size(), 2u);
        QCOMPARE(m_store->GetBookmarkedBooks(), (std::vector{BookId(7), BookId(8)}));
        QCOMPARE(m_store->GetBookmarks(BookId(8)).front().GetColor(), yellow);
        QCOMPARE(m_store->GetBookmarksInCategory(study).front().GetId(), bookmark.GetId());
        QCOMPARE(m_store->FindBookmarks(QStringLiteral("BEGIN")).front().GetId(), highlight.GetId());
        QCOMPARE(m_store->FindBookmarks(QStringLiteral("ἀρχῇ")).front().GetId(), bookmark.GetId());

        QVERIFY(m_store->RenameCategory(study, "Sermons"));
        QCOMPARE(m_store->GetCategories().back().name, "Sermons");
        QVERIFY(m_store->DeleteCategory(study));
        QCOMPARE(m_store->GetBookmarks(BookId(7)).front().GetCategory(), -1);
        // A window that still shows the category loses nothing.
        bookmark.SetName("John 1");
        QVERIFY(m_store->UpdateBookmark(bookmark));
        QCOMPARE(m_store->GetBookmarks(BookId(7)).front().GetName(), "John 1");
        QCOMPARE(m_store->GetCategories().front().name, "Default");
        QVERIFY(!m_store->DeleteCategory(m_store->GetCategories().front().id));
        QVERIFY(m_store->DeleteBookmark(bookmark));
        QVERIFY(!m_store->UpdateBookmark(bookmark));
    }

    void everyWindowHearsOfAChangedNote()
    {
        lmnotes::CNotesManager manager(*m_store);
        const CLMBookLocation here(BookId(7), 3);
        Editor editor(here), other(here), elsewhere({BookId(7), 4});
        for (Editor* one : {&editor, &other, &elsewhere})
            manager.Register(one);
        QSignalSpy added(m_store.get(), &CLMAnnotationStore::noteAdded);

        QCOMPARE(save(manager, CLMNote(here, "one")), "");
        QCOMPARE(save(manager, CLMNote(here, "two")), "");
        QCOMPARE(m_store->GetNotesInRange(BookId(7)).size(), 1u);
        QCOMPARE(added.size(), 1);
        QCOMPARE(other.shown, QStringList({"one", "two"}));

        manager.Unregister(&other);
        QVERIFY(m_store->DeleteNote(*m_store->GetSectionNotesAt(here)));
        QCOMPARE(editor.shown, QStringList({"one", "two", ""}));
        QCOMPARE(other.shown.size(), 2);
        QVERIFY(elsewhere.shown.isEmpty());
    }

    void notesThatMeetAtOneSectionAreJoined_data()
    {
        QTest::addColumn<QString>("older");
        QTest::addColumn<QString>("newer");
        QTest::addColumn<QString>("joined");
        const auto row = [](const char* name, const char* older, const char* newer, const char* joined) {
            QTest::newRow(name) << QString(older) << QString(newer) << QString(joined);
        };
        row("two texts", "<p><b>God</b></p>", "<p>loved<img src=\"a\"></p>",
            "<p><b>God</b></p><!--2021--><p>loved<img src=\"a\"></p>");
        row("without paragraphs", "God", "loved", "God<!--2021--><div>loved</div>");
        row("the same", "<p>God</p>", "<p>God</p>", "<p>God</p>");
        row("one holds the other", "<p>God</p>", "<p>So</p><p>God</p>", "<p>So</p><p>God</p>");
        row("one begins as the other", "<p>God loved</p>", "<p>God</p>", "<p>God loved</p><!--2021--><p>God</p>");
        row("a word that tags have", "<p>God</p>", "p", "<p>God</p><!--2021--><div>p</div>");
        row("a title without an end", "<title>x", "<p>God</p>", "<div><title>x</title></div><!--2021--><p>God</p>");
        row("a tag cut off", "<p>so <a href=\"lm://b", "<p>God</p>",
            "<div><p>so <a href=\"lm://b\"></a></p></div><!--2021--><p>God</p>");
        row("a link without an end", "<p>God</p>", "<a href=\"x\">loved",
            "<p>God</p><!--2021--><div><div><a href=\"x\">loved</a></div></div>");
        const QString deep = QStringLiteral("<font>God ").repeated(400);
        QTest::newRow("hundreds of them")
            << deep << QStringLiteral("<p>loved</p>")
            << "<p>" + QStringLiteral("God ").repeated(400).trimmed() + "</p><!--2021--><p>loved</p>";
    }

    void notesThatMeetAtOneSectionAreJoined()
    {
        QFETCH(QString, older);
        QFETCH(QString, newer);
        const auto write = [&](std::int32_t section, const QString& text) {
            CLMNote note({BookId(7), section}, text.toStdString());
            QVERIFY(m_store->UpdateNote(note));
        };
        write(3, newer);
        write(3, older);
        sqlite3x::sqlite3_connection(m_store->GetPath()).execute("update NOTES set CREATED = 2022 - PKID");
        write(4, "another verse");
        write(-1, "waits"); // for a printing that has its place
        write(-1, "waits, too");
        lmnotes::CNotesManager manager(*m_store);
        Editor editor({BookId(7), 3});
        manager.Register(&editor);
        editor.isWriting = true;
        manager.JoinNotes();
        QCOMPARE(m_store->GetNotesInRange(BookId(7)).size(), 5u);

        editor.isWriting = false;
        QTRY_COMPARE(m_store->GetNotesInRange(BookId(7)).size(), 4u);
        QTEST(QString::fromStdString(m_store->GetSectionNotesAt({BookId(7), 3})->GetText()), "joined");
        QTRY_COMPARE(editor.shown.size(), 1);
        QTEST(editor.shown.last(), "joined");
    }

    /// The reader had marked the same in another edition, which is no longer there.
    void equalMarksOfTwoEditionsAreOne()
    {
        for (const BookId edition : {BookId(7), BookId(8)}) {
            CLMBookMark highlight({edition, 3}, {5, 9}, 0xFF);
            CLMBookMark longer({edition, 3}, {20, edition == BookId(7) ? 25 : 26}, 0xFF);
            CLMBookMark bookmark({edition, 3}, 5);
            CLMBookMark other({edition, 3}, 5);
            other.SetName(edition == BookId(7) ? "Sunday" : "Monday");
            CLMBookMark waiting({edition, -1}, {5, 9}, 0xFF);
            for (CLMBookMark* const mark : {&highlight, &longer, &bookmark, &other, &waiting})
                QVERIFY(m_store->UpdateBookmark(*mark));
        }
        QSignalSpy opened(m_store.get(), &CLMAnnotationStore::opened);
        m_store->JoinNotes();
        QCOMPARE(m_store->GetBookmarks(BookId(7)).size(), 5u);
        QVERIFY(m_store->MoveMarks(BookId(8), BookId(7)));
        m_store->JoinNotes();
        QCOMPARE(m_store->GetBookmarks(BookId(7)).size(), 8u);
        QCOMPARE(m_store->CountOverlappingHighlights({BookId(7), 3}, {20, 25}), 1); // the word behind them is another
        QTRY_COMPARE(opened.size(), 2);
        m_store->JoinNotes(); // has nothing to do any longer
        QTest::qWait(50);
        QCOMPARE(opened.size(), 2);
    }

    void notesThatAFullDiskKeptFromTheirPlaceAreTriedAgain()
    {
        if (!mountSmallDisk())
            QSKIP("only root has a small disk made");
        reopen();
        CLMNote note({BookId(7), 3}, "note");
        QVERIFY(m_store->UpdateNote(note));
        QFile filling(m_folder->filePath("filling"));
        QVERIFY(filling.open(QFile::WriteOnly | QFile::Unbuffered));
        while (filling.write(QByteArray(4096, 'x')) == 4096)
            ;
        QSignalSpy opened(m_store.get(), &CLMAnnotationStore::opened);
        QVERIFY(!m_store->MoveMarks(BookId(7), BookId(8)));
        QTest::qWait(6000);
        QCOMPARE(opened.size(), 0);
        filling.resize(0);
        QTRY_COMPARE_WITH_TIMEOUT(opened.size(), 1, 10000); // and then everybody does it again
        QVERIFY(m_store->MoveMarks(BookId(7), BookId(8)));
    }

    /// The file that is open still lies on the disk that was pulled out.
    void notesOnADiskThatIsBackAreThere()
    {
        if (!mountSmallDisk())
            QSKIP("only root has a small disk made");
        reopen();
        CLMNote note({BookId(7), 3}, "before");
        QVERIFY(m_store->UpdateNote(note));
        m_store->Finish();
        const QByteArray stored = lm::readFile(m_store->GetPath());
        QCOMPARE(umount2(QFile::encodeName(m_folder->path()), MNT_DETACH), 0);
        QVERIFY(mountSmallDisk());
        lm::writeFile(m_store->GetPath(), stored);
        CLMAnnotationStore other;
        CLMNote since({BookId(7), 4}, "since");
        QVERIFY(other.Open(m_store->GetPath()) && other.UpdateNote(since));
        other.Close();
        QCOMPARE(m_store->GetNotesInRange(BookId(7)).size(), 2u);
    }

    void whatTwoWriteAtOnceIsKept_data()
    {
        QTest::addColumn<QString>("theirs");
        QTest::addColumn<QString>("mine");
        QTest::addColumn<QString>("kept");
        const auto row = [](const char* name, const char* theirs, const char* mine, const char* kept) {
            QTest::newRow(name) << QString(theirs) << QString(mine) << QString(kept);
        };
        row("at two places", "<p>So God loved</p>", "<p>God loved us</p>", "<p>So God loved us</p>");
        row("at one place", "<p>God loved us</p>", "<p>God loved <b>me</b></p>", "<p>God loved us <b>me</b></p>");
        row("the same", "<p>God</p>", "<p>God</p>", "<p>God</p>");
        row("in several places", "<p>So God has <i>loved</i></p>", "<p><b>God</b> loved us.</p>",
            "<p>So <b>God</b> has <i>loved</i> us.</p>");
        row("one takes away", "<p>loved</p>", "<p>God loved us</p>", "<p>loved us</p>");
    }

    void whatTwoWriteAtOnceIsKept()
    {
        QFETCH(QString, theirs);
        QFETCH(QString, mine);
        lmnotes::CNotesManager manager(*m_store);
        const CLMBookLocation here(BookId(7), 3);
        const std::string known = "<p>God loved</p>";
        QCOMPARE(save(manager, CLMNote(here, known)), "");
        QCOMPARE(save(manager, CLMNote(here, theirs.toStdString()), known), "");
        QCOMPARE(save(manager, CLMNote(here, mine.toStdString()), known), "");
        QTEST(QString::fromStdString(m_store->GetSectionNotesAt(here)->GetText()), "kept");
    }

    /// Another program held the file, and the note seemed empty.
    void whatIsWrittenBesideAnUnseenNoteHasItsOwnParagraph()
    {
        lmnotes::CNotesManager manager(*m_store);
        const CLMBookLocation here(BookId(7), 3);
        QCOMPARE(save(manager, CLMNote(here, "<p>God</p>")), "");
        QCOMPARE(save(manager, CLMNote(here, "<p>loved</p>"), "<p><br></p>"), "");
        QCOMPARE(m_store->GetSectionNotesAt(here)->GetText(), "<p>God</p><p>loved</p>");
    }

    void whatIsStillBeingWrittenIsKeptToo()
    {
        lmnotes::CNotesManager manager(*m_store);
        const CLMBookLocation here(BookId(7), 3);
        Editor reader(here);
        manager.Register(&reader);
        std::jthread writer([&] {
            for (const char* text : {"one", "two"})
                save(manager, CLMNote(here, text), {}, true);
        });
        QTRY_VERIFY(reader.shown.contains("two"));

        // Who has taken everything away may still write something else.
        const CLMNote blank(here, "<p>&nbsp;\u2003<br></p>");
        QCOMPARE(save(manager, blank, {}, true), "");
        QCOMPARE(reader.shown.last(), QString::fromStdString(blank.GetText()));
        QCOMPARE(save(manager, blank), "");
        QVERIFY(!m_store->GetSectionNotes(BookId(7), 3));
        QCOMPARE(reader.shown.last(), "");

        // A restored backup may have other notes.
        const auto shown = reader.shown.size();
        QVERIFY(m_store->Open(m_store->GetPath()));
        QCOMPARE(reader.shown.size(), shown + 1);
    }

    void whoWritesHearsThatNothingIsStored()
    {
        lmnotes::CNotesManager manager(*m_store);
        const CLMBookLocation here(BookId(7), 3);
        QCOMPARE(save(manager, CLMNote(here, "one")), "");
        const CLMNote text(here, std::string(500'000, 'x'));
        QSignalSpy failed(m_store.get(), &CLMAnnotationStore::failed);
        {
            const FullDisk full(QFileInfo(m_store->GetPath()).size() + 10'000);
            QVERIFY(save(manager, text, "one").contains("userdata.db3"));
        }
        QCOMPARE(save(manager, text, "one"), "");
        QVERIFY(m_store->GetSectionNotesAt(here)->GetText() == text.GetText());
        QCOMPARE(failed.size(), 0);
    }

    void everyWindowHearsOfChangedMarks()
    {
        QSignalSpy changed(m_store.get(), &CLMAnnotationStore::bookmarksChanged);
        const CLMBookMark mark = addHighlight({BookId(7), 3}, {1, 5}, red, "");
        QVERIFY(m_store->TrimHighlights({BookId(7), 3}, {2, 2}));
        QVERIFY(m_store->DeleteBookmark(mark));
        QCOMPARE(changed.size(), 3);
        QCOMPARE(changed.last().at(0).value<BookId>(), BookId(7));
        QCOMPARE(changed.last().at(1).toInt(), 3);
    }

    void wordsOfOlderNotesAreCutAtLineBreaks()
    {
        CLMNote note({BookId(7), 3}, "grace<br>truth");
        QVERIFY(m_store->UpdateNote(note));
        m_store.reset();
        sqlite3x::sqlite3_connection(m_folder->filePath("userdata.db3"))
            .run_script("update NOTESWORDSEARCH set WORD = 'gracetruth' where POSITION = 0;"
                        "delete from NOTESWORDSEARCH where POSITION = 1; drop table OUTLINES; drop table TAKEN;"
                        "alter table NOTES drop column MADEIN; alter table NOTES drop column MADEKEY;"
                        "alter table BOOKMARKS drop column MADEIN; alter table BOOKMARKS drop column MADEKEY;"
                        "alter table BOOKMARKS drop column MADEWORD;"
                        "pragma user_version = 7");
        reopen();
        QCOMPARE(m_store->FindNoteWord("truth", {}), (PositionTable{{note.GetId(), 1}}));
    }

private:
    /// In place of the folder, until the test ends.
    bool mountSmallDisk() const
    {
        return mount("none", QFile::encodeName(m_folder->path()), "tmpfs", 0, "size=3m") == 0;
    }

    void reopen()
    {
        m_store = std::make_unique<CLMAnnotationStore>();
        QVERIFY(m_store->Open(m_folder->filePath(QStringLiteral("userdata.db3"))));
    }

    CLMBookMark addHighlight(const CLMBookLocation& section, WordRange words, std::int32_t color, const char* text)
    {
        CLMBookMark highlight(section, words, color);
        highlight.SetText(text);
        m_store->UpdateBookmark(highlight);
        return highlight;
    }

    std::unique_ptr<QTemporaryDir> m_folder;
    std::unique_ptr<CLMAnnotationStore> m_store;
};

QTEST_GUILESS_MAIN(AnnotationStoreTest)
#include "AnnotationStoreTest.moc"
