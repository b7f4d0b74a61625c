/*
 * Keeps a reader's notes, bookmarks, highlights and categories, and outlines of books, in SQLite
 * tables. Lookups run inside read(); notes() and bookmarks() turn rows into objects there and put
 * a mark of another printing at section -1. Edits by the reader run inside change() or
 * changeWhileReading() and emit a signal once they are stored. Work that the program does by
 * itself can go through arrange(), which has opened() called later so that marks are read anew.
 * m_printingsLock guards m_printings and m_comingOutlines.
 */
#include "userdata/AnnotationStore.h"

#include "books/Subjects.h"
#include "userdata/ClosedHtml.h"
#include "userdata/HighlightWords.h"
#include "userdata/NoteWords.h"
#include "userdata/Outline.h"
#include "words/Matching.h"

#include <set>

using namespace sqlite3x;
using lm::changeRows;
using Connection = sqlite3_connection;

namespace
{

// Whole seconds in UTC, from the year down to the second: as text these sort by time, which "order
// by CREATED" needs. Notes made in the same second are equal here, so that order goes on with
// PKID.
QString now()
{
    return QDateTime::currentDateTimeUtc().toString(Qt::ISODate);
}

/// The first column of every row.
template <class Value, class... Values>
std::vector<Value> readColumn(Connection& database, std::string_view sql, const Values&... values)
{
    sqlite3_statement statement(database, sql);
    sqlite3_cursor rows = statement.bind_all(values...).execute_reader();
    std::vector<Value> found;
    while (rows.read())
        found.emplace_back(rows.get_int(0));
    return found;
}

std::optional<CLMNote> first(std::vector<CLMNote> notes)
{
    return notes.empty() ? std::nullopt : std::optional(std::move(notes.front()));
}

struct NotesOfSection {
    std::int32_t oldest;
    std::vector<std::int32_t> others;
    std::string text;
};

/// What one of them holds already isn't written twice. When the next one was made stands before it, out of sight: by
/// that an import knows it, whatever the reader makes of it here.
std::string joinBelow(const std::string& text, const std::string& next, const std::string& made)
{
    // The brackets around both let only whole pieces between tags match: a text "hope" is found in
    // a paragraph of just that word, but not in "hopeful".
    const auto holds = [](const std::string& one, const std::string& other) {
        return ('>' + one + '<').find('>' + other + '<') != std::string::npos;
    };
    if (holds(text, next))
        return text;
    if (holds(next, text))
        return next;
    // Both texts go through closedHtml, since a tag left open in the upper one would reach into
    // the lower one. What doesn't begin as a paragraph gets a block of its own, or it would run on
    // in the same line.
    const std::string below = lm::closedHtml(next);
    return lm::closedHtml(text) + "<!--" + made + "-->" +
           (below.starts_with("<p") ? below : "<div>" + below + "</div>");
}

/// The same key may mean another section in another printing, and -1 means none.
std::vector<NotesOfSection> findNotesToJoin(Connection& database)
{
    // MET counts the notes of a section whatever their printing, so it only narrows the rows down.
    // The order puts those of one printing together, the oldest first, and the loop relies on
    // both.
    sqlite3_statement statement(
        database,
        "with MET as (select BOOKID, SECTIONKEY from NOTES where SECTIONKEY >= 0 "
        "group by BOOKID, SECTIONKEY having count(*) > 1) "
        "select PKID, TEXT, CREATED, BOOKID, SECTIONKEY, PRINTING from NOTES join MET using (BOOKID, SECTIONKEY) "
        "order by BOOKID, SECTIONKEY, PRINTING, CREATED, PKID");
    std::vector<NotesOfSection> found;
    // Equals no row, since the query asks for keys from 0 up; so the first row starts a group.
    std::tuple<int, int, std::string> last{0, -1, {}};
    for (sqlite3_cursor row = statement.execute_reader(); row.read();) {
        const std::tuple section(row.get_int(3), row.get_int(4), row.get_string(5));
        if (std::exchange(last, section) != section) {
            found.push_back({.oldest = row.get_int(0), .others = {}, .text = row.get_string(1)});
            continue;
        }
        found.back().others.push_back(row.get_int(0));
        found.back().text = joinBelow(found.back().text, row.get_string(1), row.get_string(2));
    }
    // Three notes at key 7, two of printing A and one of B, give two groups; that of B has a
    // single note and goes.
    std::erase_if(found, [](const NotesOfSection& notes) { return notes.others.empty(); });
    return found;
}

/// Bookmarks and highlights that equal an older one, since both were made in editions that are one now.
const std::string repeatedMarks =
    "from BOOKMARKS where SECTIONKEY >= 0 and PKID not in (select min(PKID) from BOOKMARKS "
    "group by BOOKID, SECTIONKEY, PRINTING, POSITION, MSTART, MEND, COLOR, CATEGORY, "
    "iif(POSITION is null, '', NAME || char(10) || MTEXT))";

/// Words that were highlighted in two such editions, or by another reader in his. Without the plus, each would be
/// compared with all others of its book.
const std::string sharedWords =
    "from BOOKMARKS as first join BOOKMARKS as next using (BOOKID, SECTIONKEY, PRINTING) where +SECTIONKEY >= 0 and "
    "next.PKID > first.PKID and next.MSTART <= first.MEND and next.MEND >= first.MSTART";

/// Each stays in the highlight that was here first.
void shareOutWords(Connection& database)
{
    // The five names stand for the slots of this array, so filling it from a row also moves kept
    // on. It starts at 0 and rises with each turn, which ends the loop.
    std::array<std::int32_t, 5> shared{};
    const auto& [book, section, start, end, kept] = shared;
    while (true) {
        // Highlight 4 on words 3 to 6 and highlight 9 on words 6 to 8 share word 6: the row is
        // that of 4, and words 3 to 6 are then cleared with 4 as the one to keep.
        sqlite3_statement statement(database, "select BOOKID, SECTIONKEY, first.MSTART, first.MEND, first.PKID " +
                                                  sharedWords + " and first.PKID > ? order by first.PKID limit 1");
        {
            // The cursor ends with this block, before clearWords changes the table it reads.
            sqlite3_cursor row = statement.bind_all(kept).execute_reader();
            if (!row.read())
                return;
            for (int column = 0; column < int(shared.size()); ++column)
                shared[column] = row.get_int(column);
        }
        lm::clearWords(database, lm::BookId(book), section, {start, end}, {}, "main", kept);
    }
}

/// Null for none, and for one that was deleted meanwhile.
const std::string existingCategory = "(select PKID from CATEGORIES where PKID = ?)";

} // namespace

