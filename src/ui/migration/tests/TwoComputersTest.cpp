/*
 * Plays a random but repeatable run of steps on two computers, each with a real library and user
 * data store in a temporary folder and a plain list of what these must hold. A step that writes
 * does so in the real files and in the list alike, and after each step compare reads both
 * computers back and holds them against their lists. The lists know a book by its index in
 * Computer::books, while its library number may differ between the two, so render turns indexes
 * into numbers only when a text is written or compared. In bring, the lists alone foretell what
 * has to come, and then the real import and merge run and must agree. Words, times of creation,
 * colours and states of books come from one counter, m_count, so none of them can be mistaken for
 * another.
 */
#include "migration/LibraryImport.h"

#include "base/Progress.h"
#include "base/SafeFile.h"
#include "books/BookFactory.h"
#include "books/user/UserBook.h"
#include "books/user/UserBookManager.h"
#include "core/AppPaths.h"
#include "library/Library.h"
#include "locations/InternalUrl.h"
#include "userdata/AnnotationStore.h"
#include "userdata/UserDataBackup.h"
#include "userdata/UserDataImport.h"
#include "words/SearchRuns.h"

#include <QRandomGenerator>
#include <QTemporaryDir>
#include <QTest>

using lm::BookId;
using LMLibrary::CLibrary;

namespace
{

struct NoProgress : ILMProgressHandler {
    void OnStart() override {}
    void OnFinish() override {}
    bool OnProgress(float, const QString&) override { return true; }
};

// As -1, it comes out of chance(size + 1) - 1 along with the real indexes, and a loop over the
// books can start with it.
constexpr int bible = -1; // in the place of an own book

/// A word, and a link to one of the reader's own books or the Bible.
struct Text {
    // The word is a fresh value of m_count. The link is an index into the books of the computer
    // that has the text, so it has to be translated when the text is brought over.
    int word = 0, link = bible;
};
using Texts = std::map<int, Text>; // by section

struct OwnBook {
    // Stays 0 for a book that bring foretells, until the import has given it a number.
    std::int32_t number = 0; // in the library
    Texts texts;
    std::vector<int> origin;  // the words, as they came
    std::vector<int> history; // each change
    int originalState = 0;    // the last change that it came with
};

// The text may change later, but the key under which the mark is kept doesn't, so text.word can
// differ from the second in the key.
struct Mark {
    int section;
    Text text;
};
/// By the second in which they were made, and their book.
using Marks = std::map<std::pair<int, int>, Mark>;
/// The colour of each word, by book, section and place.
using Colors = std::map<std::tuple<int, int, int>, int>;

// Apart from the books, since a backup of the user data holds these and no books: restore copies
// and puts back just this part of a Computer.
struct Annotations {
    Marks notes, bookmarks;
    Colors colors;
};

// In the order of the sections, but without their numbers. Links are left out too, since the same
// link has another index on the other computer.
std::vector<int> wordsOf(const Texts& texts)
{
    std::vector<int> words;
    for (const auto& [section, text] : texts)
        words.push_back(text.word);
    return words;
}

// Each section there was must still be there with the same word; later may have more. {1: 4} is
// earlier than {1: 4, 2: 6}, but not than {1: 8, 2: 6}. A changed link alone doesn't count.
bool isEarlierState(const OwnBook& book, const OwnBook& later)
{
    return std::ranges::all_of(book.texts, [&later](const auto& item) {
        const auto there = later.texts.find(item.first);
        return there != later.texts.end() && there->second.word == item.second.word;
    });
}

// It came from the other computer and has the same words as on arrival. A book made here has no
// origin until it is replaced by one that came, so it isn't one of these.
bool isOnlyRead(const OwnBook& book)
{
    return !book.origin.empty() && wordsOf(book.texts) == book.origin;
}

/// 0 when it never was.
int findState(const OwnBook& book, int state)
{
    // Counted from 1, so that the result is also the length of the history up to and including
    // that state.
    const auto found = std::ranges::find(book.history, state);
    return found == book.history.end() ? 0 : int(found - book.history.begin()) + 1;
}

// A book that came has its arrival as the last entry, which the other computer doesn't know. With
// the history {4, 9, 15} and originalState 9, the state is 9 while it is only read; once 18 is
// written, it is 18. A book that isn't only read must have a history.
int stateOf(const OwnBook& book)
{
    return isOnlyRead(book) ? book.originalState : book.history.back();
}

/// Nothing of it has to come.
bool isKnownState(const OwnBook& there, const OwnBook& here)
{
    // That the history here contains the state is enough if either one is only read or they came
    // from different states. If both were written in since the same state, the words there must
    // also still be found here, as the history alone doesn't tell whether they stayed.
    return findState(here, stateOf(there)) > 0 &&
           (isOnlyRead(there) || isOnlyRead(here) || there.originalState != here.originalState ||
            isEarlierState(there, here));
}

/// There he has written since both were the same, and here he hasn't.
bool hasGoneOn(const OwnBook& book, const OwnBook& there, const std::vector<OwnBook>& others)
{
    // If a book there still has exactly these words, that one is the counterpart, and no other may
    // take the place of this book.
    const auto isSame = [&book](const OwnBook& other) { return wordsOf(other.texts) == wordsOf(book.texts); };
    if (std::ranges::any_of(others, isSame))
        return false;
    // For a copy that is only read, the state it came with must be known there. If that book was
    // written in after it came there itself, the state must also lie behind the one it came with.
    // With the history {4, 9, 15, 22} there and 9 as its own original, a copy of 15 has gone on,
    // but a copy of 9 is a sibling and stays apart.
    const int sent = findState(there, book.originalState);
    return isOnlyRead(book) ? sent > 0 && (isOnlyRead(there) || sent > findState(there, there.originalState))
                            : findState(there, stateOf(book)) > 0 && stateOf(there) != stateOf(book);
}

} // namespace

