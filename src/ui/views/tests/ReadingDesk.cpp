/*
 * Sets up what the tests of book windows need: global services with stores in a temporary
 * database, five small ZID books written to disk, and a handler that serves their pages.
 * ReadingDesk builds this once and takes it down again; a Program is a main window on top of it,
 * so it can live only while a desk does. The functions at the end talk with a running window:
 * askPage() evaluates a script in the page and waits for its value, and answerDialog() is queued
 * before a call that opens a dialog.
 */
#include "ReadingDesk.h"

#include "books/zid/ZidBook.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "locations/Versification.h"
#include "search/SearchStore.h"
#include "shell/HistoryManager.h"
#include "shell/OpenDocument.h"
#include "shell/tests/SharedServices.h"
#include "userdata/AnnotationStore.h"
#include "userdata/PlanDatabase.h"
#include "views/BookDoc.h"
#include "views/Views.h"
#include "web/OfflineDocument.h"
#include "web/WebScheme.h"
#include "web/tests/Answer.h"
#include "zidwriter/ZidWriter.h"

#include <QSignalSpy>
#include <QWebEnginePage>

namespace
{

using lm::ZidWriter;

// As book files count.
constexpr std::uint8_t tobit = 40;
constexpr std::uint8_t john = 61;

// The writer is handed back unwritten, so a caller may still add nodes, as is done for Tobit in
// the second Bible. Nodes follow each other in reading order, and the level tells which one a node
// belongs to.
ZidWriter makeBible(lm::BookId id, const QString& title, const QString& abbreviation)
{
    ZidWriter writer({.id = id,
                      .kind = ZidWriter::Kind::Verses,
                      .title = title,
                      .abbreviation = abbreviation,
                      .category = "Bibles",
                      .syncType = "verse"});
    const std::uint8_t style = writer.style({}, {}); // the text's font is the one that the reader chooses
    writer.beginNode({.level = 0, .title = title, .startsPage = true});
    writer.text(title);
    writer.setStyle(style);
    writer.beginNode({.level = 1, .title = "John", .sync = {john}, .startsPage = true});
    writer.text("John");
    writer.beginNode({.level = 4, .sync = {john, 1, 1}, .hidden = true}); // where searches of a whole book begin
    for (std::uint8_t chapter = 3; chapter <= 4; ++chapter) {
        writer.beginNode({.level = 2, .sync = {john, chapter}, .startsPage = true});
        writer.text("Chapter " + QString::number(chapter));
        for (std::uint8_t verse = 1; verse <= 36; ++verse) {
            writer.beginNode({.level = 3, .sync = {john, chapter, verse}});
            writer.text(QString("%1 verse %2 of chapter %3").arg(abbreviation).arg(verse).arg(chapter));
            // The number has its entry in the Strong's dictionary of the desk, so a link from a
            // verse leads somewhere.
            writer.strongsNumber("G25");
            // To be found by searches.
            if (verse == 16 || verse == 17)
                writer.text(verse == 16 ? " grace" : " truth");
        }
    }
    return writer;
}

// Its nodes are for whole chapters, without verses. The link in each of them leads to John 4:2,
// counted as in book files.
ZidWriter makeCommentary()
{
    ZidWriter writer({.id = henry,
                      .title = "Henry",
                      .abbreviation = "MHC",
                      .category = "Commentaries/Study Bibles",
                      .syncType = "verse"});
    writer.setStyle(writer.style({}, {}));
    writer.beginNode({.level = 0, .title = "Henry", .startsPage = true});
    writer.text("Henry");
    for (std::uint8_t chapter = 3; chapter <= 4; ++chapter) {
        writer.beginNode({.level = 1, .sync = {john, chapter}, .startsPage = true});
        writer.text("On chapter " + QString::number(chapter) + " see");
        writer.beginLink(ZidWriter::Link::Verse, "[61,4,2]");
        writer.text("there");
        writer.endLink();
    }
    return writer;
}

ZidWriter makeDictionary(lm::BookId id, const QString& title, const QStringList& entries)
{
    ZidWriter writer({.id = id, .title = title, .abbreviation = "", .category = "Dictionaries", .syncType = "word"});
    writer.beginNode({.level = 0, .title = title, .startsPage = true});
    writer.text(title);
    for (const QString& entry : entries) {
        writer.beginNode({.level = 1, .title = entry, .startsPage = true});
        writer.text("What " + entry + " means");
    }
    return writer;
}

} // namespace

LM::CLMGlobalObjects& makeServices(const QString& userData)
{
    // The call without an argument makes the table itself; what follows adds the stores that
    // pages, notes, plans and searches use. The user's stores share one database file.
    LM::CLMGlobalObjects& services = makeServices();
    services.m_pageStore = std::make_shared<CLMMemBufMap>();
    services.m_htmlQueue = std::make_shared<CLMMSHtmlQueue>();
    services.m_plans = std::make_shared<LMDRP::CLMPlanDatabase>(*services.m_bookMap);
    services.m_plans->Open(userData);
    services.m_annotations = std::make_shared<CLMAnnotationStore>();
    services.m_annotations->Open(userData);
    services.m_searches = std::make_shared<CLMSearchStore>();
    services.m_searches->Open(userData);
    // The factory keeps a reference to the search store but a share in the map of verses. The
    // store therefore has to be made before this, and mustn't be replaced while books are still
    // being opened.
    services.m_bookFactory->AddKind(".zid", [&runs = *services.m_searches, map = services.m_bookMap] {
        return std::make_shared<CLMZidBook>(runs, map.get());
    });
    return services;
}

