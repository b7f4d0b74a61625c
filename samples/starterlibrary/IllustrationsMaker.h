#pragma once

#include "dodiwriter/DodiWriter.h"

namespace lm
{

/// Makes a book of the drawings in a folder, which the passages find that speak of what they show; its passages.txt
/// says which ones.
DodiWriter makeIllustrations(const DodiWriter::About& about, const QString& folder);

} // namespace lm
