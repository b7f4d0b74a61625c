#pragma once

#include "base/MemBuf.h"

#include <string>
#include <vector>

class CLMBookCache;
class CLMMorphoLocation;
namespace LMLibrary
{
class CLibrary;
}

/// A Greek word explained: its form in grammatical terms, its lemma, and what the Greek lexicon says of it.
CLMMemBufPtr BuildMorphologyPage(const CLMMorphoLocation& word, LMLibrary::CLibrary& library, CLMBookCache& books);

/// The terms of a morphology code: "N-NM-S" is "Noun", "Nominative", "Masculine", "Singular". None for a code that is
/// too short for its kind of word.
std::vector<std::string> DecodeMorphTag(const std::string& code);
