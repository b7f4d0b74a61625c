/*
 * Keeps search runs in memory and stores requests, history and results in a SQLite database.
 * RegisterRun enters a run in m_runs under a key taken from the clock, AddBookHits fills it book
 * by book, and GetHits hands the hits out. In the table RESULT a run has its own key if the user
 * saved it, and the negative key if it is kept for its window. m_runsMutex guards m_runs; hits are
 * replaced, not altered in place, so readers may hold on to them. IsKept and LoadAllParams call
 * Finish first, to see what storeSoon has put off.
 */
#include "search/SearchStore.h"

#include "locations/BookLookup.h"
#include "search/ResultData.h"

using lm::BookHits;
using lm::BookHitsPtr;
using lm::BookId;
using lm::changeRows;
using lm::RunKey;
using Connection = sqlite3x::sqlite3_connection;

namespace
{

/// Dialogs offer the newest 20; a saved run keeps its request in any case.
constexpr int historyLength = 100;

/// After 2038 they begin anew, which is only another clock that was put back.
std::int32_t now()
{
    // The result is never negative, which leaves the negative numbers to keptKey.
    return std::int32_t(QDateTime::currentSecsSinceEpoch() & std::numeric_limits<std::int32_t>::max());
}

std::vector<BookId> readBooks(Connection& database, std::string_view sql, std::int32_t request)
{
    sqlite3x::sqlite3_statement statement(database, sql);
    sqlite3x::sqlite3_cursor rows = statement.bind_all(request).execute_reader();
    std::vector<BookId> books;
    while (rows.read())
        books.emplace_back(rows.get_int(0));
    return books;
}

/// A number that this version doesn't know becomes the first of its kind.
template <class Kind>
Kind toKind(int number, Kind last)
{
    return number >= 0 && number <= static_cast<int>(last) ? static_cast<Kind>(number) : Kind();
}

/// Those of lm::searchWishes come last.
const std::string& requestColumns()
{
    static const std::string columns = [] {
        std::string names = "ID, SAVETYPE, SEARCHSTR, SEARCHTYPE, RANGE, PROXIMITY, WITHIN, NUMBERING";
        for (const lm::SearchWish& wish : lm::searchWishes)
            names += std::string(", ") + wish.column;
        return names;
    }();
    return columns;
}
// The fixed columns run from ID at 0 to NUMBERING at 7. Whoever adds one must also change this
// number, the indices in readRequests and the question marks in store.
constexpr int firstWishColumn = 8;

template <class... Values>
std::vector<CLMSearchParams> readRequests(Connection& database, std::string_view condition, const Values&... values)
{
    sqlite3x::sqlite3_statement statement(database,
                                          "select " + requestColumns() + " from PARAM " + std::string(condition));
    sqlite3x::sqlite3_cursor rows = statement.bind_all(values...).execute_reader();
    std::vector<CLMSearchParams> requests;
    while (rows.read()) {
        CLMSearchParams& request = requests.emplace_back(rows.get_qstring(4));
        request.id = rows.get_int(0);
        request.origin = toKind(rows.get_int(1), SearchOrigin::None);
        request.AdjustDiacritics(rows.get_qstring(2));
        request.kind = toKind(rows.get_int(3), SearchKind::BookPhrase);
        request.proximity = toKind(rows.get_int(5), SearchProximity::Book);
        request.within = rows.get_qstring(6);
        request.numbering = rows.get_string(7);
        int column = firstWishColumn;
        for (const lm::SearchWish& wish : lm::searchWishes)
            request.*wish.wish = rows.get_int(column++) != 0;
        request.books = readBooks(database, "select BOOKID from PARAMBOOK where ID = ? order by PKID", request.id);
        request.bibles = readBooks(database, "select BIBLEID from PARAMBIBLE where ID = ? order by PKID", request.id);
    }
    return requests;
}

/// Gives the request an id of its own, unless it is stored already.
void store(Connection& database, CLMSearchParams& request)
{
    if (request.id < 0)
        request.id = now();
    // Tries one number after another until it meets the same request or a free place: if 500 and
    // 501 belong to other requests, this one gets 502. Callers read the final number from
    // request.id.
    for (auto stored = readRequests(database, "where ID = ?", request.id); !stored.empty();
         stored = readRequests(database, "where ID = ?", ++request.id)) {
        if (stored.front() == request)
            return;
    }
    // Written into the SQL as plain 1 or 0, so the nine bound values below stay the same however
    // many wishes there are.
    std::string wishes;
    for (const lm::SearchWish& wish : lm::searchWishes)
        wishes += request.*wish.wish ? ", 1" : ", 0";
    changeRows(database,
               "insert into PARAM (" + requestColumns() + ", LASTTIME) values (?, ?, ?, ?, ?, ?, ?, ?" + wishes +
                   ", ?)",
               request.id, static_cast<int>(request.origin), request.GetSearchString(), static_cast<int>(request.kind),
               request.range, static_cast<int>(request.proximity), request.within, request.numbering, request.id);
    for (const BookId book : request.books)
        changeRows(database, "insert into PARAMBOOK (ID, BOOKID) values (?, ?)", request.id, book);
    for (const BookId bible : request.bibles)
        changeRows(database, "insert into PARAMBIBLE (ID, BIBLEID) values (?, ?)", request.id, bible);
}

/// The request is now the one used last, whatever the clock says.
void enterAsLast(Connection& database, const CLMSearchParams& request)
{
    // If the clock was put back to 900 and the newest other entry has 1000, this one gets 1001; at
    // 1200 it gets 1200. Without other entries, ifnull makes the second number 1.
    changeRows(database,
               "update PARAM set LASTTIME = max(?1, (select ifnull(max(LASTTIME), 0) + 1 from PARAM where ID <> ?2)) "
               "where ID = ?2",
               now(), request.id);
}

// A stored result needs its request for loading, so requests that RESULT refers to stay however
// old they are, and the table may grow beyond historyLength.
void forgetOldest(Connection& database)
{
    changeRows(database,
               "delete from PARAM where ID not in (select ID from PARAM order by LASTTIME desc, ID desc limit ?) "
               "and ID not in (select PARAMID from RESULT)",
               historyLength);
}

// Kept runs have negative keys and are passed over. RESULT has a row for each book of a run, so
// the rows are grouped into one entry, in the order of saving. A run whose request is gone brings
// none.
std::vector<CLMSearchStore::SavedSearch> readSaved(Connection& database)
{
    sqlite3x::sqlite3_statement statement(database,
                                          "select ID, PARAMID from RESULT where ID > 0 group by ID order by min(PKID)");
    sqlite3x::sqlite3_cursor rows = statement.execute_reader();
    std::vector<CLMSearchStore::SavedSearch> results;
    while (rows.read())
        for (CLMSearchParams& request : readRequests(database, "where ID = ?", rows.get_int(1)))
            results.push_back({RunKey(rows.get_int(0)), std::move(request)});
    return results;
}

// abs covers both kinds of rows, those the user saved and those kept for a window.
bool isTaken(Connection& database, RunKey run)
{
    return sqlite3x::sqlite3_statement(database, "select exists (select 1 from RESULT where abs(ID) = ?)")
               .bind_all(run)
               .execute_int() != 0;
}

/// Of what comes from another file.
std::int32_t numberHere(const std::map<std::int32_t, std::int32_t>& numbers, std::int32_t there)
{
    const auto here = numbers.find(there);
    return here == numbers.end() ? there : here->second;
}

// New numbers upset the order that EncodeResData relies on, so both lists are sorted again: if 3
// becomes 40 and 5 becomes 2, {3, 5} turns into {40, 2} and then {2, 40}. Bytes that can't be
// decoded are passed on unchanged.
QByteArray renumberNotes(const QByteArray& bytes, const std::map<std::int32_t, std::int32_t>& notes)
{
    auto hits = lm::DecodeResData(BookId(), bytes);
    if (!hits)
        return bytes;
    for (std::int32_t& note : hits->sections)
        note = numberHere(notes, note);
    for (WordHit& word : hits->words)
        word.section = numberHere(notes, word.section);
    std::ranges::sort(hits->sections);
    std::ranges::sort(hits->words);
    return lm::EncodeResData(*hits);
}

/// A file that was only copied has the same size.
bool isSameText(const std::string& printing, const std::string& present)
{
    // Only what stands before the first space counts, so "5120 17" and "5120 18" are the same
    // text. Without a present printing there is nothing to compare, and the hits are accepted.
    const auto sizeOf = [](const std::string& text) { return text.substr(0, text.find(' ')); };
    return present.empty() || sizeOf(printing) == sizeOf(present);
}

/// The rows of a run that is kept for its window only. What the user saved has the key itself.
RunKey keptKey(RunKey run)
{
    return RunKey(-run);
}

/// In the pages of this one section stands a word more than the book's index counts.
bool isCountedShort(BookId book, std::int32_t section)
{
    return book == 0x2280185 && section == 8512;
}

} // namespace

