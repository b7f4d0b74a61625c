#include "libraryui/BookNames.h"

#include "kit/TextOrder.h"

#include <QFileInfo>

#include <algorithm>
#include <map>

namespace lm
{

namespace
{

/// Many books are a folder, in which the file has the same name in all of them.
QString fileOf(const LMLibrary::_sBook& book)
{
    const QFileInfo file(book.LOCATION);
    const bool isFolder = file.fileName() == u"book.dat" || file.suffix().toLower() == u"udf";
    return isFolder ? QFileInfo(file.path()).fileName() : file.fileName();
}

} // namespace

QString listedName(const LMLibrary::_sBook& book)
{
    if (book.CATEGORY != ebcBibles)
        return book.TITLE;
    return QStringLiteral("%1 - %2, Ed.%3").arg(book.TRANSLATION, book.TITLE, QString::number(book.EDITIONID));
}

std::vector<NamedBook> listByName(const std::vector<LMLibrary::BookPtr>& books)
{
    std::map<QString, int> counts;
    for (const LMLibrary::BookPtr& book : books)
        ++counts[listedName(*book)];
    std::vector<NamedBook> named;
    for (const LMLibrary::BookPtr& book : books) {
        const QString name = listedName(*book);
        named.push_back({counts[name] > 1 ? QStringLiteral("%1 (%2)").arg(name, fileOf(*book)) : name, book->BOOKID});
    }
    std::ranges::sort(named, textOrder(), &NamedBook::name);
    return named;
}

} // namespace lm
