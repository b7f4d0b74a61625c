#pragma once

#include <string>

namespace LMEcSettings
{
struct CLMStandardCopySettings;
}

/// Text on its way out of the program: copied, mailed, printed in a list, or asked for by another program. It is
/// without the page's frame, and without what only this program follows: forms of words, places, links, its own face.

/// The page of a book, or a part of one. Without options it stands as in the book, else as they ask: they are meant for
/// Bibles and take away paragraphs. HTML in UTF-8.
std::string CleanPassageText(const std::string& html, const LMEcSettings::CLMStandardCopySettings* options = nullptr);

/// That of a Bible, with the user's options for copies.
std::string CleanPassageHtml(const std::string& html);

namespace lm
{
/// What the reader wrote has links of his own. Pasted into another text of his, they are links again.
std::string markOwnLinks(const std::string& html);
} // namespace lm
