/*
 * Checks that notes, highlights and bookmarks keep their place when a book is replaced by another
 * printing whose sections are numbered, worded or titled otherwise. Small books are made in memory
 * from lists of sections, where the index in the list is the section key. Tests with a store write
 * marks, pass one printing after another through follow(), and read back where the marks are; a
 * note that found no place has the key -1. The marks must be written before the first follow(),
 * which ties them to that printing and keeps its outline, because a later printing is compared
 * with it. Other tests need no store: they compare two outlines with findSections(), or look up
 * one place, subject or word. Word positions count from 1 over a whole page, so expected numbers
 * come from adding up the words of the sections before.
 */
#include "userdata/NewPrinting.h"

#include "base/FoldDiacritics.h"
#include "base/tests/FullDisk.h"
#include "books/Subjects.h"
#include "books/tests/BookStandIn.h"
#include "userdata/AnnotationStore.h"
#include "userdata/PageWords.h"
#include "userdata/SameSections.h"

#include <QRandomGenerator>
#include <QTemporaryDir>
#include <QtTest>

#include <deque>
#include <ranges>
#include <set>

using lm::BookId;

namespace
{

constexpr BookId joel{7};

/// Joel 1: sections with a text, about a verse or, such as a preface, about 0. All verses are one page.
struct Section {
    std::uint32_t verse;
    // Only a pointer is held, here and in the title. Literals are fine; a text that is put
    // together at run time needs an owner that lives as long as the Printing, which is why many
    // tests keep a deque or a static string beside their book.
    const char* text = "";
    const char* title = "Preface";
    int level = 0; ///< 1 right below the book; 0 in books without parts
};
using Text = std::vector<Section>;

// Book and structure in one object, so that a single list of sections answers for the text, the
// titles, the pages and the tree of parts. A section's key is its index in m_text; the section
// with key 0 stands for the book itself.
class Printing : public BookStandIn, public CLMBookStructure
{
public:
    // Most tests leave the category at Bibles. Those about dictionaries, commentaries and other
    // books pass theirs, and only the test of two books with one number gives a title.
    explicit Printing(Text text, _EBookCategory category = ebcBibles, const char* title = "")
        : BookStandIn({.id = joel, .category = category, .title = title})
        , m_text(std::move(text))
    {
    }
    // Writes the sections as paragraphs, each with an anchor that has the key as its name and
    // shows it as a small number. That number is no word of the page: in the text "first" below,
    // verse 1 has 13 words and verse 2 is expected to begin at word 14.
    CLMMemBufPtr GetContent(const CLMLocation& location, CLMPageRequest request) const override
    {
        // The cast is to a reference, so a location that is no CLMBookLocation throws
        // std::bad_cast instead of being read as some section.
        const std::int32_t section = dynamic_cast<const CLMBookLocation&>(location).GetSection();
        // For the whole page the range comes from GetPageRange(), which subclasses override. With
        // "first" and section 3, that is the sections 1 to 3; without wholePage it is section 3
        // alone.
        const auto [first, last] = request.wholePage ? GetPageRange(section) : KeyRange{section, section};
        QByteArray page;
        for (std::int32_t key = first; key <= last; ++key)
            page += "<p><a name=\"" + QByteArray::number(key) + "\"><sup>" + QByteArray::number(key) + "</sup></a> " +
                    m_text[std::size_t(key)].text + "</p>";
        return std::make_shared<CLMMemBuf>(page);
    }
    // The structure is a new Printing of the same sections, without category and title. A subclass
    // with pages of its own must override this too, or its structure would have the pages of this
    // class; the Hymnals below do so.
    std::shared_ptr<CLMBookStructure> GetStructure() const override { return std::make_shared<Printing>(m_text); }
    // Keys out of range, including -1, which becomes a huge number as std::size_t, get an empty
    // title. Section 0 is called "Joel" unless a test gives it a title other than the default.
    QString GetTitle(std::int32_t key) const override
    {
        const QString title = std::size_t(key) < m_text.size() ? m_text[std::size_t(key)].title : "";
        return key == 0 && title == "Preface" ? "Joel" : title;
    }
    bool IsHeading(std::int32_t key) const override { return GetTitle(key) == "Title"; }
    // Walks over the sections behind the parent for as long as they are deeper than it, and takes
    // those exactly one level down that have a title. With levels 0, 1, 2, 2, 1, the book has the
    // children 1 and 4, and section 1 has 2 and 3. Where the section behind the parent isn't
    // deeper, as in books without parts, there are no children.
    std::vector<Child> GetChildKeys(std::int32_t parent) const override
    {
        std::vector<Child> children;
        const int level = m_text[std::size_t(parent)].level;
        for (std::size_t key = std::size_t(parent) + 1; key < m_text.size() && m_text[key].level > level; ++key)
            if (m_text[key].level == level + 1 && *m_text[key].title)
                children.push_back({std::int32_t(key), {}});
        return children;
    }
    // Goes on from the end of the page, not from the key, so that a page of several verses is
    // passed in one step. In "first", key 0 leads to 1, and any of the keys 1 to 3 to -1, the sign
    // for the end.
    std::int32_t FindNextPageKey(std::int32_t key) const override
    {
        const std::int32_t next = GetPageRange(key).last + 1;
        return next < std::int32_t(m_text.size()) ? next : -1;
    }
    // Needs no case for the start: the first page begins with 0, which gives -1.
    std::int32_t FindPreviousPageKey(std::int32_t key) const override { return GetPageRange(key).first - 1; }
    // A section without a verse is a page by itself. From a verse, the page goes from the first
    // section with a verse to the end of the book, so a test must put what has no verse in front
    // of the verses. In "first", key 3 gives 1 to 3.
    KeyRange GetPageRange(std::int32_t key) const override
    {
        if (std::size_t(key) >= m_text.size() || m_text[std::size_t(key)].verse == 0)
            return {key, key};
        const auto verses = std::ranges::find_if(m_text, [](const Section& section) { return section.verse != 0; });
        return {std::int32_t(verses - m_text.begin()), std::int32_t(m_text.size()) - 1};
    }
    // Reverses GetContent(), where the name of an anchor is the plain key. Any other name would
    // make std::stoi throw.
    std::optional<std::int32_t> ParseAnchor(const std::string& anchor, std::int32_t) const override
    {
        return std::stoi(anchor);
    }
    // A section without a verse, or a key out of range, has an empty reference, so it can be told
    // only by its title, its words and its place in the book.
    std::shared_ptr<CLMBookReference> GetReference(std::int32_t key) const override
    {
        const std::uint32_t verse = std::size_t(key) < m_text.size() ? m_text[std::size_t(key)].verse : 0;
        return verse ? std::make_shared<CLMBookReference>(BCV(29, 1, verse)) : std::make_shared<CLMBookReference>();
    }

protected:
    Text m_text;
};

// The word numbers in many tests rest on this text: verse 1 has the words 1 to 13, verse 2 has 14
// to 27, and verse 3 has 28 to 40. Changing one word here shifts the expected positions behind it.
const Text first{{0},
                 {1, "The word of the LORD that came to Joel the son of Pethuel."},
                 {2, "Hear this, ye old men, and give ear, all ye inhabitants of the land."},
                 {3, "Tell ye your children of it, and let your children tell their children."}};

// These three have few words in common, so that a section which gets another of them counts as
// having a new text, while two of them joined share a good part with one alone.
constexpr const char* sowing = "Behold, a sower went forth to sow; and some seeds fell by the way side.";
constexpr const char* growing = "I am the vine, ye are the branches: without me ye can do nothing at all.";
constexpr const char* prayer = "O Lord, write thy word in our hearts, and make us doers of it. Amen.";

// Six more texts on different matters. Tests pick them by index, often three for one part and
// three for the next, so their order matters to the expected keys.
constexpr const char* sentences[]{
    "I thank you for the apples, which came before the frost.", "Our church has a new roof, and no money for a bell.",
    "Tell mother that the children are well again after all.",  "The road to Ashby is under water since last Monday.",
    "Uncle William preaches on Jonah, and always too long.",    "Send me the green book when you have finished it."};

/// All that the program does about a printing, at once.
void follow(CLMAnnotationStore& store, const CLMBook& book, const std::string& printing)
{
    // The outline is read and kept only when followNewPrinting() returns true. It has to be kept
    // for later: when the next printing comes, nothing else in these tests tells the store what
    // this one looked like.
    if (lm::followNewPrinting(store, book, printing))
        store.KeepOutline(joel, printing, lm::readOutline(book).pack());
    // Called in both cases and before any test reads the store, so that the tests look at the
    // finished work.
    store.Finish();
}

/// Of the first article, in a store of its own.
void highlightWord(CLMAnnotationStore& store, const QTemporaryDir& folder, std::int32_t word)
{
    // A failed QVERIFY by default only returns from the function in which it stands. The failure
    // is recorded, but the test that called this helper goes on; the same holds for the lambdas
    // below.
    QVERIFY(store.Open(folder.filePath("userdata.db3")));
    CLMBookMark highlight({joel, 1}, {word, word}, 0xFF);
    QVERIFY(store.UpdateBookmark(highlight));
}

} // namespace

// The slots are run one by one. A slot whose name ends in _data fills the table for the slot of
// the same name, which then runs once for each row and reads its values with QFETCH. Nothing is
// shared between the tests but the constant texts above: those with a store open a new one in a
// folder of their own.
class NewPrintingTest : public QObject
{
    Q_OBJECT

private slots:
    void notesStayAtTheirVerses()
    {
        // Declared before the store, here and in the other tests, because locals are destroyed in
        // reverse order: the store is gone before its folder is deleted.
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        const auto write = [&store](std::int32_t section, const char* name) {
            CLMNote note({joel, section}, "note");
            note.SetName(name);
            QVERIFY(store.UpdateNote(note));
        };
        // Shows the notes as "key: name" in the order in which the store gives them, which begins
        // with those that wait at -1.
        const auto notes = [&store] {
            QStringList places;
            for (const CLMNote& note : store.GetNotesInRange(joel))
                places += QStringLiteral("%1: %2").arg(note.GetSectionKey()).arg(note.GetName().c_str());
            return places.join(", ");
        };
        write(1, "verse 1");
        write(2, "verse 2");
        write(4, "verse 4");
        // The notes were written before any printing was known, so for "first" they still belong
        // to another one. After follow() none is left over, and since the keys were right already,
        // they don't change.
        QCOMPARE(store.GetMarksOfOtherPrintings(joel, "first").size(), 3u);
        follow(store, Printing({{0}, {1}, {2}, {3}, {4}}), "first");
        QVERIFY(store.GetMarksOfOtherPrintings(joel, "first").empty());
        QCOMPARE(notes(), "1: verse 1, 2: verse 2, 4: verse 4");
        // With a preface of one section, each key is another one's old key.
        follow(store, Printing({{0}, {0}, {1}, {2}, {3}, {4}}), "second");
        // Two sections now stand before verse 1, so each verse has a key one higher: 1 became 2, 2
        // became 3, and 4 became 5. Moving the notes one after another by key could take a note
        // twice, since the new key 2 is also the old key of verse 2.
        QCOMPARE(notes(), "2: verse 1, 3: verse 2, 5: verse 4");
        // Key 1 is the preface in this printing. The same printing is followed once more, so that
        // the new note is tied to it before the next one comes.
        write(1, "preface");
        follow(store, Printing({{0}, {0}, {1}, {2}, {3}, {4}}), "second");
        // What a printing lacks waits for the next one.
        follow(store, Printing({{0}, {1}, {2}, {3}}), "third");
        // The third printing has neither verse 4 nor a preface besides the book's own section, so
        // both notes wait at -1 instead of going to a neighbour.
        QCOMPARE(notes(), "-1: verse 4, -1: preface, 1: verse 1, 2: verse 2");
        follow(store, Printing({{0}, {1}, {2}, {3}, {4}}), "fourth");
        // Verse 4 is back and its note with it, though the printing just before didn't have it.
        // The preface is still lacking, and its note goes on waiting.
        QCOMPARE(notes(), "-1: preface, 1: verse 1, 2: verse 2, 4: verse 4");
    }

    void notesOnABookThatWasCopiedAnewNeedNoRoom()
    {
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        CLMNote note({joel, 2}, "note");
        QVERIFY(store.UpdateNote(note));
        follow(store, Printing(first), "first");
        // From here on the disk counts as full, for as long as this object lives. What the lambda
        // below finds must therefore be possible without room for new data.
        const FullDisk full(0);
        // Calls followNewPrinting() directly instead of follow(), so no outline is kept, and tells
        // the store first which printing is now open. The result says whether section 2 has notes
        // then.
        const auto isShown = [&store](const char* name, const Text& text) {
            store.SetPrinting(joel, name);
            lm::followNewPrinting(store, Printing(text), name);
            return store.GetSectionNotes(joel, 2);
        };
        QVERIFY(isShown("copy", first));
        // With one more section in front, verse 2 has the key 3. The note would have to be moved,
        // for which there is no room, and it must not be shown at key 2, which is now verse 1. The
        // copy with the old order shows it again afterwards.
        QVERIFY(!isShown("another", {{0}, {0}, first[1], first[2], first[3]}));
        QVERIFY(isShown("copy", first));
    }

    void notesStayInTheirPartOfTheBook()
    {
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        const Section start{0, "", "Introduction"};
        const Section end{0, "", "End"};
        // In this test, first and prayer are these headings and hide the texts of the same names
        // above.
        const Section first{0, "", "First Sermon"};
        const Section second{0, "", "Second Sermon"};
        const Section third{0, "", "Third Sermon"};
        const Section prayer{0, "", "Prayer"};
        const auto notes = [&store] {
            std::vector<std::int32_t> sections;
            for (const CLMNote& note : store.GetNotesInRange(joel))
                sections.push_back(note.GetSectionKey());
            return sections;
        };
        // With the printing below, 2 is the introduction to the first sermon, 5 the introduction
        // to the second, and 6 the end of the second. Introductions and ends have the same titles
        // in each sermon, so only the sermon above tells them apart.
        for (const std::int32_t section : {2, 5, 6}) {
            CLMNote note({joel, section}, "note");
            QVERIFY(store.UpdateNote(note));
        }
        follow(store, Printing({{0}, first, start, end, second, start, end, third, start, end}), "1");
        QCOMPARE(notes(), (std::vector{2, 5, 6}));
        // Three more sections in front move the first sermon to 4 and its introduction to 5. The
        // second sermon is at 7 and has a prayer at 8, so its introduction is at 9 and its end at
        // 10.
        follow(store, Printing({{0}, {0}, {0}, {0}, first, start, end, second, prayer, start, end, third, start, end}),
               "2");
        QCOMPARE(notes(), (std::vector{5, 9, 10}));
        // What is left out isn't that of the next sermon.
        follow(store, Printing({{0}, first, start, end, second, start, third, start, end}), "3");
        QCOMPARE(notes(), (std::vector{-1, 2, 5}));
        // Now the second sermon is gone with both of its notes. The introduction at 5 is that of
        // the third sermon and must not get the note that was at 5 before, though key and title
        // are the same.
        follow(store, Printing({{0}, first, start, end, third, start, end}), "4");
        QCOMPARE(notes(), (std::vector{-1, -1, 2}));
        // What GetNotePlaces() gives as the subject must be free of tabs.
        QCOMPARE(store.GetNotePlaces(joel).front().subject.find('\t'), std::string::npos);
    }

