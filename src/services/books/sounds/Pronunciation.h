#pragma once

#include "base/MemBuf.h"
#include "base/Sqlite.h"

#include <functional>

/// Spoken words. Letter case doesn't matter; what isn't there, or can't be read, has no recording. Window thread only.
class CLMPronunciationDatabase
{
public:
    /// False when the file can't be opened.
    bool Open(const QString& path);

    bool HasWord(const std::string& word) { return LookupWaveId(word) != 0; }
    /// The recording, MP3; null when there is none.
    CLMMemBufPtr GetWave(const std::string& word);
    /// The address that speaks the word; empty when it has no recording.
    std::string GetPronounceLink(const std::string& word);

private:
    int LookupWaveId(const std::string& word);

    sqlite3x::sqlite3_connection m_connection;
    // Menus ask for the same word again and again.
    QString m_word;
    int m_waveId = 0;
    CLMMemBufPtr m_wave;
};

/// Speaks a recording, in place of one that still sounds. Returns at once; where it can't be played, `failed` is called
/// with a sentence for the user.
void PlayPronunciation(const CLMMemBufPtr& recording, std::function<void(const QString&)> failed = {});
