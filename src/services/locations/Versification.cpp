/*
 * Converts Bible passages between the numberings of different translations and answers which books
 * and verses each one has. Open has to come first: it loads book names and alias pairs, while the
 * order of a translation's verses is read from the database on first use. Public methods look a
 * translation up through find, which builds one from the library's chapters when the map doesn't
 * list it. VerseOrder then turns verses into places in one running count, where ranges can be
 * compared, clipped and merged. Conversion goes from a translation's own numbers over the usual
 * ones to the target's. What const methods learn later is kept in mutable members behind mutexes.
 */
#include "locations/Versification.h"

#include "base/Sqlite.h"
#include "locations/BibleChapters.h"
#include "locations/BookLookup.h"
#include "locations/ChapterStart.h"
#include "locations/Countings.h"

#include <chrono>
#include <map>
#include <mutex>
#include <set>
#include <unordered_map>

using namespace sqlite3x;
using lm::Alias;
using lm::Verse;

namespace
{

BCV inTranslation(const Verse& verse, const std::string& name)
{
    return {verse.book, verse.chapter, verse.number, name};
}

/// The verses of a translation one after the other, kept as runs of verses: as a rule, chapters.
class VerseOrder
{
public:
    // Places in the running count, both ends included, so a single verse has first equal to last.
    struct Span {
        std::uint32_t first;
        std::uint32_t last;
    };

    // Expects the rows in reading order, with book, chapter and verse in columns 1 to 3. The place
    // is simply the index of the row.
    explicit VerseOrder(sqlite3_cursor rows)
    {
        std::uint32_t place = 0;
        for (; rows.read(); ++place) {
            const Verse verse{std::uint32_t(rows.get_int(1)), std::uint32_t(rows.get_int(2)),
                              std::uint32_t(rows.get_int(3))};
            // A run goes on as long as the row is the verse that the run predicts for this place.
            // Verses 1, 2, 4 of a chapter give two runs, 1-2 and 4, so gaps and verses moved
            // elsewhere are kept exactly.
            if (m_runs.empty() || m_runs.back().at(place) != verse)
                m_runs.push_back({verse, place, place});
            m_runs.back().last = place;
        }
    }

    /// By the last verses of the chapters, in order.
    explicit VerseOrder(const std::vector<Verse>& ends)
    {
        // Each end must have a number of at least 1: with 0 the run's last place would come before
        // its first. Ends of 31 and 25 verses give the places 0-30 and 31-55.
        std::uint32_t place = 0;
        for (const Verse& end : ends) {
            m_runs.push_back({{end.book, end.chapter, 1}, place, place + end.number - 1});
            place += end.number;
        }
    }

    lm::Chapters chapters() const
    {
        lm::Chapters result;
        for (const Run& run : m_runs) {
            // A chapter may be split into several runs, so the highest number among them counts. A
            // new entry starts at 0.
            std::uint32_t& last = result[{run.verse.book, run.verse.chapter}];
            last = std::max(last, run.at(run.last).number);
        }
        return result;
    }

    std::optional<Span> find(const BCVRange& range) const
    {
        // The range goes from the first place of its start to the last place of its end, so a
        // chapter at either end is covered entirely. There is no answer when one end is missing or
        // the end comes before the start.
        const std::optional<Span> start = find(range.start);
        const std::optional<Span> end = find(range.end);
        if (!start || !end || end->last < start->first)
            return std::nullopt;
        return Span{start->first, end->last};
    }

    std::vector<BCV> verses(Span span, const std::string& translation = {}) const
    {
        std::vector<BCV> result;
        // The span must come from find, since last - first + 1 relies on last not being smaller.
        result.reserve(span.last - span.first + 1);
        for (const Run& run : m_runs) {
            // Each run is cut to the span. For a run outside of it the larger first exceeds the
            // smaller last, and the inner loop adds nothing.
            const std::uint32_t last = std::min(span.last, run.last);
            for (std::uint32_t place = std::max(span.first, run.first); place <= last; ++place)
                result.push_back(inTranslation(run.at(place), translation));
        }
        return result;
    }

private:
    struct Run {
        // Valid for places from first to last. The constructor also asks for the place just after
        // the last, to see whether the next row continues the run.
        Verse at(std::uint32_t place) const { return {verse.book, verse.chapter, verse.number + place - first}; }

        Verse verse; ///< the first
        std::uint32_t first;
        std::uint32_t last;
    };