ReadingDesk::ReadingDesk()
{
    LM::CLMGlobalObjects& services = makeServices(m_folder.filePath("userdata.db3"));
    // The file is written before the library hears of it. The library's title is the bare number,
    // so the book with id 2 is listed as "2" and lies in 2.zid, while its own title is within the
    // file.
    const auto add = [&](lm::BookId id, _EBookCategory category, const ZidWriter& book) {
        LMLibrary::_sBook entry;
        entry.BOOKID = id;
        entry.CATEGORY = category;
        entry.PARENTID = services.m_library->CategoryFolder(category);
        entry.TITLE = QString::number(id);
        entry.LOCATION = m_folder.filePath(QString::number(id) + ".zid");
        book.write(entry.LOCATION);
        services.m_library->AddBook(entry);
    };
    add(kingJames, ebcBibles, makeBible(kingJames, "King James", "KJV"));
    ZidWriter wider = makeBible(webster, "Webster", "WBS");
    wider.beginNode({.level = 1, .title = "Tobit", .sync = {tobit, 1, 1}, .startsPage = true});
    wider.text("Tobit");
    add(webster, ebcBibles, wider);
    add(henry, ebcCommentaries, makeCommentary());
    add(easton, ebcDictionaries, makeDictionary(easton, "Easton", {"Aaron", "Love", "Ñandú"}));
    add(strongs, ebcDictionaries, makeDictionary(strongs, "Strong", {"G24", "G25"}));

    // Books and services are complete by now, so whoever looks up a place through this object
    // finds them.
    lm::BookLookup::setCurrent(this);
    m_pages = std::make_unique<CLMProtocolHandler>(*services.m_bookCache, *services.m_pageStore);
    lm::serveWebPages(*m_pages, *services.m_pageStore);
}

ReadingDesk::~ReadingDesk()
{
    // The reverse of the constructor: no page may be asked for when the stores go, and nobody may
    // look up places through an object that is being destroyed.
    lm::stopServingWebPages();
    lm::BookLookup::setCurrent(nullptr);
    LM::CLMGlobalObjects::Release();
}

std::shared_ptr<CLMBookReference> ReadingDesk::reference(lm::BookId book, std::int32_t section) const
{
    const CLMBookPtr opened = LM::services().m_bookCache->GetBook(book);
    return opened ? opened->GetStructure()->GetReference(section) : nullptr;
}

Program::Program()
    : MainWindow(*LM::services().m_syncObject)
{
    lm::addBookViews(*this);
    resize(1000, 700);
    show();
}

CLMBookDoc* Program::open(lm::BookId book)
{
    return dynamic_cast<CLMBookDoc*>(OpenBookById(book));
}

// The settings and the history are cleared before the window is made, so it finds nothing of the
// test before.
void DeskTest::init()
{
    CLMSettings::Reset(std::make_unique<CLMSettings>());
    LM::services().m_history->Clear(); // books open where one was in them
    m_program = std::make_unique<Program>();
}

QVariant askPage(const CLMBookDoc& document, const QString& script)
{
    constexpr int patience = 2000; // for busy machines
    QWebEnginePage* const page = FindDocView<CLMView>(&document)->page();
    const QSignalSpy loads(page, &QWebEnginePage::loadFinished);
    // The answer is shared with the callback, which may still come after this function has given
    // up waiting.
    const auto answer = std::make_shared<std::optional<QVariant>>();
    // A page that is being replaced never answers, but the next one does. No page is asked twice: the script may have
    // done its work already.
    for (qsizetype asked = 0; asked <= loads.size() && !answer->has_value();) {
        // Before any load asked becomes 1. If the page is replaced meanwhile, loads grows to 1 as
        // well, the wait ends without an answer and the next page is asked. If nothing happens
        // within the time, the loop ends and an empty value is returned.
        asked = loads.size() + 1;
        page->runJavaScript(script, [answer](const QVariant& value) { *answer = value; });
        if (!waitFor([&] { return answer->has_value() || loads.size() >= asked; }, patience))
            break;
    }
    return answer->value_or(QVariant());
}

QString pageText(const CLMBookDoc& document)
{
    // While there is no body the script has no value and the text is empty. Line breaks and runs
    // of blanks become single blanks, so texts of several lines can be compared as one.
    return askPage(document, "document.body?.innerText").toString().simplified();
}

void answerDialog(const std::function<void(QDialog&)>& answer)
{
    // The timer also fires in the event loop of a modal dialog, which is how the answer gets in
    // while the caller is blocked. As long as no dialog is open it tries again every 200 ms; a
    // call whose dialog never comes would answer the next one that does.
    QTimer::singleShot(200, qApp, [answer] {
        auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        if (dialog)
            answer(*dialog);
        else
            answerDialog(answer);
    });
}