/// Somebody writes at home and on the way, notes and books of his own, and brings over what is on the other computer
/// now and then. Each has what the list says that it must have, once, and all links lead to the book that was meant.
///
///     LM_SEED=7 LM_STEPS=1000 build/release/tests/migration-TwoComputersTest
class TwoComputersTest : public QObject
{
    Q_OBJECT

    /// The real one, and the list.
    struct Computer : Annotations {
        QString home;
        std::unique_ptr<CLibrary> library;
        std::unique_ptr<CLMAnnotationStore> store;
        std::vector<OwnBook> books;

        QString userData() const { return home + "/userdata.db3"; }
        std::int32_t numberOf(int book) const { return book == bible ? 7 : books[book].number; }
        // Asked of the library each time, because for a book that was brought over the import
        // decides where it lies.
        QString folderOf(int book) const { return QFileInfo(library->FindEdition(numberOf(book))->LOCATION).path(); }
        // The same Text gives different links on the two computers if the book has different
        // numbers there, and so compare notices a link that wasn't translated.
        std::string render(const Text& text) const
        {
            return "word" + std::to_string(text.word) + " <a href=\"" +
                   MakeBookUrl(BookId(numberOf(text.link)), 1, "") + "\">there</a>";
        }
    };

private slots:
    void eachHasWhatWasBroughtOver()
    {
        // Lets the environment choose another seed or length; without it, each run has the same
        // steps.
        const auto number = [](const char* name, int otherwise) {
            return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : otherwise;
        };
        qputenv("USER", "somebody");
        m_random.seed(number("LM_SEED", 5));
        m_factory.AddKind("KD4.udf", [this] { return std::make_shared<CLMUserBook>(m_runs); });
        for (Computer& computer : m_computers) {
            computer.home = m_folder.filePath(QString::number(&computer - m_computers));
            computer.library = std::make_unique<CLibrary>();
            computer.store = std::make_unique<CLMAnnotationStore>();
            enter(computer);
            computer.library->Open(CLMAppPaths().GetLibraryFile());
            computer.library->SetFilled();
            QVERIFY(computer.store->Open(computer.userData()));
        }
        for (int step = 0; step < number("LM_STEPS", 80); ++step) {
            Computer& here = m_computers[chance(std::size(m_computers))];
            Computer& other = m_computers[chance(std::size(m_computers))];
            // Steps that can't be done fall through to a later branch: 1 or 2 without a book
            // writes a note, and 6 without a note tries to bring. 10 and 11 bring as well, but
            // only if two different computers were drawn.
            const int what = chance(12);
            m_steps += QString("%1 on %2").arg(what).arg(&here - m_computers);
            if (what == 0)
                makeBook(here);
            else if (what < 3 && !here.books.empty())
                writeInBook(here, chance(here.books.size()));
            else if (what < 5)
                writeNote(here);
            else if (what == 5)
                setBookmark(here);
            else if (what == 6 && !here.notes.empty())
                changeNote(here, std::next(here.notes.begin(), chance(here.notes.size())));
            else if (what == 7)
                restart(here);
            else if (what == 8)
                restore(here);
            else if (what == 9)
                highlight(here);
            else if (&other != &here && here.books.size() < 9) // each that was written in comes anew
                bring(other, here);
            // Both, though at most one of them should have changed: bringing must leave the
            // contents of the source as they were.
            for (const Computer& computer : m_computers)
                compare(computer);
            // A failed check in a helper only returns from that helper, so the loop has to ask.
            // The last twenty steps are printed to show what led there.
            if (QTest::currentTestFailed())
                return qWarning("%s", qPrintable(m_steps.mid(std::max<qsizetype>(0, m_steps.size() - 20)).join("; ")));
        }
    }

private:
    int chance(std::size_t below) { return m_random.bounded(int(below)); }
    // The link may lead to any book the computer has now, or to the Bible: with two books,
    // chance(3) - 1 gives -1, 0 or 1.
    Text newText(const Computer& computer) { return {++m_count, chance(computer.books.size() + 1) - 1}; }
    // Has to come before paths are asked of CLMAppPaths, as both computers live in one process and
    // share its environment.
    void enter(const Computer& computer)
    {
        qputenv("LANTERNIST_SHARED", computer.home.toUtf8());
        qputenv("LANTERNIST_DATA", computer.home.toUtf8());
    }