CLMSearchStore::CLMSearchStore() = default;
CLMSearchStore::~CLMSearchStore()
{
    Finish();
}

// A key has only 31 bits of the time, so the time meant is the one within 2^30 seconds, some 34
// years, of now. If now is 2^31 + 100, the key 50 gives since = 2^30 + 50 and thus the time 2^31 +
// 50, not 50 seconds after the start of 1970.
QDateTime CLMSearchStore::GetTime(RunKey run, qint64 now)
{
    constexpr qint64 allSeconds = qint64(1) << 31;
    const qint64 since = (now - run + allSeconds / 2) & (allSeconds - 1);
    return QDateTime::fromSecsSinceEpoch(now - since + allSeconds / 2);
}

// --- runs in memory

std::optional<CLMSearchStore::Run> CLMSearchStore::find(RunKey run) const
{
    const std::lock_guard lock(m_runsMutex);
    const auto found = m_runs.find(run);
    return found == m_runs.end() ? std::nullopt : std::optional(found->second);
}

std::optional<CLMSearchParams> CLMSearchStore::request(RunKey run) const
{
    const std::lock_guard lock(m_runsMutex);
    const auto found = m_runs.find(run); // its hits in all books would take long to copy
    return found == m_runs.end() ? std::nullopt : std::optional(found->second.request);
}

