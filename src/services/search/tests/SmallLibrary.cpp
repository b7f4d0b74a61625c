/*
 * Builds in a temporary folder the books that the search tests read: the constructor writes the
 * files and registers how each kind is made, and request() turns a query into prepared search
 * parameters.
 */
#include "SmallLibrary.h"

#include "books/user/UserBook.h"
#include "books/zid/ZidBook.h"
#include "zidwriter/ZidWriter.h"

namespace
{

void writeBible(lm::BookId id, const QString& path, const QStringList& verses)
{
    lm::ZidWriter book({.id = id,
                        .kind = lm::ZidWriter::Kind::Verses,
                        .title = "Small Bible",
                        .abbreviation = "KJV",
                        .category = "bibles",
                        .syncType = "verse"});
    book.setStyle(book.style({}, {}));
    book.beginNode({.level = 0, .title = "Small Bible", .startsPage = true});
    book.beginNode({.level = 1, .sync = {1, 0, 0}, .startsPage = true});
    book.beginNode({.level = 2, .sync = {1, 1, 0}});
    // Nodes count from 0 and three headings come first, so verse 1 is section 3, and "charity
    // never fails" in the second Bible is section 4.
    std::uint8_t verse = 0;
    for (const QString& text : verses) {
        book.beginNode({.level = 3, .sync = {1, 1, ++verse}});
        book.text(text);
    }
    book.write(path);
}

} // namespace

SmallLibrary::SmallLibrary()
    : books(factory, [this](lm::BookId id) {
        // An empty path stands for a book without a file.
        return id == missing ? std::string() : path(QStringLiteral("%1.zid").arg(id)).toStdString();
    })
{
    writeBible(bible, path("1.zid"), {"faith and hope", "love never fails", "the greatest is love", "amen"});
    writeBible(otherBible, path("2.zid"), {"hope", "charity never fails", "love", "amen"});
    // The name has the right ending and the file exists, so what fails is reading the book, not
    // finding it.
    QFile file(path("3.zid"));
    if (file.open(QFile::WriteOnly))
        file.write("no book");
    factory.AddKind(".zid", [this] { return std::make_shared<CLMZidBook>(searches); });
    factory.AddKind(".udf", [this] { return std::make_shared<CLMUserBook>(searches); });
    searches.Open(path("userdata.db3"));
    notes.Open(path("userdata.db3"));
}

CLMSearchParams SmallLibrary::request(const QString& query, std::vector<lm::BookId> books) const
{
    CLMSearchParams request;
    request.books = std::move(books);
    request.AdjustDiacritics(query);
    request.Prepare(map, "KJV");
    return request;
}
