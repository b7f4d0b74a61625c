#pragma once

#include "zidwriter/ZidWriter.h"

namespace lm
{

class VerseModule;

/// Makes a commentary of a text whose passages comment on several verses each: a page for each passage, which every
/// one of its verses finds.
ZidWriter makeCommentary(const ZidWriter::About& about, const VerseModule& text);

} // namespace lm
