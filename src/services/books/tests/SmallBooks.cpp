/*
 * Writes two tiny books, a Bible and a commentary, to files when the object is constructed, and
 * opens them by file name on request. Each book is a sequence of nodes whose level gives their
 * depth and whose place is a triple of book, chapter and verse.
 */
#include "SmallBooks.h"

#include "zidwriter/ZidWriter.h"

namespace
{

struct Passage {
    lm::ZidSync place;
    const char* text;
};

void writeBible(const QString& path)
{
    lm::ZidWriter book({.id = SmallBooks::bibleId,
                        .edition = 3,
                        .kind = lm::ZidWriter::Kind::Verses,
                        .title = "Small Bible",
                        .abbreviation = "KJV",
                        .category = "bibles",
                        .syncType = "Verse",
                        .author = "Many"});
    book.setStyle(book.style({}, {}));
    book.beginNode({.level = 0, .title = "Small Bible", .startsPage = true});
    // The numbering has gaps: verse 1,1,3 is left out, and chapter 58,1 begins with verse 18.
    const Passage passages[] = {
        {{1, 0, 0}, ""},       {{1, 1, 0}, "Chapter1"},  {{1, 1, 1}, "alpha1 God"},     {{1, 1, 2}, "alpha2 God"},
        {{1, 1, 4}, "alpha4"}, {{1, 2, 0}, "Chapter2"},  {{1, 2, 1}, "beta1"},          {{1, 2, 2}, "beta2 GOD"},
        {{40, 0, 0}, ""},      {{40, 1, 0}, ""},         {{40, 1, 1}, "tobit1"},        {{58, 0, 0}, ""},
        {{58, 1, 0}, ""},      {{58, 1, 18}, "gamma18"}, {{58, 1, 19}, "gamma19 see "},
    };
    for (const auto& [place, text] : passages) {
        // The last number that isn't 0 decides: {1, 1, 1} is level 3, {1, 1, 0} level 2 and {1, 0,
        // 0} level 1.
        const int level = place.verse ? 3 : place.chapter ? 2 : 1;
        // The first chapter continues the page of its book, while later chapters start their own.
        book.beginNode({.level = level, .sync = place, .startsPage = level == 1 || (level == 2 && place.chapter > 1)});
        book.text(QString::fromUtf8(text));
    }
    // The link continues the text of the last passage, "gamma19 see ", which must therefore stay
    // last in the table.
    book.beginLink(lm::ZidWriter::Link::Verse, "[1,1,2]");
    book.text("there");
    book.endLink();
    for (const QString name : {"Adam", "Eve"}) {
        book.beginGlossaryEntry(name);
        book.text(name + " explained");
    }
    book.write(path);
}

/// One section for the verses 1 to 3, one for those from 4 on.
void writeCommentary(const QString& path)
{
    lm::ZidWriter book({.id = SmallBooks::commentaryId,
                        .title = "Small Commentary",
                        .abbreviation = {},
                        .category = "Commentaries/Study Bibles",
                        .syncType = "verse"});
    book.setStyle(book.style({}, {}));
    book.beginNode({.level = 0, .title = "Small Commentary", .startsPage = true});
    book.beginNode({.level = 1, .sync = {1, 0, 0}, .startsPage = true});
    book.beginNode({.level = 2, .sync = {1, 1, 0}});
    // Only the first verse of a section is written. The first one reaches to verse 3 because the
    // next begins at 4.
    for (const auto& [place, text] : {Passage{{1, 1, 1}, "firstsection"}, Passage{{1, 1, 4}, "secondsection"}}) {
        book.beginNode({.level = 3, .sync = place, .startsPage = true});
        book.text(QString::fromUtf8(text));
    }
    book.write(path);
}

} // namespace

SmallBooks::SmallBooks()
{
    writeBible(path("bible.zid"));
    writeCommentary(path("commentary.zid"));
}

std::shared_ptr<CLMZidBook> SmallBooks::open(const QString& name) const
{
    // Each call makes a new book object. The name must be one of the two files written by the
    // constructor.
    auto book = std::make_shared<CLMZidBook>(run);
    book->Open(CLMLibraryLocation(path(name)));
    return book;
}
