#pragma once

namespace lm
{

/// Screen readers ask Qt for texts in pieces. Its answers leave out the last letter of each field, and asked for the
/// word behind the last one, as after Ctrl+Right, it never returns.
void correctSpokenTexts();

} // namespace lm
