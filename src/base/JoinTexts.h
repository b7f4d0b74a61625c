#pragma once

#include <QString>

namespace lm
{

/// Whether nothing can be seen there.
bool isBlankText(const QString& html);
/// What two have made of one HTML text, each without knowing of the other. Where both wrote at one place, mine comes
/// first, and then theirs: so each goes on behind his own words while both write. Where nothing stood, each has
/// paragraphs of its own.
QString joinTexts(const QString& known, const QString& theirs, const QString& mine);

} // namespace lm
