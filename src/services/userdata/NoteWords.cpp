/*
 * Brings a note's rows in the word table in line with its HTML, writing just the positions whose
 * word differs.
 */
#include "userdata/NoteWords.h"

#include "words/HtmlWords.h"
#include "words/Matching.h"

#include <map>

void lm::indexNote(sqlite3x::sqlite3_connection& database, std::int32_t note, const std::string& html)
{
    // A long note is stored every few seconds while it is written, and entering its words costs the most.
    std::map<std::int32_t, QString> known;
    sqlite3x::sqlite3_statement entered(database, "select POSITION, WORD from NOTESWORDSEARCH where NOTEID = ?");
    for (sqlite3x::sqlite3_cursor rows = entered.bind_all(note).execute_reader(); rows.read();)
        known.emplace_hint(known.end(), rows.get_int(0), rows.get_qstring(1));
    sqlite3x::sqlite3_statement enter(database, "insert or replace into NOTESWORDSEARCH values(?, ?, ?, ?)");
    for (const LMUserBook::_sWordEntry& entry : TokenizeHtmlWords(QString::fromStdString(html), false)) {
        // Taking the entry out leaves in `known` just the positions that the new text lacks: if 1
        // to 5 were stored and the text now yields 1 to 4, then 5 stays over and its row is
        // deleted below.
        const auto before = known.extract(entry.position);
        if (!before || before.mapped() != entry.word)
            enter.bind_all(note, entry.position, entry.word, ToLowerMultilingual(entry.word)).execute();
    }
    sqlite3x::sqlite3_statement remove(database, "delete from NOTESWORDSEARCH where NOTEID = ? and POSITION = ?");
    for (const auto& [position, word] : known)
        remove.bind_all(note, position).execute();
}
