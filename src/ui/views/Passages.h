#pragma once

#include "library/Library.h"
#include "pages/PassagePages.h"

/// Passages and selected text on their way out of the program. A null page, of which there is nothing to copy, print or
/// send, is passed over. Work that takes long shows its progress and can be cancelled.

/// The Bibles to take a passage from, in the order of the dialogs that ask for it.
enum class PassageSource { currentBook, allBibles, allOpenBibles, bibleList };

/// As a page; the user is told when the chosen Bibles have nothing of it.
CLMMemBufPtr BuildSelectedPassages(const std::vector<BCVRange>& passages, CLMPassagePages::Action action,
                                   PassageSource source);
/// Copies or prints, as the action says. False when nothing comes of it.
bool CopySelectedPassages(const std::vector<BCVRange>& passages, CLMPassagePages::Action action, PassageSource source);
bool SendSelectedPassages(const std::vector<BCVRange>& passages, CLMPassagePages::Action action, PassageSource source);

/// The enhanced format.
CLMMemBufPtr BuildPassageHtml(const BCVRange& passage, lm::BookId book);
CLMMemBufPtr BuildSelectionPassageHtml(const std::string& html, lm::BookId book, const std::string& place);

namespace lm
{

/// A commentary in front, else the Bible in which one reads; null without any.
LMLibrary::BookPtr findPassageBook();

bool copyPage(const CLMMemBufPtr& page);
bool printPage(const CLMMemBufPtr& page);
/// Asks for a template first.
bool mailPage(const CLMMemBufPtr& page);

} // namespace lm