    /// In a commentary, an explanation and its parts may all be about the verse.
    void notesStayInTheirPartOfAVerse()
    {
        // Three sections are about verse 1 and two about verse 2, with the same default title.
        // Only their order within the verse is left to tell them apart.
        const lm::Sections first(Printing({{0, "", "Joel"}, {1}, {1}, {1}, {2}, {2}}));
        const lm::Sections second(
            Printing({{0, "", "Joel, Revised"}, {0, "", "New"}, {0, "", "Newer"}, {1}, {1}, {1}, {2}, {2}}));
        // The old sections 1 to 5 are at 3 to 7 behind the two new prefaces, hence key + 2. The
        // book's own section stays at 0, though its title was altered.
        for (const std::int32_t key : {0, 1, 2, 3, 4, 5})
            QCOMPARE(second.find(first.placeOf(key), key), std::optional(key ? key + 2 : 0));

        const lm::Sections days(Printing({{0}, {1, "", "January"}, {1, "", "January 1"}, {2}}));
        // Here a section comes in between two of the same verse, so counting within the verse
        // would give the new one. The title "January 1" decides: 2 goes to 3, and on the way back
        // 3 goes to 2.
        const lm::Sections more(Printing({{0}, {1, "", "January"}, {1, "", "New"}, {1, "", "January 1"}, {2}}));
        QCOMPARE(more.find(days.placeOf(2), 2), std::optional(3));
        QCOMPARE(days.find(more.placeOf(3), 3), std::optional(2));
    }

    /// The book, its chapter and its first verse have one address, two articles one title.
    void notesNeedNoPrefaceBeforeThem()
    {
        // The keys are 0 for the book, 1 for the preface, 2 and 3 for the two articles named
        // "Bank", 4 and 5 for two sections about verse 1, and 6 for verse 2.
        const auto printing = [](const char* preface) {
            const Section bank{0, "", "Bank"};
            return lm::Sections(Printing({{0}, {0, "", preface}, bank, bank, {1, "", "Joel"}, {1, "", "1"}, {2}}));
        };
        const lm::Sections first = printing("Preface to the First Edition");
        const lm::Sections second = printing("Preface to the Second Edition");
        // The preface before them has another title in the second printing, so none of these
        // sections may depend on having the same section in front. The two "Banks" must still come
        // out in their order and not both at one of them.
        for (const std::int32_t key : {2, 3, 4, 5})
            QCOMPARE(second.find(first.placeOf(key), key), std::optional(key));
    }

    /// Of the page that begins with the book's title, some books tell only the title.
    void notesStayInABookOfOnePage()
    {
        struct OnePage : Printing {
            using Printing::Printing;
            // The page has the sections 0 to 2, but asked about 0, the book answers with the title
            // alone. Whoever walks through the pages from 0 meets a range that is shorter than the
            // one that section 2 reports.
            KeyRange GetPageRange(std::int32_t key) const override { return {0, key == 0 ? 0 : 2}; }
            std::int32_t FindNextPageKey(std::int32_t) const override { return -1; }
        };
        const lm::Sections sections(OnePage({{0}, {0, "", "Grace"}, {0, "", "Hope"}}));
        QVERIFY(!sections.placeOf(2).empty());
        // The key passed along is 1 on purpose: the place of section 2 must be found by what it
        // says, not by the number that comes with it.
        QCOMPARE(sections.find(sections.placeOf(2), 1), std::optional(2));
    }

    void notesStayAtTitlesWrittenOtherwise()
    {
        // The Printing is a temporary, gone at the end of the return statement, so lm::Sections
        // has to have read what it needs by then.
        const auto titles = [](const char* one, const char* two, const char* three) {
            return lm::Sections(Printing({{0}, {0, "", one}, {0, "", two}, {0, "", three}}));
        };
        const lm::Sections old = titles("GRACE", "Hope", "Peace");
        const lm::Sections revised = titles("New", "Grace.", "Hope of Glory");
        // "GRACE" and "Grace." differ in case and punctuation only and are one title, in both
        // directions. "Hope" isn't found in "Hope of Glory": a title that merely begins alike is
        // another one.
        QCOMPARE(revised.find(old.placeOf(1), 1), std::optional(2));
        QCOMPARE(old.find(revised.placeOf(2), 2), std::optional(1));
        QVERIFY(!revised.find(old.placeOf(2), 2));
        QVERIFY(!titles("Grace", "Grace!", "***").find(old.placeOf(1), 1)); // which one?
        // Nothing is left of these titles without their punctuation. Two titles of which nothing
        // is left must not count as the same.
        QVERIFY(!titles("...", "", "").find(titles("***", "", "").placeOf(1), 1));
    }

    void linksFindTheirTopics()
    {
        const std::string preface = lm::subjectOf(Printing({{0}, {0}, {1}}), 1);
        const std::string verse = lm::subjectOf(Printing({{0}, {1}, {2}}), 2);
        // The two prefaces are at 1 and 2, and the verses 1 and 2 at 3 and 4. The old link to a
        // preface fits both, so the key that comes with it decides: from 1 it is section 1, from 4
        // it is section 2.
        const Printing present({{0}, {0}, {0}, {1}, {2}});
        QCOMPARE(lm::findSubject(present, preface, 1), std::optional(1));
        QCOMPARE(lm::findSubject(present, preface, 4), std::optional(2)); // the nearest
        // Only one section has verse 2, so the key that comes along doesn't matter. Where no
        // section has the verse, as below, there is no answer rather than the nearest one.
        QCOMPARE(lm::findSubject(present, verse, 2), std::optional(4));
        QVERIFY(!lm::findSubject(Printing({{0}, {1}}), verse, 2));
    }

    void wordsAreFoundAmongCorrectedOnes_data()
    {
        // Words are counted from 1: the beginning that both texts share has 11 words, so "Eighty"
        // is 12, "years" 15 and "me" 24.
        QTest::addColumn<int>("word");
        QTest::addColumn<QString>("there");
        QTest::newRow("one word for three") << 12 << "eighty-six"; // Eighty
        // "Eighty-six long" are two words where there were three, so "years" goes from 15 to 14.
        // The number alone would lead to the word behind it.
        QTest::newRow("new words before it") << 15 << "years";
        QTest::newRow("unaltered") << 4 << "bishop";
        QTest::newRow("gone") << 24 << "";
    }
    void wordsAreFoundAmongCorrectedOnes()
    {
        const std::string start = "Polycarp, the aged bishop of Smyrna, was asked to curse Christ. ";
        const lm::PageWords before(start + "Eighty and six years have I served him, and he has done me no wrong.");
        const lm::PageWords now(start + "Eighty-six long years have I served him. How can I blaspheme my King?");
        QFETCH(int, word);
        QFETCH(QString, there);
        // around() gives the word with its neighbours, and findAltered() looks for these in the
        // new text. The old number is passed too, and the search covers the whole page.
        const int found = now.findAltered(QString::fromStdString(before.around(word)), word, now.all());
        // value() gives an empty string for an index out of range, so a word that isn't found
        // compares equal to the empty cell of the row "gone". The case is ignored because
        // "Eighty-six" begins a sentence.
        QCOMPARE(now.words().value(found - 1).toLower(), there);
    }

    void passagesAreFoundInOtherWords_data()
    {
        QTest::addColumn<QString>("passage");
        QTest::addColumn<QString>("there");
        QTest::newRow("a part of a verse")
            << "I will fear no evil: for thou art with me; thy rod and thy staff they comfort me."
            << "I will fear no harm for you are with me Your rod and your staff comfort me";
        // The words "three hundred bishops" stand in the page twice, first as a heading. Only the
        // second time does "met" follow, and the passage must be found there, where more of it
        // fits.
        QTest::newRow("not its heading") << "Three hundred and eighteen bishops met"
                                         << "three hundred bishops met";
        QTest::newRow("gone") << "He maketh me to lie down in green pastures"
                              << "";
    }
    void passagesAreFoundInOtherWords()
    {
        const lm::PageWords now(
            std::string("Some three hundred bishops. At Nicaea, some three hundred bishops met. Even though I "
                        "walk through the valley, I will fear no harm, for you are with me. Your rod and your "
                        "staff comfort me."));
        QFETCH(QString, passage);
        QFETCH(QString, there);
        // The range that comes back counts from 1 and includes its last word. A negative first
        // word means that too little of the passage is there.
        const auto found = now.findMost(lm::PageWords(passage.toStdString()), now.all());
        // Joining the words drops the punctuation between them, which is why the expected text has
        // "harm for" and "me Your". Nothing found makes the length 0 and the text empty.
        QCOMPARE(now.words().mid(found.first - 1, found.first < 0 ? 0 : found.last - found.first + 1).join(u' '),
                 there);
    }

    void marksStayAtTheirWords_data()
    {
        QTest::addColumn<int>("from");
        QTest::addColumn<int>("to");
        QTest::addColumn<QString>("there");
        // Verse 1 has 17 words in the second text instead of 13, so verse 2 begins at 18 instead
        // of 14. The highlight and the bookmark move by four, although nothing in their own verse
        // was altered.
        QTest::newRow("behind the words that changed") << 14 << 16 << "18-20 18"; // Hear this ye
        QTest::newRow("before them") << 1 << 2 << "1-2 1";
        // The highlight ends with the last word of verse 1. It has to grow with the four words
        // that came in between, from 13 to 17, instead of keeping its length.
        QTest::newRow("around them") << 2 << 13 << "2-17 2";      // word … Pethuel
        // Verse 3 has new words. The highlight has nothing left to lie on and isn't shown, while
        // the bookmark goes to the first word of the verse: 17 words of verse 1 and 14 of verse 2
        // are before it, so that is 32.
        QTest::newRow("words that are gone") << 29 << 31 << "32"; // ye your children: the bookmark stays at the verse
    }
    void marksStayAtTheirWords()
    {
        QFETCH(int, from);
        QFETCH(int, to);
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        // The section is the first one of the page and not the verse, since positions count over
        // the page. The bookmark is put at the first word of the highlight.
        CLMBookMark highlight({joel, 1}, {from, to}, 0xFF);
        CLMBookMark bookmark({joel, 1}, from);
        QVERIFY(store.UpdateBookmark(highlight) && store.UpdateBookmark(bookmark));
        follow(store, Printing(first), "first");

        const Text second{{0},
                          {0},
                          {0},
                          {1, "The word of the LORD that came unto the prophet, even to Joel the son of Pethuel."},
                          {2, first[2].text},
                          {3, "Let others hear of these things, and theirs after them."}};
        // Two prefaces more make 3 the first section of the page, which is why the marks are
        // looked for there.
        follow(store, Printing(second), "second");
        QStringList places;
        for (const CLMBookMark& mark : store.GetBookmarks(joel, 3, 3))
            places += mark.IsHighlight() ? QStringLiteral("%1-%2").arg(mark.GetStart()).arg(mark.GetEnd())
                                         : QString::number(mark.GetWordPosition());
        QFETCH(QString, there);
        QCOMPARE(places.join(' '), there);
        // Also the highlight whose words are gone must still be in the store, even if it isn't on
        // the page.
        QCOMPARE(store.GetBookmarks(joel).size(), 2u);

        // Back in the old text, both marks have to be where they were made. A place found in
        // between, such as the start of a verse, must not have replaced the original one.
        follow(store, Printing(first), "first again");
        for (const CLMBookMark& mark : store.GetBookmarks(joel, 1, 1))
            QCOMPARE(mark.IsHighlight() ? mark.GetStart() : mark.GetWordPosition(), from);
        QCOMPARE(store.GetBookmarks(joel, 1, 1).size(), 2u);
    }

    /// In the list of them, below the name that the reader has chosen.
    void bookmarksSayWhereTheyAreNow_data()
    {
        QTest::addColumn<Text>("old");
        QTest::addColumn<Text>("revised");
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("now");
        // A new verse 2 comes in, so the words of the old verse 3 are in verse 4 now.
        const Text counted{
            {0}, first[1], {2, "A new verse, which nobody knew."}, {3, first[2].text}, {4, first[3].text}};
        // Only the number of the verse is renewed. The name of the book stays as it was written in
        // the bookmark, with its accent, though the title of the book here is "Joel".
        QTest::newRow("verse") << first << counted << "Joël 1:3"
                               << "Joël 1:4";
        // The number fits the old verse, but the text isn't just the name of a place, so the
        // reader's own words must be left alone.
        QTest::newRow("words of his own") << first << counted << "See Mark 1:3"
                                          << "See Mark 1:3";
        // The bookmark is in verse 3, and its text names verse 5. Since it didn't tell the
        // bookmark's place before, it isn't made to do so now.
        QTest::newRow("another verse") << first << counted << "Mark 1:5"
                                       << "Mark 1:5";
        const Section one{0, sowing, "Article 1"}, two{0, prayer, "Article 2"}, three{0, growing, "Article 3"};
        // The words of the old Article 3 stand under "Article 2" now, so the text follows the
        // words to the new title.
        QTest::newRow("article") << Text{{0}, one, two, three} << Text{{0}, one, {0, growing, "Article 2"}}
                                 << "Article 3"
                                 << "Article 2";
    }
    void bookmarksSayWhereTheyAreNow()
    {
        QFETCH(Text, old);
        QFETCH(Text, revised);
        QFETCH(QString, text);
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        const Printing book(old);
        // With verses, section 3 is on the page that begins with 1, and word 30 lies in its verse.
        // An article is a page by itself, so there the page is 3, and word 5 is enough.
        const std::int32_t page = book.GetPageRange(3).first;
        CLMBookMark bookmark({joel, page}, page == 3 ? 5 : 30);
        bookmark.SetName("Mine");
        bookmark.SetText(text.toStdString());
        QVERIFY(store.UpdateBookmark(bookmark));
        follow(store, book, "first");
        follow(store, Printing(revised), "second");
        const CLMBookMark now = store.GetBookmarks(joel).front();
        QCOMPARE(now.GetName(), "Mine");
        QTEST(QString::fromStdString(now.GetText()), "now");
    }