// --- notes

template <class... Values>
std::vector<CLMNote> CLMAnnotationStore::notes(std::string_view condition, const Values&... values) const
{
    // The condition becomes part of the SQL as it stands; what varies goes in through values. It
    // compares the stored SECTIONKEY, whereas m_section is what presentPlace makes of it, so a
    // caller that asks for sections has to check m_section afterwards.
    return read([&](Connection& database) {
        sqlite3_statement statement(database,
                                    "select PKID, BOOKID, SECTIONKEY, POSITION, NAME, TEXT, CREATED, CHANGED, "
                                    "PRINTING from NOTES " +
                                        std::string(condition));
        sqlite3_cursor rows = statement.bind_all(values...).execute_reader();
        std::vector<CLMNote> found;
        while (rows.read()) {
            CLMNote note;
            note.m_id = rows.get_int(0);
            note.m_book = lm::BookId(rows.get_int(1));
            note.m_section = presentPlace(note.m_book, rows.get_int(2), rows.get_string(8));
            note.m_word = rows.get_int(3);
            note.m_name = rows.get_string(4);
            note.m_text = rows.get_string(5);
            note.m_created = rows.get_qstring(6);
            note.m_changed = rows.get_qstring(7);
            found.push_back(std::move(note));
        }
        return found;
    });
}

std::optional<CLMNote> CLMAnnotationStore::GetNote(std::int32_t note) const
{
    return first(notes("where PKID = ?", note));
}

std::optional<CLMNote> CLMAnnotationStore::FindAgain(const CLMNote& note) const
{
    // Number and time of making must both fit; otherwise the first note at the same place is
    // taken.
    std::optional<CLMNote> found = GetNote(note.m_id);
    // In a backup another one may have this number.
    return found && found->m_created == note.m_created ? found : GetSectionNotesAt(note.GetLocation());
}

std::optional<CLMNote> CLMAnnotationStore::GetSectionNotesAt(const CLMBookLocation& section) const
{
    std::vector<CLMNote> found =
        notes("where BOOKID = ? and SECTIONKEY = ? order by PKID", section.GetBookId(), section.GetSection());
    // Drops notes that matched by their stored key but belong to another printing. Of the rest,
    // the one with the lowest PKID is returned.
    std::erase_if(found, [&](const CLMNote& note) { return note.m_section != section.GetSection(); });
    return first(std::move(found));
}

// Tells only whether there is a note, and hands none out.
bool CLMAnnotationStore::GetSectionNotes(lm::BookId book, std::int32_t section) const
{
    return GetSectionNotesAt(CLMBookLocation(book, section)).has_value();
}