    /// Where the verse is, or all verses of the chapter or book lie between.
    std::optional<Span> find(const BCV& point) const
    {
        // A verse needs a chapter and everything needs a book. Chapter 0 with verse 0 means the
        // whole book.
        if (point.b == 0 || (point.c == 0 && point.v != 0))
            return std::nullopt;
        std::optional<Span> span;
        for (const Run& run : m_runs) {
            if (run.verse.book != point.b || (point.c != 0 && run.verse.chapter != point.c))
                continue;
            Span found{run.first, run.last};
            if (point.v != 0) {
                if (point.v < run.verse.number || point.v > run.at(run.last).number)
                    continue;
                // The place follows from the distance to the run's first verse: in a run that
                // starts with verse 1 at place 100, verse 5 is at 100 + 5 - 1 = 104.
                found.first = found.last = run.first + point.v - run.verse.number;
            }
            // Several runs may match, so the span grows to include them all. When a chapter is
            // interrupted by other verses, these lie within the span too.
            span = span ? Span{std::min(span->first, found.first), std::max(span->last, found.last)} : found;
        }
        return span;
    }

    std::vector<Run> m_runs;
};

/// ASCII only, like SQLite's own: the result must not depend on the user's language.
std::string upperCased(std::string_view text)
{
    // Letters outside ASCII keep their bytes, so names that differ in the case of such letters
    // don't match each other.
    std::string result(text);
    for (char& letter : result) {
        if (letter >= 'a' && letter <= 'z')
            letter -= 'a' - 'A';
    }
    return result;
}

} // namespace

struct CLMBookMap::Translation {
    struct NamedBook {
        std::uint32_t number;
        std::vector<std::string> names;
    };

    /// Read when first needed: most translations are never asked for.
    const VerseOrder& verses(const QString& path) const
    {
        // Held while reading, so that threads asking at once don't read the table twice. The order
        // is never replaced once it is set, which keeps the returned reference valid after the
        // lock is gone. If reading throws, nothing is stored and the next call tries again.
        const std::lock_guard lock(m_mutex);
        if (!m_verses) {
            std::string table = "_trans_" + name;
            // A double quote within a quoted SQL identifier has to be doubled. Moving on by 2
            // passes both of them, or the loop would find the same quote forever.
            for (std::size_t at = 0; (at = table.find('"', at)) != std::string::npos; at += 2)
                table.insert(at, 1, '"');
            sqlite3_connection db(path, sqlite3_connection::Access::readOnly);
            sqlite3_statement statement(db, "select * from \"" + table + "\" order by ORDERID");
            m_verses = std::make_unique<VerseOrder>(statement.execute_reader());
        }
        return *m_verses;
    }

    bool has(const QString& path, const Verse& verse) const
    {
        const BCV place = inTranslation(verse, {});
        return verses(path).find({place, place}).has_value();
    }

    /// Whether a verse of that chapter has another number here than in most Bibles.
    bool countsAnew(const BCV& chapter) const
    {
        // Both sides of an alias count, since a verse that left this chapter changes it as much as
        // one that came in. The verse number of the argument plays no role.
        const auto isIn = [&](const Verse& verse) { return verse.book == chapter.b && verse.chapter == chapter.c; };
        return std::ranges::any_of(aliases, [&](const Alias& alias) { return isIn(alias.own) || isIn(alias.usual); });
    }

    std::set<Alias> aliasesOf(const Verse& verse) const
    {
        // A set, so that convert can compare two translations whatever the order of their lists.
        std::set<Alias> result;
        std::ranges::copy_if(aliases, std::inserter(result, result.end()),
                             [&](const Alias& alias) { return alias.own == verse; });
        return result;
    }

    /// The verses of the usual numbering that this one is.
    std::vector<Verse> toUsual(const Verse& verse) const
    {
        std::vector<Verse> result;
        // Ordinary aliases come first and may be several. A title alias is taken only when there
        // is no ordinary one, and then just the first. Without any alias the verse is its own
        // usual number, so the result is never empty.
        for (const bool isTitle : {false, true})
            for (const Alias& alias : aliases)
                if (alias.own == verse && alias.isTitle == isTitle && (!isTitle || result.empty()))
                    result.push_back(alias.usual);
        return result.empty() ? std::vector{verse} : result;
    }

