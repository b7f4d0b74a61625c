/*
 * Declares a word list that reads each language on first use, from const methods, and keeps it for
 * later calls.
 */
#pragma once

#include "books/WordList.h"
#include "volcore/CoreDeco.h"

#include <mutex>

/// The words of a ZID book.
class CLMBookWordListZID : public CLMBookWordList
{
public:
    explicit CLMBookWordListZID(const CCoreDeco& reader)
        : m_reader(reader)
    {
    }

    std::vector<int> GetLanguages() const override;
    int GetWordCount(int language) const override;
    QString GetWord(int language, int index) const override;

private:
    // The language must be a known one: it is used as an index without a check.
    const std::vector<QString>& GetWords(int language) const;

    CCoreDeco m_reader;
    /// Read when first asked for.
    mutable std::array<std::vector<QString>, wordListLanguages.size()> m_words;
    // One flag for each list, at the same index. Flags can't be copied or moved, so neither can
    // this object.
    mutable std::array<std::once_flag, wordListLanguages.size()> m_read;
};
