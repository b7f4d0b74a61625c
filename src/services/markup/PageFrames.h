#pragma once

#include "base/Resources.h"

/// What stands before and behind the text of a page. Heads open elements that only the matching tail closes:
/// a page begins and ends with the generic pair, or with a book head and the book tail.

CLMMemBufPtr LoadHtmlPageHead();
/// "</body></html>", 14 bytes.
CLMMemBufPtr MakeHtmlPageTail();

/// Pages of Bibles have verse numbers that can be clicked, and a marker at the current verse.
CLMMemBufPtr LoadBookPageHeadBible();
CLMMemBufPtr LoadBookPageHeadNonBible();
CLMMemBufPtr LoadBookPageTail();

namespace lm
{
class TemplateValues;

enum class Frame { Plain, Book, Bible };

/// The text of a book's page in its frame, or with one end of it.
CLMMemBufPtr framePage(const QByteArray& text, Frame frame, bool withHead, bool withTail);

/// What stands between the head and the tail of a page, and the class of its body, which tells one frame from another.
struct FramedText {
    QByteArrayView frame;
    QByteArrayView text; ///< as long as the page is there
};
/// Nothing for a page with another head, or with scripts of its own.
std::optional<FramedText> findText(const QByteArray& page);

/// A plain text as HTML, for the text of a page and for attributes in double quotes.
std::string toHtml(const std::string& text);

/// A page with this HTML between the generic head and tail; or with what the template of that number gives.
CLMMemBufPtr makePage(const std::string& html);
CLMMemBufPtr fillPage(int pageTemplate, const TemplateValues& values);

/// A whole page that tells the reader something in place of what can't be shown.
CLMMemBufPtr makeMessagePage(const QString& title, const QString& text);

} // namespace lm

/// The template of a question in a workbook.
std::string LoadQuestionTemplate();
