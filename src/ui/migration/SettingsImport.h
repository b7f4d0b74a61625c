#pragma once

#include "migration/ImportReport.h"

namespace lm
{

/// Takes over the preferences of another "user.db", and the study views, workbooks and answers that the user doesn't
/// have yet. `workbooks` is the other one's folder of them, if it is there. The preferences stay as they are when the
/// others can't be read. Books may have other numbers here than there. Window thread only.
ImportPart importSettings(const QString& archive, const QString& workbooks,
                          const std::map<std::int32_t, std::int32_t>& numbers = {});

} // namespace lm
