#pragma once

#include <QString>

#include <cstdint>
#include <map>

namespace lm
{

/// What came out of another "userdata.db3".
struct MergedUserData {
    int notes = 0;
    int bookmarks = 0;
    int highlights = 0;
    int plans = 0;
    int known = 0;   ///< were here already
    int differs = 0; ///< notes that were here already, with another text; they stay as they are here
};

/// Adds the notes, bookmarks and highlights of another "userdata.db3", or of a backup, to the user's own: all of them
/// or none, and each once, however often it is done. Words that are highlighted already keep their colour; reading
/// plans come where the reader follows none. The other file is only read. Open the stores again afterwards, so that
/// everybody hears of it. Books may have other numbers here than there. Answers with what went wrong, as a sentence for
/// the user.
QString mergeUserData(const QString& other, const QString& userData, MergedUserData& merged,
                      const std::map<std::int32_t, std::int32_t>& numbers = {});

} // namespace lm