    /// The verses here that are the title above that one, in order.
    std::vector<Verse> titleOf(const Verse& usual) const
    {
        std::vector<Verse> result;
        for (const Alias& alias : aliases)
            if (alias.isTitle && alias.usual == usual)
                result.push_back(alias.own);
        std::ranges::sort(result);
        return result;
    }

    /// The same verse of a psalm's title in another translation; nothing where it is no verse in both.
    std::optional<Verse> findTitleIn(const Translation& other, const Verse& verse) const
    {
        const Verse usual = toUsual(verse).front();
        const std::vector<Verse> here = titleOf(usual), there = other.titleOf(usual);
        // The position within the title links both sides. If the title has two verses here but one
        // there, the first is matched, while the second has position 1, which is not below the
        // size 1, and gives nothing. A verse outside the title gets here.size() and gives nothing
        // either.
        const auto place = std::size_t(std::ranges::find(here, verse) - here.begin());
        return place < here.size() && place < there.size() ? std::optional(there[place]) : std::nullopt;
    }

    /// The verses here that have something of that one; none when it is lacking. A psalm's title belongs to the psalm,
    /// not to its first verse.
    std::vector<Verse> fromUsual(const QString& path, const Verse& verse, bool withTitle) const
    {
        std::vector<Verse> result;
        bool isAnother = false; // the verse that has the same number here
        for (const auto& [own, usual, isTitle] : aliases) {
            // Noted even if the alias points to some other verse: the number is then taken here by
            // a different text and must not be returned as the namesake.
            isAnother |= own == verse;
            if (usual == verse && (withTitle || !isTitle) && has(path, own))
                result.push_back(own);
        }
        // Beside aliases the namesake counts only if it exists here. When no alias matched it is
        // returned without that check, so callers that need an existing verse have to look it up
        // themselves.
        if (!isAnother && (result.empty() || has(path, verse)))
            result.push_back(verse);
        return result;
    }

    std::string name;
    std::string upperName;
    std::vector<NamedBook> books; ///< in the translation's order; none where it only tells how others may count
    // The first book to claim a name keeps it, because the entries are added with emplace in the
    // order of the books.
    std::unordered_map<std::string, std::uint32_t> numbers; ///< of the books, by every name in upper case
    std::vector<Alias> aliases;

    // What was converted last from several books.
    mutable std::mutex rangeMutex;
    // Kept with the target translation and used only under rangeMutex. The source is part of the
    // key, since the range names its translation.
    mutable BCVRange lastRange;
    // Part of the key because different spellings, such as "KJV" and "kjv", lead to the same
    // object, while the stored ranges carry the name as it was asked for.
    mutable std::string lastName;
    mutable std::vector<BCVRange> lastInTranslation;

    /// A Bible that the map doesn't list counts like this translation, except where its own chapters in the library say
    /// otherwise. Never null.
    const Translation* findFollower(const std::string& called, const std::string& upperCalled,
                                    const CLMBookMap& map) const;

private:
    struct Follower {
        std::shared_ptr<const Translation> translation; ///< null when the library has no such Bible
        // What the library reported when this was learned. A different value later means that the
        // chapters have to be looked at again.
        std::string printing;
        std::chrono::steady_clock::time_point until; ///< then it may have been replaced
    };

    std::shared_ptr<const Translation> follow(const std::string& called, const std::vector<BCV>& ends,
                                              const CLMBookMap& map) const;

    mutable std::mutex m_mutex;
    mutable std::unique_ptr<const VerseOrder> m_verses;

    mutable std::mutex m_followersMutex;
    mutable std::map<std::string, Follower> m_followers;                    ///< by name in upper case
    mutable std::vector<std::shared_ptr<const Translation>> m_everFollowed; ///< others may still be reading them
};

CLMBookMap::CLMBookMap() = default;
CLMBookMap::~CLMBookMap() = default;

