#pragma once

#include "base/Record.h"

#include <QByteArrayView>

#include <cstdint>
#include <string>
#include <vector>

/// What the desktop can do with a file of this program.
struct CLMVerbInfo {
    std::string m_verb;
    std::string m_verbdesc;
    std::string m_cmdswitch;
    LM_RECORD(m_verb, m_verbdesc, m_cmdswitch)
};

struct CLMExtensionInfo {
    static constexpr std::size_t maxVerbs = 48;

    std::string m_ext;
    std::string m_progid;
    std::int32_t m_iconindex = -1;
    std::vector<CLMVerbInfo> m_arr;
    LM_RECORD(m_ext, m_progid, m_iconindex, m_arr)
};

struct CLMFileAssociations {
    std::vector<CLMExtensionInfo> m_extensions;
    LM_RECORD(m_extensions)

    /// Reads the record "FileAssociations"; throws std::runtime_error when the text is damaged or an extension has more
    /// than maxVerbs.
    static CLMFileAssociations Load(QByteArrayView text);
};
