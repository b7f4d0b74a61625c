#include "userdata/UserDataImport.h"

#include "base/DatabaseCopy.h"
#include "base/JoinTexts.h"
#include "books/user/SummaryInfo.h"
#include "locations/InternalUrl.h"
#include "userdata/HighlightWords.h"
#include "userdata/NoteWords.h"
#include "userdata/OwnBookNotes.h"
#include "userdata/UserData.h"
#include "userdata/UserDataBackup.h"
#include "words/HtmlWords.h"
#include "words/TextIn.h"

#include <QDir>
#include <QRegularExpression>
#include <QTemporaryDir>

#include <set>

using sqlite3x::sqlite3_connection;
using sqlite3x::sqlite3_cursor;
using sqlite3x::sqlite3_statement;

namespace lm
{

namespace
{

constexpr int patience = 5000;

struct NotePart {
    std::string made;
    std::string text;
};

/// A note, and those that it has taken in. Before each of these stands when it was made; what doesn't begin with a
/// paragraph is in a block there.
std::vector<NotePart> partsOf(const NotePart& note)
{
    static const QRegularExpression joint("<!--(\\d[^<>]*)-->(?:(?=<p)|<div>)");
    const QString text = QString::fromStdString(note.text);
    std::vector<NotePart> parts{{note.made, {}}};
    const auto endPart = [&parts, &text](qsizetype start, qsizetype end) {
        QString part = text.sliced(start, end - start);
        while (part.endsWith(u"</div>") && part.count(u"</div>") > part.count(u"<div"))
            part.chop(6);
        parts.back().text = part.toStdString();
    };
    qsizetype start = 0;
    for (const QRegularExpressionMatch& found : joint.globalMatch(text)) {
        endPart(start, found.capturedStart());
        parts.push_back({found.captured(1).toStdString(), {}});
        start = found.capturedEnd();
    }
    endPart(start, text.size());
    return parts;
}

/// The paragraphs of his that mine lacks. Where he has written before or behind the words of mine, only his own; one
/// that he has changed inside comes whole, since they say nothing without the others.
std::string missingIn(const std::string& mine, const std::string& his)
{
    static const QRegularExpression border("(?<=</p>)|(?=<p[ >])");
    static const QRegularExpression inner("^(?:<[^>]*>|&nbsp;|\\s)*+(.*?)(?:<[^>]*>|&nbsp;|\\s)*+$",
                                          QRegularExpression::DotMatchesEverythingOption);
    static const QRegularExpression seen("<(?:img|br|hr)\\b[^>]*>|[^<>]+(?=<|$)");
    const QString here = QString::fromStdString(mine), there = QString::fromStdString(his);
    QStringList known;
    for (const QString& paragraph : here.split(border))
        if (const QString words = inner.match(paragraph).captured(1); !words.isEmpty() && !there.contains(paragraph))
            known += words;
    QString missing;
    for (QString paragraph : there.split(border)) {
        if (here.contains(paragraph))
            continue;
        const QRegularExpressionMatch found = inner.match(paragraph);
        const QString words = found.captured(1);
        const auto isBorder = [&words](qsizetype at) { return !words[at].isLetterOrNumber(); };
        for (const QString& my : known) {
            const qsizetype more = words.size() - my.size();
            const bool isFirst = words.startsWith(my) && (more == 0 || isBorder(my.size()));
            if (!isFirst && !(words.endsWith(my) && isBorder(more - 1)))
                continue;
            // The tags stay, in pairs.
            paragraph.replace(found.capturedStart(1) + (isFirst ? 0 : more), my.size(), QString(my).remove(seen));
            break;
        }
        if (!isBlankText(paragraph) && !here.contains(paragraph))
            missing += paragraph;
    }
    return missing.toStdString();
}

/// Each has written on behind what both say. Where most of it is the same, one has only changed it.
bool haveBothGoneOn(const std::string& mine, const std::string& his)
{
    constexpr std::ptrdiff_t few = 3; // such as another time or number
    const auto wordsOf = [](const std::string& text) {
        QStringList words;
        for (const LMUserBook::_sWordEntry& entry : TokenizeHtmlWords(QString::fromStdString(text), true))
            words += entry.word;
        return words;
    };
    const QStringList my = wordsOf(mine), their = wordsOf(his);
    const auto [myNext, theirNext] = std::ranges::mismatch(my, their);
    const auto isMine = [next = myNext, &my](const QString& word) {
        return std::find(next, my.end(), word) != my.end();
    };
    const std::ptrdiff_t added = their.end() - theirNext;
    return myNext != my.begin() && myNext != my.end() && added >= few &&
           2 * std::count_if(theirNext, their.end(), isMine) < added;
}

/// Both in one connection: the user's own is "main", the other one "old".
class Merger
{
public:
    /// What was written in the other one until `lastTaken` came once.
    Merger(sqlite3_connection& database, MergedUserData& merged, const std::vector<std::int32_t>& foreignBooks,
           const std::string& lastTaken)
        : m_database(database)
        , m_merged(merged)
        , m_foreignBooks(foreignBooks)
        , m_lastTaken(lastTaken)
    {
    }