bool CLMBookMap::Open(const QString& path)
try {
    sqlite3_connection db(path, sqlite3_connection::Access::readOnly);

    std::vector<std::unique_ptr<Translation>> translations;
    // Fetches all names of each book, the full one first since the comparison yields 0 for it. The
    // loop below needs the rows of a book next to each other, which the sorting by BOOKORDER is
    // for.
    sqlite3_statement names(db, "select m.BOOKNUMBER, n.BOOKNAME from BOOKMAP m"
                                " join BOOKNAME n on n.FULLNAMEID = m.BOOKNAMEID where m.TRANSLATIONID = ?"
                                " order by m.BOOKORDER, n.PKID <> n.FULLNAMEID, n.PKID");
    sqlite3_statement pairs(db, "select v.BOOKNUMBER, v.CHAPTER, v.VERSE, o.BOOKNUMBER, o.CHAPTER, o.VERSE, a.NEAR"
                                " from BCV_ALIASING a join BCV v on v.PKID = a.BCVID join BCV o on o.PKID = a.ALIASID"
                                " where a.TRANSLATIONID = ?");
    sqlite3_statement all(db, "select PKID, TRANSLATION from TRANSLATION order by PKID");
    for (sqlite3_cursor row = all.execute_reader(); row.read();) {
        auto translation = std::make_unique<Translation>();
        translation->name = row.get_string(1);
        translation->upperName = upperCased(translation->name);
        names.bind(1, row.get_int64(0));
        for (sqlite3_cursor name = names.execute_reader(); name.read();) {
            const auto number = std::uint32_t(name.get_int(0));
            // A new entry begins where the number changes, and it gets its name at once. So names
            // is never empty, and GetBookList may take its front.
            if (translation->books.empty() || translation->books.back().number != number)
                translation->books.push_back({number, {}});
            translation->books.back().names.push_back(name.get_string(1));
            translation->numbers.emplace(upperCased(name.get_string(1)), number);
        }
        pairs.bind(1, row.get_int64(0));
        for (sqlite3_cursor pair = pairs.execute_reader(); pair.read();) {
            const auto number = [&](int column) { return std::uint32_t(pair.get_int(column)); };
            translation->aliases.push_back(
                {{number(0), number(1), number(2)}, {number(3), number(4), number(5)}, pair.get_int(6) == 1});
        }
        translations.push_back(std::move(translation));
    }

    // Reached only after everything was read. If a query fails before, the members stay as they
    // were.
    m_path = path;
    m_translations = std::move(translations);
    return true;
} catch (const database_error&) {
    return false;
}

const CLMBookMap::Translation* CLMBookMap::findListed(std::string_view name) const
{
    const std::string upperName = upperCased(name);
    for (const auto& translation : m_translations) {
        // Entries without books are passed over, so find treats their names like those of Bibles
        // that the map doesn't list.
        if (translation->upperName == upperName && !translation->books.empty())
            return translation.get();
    }
    return nullptr;
}

bool CLMBookMap::Lists(std::string_view translation) const
{
    return findListed(translation);
}

const CLMBookMap::Translation* CLMBookMap::find(std::string_view name) const
{
    // An empty name finds nothing instead of falling back to the usual numbering.
    if (const Translation* const listed = findListed(name); listed || name.empty())
        return listed;
    const Translation* const usual = findListed(usualNumbering);
    return usual ? usual->findFollower(std::string(name), upperCased(name), *this) : nullptr;
}

const CLMBookMap::Translation* CLMBookMap::Translation::findFollower(const std::string& called,
                                                                     const std::string& upperCalled,
                                                                     const CLMBookMap& map) const
{
    // Without such a library nothing can be learned about the Bible, so the usual numbering
    // applies.
    const auto* const library = dynamic_cast<const lm::BibleChapters*>(&lm::BookLookup::current());
    if (!library)
        return this;
    const auto now = std::chrono::steady_clock::now();
    const auto soon = now + std::chrono::seconds(1);
    {
        const std::lock_guard lock(m_followersMutex);
        const auto known = m_followers.find(upperCalled);
        // After its second is over, an entry is kept for another one if the printing is unchanged.
        // Otherwise it stays expired and the Bible is read again below.
        if (known != m_followers.end() && now > known->second.until &&
            known->second.printing == library->printing(called))
            known->second.until = soon;
        if (known != m_followers.end() && now <= known->second.until)
            return known->second.translation ? known->second.translation.get() : this;
    }
    // Outside the lock, since the Bible is opened for it.
    const std::string printing = library->printing(called);
    // The printing is asked for before the chapters. Should the Bible be replaced in between, the
    // older printing is stored with the newer chapters, and the next check notices the difference.
    const std::shared_ptr<const Translation> learned = follow(called, library->lastVerses(called), map);
    const std::lock_guard lock(m_followersMutex);
    // Callers get plain pointers, so a follower that is replaced in m_followers must live on here.
    // Two threads may learn the same Bible at once; both results are kept, and the later one is
    // entered in the map.
    m_everFollowed.push_back(learned);
    m_followers[upperCalled] = {learned, printing, soon};
    return learned ? learned.get() : this;
}

