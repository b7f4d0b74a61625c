#pragma once

#include "base/MemBuf.h"

struct CLMDocColorSettings;
struct CLMSettings;

/// A colour of the settings (0x00BBGGRR) as style sheets write it: "#RRGGBB".
std::string ColorToHtml(std::int32_t colour);

namespace lm
{

/// The reader's colours as pages show them: those that he never chose are the program's, and each can be read on the
/// page's background, which is dark in the black theme.
CLMDocColorSettings shownColours(const CLMSettings& settings);

} // namespace lm

/// The rules that give pages their colours. They follow behind the program's own style sheet, which names them as
/// variables.
CLMMemBufPtr BuildDocumentStyleSheet(const CLMSettings& settings);
