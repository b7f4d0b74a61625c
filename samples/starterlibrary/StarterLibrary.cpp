/*
 * Lists the books of the starter library and makes them on demand. Each row of the table joins a
 * file name, the sources and a function that makes the book from them. The functions take their
 * sources by position, so the order within a row matters. Books come in two kinds, and the kind of
 * writer that a function returns decides how the file is named.
 */
#include "starterlibrary/StarterLibrary.h"

#include "starterlibrary/AtlasMaker.h"
#include "starterlibrary/BibleMaker.h"
#include "starterlibrary/CommentaryMaker.h"
#include "starterlibrary/EntryModule.h"
#include "starterlibrary/GreekBooks.h"
#include "starterlibrary/IllustrationsMaker.h"
#include "starterlibrary/ProverbsMaker.h"
#include "starterlibrary/StrongsMaker.h"
#include "starterlibrary/TopicsMaker.h"
#include "starterlibrary/VerseModule.h"

namespace lm
{

namespace
{

// The program looks for its default books by these numbers.
constexpr std::int32_t defaultBible = 0x03190114;
// Unlike the other three this number fits in the lower three bytes, so its highest byte is 0.
constexpr std::int32_t defaultCommentary = 355;
constexpr std::int32_t defaultStrongs = 0x01280185;
constexpr std::int32_t defaultTopics = 0x011900FB;

const QString publicDomain = "Public domain";

/// Beside the other books, which link to its maps.
const QString atlasFolder = "atlas";

// The edition is the highest byte of the number: 0x03190114 gives 3, 0x01190115 gives 1. A new
// number therefore changes the edition too.
ZidWriter::About aboutBible(std::int32_t id, const QString& title, const QString& abbreviation)
{
    return {.id = id,
            .edition = id >> 24,
            .kind = ZidWriter::Kind::Verses,
            .title = title,
            .abbreviation = abbreviation,
            .category = "Bibles",
            .syncType = "verse",
            .copyright = publicDomain};
}

// Sets no kind, so the default of ZidWriter::About holds.
ZidWriter::About aboutDictionary(std::int32_t id, const QString& title, const QString& abbreviation,
                                 const QString& author)
{
    return {.id = id,
            .edition = id >> 24,
            .title = title,
            .abbreviation = abbreviation,
            .category = "Dictionaries",
            .syncType = "word",
            .author = author,
            .copyright = publicDomain};
}

ZidWriter kingJames(const QStringList& texts)
{
    return makeBible({.about = aboutBible(defaultBible, "King James Version", "KJV"),
                      .fullTitle = "The Holy Bible, King James Version"},
                     VerseModule(texts.first()));
}

ZidWriter worldEnglish(const QStringList& texts)
{
    return makeBible({.about = aboutBible(0x01190115, "World English Bible", "WEB"),
                      .fullTitle = "World English Bible with Deuterocanonical Books",
                      .strongsNumbers = false},
                     VerseModule(texts.first()));
}

ZidWriter reinaValera(const QStringList& texts)
{
    ZidWriter::About about = aboutBible(0x01190116, "Reina-Valera 1909", "RV1909");
    about.language = ZidWriter::Language::Spanish;
    about.copyright = "Dominio público";
    return makeBible({.about = about, .fullTitle = "Santa Biblia, Reina-Valera 1909", .psalm = "Salmo"},
                     VerseModule(texts.first()));
}

ZidWriter matthewHenry(const QStringList& texts)
{
    // Described here in full, since neither helper has this category. No edition is set.
    return makeCommentary({.id = defaultCommentary,
                           .title = "Matthew Henry's Concise Commentary",
                           .abbreviation = "MHCC",
                           .category = "Commentaries/Study Bibles",
                           .syncType = "verse",
                           .author = "Matthew Henry",
                           .copyright = publicDomain},
                          VerseModule(texts.first()));
}

ZidWriter nave(const QStringList& texts)
{
    // The first source is the dictionary, the others are maps in which its places are looked up.
    // The links start with the folder of the atlas; starterBooks() names the atlas by the same
    // constant, so the two change together.
    return makeTopicalBible(aboutDictionary(defaultTopics, "Nave's Topical Bible", "NAVE", "Orville J. Nave"),
                            EntryModule(texts.first()), findMapsOfPlaces(texts.mid(1), atlasFolder + u'/'));
}

ZidWriter strongs(const QStringList& texts)
{
    // Hebrew comes first and Greek last, as in the row of starterBooks().
    return makeStrongsDictionary(
        aboutDictionary(defaultStrongs, "Strong's Hebrew and Greek Dictionaries", "STRONGS", "James Strong"),
        EntryModule(texts.first()), EntryModule(texts.last()));
}

DodiWriter greekTestament(const QStringList& texts)
{
    // The words come from the first source; the last one, another Bible, is there for the
    // paragraphs.
    const VerseModule paragraphs(texts.last());
    return makeGreekTestament({.publisher = 0x3F,
                               .book = 0x01F0,
                               .syncType = "verse",
                               .title = "Greek New Testament",
                               .translation = "GNT",
                               .copyright = "Text: SBL Greek New Testament, sblgnt.com. Forms and lemmas: MorphGNT, "
                                            "morphgnt.org, CC BY-SA 3.0"},
                              texts.first(), paragraphs);
}

DodiWriter greekLexicon(const QStringList& texts)
{
    // Shares its publisher with the Greek Testament, so the book number must differ. The Greek
    // text is read here as well, for the lemmas that have no article of their own.
    return makeGreekLexicon({.publisher = 0x3F,
                             .book = 0x01F1,
                             .syncType = "word",
                             .title = "A Manual Greek Lexicon of the New Testament",
                             .author = "G. Abbott-Smith",
                             .copyright = publicDomain},
                            texts.first(), readGreekText(texts.last()));
}

DodiWriter dailyProverbs(const QStringList& texts)
{
    // The sync type belongs to the keys of the pages, which are month and day.
    return makeDailyProverbs({.publisher = 1,
                              .book = 1,
                              .syncType = "date",
                              .title = "A Chapter of Proverbs a Day",
                              .copyright = publicDomain},
                             VerseModule(texts.first()));
}

DodiWriter atlas(const QStringList& tables)
{
    // The tables are passed on together, in the order of the row.
    return makeAtlas({.publisher = 0x28,
                      .book = 0x0188,
                      .edition = 2,
                      .syncType = "word",
                      .title = "Atlas of the Biblical Lands",
                      .copyright = "Coast lines: Natural Earth, public domain"},
                     tables);
}

DodiWriter illustrations(const QStringList& drawings)
{
    // The source is a folder, not a file.
    return makeIllustrations(
        {.publisher = 0x28, .book = 0x018B, .syncType = "verse", .title = "Illustrations", .copyright = publicDomain},
        drawings.first());
}

QString installed(const char* text)
{
    return QString("/usr/share/sword/modules/") + text;
}

QString downloaded(const char* text)
{
    // The macro must be a string literal, as the compiler joins it with the slash; the same goes
    // for the one in own().
    return QString(DOWNLOADED_TEXTS "/") + text;
}

QString own(const char* folder)
{
    return QString(OWN_SOURCES "/") + folder;
}

} // namespace

bool StarterBook::canBeMade() const
{
    // A source is a file or folder, or else the common beginning of a module's file names. For the
    // latter its index is looked for: ".../nave/nave" itself need not exist if ".../nave/nave.idx"
    // does. One source that isn't there is enough to rule the book out.
    return std::all_of(texts.begin(), texts.end(),
                       [](const QString& text) { return QFileInfo::exists(text) || QFileInfo::exists(text + ".idx"); });
}

QString StarterBook::write(const QString& folder) const
{
    QString path = folder + '/' + name;
    // The first alternative makes a book that gets the ending ".zid"; the second one's path is
    // passed on without an ending. The caller gets the path as it was handed to the writer.
    if (const auto* makeZid = std::get_if<0>(&make)) {
        path += ".zid";
        (*makeZid)(texts).write(path);
    } else {
        std::get<1>(make)(texts).write(path);
    }
    return path;
}

const std::vector<StarterBook>& starterBooks()
{
    // Built at the first call and kept, so the reference stays valid. The same source may serve
    // several books: "kjv" and "proverbs" read one module, "web" and "greek" another, and "greek"
    // and "greek-lexicon" share the Greek text. The type of the function in a row picks the
    // alternative that write() looks at.
    static const std::vector<StarterBook> books{
        {"kjv", {installed("texts/ztext/engKJV2006eb")}, kingJames},
        {"web", {installed("texts/ztext/engWEB2015eb")}, worldEnglish},
        {"rv1909", {installed("texts/ztext/spaRV1909eb")}, reinaValera},
        {"mhcc", {installed("comments/zcom/mhcc")}, matthewHenry},
        {"nave", {installed("lexdict/zld/nave/nave"), own("maps/holy-land.txt"), own("maps/bible-world.txt")}, nave},
        {"strongs", {installed("lexdict/zld/strongshebrew/dict"), installed("lexdict/zld/strongsgreek/dict")}, strongs},
        {"greek", {downloaded("morphgnt"), installed("texts/ztext/engWEB2015eb")}, greekTestament},
        {"greek-lexicon",
         {downloaded("abbott-smith/abbott-smith.tei_lemma.xml"), downloaded("morphgnt")},
         greekLexicon},
        {"proverbs", {installed("texts/ztext/engKJV2006eb")}, dailyProverbs},
        {atlasFolder,
         {own("maps/holy-land.txt"), own("maps/bible-world.txt"), own("maps/journeys-of-paul.txt")},
         atlas},
        {"illustrations", {own("drawings")}, illustrations},
    };
    return books;
}

} // namespace lm
