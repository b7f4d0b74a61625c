#pragma once

#include <QString>

namespace lm
{

/// Names of files that come out of a book, an ini file, an archive or a link: they use "/" or "\", any letter case,
/// and are not to be trusted.

/// The name with "/" between its steps, or an empty text when it is absolute, names a drive, or climbs out of the
/// folder it is meant for.
QString relativeBookPath(const QString& name);

/// The file or folder that such a name means below `folder`, or an empty text. The spelling that fits exactly wins. A
/// pipe is neither.
QString findBookFile(const QString& folder, const QString& name);

} // namespace lm