    /// The page is still before the reader's eyes when another edition has been copied over the open book.
    void marksStayWhoseBookCanNoLongerBeRead()
    {
        // Gives the same damaged page for any section, while the titles and verses still come from
        // the structure. The marks can't be compared with words of this page, so what was saved in
        // them has to do.
        class Overwritten : public Printing
        {
            using Printing::Printing;
            CLMMemBufPtr GetContent(const CLMLocation&, CLMPageRequest) const override
            {
                return std::make_shared<CLMMemBuf>("<p class='damage'>The text can't be read any further, not even "
                                                   "where somebody has marked his page near the very start of it.</p>");
            }
        };
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        // The saved text and verse are all that helps here: they say what was marked while the
        // page could still be read.
        CLMBookMark highlight({joel, 1}, {15, 16}, 0xFF);
        highlight.SetText("ye old");
        highlight.SetVerse(2);
        CLMBookMark bookmark({joel, 1}, 33);
        bookmark.SetName("Sunday");
        bookmark.SetVerse(3);
        QVERIFY(store.UpdateBookmark(highlight) && store.UpdateBookmark(bookmark));
        follow(store, Overwritten(first), "first");
        // Verse 1 begins with "Ye old", the very words of the highlight, so a search of the whole
        // page would stop at 1 and 2. Verse 1 has 3 words and verse 2 begins at 4, so "ye old" in
        // verse 2 is at 6 and 7.
        follow(store, Printing({{0}, {0}, {1, "Ye old ones."}, first[2], first[3]}), "second");
        const std::vector<CLMBookMark> marks = store.GetBookmarks(joel, 2, 2);
        QCOMPARE(marks.size(), 2u);
        QCOMPARE(marks[0].GetStart(), 6);
        QCOMPARE(marks[0].GetEnd(), 7);
        // The bookmark has a verse but no text, so it goes to the first word of verse 3: 3 words
        // of verse 1 and 14 of verse 2 are before it.
        QCOMPARE(marks[1].GetWordPosition(), 18);
    }

    /// The title of a psalm has the address of its first verse.
    void marksStayBelowTheTitleOfAPsalm()
    {
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        // Only the title "Title" makes IsHeading() true. The heading and the section behind it
        // both have verse 1, so the verse alone fits two sections.
        const Section title{1, "A Psalm of David.", "Title"};
        const Section verse{1, "Give ear to my words, O LORD, consider my meditation."};
        const Section next{2, "Hearken unto the voice of my cry."};
        CLMNote note({joel, 2}, "note");
        CLMBookMark highlight({joel, 1}, {6, 11}, 0xFF); // Give ear to my words
        QVERIFY(store.UpdateNote(note) && store.UpdateBookmark(highlight));
        follow(store, Printing({{0}, title, verse, next}), "first");
        // Taken while the marks are at their first places, so that they can be put back below as
        // if they had been made earlier.
        std::vector<CLMAnnotationStore::Mark> marks = store.GetMarksOfOtherPrintings(joel, {});
        // Title, verse and next verse are at 4, 5 and 6 now. The note on the words of the psalm
        // goes from 2 to 5 and not to the title at 4; the page begins at 4, and the highlight
        // keeps its word number, since the words of the page are the same.
        follow(store, Printing({{0}, {0}, {0}, {0}, title, verse, next}), "second");
        const auto stay = [&store] {
            const std::vector<CLMBookMark> highlights = store.GetBookmarks(joel, 4, 4);
            return store.GetNotesInRange(joel).front().GetSectionKey() == 5 && highlights.size() == 1 &&
                   highlights.front().GetStart() == 6;
        };
        QVERIFY(stay());
        // Older marks tell no more than the verse.
        for (CLMAnnotationStore::Mark& mark : marks) {
            // Cuts subject and surroundings down to the part that subjectIn() leaves. With the
            // outline of "first" emptied below as well, the second pass has to find the places
            // from the verse alone.
            mark.subject = lm::subjectIn(mark.subject);
            mark.around = lm::subjectIn(mark.around);
        }
        QVERIFY(store.PlaceMarks(marks, "first"));
        store.KeepOutline(joel, "first", {});
        store.Finish();
        const Printing second({{0}, {0}, {0}, {0}, title, verse, next});
        follow(store, second, "second");
        QVERIFY(stay());
        // Nor does a window that was closed.
        QCOMPARE(lm::findSubject(second, lm::subjectOf(Printing({{0}, title, verse}), 2), 2), std::optional(5));
    }

    void verseAfterVerseMayHaveTheSameWords()
    {
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        // Verse 1 has 3 words and the refrain begins at 4, so "his mercy endureth for ever" is 8
        // to 12.
        CLMBookMark highlight({joel, 1}, {8, 12}, 0xFF); // his mercy endureth for ever
        QVERIFY(store.UpdateBookmark(highlight));
        const char* const refrain = "O give thanks for his mercy endureth for ever.";
        follow(store, Printing({{0}, {1, "O give thanks."}, {2, refrain}, {3, refrain}}), "first");
        // Verse 3 still has the old refrain word for word, at 16 to 20. Verse 2 fits less well,
        // but it is the verse that was marked: "Give thanks because" are the words 4 to 6, so the
        // marked ones are 7 to 11.
        follow(store,
               Printing(
                   {{0}, {1, "O give thanks."}, {2, "Give thanks because his mercy endureth for ever."}, {3, refrain}}),
               "second");
        QCOMPARE(store.GetBookmarks(joel).front().GetStart(), 7);
        QCOMPARE(store.GetBookmarks(joel).front().GetEnd(), 11);
    }

    void marksStayAtTheirWordsWhateverTheirNumber_data()
    {
        QTest::addColumn<Text>("old");
        QTest::addColumn<int>("section");
        QTest::addColumn<Text>("revised");
        QTest::addColumn<int>("there");
        const char* const title = "A Psalm of David, when he fled from Absalom his son.";
        const char* const one = "LORD, how are they increased that trouble me! many are they that rise up against me.";
        const char* const two = "Many there be which say of my soul, There is no help for him in God. Selah.";
        const char* const three = "But thou, O LORD, art a shield for me; my glory, and the lifter up of mine head.";
        const char* const other = "I laid me down and slept; I awaked; for the LORD sustained me, and all was well.";
        const Text psalm{{0}, {1, one}, {2, two}, {3, three}};
        // The title counts as verse 1 and the rest moves up by one. The words of the old verse 2
        // are in verse 3, so the words win over the verse number.
        QTest::newRow("a title is a verse") << psalm << 2 << Text{{0}, {1, title}, {2, one}, {3, two}, {4, three}} << 3;
        // As above, but the first word is gone too: one + 6 skips "LORD, ". The text must be found
        // although it isn't quite the same.
        QTest::newRow("and a word another") << psalm << 1 << Text{{0}, {1, title}, {2, one + 6}, {3, two}} << 2;
        // Verse 3 has other words, and the old ones are nowhere else. Then the verse number is
        // what counts, and the note stays.
        QTest::newRow("its verse has other words") << psalm << 3 << Text{{0}, {1, one}, {2, two}, {3, other}} << 3;
        const Text chapters{{0}, {0, one, "Chapter 1"}, {0, two, "Chapter 2"}, {0, three, "Chapter 3"}};
        QTest::newRow("a new chapter in front")
            << chapters << 2
            << Text{{0}, {0, other, "Chapter 1"}, {0, one, "Chapter 2"}, {0, two, "Chapter 3"}, {0, three, "Chapter 4"}}
            << 3;
        QTest::newRow("chapters with names")
            << chapters << 3
            << Text{{0}, {0, one, "Chapter 1: On Foes"}, {0, two, "Chapter 2: On Help"}, {0, three, "On the Shield"}}
            << 3;
        // one + 14 skips "LORD, how are", the first three words. The marked word is the seventh of
        // the verse, "trouble", and becomes the fourth.
        QTest::newRow("its first words are gone")
            << Text{{0}, {1, "See Salem, its king."}, {2, one}, {3, two}} << 2
            << Text{{0}, {1, "See Salem, its king."}, {2, one + 14}, {3, two}} << 2;
        const auto letter = [](const char* words) {
            // A deque doesn't move its strings when it grows, so the pointers handed out stay
            // valid. It is static because the rows are read after this function has returned.
            static std::deque<std::string> letters;
            return letters.emplace_back("Grace be unto you, and peace, from God our Father. " + std::string(words))
                .c_str();
        };
        const char *const joy = letter(two), *const help = letter(three), *const rest = letter(other);
        // The greeting is the same in each letter, and the titles count. A letter in front shifts
        // the others by one: the words behind the greeting have to show that the old Letter 1 is
        // Letter 2 now.
        QTest::newRow("letters that begin alike")
            << Text{{0}, {0, joy, "Letter 1"}, {0, help, "Letter 2"}, {0, "Amen.", "End"}} << 1
            << Text{{0}, {0, rest, "Letter 1"}, {0, joy, "Letter 2"}, {0, help, "Letter 3"}, {0, "Amen.", "End"}} << 2;
        // The answers are short and mostly made of the question, and the number in the text agrees
        // with the title of the wrong one. Only the last few words tell that the answer to
        // question 2 belongs to question 3 now.
        QTest::newRow("short answers below their numbers")
            << Text{{0},
                    {0, "Question 1 What is this? It is Joy to the poor.", "Question 1"},
                    {0, "Question 2 What is this? It is bread for the hungry.", "Question 2"},
                    {0, "Question 3 What is this? It is a light on the way.", "Question 3"}}
            << 2
            << Text{{0},
                    {0, "Question 1 What is this? It is water and wine at table.", "Question 1"},
                    {0, "Question 2 What is this? It is Joy to the poor.", "Question 2"},
                    {0, "Question 3 What is this? It is bread for the hungry.", "Question 3"},
                    {0, "Question 4 What is this? It is a light on the way.", "Question 4"}}
            << 3;
        const Text refrain{{0}, {1, one}, {2, two}, {3, one}, {4, three}};
        // The words of verse 1 are gone from there but still stand in verse 3, where they stood
        // before, too. Verse 3 is what it always was, so the note on verse 1 stays at 1 instead of
        // going to its copy.
        QTest::newRow("a refrain stays") << refrain << 1 << Text{{0}, {1, other}, {2, two}, {3, one}, {4, three}} << 1;
    }
    void marksStayAtTheirWordsWhateverTheirNumber()
    {
        QFETCH(Text, old);
        QFETCH(int, section);
        QFETCH(Text, revised);
        QFETCH(int, there);
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        const Printing first(old);
        const Printing second(revised);
        // Gives the position of a section's first word on its page: 1 and the number of words in
        // the sections before it on that page. For a section that is a page by itself, this is 1.
        const auto wordOf = [](const Text& text, const Printing& printing, std::int32_t key) {
            int words = 1;
            for (std::int32_t before = printing.GetPageRange(key).first; before < key; ++before)
                words += int(QString(text[std::size_t(before)].text).split(u' ').size());
            return words;
        };
        CLMNote note({joel, section}, "note");
        // The seventh word of the section, so that the marks are well inside it and must be found
        // by counting over the page.
        const std::int32_t word = wordOf(old, first, section) + 6;
        CLMBookMark highlight({joel, first.GetPageRange(section).first}, {word, word + 1}, 0xFF);
        CLMBookMark bookmark({joel, first.GetPageRange(section).first}, word);
        QVERIFY(store.UpdateNote(note) && store.UpdateBookmark(highlight) && store.UpdateBookmark(bookmark));
        follow(store, first, "first");
        follow(store, second, "second");
        QCOMPARE(store.GetNotesInRange(joel).front().GetSectionKey(), there);
        const std::int32_t start = wordOf(revised, second, there);
        for (const CLMBookMark& mark : store.GetBookmarks(joel, 0)) {
            QCOMPARE(mark.GetSectionKey(), second.GetPageRange(there).first);
            const std::int32_t now = mark.IsHighlight() ? mark.GetStart() : mark.GetWordPosition();
            // Allows the word to be up to seven behind the start, since words may have been lost
            // or have come in. What matters is that the marks are in the same section as the note.
            QVERIFY2(now >= start && now <= start + 7,
                     qPrintable(QString("%1 in a verse from %2").arg(now).arg(start)));
            if (mark.IsHighlight()) // in the list of them
                QCOMPARE(QString::fromStdString(mark.GetName()), second.GetTitle(there));
        }
        follow(store, first, "first again");
        // The note has to be back at its first section, whatever the second printing did to the
        // numbers.
        QCOMPARE(store.GetNotesInRange(joel).front().GetSectionKey(), section);
    }

    void aHeadwordStaysMarkedWhenAnotherWordFollowsIt()
    {
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        highlightWord(store, folder, 1);
        follow(store, Printing({{0}, {0, "Church : an old house of prayer", "Church"}}), "first");
        follow(store, Printing({{0}, {0, "Church noun : an old house of prayer", "Church"}}), "second");
        // A new word right behind the headword must not shift the mark: the word itself is still
        // the first. The third printing puts even more behind it, and the old neighbour "an old
        // house" is then far away.
        QCOMPARE(store.GetBookmarks(joel, 1).front().GetStart(), 1);
        // Not the word that now stands before the others.
        follow(store, Printing({{0}, {0, "Church See also Chapel and Altar. An old house of prayer", "Church"}}),
               "third");
        QCOMPARE(store.GetBookmarks(joel, 1).front().GetStart(), 1);
    }

