/*
 * Builds the names under which books are listed and makes equal names differ. listedName names one
 * book by itself, and listedNames compares a whole list through tellApart, which adds the edition,
 * the file or the folder as needed. listByName adds ids and sorts, while uniqueName compares a
 * given name within the book's category. Results stand in the order of the books passed in, except
 * for the sorted ones of listByName.
 */
#include "libraryui/BookNames.h"

#include "base/TextOrder.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"

#include <QFileInfo>

#include <algorithm>
#include <set>
#include <unordered_map>

namespace lm
{

namespace
{

/// Many books are a folder, in which the file has the same name in all of them. Pages and feeds have an address.
QString fileOf(const LMLibrary::_sBook& book)
{
    const CLMLocationPtr location = CreateLocationFromUrl(book.LOCATION.toStdString());
    const auto* const feed = dynamic_cast<const CLMRssLocation*>(location.get());
    const QString address = feed ? QString::fromStdString(feed->GetFeed()) : book.LOCATION;
    // Drops the scheme and keeps the rest of the address.
    if (address.contains(u"://"))
        return address.section(QStringLiteral("://"), 1);
    const QFileInfo file(book.LOCATION);
    // "Books/Psalms/book.dat" gives "Psalms", while "Books/notes.pdf" gives "notes.pdf".
    const bool isFolder = file.fileName() == u"book.dat" || file.suffix().toLower() == u"udf";
    return isFolder ? QFileInfo(file.path()).fileName() : file.fileName();
}

/// Those that have the same name say what their files are called, or where they lie.
std::vector<QString> tellApart(std::vector<QString> names, const std::vector<LMLibrary::BookPtr>& books)
{
    std::unordered_map<QString, int> counts;
    std::unordered_map<QString, std::set<std::int32_t>> editions;
    for (std::size_t i = 0; i < books.size(); ++i) {
        ++counts[names[i]];
        editions[names[i]].insert(books[i]->EDITIONID);
    }
    // The edition helps just when it differs throughout the group: editions 1 and 2 are added, but
    // 1, 1 and 2 make two for three books and are passed over.
    for (std::size_t i = 0; i < books.size(); ++i)
        if (const int count = counts[names[i]]; count > 1 && int(editions[names[i]].size()) == count)
            names[i] += QStringLiteral(", Ed.%1").arg(books[i]->EDITIONID);
    std::vector<QString> longer = names;
    std::unordered_map<QString, int> files;
    // A name that just got its edition is normally not in counts, so it reads as 0 and gets no
    // file.
    for (std::size_t i = 0; i < books.size(); ++i)
        if (counts[names[i]] > 1)
            ++files[longer[i] = QStringLiteral("%1 (%2)").arg(names[i], fileOf(*books[i]))];
    // If name and file together still agree, the path replaces the file; it starts from names, so
    // the two don't pile up.
    for (std::size_t i = 0; i < books.size(); ++i)
        if (files[longer[i]] > 1)
            longer[i] = QStringLiteral("%1 (%2)").arg(names[i], QFileInfo(books[i]->LOCATION).path());
    return longer;
}

} // namespace

QString listedName(const LMLibrary::_sBook& book)
{
    const QString title = book.TITLE.isEmpty() ? fileOf(book) : book.TITLE; // some makers give it none
    if (book.CATEGORY != ebcBibles)
        return title;
    // The three values go in at one pass, so a "%1" inside a title stays as it is.
    return QStringLiteral("%1 - %2, Ed.%3").arg(book.TRANSLATION, title, QString::number(book.EDITIONID));
}

std::vector<QString> listedNames(const std::vector<LMLibrary::BookPtr>& books)
{
    std::vector<QString> names;
    for (const LMLibrary::BookPtr& book : books)
        names.push_back(listedName(*book));
    return tellApart(std::move(names), books);
}

QString uniqueName(const QString& name, const LMLibrary::_sBook& book, LMLibrary::CLibrary& library)
{
    if (name.isEmpty())
        return book.TITLE.isEmpty() ? fileOf(book) : book.TITLE;
    // The field with which the given name is compared: the translation for Bibles, the title for
    // others.
    const auto member = book.CATEGORY == ebcBibles ? &LMLibrary::_sBook::TRANSLATION : &LMLibrary::_sBook::TITLE;
    std::vector<LMLibrary::BookPtr> books = library.FindBooksByCategory(_EBookCategory(book.CATEGORY));
    std::erase_if(books, [&](const LMLibrary::BookPtr& other) { return (*other).*member != name; });
    const std::vector<QString> names = tellApart(std::vector(books.size(), name), books);
    const auto own = std::ranges::find_if(books, [&](const auto& other) { return other->PKID == book.PKID; });
    // When the book isn't among those of that name, the name comes back unchanged.
    return own == books.end() ? name : names[own - books.begin()];
}

std::vector<NamedBook> listByName(const std::vector<LMLibrary::BookPtr>& books)
{
    // Names are made before sorting, while they still share their index with the books; then each
    // is tied to its id.
    const std::vector<QString> names = listedNames(books);
    std::vector<NamedBook> named;
    for (std::size_t i = 0; i < books.size(); ++i)
        named.push_back({names[i], books[i]->BOOKID});
    std::ranges::sort(named, textOrder(), &NamedBook::name);
    return named;
}

} // namespace lm