    /// Where both have two editions of a book, a mark may stand in the one here and in the other there.
    void followEditions()
    {
        for (const std::string table : {"NOTES", "BOOKMARKS"})
            m_database.execute("update old." + table + " set BOOKID = here.BOOKID from main." + table +
                               " as here where here.CREATED = " + table + ".CREATED and here.BOOKID <> " + table +
                               ".BOOKID and here.BOOKID & 0xFFFFFF = " + table + ".BOOKID & 0xFFFFFF and " +
                               "here.MADEIN = " + table + ".MADEIN and here.MADEIN <> '' and here.MADEKEY = " + table +
                               ".MADEKEY");
    }

    void mergeNotes()
    {
        sqlite3_statement old(m_database, "select PKID, CREATED, TEXT, BOOKID from old.NOTES order by PKID");
        for (sqlite3_cursor row = old.execute_reader(); row.read();) {
            const int note = row.get_int(0);
            const std::int32_t book = row.get_int(3);
            const bool isForeign = std::ranges::find(m_foreignBooks, book) != m_foreignBooks.end();
            const NotePart whole{row.get_string(1), row.get_string(2)};
            int number = 0;
            bool differs = false, isShortened = false;
            std::vector<NotePart> missing;
            for (const NotePart& part : partsOf(whole)) {
                const Known here = findKnown(note, part);
                number = here.note ? here.note : number;
                differs = differs || here.differs;
                isShortened = isShortened || here.isShortened;
                if (!here.missing.empty())
                    missing.push_back({part.made, here.missing});
            }
            if (differs || (isShortened && missing.empty())) {
                std::string& text = m_merged.differs[number];
                for (const NotePart& part : missing)
                    text += part.text;
            } else {
                ++(missing.empty() ? m_merged.known : m_merged.notes);
            }
            if (number == 0) {
                number = addNote("old", note, whole);
                if (isForeign) // followOwnBook() finds its item
                    changeRows(m_database, "update main.NOTES set SECTIONKEY = -1 where PKID = ? and SECTIONKEY > 0",
                               number);
            } else {
                if (LMUserBook::isUserBookNumber(book) && !isForeign) // now its item is known
                    changeRows(m_database,
                               "update main.NOTES set SECTIONKEY = (select SECTIONKEY from old.NOTES where PKID = ?) "
                               "where PKID = ? and SECTIONKEY < 0",
                               note, number);
                else if (isForeign) // it may have got another name there, which is the one here
                    changeRows(m_database,
                               "update main.NOTES set SUBJECT = there.SUBJECT from old.NOTES as there "
                               "where there.PKID = ? and there.SUBJECT <> '' and NOTES.PKID = ? and "
                               "NOTES.SECTIONKEY < 0",
                               note, number);
                if (!differs)
                    for (const NotePart& part : missing)
                        addNote("main", number, part); // where the rest of it is
            }
            m_merged.noteNumbers[note] = number;
        }
    }

    void mergeBookmarks()
    {
        knowEqual();
        leaveHighlightedWords();
        // Two editions there may be one here. JoinNotes() shares out the words that are highlighted in both.
        const std::string isOlder =
            "here.PKID <= " +
            std::to_string(m_database.execute_int("select coalesce(max(PKID), 0) from main.BOOKMARKS"));
        sqlite3_statement old(m_database, "select PKID, POSITION is null, NAME from old.BOOKMARKS order by PKID");
        for (sqlite3_cursor row = old.execute_reader(); row.read();) {
            const int mark = row.get_int(0);
            const bool isHighlight = row.get_int(1) != 0;
            if (isKnown(mark, isHighlight, isHighlight ? isOlder : "true")) {
                if (isHighlight ||
                    isKnown(mark, isHighlight, "here.NAME = mark.NAME and instr(here.MTEXT, mark.MTEXT)"))
                    ++m_merged.known;
                else
                    m_merged.otherBookmarks += QString::fromStdString(row.get_string(2));
                continue;
            }
            addBookmark(mark);
            ++(isHighlight ? m_merged.highlights : m_merged.bookmarks);
        }
    }

