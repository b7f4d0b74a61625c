// Writes "bookmap.db3", the versification map, from the texts beside this file.
#include "BuildDatabase.h"
#include "VersificationText.h"

#include <map>
#include <tuple>

using namespace sqlite3x;
using namespace versification;

namespace
{

/// In the order in which lists of translations show them.
const char* const numberings[] = {"KJV", "WEB", "RV1909", "GNT", "ZID"};

// The tables have no foreign keys, so Writer alone keeps the ids matching. All names of a book
// share a FULLNAMEID, which is the PKID of its first name.
const char* const schema = R"(
    create table TRANSLATION(PKID integer primary key, TRANSLATION text not null);
    create table BOOKNAME(PKID integer primary key, BOOKNAME text not null, FULLNAMEID integer not null);
    create table BOOKMAP(TRANSLATIONID integer, BOOKNUMBER integer, BOOKNAMEID integer, BOOKORDER integer);
    create index NAMES on BOOKNAME(FULLNAMEID);
    create table BCV(PKID integer primary key, BOOKNUMBER integer, CHAPTER integer, VERSE integer);
    -- BCVID as the translation counts, ALIASID as most do; NEAR when it only stands there.
    create table BCV_ALIASING(TRANSLATIONID integer, BCVID integer, ALIASID integer, NEAR integer not null default 0);
)";

// Fills the tables and hands out their ids itself, counting in memory. The order of calls matters:
// the names of all books come first, because writeNumbering() throws for a book without them, and
// a translation must be written before its aliases, which look it up by name. The database is only
// referred to and has to outlive the writer.
class Writer
{
public:
    explicit Writer(sqlite3_connection& database)
        : m_db(database)
    {
        m_db.run_script(schema);
    }

    void writeNames(const BookNames& book)
    {
        // The id that insertName() is about to give to the first name. If the first book takes the
        // ids 1 to 4, all four rows carry 1, and the next book begins with 5.
        const std::int64_t full = m_nextName;
        m_fullNames[book.number] = full;
        for (const std::string& name : book.names)
            insertName(name, full);
        // Stores "1 John" as "1John" too, so that it is found without the space. A loop of its own
        // keeps these forms behind the given names.
        for (const std::string& name : book.names) {
            if (name.size() > 2 && name[1] == ' ' && std::isdigit(static_cast<unsigned char>(name[0])))
                insertName(name.substr(0, 1) + name.substr(2), full);
        }
    }

    void writeName(const std::string& name)
    {
        sqlite3_statement(m_db, "insert into TRANSLATION values(?, ?)").bind_all(++m_translations, name).execute();
    }

    void writeNumbering(const std::string& name, const std::vector<BookVerses>& books)
    {
        // Has to come first, since it moves m_translations on to the id that the rows of BOOKMAP
        // below use.
        writeName(name);
        const std::string table = "\"_trans_" + name + '"';
        m_db.execute("create table " + table + "(ORDERID integer primary key, BOOKNUMBER, CHAPTER, VERSE)");
        sqlite3_statement book(m_db, "insert into BOOKMAP values(?, ?, ?, ?)");
        sqlite3_statement verse(m_db, "insert into " + table + " values(?, ?, ?, ?)");
        // Both count through the whole numbering and don't restart: after a first chapter of 31
        // verses, verse 1 of the second gets ORDERID 32.
        int bookOrder = 0, verseOrder = 0;
        for (const auto& [number, chapters] : books) {
            book.bind_all(m_translations, number, m_fullNames.at(number), ++bookOrder).execute();
            for (int c = 1; c <= int(chapters.size()); ++c) {
                for (int v = 1; v <= chapters[c - 1]; ++v) {
                    verse.bind_all(++verseOrder, number, c, v).execute();
                    identity(number, c, v);
                }
            }
        }
    }

    void writeAliases(const AliasRun& run)
    {
        // The id of the translation comes from the select, so a name that isn't in TRANSLATION yet
        // adds no row.
        sqlite3_statement alias(m_db, "insert into BCV_ALIASING(TRANSLATIONID, BCVID, ALIASID, NEAR) "
                                      "select PKID, ?, ?, ? from TRANSLATION where TRANSLATION = ?");
        // Both sides move on together: three verses from 5 to 6 make the pairs 5 and 6, 6 and 7, 7
        // and 8. identity() also adds verses that no numbering has.
        for (int i = 0; i < run.verses; ++i) {
            const std::int64_t one = identity(run.book, run.chapter, run.verse + i);
            const std::int64_t other = identity(run.otherBook, run.otherChapter, run.otherVerse + i);
            alias.bind_all(one, other, int(run.isTitle), run.numbering).execute();
        }
    }

private:
    void insertName(const std::string& name, std::int64_t full)
    {
        // Compares in capitals, so case makes no difference. try_emplace() returns the entry that
        // is already there: the same name may come twice for one book, but for a second book it
        // ends the build.
        if (m_names.try_emplace(QString::fromStdString(name).toUpper(), full).first->second != full)
            throw std::runtime_error("two books are called " + name);
        sqlite3_statement(m_db, "insert into BOOKNAME values(?, ?, ?)").bind_all(m_nextName++, name, full).execute();
    }

    std::int64_t identity(int book, int chapter, int verse)
    {
        // The size is taken before the verse goes in, so new verses get 1, 2, 3 without gaps. For
        // a known verse the number is ignored and its old id stays.
        const auto [place, isNew] = m_verses.try_emplace({book, chapter, verse}, m_verses.size() + 1);
        if (isNew) {
            sqlite3_statement(m_db, "insert into BCV values(?, ?, ?, ?)")
                .bind_all(place->second, book, chapter, verse)
                .execute();
        }
        return place->second;
    }

    sqlite3_connection& m_db;
    int m_translations = 0;
    std::int64_t m_nextName = 1;
    std::map<QString, std::int64_t> m_names;
    std::map<int, std::int64_t> m_fullNames;
    std::map<std::tuple<int, int, int>, std::int64_t> m_verses;
};

} // namespace

int main(int argc, char** argv)
{
    return buildDatabase(argc, argv, [](const std::filesystem::path& data, sqlite3_connection& database) {
        Writer writer(database);
        for (const BookNames& book : readBookNames(data))
            writer.writeNames(book);
        for (const char* name : numberings)
            writer.writeNumbering(name, readNumbering(data, name));
        for (const AliasRun& run : readAliases(data))
            writer.writeAliases(run);
        std::string counting; // they have no books of their own
        for (const AliasRun& run : readAliases(data, "countings.txt")) {
            // A name is written when it differs from that of the run before, so the runs of one
            // counting must stand together in the file. A name that came back later would get a
            // second row in TRANSLATION.
            if (run.numbering != counting)
                writer.writeName(counting = run.numbering);
            writer.writeAliases(run);
        }
    });
}
