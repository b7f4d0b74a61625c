#pragma once

#include "base/MemBuf.h"
#include "locations/BibleReference.h"
#include "locations/Ids.h"

#include <vector>

class CLMAnnotationStore;
class CLMBookCache;
class CLMBookMap;
class ILMProgressHandler;
namespace LMLibrary
{
class CLibrary;
}

/// Passages as pages to copy, print and mail. The user's preferences say what goes along with the text. A null page:
/// there is nothing to show, or the user has stopped the work.
class CLMPassagePages
{
public:
    enum class Action { StandardCopy = 0, EnhancedCopy = 1, Print = 2 };

    CLMPassagePages(LMLibrary::CLibrary& library, CLMBookCache& books, const CLMBookMap& map,
                    const CLMAnnotationStore& notes);

    /// All passages out of the first book, then all out of the second … `missing` takes those that none of them has.
    CLMMemBufPtr BuildPassagePageForAction(const std::vector<BCVRange>& passages, const std::vector<lm::BookId>& books,
                                           Action action, ILMProgressHandler* progress = nullptr,
                                           std::vector<BCVRange>* missing = nullptr) const;
    /// The passage of a Bible's window, in the enhanced format.
    CLMMemBufPtr BuildPassageHtml(const BCVRange& passage, lm::BookId book) const;
    /// Text that was selected in another book, at a place of that name: HTML, as the page hands it out.
    CLMMemBufPtr BuildSelectionPassageHtml(const std::string& html, lm::BookId book,
                                           const std::string& place = {}) const;

private:
    LMLibrary::CLibrary& m_library;
    CLMBookCache& m_books;
    const CLMBookMap& m_map;
    const CLMAnnotationStore& m_notes;
};