    void makeBook(Computer& here)
    {
        // Few, so that both computers give one number to several books.
        std::int32_t number = 0xFF0001;
        while (here.library->FindEdition(number))
            ++number;
        LMUserBook::CSummaryInfo header(here.home + QString("/books/book%1").arg(++m_count));
        header.SetBookId(BookId(number));
        header.SetBookName(QString("Book %1").arg(m_count));
        header.SetUserBookType(LMUserBook::Organisation::None);
        LMUserBook::CreateUserBook(header);
        QVERIFY(here.library->AddBook({0, BookId(number), 0, header.GetBookName(), header.GetDatabasePath(), "",
                                       here.library->CategoryFolder(ebcUserBooks), ebcUserBooks}));
        here.books.push_back({.number = number});
        // No book stays empty: newMark draws from its sections and stateOf needs a history.
        writeInBook(here, int(here.books.size()) - 1);
    }

    void writeInBook(Computer& here, int book)
    {
        Texts& texts = here.books[book].texts;
        LMUserBook::CLMUserBookManager manager(here.folderOf(book) + "/KD4.udf");
        // An empty book gets a section without drawing, so the else branch below never draws from
        // nothing.
        const bool isNew = texts.empty() || chance(2);
        const int section =
            isNew ? manager.InsertSection(0, "Section") : std::next(texts.begin(), chance(texts.size()))->first;
        texts[section] = newText(here);
        // m_count is still the word that newText has just given, so a change and the word it wrote
        // have the same number.
        here.books[book].history.push_back(m_count);
        QVERIFY(manager.SetSectionData(section, here.render(texts[section])));
    }

    // The new word is also the second in the key, so the insertion can't meet an older mark. In a
    // book, the section must be one that exists; in the Bible, it is 0 to 2.
    Marks::iterator newMark(const Computer& here, Marks& marks)
    {
        const int book = chance(here.books.size() + 1) - 1;
        const int section =
            book == bible ? chance(3)
                          : std::next(here.books[book].texts.begin(), chance(here.books[book].texts.size()))->first;
        const Text text = newText(here);
        return marks.insert({{text.word, book}, {section, text}}).first;
    }

    /// Each second has one mark.
    void setTime(const Computer& here, const char* table, int id) const
    {
        lm::UserDataStore::Finish(here.userData()); // it comes a little later
        sqlite3x::sqlite3_connection database(here.userData(), sqlite3x::sqlite3_connection::Access::existing);
        // Uses m_count as it stands, so it must be called before anything else counts on after
        // newMark. Only then does the time in the database match the key in the list.
        lm::changeRows(database, std::string("update ") + table + " set CREATED = ? where PKID = ?", timeOf(m_count),
                       id);
    }
    // Counts become seconds since 1970: 75 is 1970-01-01T00:01:15Z.
    static QString timeOf(int count) { return QDateTime::fromSecsSinceEpoch(count, Qt::UTC).toString(Qt::ISODate); }

