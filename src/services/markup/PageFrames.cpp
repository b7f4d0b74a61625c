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

std::string LoadQuestionTemplate()
{
    return LoadBinaryResource(question);
}

bool ExtractUserDataTemplate(const QString& path)
{
    const CLMMemBufPtr database = LoadResourceById(userData);
    return database && database->WriteToFile(path);
}
