#include "markup/PageFrames.h"

namespace
{

enum Resource { bookHead = 158, bookTail = 199, genericHead = 457, question = 502, bibleHead = 516, userData = 632 };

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

CLMMemBufPtr lm::makeMessagePage(const QString& title, const QString& text)
{
    const QString message = QStringLiteral("<div class=\"message\"><h1>%1</h1><p>%2</p></div>");
    const CLMMemBufPtr page = LoadHtmlPageHead();
    page->Append(std::make_shared<CLMMemBuf>(message.arg(title.toHtmlEscaped(), text.toHtmlEscaped()).toUtf8()));
    page->Append(MakeHtmlPageTail());
    return page;
}

std::string LoadQuestionTemplate()
{
    return LoadBinaryResource(question);
}

bool ExtractUserDataTemplate(const QString& path)
{
    const CLMMemBufPtr database = LoadResourceById(userData);
    return database && database->WriteToFile(path);
}
