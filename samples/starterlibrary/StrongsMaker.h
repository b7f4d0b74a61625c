#pragma once

#include "zidwriter/ZidWriter.h"

namespace lm
{

class EntryModule;

/// Makes one book of the Hebrew and the Greek dictionary to Strong's numbers. Its entries are found by "H430" and
/// "G3056".
ZidWriter makeStrongsDictionary(const ZidWriter::About& about, const EntryModule& hebrew, const EntryModule& greek);

} // namespace lm