    void writeNote(Computer& here)
    {
        const auto& [key, mark] = *newMark(here, here.notes);
        CLMNote note({BookId(here.numberOf(key.second)), mark.section}, here.render(mark.text));
        QVERIFY(here.store->UpdateNote(note));
        setTime(here, "NOTES", note.GetId());
    }

    void setBookmark(Computer& here)
    {
        const auto& [key, mark] = *newMark(here, here.bookmarks);
        CLMBookMark bookmark({BookId(here.numberOf(key.second)), mark.section}, 3);
        bookmark.SetText(std::to_string(mark.text.word));
        bookmark.SetCategory(here.store->GetCategories().front().id);
        QVERIFY(here.store->UpdateBookmark(bookmark));
        setTime(here, "BOOKMARKS", bookmark.GetId());
    }

    void highlight(Computer& here)
    {
        // Only the place is wanted, since highlights are listed by word and not as marks;
        // m_nowhere takes the rest.
        const auto& [key, mark] = *newMark(here, m_nowhere);
        const int first = chance(20), last = first + chance(8);
        // Each highlight has a colour of its own. Where it covers part of an older one, the list
        // gives the common words the new colour, and the store has to cut the older one
        // accordingly.
        CLMBookMark highlight({BookId(here.numberOf(key.second)), mark.section}, {first, last}, ++m_count);
        QVERIFY(here.store->UpdateBookmark(highlight));
        for (int word = first; word <= last; ++word)
            here.colors[{key.second, mark.section, word}] = m_count;
    }

    // Finds the real note by its second of creation, which a change of text leaves alone. One time
    // in three it is deleted, else it gets a new text under the old key.
    void changeNote(Computer& here, Marks::iterator known)
    {
        const BookId book(here.numberOf(known->first.second));
        for (CLMNote note : here.store->GetNotesInRange(book)) {
            if (note.GetCreationTime().toSecsSinceEpoch() != known->first.first)
                continue;
            if (chance(3) == 0) {
                QVERIFY(here.store->DeleteNote(note));
                here.notes.erase(known);
            } else {
                known->second.text = newText(here);
                note.SetText(here.render(known->second.text));
                QVERIFY(here.store->UpdateNote(note));
            }
            // After erase, known is no longer valid, so the loop must not go on to compare with
            // it.
            return;
        }
        QFAIL("the note isn't there");
    }

    void restart(Computer& here)
    {
        enter(here);
        // Both are closed before the rescue and opened again after it, as at a new start of the
        // program. The lists stay as they are, so nothing may be lost by it.
        here.store->Close();
        here.library->Close();
        QCOMPARE(lm::rescueUserData(here.userData()), QString());
        QVERIFY(here.store->Open(here.userData()));
        QCOMPARE(here.library->Open(CLMAppPaths().GetLibraryFile()), CLibrary::State::opened);
    }

    /// What was written after the backup is what the reader wants to be rid of.
    void restore(Computer& here)
    {
        const QString backup = here.home + "/backup.db3";
        if (!QFile::exists(backup) || chance(2)) {
            QCOMPARE(lm::backUpUserData(here.userData(), backup), QString());
            // Only the Annotations part of the computer is copied. Books are never taken out of
            // the list, so the indexes in an old copy still fit when it is put back.
            m_backups[here.home] = here;
        } else {
            QCOMPARE(lm::restoreUserData(backup, here.userData()), QString());
            static_cast<Annotations&>(here) = m_backups[here.home];
        }
    }