    /// The feeds themselves are books of the library.
    void mergeArticles()
    {
        const char* const count = "select count(*) from main.RSSITEM";
        const int before = m_database.execute_int(count);
        m_database.execute("insert or ignore into main.RSSCHANNEL (URL, TITLE, LINK, REFRESHED) "
                           "select URL, TITLE, LINK, REFRESHED from old.RSSCHANNEL");
        m_database.execute(
            "insert into main.RSSITEM (CHANNELID, GUID, TITLE, LINK, DESCRIPTION, ENCLOSUREURL, PUBDATE, LISTED, READ, "
            "REMOVED) select here.PKID, GUID, item.TITLE, item.LINK, DESCRIPTION, ENCLOSUREURL, PUBDATE, LISTED, READ, "
            "REMOVED from old.RSSITEM as item join old.RSSCHANNEL as there on there.PKID = CHANNELID "
            "join main.RSSCHANNEL as here on here.URL = there.URL where true order by item.PKID "
            "on conflict (CHANNELID, GUID) do update set READ = max(READ, excluded.READ), "
            "REMOVED = max(REMOVED, excluded.REMOVED)");
        m_merged.articles = m_database.execute_int(count) - before;
    }

private:
    /// Two may have made the same bookmark, or highlighted the same words, each by himself.
    void knowEqual()
    {
        m_database.execute(
            "update old.BOOKMARKS set CREATED = here.CREATED from main.BOOKMARKS as here "
            "where here.BOOKID = BOOKMARKS.BOOKID and here.AROUND = BOOKMARKS.AROUND and here.AROUND <> '' "
            "and here.COLOR = BOOKMARKS.COLOR and (here.POSITION is null and BOOKMARKS.POSITION is null "
            "or here.POSITION is not null and BOOKMARKS.POSITION is not null and here.NAME = BOOKMARKS.NAME and "
            "here.MTEXT = BOOKMARKS.MTEXT and (select NAME from main.CATEGORIES where PKID = here.CATEGORY) is "
            "(select NAME from old.CATEGORIES where PKID = BOOKMARKS.CATEGORY))");
    }

    /// Of another highlight, those that have none here still come.
    void leaveHighlightedWords()
    {
        const int last = m_database.execute_int("select coalesce(max(PKID), 0) from old.BOOKMARKS");
        const auto count = [&] {
            return sqlite3_statement(m_database, "select count(*) from old.BOOKMARKS where PKID <= ?")
                .bind_all(last)
                .execute_int();
        };
        const int before = count();
        struct Highlighted {
            BookId book;
            std::int32_t section;
            WordRange words;
        };
        std::vector<Highlighted> here;
        {
            sqlite3_statement overlaps(
                m_database, "select distinct BOOKID, SECTIONKEY, here.MSTART, here.MEND from old.BOOKMARKS as mark "
                            "join main.BOOKMARKS as here using (BOOKID, SECTIONKEY) where here.MSTART <= mark.MEND and "
                            "here.MEND >= mark.MSTART and (here.PRINTING = mark.PRINTING "
                            "or '' in (here.PRINTING, mark.PRINTING) " // it is noted some time after
                            // A copy of the same file has a time of its own behind its size.
                            "or instr(here.PRINTING, ' ') and substr(here.PRINTING, 1, instr(here.PRINTING, ' ')) = "
                            "substr(mark.PRINTING, 1, instr(mark.PRINTING, ' ')))");
            for (sqlite3_cursor row = overlaps.execute_reader(); row.read();)
                here.push_back({BookId(row.get_int(0)), row.get_int(1), {row.get_int(2), row.get_int(3)}});
        }
        for (const Highlighted& mark : here)
            clearWords(m_database, mark.book, mark.section, mark.words, {}, "old");
        m_merged.known += before - count();
    }

    struct Known {
        int note = 0;             ///< its number here; 0 when it isn't
        std::string missing = {}; ///< what doesn't stand there
        bool differs = false;     ///< and may have been deleted or replaced there, since that was written in later
        bool isShortened = false; ///< in the other one, and since then
    };

