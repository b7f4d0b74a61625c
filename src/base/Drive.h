#pragma once

#include <QString>

namespace lm
{

/// The user's folders may lie on a drive that goes away while the program runs. Its place may stay behind, empty: what
/// is written there lies hidden beneath the drive when that is back. So a folder that has been named here is never made
/// anew.
void followDrive(const QString& folder);

/// Whether the path lies in such a folder whose drive isn't there now.
bool isDriveAway(const QString& path);

/// What to do about it, as a sentence for the user.
QString explainDriveAway(const QString& path);

} // namespace lm
