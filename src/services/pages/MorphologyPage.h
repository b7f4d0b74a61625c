#pragma once

#include "base/MemBuf.h"

class CLMBookCache;
class CLMMorphoLocation;
namespace LMLibrary
{
class CLibrary;
}

/// A Greek word explained: its form in grammatical terms, its lemma, and what the Greek lexicon says of it.
CLMMemBufPtr BuildMorphologyPage(const CLMMorphoLocation& word, LMLibrary::CLibrary& library, CLMBookCache& books);