// Empty if the run, book or section isn't known, and also if the book was replaced, as GetHits
// then answers without words. In the section that isCountedShort names, position 4 is given as 5.
std::vector<std::int32_t> CLMSearchStore::sectionHits(RunKey run, BookId book, std::int32_t section) const
{
    std::vector<std::int32_t> positions;
    if (const BookHitsPtr hits = GetHits(run, book)) {
        const auto words = std::equal_range(hits->words.begin(), hits->words.end(), section, lm::BySection());
        for (const WordHit& word : std::ranges::subrange(words.first, words.second))
            positions.push_back(word.position + isCountedShort(book, section));
    }
    return positions;
}

// The key can be used at once; the request reaches the file later. The order of the steps matters:
// store settles the id, enterAsLast needs it, and forgetOldest must come last, or after a clock
// was put back it could drop the new entry. The id then goes back to the run, if that still
// exists, so that saving it later finds the same entry.
RunKey CLMSearchStore::RegisterRun(const CLMSearchParams& request)
{
    const RunKey run = add({.request = request});
    storeSoon([this, run, request](Connection& database) {
        CLMSearchParams stored = request;
        store(database, stored);
        enterAsLast(database, stored);
        forgetOldest(database);
        const std::lock_guard lock(m_runsMutex);
        if (const auto found = m_runs.find(run); found != m_runs.end())
            found->second.request.id = stored.id;
    });
    return run;
}

/// The reader looks at what was found meanwhile.
void CLMSearchStore::storeSoon(std::function<void(Connection&)> work)
{
    changeSoon(std::move(work), [this](const QString& problem) {
        if (!problem.isEmpty())
            emit failed(problem);
    });
}

// A key must be free in memory and in the file, so two searches within one second get, say, 1000
// and 1001. A run copied from a saved one begins as unsaved too.
RunKey CLMSearchStore::add(Run run)
{
    RunKey key(now());
    while (find(key) || read([key](Connection& database) { return isTaken(database, key); }))
        key = RunKey(key + 1);
    run.isUnsaved = true;
    const std::lock_guard lock(m_runsMutex);
    m_runs.emplace(key, std::move(run));
    return key;
}

// Replaces earlier hits in the same book; if the run was removed meanwhile, the hits are dropped.
// The printing is noted here, so that GetHits can tell later whether the book was replaced.
void CLMSearchStore::AddBookHits(RunKey run, BookHits hits)
{
    const BookId book = hits.book;
    if (book && hits.printing.empty())
        hits.printing = m_printingOf(book);
    auto shared = std::make_shared<const BookHits>(std::move(hits));
    const std::lock_guard lock(m_runsMutex);
    const auto found = m_runs.find(run);
    if (found != m_runs.end())
        found->second.books[book] = std::move(shared);
}

std::vector<BookId> CLMSearchStore::GetBooks(RunKey run) const
{
    std::vector<BookId> books;
    const std::lock_guard lock(m_runsMutex);
    const auto found = m_runs.find(run);
    if (found != m_runs.end()) {
        for (const auto& [book, hits] : found->second.books)
            books.push_back(book);
    }
    return books;
}