std::vector<CLMNote> CLMAnnotationStore::GetNotesInRange(lm::BookId book, std::int32_t first, std::int32_t last) const
{
    std::vector<CLMNote> found =
        notes("where BOOKID = ? and SECTIONKEY between ? and ? order by SECTIONKEY, PKID", book, first, last);
    // With a first from 0 up, this drops the notes that presentPlace put at -1.
    std::erase_if(found, [first](const CLMNote& note) { return note.m_section < first; });
    return found;
}

std::vector<CLMAnnotationStore::NotePlace> CLMAnnotationStore::GetNotePlaces(lm::BookId book) const
{
    return read([&](Connection& database) {
        sqlite3_statement statement(database, "select PKID, SECTIONKEY, SUBJECT, PRINTING from NOTES where BOOKID = ? "
                                              "order by SECTIONKEY, PKID");
        sqlite3_cursor rows = statement.bind_all(book).execute_reader();
        std::vector<NotePlace> found;
        while (rows.read())
            found.push_back({rows.get_int(0), presentPlace(book, rows.get_int(1), rows.get_string(3)),
                             lm::subjectIn(rows.get_string(2))});
        return found;
    });
}

std::vector<lm::BookId> CLMAnnotationStore::GetNotedBooks() const
{
    return read([](Connection& database) {
        return readColumn<lm::BookId>(database, "select distinct BOOKID from NOTES order by BOOKID");
    });
}

std::int32_t CLMAnnotationStore::GetLastNoteId() const
{
    return read([](Connection& database) { return database.execute_int("select max(PKID) from NOTES"); });
}

PositionTable CLMAnnotationStore::FindNoteWord(const QString& word, lm::WordMatching matching) const
{
    // The word and each candidate go through wordKey with the same matching before they are
    // compared. That happens here and not in the SQL, so every distinct word of the index is
    // tried, and the places are then fetched by the word as it is stored.
    const QString pattern = lm::wordKey(word, matching);
    return read([&](Connection& database) {
        PositionTable hits;
        sqlite3_statement places(database, "select NOTEID, POSITION from NOTESWORDSEARCH where WORD = ?");
        sqlite3_statement words(database, "select distinct WORD from NOTESWORDSEARCH");
        for (sqlite3_cursor known = words.execute_reader(); known.read();) {
            const QString candidate = known.get_qstring(0);
            if (!MatchWildcard(pattern, lm::wordKey(candidate, matching), true))
                continue;
            for (sqlite3_cursor rows = places.bind_all(candidate).execute_reader(); rows.read();)
                hits.push_back({rows.get_int(0), rows.get_int(1)});
        }
        std::sort(hits.begin(), hits.end());
        return hits;
    });
}

// Stores a new note if m_id is 0, and otherwise changes the one with that id. The caller's note is
// overwritten only after success, so a failure leaves it as it was.
bool CLMAnnotationStore::UpdateNote(CLMNote& note, std::int32_t former)
{
    // Place and time of making are written for a new note only. In an old one m_section may be the
    // -1 from presentPlace, and writing that would lose the stored key.
    const bool isNew = note.m_id == 0;
    CLMNote stored = note;
    stored.m_changed = now();
    const bool isDone = change([&](Connection& database) {
        if (isNew) {
            stored.m_created = stored.m_changed;
            // The note gets the number in former if that is free: 12 stays 12 unless a row has it.
            // If it is taken, or former is 0, the null lets SQLite choose. The bare question marks
            // count on from ?1, so they take the second value onwards.
            changeRows(database,
                       "insert into NOTES (PKID, BOOKID, SECTIONKEY, POSITION, NAME, TEXT, CREATED, CHANGED) values "
                       "(iif(?1 in (select PKID from NOTES), null, nullif(?1, 0)), ?, ?, ?, ?, ?, ?, ?)",
                       former, stored.m_book, stored.m_section, stored.m_word, stored.m_name, stored.m_text,
                       stored.m_created, stored.m_changed);
            stored.m_id = int(database.last_insert_id());
        } else if (!changeRows(database,
                               "update NOTES set POSITION = ?, NAME = ?, TEXT = ?, CHANGED = ? where PKID = ?",
                               stored.m_word, stored.m_name, stored.m_text, stored.m_changed, stored.m_id)) {
            return false;
        }
        lm::indexNote(database, stored.m_id, stored.m_text);
        return true;
    });
    if (!isDone)
        return false;
    note = stored;
    if (isNew)
        emit noteAdded(stored);
    else
        emit noteChanged(stored);
    return true;
}

bool CLMAnnotationStore::DeleteNote(const CLMNote& note)
{
    const bool isDeleted = change(
        [&](Connection& database) { return changeRows(database, "delete from NOTES where PKID = ?", note.m_id); });
    if (isDeleted)
        emit noteDeleted(note);
    return isDeleted;
}