    /// A note is known by its place, which may have another key in another printing, and the second in which it was
    /// made, also when another one has taken it in.
    Known findKnown(int note, const NotePart& part)
    {
        sqlite3_statement known(
            m_database, "select here.PKID, here.TEXT, here.CHANGED > note.CHANGED, "
                        "here.CHANGED < note.CHANGED, note.CHANGED > ?4 from old.NOTES as note "
                        "join main.NOTES as here on here.BOOKID = note.BOOKID and here.SECTIONKEY = note.SECTIONKEY "
                        "or here.BOOKID & 0xFFFFFF = note.BOOKID & 0xFFFFFF and here.SUBJECT = note.SUBJECT "
                        "and note.SUBJECT <> '' "
                        "or here.BOOKID = note.BOOKID and here.MADEIN = note.MADEIN and here.MADEKEY = note.MADEKEY "
                        "and note.MADEIN <> '' "
                        "or here.BOOKID = note.BOOKID and here.MADEIN = ?3 and here.MADEKEY = note.SECTIONKEY "
                        "and here.SECTIONKEY < 0 and note.MADEIN = '' "
                        "where note.PKID = ?1 and (here.CREATED = ?2 and here.POSITION = note.POSITION "
                        "or instr(here.TEXT, '<!--' || ?2 || '-->')) "
                        "order by here.BOOKID <> note.BOOKID limit 1");
        sqlite3_cursor row = known.bind_all(note, part.made, ownBook, m_lastTaken).execute_reader();
        if (!row.read())
            return {0, part.text};
        std::string missing = part.text;
        const auto leaveOut = [&missing](const std::string& here) {
            missing = isTextIn(missing, here) ? std::string() : missingIn(here, missing);
        };
        leaveOut(row.get_string(1));
        // While it waits for its section, what was added to it waits beside it.
        sqlite3_statement added(m_database,
                                "select added.TEXT from main.NOTES as added join (select * from main.NOTES where "
                                "PKID = ?1) as here using (BOOKID, SECTIONKEY, MADEIN, MADEKEY) "
                                "where SECTIONKEY < 0 and added.PKID <> ?1 and added.CREATED = ?2");
        for (sqlite3_cursor other = added.bind_all(row.get_int(0), part.made).execute_reader(); other.read();)
            leaveOut(other.get_string(0));
        const std::vector<NotePart> parts = partsOf({{}, row.get_string(1)});
        const auto goesOnLike = [&part](const NotePart& here) { return haveBothGoneOn(here.text, part.text); };
        const bool isNew = row.get_int(4) != 0; // else it was here, and has been deleted since
        const bool differs =
            !missing.empty() && row.get_int(2) != 0 && !(isNew && std::ranges::any_of(parts, goesOnLike));
        const bool isShortened =
            missing.empty() && row.get_int(3) != 0 && parts.size() == 1 && !isTextIn(row.get_string(1), part.text);
        return {row.get_int(0), missing, differs, isShortened};
    }

    /// At the place of that note, which is in one of the two.
    int addNote(const std::string& where, int note, const NotePart& part)
    {
        changeRows(m_database,
                   "insert into main.NOTES (BOOKID, SECTIONKEY, SUBJECT, PRINTING, MADEIN, MADEKEY, POSITION, NAME, "
                   "TEXT, CREATED, CHANGED) select BOOKID, SECTIONKEY, SUBJECT, PRINTING, MADEIN, MADEKEY, "
                   "POSITION, NAME, ?, ?, CHANGED from " +
                       where + ".NOTES where PKID = ?",
                   part.text, part.made, note);
        const auto number = int(m_database.last_insert_id());
        indexNote(m_database, number, part.text);
        return number;
    }