    void aWordOfAListStaysMarkedWhereLinesLikeItsOwnComeIn()
    {
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        // The ninth word is "Marriage": "Aaron Lineage of Ex 6 16 to 20" are eight, as numbers in
        // the text count as words.
        highlightWord(store, folder, 9);
        const Section former{0, "Aaron Lineage of Ex 6 16 to 20. Marriage of Ex 6 23. Children of Ex 6 25.", "Aaron"};
        // "Wife of Ex 6 23" has the same words behind it as the marked "Marriage of Ex 6 23" and
        // now stands at 9. The five new words move the marked one from 9 to 14.
        const Section wife{
            0, "Aaron Lineage of Ex 6 16 to 20. Wife of Ex 6 23. Marriage of Ex 6 23. Children of Ex 6 25.", "Aaron"};
        follow(store, Printing({{0}, former}), "first");
        follow(store, Printing({{0}, wife}), "second");
        QCOMPARE(store.GetBookmarks(joel, 1).front().GetStart(), 14);
        follow(store, Printing({{0}, former}), "third");
        QCOMPARE(store.GetBookmarks(joel, 1).front().GetStart(), 9);
    }

    void aHeadwordStaysMarkedBetweenNewArticlesAndWords()
    {
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        // The article "Faith" has 9 words, so 10 is the headword "Healing". The articles have
        // verses, so they share one page.
        highlightWord(store, folder, 10);
        const Section faith{1, "Faith It is the substance of things hoped for.", "Faith"};
        const Section glory{2, "Glory The heavens declare it, and the firmament.", "Glory"};
        const auto healing = [](const char* text) { return Section{3, text, "Healing"}; };
        follow(store, Printing({{0}, faith, healing("Healing Be strong, fear not: he will come.")}), "first");
        int number = 0;
        for (const char* const text :
             {"Healing Now be strong, fear not: he will come.",
              "Healing See also what is said of medicine. Be strong, fear not: he will come."}) {
            // "Glory" adds 8 words in front, which makes the headword 18. In the second text, the
            // old words behind the headword follow only after a whole sentence; the mark still
            // belongs to the headword.
            follow(store, Printing({{0}, faith, glory, healing(text)}), std::to_string(++number));
            QCOMPARE(store.GetBookmarks(joel, 1, 3).size(), 1u);
            QCOMPARE(store.GetBookmarks(joel, 1, 3).front().GetStart(), 18);
        }
    }

    void aWordThatIsSpeltAnewFarBehindStaysMarked()
    {
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        CLMBookMark highlight({joel, 1}, {5, 5}, 0xFF);
        QVERIFY(store.UpdateBookmark(highlight));
        // Twenty times three words make 60, so "Savior", the fifth of its sentence, is at 65. It
        // is looked for far from its old place and in another spelling, with only its neighbours
        // unaltered.
        const std::string before = QString("Another new word. ").repeated(20).toStdString();
        const std::string revised = before + "He is the only Savior of all men, and their friend.";
        follow(store, Printing({{0}, {0, "He is the only Saviour of all men, and their friend.", "Grace"}}), "first");
        follow(store, Printing({{0}, {0, revised.c_str(), "Grace"}}), "second");
        QCOMPARE(store.GetBookmarks(joel, 1).size(), 1u);
        QCOMPARE(store.GetBookmarks(joel, 1).front().GetStart(), 65);
    }

    void marksStayInTheirPart_data()
    {
        QTest::addColumn<Text>("revised");
        QTest::addColumn<int>("there");
        const auto sermon = [](const char* name, const char* words) {
            return Text{{0, "", name, 1}, {0, words, "Text", 2}, {0, prayer, "Prayer", 2}};
        };
        const Text sower = sermon("The Sower", sowing);
        const Text vine = sermon("The Vine", growing);
        const Text other = sermon("The Door", "I am the door: by me if any man enter in, he shall be saved.");
        const auto book = [](const Text& first, const Text& second) {
            Text all{{0}};
            all.insert(all.end(), first.begin(), first.end());
            all.insert(all.end(), second.begin(), second.end());
            return all;
        };
        // In the old book, the prayers are at 3 and 6 with the same title and words. The note is
        // on the one of "The Sower", so the sermon above decides.
        QTest::newRow("as before") << book(sower, vine) << 3;
        QTest::newRow("in another place") << book(vine, sower) << 6;
        // "The Sower" is gone and another sermon has its place. The same prayer still stands at 3
        // and 6, but below other sermons, so the note waits.
        QTest::newRow("another in its place") << book(other, vine) << -1;
        QTest::newRow("before the text")
            << book({{0, "", "The Sower", 1}, {0, prayer, "Prayer", 2}, {0, sowing, "Text", 2}}, vine) << 2;
        // Static, since the row holds a pointer into it. Text and prayer are one section under the
        // name of the sermon here, and the note on the prayer goes to this section.
        static const std::string whole = std::string(sowing) + ' ' + prayer;
        QTest::newRow("without parts") << book({{0, whole.c_str(), "The Sower", 1}}, vine) << 1;
    }
    /// Each sermon ends with one prayer.
    void marksStayInTheirPart()
    {
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        const Printing old({{0},
                            {0, "", "The Sower", 1},
                            {0, sowing, "Text", 2},
                            {0, prayer, "Prayer", 2},
                            {0, "", "The Vine", 1},
                            {0, growing, "Text", 2},
                            {0, prayer, "Prayer", 2}});
        CLMNote note({joel, 3}, "note");
        CLMBookMark highlight({joel, 3}, {3, 5}, 0xFF);
        QVERIFY(store.UpdateNote(note) && store.UpdateBookmark(highlight));
        follow(store, old, "first");
        QFETCH(Text, revised);
        QFETCH(int, there);
        follow(store, Printing(revised), "second");
        QCOMPARE(store.GetNotesInRange(joel).front().GetSectionKey(), there);
        QCOMPARE(store.GetBookmarks(joel).front().GetSectionKey(), there);
        // Whatever came in between, waiting or joined to another section, the note and the
        // highlight return to the prayer at 3.
        follow(store, old, "first again");
        QCOMPARE(store.GetNotesInRange(joel).front().GetSectionKey(), 3);
        QCOMPARE(store.GetBookmarks(joel).front().GetStart(), 3);
    }

    void headingsAreWhereTheirPartsAre_data()
    {
        QTest::addColumn<Text>("revised");
        QTest::addColumn<int>("there");
        const auto part = [](const char* name, std::initializer_list<int> letters) {
            Text part{{0, "", name, 1}};
            for (const int letter : letters)
                part.push_back({0, sentences[letter], "Letter", 2});
            return part;
        };
        const auto book = [](std::initializer_list<Text> parts) {
            Text all{{0}};
            for (const Text& part : parts)
                all.insert(all.end(), part.begin(), part.end());
            return all;
        };
        // The heading itself has no words, so what it is about shows only in the letters below it.
        // In the old book "1861" is at 1 with the first three sentences, and "1862" at 5 with the
        // others.
        QTest::newRow("as before") << book({part("1861", {0, 1, 2}), part("1862", {3, 4, 5})}) << 1;
        // No heading has the old name, and the one at the old key 1 has the letters of the other
        // year. The letters of 1861 are below "From Ashby" at 5, so the note goes there.
        QTest::newRow("with another name") << book({part("1860", {3, 4, 5}), part("From Ashby", {0, 1, 2})}) << 5;
        // The letters of 1861 are spread over three parts, one in each. No heading can stand for
        // the year, so the note waits.
        QTest::newRow("sorted otherwise")
            << book({part("To Mary", {0, 3}), part("To Henry", {1, 4}), part("To John", {2, 5})}) << -1;
        static const std::string whole = std::string(sentences[0]) + ' ' + sentences[1] + ' ' + sentences[2];
        QTest::newRow("without parts") << book({{{0, whole.c_str(), "1861", 1}}, part("1862", {3, 4, 5})}) << 1;
        QTest::newRow("as one text") << book({{{0, whole.c_str(), "A year at home", 1}}, part("1862", {3, 4, 5})}) << 1;
    }
    void headingsAreWhereTheirPartsAre()
    {
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        CLMNote note({joel, 1}, "on the year");
        QVERIFY(store.UpdateNote(note));
        Text old{{0}};
        // Puts a heading before the letters 0 and 3, so that the book has two years of three
        // letters each.
        for (int letter = 0; letter < int(std::size(sentences)); ++letter) {
            if (letter % 3 == 0)
                old.push_back({0, "", letter ? "1862" : "1861", 1});
            old.push_back({0, sentences[letter], "Letter", 2});
        }
        follow(store, Printing(old, ebcDictionaries), "first");
        QFETCH(Text, revised);
        QFETCH(int, there);
        follow(store, Printing(revised, ebcDictionaries), "second");
        QCOMPARE(store.GetNotesInRange(joel, -1, 10).front().GetSectionKey(), there);
    }

    /// Each edition changes little; the first one and the last hardly have anything in common.
    void notesGoFromEditionToEdition()
    {
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        CLMNote note({joel, 1}, "note");
        QVERIFY(store.UpdateNote(note));
        const std::string first = std::string(sowing) + ' ' + growing;
        const std::string second = std::string(growing) + ' ' + prayer;
        // From one edition to the next, something stays: first the title and half of the text,
        // then the whole text, then the prayer as half of the text. The first and the last share
        // neither title nor words, so the note can arrive only step by step.
        const std::pair<const char*, const char*> editions[] = {{"Harvest", first.c_str()},
                                                                {"Harvest", second.c_str()},
                                                                {"Thanksgiving", second.c_str()},
                                                                {"Autumn", prayer}};
        for (const auto& [title, text] : editions) {
            const Text book{{0}, {0, text, title}, {0, sentences[0], "One"}, {0, sentences[1], "Two"}};
            // Title and text together are the name of the printing, so each edition has its own
            // and counts as new.
            follow(store, Printing(book, ebcDictionaries), std::string(title) + text);
            QCOMPARE(store.GetNotesInRange(joel, -1, 10).front().GetSectionKey(), 1);
        }
    }

    void notesFollowNoWordsThatArentTheirs_data()
    {
        QTest::addColumn<Text>("old");
        QTest::addColumn<Text>("revised");
        const Section heading{0, "Part 1", "Part 1"};
        const Section praise{0, "Praise ye the LORD. Praise God in his sanctuary.", "Chapter 1"};
        const Section noise{0, "Make a joyful noise unto the LORD, all ye lands.", "Chapter 2"};
        const Section preface{0, "What stands here was written down by friends.", "Introduction"};
        // An introduction comes in right behind the heading "Part 1". The note on the heading must
        // not slip to it, nor to the chapter that stood behind the heading before.
        QTest::newRow("behind a heading")
            << Text{{0}, heading, praise, noise} << Text{{0}, heading, preface, praise, noise};
        const Section levite{0, "A Levite who returned with Shenew.", "Amasai"};
        const Section other{0, "A Levite who returned with Justmay.", "Amzi"};
        const Section town{0, "A town of Judah.", "Anab"};
        // "Praise" is left out. Its note must not go to the neighbour, and the two short articles,
        // which differ in one word, must keep theirs apart.
        QTest::newRow("behind a short one")
            << Text{{0}, other, town, levite, praise, noise} << Text{{0}, other, town, levite, noise};
        const Section outline{0, "Here is the praise of God, and the joy of all the lands.", "Outline"};
        const Section both{0,
                           "Here is the praise of God, and the joy of all the lands. Praise ye the LORD. Praise God in "
                           "his sanctuary.",
                           "Praise"};
        // In the revised book, the section "Praise" begins with the words of the old outline and
        // goes on with its own. The note on the outline must not follow its words there, because
        // the section is that of another note by its title.
        const Section named{0, praise.text, "Praise"};
        QTest::newRow("of another note") << Text{{0}, outline, named, noise} << Text{{0}, both, noise};
    }
    /// Each one stays at its title.
    void notesFollowNoWordsThatArentTheirs()
    {
        QFETCH(Text, old);
        QFETCH(Text, revised);
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        // Each section but the book's own gets a note whose text is the title, so that it can be
        // seen below which note is where.
        for (std::int32_t key = 1; key < std::int32_t(old.size()); ++key) {
            CLMNote note({joel, key}, old[std::size_t(key)].title);
            QVERIFY(store.UpdateNote(note));
        }
        follow(store, Printing(old, ebcDictionaries), "first");
        follow(store, Printing(revised, ebcDictionaries), "second");
        std::set<std::string> stayed;
        for (const CLMNote& note : store.GetNotesInRange(joel, 1, 10)) {
            // Wherever a note is shown, the section must have the title that the note was made at.
            QCOMPARE(note.GetText(), revised[std::size_t(note.GetSectionKey())].title);
            stayed.insert(note.GetText());
        }
        // The other direction: a note is shown exactly when the revised book still has its title.
        // So notes may neither go astray nor be left waiting without need.
        for (const Section& section : old | std::views::drop(1)) {
            const auto isIt = [&](const Section& now) { return std::string(now.title) == section.title; };
            QCOMPARE(stayed.contains(section.title), std::ranges::any_of(revised, isIt));
        }
    }

    void notesOnWhatIsLeftOutDontGoToTheNextSections_data()
    {
        QTest::addColumn<Text>("old");
        const char* const praise = "Oh that men would praise the LORD for his goodness and his works!";
        const char* const led = "And he led them forth by the right way to a city there.";
        const char* const soul =
            "For he satisfieth the longing soul, and filleth the hungry soul with goodness, such as sit "
            "in darkness and in the shadow of death, being bound in affliction and iron.";
        const char* const gates = "For he hath broken the gates of brass, and cut the bars of iron in sunder.";
        QTest::newRow("a short one") << Text{{0}, {1, led}, {2, "See Basin."}, {3, soul}, {4, gates}};
        // The first verse ends with the very words of the one that is left out, so the end of
        // verse 1 could be taken for it.
        QTest::newRow("as the end before")
            << Text{{0}, {1, "Of Vessels in the Temple: See Basin."}, {2, "See Basin."}, {3, soul}, {4, gates}};
        // The refrain stands in verse 2 and verse 4. When verse 2 is left out, the same words are
        // still there, but they are verse 4 as before.
        QTest::newRow("a refrain") << Text{{0}, {1, led}, {2, praise}, {3, soul}, {4, praise}, {5, gates}};
    }
    void notesOnWhatIsLeftOutDontGoToTheNextSections()
    {
        QFETCH(Text, old);
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        CLMNote note({joel, 2}, "note");
        QVERIFY(store.UpdateNote(note));
        follow(store, Printing(old), "first");
        Text shorter = old;
        // Section 0 is the book, so this takes out verse 2. The others keep their verse numbers,
        // but their keys go down by one: key 2 is verse 3 then.
        shorter.erase(shorter.begin() + 2);
        follow(store, Printing(shorter), "second");
        QCOMPARE(store.GetNotesInRange(joel, -1, -1).size(), 1u);
        follow(store, Printing(old), "first again");
        QCOMPARE(store.GetNotesInRange(joel).front().GetSectionKey(), 2);
    }

