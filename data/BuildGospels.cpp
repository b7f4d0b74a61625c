// Writes "gospel.db3", the harmony of the gospels, from gospels.txt. Every verse has to stand under exactly one event.
#include "BuildDatabase.h"
#include "VersificationText.h"

#include <QRegularExpression>

#include <map>

using namespace sqlite3x;

namespace
{

const char* const schema = R"(
    create table FullGospelInfo(PKID integer primary key, sGospelName text not null, iBStart integer, iCStart integer,
                                iVStart integer, iBEnd integer, iCEnd integer, iVEnd integer);
)";

// These numbers have to agree with the book numbers in the KJV text, because Verses counts under
// those and tell looks the passages up there.
const std::map<QString, int> gospels = {{"Matt", 40}, {"Mark", 41}, {"Luke", 42}, {"John", 43}};

struct Verse {
    int book = 0, chapter = 0, verse = 0;
    // Compares book, then chapter, then verse, in the order the members are declared. The map in
    // Verses relies on this to run through the gospels in the order of the text.
    auto operator<=>(const Verse&) const = default;
};

struct Passage {
    Verse start;
    Verse end;
};

/// "John 7:53-8:11", "Luke 1:1-4" or "John 18:1"
Passage readPassage(const QString& text)
{
    // "John 7:53-8:11" fills all five groups. "Luke 1:1-4" leaves the fourth empty, and "John
    // 18:1" the fifth as well.
    static const QRegularExpression form("^(\\w+) (\\d+):(\\d+)(?:-(?:(\\d+):)?(\\d+))?$");
    const QRegularExpressionMatch match = form.match(text);
    // Text that doesn't fit the form captures an empty name, which is no gospel either, so one
    // check catches both.
    const auto gospel = gospels.find(match.captured(1));
    if (gospel == gospels.end())
        throw std::runtime_error("no passage: " + text.toStdString());
    // A missing end falls back on the start: "Luke 1:1-4" ends in chapter 1, and "John 18:1" ends
    // where it starts.
    const auto number = [&](int group, int otherwise) {
        return match.captured(group).isEmpty() ? otherwise : match.captured(group).toInt();
    };
    const Verse start{gospel->second, number(2, 0), number(3, 0)};
    return {start, {start.book, number(4, start.chapter), number(5, start.verse)}};
}

/// How often each verse of the gospels is told.
class Verses
{
public:
    explicit Verses(const std::filesystem::path& data)
    {
        // Each verse begins at 0, so one that no event mentions can be found later.
        for (const auto& [book, chapters] : versification::readNumbering(data, "KJV")) {
            for (int c = 1; c <= int(chapters.size()) && book >= 40 && book <= 43; ++c) {
                for (int v = 1; v <= chapters[c - 1]; ++v)
                    m_told[{book, c, v}] = 0;
            }
        }
    }

    void tell(const Passage& passage, const std::string& line)
    {
        // A passage whose end came before its start would let the loop below run past its stopping
        // place.
        if (!m_told.contains(passage.start) || !m_told.contains(passage.end) || passage.end < passage.start)
            throw std::runtime_error("there is no such passage: " + line);
        // The verse after the last one, so the end itself is counted. John 7:53-8:11 adds one to
        // 7:53 and to 8:1 through 8:11, twelve verses in all.
        const auto end = m_told.upper_bound(passage.end);
        for (auto verse = m_told.find(passage.start); verse != end; ++verse)
            ++verse->second;
    }

    void checkThatEachIsToldOnce() const
    {
        for (const auto& [place, times] : m_told) {
            if (times != 1) {
                throw std::runtime_error(QString("%1 %2:%3 stands under %4 events")
                                             .arg(place.book)
                                             .arg(place.chapter)
                                             .arg(place.verse)
                                             .arg(times)
                                             .toStdString());
            }
        }
    }

private:
    std::map<Verse, int> m_told;
};

void writeHarmony(const std::filesystem::path& data, sqlite3_connection& database)
{
    database.run_script(schema);
    // The table must exist before this statement is prepared. The null lets SQLite number the
    // rows.
    sqlite3_statement insert(database, "insert into FullGospelInfo values(null, ?, ?, ?, ?, ?, ?, ?)");
    Verses verses(data);
    // A line is an event's name, " | " and its passages. Answering false makes readLines throw
    // with the line.
    versification::readLines(data / "gospels.txt", [&](const std::string& line) {
        const QStringList event = QString::fromStdString(line).split(" | ");
        if (event.size() != 2)
            return false;
        // An event with several passages gets a row for each, all under the same name.
        for (const QString& text : event[1].split("; ")) {
            const Passage passage = readPassage(text);
            verses.tell(passage, line);
            const auto& [start, end] = passage;
            insert.bind_all(event[0], start.book, start.chapter, start.verse, end.book, end.chapter, end.verse);
            insert.execute();
        }
        return true;
    });
    // Makes sense only after the last line: 0 is then a gap between events, and 2 or more an
    // overlap.
    verses.checkThatEachIsToldOnce();
}

} // namespace

int main(int argc, char** argv)
{
    return buildDatabase(argc, argv, writeHarmony);
}
