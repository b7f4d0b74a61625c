#pragma once

#include "locations/Ids.h"
#include "locations/Location.h"

#include <QString>

#include <vector>

class CLMBookCache;
class CLMBookMap;
class CLMBookReference;
namespace LMLibrary
{
class CLibrary;
}

/// One of the pages that explain a place or a word.
struct TabLocation {
    CLMLocationPtr location;
    QString name;
    lm::BookId book{}; ///< 0 for a page that is out of no book
};

struct InfoTabs {
    std::vector<TabLocation> tabs;
    int defaultIndex = 0; ///< the user's default Bible or dictionary, where that has something to say
};

/// What the user's books say about a passage, a word, a footnote or the form of a Greek word. No tabs for locations of
/// other kinds. A word always has one, if only to tell that no dictionary knows it. Window thread only.
InfoTabs BuildInfoTabs(const CLMLocation& location, LMLibrary::CLibrary& library, CLMBookCache& books);

/// What the ticked commentaries say about a passage, the last of them first. Window thread only.
std::vector<TabLocation> BuildCommentaryTabs(const CLMBookReference& passage, LMLibrary::CLibrary& library,
                                             CLMBookCache& books);

/// The caption above them; empty for locations without a name.
QString GetInfoTitle(const CLMLocation& location, const CLMBookMap& map);