bool CLMAnnotationStore::DeleteNotes(lm::BookId book)
{
    // Read before the delete, since the signals need the notes and their rows are gone afterwards.
    const std::vector<CLMNote> deleted = GetNotesInRange(book);
    const bool isDone =
        change([&](Connection& database) { return changeRows(database, "delete from NOTES where BOOKID = ?", book); });
    if (isDone)
        for (const CLMNote& note : deleted)
            emit noteDeleted(note);
    return isDone;
}

// Joins notes that stand in the same section of one printing, and clears up marks that repeat or
// overlap. It looks first and leaves if there is nothing to do, because arrange() has opened()
// called even if no row changed.
void CLMAnnotationStore::JoinNotes()
{
    const auto hasRepeated = [](Connection& database) {
        return database.execute_int("select exists (select 1 " + repeatedMarks + ") or exists (select 1 " +
                                    sharedWords + ")") != 0;
    };
    if (read(findNotesToJoin).empty() && !read(hasRepeated))
        return;
    arrange([](Connection& database) {
        // Looked for again, since the first result only answered whether there are any. The list
        // is complete before the loop starts, so its cursor is closed when rows are deleted.
        for (const NotesOfSection& notes : findNotesToJoin(database)) {
            changeRows(database, "update NOTES set TEXT = ? where PKID = ?", notes.text, notes.oldest);
            lm::indexNote(database, notes.oldest, notes.text);
            for (const std::int32_t other : notes.others)
                changeRows(database, "delete from NOTES where PKID = ?", other);
        }
        // A repeated highlight also overlaps its twin, so deleting the repeats first leaves
        // shareOutWords only highlights that differ.
        changeRows(database, "delete " + repeatedMarks);
        shareOutWords(database);
        return true;
    });
}

// --- bookmarks and highlights

template <class... Values>
std::vector<CLMBookMark> CLMAnnotationStore::bookmarks(std::string_view condition, const Values&... values) const
{
    // Here a null becomes -1, and insert() turns -1 back into null: a bookmark on a word has
    // POSITION, a highlight has MSTART and MEND. The sorting is added after the condition, which
    // therefore can't have one of its own.
    return read([&](Connection& database) {
        sqlite3_statement statement(
            database, "select PKID, BOOKID, SECTIONKEY, ifnull(POSITION, -1), ifnull(MSTART, -1), ifnull(MEND, -1), "
                      "WORDCOUNTER, COLOR, ifnull(CATEGORY, -1), NAME, MTEXT, CREATED, PRINTING from BOOKMARKS " +
                          std::string(condition) + " order by PKID");
        sqlite3_cursor rows = statement.bind_all(values...).execute_reader();
        std::vector<CLMBookMark> found;
        while (rows.read()) {
            CLMBookMark bookmark;
            bookmark.m_id = rows.get_int(0);
            bookmark.m_book = lm::BookId(rows.get_int(1));
            bookmark.m_section = presentPlace(bookmark.m_book, rows.get_int(2), rows.get_string(12));
            bookmark.m_word = rows.get_int(3);
            bookmark.m_words = {rows.get_int(4), rows.get_int(5)};
            bookmark.m_wordCounter = rows.get_int(6);
            bookmark.m_color = rows.get_int(7);
            bookmark.m_category = rows.get_int(8);
            bookmark.m_name = rows.get_string(9);
            bookmark.m_text = rows.get_string(10);
            bookmark.m_created = rows.get_qstring(11);
            found.push_back(std::move(bookmark));
        }
        return found;
    });
}

std::vector<CLMBookMark> CLMAnnotationStore::GetBookmarks(lm::BookId book, std::int32_t first, std::int32_t last) const
{
    std::vector<CLMBookMark> found = bookmarks("where BOOKID = ? and SECTIONKEY between ? and ?", book, first, last);
    std::erase_if(found, [first](const CLMBookMark& bookmark) { return bookmark.m_section < first; });
    return found;
}

std::vector<CLMBookMark> CLMAnnotationStore::GetAllBookmarks() const
{
    return bookmarks("");
}

std::vector<CLMBookMark> CLMAnnotationStore::GetBookmarksInCategory(std::int32_t category) const
{
    return bookmarks("where CATEGORY = ?", category);
}

std::vector<CLMBookMark> CLMAnnotationStore::FindBookmarks(const QString& text) const
{
    // Compared in Qt, as SQLite's own "like" ignores case only for ASCII letters. An empty text is
    // contained in every name and so finds all bookmarks.
    std::vector<CLMBookMark> found = GetAllBookmarks();
    std::erase_if(found, [&](const CLMBookMark& bookmark) {
        return !QString::fromStdString(bookmark.m_name).contains(text, Qt::CaseInsensitive) &&
               !QString::fromStdString(bookmark.m_text).contains(text, Qt::CaseInsensitive);
    });
    return found;
}