    void whatTakesThePlaceOfAPartDoesntGetItsNotes_data()
    {
        QTest::addColumn<QStringList>("titles");
        QTest::newRow("numbered") << QStringList{"Stanza 1", "Stanza 2", "Stanza 3"};
        QTest::newRow("named as in each service") << QStringList{"Collect", "Gospel", "Epistle"};
    }
    void whatTakesThePlaceOfAPartDoesntGetItsNotes()
    {
        QFETCH(QStringList, titles);
        std::vector<QByteArray> names;
        for (const QString& title : titles)
            names.push_back(title.toUtf8());
        // Makes two parts of three sections, at 1 and 5. The first part gets the texts that are
        // passed, the second always the last three sentences. The titles are pointers into names,
        // which lives longer than the books.
        const auto makeBook = [&](std::array<const char*, 3> texts) {
            Text text{{0}};
            for (const char* const part : {"First", "Second"}) {
                text.push_back({0, "", part, 1});
                for (std::size_t i = 0; i < 3; ++i)
                    text.push_back({0, part[0] == 'F' ? texts[i] : sentences[i + 3], names[i].constData(), 2});
            }
            return Printing(text, ebcOtherBooks);
        };
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        CLMNote note({joel, 3}, "note");
        QVERIFY(store.UpdateNote(note));
        follow(store, makeBook({sentences[0], sentences[1], sentences[2]}), "first");
        // Only the second section of the first part has a new text, between two that are the same.
        // So it is another text in its place, and the note waits in spite of the title.
        follow(store, makeBook({sentences[0], sowing, sentences[2]}), "second");
        QCOMPARE(store.GetNotesInRange(joel, -1, -1).size(), 1u);
        follow(store, makeBook({growing, sowing, prayer}), "translated anew");
        follow(store, makeBook({sentences[0], sentences[1], sentences[2]}), "first again");
        QCOMPARE(store.GetNotesInRange(joel).front().GetSectionKey(), 3);
        // Now the whole first part has other words. Where the neighbours are new as well, the
        // section was revised with them, so its title and place are enough and the note is shown
        // at 3.
        follow(store, makeBook({growing, sowing, prayer}), "translated anew");
        QCOMPARE(store.GetNotesInRange(joel).front().GetSectionKey(), 3);
    }

    /// Two publishers gave their books one number, and the reader puts now the one and now the other into his library.
    void notesWaitForTheirBookWhileAnotherHasItsNumber()
    {
        const auto print = [](const char* title, std::array<const char*, 3> texts) {
            return Printing({{0}, {0, texts[0], "Preface"}, {0, texts[1], "Chapter 1"}, {0, texts[2], "Chapter 2"}},
                            ebcOtherBooks, title);
        };
        const Printing letters = print("Letters", {sentences[0], sentences[1], sentences[2]});
        const Printing parables = print("Parables", {sowing, growing, prayer});
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        const auto write = [&store](const char* name) {
            for (const std::int32_t section : {1, 2}) {
                CLMNote note({joel, section}, "note");
                note.SetName(name);
                QVERIFY(store.UpdateNote(note));
            }
            CLMBookMark bookmark({joel, 2}, 2);
            bookmark.SetName(name);
            QVERIFY(store.UpdateBookmark(bookmark));
        };
        const auto shown = [&store] {
            std::set<std::string> names;
            for (const CLMNote& note : store.GetNotesInRange(joel, 0))
                names.insert(note.GetName());
            for (const CLMBookMark& mark : store.GetBookmarks(joel, 0))
                names.insert(mark.GetName());
            return names;
        };
        write("letters");
        follow(store, letters, "letters");
        follow(store, parables, "parables");
        // The chapters have the same titles in both books, and the keys are the same too. Still,
        // none of the notes from the letters may be shown in the parables.
        QCOMPARE(shown(), std::set<std::string>());
        write("parables");
        follow(store, parables, "parables");
        // The name of the printing is new, so the notes aren't found by the name. The words have
        // to show that this is the book of the first notes and not that of the second ones.
        follow(store, letters, "letters, copied back");
        QCOMPARE(shown(), std::set<std::string>{"letters"});
        QCOMPARE(store.GetNotesInRange(joel, 0).size(), 2u);
        // A new title alone doesn't make it another book, since the words are the same.
        follow(store, print("Letters Home", {sentences[0], sentences[1], sentences[2]}), "a new edition");
        QCOMPARE(shown(), std::set<std::string>{"letters"});
    }

    /// A catechism gets one commandment more, and the others count on.
    void notesGoWithTheirWordsWhereTheirTitleIsAnothersNow()
    {
        const char* const titles[]{"The First Commandment", "The Second Commandment", "The Third Commandment",
                                   "The Fourth Commandment"};
        using Rule = std::pair<const char*, const char*>;
        const Rule gods{"Thou shalt have no other gods before me.",
                        "We should fear, love, and trust in God above all things."};
        const Rule image{"Thou shalt not make unto thee any graven image.",
                         "We should fear and love God that we may worship Him as His Word bids us."};
        const Rule name{"Thou shalt not take the name of the Lord thy God in vain.",
                        "We should fear and love God that we may not curse, swear, lie, or deceive by His name."};
        const Rule day{"Thou shalt sanctify the holy day.",
                       "We should fear and love God that we may not despise preaching and His Word."};
        const auto makeBook = [&](const std::vector<Rule>& rules) {
            Text text{{0}};
            for (std::size_t i = 0; i < rules.size(); ++i) {
                text.push_back({0, rules[i].first, titles[i], 1});
                text.push_back({0, rules[i].second, "What does this mean?", 2});
            }
            return Printing(text, ebcOtherBooks);
        };
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        // In the first book, 3 is "The Second Commandment" about the name and 4 its explanation.
        // One rule more in between makes it the third one, at 5 and 6, while the old title now
        // stands above the rule about images at 3.
        for (const std::int32_t section : {3, 4}) {
            CLMNote note({joel, section}, "note");
            QVERIFY(store.UpdateNote(note));
        }
        follow(store, makeBook({gods, name, day}), "first");
        follow(store, makeBook({gods, image, name, day}), "second");
        QCOMPARE(store.GetNotesInRange(joel).front().GetSectionKey(), 5);
        QCOMPARE(store.GetNotesInRange(joel).back().GetSectionKey(), 6);
    }

    /// Where everything was translated anew, the preface was, too.
    void notesDontGoToANewPreface_data()
    {
        QTest::addColumn<bool>("isAllNew");
        QTest::addColumn<int>("there");
        QTest::newRow("before the same chapters") << false << -1;
        QTest::newRow("before new ones") << true << 1;
    }
    void notesDontGoToANewPreface()
    {
        std::string old, now;
        // Sixty words in each foreword, with none in common, so only title and place connect them.
        for (int i = 0; i < 60; ++i) {
            old += "alpha" + std::to_string(i) + ' ';
            now += "omega" + std::to_string(i) + ' ';
        }
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        CLMNote note({joel, 1}, "note");
        QVERIFY(store.UpdateNote(note));
        const auto makeBook = [](const std::string& foreword, std::array<const char*, 3> texts) {
            return Printing({{0},
                             {0, foreword.c_str(), "Foreword"},
                             {0, texts[0], "Of Bread"},
                             {0, texts[1], "Of Rain"},
                             {0, texts[2], "Of Bells"}},
                            ebcOtherBooks);
        };
        const std::array same{sentences[0], sentences[1], sentences[2]};
        follow(store, makeBook(old, same), "first");
        QFETCH(bool, isAllNew);
        QFETCH(int, there);
        // With the same chapters, the foreword alone is new and counts as another one: the note
        // waits. With new chapters, everything was reworded, and the foreword is taken for the old
        // one. The titles are the same in both cases.
        follow(store, makeBook(now, isAllNew ? std::array{sowing, growing, prayer} : same), "second");
        QCOMPARE(store.GetNotesInRange(joel, -1, 10).front().GetSectionKey(), there);
    }

    /// The others were revised.
    void notesDontGoToAnotherSermonWithTheSameNumber()
    {
        const auto write = [](const std::string& word, int revised) {
            std::string text;
            for (int i = 0; i < 70; ++i)
                text += (i % 9 < revised ? "new" : word) + std::to_string(i) + ' ';
            return text;
        };
        const auto follows = [](CLMAnnotationStore& store, const std::array<std::string, 4>& texts) {
            const char* const titles[]{"Sermon I", "Sermon II", "Sermon III", "Sermon IV"};
            Text book{{0}, {0, "", "Volume 1", 1}};
            for (std::size_t i = 0; i < texts.size(); ++i)
                book.push_back({0, texts[i].c_str(), titles[i], 2});
            follow(store, Printing(book, ebcOtherBooks), texts[1]);
        };
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        CLMNote note({joel, 3}, "note");
        QVERIFY(store.UpdateNote(note));
        follows(store, {write("faith", 0), write("hope", 0), write("love", 0), write("joy", 0)});
        // Sermon II is at 3, behind the book and the volume. It has none of its old words, while
        // the sermons around it were altered only a little. So the others show how much a revision
        // changes, and this one is no revision.
        follows(store, {write("faith", 1), write("fear", 0), write("love", 1), write("joy", 1)});
        QCOMPARE(store.GetNotesInRange(joel, -1, 10).front().GetSectionKey(), -1);
    }

    void notesDontGoToTheNewLessons_data()
    {
        QTest::addColumn<QStringList>("titles");
        QTest::addColumn<int>("words");
        QTest::addColumn<int>("kept"); // each second or third one
        QStringList numbers;
        for (int lesson = 1; lesson <= 12; ++lesson)
            numbers += "Lesson " + QString::number(lesson);
        QTest::newRow("a Sunday school's book for the next year") << numbers << 40 << 3;
        QTest::newRow("sermons on the days of the next one")
            << QStringList{"Advent",     "Christmas", "Epiphany",   "Ash Wednesday", "Palm Sunday", "Good Friday",
                           "Easter Day", "Ascension", "Whitsunday", "Trinity",       "Harvest",     "All Saints"}
            << 60 << 2;
    }
    void notesDontGoToTheNewLessons()
    {
        QFETCH(const QStringList, titles);
        QFETCH(const int, words);
        QFETCH(const int, kept);
        const int lessons = int(titles.size());
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        for (int section = 1; section <= 2 * lessons; ++section) {
            CLMNote note({joel, section}, "note");
            QVERIFY(store.UpdateNote(note));
        }
        std::deque<std::string> texts;
        for (const char* const year : {"sower", "vine"}) {
            Text book{{0}};
            for (int lesson = 1; lesson <= lessons; ++lesson) {
                std::string text;
                for (int i = 0; i < words; ++i)
                    text += (i % 2 ? lesson % kept ? year : "leaven" : "child") +
                            std::to_string(i % 2 ? i * lesson : i) + ' ';
                texts.push_back(text);
                texts.push_back(titles[lesson - 1].toStdString());
                book.push_back({0, "", texts.back().c_str(), 1});
                // The title was pushed last and the text before it, so the text is the second from
                // the end. Both stay in the deque for as long as the books need them.
                book.push_back({0, texts.end()[-2].c_str(), "Read", 2});
            }
            follow(store, Printing(book, ebcOtherBooks), year);
        }
        // Each lesson has two notes, one on the heading and one on the text. With 12 lessons and
        // kept at 3, the lessons 3, 6, 9 and 12 remain, so 8 notes are shown; with 2, it is 6
        // lessons and 12 notes.
        QCOMPARE(int(store.GetNotesInRange(joel, 0, 2 * lessons).size()), 2 * lessons / kept);
        // Lesson n has its heading at 2n - 1 and its text at 2n, and both give n here. So a shown
        // note must be at a lesson whose text was kept.
        for (const CLMNote& note : store.GetNotesInRange(joel, 0, 2 * lessons))
            QCOMPARE((note.GetSectionKey() + 1) / 2 % kept, 0);
    }

    /// A commentary that had a section for each verse has one for four of them, and then for three.
    void notesGoToTheVersesThatArePrintedTogether()
    {
        constexpr int verses = 24;
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        // Notes at the verses 1, 6, 11, 16 and 21. The text of each is the verse, which is
        // compared with its section below.
        for (int verse = 1; verse <= verses; verse += 5) {
            CLMNote note({joel, verse}, std::to_string(verse));
            QVERIFY(store.UpdateNote(note));
        }
        std::deque<std::string> texts;
        // The second step goes from one verse in a section to four, the third from four to three,
        // so that a section is split between two others. All three numbers divide 24, so the last
        // section is complete.
        for (const int together : {1, 4, 3}) {
            Text book{{0}};
            for (int first = 0; first < verses; first += together) {
                std::string text;
                for (int verse = first; verse < first + together; ++verse)
                    for (int i = 0; i < 20 + verse * 7 % 5 * 8; ++i)
                        text += "word" + std::to_string(10000 + verse * 100 + i) + ' ';
                texts.push_back(text);
                texts.push_back("Col 1:" + std::to_string(first + 1));
                book.push_back({0, texts.end()[-2].c_str(), texts.back().c_str(), 1});
            }
            follow(store, Printing(book, ebcCommentaries), std::to_string(together));
            const std::vector<CLMNote> notes = store.GetNotesInRange(joel, 0, verses);
            QCOMPARE(notes.size(), 5u);
            // Verse 11 is in section 3 where four are together, as 10 / 4 + 1 = 3, and in section
            // 4 where three are, as 10 / 3 + 1 = 4. The note has to go with its verse, not with
            // most of the old section.
            for (const CLMNote& note : notes)
                QCOMPARE((std::stoi(note.GetText()) - 1) / together + 1, note.GetSectionKey());
        }
    }

