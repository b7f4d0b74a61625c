#pragma once

#include "base/MemBuf.h"

#include <string>

namespace LMEcSettings
{
struct CLMStandardCopySettings;
}

/// Turns the page of a book, or a part of one, into text that can stand in a letter: without the page's frame and what
/// it hides, and as the user's options for copies ask. HTML in UTF-8.
std::string CleanPassageText(const std::string& html, const LMEcSettings::CLMStandardCopySettings* options = nullptr);

/// The same with the options for ordinary copies.
CLMMemBufPtr CleanPassageHtml(const std::string& html);
