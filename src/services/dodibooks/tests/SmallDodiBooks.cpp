/*
 * Writes three small books into a temporary folder and sets up a factory that opens them, so that
 * tests have known text, sections and keys to compare with. The constructor writes the books
 * before it opens the Bible, which the program object then hands out for whatever book id is
 * asked. Names given to open() and pack() are relative to that same folder, which goes away with
 * the object.
 */
#include "SmallDodiBooks.h"

#include "core/Settings.h"
#include "dodiwriter/DodiWriter.h"
#include "dodiwriter/SmallDrawings.h"

#include <zip.h>

using lm::DodiWriter;

namespace
{

const lm::Run raised{.raised = true};

/// Section 1 is John, 2 its first chapter, 5 its third, 7 is Acts.
DodiWriter bible()
{
    DodiWriter book(
        {.publisher = 0x3F, .book = 0x1F0, .syncType = "verse", .title = "Two Books", .translation = "GNT"});
    book.beginPage();
    // The first argument is the depth: 1 for a book, 2 for a chapter, 3 for a verse. Sections are
    // counted in the order of these calls, so one put in between shifts the numbers given above.
    book.beginSection(1, "John", {43, 1, 1});
    book.text("John", {.halfPoints = 40});
    book.newParagraph();
    book.beginSection(2, "John 1", {43, 1, 1});
    book.beginSection(3, "John 1:1", {43, 1, 1});
    book.text("1", raised);
    book.greekWord("Ἐν", "ἐν", "PD");
    book.text(" ");
    book.greekWord("ἀρχῇ", "ἀρχή", "N-DF-S");
    book.text(", the Word and the word. ");
    book.beginSection(3, "John 1:2", {43, 1, 2});
    book.text("2", raised);
    // This form and the next have the same letters with different accents, and belong to different
    // dictionary words.
    book.greekWord("ἄλλα", "ἄλλος", "A--NN-P");
    book.text(" ");
    book.greekWord("ἀλλὰ", "ἀλλά", "CC");
    book.text(" God said: ");
    book.text("I am God", {.colour = 0xFF0000});
    book.text("H430", raised);
    book.text(".");
    book.beginPage();
    book.beginSection(2, "John 3", {43, 3, 1});
    book.text("John 3");
    book.newParagraph();
    book.beginSection(3, "John 3:16", {43, 3, 16});
    book.text("16", raised);
    book.text("See ");
    book.link(4, "43 1:1", "John 1:1");
    book.text(" there.");
    book.beginPage();
    book.beginSection(1, "Acts", {44, 1, 1});
    book.text("In the former book חקל־דמא is a field, προ-τείνω, of the ");
    // The word "Lord’s" is split between a bold run and a plain one.
    book.text("Lord", {.bold = true});
    book.text("’s by name");
    return book;
}

DodiWriter lexicon()
{
    DodiWriter book({.book = 7, .syncType = "word", .title = "Words"});
    for (const char* word : {"λόγος", "πότε", "ποτέ", "Ark of Noah"}) {
        book.beginPage();
        book.beginSection(1, QString::fromUtf8(word), {}, QString::fromUtf8(word));
        // The string_view makes this a comparison of the text, not of two pointers. This page
        // alone has a second key.
        if (word == std::string_view("λόγος"))
            book.addSyncKey("λόγιον");
        book.text(QString::fromUtf8(word) + " explained");
    }
    return book;
}

DodiWriter daily()
{
    DodiWriter book({.book = 8, .syncType = "date", .title = "Days"});
    book.beginPage();
    book.beginSection(1, "February");
    // The keys are month and day in two digits each.
    book.beginSection(2, "28", {}, "0228");
    book.beginPage();
    book.beginSection(2, "29", {}, "0229");
    book.text("A day of its own");
    book.drawing(lm::smallWmf("Ark"), {2880, 1440});
    book.drawing(lm::smallEmf("Ark"), {2880, 1440});
    return book;
}

} // namespace

std::vector<std::int32_t> LastRun::sectionHits(lm::RunKey, lm::BookId, std::int32_t section) const
{
    std::vector<std::int32_t> words;
    for (const WordHit& hit : hits.words) {
        if (hit.section == section)
            words.push_back(hit.position);
    }
    return words;
}

SmallDodiBooks::SmallDodiBooks()
{
    CLMSettings::Reset(std::make_unique<CLMSettings>());
    // The makers refer to this object, so the factory can open books only while it lives.
    factory.AddKind("book.dat", [this] { return std::make_shared<CLMDiriBookModule>(m_program); });
    factory.AddKind(".lm", [this] { return std::make_shared<CLMZippedBook>(m_program); });
    bible().write(path("bible"));
    lexicon().write(path("lexicon"));
    daily().write(path("daily"));
    // Until here the program's lookup gives a null pointer.
    m_bible = open("bible/book.dat");
}

CLMBookPtr SmallDodiBooks::open(const QString& name) const
{
    return factory.OpenBook(CLMLibraryLocation(path(name).toStdString()));
}

void SmallDodiBooks::pack(const QString& folder, const QString& package) const
{
    zip_t* archive = zip_open(path(package).toUtf8(), ZIP_CREATE, nullptr);
    // Subfolders are left out. libzip reads the files only in zip_close(), so they have to stay in
    // place until then.
    for (const QFileInfo& file : QDir(path(folder)).entryInfoList(QDir::Files))
        zip_file_add(archive, file.fileName().toUtf8(), zip_source_file(archive, file.filePath().toUtf8(), 0, -1), 0);
    if (zip_close(archive) != 0)
        qFatal("%s", zip_strerror(archive));
}