    /// What comes from there, and what it is here.
    void bring(Computer& there, Computer& here)
    {
        enter(here);
        lm::UserDataStore::Finish(there.userData()); // else it's another program
        std::vector<int> places;
        std::set<std::int32_t> renewed; // by their numbers there
        int come = 0;
        // The search goes through the books as they were before this round, so two books there
        // can't be joined because the first has just come.
        const std::vector<OwnBook> before = here.books;
        std::set<int> whole; // they say what they say there
        for (const OwnBook& book : there.books) {
            const auto find = [&](const auto& isSame) {
                const auto same = std::ranges::find_if(before, isSame);
                return same == before.end() ? -1 : int(same - before.begin());
            };
            // Finds the index by the address within before, so it may only be asked about elements
            // of that list. It keeps a book here from being replaced twice in one round.
            const auto isRenewed = [&](const OwnBook& known) { return whole.contains(int(&known - &before[0])); };
            const std::vector<int> words = wordsOf(book.texts);
            // The first choice is a book with the same words now or on arrival. In the second case
            // the reader has written on here, and what is there is merely what he began with.
            int place =
                find([&](const OwnBook& known) { return wordsOf(known.texts) == words || known.origin == words; });
            if (place < 0)
                place = find([&](const OwnBook& known) { return !isRenewed(known) && isKnownState(book, known); });
            if (place < 0) {
                // Last, a book here that is out of date takes over the text from there and keeps
                // its place and number. If there is none, the book is new and gets a place at the
                // end.
                place = find(
                    [&](const OwnBook& known) { return !isRenewed(known) && hasGoneOn(known, book, there.books); });
                if (place < 0) {
                    place = int(here.books.size());
                    here.books.emplace_back();
                } else {
                    renewed.insert(book.number);
                }
                OwnBook& known = here.books[place];
                // Asked before the texts are replaced, as it depends on the old ones. A new place
                // has no texts and isn't his own.
                const bool isOwn = !known.texts.empty() && !isOnlyRead(known);
                known.texts = book.texts;
                const std::vector<int> former = std::exchange(known.history, book.history);
                // Keeps what happened here after the state it came with. With the former history
                // {4, 9, 12} and originalState 9, findState gives 2 and copying starts at 12,
                // unless the book there has that too.
                if (!former.empty() && !isOwn) // others may have it from here
                    std::copy_if(former.begin() + findState({.history = former}, known.originalState), former.end(),
                                 std::back_inserter(known.history),
                                 [&](int state) { return findState(book, state) == 0; });
                if (isOwn) { // he may go on there
                    // Cuts off an arrival there, so that the last entry is the state of the text:
                    // {4, 9, 15} of a copy that came with 9 becomes {4, 9}.
                    known.history.resize(findState(book, stateOf(book)));
                } else {
                    known.origin = words;
                    known.originalState = book.history.back();
                    // The arrival is a state of its own. If this copy is brought on, that becomes
                    // its originalState there, which shows hasGoneOn that it was sent from here
                    // and isn't a sibling.
                    known.history.push_back(++m_count); // it came
                }
                whole.insert(place);
                ++come;
            }
            places.push_back(place);
        }
        // From an index there to the one here. It needs the complete list of places, since a text
        // may link to a book that comes later in the list; hence the links are moved after the
        // loop.
        const auto move = [&](int book) { return book == bible ? bible : places[book]; };
        for (const int book : whole)
            for (auto& [section, text] : here.books[book].texts)
                text.link = move(text.link);
        int marks = 0;
        const auto add = [&](Marks& known, const Marks& others) {
            // A copy, since the list of the other computer must keep its own links. A mark that is
            // already known here stays as it is and isn't counted.
            for (auto [key, mark] : others) {
                mark.text.link = move(mark.text.link);
                marks += known.insert({{key.first, move(key.second)}, mark}).second;
            }
        };
        add(here.notes, there.notes);
        add(here.bookmarks, there.bookmarks);
        for (const auto& [place, color] : there.colors)
            here.colors.insert({{move(std::get<0>(place)), std::get<1>(place), std::get<2>(place)}, color});

        // The second time, everything is already here, so neither books nor marks may come again.
        for (const bool isFirst : {true, false}) {
            NoProgress progress;
            // Asked before the import, to see whether the numbers can be foretold without it.
            auto numbers = lm::findBookNumbers(there.home + "/lib.db3", *here.library, m_factory, CLMAppPaths());
            const lm::ImportPart part =
                lm::importLibrary(there.home + "/lib.db3", *here.library, m_factory, CLMAppPaths(), progress);
            QCOMPARE(part.problems, std::vector<QString>());
            QCOMPARE(int(part.came.size()), isFirst ? come : 0);
            for (std::size_t i = 0; i < places.size(); ++i) {
                OwnBook& book = here.books[places[i]];
                const std::int32_t number = part.numbers.at(there.books[i].number);
                if (book.number == 0)
                    book.number = number;
                QCOMPARE(number, book.number);
            }
            // Notes may come without their books, and these later. In an earlier state, they wait for their items.
            for (const std::int32_t book : renewed)
                if (isFirst && !numbers.contains(book))
                    numbers[book] = part.numbers.at(book);
            QCOMPARE(numbers, part.numbers);
            // Of what was changed on both, the later text stays.
            sqlite3x::sqlite3_connection(there.userData()).execute("update NOTES set CHANGED = '2020'");
            // The text here is the later one for each note that both have, which is what the list
            // expects: its insert leaves a known mark alone.
            sqlite3x::sqlite3_connection(here.userData()).execute("update NOTES set CHANGED = '2030'");
            lm::MergedUserData merged;
            QCOMPARE(lm::mergeUserData(there.userData(), here.userData(), merged, part.numbers), QString());
            QCOMPARE(merged.notes + merged.bookmarks, isFirst ? marks : 0);
            // The list has colours by word and not by highlight, so the first time there is no
            // number to expect, and compare looks at the words.
            QVERIFY(isFirst || merged.highlights == 0);
        }
    }