std::vector<lm::BookId> CLMAnnotationStore::GetBookmarkedBooks() const
{
    return read([](Connection& database) {
        return readColumn<lm::BookId>(database, "select distinct BOOKID from BOOKMARKS order by BOOKID");
    });
}

int CLMAnnotationStore::CountOverlappingHighlights(const CLMBookLocation& section, lm::WordRange words) const
{
    const std::int32_t page = section.GetSection();
    // Both ends belong to a range: words 5 to 8 overlap words 8 to 10, but not words 9 to 10.
    return int(std::ranges::count_if(GetBookmarks(section.GetBookId(), page, page), [&](const CLMBookMark& bookmark) {
        return bookmark.IsHighlight() && bookmark.m_words.first <= words.last && bookmark.m_words.last >= words.first;
    }));
}

// Bookmarks with id 0 are inserted; the others get a new color, name, text and category, while
// their words and place stay. One that has no row any more makes the result false, and then the
// caller's span isn't touched.
bool CLMAnnotationStore::UpdateBookmarks(std::span<CLMBookMark> bookmarks, const std::string& nameBehind)
{
    std::vector<CLMBookMark> changed(bookmarks.begin(), bookmarks.end());
    for (CLMBookMark& bookmark : changed)
        if (bookmark.m_id == 0)
            bookmark.m_created = now();
    const auto stored = std::make_shared<std::vector<CLMBookMark>>(); // with their new ids
    // The work owns copies of what it uses and shares only stored. Each run starts from changed,
    // where new bookmarks still have id 0, so it can be repeated; the ids of the first run that
    // succeeds are kept.
    const bool isDone = changeWhileReading([=](Connection& database) {
        std::vector<CLMBookMark> marks = changed;
        const bool areThere = std::ranges::all_of(marks, [&](CLMBookMark& bookmark) {
            if (bookmark.m_id == 0) {
                insert(database, bookmark, nameBehind);
                return true;
            }
            // The value for existingCategory is bound where that text stands, before PKID. Whoever
            // moves it in the SQL must move the argument too.
            return changeRows(database,
                              "update BOOKMARKS set COLOR = ?, NAME = ?, MTEXT = ?, CATEGORY = " + existingCategory +
                                  " where PKID = ?",
                              bookmark.m_color, bookmark.m_name, bookmark.m_text, bookmark.m_category, bookmark.m_id);
        });
        if (areThere && stored->empty())
            *stored = std::move(marks);
        return areThere;
    });
    if (!isDone)
        return false;
    std::ranges::copy(*stored, bookmarks.begin());
    tellChanged(*stored);
    return true;
}

void CLMAnnotationStore::tellChanged(std::span<const CLMBookMark> bookmarks)
{
    // A set, so that ten marks in one section give a single signal.
    std::set<std::pair<lm::BookId, std::int32_t>> sections;
    for (const CLMBookMark& bookmark : bookmarks)
        sections.emplace(bookmark.m_book, bookmark.m_section);
    for (const auto& [book, section] : sections)
        emit bookmarksChanged(book, section);
}

// Clears the words of a highlight before its row is there, so that no word lies in two highlights.
// The other way round, the new row would be among those to be cleared.
void CLMAnnotationStore::insert(Connection& database, CLMBookMark& bookmark, const std::string& nameBehind)
{
    if (bookmark.IsHighlight())
        lm::clearWords(database, bookmark.m_book, bookmark.m_section, bookmark.m_words, nameBehind);
    changeRows(database,
               "insert into BOOKMARKS (BOOKID, SECTIONKEY, POSITION, MSTART, MEND, WORDCOUNTER, COLOR, NAME, MTEXT, "
               "CREATED, AROUND, CATEGORY) values (?, ?, nullif(?, -1), nullif(?, -1), nullif(?, -1), ?, ?, ?, ?, ?, "
               "?, " +
                   existingCategory + ")",
               bookmark.m_book, bookmark.m_section, bookmark.m_word, bookmark.m_words.first, bookmark.m_words.last,
               bookmark.m_wordCounter, bookmark.m_color, bookmark.m_name, bookmark.m_text, bookmark.m_created,
               bookmark.m_verse, bookmark.m_category);
    bookmark.m_id = int(database.last_insert_id());
}

bool CLMAnnotationStore::DeleteBookmarks(std::span<const CLMBookMark> bookmarks)
{
    const bool isDeleted =
        changeWhileReading([deleted = std::vector(bookmarks.begin(), bookmarks.end())](Connection& database) {
            return std::ranges::all_of(deleted, [&](const CLMBookMark& bookmark) {
                return changeRows(database, "delete from BOOKMARKS where PKID = ?", bookmark.m_id);
            });
        });
    if (isDeleted)
        tellChanged(bookmarks);
    return isDeleted;
}