std::shared_ptr<const CLMBookMap::Translation>
CLMBookMap::Translation::follow(const std::string& called, const std::vector<BCV>& ends, const CLMBookMap& map) const
{
    if (ends.empty())
        return nullptr;
    lm::Chapters bible;
    for (const BCV& end : ends)
        bible[{end.b, end.c}] = end.v;
    // Starts from the chapters of the usual numbering, so a chapter that the Bible lacks stays
    // known unless the counting found below changes it.
    lm::Chapters chapters = verses(map.m_path).chapters();
    std::vector<const std::vector<Alias>*> lists;
    for (const auto& translation : map.m_translations)
        if (translation->name != allBooks)
            lists.push_back(&translation->aliases);

    auto follower = std::make_shared<Translation>();
    follower->name = called;
    lm::Counting counting = lm::findCounting(bible, chapters, lists);
    follower->aliases = std::move(counting.aliases);
    for (const auto& [chapter, last] : counting.chapters)
        chapters[chapter] = last;
    // Whatever the lists say, what the Bible has is there.
    for (const auto& [chapter, last] : bible)
        chapters[chapter] = std::max(chapters[chapter], last);

    follower->books = books;
    // Books beyond the usual ones are added after them, and only if the Bible has at least one
    // chapter of them.
    for (const NamedBook& book : map.find(allBooks)->books)
        if (std::ranges::find(books, book.number, &NamedBook::number) == books.end() &&
            std::ranges::find(ends, book.number, &BCV::b) != ends.end())
            follower->books.push_back(book);
    std::vector<Verse> order;
    for (const NamedBook& book : follower->books) {
        for (const std::string& itsName : book.names)
            follower->numbers.emplace(upperCased(itsName), book.number);
        // The map is sorted by book and chapter, so the chapters of a book follow each other from
        // {number, 0} on.
        for (auto chapter = chapters.lower_bound({book.number, 0});
             chapter != chapters.end() && chapter->first.first == book.number; ++chapter)
            if (chapter->second != 0)
                order.push_back({book.number, chapter->first.second, chapter->second});
    }
    // Set before anyone else can see the follower, so verses() never looks for a table of its name
    // in the database.
    follower->m_verses = std::make_unique<VerseOrder>(order);
    return follower;
}

std::vector<std::string> CLMBookMap::GetTranslations() const
{
    std::vector<std::string> result;
    for (const auto& translation : m_translations) {
        if (translation->name != allBooks && !translation->books.empty())
            result.push_back(translation->name);
    }
    return result;
}

std::vector<CLMBookMap::Book> CLMBookMap::GetBookList(std::string_view translation) const
{
    std::vector<Book> result;
    if (const Translation* found = find(translation)) {
        for (const auto& book : found->books)
            result.push_back({book.number, book.names.front()});
    }
    return result;
}

std::vector<std::string> CLMBookMap::GetBookNames(std::string_view translation, std::uint32_t number) const
{
    if (const Translation* found = find(translation)) {
        for (const auto& book : found->books) {
            if (book.number == number)
                return book.names;
        }
    }
    return {};
}

std::uint32_t CLMBookMap::FindBookNumber(std::string_view name, std::string_view translation) const
{
    const Translation* found = find(translation);
    if (!found)
        return 0;
    const auto number = found->numbers.find(upperCased(name));
    return number == found->numbers.end() ? 0 : number->second;
}

std::vector<BCV> CLMBookMap::GetVerses(std::string_view translation, const BCVRange& range) const
try {
    const Translation* found = find(translation);
    if (!found)
        return {};
    // The translation argument alone decides whose numbers count; names within the range are
    // ignored.
    const VerseOrder& order = found->verses(m_path);
    const auto span = order.find(range);
    return span ? order.verses(*span) : std::vector<BCV>();
} catch (const database_error&) {
    return {};
}