    void compare(const Computer& here) const
    {
        QCOMPARE(here.library->FindBooksByCategory(ebcUserBooks).size(), here.books.size());
        // Multisets, so that a mark which came twice is noticed as well as one that is missing.
        std::multiset<std::string> found, wanted;
        Colors colors;
        const auto describe = [](int book, int section, const std::string& text) {
            return "book " + std::to_string(book) + ", section " + std::to_string(section) + ": " + text;
        };
        // Without the cast, -1 would be compared as a huge unsigned number and the loop would not
        // run at all.
        for (int book = bible; book < int(here.books.size()); ++book) {
            const BookId number(here.numberOf(book));
            for (const CLMNote& note : here.store->GetNotesInRange(number))
                found.insert(describe(book, note.GetSectionKey(), note.GetText()));
            for (const CLMBookMark& mark : here.store->GetBookmarks(number)) {
                if (!mark.IsHighlight())
                    found.insert(describe(book, mark.GetSectionKey(), mark.GetText()));
                else
                    for (int word = mark.GetStart(); word <= mark.GetEnd(); ++word)
                        QVERIFY(colors.insert({{book, mark.GetSectionKey(), word}, mark.GetColor()}).second);
            }
            if (book == bible)
                continue;
            const LMUserBook::CLMUserBookManager manager(here.folderOf(book) + "/KD4.udf");
            QCOMPARE(std::int32_t(manager.GetSummaryInfo().GetBookId()), here.numberOf(book));
            for (const auto& [section, text] : here.books[book].texts)
                QCOMPARE(manager.GetSectionData(section).value_or(""), here.render(text));
            // One for each section, so a section that the list doesn't have is noticed too.
            QCOMPARE(manager.GetParentLinks().size(), here.books[book].texts.size());
        }
        for (const auto& [key, note] : here.notes)
            wanted.insert(describe(key.second, note.section, here.render(note.text)));
        for (const auto& [key, mark] : here.bookmarks)
            wanted.insert(describe(key.second, mark.section, std::to_string(mark.text.word)));
        std::vector<std::string> differences;
        std::ranges::set_symmetric_difference(found, wanted, std::back_inserter(differences));
        for (const std::string& text : differences)
            qWarning("%s %s", found.contains(text) ? "too much:" : "missing:", text.c_str());
        QVERIFY(differences.empty());
        QVERIFY(colors == here.colors);
    }

    const lm::SearchRuns m_runs;
    CLMBookFactory m_factory;
    // Stands before the computers and is therefore destroyed after them, when their libraries and
    // stores no longer use the files in it.
    QTemporaryDir m_folder;
    Computer m_computers[2];
    std::map<QString, Annotations> m_backups;
    Marks m_nowhere;
    QRandomGenerator m_random;
    QStringList m_steps;
    // Shared by both computers, so that what is made on one never looks like something made on the
    // other.
    int m_count = 0;
};

QTEST_GUILESS_MAIN(TwoComputersTest)
#include "TwoComputersTest.moc"
