#pragma once

#include <QString>

namespace lm
{

/// Whether nothing can be seen there.
bool isBlankText(const QString& html);
/// What two have made of one HTML text, each without knowing of the other. Where both wrote at one place, theirs comes
/// first, and then mine. Where nothing stood, each has paragraphs of its own. As long as both write on at one place,
/// each program has to take its own user's text for theirs: then his words stay together.
QString joinTexts(const QString& known, const QString& theirs, const QString& mine);

} // namespace lm
