/*
 * Reads from XML which books can be downloaded and where they are, and makes the web address and
 * the local file name of a book. LoadBookList reads the version file, then turns each row of the
 * list into a record, drops those that aren't offered and gathers the types. GetBookUrl builds on
 * the address from the version file, so that has to be loaded before it. Books are named by their
 * index in m_books, which holds until the next list is read.
 */
#include "libraryui/downloads/DownloadLibrary.h"

#include "base/XmlData.h"

#include <QFileInfo>

#include <algorithm>

namespace
{

// Missing numbers become 0 and missing texts get the second argument. A row without a type goes to
// "Other", so that GetBooksOfType can still find it.
CLMDownloadBookInfo readBook(const xmlNode* row)
{
    const auto text = [row](const char* name, const char* fallback = "") {
        return GetXmlAttribute(row, QString::fromLatin1(name), QString::fromLatin1(fallback));
    };
    const auto number = [row](const char* name) { return GetXmlAttributeInt(row, QString::fromLatin1(name), 0); };
    return {.bookId = number("Book_ID"),
            .bookUid = number("Book_UID"),
            .diriUid = number("Diri_UID"),
            .title = text("Title", "<unknown>"),
            .edition = number("Edition"),
            .packageCode = text("Package_Code"),
            .type = text("Type", "Other"),
            .publisherId = number("Publisher_ID"),
            .publisher = text("Publisher", "<unknown>"),
            .abstract = text("Abstract", "No description available."),
            .size = text("Size", "<unknown>"),
            .download = text("Download", "<unknown>")};
}

/// The code becomes a part of file names, and must not lead out of a folder.
bool isOffered(const CLMDownloadBookInfo& book)
{
    // A code such as "../X" would make the file name "../X_L.lm", outside the folder meant for it.
    // Single dots are allowed. Only the exact text "FALSE" withdraws a book, so a row without that
    // attribute is offered.
    const auto has = [&book](const char* part) { return book.packageCode.contains(QLatin1String(part)); };
    return book.download != u"FALSE" && !has("/") && !has("\\") && !has(":") && !has("..");
}

} // namespace

bool CLMDownloadLibrary::LoadVersionFile(const QString& path)
{
    CLMXMLData file;
    if (!file.Load(path))
        return false;
    if (const xmlNode* const row = SelectXmlNode(file.GetRoot(), QStringLiteral("//ROW")))
        m_version = {.version = GetXmlAttribute(row, QStringLiteral("Version")),
                     .primaryUrl = GetXmlAttribute(row, QStringLiteral("PrimaryURL")),
                     .secondaryUrl = GetXmlAttribute(row, QStringLiteral("SecondaryURL")),
                     .primaryWebUrl = GetXmlAttribute(row, QStringLiteral("PrimaryWebURL")),
                     .secondaryWebUrl = GetXmlAttribute(row, QStringLiteral("SecondaryWebURL"))};
    return true;
}

bool CLMDownloadLibrary::LoadBookList(const QString& path, const QString& versionPath)
{
    // Both files are read before the lists are cleared, so a failure keeps the old books. A list
    // that doesn't exist is no failure, while one that exists and can't be read is.
    CLMXMLData file;
    // The first list comes with the first update.
    if (!LoadVersionFile(versionPath) || (QFileInfo::exists(path) && !file.Load(path)))
        return false;
    m_books.clear();
    m_types.clear();
    for (const xmlNode* const row : CLMXMLNodeList(file.GetRoot(), QStringLiteral("//ROW"))) {
        CLMDownloadBookInfo book = readBook(row);
        if (!isOffered(book))
            continue;
        // The search keeps the order of first appearance, which a set would lose: rows of the
        // types B, A, B give B, A. A type whose books were all dropped doesn't show up.
        if (std::ranges::find(m_types, book.type) == m_types.end())
            m_types.push_back(book.type);
        m_books.push_back(std::move(book));
    }
    return true;
}

QUrl CLMDownloadLibrary::GetBookUrl(const CLMDownloadBookInfo& book) const
{
    // The code is encoded for the address, so "A B" becomes "A%20B_L.zip". Nothing is put between
    // it and the primary address, which has to bring its own separator.
    const QString code = QString::fromLatin1(QUrl::toPercentEncoding(book.packageCode));
    return m_version.primaryUrl + code + QStringLiteral("_L.zip");
}

QString CLMDownloadLibrary::GetBookFileName(const CLMDownloadBookInfo& book)
{
    return book.packageCode + QStringLiteral("_L.lm");
}

std::vector<int> CLMDownloadLibrary::GetBooksOfType(const QString& type) const
{
    std::vector<int> books;
    for (int i = 0; i < int(m_books.size()); ++i)
        if (m_books[i].type == type)
            books.push_back(i);
    return books;
}