// A replaced book is answered with a problem instead of its hits, but the run itself keeps them.
// m_printingOf is asked only after the lock has been released.
BookHitsPtr CLMSearchStore::GetHits(RunKey run, BookId book) const
{
    BookHitsPtr hits;
    {
        const std::lock_guard lock(m_runsMutex);
        if (const auto found = m_runs.find(run); found != m_runs.end())
            if (const auto known = found->second.books.find(book); known != found->second.books.end())
                hits = known->second;
    }
    if (!hits || hits->printing.empty() || isSameText(hits->printing, m_printingOf(book)))
        return hits;
    return std::make_shared<const BookHits>(
        BookHits{.book = book, .problem = tr("This book has been replaced since. Search again.")});
}

// Changes a copy, as others may be reading the shared hits. Returns how many sections are left, or
// -1 if nothing was removed, which includes a replaced book, since GetHits then answers without
// sections.
int CLMSearchStore::RemoveSectionHit(RunKey run, BookId book, std::int32_t section)
{
    const BookHitsPtr old = GetHits(run, book);
    if (!old || !std::binary_search(old->sections.begin(), old->sections.end(), section))
        return -1;
    BookHits hits = *old;
    std::erase(hits.sections, section);
    const int left = int(hits.sections.size());
    AddBookHits(run, std::move(hits));
    return left;
}

void CLMSearchStore::RemoveBookHits(RunKey run, BookId book)
{
    const std::lock_guard lock(m_runsMutex);
    const auto found = m_runs.find(run);
    if (found != m_runs.end())
        found->second.books.erase(book);
}

// Deletes only the rows under the negative key; a result that the user saved stays in the file.
void CLMSearchStore::RemoveResult(RunKey run)
{
    storeSoon([run](Connection& database) { changeRows(database, "delete from RESULT where ID = ?", keptKey(run)); });
    const std::lock_guard lock(m_runsMutex);
    m_runs.erase(run);
}

// The run is looked up when the work is done, not now, so hits removed until then stay out, and a
// run that is gone writes nothing.
void CLMSearchStore::KeepResult(RunKey run)
{
    storeSoon([this, run](Connection& database) { storeAs(database, keptKey(run), run, find(run)); });
}

bool CLMSearchStore::IsKept(RunKey run) const
{
    Finish();
    return HasSavedResult(keptKey(run));
}

// Moves the run to a new key, apart from any result saved under the old one, which stays in the
// file. An unknown run gives 0.
RunKey CLMSearchStore::ReRegisterRun(RunKey run)
{
    auto found = find(run);
    if (!found)
        return {};
    const RunKey key = add(std::move(*found));
    RemoveResult(run);
    return key;
}

// --- saved runs

bool CLMSearchStore::HasSavedResult(RunKey run) const
{
    {
        const std::lock_guard lock(m_runsMutex);
        if (const auto found = m_runs.find(run); found != m_runs.end() && found->second.isUnsaved)
            return false;
    }
    return read([run](Connection& database) {
        return sqlite3x::sqlite3_statement(database, "select exists (select 1 from RESULT where ID = ?)")
                   .bind_all(run)
                   .execute_int() != 0;
    });
}

// Saving passes the run itself as key and so clears the kept rows too; keeping passes the negative
// key and leaves a saved result alone. A run without hits gets an empty row for book 0, or it
// would have no row to be found by. store must come before the insertions, as it may change the id
// they refer to.
bool CLMSearchStore::storeAs(Connection& database, RunKey key, RunKey run, std::optional<Run> found)
{
    if (!found)
        return false;
    if (found->books.empty()) // also a search whose hits were all deleted stays until it's deleted itself
        found->books.emplace(BookId(), std::make_shared<const BookHits>());
    changeRows(database, "delete from RESULT where ID in (?, ?)", key, keptKey(run));
    store(database, found->request);
    sqlite3x::sqlite3_statement insert(
        database, "insert into RESULT (ID, PARAMID, BOOKID, RESDATA, PRINTING) values (?, ?, ?, ?, ?)");
    for (const auto& [book, hits] : found->books) {
        insert.bind_all(key, found->request.id, book);
        insert.bind_blob(4, EncodeResData(*hits));
        insert.bind(5, hits->printing);
        insert.execute();
    }
    return true;
}

// The hits are copied before the change begins. The signal comes after it, and only if the run was
// written.
bool CLMSearchStore::SaveResult(RunKey run)
{
    const bool isSaved = change([&, found = find(run)](Connection& database) {
        if (!storeAs(database, run, run, found))
            return false;
        const std::lock_guard lock(m_runsMutex);
        m_runs.at(run).isUnsaved = false; // else the file is asked
        return true;
    });
    if (isSaved)
        emit resultSaved(run);
    return isSaved;
}

