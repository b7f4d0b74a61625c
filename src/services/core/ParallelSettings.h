#pragma once

#include "base/Record.h"
#include "core/Setting.h"

#include <cstdint>
#include <vector>

enum _ParallelBookMode : std::int32_t { ParallelTable, ParallelList };

/// How books are shown side by side; each parallel book keeps settings of its own.
struct CLMParallelSettings {
    /// Catalogue ids of the books, one a column.
    std::vector<std::int32_t> m_TranslationList;
    /// Verses in each column; 0 for the whole chapter.
    CLMSetting<std::int32_t> m_verseCount = 1;
    /// How many verse counts the view offers.
    CLMSetting<std::int32_t> m_verseMaxCount = 8;
    CLMSetting<_ParallelBookMode> m_layout = ParallelTable;
    LM_RECORD(m_TranslationList, m_verseCount, m_verseMaxCount, m_layout)
};
