#pragma once

#include "migration/ImportReport.h"

namespace lm
{

// Books may have other numbers here than there. Window thread only.

/// Takes the study views, workbooks and answers that the user doesn't have yet. The first and last are in another
/// "user.db"; `workbooks` is the folder of the others.
ImportPart importAnswers(const QString& archive, const QString& workbooks,
                         const std::map<std::int32_t, std::int32_t>& numbers = {});
/// Takes over the preferences of that file. The user's stay as they are when these can't be read.
ImportPart importSettings(const QString& archive, const std::map<std::int32_t, std::int32_t>& numbers = {});

} // namespace lm