// Touches the file only: the run in memory and its kept rows stay.
bool CLMSearchStore::DeleteResultRows(RunKey run)
{
    return change([run](Connection& database) { return changeRows(database, "delete from RESULT where ID = ?", run); });
}

bool CLMSearchStore::LoadResult(RunKey run, const CLMBookMap& map)
{
    if (find(run))
        return true;
    // Kept rows go before saved ones: saving deletes them, so those that exist were written later.
    auto loaded = read([this, key = IsKept(run) ? keptKey(run) : run](Connection& database) {
        std::optional<Run> loaded;
        sqlite3x::sqlite3_statement statement(database, "select PARAMID, BOOKID, RESDATA, PRINTING from RESULT "
                                                        "where ID = ?");
        sqlite3x::sqlite3_cursor rows = statement.bind_all(key).execute_reader();
        while (rows.read()) {
            if (!loaded)
                loaded = Run{.request = readRequests(database, "where ID = ?", rows.get_int(0)).at(0)};
            const BookId book(rows.get_int(1));
            // Damage is told book by book, so that the other books can still be shown.
            auto hits = lm::DecodeResData(book, rows.get_blob(2));
            if (!hits)
                hits = BookHits{.book = book, .problem = tr("What was found in this book is damaged. Search again.")};
            else
                hits->printing = rows.get_string(3);
            loaded->books[book] = std::make_shared<const BookHits>(std::move(*hits));
        }
        return loaded;
    });
    if (!loaded)
        return false;
    const std::string numbering = loaded->request.numbering;
    // Done before the run enters m_runs, from where others could otherwise get the request
    // unprepared.
    loaded->request.Prepare(map, numbering.empty() ? lm::BookLookup::current().defaultTranslation() : numbering);
    const std::lock_guard lock(m_runsMutex);
    m_runs.emplace(run, std::move(*loaded));
    return true;
}

std::vector<CLMSearchStore::SavedSearch> CLMSearchStore::LoadAllResults() const
{
    return read(readSaved);
}

// Copies the saved searches of another file into this one and returns how many, or 0 with the
// problem set if the change failed. Books and notes get the numbers they have here; one that the
// maps don't name keeps its own.
int CLMSearchStore::TakeOver(const QString& other, const std::map<std::int32_t, std::int32_t>& books,
                             const std::map<std::int32_t, std::int32_t>& notes, QString& problem)
{
    const std::vector<SavedSearch> present = LoadAllResults();
    int count = 0;
    const bool isDone = change([&](Connection& database) {
        count = 0;
        Connection source(other, Connection::Access::existing);
        for (auto& [old, request] : readSaved(source)) {
            for (std::vector<BookId>* const list : {&request.books, &request.bibles})
                for (BookId& book : *list)
                    book = BookId(numberHere(books, book));
            // Books that both libraries have written on come again with other numbers.
            if (std::ranges::any_of(present, [&](const SavedSearch& known) {
                    return known.request == request ||
                           (known.run == old && known.request.GetSearchString() == request.GetSearchString());
                }))
                continue;
            store(database, request);
            RunKey run = old; // tells when it was saved
            // If 1000 is in use here, the search comes in as 1001.
            while (find(run) || isTaken(database, run))
                run = RunKey(run + 1);
            sqlite3x::sqlite3_statement found(source, "select BOOKID, RESDATA, PRINTING from RESULT where ID = ?");
            for (sqlite3x::sqlite3_cursor row = found.bind_all(old).execute_reader(); row.read();) {
                const std::int32_t book = row.get_int(0);
                // A row that would break a uniqueness rule of RESULT is left out and doesn't end
                // the work. PRINTING stands before RESDATA here, unlike in storeAs, so the blob is
                // value 5.
                sqlite3x::sqlite3_statement insert(database, "insert or ignore into RESULT (ID, PARAMID, BOOKID, "
                                                             "PRINTING, RESDATA) values (?, ?, ?, ?, ?)");
                insert.bind_all(run, request.id, numberHere(books, book), row.get_string(2));
                // Only under book 0 are the sections numbers of notes; the hits of other books are
                // copied without being decoded.
                insert.bind_blob(5, book == 0 ? renumberNotes(row.get_blob(1), notes) : row.get_blob(1));
                insert.execute();
            }
            ++count;
        }
        return true;
    });
    if (!isDone)
        problem = GetProblem();
    return isDone ? count : 0;
}

// --- history

std::vector<CLMSearchParams> CLMSearchStore::LoadAllParams() const
{
    // RegisterRun stores its request later, so without this wait the newest could be missing.
    Finish();
    return read([](Connection& database) { return readRequests(database, "order by LASTTIME, ID"); });
}