    /// In another printing, words have other numbers.
    bool isKnown(int mark, bool isHighlight, const std::string& condition = "true")
    {
        const std::string madeAlike = "here.MADEIN = mark.MADEIN and here.MADEIN <> '' and "
                                      "here.MADEKEY = mark.MADEKEY and here.MADEWORD = mark.MADEWORD";
        const std::string sql = isHighlight
                                    ? "select count(*) from old.BOOKMARKS as mark join main.BOOKMARKS as here using "
                                      "(BOOKID) where mark.PKID = ? and here.POSITION is null and "
                                      "(here.SECTIONKEY = mark.SECTIONKEY and here.MSTART <= mark.MEND and "
                                      "here.MEND >= mark.MSTART or mark.PRINTING not in ('', here.PRINTING) and "
                                      "here.CREATED = mark.CREATED and (here.SUBJECT = mark.SUBJECT or " +
                                          madeAlike + "))"
                                    : "select count(*) from old.BOOKMARKS as mark join main.BOOKMARKS as here using "
                                      "(BOOKID, CREATED) where mark.PKID = ? and here.POSITION is not null and "
                                      "(here.SECTIONKEY = mark.SECTIONKEY and here.POSITION = mark.POSITION or "
                                      "here.AROUND <> '' and here.AROUND = mark.AROUND or " +
                                          madeAlike + ")";
        return sqlite3_statement(m_database, sql + " and " + condition).bind_all(mark).execute_int() > 0;
    }

    void addBookmark(int mark)
    {
        changeRows(m_database,
                   "insert into main.CATEGORIES (NAME) select NAME from old.CATEGORIES where PKID = "
                   "(select CATEGORY from old.BOOKMARKS where PKID = ?) and NAME not in "
                   "(select NAME from main.CATEGORIES)",
                   mark);
        changeRows(
            m_database,
            "insert into main.BOOKMARKS (BOOKID, SECTIONKEY, SUBJECT, PRINTING, MADEIN, MADEKEY, MADEWORD, AROUND, "
            "POSITION, MSTART, MEND, WORDCOUNTER, COLOR, CATEGORY, NAME, MTEXT, CREATED) "
            "select BOOKID, SECTIONKEY, SUBJECT, PRINTING, MADEIN, MADEKEY, MADEWORD, AROUND, "
            "POSITION, MSTART, MEND, WORDCOUNTER, COLOR, (select min(here.PKID) from main.CATEGORIES as here "
            "join old.CATEGORIES as category using (NAME) where category.PKID = mark.CATEGORY), NAME, MTEXT, CREATED "
            "from old.BOOKMARKS as mark "
            "where PKID = ?",
            mark);
    }