    /// A church's rules get two officers more, and another confession, which says nearly the same, is printed behind
    /// one.
    void unalteredTextsKeepTheirNotesAmongOthersLikeThem_data()
    {
        QTest::addColumn<QStringList>("before");
        QTest::addColumn<QStringList>("now"); // titles and texts; what has no text stands above the others
        // Gives three sections for an officer: a heading without text and two rules. The rules
        // differ only in the name of the officer, and the paragraphs are counted through the book,
        // so a new officer in front changes the number of each rule behind him.
        const auto rules = [](std::initializer_list<const char*> officers) {
            QStringList book;
            int paragraph = 0;
            for (const QString officer : officers)
                for (const char* const rule : {"",
                                               "The %1 shall be elected by the congregation for two years, and may be "
                                               "elected again.",
                                               "The %1 shall give a report to the yearly meeting."})
                    book += {*rule ? QString("§ %1").arg(++paragraph) : "The " + officer,
                             QString(rule).replace("%1", officer)};
            return book;
        };
        QTest::newRow("rules") << rules({"Treasurer", "Secretary", "Sexton", "Organist", "Warden"})
                               << rules({"Vice-Treasurer", "Treasurer", "Secretary", "Sexton", "Organist",
                                         "Youth Worker", "Warden"});
        const auto confession = [](const QString& title, const char* church) {
            QStringList book{title, ""};
            for (int chapter = 1; chapter <= 8; ++chapter) {
                QString text;
                for (int i = 0; i < 60; ++i)
                    text += i % 20 ? QString("word%1 ").arg(chapter * 100 + i) : QString(church) + ' ';
                book += {QString("Chapter %1").arg(chapter), text};
            }
            return book;
        };
        const QStringList first = confession("The Shore Confession", "presbytery");
        QTest::newRow("confessions") << first << first + confession("The Hill Confession", "congregation");
    }
    void unalteredTextsKeepTheirNotesAmongOthersLikeThem()
    {
        QFETCH(const QStringList, before);
        QFETCH(const QStringList, now);
        std::deque<std::string> texts;
        const auto print = [&texts](const QStringList& parts) {
            Text book{{0}};
            for (int i = 0; i < parts.size(); i += 2) {
                texts.push_back(parts[i].toStdString());
                texts.push_back(parts[i + 1].toStdString());
                book.push_back({0, texts.back().c_str(), texts.end()[-2].c_str(), parts[i + 1].isEmpty() ? 1 : 2});
            }
            return lm::readOutline(Printing(book, ebcOtherBooks));
        };
        const lm::SameSections found = lm::findSections(print(before), print(now));
        for (int i = 1; i < before.size(); i += 2) {
            // Texts are at the odd indices of the list, and the first pair is section 1: index 1
            // is section 1, index 3 section 2. The way back is 2 * key - 1. For headings, the text
            // is empty, so this only checks that they go to a heading.
            const auto place = found.same.find(i / 2 + 1);
            QVERIFY2(place != found.same.end(), qPrintable(before[i - 1] + before[i]));
            QCOMPARE(now[2 * place->second - 1], before[i]);
        }
    }

    /// The Shorter Catechism comes in today's English, and behind it the Larger one, which has some of its old answers.
    void alteredTextsStayBelowTheirHeading()
    {
        constexpr int questions = 8;
        std::deque<std::string> texts;
        const auto print = [&texts](const std::vector<std::pair<const char*, int>>& catechisms) {
            Text book{{0}};
            for (const auto& [title, altered] : catechisms) { // each how many words
                book.push_back({0, "", title, 1});
                for (int question = 1; question <= questions; ++question) {
                    // In the first catechism, the book has at most 9 sections when a question is
                    // added, so its words have no offset. In the second, it has 11 or more; there
                    // the questions 3 and 6 keep the words of the first catechism, and the others
                    // get words of their own.
                    const int own = book.size() > questions + 2 && question % 3 ? 5000 : 0;
                    std::string text;
                    for (int i = 0; i < 40; ++i)
                        text += (i % 10 < altered ? "new" : "word") + std::to_string(own + question * 100 + i) + ' ';
                    texts.push_back(text);
                    // The division gives 0 in the first catechism and 1 in the second, so the
                    // questions are called 1 to 8 there and 8 to 15 here.
                    texts.push_back("Question " + std::to_string(question + int(book.size()) / 10 * 7));
                    book.push_back({0, texts.end()[-2].c_str(), texts.back().c_str(), 2});
                }
            }
            return lm::readOutline(Printing(book, ebcOtherBooks));
        };
        const lm::SameSections found = lm::findSections(
            print({{"The Shorter Catechism", 0}}), print({{"The Shorter Catechism", 2}, {"The Larger Catechism", 0}}));
        for (int question = 1; question <= questions; ++question) {
            const auto place = found.same.find(question + 1);
            if (place != found.same.end()) // one may wait
                QCOMPARE(place->second, question + 1);
        }
    }

