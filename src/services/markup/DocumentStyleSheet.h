#pragma once

#include "base/MemBuf.h"

struct CLMDocColorSettings;

/// A colour of the settings (0x00BBGGRR) as style sheets write it: "#RRGGBB".
std::string ColorToHtml(std::int32_t colour);

/// The rules that give pages the reader's colours. They follow behind the program's own style sheet.
CLMMemBufPtr BuildDocumentStyleSheet(const CLMDocColorSettings& colours);
