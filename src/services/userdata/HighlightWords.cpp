#include "userdata/HighlightWords.h"

#include "userdata/UserData.h"
#include "words/HtmlWords.h"

using sqlite3x::sqlite3_cursor;
using sqlite3x::sqlite3_statement;

namespace lm
{

namespace
{

/// What a highlight says once only these of its words are left, counted from its first.
QString keepWords(const QString& text, int first, int last, int count)
{
    const QStringList words = countedWords(text.toHtmlEscaped());
    if (words.size() != count) // it may be of older days
        return text;
    qsizetype start = 0;
    for (int i = 0; i < first; ++i)
        start = text.indexOf(words[i], start) + words[i].size();
    start = text.indexOf(words[first], start);
    qsizetype end = start;
    for (int i = first; i <= last; ++i)
        end = text.indexOf(words[i], end) + words[i].size();
    return text.sliced(start, end - start);
}

} // namespace

void clearWords(sqlite3x::sqlite3_connection& database, BookId book, std::int32_t section, WordRange words,
                const std::string& nameBehind, const std::string& schema, std::int32_t kept)
{
    const std::string table = schema + ".BOOKMARKS";
    struct Highlight {
        int id;
        WordRange words;
        QString text;
        std::string name;
    };
    std::vector<Highlight> covering;
    {
        sqlite3_statement statement(database, "select PKID, MSTART, MEND, MTEXT, NAME from " + table +
                                                  " where BOOKID = ? and SECTIONKEY = ? and MSTART <= ? and MEND >= ? "
                                                  "and PKID > ?");
        sqlite3_cursor rows = statement.bind_all(book, section, words.last, words.first, kept).execute_reader();
        while (rows.read())
            covering.push_back(
                {rows.get_int(0), {rows.get_int(1), rows.get_int(2)}, rows.get_qstring(3), rows.get_string(4)});
    }
    for (const auto& [id, all, text, name] : covering) {
        const std::string& next = nameBehind.empty() ? name : nameBehind;
        const auto left = [&, &all = all, &text = text](int first, int last) {
            return keepWords(text, first - all.first, last - all.first, all.last - all.first + 1);
        };
        const bool hasStart = all.first < words.first;
        const bool hasEnd = all.last > words.last;
        if (hasStart && hasEnd)
            changeRows(database,
                       "insert into " + table +
                           " (BOOKID, SECTIONKEY, MSTART, MEND, WORDCOUNTER, COLOR, CATEGORY, NAME, MTEXT, CREATED) "
                           "select BOOKID, SECTIONKEY, ?, MEND, WORDCOUNTER, COLOR, CATEGORY, ?, ?, CREATED from " +
                           table + " where PKID = ?",
                       words.last + 1, next, left(words.last + 1, all.last), id);
        const int first = hasStart ? all.first : words.last + 1;
        const int last = hasStart ? words.first - 1 : all.last;
        if (hasStart || hasEnd)
            changeRows(database,
                       "update " + table +
                           " set PRINTING = '', MSTART = ?, MEND = ?, NAME = ?, MTEXT = ? where PKID = ?",
                       first, last, hasStart ? name : next, left(first, last), id);
        else
            changeRows(database, "delete from " + table + " where PKID = ?", id);
    }
}

} // namespace lm