    /// A testament with psalms had them in front, and counted as the Latin Bible does.
    void psalmsThatCountOtherwiseKeepTheirNotesBehindOtherBooks()
    {
        constexpr int psalms = 80, verses = 20, split = 10;
        enum Book : std::uint32_t { psalter = 1, gospel = 2 };
        const auto print = [&](const std::vector<Book>& books, bool isNew) {
            lm::Outline outline;
            const auto add = [&](std::uint32_t subject, std::uint8_t level, bool isVerse, std::uint32_t text) {
                lm::Outline::Section section{.key = int(outline.sections.size()), .subject = subject, .level = level};
                section.isVerse = isVerse;
                section.isHeading = !isVerse;
                // The text number is the seed, so the same number gives the same bytes in both
                // printings, and different numbers give unrelated ones.
                QRandomGenerator letters(text);
                for (std::uint8_t& letter : section.words)
                    letter = std::uint8_t(letters.bounded(256));
                // In the new printing, the first nine bytes differ in nearly all sections below
                // the book. Those whose text number can be divided by 40 stay as they were: the
                // last verse of the odd chapters, and the chapters 40 and 80.
                for (int i = 0; isNew && level > 0 && text % 40 && i < 9; ++i) // has other words now
                    section.words[std::size_t(i)] += 1;
                outline.sections.push_back(section);
            };
            for (const Book book : books) {
                add(book, 0, false, book);
                for (int chapter = 1; chapter <= psalms; ++chapter) {
                    // Psalm 10 keeps its number, and 11 becomes 12. So from there on, the address
                    // of a verse in the new printing is that of a verse of another psalm in the
                    // old one.
                    const int number = chapter + (isNew && book == psalter && chapter > split);
                    add(book * 10'000 + number * 100, 1, false, book * 1'000'000 + chapter);
                    for (int verse = 1; verse <= verses; ++verse)
                        add(book * 10'000 + number * 100 + verse, 2, true, book * 10'000 + chapter * 100 + verse);
                }
            }
            return outline;
        };
        const lm::SameSections found =
            lm::findSections(print({psalter, gospel}, false), print({gospel, psalter}, true));
        // One section for the book, and for each of the 80 psalms one and its 20 verses: 1681. As
        // the two books change places, a key moves by that length and wraps around: 0 goes to
        // 1681, and 1681 to 0.
        constexpr int length = 1 + psalms * (verses + 1);
        for (int key = 0; key < 2 * length; ++key) {
            const auto place = found.same.find(key);
            QVERIFY2(place != found.same.end(), qPrintable(QString::number(key)));
            QCOMPARE(place->second, (key + length) % (2 * length));
        }
    }

    /// The word comes to the prophet in the same words where his chapter began and where it begins now.
    void versesStayWhereTheirChapterBeginsLater()
    {
        constexpr int chapters = 60, verses = 20, moved = 30, later = 5;
        const auto print = [&](bool isNew) {
            lm::Outline outline;
            const auto add = [&](int subject, bool isVerse, std::uint32_t text) {
                lm::Outline::Section section{.key = int(outline.sections.size()), .subject = std::uint32_t(subject)};
                section.level = isVerse ? 2 : 1;
                section.isVerse = true;
                section.isHeading = !isVerse;
                QRandomGenerator letters(text);
                for (std::uint8_t& letter : section.words)
                    letter = std::uint8_t(letters.bounded(256));
                outline.sections.push_back(section);
            };
            for (int chapter = 1, number = 1; chapter <= chapters; ++chapter) {
                const auto begin = [&] { add(chapter * 100, false, std::uint32_t(chapter)); };
                const bool isLater = isNew && chapter == moved;
                for (int verse = 1; verse <= verses; ++verse, ++number) {
                    // In the old printing, each chapter begins before its first verse. In the new
                    // one, the heading of chapter 30 comes only before its sixth verse, and the
                    // counting starts again there.
                    if (verse == (isLater ? later + 1 : 1)) {
                        begin();
                        number = 1;
                    }
                    // Verses 1 and 6 of the chapter have the same words. In the new printing, the
                    // sixth is also the first one below the heading, where the old verse 1 was, so
                    // words and address together point to the wrong one.
                    const bool isWord = chapter == moved && (verse == 1 || verse == later + 1);
                    const bool isStillBefore = isLater && verse <= later;
                    // The verses 1 to 5 still count as chapter 29 and go on behind its verse 20,
                    // as 21 to 25. What was 30:6 is 30:1 now.
                    add((chapter - isStillBefore) * 100 + number, true,
                        std::uint32_t(isWord ? 100'000 : chapter * 100 + verse));
                }
            }
            return outline;
        };
        const lm::Outline old = print(false), now = print(true);
        const lm::SameSections found = lm::findSections(old, now);
        const auto isVerse = [](const lm::Outline::Section& section) { return !section.isHeading; };
        // No verse came in or was left out, so the n-th verse of the old printing must be the n-th
        // of the new one. Both lists are walked in step, without the headings.
        auto there = std::ranges::find_if(now.sections, isVerse);
        for (const lm::Outline::Section& verse : old.sections | std::views::filter(isVerse)) {
            const auto place = found.same.find(verse.key);
            QCOMPARE(place == found.same.end() ? -1 : place->second, there->key);
            there = std::find_if(there + 1, now.sections.end(), isVerse);
        }
    }

    /// The dictionary has got more men of one name.
    void notesDontGoToANamesake()
    {
        const auto read = [](const Text& text) { return lm::readOutline(Printing(text, ebcDictionaries)); };
        const Text old{{0}, {0, "saviour", "Jesus"}, {0, "rebellion", "Mary"}, {0, "fire of God", "Uriel"}};
        const lm::SameSections found = lm::findSections(read(old), read({{0},
                                                                         {0, "a Jew of Rome, called Justus", "Jesus"},
                                                                         {0, "It means: saviour.", "Jesus"},
                                                                         {0, "It means: rebellion.", "Mary"},
                                                                         {0, "It means: fire of God.", "Uriel"}}));
        const auto place = found.same.find(1);
        // The old article may wait or go to the second "Jesus", whose explanation has its word.
        // The first one has the title and the old key, but it is another man.
        QVERIFY(place == found.same.end() || place->second == 2);
        QCOMPARE(found.same.at(2), 3);
    }

    /// A harmony, in which each tells nearly the same: now in modern spelling, and in another order.
    void notesStayWithTheirEvangelist_data()
    {
        QTest::addColumn<bool>("isPassage"); // else both stories have the same two titles
        QTest::addColumn<bool>("hasNewTitles");
        QTest::newRow("passages") << true << false;
        QTest::newRow("versions") << false << false;
        QTest::newRow("now without passages") << true << true; // and in the old spelling
    }
    void notesStayWithTheirEvangelist()
    {
        QFETCH(bool, isPassage);
        QFETCH(bool, hasNewTitles);
        std::deque<std::string> texts;
        const auto print = [&](bool isNew) {
            Text book{{0}};
            for (const char* const story : {"The Sower", "The Gadarene"}) {
                book.push_back({0, "", story, 1});
                // The fifth letter of the title, S or G, also serves as the first letter of the
                // words, so the two stories have none in common except where an evangelist's own
                // or the new spelling comes in.
                const bool isSower = story[4] == 'S';
                const bool isNamed = isPassage && !(isNew && hasNewTitles);
                const std::pair<char, const char*> mark{'m', !isNamed  ? "In Mark"
                                                             : isSower ? "Mark 4:1-20"
                                                                       : "Mark 5:1-20"};
                const std::pair<char, const char*> luke{'l', !isNamed  ? "In Luke"
                                                             : isSower ? "Luke 8:4-15"
                                                                       : "Luke 8:26-39"};
                // The new printing has Luke before Mark, so the two sections of each story change
                // places.
                for (const auto& [own, title] : {isNew ? luke : mark, isNew ? mark : luke}) {
                    std::string& text = texts.emplace_back();
                    for (int word = 0; word < 40; ++word)
                        text += (word % (hasNewTitles ? 6 : 39) == 0       ? own
                                 : isNew && !hasNewTitles && word % 6 == 3 ? 'n'
                                                                           : story[4]) +
                                std::to_string(word) + ' ';
                    book.push_back({0, text.c_str(), title, 2});
                }
            }
            return lm::readOutline(Printing(book, ebcOtherBooks));
        };
        const lm::SameSections found = lm::findSections(print(false), print(true));
        // The stories are at 1 and 4 and have two sections each. Both pairs have to cross over: 2
        // with 3, and 5 with 6.
        for (const auto& [old, now] : {std::pair(2, 3), {3, 2}, {5, 6}, {6, 5}})
            QCOMPARE(found.same.at(old), now);
    }

    void unalteredTextsKeepTheirNotesWhereTheirTitlesAreAlikeNow()
    {
        std::deque<std::string> texts;
        const auto tell = [&texts](char own) {
            std::string& text = texts.emplace_back();
            // The words 0, 13, 26 and 39 are the teller's own, and the other 36 are the same in
            // both texts. With the titles alike now, these four must suffice to tell the sections
            // apart.
            for (int word = 0; word < 40; ++word)
                text += (word % 13 == 0 ? own : 't') + std::to_string(word) + ' ';
            return text.c_str();
        };
        const char* const first = tell('a');
        const char* const second = tell('b');
        const auto read = [](const Text& text) { return lm::readOutline(Printing(text, ebcOtherBooks)); };
        const lm::SameSections found = lm::findSections(
            read({{0}, {0, "", "The Fool", 1}, {0, first, "Psalm 14", 2}, {0, second, "Psalm 53", 2}}),
            read({{0}, {0, "", "The Fool", 1}, {0, second, "In Psalms", 2}, {0, first, "In Psalms", 2}}));
        QCOMPARE(found.same.at(2), 3);
        QCOMPARE(found.same.at(3), 2);
    }

    /// "Morning Prayer" is told apart by its day. Prayers share their sentences with each other.
    void unalteredTextsKeepTheirNotesBelowRepeatedHeadings()
    {
        // Each sentence stands in two of the four prayers, so one sentence never tells which
        // prayer it is. Only the two together do.
        const std::vector<std::string> prayers{
            std::string(sentences[0]) + ' ' + sentences[1], std::string(sentences[0]) + ' ' + sentences[2],
            std::string(sentences[3]) + ' ' + sentences[1], std::string(sentences[3]) + ' ' + sentences[2]};
        const auto print = [&prayers](bool isNew) {
            Text book{{0}};
            for (std::size_t i = 0; i < prayers.size(); ++i) {
                if (i % 2 == 0)
                    book.push_back({0, "", i ? "Monday" : "Sunday", 1});
                book.push_back({0, "", i % 2 ? "Evening Prayer" : "Morning Prayer", 2});
                const Section psalm{0, sentences[4 + i % 2], "Psalm", 3};
                const Section prayer{0, prayers[i].c_str(), isNew ? "Intercession" : "Prayer", 3};
                book.insert(book.end(), {isNew ? prayer : psalm, isNew ? psalm : prayer});
            }
            return lm::readOutline(Printing(book, ebcOtherBooks));
        };
        const lm::SameSections found = lm::findSections(print(false), print(true));
        // In each service, the prayer comes before the psalm now and so has a key one lower. Its
        // title is new too, and the headings "Morning Prayer" and "Evening Prayer" stand below
        // both days.
        for (const int prayer : {4, 7, 11, 14})
            QCOMPARE(found.same.contains(prayer) ? found.same.at(prayer) : -1, prayer - 1);
    }

    /// Each letter is one text now, with something new below it.
    void notesOnPartsGoAlongWhereTheseAreOneText()
    {
        const auto read = [](const Text& text) { return lm::readOutline(Printing(text, ebcOtherBooks)); };
        const std::string rome = std::string(sentences[0]) + ' ' + sentences[1];
        const std::string ephesus = std::string(sentences[2]) + ' ' + sentences[3];
        const lm::SameSections found = lm::findSections(read({{0},
                                                              {0, "", "Romans", 1},
                                                              {0, sentences[0], "Writer", 2},
                                                              {0, sentences[1], "Theme", 2},
                                                              {0, "", "Ephesians", 1},
                                                              {0, sentences[2], "Writer", 2},
                                                              {0, sentences[3], "Theme", 2}}),
                                                        read({{0},
                                                              {0, rome.c_str(), "Romans", 1},
                                                              {0, "Why?", "Questions", 2},
                                                              {0, ephesus.c_str(), "Ephesians", 1},
                                                              {0, "Why?", "Questions", 2}}));
        // The parts have no section of their own any longer, so they are looked for in joined and
        // not in same. Writer and theme of Romans go to 1, those of Ephesians to 3, and none to
        // the new "Questions".
        for (const auto& [old, now] : {std::pair(2, 1), {3, 1}, {5, 3}, {6, 3}})
            QCOMPARE(found.joined.contains(old) ? found.joined.at(old) : -1, now);
    }

    /// "Articles" has gone with what stood beside it, and its parts belong to the heading above it.
    void headingsKeepTheirNotesWhereTheyHaveThePartsOfAnother()
    {
        const auto read = [](const Text& text) { return lm::readOutline(Printing(text, ebcOtherBooks)); };
        const std::string first = std::string(sentences[0]) + ' ' + sentences[1];
        const std::string second = std::string(sentences[2]) + ' ' + sentences[3];
        Text before{{0}}, now{{0}};
        for (const bool isFirst : {true, false}) {
            const char* const text = (isFirst ? first : second).c_str();
            before.insert(before.end(), {{0, "", isFirst ? "First Head" : "Second Head", 1},
                                         {0, "", "Articles", 2},
                                         {0, text, "Article 1", 3},
                                         {0, "", "Errors", 2},
                                         {0, sentences[isFirst ? 4 : 5], "Paragraph 1", 3}});
            now.insert(now.end(), {{0, "", isFirst ? "First Head: Election" : "Second Head: Death", 1},
                                   {0, text, "Article 1", 2}});
        }
        const lm::SameSections found = lm::findSections(read(before), read(now));
        // A head had five sections, so they were at 1 and 6; now it has two, and they are at 1 and
        // 3. The "Articles" below them had the same parts, but must not claim the heading, whose
        // own note belongs there.
        for (const auto& [heading, there] : {std::pair(1, 1), {6, 3}}) {
            QCOMPARE(found.same.contains(heading) ? found.same.at(heading) : -1, there);
            QVERIFY(!found.same.contains(heading + 1));
        }
    }

    /// "Joshua" means the same. The new printing counts its articles, and has another man of the first name.
    void notesStayAtTheirNameAmongThoseOfOneMeaning()
    {
        const auto read = [](const Text& text) { return lm::readOutline(Printing(text, ebcDictionaries)); };
        const lm::SameSections found = lm::findSections(read({{0},
                                                              {0, "saviour", "Jesus"},
                                                              {0, "Jehovah is God", "Joel"},
                                                              {0, "saviour", "Joshua"},
                                                              {0, "fire of God", "Uriel"}}),
                                                        read({{0},
                                                              {0, "a Jew of Rome, called Justus", "1. Jesus"},
                                                              {0, "saviour", "2. Jesus"},
                                                              {0, "Jehovah is God", "3. Joel"},
                                                              {0, "saviour", "4. Joshua"},
                                                              {0, "fire of God", "5. Uriel"}}));
        // The first "Jesus" is a new man, so the old one goes to the second, which has his
        // meaning. "Joshua" has the same meaning, but goes to his own name and not to the other.
        QCOMPARE(found.same.at(1), 2);
        QCOMPARE(found.same.at(3), 4);
    }

    /// The new printing has it in other words, and in its appendix as it was in the first.
    void notesDontGoToTheHeadingAboveTheirOldWords()
    {
        const std::string old = std::string(sentences[0]) + ' ' + sentences[1] + ' ' + sentences[2];
        const std::string revised = std::string(sentences[0]) + " The roof of our church is new. " + sentences[2];
        const auto read = [](const Text& text) { return lm::readOutline(Printing(text, ebcOtherBooks)); };
        const Text others{{0, sentences[3], "Two", 1}, {0, sentences[4], "Three", 1}, {0, sentences[5], "Four", 1}};
        Text first{{0}, {0, old.c_str(), "One", 1}}, second{{0}, {0, revised.c_str(), "One", 1}};
        for (Text* const text : {&first, &second})
            text->insert(text->end(), others.begin(), others.end());
        second.push_back({0, "", "From the First Edition", 1});
        second.push_back({0, old.c_str(), "One", 2});
        const lm::SameSections found = lm::findSections(read(first), read(second));
        const auto place = found.same.find(1);
        // The old words stand unaltered at 6, below the heading at 5. The note may stay with the
        // revised text at 1 or wait, but must go neither to the appendix nor to the heading above
        // it.
        QVERIFY(place == found.same.end() || place->second == 1);
    }

    /// An outline that an earlier version of the program has kept knows the words with their accents only.
    void marksFindTheirWordsWithOtherAccents_data()
    {
        QTest::addColumn<bool>("isOld");
        QTest::addColumn<bool>("isAccented");
        QTest::newRow("left out") << false << false;
        QTest::newRow("the same, and an old outline") << true << true;
    }
    void marksFindTheirWordsWithOtherAccents()
    {
        const Section beginning{0, "Ἀρχὴ τοῦ εὐαγγελίου Ἰησοῦ Χριστοῦ, καθὼς γέγραπται ἐν τῷ Ἠσαΐᾳ τῷ προφήτῃ", "1"};
        const Section voice{0, "φωνὴ βοῶντος ἐν τῇ ἐρήμῳ· Ἑτοιμάσατε τὴν ὁδὸν Κυρίου, εὐθείας ποιεῖτε τὰς τρίβους",
                            "2"};
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        CLMNote note({joel, 1}, "note");
        CLMBookMark highlight({joel, 1}, {2, 3}, 0xFF);
        QVERIFY(store.UpdateNote(note) && store.UpdateBookmark(highlight));
        follow(store, Printing({{0}, beginning, voice}, ebcOtherBooks), "first");
        QVERIFY(!store.NeedsOutline(joel, "first"));
        QFETCH(bool, isOld);
        if (isOld) {
            // Undoes the packing to imitate an older outline: the mark in front is dropped, the
            // rest is uncompressed, and the last bytes are cut off, one Likeness for each of the
            // three sections. It is stored without the mark, and NeedsOutline() has to notice
            // that.
            QByteArray bytes = qUncompress(store.GetOutline(joel, "first").mid(lm::Outline::mark.size()));
            bytes.chop(3 * qsizetype(std::tuple_size_v<lm::Outline::Likeness>));
            store.KeepOutline(joel, "first", qCompress(bytes));
            store.Finish();
            QVERIFY(store.NeedsOutline(joel, "first")); // while the edition is there
        }
        QFETCH(bool, isAccented);
        const auto print = [=](const char* text) { return isAccented ? QString(text) : FoldDiacritics(text); };
        const QByteArray one = print(voice.text).toUtf8(), two = print(beginning.text).toUtf8();
        // The two sections have changed places, but the titles "1" and "2" have not. So a note
        // that went by the title would stay at 1, and only the words lead to 2.
        follow(store, Printing({{0}, {0, one, "1"}, {0, two, "2"}}, ebcOtherBooks), "second");
        QCOMPARE(store.GetNotesInRange(joel, -1, 10).front().GetSectionKey(), 2);
        QCOMPARE(store.GetBookmarks(joel, 2, 2).size(), 1u);
    }

    void notesOnAChapterStayAtItWhenItGetsParts()
    {
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        CLMNote note({joel, 1}, "note");
        QVERIFY(store.UpdateNote(note));
        const std::string most = std::string(sowing) + ' ' + growing + ' ' + prayer;
        const std::string whole = most + ' ' + sentences[0];
        const Section end{0, sentences[1], "Chapter Two", 1};
        follow(store, Printing({{0}, {0, whole.c_str(), "Chapter One", 1}, end}, ebcOtherBooks), "first");
        // The chapter's words are now in two parts below it, most of them in the first at 2. The
        // note was on the chapter as a whole, so it stays at the heading, though that has no words
        // of its own any more.
        follow(store,
               Printing({{0},
                         {0, "", "Chapter One: A Sower", 1},
                         {0, most.c_str(), "How It Began", 2},
                         {0, sentences[0], "The End", 2},
                         end},
                        ebcOtherBooks),
               "second");
        QCOMPARE(store.GetNotesInRange(joel, -1, 10).front().GetSectionKey(), 1);
    }

    /// All letters begin and end alike, and one is found to be another man's.
    void notesDontGoToAnotherLetterInItsPlace()
    {
        const auto makeBook = [](const char* third) {
            std::vector<std::string> letters;
            // Greeting and ending are the same 15 words in each letter, and the third has only 10
            // of its own. So the new letter at its date shares more than half of the old one's
            // words, and yet the note on it has to wait.
            for (const char* const own : {sentences[0], sentences[1], third, sentences[3], sentences[4], sentences[5]})
                letters.push_back("My dear friend, grace and peace be with you. " + std::string(own) +
                                  " Believe me ever your affectionate servant.");
            return letters;
        };
        const auto print = [](const std::vector<std::string>& letters) {
            Text text{{0}};
            const char* const days[]{"May 1", "May 4", "May 8", "May 9", "May 17", "May 30"};
            for (std::size_t i = 0; i < letters.size(); ++i)
                text.push_back({0, letters[i].c_str(), days[i]});
            return text;
        };
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        CLMNote note({joel, 3}, "note");
        QVERIFY(store.UpdateNote(note));
        const std::vector<std::string> old = makeBook(sentences[2]), now = makeBook(sowing);
        follow(store, Printing(print(old), ebcOtherBooks), "first");
        follow(store, Printing(print(now), ebcOtherBooks), "second");
        QCOMPARE(store.GetNotesInRange(joel, -1, 10).front().GetSectionKey(), -1);
    }

    /// In the Latin Bible, the tenth psalm of the Hebrew one is the end of the ninth.
    void versesKeepTheirOrderInAnotherTranslation()
    {
        QRandomGenerator letters(10);
        const auto translate = [&letters](const QList<int>& verses) {
            lm::Outline outline;
            for (const int number : verses) {
                lm::Outline::Section section;
                section.key = int(outline.sections.size());
                // The number of verses is part of the subject: the subjects begin at 16000 in one
                // outline and at 15000 in the other. With none in common, only the order and the
                // headings can help.
                section.subject = std::uint32_t(outline.sections.size() + verses.size() * 1000);
                section.isVerse = true;
                section.isHeading = number == 0;
                for (auto& letter : section.words)
                    letter = std::uint8_t(letters.bounded(24)); // some are the same by chance
                outline.sections.push_back(section);
            }
            return outline;
        };
        // Chance likenesses differ from one round to the next, since the generator runs on, so one
        // lucky order isn't enough. The fixed seed makes a failure come again in the next run.
        for (int time = 0; time < 50; ++time) {
            const lm::Outline hebrew = translate({0, 1, 2, 3, 4, 5, 6, 7, 0, 1, 2, 3, 4, 5, 6, 7});
            const lm::Outline latin = translate({0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14});
            const lm::SameSections found = lm::findSections(hebrew, latin);
            // Section 8 is the second heading, which the other Bible lacks, so it isn't checked.
            // Behind it, the keys are one lower: 9 goes to 8, and 15 to 14.
            for (int verse = 1; verse < 16; ++verse)
                if (verse != 8)
                    QCOMPARE(found.find(verse), std::optional(verse - (verse > 8)));
        }
    }

    /// Some Bibles have the letter to the Hebrews before those of Peter, and some behind them.
    void versesStayInTheirBookInAnotherTranslation()
    {
        QRandomGenerator letters(3);
        const auto translate = [&letters](const QList<int>& books) {
            lm::Outline outline;
            for (const int book : books)
                for (int verse = 0; verse <= 40; ++verse) {
                    // The key is made of book and verse and not of the position, so it is the same
                    // in both orders. That is why a match is right below exactly when both keys
                    // are equal.
                    lm::Outline::Section section{.key = 100 * book + verse};
                    section.subject = std::uint32_t(section.key);
                    section.isVerse = true;
                    section.isHeading = verse == 0;
                    section.level = verse > 0;
                    // Only the first three bytes depend on the key and come back in the other
                    // translation. The others are random, so a section has little to be known by
                    // besides its address.
                    for (std::size_t i = 0; i < section.words.size(); ++i) // names are the same
                        section.words[i] = std::uint8_t(i < 3 ? section.key * (i + 7) : letters.bounded(64));
                    outline.sections.push_back(section);
                }
            return outline;
        };
        const lm::SameSections found = lm::findSections(translate({1, 2, 3, 4}), translate({3, 4, 1, 2}));
        // Without this, an empty result would pass, since the loop below would have nothing to
        // compare.
        QVERIFY(!found.same.empty());
        for (const auto& [before, now] : found.same)
            QCOMPARE(now, before);
    }

    /// As long as a note is there, so is the outline of the printing that it was made in.
    void outlinesOfEarlierVersionsAreStillKnown()
    {
        struct Hymnal : Printing { // each hymn is a page
            using Printing::Printing;
            std::shared_ptr<CLMBookStructure> GetStructure() const override { return std::make_shared<Hymnal>(m_text); }
            KeyRange GetPageRange(std::int32_t key) const override
            {
                // The book and the part are pages by themselves, and each of the two hymns is one
                // page of a title and two stanzas: 2 to 4 and 5 to 7.
                return key < 2 ? KeyRange{key, key} : key < 5 ? KeyRange{2, 4} : KeyRange{5, 7};
            }
        };
        const Hymnal hymnal({{0},
                             {0, "", "Part 1", 1},
                             {0, "", "The Sower", 2},
                             {0, sentences[0], "", 3},
                             {0, sentences[1], "", 3},
                             {0, "", "The Vine", 2},
                             {0, sentences[2], "", 3},
                             {0, sentences[3], "", 3}},
                            ebcOtherBooks);
        // Fixed data in the form that unpack() reports as isOld. It must stay as it is, and the
        // hymnal above must keep its sections, since each key in it is expected to lead to the
        // same key there.
        const lm::Outline old = lm::Outline::unpack(QByteArray::fromBase64(
            "AAAA9HicY2Bg4GCAAEYGZjCJwmJEiDFASR44C5ssNwPDcZYl9j3dcuJf54p0sJlp7wXht7OOucDY/9HAb4dJ77O5/jOe/nvq6p1Lqlno"
            "8kYtUHmm8yfmtHvE/l4yhVe91CVFc0Lp1TsPp2CoP++wu7764o6Lj/+e2h1k5v9oy73nfCYN22ZebXEIPH5JdS8AAvhpbg=="));
        QVERIFY(old.isOld);
        const lm::SameSections found = lm::findSections(old, lm::readOutline(hymnal));
        for (const lm::Outline::Section& section : old.sections)
            QCOMPARE(found.same.contains(section.key) ? found.same.at(section.key) : -1, section.key);
    }

    void notesOnAHymnStayWhereItsStanzasLoseTheirTitles()
    {
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        CLMNote note({joel, 4}, "note");
        QVERIFY(store.UpdateNote(note));
        struct Hymnal : Printing { // each hymn is a page
            using Printing::Printing;
            std::shared_ptr<CLMBookStructure> GetStructure() const override { return std::make_shared<Hymnal>(m_text); }
            KeyRange GetPageRange(std::int32_t key) const override
            {
                // Here the hymns follow the book directly, so their pages are 1 to 3 and 4 to 6,
                // and the note at 4 is on the title of the second hymn.
                return key == 0 ? KeyRange{0, 0} : key < 4 ? KeyRange{1, 3} : KeyRange{4, 6};
            }
        };
        const auto makeBook = [](const char* sower, const char* vine, const char* tune, const char* one,
                                 const char* two) {
            return Hymnal({{0},
                           {0, tune, sower, 1},
                           {0, sentences[0], one, 2},
                           {0, sentences[1], two, 2},
                           {0, tune, vine, 1},
                           {0, sentences[2], one, 2},
                           {0, sentences[3], two, 2}},
                          ebcOtherBooks);
        };
        follow(store, makeBook("The Sower", "The Vine", "", "1", "2"), "first");
        // The titles get numbers, and both hymns get the same words below the title. The stanzas
        // lose their titles, so GetChildKeys() no longer lists them. The stanzas' words and the
        // rest of the title still have to lead to 4.
        follow(store, makeBook("41. The Sower", "42. The Vine", "Tune: Antioch", "", ""), "second");
        QCOMPARE(store.GetNotesInRange(joel, -1, 10).front().GetSectionKey(), 4);
    }

    void notesArentJoinedWhereOnlyTheNumberIsTheSame()
    {
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        CLMNote second({joel, 2}, "second");
        CLMNote third({joel, 3}, "third");
        QVERIFY(store.UpdateNote(second) && store.UpdateNote(third));
        const Printing old(first);
        follow(store, old, "first");
        // A title takes the first number, so the text of verse 2 is verse 3 now. That is the old
        // key of the other note, which goes on to 4 with its verse number, though its words are
        // others.
        follow(store, Printing({{0}, {1, "A title."}, {2, first[1].text}, {3, first[2].text}, {4, "Let others hear."}}),
               "second");
        // Joining must not put the two notes together just because one is now where the other was
        // made. Both have to keep their own text, and each must find its way back.
        store.JoinNotes();
        QCOMPARE(store.GetNotesInRange(joel, 3, 3).front().GetText(), "second");
        QCOMPARE(store.GetNotesInRange(joel, 4, 4).front().GetText(), "third");
        follow(store, old, "first again");
        QCOMPARE(store.GetNotesInRange(joel, 3, 3).front().GetText(), "third");
    }

    /// One is left out, those behind it count on, and later a word of theirs is another.
    void whatIsLeftOutIsntJoinedWithOthers_data()
    {
        QTest::addColumn<QString>("beginning");
        QTest::newRow("questions") << "";
        QTest::newRow("letters that begin alike") << "Grace be unto you, and peace, from God our Father, and from the "
                                                     "Lord. ";
    }
    void whatIsLeftOutIsntJoinedWithOthers()
    {
        QFETCH(QString, beginning);
        const std::string gates = beginning.toStdString() + "He hath broken the gates of brass, and cut bars asunder.";
        const std::string way =
            beginning.toStdString() + "They went by the right way to a city of old, and dwelt there.";
        const std::string soul =
            beginning.toStdString() + "My longing soul is satisfied, and filled with all goodness.";
        // Two small changes to the text, made one after the other: first one word is replaced,
        // then the beginning is altered. The text goes into the name of the printing, too, so each
        // one counts as new.
        const std::string revised = QString::fromStdString(way).replace("dwelt", "lived").toStdString();
        const std::string longer = QString::fromStdString(way).replace("They", "And so they").toStdString();
        const Section first{0, soul.c_str(), "Number 1"};
        const Section end{0, "Amen.", "End"};
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        CLMNote onGates({joel, 2}, "gates");
        CLMNote onWay({joel, 3}, "way");
        QVERIFY(store.UpdateNote(onGates) && store.UpdateNote(onWay));
        for (const std::int32_t section : {2, 3}) {
            CLMBookMark highlight({joel, section}, {2, 3}, 0xFF);
            QVERIFY(store.UpdateBookmark(highlight));
        }
        const Text old{{0}, first, {0, gates.c_str(), "Number 2"}, {0, way.c_str(), "Number 3"}, end};
        follow(store, Printing(old, ebcDictionaries), "first");
        for (const std::string& now : {way, revised, longer}) {
            // "Number 2" is left out, and what was "Number 3" has its title and key now. The note
            // on the gates has to wait, and the one on the way takes the place.
            const Text shorter{{0}, first, {0, now.c_str(), "Number 2"}, end};
            follow(store, Printing(shorter, ebcDictionaries), now);
            store.JoinNotes();
            QCOMPARE(store.GetNotesInRange(joel).size(), 2u);
            QCOMPARE(store.GetNotesInRange(joel, 2, 2).front().GetText(), "way");
        }
        // Both are back at their own numbers, with their own words, and neither the waiting nor
        // the joining has mixed up their notes or highlights.
        follow(store, Printing(old, ebcDictionaries), "first again");
        QCOMPARE(store.GetNotesInRange(joel, 2, 2).front().GetText(), "gates");
        QCOMPARE(store.GetNotesInRange(joel, 3, 3).front().GetText(), "way");
        for (const std::int32_t section : {2, 3})
            QCOMPARE(store.GetBookmarks(joel, section, section).size(), 1u);
    }

    void aHighlightedVerseStaysSoInOtherWords()
    {
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        // The first covers 12 of the 13 words of verse 1, the second 3 of the 13 words of verse 3.
        // Neither verse keeps its words, so what counts is how much of it was marked.
        CLMBookMark most({joel, 1}, {1, 12}, 0xFF), few({joel, 1}, {29, 31}, 0xFF); // of the first and third verse
        QVERIFY(store.UpdateBookmark(most) && store.UpdateBookmark(few));
        follow(store, Printing(first), "first");
        const char* const other = "God spoke to Joel, Pethuel's son, and this is what he told him.";
        follow(store, Printing({{0}, {1, other}, first[2], {3, "Let others hear of these things, and theirs."}}),
               "second");
        const std::vector<CLMBookMark> marks = store.GetBookmarks(joel, 1, 3);
        QCOMPARE(marks.size(), 1u);
        // The verse that was marked nearly whole is now marked whole, with the 13 words that it
        // has here. The few words of the other verse can't be found, so that highlight isn't
        // shown.
        QCOMPARE(std::pair(marks.front().GetStart(), marks.front().GetEnd()), std::pair(1, 13));
    }

    void highlightsEndWithTheirChapter()
    {
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        CLMBookMark highlight({joel, 1}, {5, 20}, 0xFF); // the LORD that came … Hear this, ye old men
        QVERIFY(store.UpdateBookmark(highlight));
        follow(store, Printing(first), "first");
        follow(store, Printing({{0}, first[1]}), "second"); // the other verse begins the next one
        QCOMPARE(store.GetBookmarks(joel, 1, 1).size(), 1u);
        QCOMPARE(store.GetBookmarks(joel, 1, 1).front().GetStart(), 5);
        // Only verse 1 is left, so the highlight ends with its last word, 13. This is only how it
        // is shown here: with the old text, the end is at 20 again.
        QCOMPARE(store.GetBookmarks(joel, 1, 1).front().GetEnd(), 13);
        follow(store, Printing(first), "first again");
        QCOMPARE(store.GetBookmarks(joel, 1, 1).front().GetEnd(), 20);
    }

    /// One that was cut short, or has been found at one verse only, has its whole length again where its words are.
    void highlightsAreAsLongAsTheyWereMade()
    {
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        CLMBookMark highlight({joel, 1}, {11, 38}, 0xFF); // son of Pethuel … let their
        std::string words = std::string(first[1].text) + ' ' + first[2].text + ' ' + first[3].text;
        words = words.substr(words.find("son"), words.find(" children tell") - words.find("son"));
        highlight.SetText(words);
        QVERIFY(store.UpdateBookmark(highlight));
        follow(store, Printing(first), "first");
        // Only the words 11 to 13 of the highlight are left in this printing. The length must not
        // be taken over from there, or the way back would bring only three words.
        follow(store, Printing({{0}, first[1]}), "second");
        follow(store, Printing(first), "first again");
        QCOMPARE(store.GetBookmarks(joel, 1, 1).size(), 1u);
        QCOMPARE(store.GetBookmarks(joel, 1, 1).front().GetStart(), 11);
        QCOMPARE(store.GetBookmarks(joel, 1, 1).front().GetEnd(), 38);
    }

    /// Most of a verse is marked when that is so of the verse in which it was made.
    void aVerseInOtherWordsIsntMarkedForAFewOfThem()
    {
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        // These are 5 of the 14 words of verse 2. The next one begins with the last word of verse
        // 2, where it covers 1 of 14, and goes on over the whole of verse 3.
        CLMBookMark few({joel, 1}, {20, 24}, 0xFF);  // give ear, all ye
        CLMBookMark next({joel, 1}, {27, 40}, 0xFF); // the land. Tell ye …
        QVERIFY(store.UpdateBookmark(few) && store.UpdateBookmark(next));
        follow(store, Printing(first), "first");
        const Text other{
            {0}, first[1], {2, "Listen, elders, whoever lives here!"}, {3, "Let others hear of these things."}};
        follow(store, Printing(other), "second");
        // In neither case was most of the verse marked in which the highlight begins. So neither
        // may be shown, although the second one covered all of the verse behind.
        QCOMPARE(store.GetBookmarks(joel, 1, 3).size(), 0u);
    }

    void highlightsDontGrowOverTheNextVerses()
    {
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        // The words 7 to 12 end with "the flesh", which the revised text has again in verse 3.
        // There, "who don't walk according to the flesh" is 7 to 13, so the end moves by one and
        // must not run on to the later "flesh".
        CLMBookMark highlight({joel, 1}, {7, 12}, 0xFF); // who walk not after the flesh
        QVERIFY(store.UpdateBookmark(highlight));
        const Printing old({{0}, {1, "There is no fear for them who walk not after the flesh but after the Spirit."}});
        const Text revised{
            {0},
            {1, "There is no fear for them who don't walk according to the flesh but according to the Spirit."},
            {2, "For the law of the Spirit of life made me free from the law of sin and of death."},
            {3, "But you are not in the flesh but in the Spirit."}};
        follow(store, old, "first");
        follow(store, Printing(revised), "second");
        QCOMPARE(store.GetBookmarks(joel, 1, 3).size(), 1u);
        QCOMPARE(store.GetBookmarks(joel, 1, 1).front().GetEnd(), 13); // of this verse
        follow(store, old, "first again");
        QCOMPARE(store.GetBookmarks(joel, 1, 1).size(), 1u);
        QCOMPARE(store.GetBookmarks(joel, 1, 1).front().GetEnd(), 12);
    }
};

// Starts with a QCoreApplication only, so no display is needed. The moc file is included below it
// because a class with Q_OBJECT is defined in this source file and not in a header.
QTEST_GUILESS_MAIN(NewPrintingTest)
#include "NewPrintingTest.moc"
