#pragma once

#include <QString>

namespace lm
{

/// What two have made of one HTML text, each without knowing of the other. Where both wrote at one place, theirs comes
/// first, and then mine.
QString joinTexts(const QString& known, const QString& theirs, const QString& mine);

} // namespace lm