bool CLMAnnotationStore::TrimHighlights(const CLMBookLocation& section, lm::WordRange words,
                                        const std::string& nameBehind)
{
    // True also if no highlight lay on these words; the signal is sent then as well.
    const bool isDone = changeWhileReading([=](Connection& database) {
        lm::clearWords(database, section.GetBookId(), section.GetSection(), words, nameBehind);
        return true;
    });
    if (isDone)
        emit bookmarksChanged(section.GetBookId(), section.GetSection());
    return isDone;
}

// --- new printings of books

void CLMAnnotationStore::SetPrinting(lm::BookId book, const std::string& printing)
{
    // Replaces the whole set, so printings that ShowAsPresent added before are no longer shown.
    const std::lock_guard lock(m_printingsLock);
    m_printings[book] = {printing};
}

void CLMAnnotationStore::ShowAsPresent(lm::BookId book, const std::string& former)
{
    const std::lock_guard lock(m_printingsLock);
    // Queued, because opened() must not run while the lock is held: whoever reads marks then comes
    // to presentPlace, which takes the same lock. A printing that was in the set already causes no
    // call.
    if (m_printings[book].insert(former).second)
        QMetaObject::invokeMethod(this, &CLMAnnotationStore::opened, Qt::QueuedConnection);
}

/// New marks have no printing yet, and are in the present one.
std::int32_t CLMAnnotationStore::presentPlace(lm::BookId book, std::int32_t section, const std::string& printing) const
{
    // With only printing A on show, a mark at section 12 stays there if its printing is A or
    // empty, and gets -1 if it is B. A book without an entry has its marks where they are stored,
    // and so has one whose set holds an empty printing.
    const std::lock_guard lock(m_printingsLock);
    const auto present = m_printings.find(book);
    const bool isOther = !printing.empty() && present != m_printings.end() && !present->second.contains({}) &&
                         !present->second.contains(printing);
    return isOther ? -1 : section;
}

std::vector<CLMAnnotationStore::Mark> CLMAnnotationStore::GetMarksOfOtherPrintings(lm::BookId book,
                                                                                   const std::string& printing) const
{
    return read([&](Connection& database) {
        // The leading 0, 1 and 2 are cast to Mark::Kind and must agree with it: note, bookmark,
        // highlight. A bookmark on word 5 comes out as words 5 to 5, and its MTEXT goes to notes,
        // while that of a highlight goes to text. Both halves need the same order of columns.
        sqlite3_statement statement(
            database,
            "select 0, PKID, SECTIONKEY, -1, -1, SUBJECT, '', '', PRINTING, MADEIN, MADEKEY, -1, '', '' from NOTES "
            "where BOOKID = ?1 and PRINTING <> ?2 union all "
            "select iif(POSITION is null, 2, 1), PKID, SECTIONKEY, ifnull(MSTART, POSITION), ifnull(MEND, POSITION), "
            "SUBJECT, AROUND, iif(POSITION is null, MTEXT, ''), PRINTING, MADEIN, MADEKEY, MADEWORD, NAME, "
            "iif(POSITION is null, '', MTEXT) from BOOKMARKS where BOOKID = ?1 and PRINTING <> ?2 order by 3");
        sqlite3_cursor rows = statement.bind_all(book, printing).execute_reader();
        std::vector<Mark> found;
        // Column 2 goes to section and stoodAt, column 8 to isNew and stoodIn. So section can be
        // given a new value while the mark still tells where it stood.
        while (rows.read())
            found.push_back({.kind = Mark::Kind(rows.get_int(0)),
                             .id = rows.get_int(1),
                             .section = rows.get_int(2),
                             .words = {rows.get_int(3), rows.get_int(4)},
                             .subject = rows.get_string(5),
                             .around = rows.get_string(6),
                             .text = rows.get_string(7),
                             .isNew = rows.get_string(8).empty(),
                             .madeIn = rows.get_string(9),
                             .madeAt = rows.get_int(10),
                             .madeWord = rows.get_int(11),
                             .title = rows.get_string(12),
                             .notes = rows.get_string(13),
                             .stoodIn = rows.get_string(8),
                             .stoodAt = rows.get_int(2)});
        return found;
    });
}

