/*
 * Carries out one import in three steps on two threads. The constructor, on the window thread,
 * closes books that are open from the old place; run(), on the thread of its own, brings books and
 * then notes; finish(), back on the window thread, takes over answers and settings, opens the
 * stores again and hands out the report. Books come first because they yield m_numbers, the map
 * from old book numbers to those here, by which all later steps find their books. The two threads
 * share m_numbers and m_report without a lock: finish() touches them only after run() has ended.
 */
#include "migration/Import.h"

#include "books/BookCache.h"
#include "books/user/SummaryInfo.h"
#include "core/GlobalObjects.h"
#include "library/Editions.h"
#include "library/Library.h"
#include "migration/LibraryImport.h"
#include "migration/SettingsImport.h"
#include "search/SearchStore.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "shell/SectionName.h"
#include "shell/UIEvents.h"
#include "studytools/StudyTools.h"
#include "userdata/AnnotationStore.h"
#include "userdata/PlanDatabase.h"
#include "userdata/UserDataImport.h"
#include "words/HtmlWords.h"

#include <QCoreApplication>
#include <QDir>
#include <QLocale>

#include <ranges>

using LM::services;

namespace lm
{

namespace
{

/// The edition in the library, be it older or newer.
std::int32_t findEdition(std::int32_t book)
{
    // A book that the library lacks keeps its number, so what is written on it isn't lost and fits
    // once the book comes.
    const LMLibrary::BookPtr here = services().m_library->FindBook(book);
    return here ? here->BOOKID : book;
}

constexpr int mostNames = 5;

QString nameFirst(const QStringList& names, qsizetype count)
{
    // Seven names give the first five and "; …"; exactly five give no dots.
    return names.mid(0, mostNames).join(QStringLiteral("; ")) + (count > mostNames ? QStringLiteral("; …") : QString());
}

/// By its place.
QString nameNote(std::int32_t number)
{
    const std::optional<CLMNote> note = services().m_annotations->GetNote(number);
    // Either the note or its book may be gone, and both end in the same title below. A section key
    // below 0 means there is no section to name, so the title stands alone.
    const CLMBookPtr book = note ? services().m_bookCache->GetBook(note->GetBookId()) : nullptr;
    const QString title =
        book ? QString::fromStdString(book->GetInformation()->GetTitle()) : Import::tr("A book that is gone");
    return book && note->GetSectionKey() >= 0
               ? title + QStringLiteral(", ") + GetSectionName(*book->GetStructure(), note->GetSectionKey())
               : title;
}

/// What the other notes say beyond those here can be copied out of the report.
void tellOtherNotes(const std::map<std::int32_t, std::string>& notes, const QString& userData, ImportPart& part)
{
    constexpr int most = 50; // of an old backup there may be thousands
    part.problems.push_back(Import::tr("Notes that you have here with another text: %1. They stay as they are here; "
                                       "the other text is still in %2.")
                                .arg(QString::number(notes.size()), QDir::toNativeSeparators(userData)));
    // The line above counts all of them, this lists the first by number: of 120 notes it says 120
    // and shows 50. A text without words, once its markup is gone, gets its place alone.
    for (const auto& [note, text] : notes | std::views::take(most)) {
        const QString words = HtmlToPlainText(QString::fromStdString(text));
        part.problems.push_back(words.isEmpty() ? nameNote(note)
                                                : Import::tr("%1; only there: %2").arg(nameNote(note), words));
    }
}

/// `isOneLibrary`: the notes and the books were there together. A backup of notes may be younger than the book beside
/// it, and know items that this lacks.
ImportPart importNotes(const QString& userData, std::map<std::int32_t, std::int32_t> numbers, bool isOneLibrary)
{
    // Links and searches find the edition themselves. Own books stay: it tells that they have the same items here.
    std::erase_if(numbers, [isOneLibrary](const auto& book) {
        return isSameBook(BookId(book.first), BookId(book.second)) &&
               !(isOneLibrary && LMUserBook::isUserBookNumber(book.first));
    });
    ImportPart part{Import::tr("Notes, bookmarks and highlights")};
    // The merge gets the lookup of editions and the own books, opened. One that can't be opened is
    // missing from `own`, but doesn't keep the notes from coming.
    BooksHere books{findEdition};
    for (const LMLibrary::BookPtr& own : services().m_library->FindBooksByCategory(ebcUserBooks)) {
        try {
            books.own.push_back(services().m_bookFactory->OpenBook(CLMLibraryLocation(own->LOCATION.toStdString())));
        } catch (const std::exception& error) { // the reader hears of it when he opens the book
            qWarning("%s", error.what());
        }
    }
    MergedUserData merged;
    int searches = 0;
    QString searchProblem;
    // Saved searches may refer to notes, whose numbers can change on the way. So they are taken
    // over from within the merge, and merged.noteNumbers is read at the moment of that call, not
    // here.
    const auto takeSearches = [&](const QString& copy) {
        searches = services().m_searches->TakeOver(copy, numbers, merged.noteNumbers, searchProblem);
    };
    const QString problem =
        mergeUserData(userData, services().m_paths.GetUserDataFile(), merged, numbers, books, takeSearches);
    // These are independent of each other: a problem with the searches, for instance, is told
    // beside the counts of what did come.
    for (const QString& text : {problem, merged.damage, searchProblem})
        if (!text.isEmpty())
            part.problems.push_back(text);
    const std::pair<int, QString> kinds[] = {
        {merged.notes, Import::tr("Notes: %1")},           {merged.bookmarks, Import::tr("Bookmarks: %1")},
        {merged.highlights, Import::tr("Highlights: %1")}, {merged.plans, Import::tr("Reading plans: %1")},
        {searches, Import::tr("Saved searches: %1")},      {merged.articles, Import::tr("Articles of feeds: %1")}};
    // Kinds of which nothing came are left out, so 3 notes and 0 bookmarks make one line.
    for (const auto& [count, text] : kinds)
        if (count > 0)
            part.came.push_back(text.arg(count));
    part.known = merged.known;
    if (!merged.differs.empty())
        tellOtherNotes(merged.differs, userData, part);
    if (!merged.otherBookmarks.isEmpty())
        part.problems.push_back(Import::tr("Bookmarks that you have here with another name or other words: %1 (%2). "
                                           "They stay as they are here; the others are still in %3.")
                                    .arg(QString::number(merged.otherBookmarks.size()),
                                         nameFirst(merged.otherBookmarks, merged.otherBookmarks.size()),
                                         QDir::toNativeSeparators(userData)));
    return part;
}

} // namespace

Import::Import(EarlierData source)
    : m_source(std::move(source))
{
    m_report.source = m_source.place;
    m_report.time = QLocale().toString(QDateTime::currentDateTime(), QLocale::ShortFormat);
    // The object lives on the window thread, so the signal, which comes from the other one, is
    // queued and finish() runs there. It must, as it touches windows.
    connect(this, &QThread::finished, this, &Import::finish);
    leaveOldPlaces();
    // It uses what ends with the program.
    connect(qApp, &QCoreApplication::aboutToQuit, this, [this] {
        stop();
        wait();
    });
}

/// Whoever has a book open from there would go on writing in what stays behind.
void Import::leaveOldPlaces()
{
    const QFileInfo catalogue(m_source.catalogue);
    // The slash at the end keeps neighbours out: with "/old/data/" a book in "/old/data2" isn't
    // taken for one from there.
    const QString folder = (catalogue.isDir() ? catalogue.absoluteFilePath() : catalogue.absolutePath()) + u'/';
    MainWindow* const window = m_source.catalogue.isEmpty() ? nullptr : MainWindow::get();
    if (!window)
        return;
    // A list of its own, so that closing documents can't upset the loop.
    const std::vector<CLMDocBase*> documents = window->documents().all();
    for (CLMDocBase* const document : documents) {
        const std::optional<BookId> book = document->GetBookId();
        const LMLibrary::BookPtr own = book ? services().m_library->FindBook(*book) : nullptr;
        // A document is left open if its file is the very one that the library here has for that
        // book, even when it lies in the old folder.
        const QFileInfo file(document->GetPathName());
        const bool isThere =
            book && file.absoluteFilePath().startsWith(folder) && (!own || file != QFileInfo(own->LOCATION));
        // Only what has really been closed is noted, for finish() to open again.
        if (isThere && window->documents().close(document))
            m_left.push_back(*book);
    }
}

Import::~Import()
{
    // A QThread must not be destroyed while it runs; Qt ends the program then.
    stop();
    wait();
}

void Import::run()
{
    if (!m_source.catalogue.isEmpty()) {
        m_report.parts.push_back(importLibrary(m_source.catalogue, *services().m_library, *services().m_bookFactory,
                                               services().m_paths, *this));
        // Even if the books themselves aren't wanted, the branch below gets the numbers, so that
        // notes and answers still find their books. With neither, the map stays empty.
        m_numbers = m_report.parts.back().numbers;
    } else if (!m_source.numbers.isEmpty()) {
        m_numbers =
            findBookNumbers(m_source.numbers, *services().m_library, *services().m_bookFactory, services().m_paths);
    }
    if (!m_source.userData.isEmpty() && !isInterruptionRequested()) {
        emit progress(100, tr("Notes, bookmarks and highlights"));
        // A folder in place of a catalogue file means own books without one, so the notes can't be
        // taken to have the same state as those books.
        m_report.parts.push_back(importNotes(m_source.userData, m_numbers, !QFileInfo(m_source.numbers).isDir()));
    }
}

bool Import::OnProgress(float percentage, const QString& text)
{
    emit progress(int(percentage), text);
    // False asks the caller to stop. This is called on the import's thread; the signal carries the
    // step to the window.
    return !isInterruptionRequested();
}

void Import::finish()
{
    if (!m_source.archive.isEmpty() && !isInterruptionRequested()) {
        // Workbooks lie beside the catalogue: "/old/shared/lib.db3" leads to
        // "/old/shared/workbooks". Without a catalogue the path is empty.
        const QString workbooks =
            m_source.numbers.isEmpty() ? QString() : QFileInfo(m_source.numbers).path() + QStringLiteral("/workbooks");
        m_report.parts.push_back(importAnswers(m_source.archive, workbooks, m_numbers));
    }
    if (!m_source.settings.isEmpty() && !isInterruptionRequested()) {
        m_report.parts.push_back(importSettings(m_source.settings, m_numbers));
        ShowChangedSettings();
    }
    // The merge wrote into the file behind the backs of these stores. They are opened again before
    // the views are refreshed, or the views would show the state from before.
    if (!m_source.userData.isEmpty()) {
        services().m_annotations->Open(services().m_paths.GetUserDataFile());
        services().m_plans->Open(services().m_paths.GetUserDataFile());
        services().m_searches->Open(services().m_paths.GetUserDataFile());
    }
    RefreshAllDocumentViews();
    // The closed books come back under their numbers here. One that has no number in the map stays
    // closed.
    for (const BookId book : m_left)
        if (const auto here = m_numbers.find(book); here != m_numbers.end())
            OpenBookById(BookId(here->second));
    // The log has the report before done() is emitted, so a window that opens on that signal can
    // find it there. deleteLater() waits for the event loop, so the receivers still have a living
    // object.
    addToImportLog(m_report);
    emit done(m_report);
    deleteLater();
}

} // namespace lm
