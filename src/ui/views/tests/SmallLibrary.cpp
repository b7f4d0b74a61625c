/*
 * Builds a library of three small Bibles and three dictionaries in a temporary folder, for tests
 * that need books but no window. The constructor registers how .zid files are opened, opens the
 * library, writes each book to disk and enters it, and finally replaces the global settings with
 * ones that name these books. The object is also the current BookLookup while it lives, and
 * answers questions about anchors and references by opening the book from its cache.
 */
#include "SmallLibrary.h"

#include "books/zid/ZidBook.h"
#include "core/Settings.h"
#include "zidwriter/ZidWriter.h"

SmallLibrary::SmallLibrary()
{
    // The books get a reference to m_runs, so they may be opened only while this object exists.
    m_factory.AddKind(".zid", [this] { return std::make_shared<CLMZidBook>(m_runs); });
    library.Open(m_folder.filePath("lib.db3"));
    lm::BookLookup::setCurrent(this);

    // These are the numbers of book files, in which Matthew is 58 and not 40 as in most Bibles.
    constexpr std::uint8_t genesis = 1, exodus = 2, matthew = 58;
    addBible(kjv, "KJV", {genesis, exodus});
    addBible(web, "WEB", {genesis});
    addBible(gospels, "GSP", {matthew});
    addDictionary(smith, "Smith & Sons", {"Grace", "Peace"});
    addDictionary(easton, "Easton", {"Grace", "Zion"});
    addDictionary(strongs, "Strong's Numbers", {"G25", "H430"});

    auto settings = std::make_unique<CLMSettings>();
    settings->m_masterBible = web;
    settings->m_masterDictionary = easton;
    settings->m_masterGreekStrong = settings->m_masterHebrewStrong = strongs;
    // The flag says whether a book is ticked. Easton is the default dictionary and yet not ticked,
    // so tests can tell the two settings apart.
    settings->m_booksettings.m_refbibles = {{kjv, true}, {web, true}, {gospels, true}};
    settings->m_booksettings.m_dictionaries = {{smith, true}, {easton, false}, {strongs, true}};
    CLMSettings::Reset(std::move(settings));
}

SmallLibrary::~SmallLibrary()
{
    lm::BookLookup::setCurrent(nullptr);
}

void SmallLibrary::add(Book book, const QString& title, int category)
{
    LMLibrary::_sBook record;
    record.BOOKID = lm::BookId(book);
    record.TITLE = title;
    // The number of the book makes the file name, as where the books are written: WEB lies in
    // 2.zid. Both places have to keep to the same rule.
    record.LOCATION = m_folder.filePath(QString::number(book) + ".zid");
    record.CATEGORY = category;
    library.AddBook(record);
}

void SmallLibrary::addBible(Book book, const QString& abbreviation, std::initializer_list<std::uint8_t> parts)
{
    lm::ZidWriter writer({.id = book,
                          .kind = lm::ZidWriter::Kind::Verses,
                          .title = "The Bible",
                          .abbreviation = abbreviation,
                          .category = "Bibles",
                          .syncType = "verse"});
    writer.beginNode({.level = 0, .title = "The Bible", .startsPage = true});
    for (const std::uint8_t part : parts) {
        // Each part has one chapter with two verses, so Genesis 1:2 exists and Genesis 1:3
        // doesn't.
        writer.beginNode({.level = 1, .sync = {part}, .startsPage = true});
        writer.beginNode({.level = 2, .sync = {part, 1}, .startsPage = true});
        for (const std::uint8_t verse : {1, 2}) {
            writer.beginNode({.level = 3, .sync = {part, 1, verse}});
            writer.text(QString("verse %1").arg(verse));
        }
    }
    writer.write(m_folder.filePath(QString::number(book) + ".zid"));
    // All Bibles carry the same title and differ only in id, abbreviation and parts.
    add(book, "The Bible", ebcBibles);
}

void SmallLibrary::addDictionary(Book book, const QString& title, const QStringList& words)
{
    lm::ZidWriter writer(
        {.id = book, .title = title, .abbreviation = {}, .category = "Dictionaries", .syncType = "word"});
    writer.beginNode({.level = 0, .title = title, .startsPage = true});
    for (const QString& word : words) {
        writer.beginNode({.level = 1, .title = word, .startsPage = true});
        // This entry holds a Hebrew word in two spellings beside its English meaning; the other
        // entries have the same few words.
        writer.text(word == "H430" ? "H430 אלהים אלוהים God" : "what it means");
    }
    writer.write(m_folder.filePath(QString::number(book) + ".zid"));
    add(book, title, ebcDictionaries);
}

std::int32_t SmallLibrary::section(Book book, const CLMBookReference& reference)
{
    // The key has to exist: value() throws where nothing was found.
    return books.GetBook(lm::BookId(book))->GetStructure()->FindKey(reference, true).value();
}

std::optional<std::string> SmallLibrary::anchor(lm::BookId id, std::int32_t section) const
{
    const CLMBookPtr book = books.GetBook(id);
    // A book that can't be opened has no anchor, which is something else than an empty one.
    return book ? std::optional(book->GetStructure()->GetAnchor(section)) : std::nullopt;
}

std::shared_ptr<CLMBookReference> SmallLibrary::reference(lm::BookId id, std::int32_t section) const
{
    const CLMBookPtr book = books.GetBook(id);
    return book ? book->GetStructure()->GetReference(section) : nullptr;
}
