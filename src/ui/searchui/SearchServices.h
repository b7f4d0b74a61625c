#pragma once

#include "search/SearchRunner.h"
#include "search/SearchStore.h"

class CLMAnnotationStore;
class CLMBookCache;
class CLMBookMap;
class CLMMSHtmlQueue;
namespace LMLibrary
{
class CLibrary;
}

namespace lm
{

/// What the windows of this room need. All of it outlives them.
struct SearchServices {
    CLMSearchStore& store;
    SearchRunner& runner;
    LMLibrary::CLibrary& library;
    CLMBookCache& books;
    const CLMBookMap& bookMap;
    const CLMAnnotationStore& notes;
    CLMMSHtmlQueue& pages;
};

} // namespace lm
