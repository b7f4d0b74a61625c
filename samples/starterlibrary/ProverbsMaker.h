#pragma once

#include "dodiwriter/DodiWriter.h"

namespace lm
{

class VerseModule;

/// Proverbs has as many chapters as a month has days: each day has the chapter of its number.
DodiWriter makeDailyProverbs(const DodiWriter::About& about, const VerseModule& text);

} // namespace lm
