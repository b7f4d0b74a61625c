/*
 * Puts texts between the head and tail that make them whole pages, and takes them out again.
 * framePage joins the pieces, also for the functions that make a page from HTML, a template or a
 * message, and findText compares a finished page with the same heads and tails to get back its
 * text.
 */
#include "markup/PageFrames.h"

#include "markup/Template.h"

#include <array>

namespace
{

enum Resource { bookHead = 158, bookTail = 199, genericHead = 457, question = 502, bibleHead = 516 };

} // namespace

CLMMemBufPtr LoadHtmlPageHead()
{
    return LoadResourceById(genericHead);
}

CLMMemBufPtr MakeHtmlPageTail()
{
    return std::make_shared<CLMMemBuf>("</body></html>");
}

CLMMemBufPtr LoadBookPageHeadBible()
{
    return LoadResourceById(bibleHead);
}

CLMMemBufPtr LoadBookPageHeadNonBible()
{
    return LoadResourceById(bookHead);
}

CLMMemBufPtr LoadBookPageTail()
{
    return LoadResourceById(bookTail);
}

CLMMemBufPtr lm::framePage(const QByteArray& text, Frame frame, bool withHead, bool withTail)
{
    auto page = std::make_shared<CLMMemBuf>();
    if (withHead)
        page->Append(frame == Frame::Plain   ? LoadHtmlPageHead()
                     : frame == Frame::Bible ? LoadBookPageHeadBible()
                                             : LoadBookPageHeadNonBible());
    page->Append(std::make_shared<CLMMemBuf>(text));
    if (withTail)
        page->Append(frame == Frame::Plain ? MakeHtmlPageTail() : LoadBookPageTail());
    return page;
}

std::optional<lm::FramedText> lm::findText(const QByteArray& page)
{
    // Loaded at the first call and kept, so the frame's name in a result stays valid even when the
    // page is gone.
    static const auto frames = std::to_array<std::array<QByteArray, 3>>({
        {"simple", LoadHtmlPageHead()->bytes(), MakeHtmlPageTail()->bytes()},
        {"book", LoadBookPageHeadNonBible()->bytes(), LoadBookPageTail()->bytes()},
        {"bible", LoadBookPageHeadBible()->bytes(), LoadBookPageTail()->bytes()},
    });
    // Head and tail have to fit byte for byte. Scripts are looked for behind the head, so those of
    // the head itself don't count.
    for (const auto& [frame, head, tail] : frames)
        if (page.startsWith(head) && page.endsWith(tail) && page.indexOf("<script", head.size()) < 0)
            return FramedText{frame, QByteArrayView(page).sliced(head.size()).chopped(tail.size())};
    return {};
}

std::string lm::toHtml(const std::string& text)
{
    return QString::fromStdString(text).toHtmlEscaped().toStdString();
}

CLMMemBufPtr lm::makePage(const std::string& html)
{
    return framePage(QByteArray::fromStdString(html), Frame::Plain, true, true);
}

// fillTemplate puts the values in as they are: plain text has to go through toHtml first.
CLMMemBufPtr lm::fillPage(int pageTemplate, const TemplateValues& values)
{
    return makePage(fillTemplate(LoadBinaryResource(pageTemplate), values));
}

CLMMemBufPtr lm::makeMessagePage(const QString& title, const QString& text)
{
    // Both texts go in by one call of arg, so a %2 in the title stays as it is and isn't replaced.
    const QString message = QStringLiteral("<div class=\"message\"><h1>%1</h1><p>%2</p></div>");
    return makePage(message.arg(title.toHtmlEscaped(), text.toHtmlEscaped()).toStdString());
}

std::string LoadQuestionTemplate()
{
    return LoadBinaryResource(question);
}