    sqlite3_connection& m_database;
    MergedUserData& m_merged;
    const std::vector<std::int32_t>& m_foreignBooks;
    const std::string& m_lastTaken;
};

/// All at once: one book may have the number here that another one has there.
void renumber(sqlite3_connection& database, const std::map<std::int32_t, std::int32_t>& numbers, const BooksHere& here)
{
    database.execute("create temp table NUMBERS (THERE integer primary key, HERE integer)");
    sqlite3_statement books(database, "select BOOKID from old.NOTES union select BOOKID from old.BOOKMARKS");
    for (sqlite3_cursor row = books.execute_reader(); row.read();) {
        const std::int32_t there = row.get_int(0);
        const auto number = numbers.find(there);
        const std::int32_t present = number != numbers.end() ? number->second
                                     : here.findEdition      ? here.findEdition(there)
                                                             : there;
        if (there != present)
            changeRows(database, "insert into NUMBERS values (?, ?)", there, present);
    }
    for (const std::string table : {"NOTES", "BOOKMARKS", "OUTLINES"})
        database.execute("update or replace old." + table +
                         " set BOOKID = (select HERE from NUMBERS where THERE = BOOKID) "
                         "where BOOKID in (select THERE from NUMBERS)");

    sqlite3_statement notes(database, "select PKID, TEXT from old.NOTES where TEXT like '%lm://%'");
    std::map<int, std::string> changed;
    for (sqlite3_cursor row = notes.execute_reader(); row.read();)
        if (std::string text = RenumberBooks(row.get_string(1), numbers); text != row.get_string(1))
            changed[row.get_int(0)] = std::move(text);
    for (const auto& [note, text] : changed)
        changeRows(database, "update old.NOTES set TEXT = ? where PKID = ?", text, note);
}

/// A copy of a book has another number where its own was taken. Then it has notes that stand on the book here, too.
std::int32_t findNumberHere(sqlite3_connection& database, std::int32_t there)
{
    sqlite3_statement same(database, "select here.BOOKID from old.NOTES as there join main.NOTES as here "
                                     "using (CREATED, POSITION) where there.BOOKID = ?1 and here.BOOKID >> 16 = ?2 and "
                                     "there.MADEKEY = iif(here.MADEIN = ?3, here.MADEKEY, here.SECTIONKEY) "
                                     "group by here.BOOKID order by here.BOOKID = ?1 desc, count(*) desc limit 1");
    sqlite3_cursor row = same.bind_all(there, there >> 16, ownBook).execute_reader();
    return row.read() ? row.get_int(0) : there;
}

/// A later state of a book that is here comes as a copy beside it, with its name and some more, and the notes after it.
/// Without any difference it is the one with that number. Other books may have the same items.
std::int32_t findCopyWithItems(sqlite3_connection& database, std::int32_t there, std::int32_t number,
                               const std::vector<CLMBookPtr>& copies)
{
    const auto original = std::ranges::find(copies, BookId(number),
                                            [](const CLMBookPtr& book) { return book->GetInformation()->GetBookId(); });
    if (original == copies.end())
        return number; // they wait for it
    const std::string title = (*original)->GetInformation()->GetTitle();
    std::vector<std::pair<std::string, std::int32_t>> notes;
    sqlite3_statement known(database, "select SUBJECT, MADEKEY from old.NOTES where BOOKID = ? and SUBJECT <> ''");
    for (sqlite3_cursor row = known.bind_all(there).execute_reader(); row.read();)
        notes.emplace_back(row.get_string(0), row.get_int(1));
    std::map<std::int32_t, std::ptrdiff_t> found;
    for (const CLMBookPtr& copy : copies)
        if (copy->GetInformation()->GetTitle().starts_with(title))
            found[copy->GetInformation()->GetBookId()] = countItems(*copy, notes);
    const auto most = std::ranges::max_element(found, {}, &std::pair<const std::int32_t, std::ptrdiff_t>::second);
    return most != found.end() && most->second > found[number] ? most->first : number;
}

/// The books that the other reader writes, where nothing tells whether what they hold is the same here. Answers with
/// the numbers that they have here, and adds them to the others.
std::vector<std::int32_t> findForeignBooks(sqlite3_connection& database, std::map<std::int32_t, std::int32_t>& numbers,
                                           const std::vector<CLMBookPtr>& ownBooks)
{
    std::vector<std::int32_t> found;
    {
        sqlite3_statement books(database, "select distinct BOOKID from old.NOTES");
        for (sqlite3_cursor row = books.execute_reader(); row.read();)
            if (const std::int32_t book = row.get_int(0); LMUserBook::isUserBookNumber(book) && !numbers.contains(book))
                found.push_back(book);
    }
    std::set<std::int32_t> known;
    for (const auto& [there, here] : numbers)
        known.insert(here);
    for (std::int32_t& book : found) {
        // By this they are known when they come a second time.
        changeRows(database, "update old.NOTES set MADEIN = ?, MADEKEY = SECTIONKEY where BOOKID = ? and MADEIN = ''",
                   ownBook, book);
        const std::int32_t here = findCopyWithItems(database, book, findNumberHere(database, book), ownBooks);
        if (!known.contains(here))
            book = numbers[book] = here;
    }
    return found;
}

/// Of an item that was deleted there, a book knows only there that its key isn't to be given again. So its notes wait,
/// and don't come to the next item that is written here.
void leaveDeletedItems(sqlite3_connection& database, const std::vector<CLMBookPtr>& ownBooks)
{
    const auto isGone = [&ownBooks](std::int32_t number, std::int32_t section) {
        const auto book = std::ranges::find(ownBooks, BookId(number),
                                            [](const CLMBookPtr& own) { return own->GetInformation()->GetBookId(); });
        return book != ownBooks.end() && (*book)->GetStructure()->GetTitle(section).isEmpty();
    };
    std::vector<std::pair<std::int32_t, std::int32_t>> gone;
    {
        sqlite3_statement items(database, "select BOOKID, SECTIONKEY from old.NOTES where SECTIONKEY > 0 union "
                                          "select BOOKID, SECTIONKEY from old.BOOKMARKS where SECTIONKEY > 0");
        for (sqlite3_cursor row = items.execute_reader(); row.read();)
            if (isGone(row.get_int(0), row.get_int(1)))
                gone.emplace_back(row.get_int(0), row.get_int(1));
    }
    for (const auto& [book, section] : gone) {
        changeRows(database,
                   "update old.NOTES set SECTIONKEY = -1, MADEKEY = iif(MADEIN = '', SECTIONKEY, MADEKEY), "
                   "MADEIN = iif(MADEIN = '', ?3, MADEIN) where BOOKID = ?1 and SECTIONKEY = ?2",
                   book, section, ownBook);
        changeRows(database, "delete from old.BOOKMARKS where BOOKID = ? and SECTIONKEY = ?", book, section);
    }
}

/// Empty for a file whose notes come for the first time.
std::string findLastTaken(sqlite3_connection& database, const std::string& source)
{
    sqlite3_statement taken(database, "select LASTWRITTEN from main.TAKEN where SOURCE = ?");
    sqlite3_cursor row = taken.bind_all(source).execute_reader();
    return row.read() ? row.get_string(0) : std::string();
}

/// A copy that has the tables of today.
QString copyUpToDate(const QString& other, const QString& folder, const QString& copy)
{
    const QString raw = folder + QStringLiteral("/other.db3");
    if (!copyDatabase(other, raw))
        return UserDataStore::tr("%1 can't be read, or there is no room for a copy of it in %2.")
            .arg(QDir::toNativeSeparators(other), QDir::toNativeSeparators(QDir::tempPath()));
    return restoreUserData(raw, copy).replace(QDir::toNativeSeparators(raw), QDir::toNativeSeparators(other));
}

} // namespace

QString mergeUserData(const QString& other, const QString& userData, MergedUserData& merged,
                      const std::map<std::int32_t, std::int32_t>& numbers, const BooksHere& books,
                      const std::function<void(const QString& copy)>& takeRest)
{
    merged = {};
    UserDataStore::Finish(userData);
    if (QFileInfo(other) == QFileInfo(userData))
        return UserDataStore::tr("%1 holds the notes and bookmarks that you have open.")
            .arg(QDir::toNativeSeparators(other));
    const QTemporaryDir folder;
    const QString copy = folder.filePath(QStringLiteral("old.db3"));
    const QString problem = copyUpToDate(other, folder.path(), copy);
    if (!problem.isEmpty())
        return problem;

    MergedUserData counts;
    try {
        sqlite3_connection database(userData, sqlite3_connection::Access::existing);
        database.set_busy_timeout(patience);
        database.execute("pragma synchronous = full");
        sqlite3_statement(database, "attach database ? as old").bind_all(copy).execute();
        sqlite3x::sqlite3_txn transaction(database);
        std::map<std::int32_t, std::int32_t> numbersHere = numbers;
        const std::vector<std::int32_t> foreignBooks = findForeignBooks(database, numbersHere, books.own);
        renumber(database, numbersHere, books);
        leaveDeletedItems(database, books.own);
        // Else each is compared with all others of its book.
        database.run_script("create index main.NOTES_ABOUT on NOTES (SUBJECT);"
                            "create index main.NOTES_ORIGIN on NOTES (BOOKID, MADEIN, MADEKEY);"
                            "create index main.NOTES_MADE on NOTES (CREATED);"
                            "create index main.BOOKMARKS_MADE on BOOKMARKS (CREATED, BOOKID);"
                            "create index main.BOOKMARKS_AROUND on BOOKMARKS (BOOKID, AROUND)");
        database.execute("insert or ignore into main.OUTLINES (BOOKID, PRINTING, OUTLINE) "
                         "select BOOKID, PRINTING, OUTLINE from old.OUTLINES");
        const std::string source = QFileInfo(other).absoluteFilePath().toStdString();
        const std::string lastTaken = findLastTaken(database, source);
        Merger merger(database, counts, foreignBooks, lastTaken);
        merger.followEditions();
        merger.mergeNotes();
        merger.mergeBookmarks();
        database.run_script(
            "drop index main.NOTES_ABOUT; drop index main.NOTES_ORIGIN; "
            "drop index main.NOTES_MADE; drop index main.BOOKMARKS_MADE; drop index main.BOOKMARKS_AROUND");
        // Not today's time: a stick or a sync program may bring later what was written before.
        changeRows(database,
                   "insert or replace into main.TAKEN (SOURCE, LASTWRITTEN) "
                   "select ?1, max(?2, coalesce(max(CHANGED), '')) from old.NOTES",
                   source, lastTaken);
        merger.mergeArticles();
        counts.plans = takeMissingPlans(database, "old");
        transaction.commit();
    } catch (const std::exception& error) {
        return explain(error, userData);
    }
    counts.damage = tellDamagedBackup(other);
    merged = std::move(counts);
    if (takeRest)
        takeRest(copy);
    return {};
}

} // namespace lm