bool CLMAnnotationStore::PlaceMarks(const std::vector<Mark>& marks, const std::string& printing)
{
    const auto place = [marks, printing](Connection& database) {
        const std::string where = "SECTIONKEY = ?1, PRINTING = ?2, SUBJECT = ?3, MADEIN = ?4, MADEKEY = ?5";
        sqlite3_statement note(database, "update NOTES set " + where + " where PKID = ?6");
        // SQLite works out the right-hand sides from the old row, so each test of POSITION sees
        // the former value. A bookmark moves by POSITION, a highlight by MSTART and MEND, and an
        // empty title or empty notes leave what is stored.
        sqlite3_statement other(database, "update BOOKMARKS set " + where +
                                              ", MADEWORD = ?7, POSITION = iif(POSITION is null, null, ?8), "
                                              "MSTART = iif(POSITION is null, ?8, null), "
                                              "MEND = iif(POSITION is null, ?9, null), AROUND = ?10, "
                                              "NAME = iif(?11 = '', NAME, ?11), "
                                              "MTEXT = iif(?12 = '', MTEXT, ?12) where PKID = ?6");
        for (const Mark& mark : marks) {
            if (mark.kind == Mark::Kind::Note)
                note.bind_all(mark.section, printing, mark.subject, mark.madeIn, mark.madeAt, mark.id).execute();
            else
                other
                    .bind_all(mark.section, printing, mark.subject, mark.madeIn, mark.madeAt, mark.id, mark.madeWord,
                              mark.words.first, mark.words.last, mark.around, mark.title, mark.notes)
                    .execute();
        }
        return true;
    };
    // New marks are shown where they stand already, so if there are no others, opened() isn't
    // called, and true means only that the work was handed over. One mark from another printing is
    // enough for arrange().
    if (!std::ranges::all_of(marks, &Mark::isNew))
        return arrange(place);
    changeSoon(place);
    return true;
}

QByteArray CLMAnnotationStore::GetOutline(lm::BookId book, const std::string& printing) const
{
    return read([&](Connection& database) {
        sqlite3_statement statement(database, "select OUTLINE from OUTLINES where BOOKID = ? and PRINTING = ?");
        sqlite3_cursor row = statement.bind_all(book, printing).execute_reader();
        return row.read() ? row.get_blob(0) : QByteArray();
    });
}

bool CLMAnnotationStore::NeedsOutline(lm::BookId book, const std::string& printing) const
{
    {
        // An outline on its way isn't in the table yet, so the table alone would have it made
        // twice. The lock is released before the database is read, since presentPlace takes it
        // inside read().
        const std::lock_guard lock(m_printingsLock);
        if (m_comingOutlines.contains({book, printing}))
            return false;
    }
    return read([&](Connection& database) {
        // True if there is no outline of at least this mark, and some note or bookmark stands in
        // this printing, has no printing yet or was made in this one. Blobs are compared byte by
        // byte, so an outline that begins with a lower mark counts as none.
        sqlite3_statement statement(
            database, "select not exists (select 1 from OUTLINES where BOOKID = ?1 and PRINTING = ?2 and "
                      "OUTLINE >= ?3) and exists (select 1 from NOTES where BOOKID = ?1 and "
                      "(PRINTING in (?2, '') or MADEIN = ?2) union all select 1 from BOOKMARKS where BOOKID = ?1 and "
                      "(PRINTING in (?2, '') or MADEIN = ?2))");
        statement.bind_all(book, printing);
        statement.bind_blob(3, lm::Outline::mark); // those of older versions are read anew
        return statement.execute_int() != 0;
    });
}

void CLMAnnotationStore::KeepOutline(lm::BookId book, const std::string& printing, const QByteArray& outline)
{
    {
        const std::lock_guard lock(m_printingsLock);
        m_comingOutlines.emplace(book, printing);
    }
    const auto keep = [=](Connection& database) {
        sqlite3_statement insert(database,
                                 "insert or replace into OUTLINES (BOOKID, PRINTING, OUTLINE) values (?, ?, ?)");
        insert.bind_all(book, printing);
        insert.bind_blob(3, outline);
        insert.execute();
        // An outline goes only if it is of another printing, no mark was made in that, no note
        // stands in it, and it isn't among the eight highest PKIDs of the book. Of ten that no
        // mark names, counting the one just stored, the two oldest go.
        changeRows(database,
                   "delete from OUTLINES where BOOKID = ?1 and PRINTING <> ?2 and PRINTING not in "
                   "(select MADEIN from NOTES where BOOKID = ?1 union select MADEIN from BOOKMARKS where BOOKID = ?1 "
                   "union select PRINTING from NOTES where BOOKID = ?1) "
                   "and PKID not in (select PKID from OUTLINES where BOOKID = ?1 order by PKID desc limit 8)",
                   book, printing);
        return true;
    };
    // Without the second function the entry would stay, and NeedsOutline would go on saying no for
    // this printing even after the outline is deleted.
    changeSoon(keep, [=, this](const QString&) {
        const std::lock_guard lock(m_printingsLock);
        m_comingOutlines.erase({book, printing});
    });
}

