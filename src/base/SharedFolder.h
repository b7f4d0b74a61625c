#pragma once

#include <QString>

namespace lm
{

/// Whoever may write in a folder does so in a new file or folder there, too, and in the files that this holds.
void shareLikeFolder(const QString& path);

} // namespace lm
