/*
 * Finds a word's recording in two steps: its number in the table words, then the bytes in the
 * table waves. HasWord, GetWave and GetPronounceLink go through LookupWaveId, which remembers the
 * last word asked for, with its number.
 */
#include "books/sounds/Pronunciation.h"

#include "locations/InternalUrl.h"

using namespace sqlite3x;

bool CLMPronunciationDatabase::Open(const QString& path)
{
    try {
        m_connection.open(path, sqlite3_connection::Access::readOnly);
        return true;
    } catch (const database_error&) {
        return false;
    }
}

int CLMPronunciationDatabase::LookupWaveId(const std::string& word)
{
    const QString lower = QString::fromStdString(word).toLower();
    if (lower.isEmpty() || lower == m_word)
        return lower.isEmpty() ? 0 : m_waveId;
    // Set before the query, so a word that isn't found is remembered with 0, and the recording of
    // the word before can't be taken for this one.
    m_word = lower;
    m_waveId = 0;
    m_wave.reset();
    try {
        sqlite3_statement find(m_connection, "select waveid from words where word = ?");
        // Looked up with one capital: "GRACE" becomes "grace", then "Grace".
        find.bind(1, lower.left(1).toUpper() + lower.mid(1));
        m_waveId = find.execute_int();
    } catch (const database_error&) {
        // Most words have none.
    }
    return m_waveId;
}

CLMMemBufPtr CLMPronunciationDatabase::GetWave(const std::string& word)
{
    const int id = LookupWaveId(word);
    if (id == 0 || m_wave)
        return id == 0 ? nullptr : m_wave;
    try {
        sqlite3_statement find(m_connection, "select data from waves where id = ?");
        find.bind(1, id);
        m_wave = std::make_shared<CLMMemBuf>(find.execute_blob());
    } catch (const database_error&) {
        // The number stays, so the next call tries to read the recording again.
        return nullptr;
    }
    return m_wave;
}

std::string CLMPronunciationDatabase::GetPronounceLink(const std::string& word)
{
    const int id = LookupWaveId(word);
    return id == 0 ? std::string() : MakePronounceUrl(static_cast<std::uint32_t>(id));
}