/// What the program does by itself: everybody looks for the marks anew, and on a full disk it waits for room.
bool CLMAnnotationStore::arrange(const std::function<bool(Connection&)>& work)
{
    // The works given to arrange() here end in true, so a false comes from storing them and not
    // from a missing row.
    const bool isDone = change(work);
    if (!isDone)
        WaitForRoom();
    else
        QMetaObject::invokeMethod(this, &CLMAnnotationStore::opened, Qt::QueuedConnection);
    return isDone;
}

std::vector<lm::BookId> CLMAnnotationStore::GetMarkedBooks() const
{
    return read([](Connection& database) {
        return readColumn<lm::BookId>(database, "select BOOKID from NOTES union select BOOKID from BOOKMARKS");
    });
}

bool CLMAnnotationStore::MoveMarks(lm::BookId from, lm::BookId to)
{
    return arrange([&](Connection& database) {
        for (const std::string table : {"NOTES", "BOOKMARKS"})
            changeRows(database, "update " + table + " set BOOKID = ? where BOOKID = ?", to, from);
        // If the other book has an outline of the same printing already, that gives way to the
        // moved one; without "or replace" the clash would make the whole move fail.
        changeRows(database, "update or replace OUTLINES set BOOKID = ? where BOOKID = ?", to, from);
        return true;
    });
}

bool CLMAnnotationStore::ReturnMarks(lm::BookId edition, const std::string& printing)
{
    // Picks marks made in this printing that stand in another book with the same lower 24 bits.
    // For edition 0x03000012, those in 0x02000012 come back in any case, as its lower 32 bits are
    // smaller; those in 0x05000012 only if their section is below 0; those in 0x03000034 never.
    constexpr std::string_view areIts = " where MADEIN = ?1 and BOOKID <> ?2 and BOOKID & 0xFFFFFF = ?2 & 0xFFFFFF "
                                        "and (SECTIONKEY < 0 or BOOKID & 0xFFFFFFFF < ?2 & 0xFFFFFFFF)";
    const auto hasSome = [&](Connection& database) {
        sqlite3_statement count(database, "select exists (select 1 from NOTES" + std::string(areIts) +
                                              ") or exists (select 1 from BOOKMARKS" + std::string(areIts) + ")");
        return count.bind_all(printing, edition).execute_int() != 0;
    };
    // Looks before it changes, so that opened() is called only if there was something to bring
    // back. False therefore also means that there was nothing.
    return !printing.empty() && read(hasSome) && arrange([&](Connection& database) {
        for (const std::string table : {"NOTES", "BOOKMARKS"})
            changeRows(database, "update " + table + " set BOOKID = ?2" + std::string(areIts), printing, edition);
        return true;
    });
}

// --- categories

std::vector<CLMAnnotationStore::Category> CLMAnnotationStore::GetCategories() const
{
    return read([](Connection& database) {
        sqlite3_statement statement(database, "select PKID, NAME from CATEGORIES order by PKID");
        sqlite3_cursor rows = statement.execute_reader();
        std::vector<Category> found;
        while (rows.read())
            found.push_back({rows.get_int(0), rows.get_string(1)});
        return found;
    });
}

std::int32_t CLMAnnotationStore::AddCategory(const std::string& name)
{
    // Set inside the work but given out only if the category was stored; -1 is also what a
    // bookmark without a category has.
    std::int32_t id = -1;
    const bool isStored = changeCategories([&](Connection& database) {
        changeRows(database, "insert into CATEGORIES (NAME) values (?)", name);
        id = int(database.last_insert_id());
        return true;
    });
    return isStored ? id : -1;
}

bool CLMAnnotationStore::RenameCategory(std::int32_t category, const std::string& name)
{
    return changeCategories([&](Connection& database) {
        return changeRows(database, "update CATEGORIES set NAME = ? where PKID = ?", name, category);
    });
}

bool CLMAnnotationStore::DeleteCategory(std::int32_t category)
{
    // The count keeps the last category: with one row left nothing is deleted, the result is false
    // and no signal goes out.
    return changeCategories([&](Connection& database) {
        return changeRows(database, "delete from CATEGORIES where PKID = ? and (select count(*) from CATEGORIES) > 1",
                          category);
    });
}

bool CLMAnnotationStore::changeCategories(const std::function<bool(Connection&)>& work)
{
    // Adding, renaming and deleting all pass here, so the signal follows only a change that was
    // stored.
    const bool isChanged = change(work);
    if (isChanged)
        emit categoriesChanged();
    return isChanged;
}
