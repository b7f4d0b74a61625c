#include "userdata/NoteWords.h"

#include "words/HtmlWords.h"
#include "words/Matching.h"

void lm::indexNote(sqlite3x::sqlite3_connection& database, std::int32_t note, const std::string& html)
{
    sqlite3x::sqlite3_statement(database, "delete from NOTESWORDSEARCH where NOTEID = ?").bind_all(note).execute();
    sqlite3x::sqlite3_statement insert(database, "insert into NOTESWORDSEARCH values(?, ?, ?, ?)");
    for (const LMUserBook::_sWordEntry& entry : TokenizeHtmlWords(QString::fromStdString(html), false))
        insert.bind_all(note, entry.position, entry.word, ToLowerMultilingual(entry.word)).execute();
}