BCVRange CLMBookMap::ClipRange(std::string_view translation, BCVRange range) const
{
    BCVRange present;
    const auto isPresent = [&] {
        // Tests a copy, because ResolveRange replaces chapters and books by verses. When the range
        // is there, the caller gets it back in the form it had.
        present = range;
        present.start.translation = present.end.translation = translation;
        return ResolveRange(present);
    };
    if (isPresent())
        return range;
    const auto placeOf = [](const BCV& place) { return std::pair(place.c, place.v); };
    // Without this, a reversed range whose end is missing would be widened below and look valid.
    // Ranges over several books aren't compared, since book numbers don't tell the order.
    if (range.start.b == range.end.b && placeOf(range.end) < placeOf(range.start))
        return {};
    // For John 3:30-40 in a chapter of 36 verses, the end becomes John 3, which resolves to 3:36.
    // If the chapter is missing too, the end becomes the last verse of the book. A missing start
    // fails both times and gives an empty range.
    for (std::uint32_t BCV::*part : {&BCV::v, &BCV::c}) {
        range.end.*part = 0; // all verses of the chapter, then of the book
        if (!range.end.b || !isPresent())
            continue;
        present.end.translation = std::move(range.end.translation);
        range.end = present.end;
        return range;
    }
    return {};
}

bool CLMBookMap::ResolveRange(BCVRange& range) const
try {
    // On any failure the range is left as it was, since it is written only after both ends were
    // found.
    const Translation* found = find(range.start.translation);
    if (!found || range.start.translation != range.end.translation)
        return false;
    const VerseOrder& order = found->verses(m_path);
    const auto span = order.find(range);
    if (!span)
        return false;
    const std::string translation = range.start.translation;
    range.start = order.verses({span->first, span->first}, translation).front();
    range.end = order.verses({span->last, span->last}, translation).front();
    return true;
} catch (const database_error&) {
    return false;
}

/// In the order of the numbers; none when the translation lacks the verse.
std::vector<BCV> CLMBookMap::convert(const BCV& verse, const std::string& name, bool withTitle) const
try {
    const Translation* from = find(verse.translation);
    // Both lookups must succeed here; InTranslation checks that before it calls.
    const Translation* to = find(name);
    const Verse same{verse.b, verse.c, verse.v};
    std::vector<Verse> places;
    const std::set<Alias> aliases = from->aliasesOf(same);
    // Going over the usual numbers could spread the verse over several places, although both sides
    // share the same exception.
    if (!aliases.empty() && aliases == to->aliasesOf(same)) // neither counts it as most do, but both alike
        places = {same};
    else if (const auto title = from->findTitleIn(*to, same))
        places = {*title};
    else
        for (const Verse& one : from->toUsual(same))
            std::ranges::copy(to->fromUsual(m_path, one, withTitle), std::back_inserter(places));
    std::ranges::sort(places);
    std::vector<BCV> result;
    for (const Verse& place : places)
        result.push_back(inTranslation(place, name));
    return result;
} catch (const database_error&) {
    return {};
}

