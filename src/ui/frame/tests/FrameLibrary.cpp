/*
 * Sets up the services of the program over a temporary folder, for tests that need a whole
 * library. The order matters: the environment names the folders before the services are made, the
 * books are written before the scanner looks for them, and the lookup and the web pages come last.
 * The destructor goes the opposite way.
 */
#include "FrameLibrary.h"

#include "books/BookCache.h"
#include "views/tests/ReadingDesk.h"
#include "volinstall/LibraryScanner.h"
#include "zidwriter/ZidWriter.h"

#include <QFile>

using lm::ZidWriter;

namespace
{

// Answers every question about a place with nothing. The default translation is the abbreviation
// of the first Bible written below.
class NoLookup : public lm::BookLookup
{
public:
    QString folder(lm::BookId) const override { return {}; }
    std::optional<std::string> anchor(lm::BookId, std::int32_t) const override { return {}; }
    std::shared_ptr<CLMBookReference> reference(lm::BookId, std::int32_t) const override { return {}; }
    std::string defaultTranslation() const override { return "KJV"; }
};

class NoProgress : public ILMProgressHandler
{
public:
    void OnStart() override {}
    void OnFinish() override {}
    bool OnProgress(float, const QString&) override { return true; }
};

// Writes one book, Genesis, with three chapters of three verses each. Tests rely on these limits
// and on the wording, as in "Light shone on verse 2 of chapter 3."
void writeBible(std::int32_t id, const QString& title, const QString& abbreviation, const QString& folder)
{
    ZidWriter writer({.id = id,
                      .kind = ZidWriter::Kind::Verses,
                      .title = title,
                      .abbreviation = abbreviation,
                      .category = "Bibles",
                      .syncType = "verse"});
    writer.beginNode({.level = 0, .title = title, .startsPage = true});
    writer.text(title);
    writer.beginNode({.level = 1, .title = "Genesis", .sync = {1}, .startsPage = true});
    writer.text("Genesis");
    for (std::uint8_t chapter = 1; chapter <= 3; ++chapter) {
        // The first chapter begins no page of its own and so stands below the heading of the book;
        // chapters 2 and 3 start new pages.
        writer.beginNode({.level = 2, .sync = {1, chapter}, .startsPage = chapter > 1});
        writer.text(QString("Chapter %1").arg(chapter));
        for (std::uint8_t verse = 1; verse <= 3; ++verse) {
            writer.beginNode({.level = 3, .sync = {1, chapter, verse}});
            writer.text(QString("Light shone on verse %1 of chapter %2.").arg(verse).arg(chapter));
        }
    }
    QFile file(QString("%1/%2.zid").arg(folder, abbreviation));
    // Ends the program at once, as the tests would otherwise fail later and for no visible reason.
    if (!file.open(QFile::WriteOnly) || file.write(writer.bytes()) < 0)
        qFatal("%s", qPrintable(file.errorString()));
}

} // namespace

FrameLibrary::FrameLibrary()
{
    // Static, because setCurrent() receives its address and the lookup is used after the
    // constructor has returned.
    static const NoLookup lookup;
    qputenv("LANTERNIST_DATA", QFile::encodeName(m_folder.filePath("data")));
    // Asked before the variable is set below, after which it would be there in either case. The
    // user data lie in the temporary folder even if the books are somebody's own.
    const bool hasBooks = qEnvironmentVariableIsSet("LANTERNIST_SHARED");
    if (!hasBooks)
        qputenv("LANTERNIST_SHARED", QFile::encodeName(m_folder.filePath("shared")));
    const LM::CLMGlobalObjects& objects = makeServices(CLMAppPaths().GetUserDataFile());
    const QString folder = objects.m_paths.GetBooksFolder();
    if (!hasBooks) {
        writeBible(1, "First Bible", "KJV", folder);
        writeBible(2, "Second Bible", "ASV", folder);
    }
    NoProgress progress;
    CLMLibraryScanner(*objects.m_library, *objects.m_bookFactory, objects.m_paths).Rescan(progress);

    lm::BookLookup::setCurrent(&lookup);
    static CLMProtocolHandler pages(*objects.m_bookCache, *objects.m_pageStore);
    lm::serveWebPages(pages, *objects.m_pageStore);
}

FrameLibrary::~FrameLibrary()
{
    // Pages and lookup are withdrawn first, since the handler of the pages refers to the book
    // cache and page store of the services released last.
    lm::stopServingWebPages();
    lm::BookLookup::setCurrent(nullptr);
    LM::CLMGlobalObjects::Release();
}