std::vector<BCVRange> CLMBookMap::InTranslation(const BCVRange& range, const std::string& name) const
try {
    const Translation* from = find(range.start.translation);
    const Translation* to = find(name);
    // A search asks for the same range in each book, and most often it is the whole Bible.
    std::unique_lock<std::mutex> remembering;
    if (to && range.start.b != range.end.b) {
        // Held until the return, so that another thread with the same request can wait for the
        // result instead of working it out again. Ranges within one book neither lock nor store
        // anything.
        remembering = std::unique_lock(to->rangeMutex);
        if (to->lastRange == range && to->lastName == name)
            return to->lastInTranslation;
    }
    BCVRange passage = range;
    if (passage.end.IsEmpty())
        passage.end = passage.start;
    std::vector<BCV> verses;
    // Books without a chapter skip the work verse by verse. With no verses there are no parts, and
    // just the two ends are converted.
    if (from && to && to != from && passage.start.c != 0 && passage.end.c != 0)
        verses = GetVerses(passage.start.translation, ClipRange(passage.start.translation, passage));
    std::vector<VerseOrder::Span> parts;
    for (auto verse = verses.begin(), next = verse; verse != verses.end(); verse = next) {
        next = std::find_if(verse, verses.end(),
                            [&](const BCV& other) { return other.b != verse->b || other.c != verse->c; });
        // Nearly all chapters are the same in both, and a search through the whole Bible asks for each of them.
        const bool isSame = !from->countsAnew(*verse) && !to->countsAnew(*verse);
        const auto chapter = isSame ? to->verses(m_path).find({*verse, *(next - 1)}) : std::nullopt;
        // The number of verses must agree as well: if the target lacks one in the middle, or has
        // others in between, the chapter is converted verse by verse instead.
        if (chapter && chapter->last - chapter->first + 1 == next - verse) {
            parts.push_back(*chapter);
            continue;
        }
        const auto all = from->verses(m_path).find({BCV(verse->b, verse->c, 0), BCV(verse->b, verse->c, 0)});
        // A title above the first verse belongs to the passage when the whole chapter is asked
        // for, even if it was given as verses 1 to last.
        const bool isWhole = all && all->last - all->first + 1 == next - verse;
        const bool hasTitle = isWhole || (passage.start.v == 0 && verse == verses.begin());
        for (; verse != next; ++verse) {
            // GetVerses leaves the translation empty, but convert needs it to find the source.
            verse->translation = passage.start.translation;
            for (const BCV& place : convert(*verse, name, hasTitle))
                if (const auto there = to->verses(m_path).find({place, place}))
                    parts.push_back(*there);
        }
    }
    if (parts.empty())
        return {BCVRange{InTranslation(passage.start, name), InTranslation(passage.end, name)}};
    std::ranges::sort(parts, {}, &VerseOrder::Span::first);
    std::vector<BCVRange> result;
    for (auto part = parts.begin(), next = part; part != parts.end(); part = next) {
        VerseOrder::Span whole = *part;
        // Spans that overlap or touch become one: 10-12, 13-13 and 20-21 give 10-13 and 20-21.
        // Duplicates disappear this way too. It needs the sorting by first above.
        for (; next != parts.end() && next->first <= whole.last + 1; ++next)
            whole.last = std::max(whole.last, next->last);
        const std::vector<BCV> there = to->verses(m_path).verses(whole, name);
        result.push_back({there.front(), there.back()});
    }
    // Whole chapters stay whole ones where they have the same text there, or a psalm's title in addition.
    if (passage.start.v == 0 && passage.end.v == 0 && result.size() == 1 &&
        lm::startIn(*this, passage.start, name).v == 0) {
        const BCVRange chapters{InTranslation(passage.start, name), InTranslation(passage.end, name)};
        // The chapter form is used only if the last chapter there ends exactly where the converted
        // verses end; otherwise it would promise more or less text than the result has.
        BCV last = GetVerses(name, {chapters.end, chapters.end}).back();
        last.translation = name;
        if (last == result.back().end)
            result = {chapters};
    }
    if (remembering) {
        // Only complete results are stored; the early return for missing parts and a database
        // error leave the previous entry in place.
        to->lastRange = range;
        to->lastName = name;
        to->lastInTranslation = result;
    }
    return result;
} catch (const database_error&) {
    return {range};
}

BCV CLMBookMap::InTranslation(const BCV& place, const std::string& name) const
{
    const Translation* from = find(place.translation);
    const Translation* to = find(name);
    if (!from || !to || place.b == 0)
        return place;
    const BCV same(place.b, place.c, place.v, name);
    // Without aliases on either side no number can differ, so the verse order need not be read.
    if (from == to || (from->aliases.empty() && to->aliases.empty()))
        return same;
    if (place.v == 0) {
        // A chapter is where most of it is, even if its first verse stands in another one.
        const std::vector<BCV> verses = GetVerses(place.translation, {place, place});
        if (verses.empty())
            return same;
        // In a chapter of 17 verses this is index 8, verse 9. It decides where the chapter goes,
        // and it needs its translation set again because GetVerses leaves it out.
        BCV middle = verses[verses.size() / 2];
        middle.translation = place.translation;
        middle = InTranslation(middle, name);
        // A whole book stays a whole book if its middle verse stays in it. If that verse moves to
        // another book, the answer is the chapter there.
        return {middle.b, place.c == 0 && middle.b == place.b ? 0 : middle.c, 0, name};
    }
    const std::vector<BCV> places = convert(place, name);
    // Where the verse is divided, its namesake is the place to go to.
    return places.empty() || std::ranges::find(places, same) != places.end() ? same : places.front();
}

std::vector<BCV> CLMBookMap::GetAliasedVerses(const BCV& verse) const
{
    std::vector<BCV> result;
    for (const auto& translation : m_translations) {
        const BCV other = InTranslation(verse, translation->name);
        // The translation is left out of the comparison, since it nearly always differs; only
        // another book, chapter or verse number matters.
        if (other.b != verse.b || other.c != verse.c || other.v != verse.v)
            result.push_back(other);
    }
    return result;
}
