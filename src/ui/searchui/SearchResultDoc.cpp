/*
 * Shows the hits of one search run as a list beside a page, while the runner finds them or when
 * they are read back from the store. Both ways go through SetRun, then AddBook for the books, then
 * Finish, which opens the commands that need the whole result. Choosing a hit leads to ShowHit,
 * which sets m_hit; the address, the paper title and the books of a further search follow from it.
 * Deletions go to the store and to the model alike. m_isFinished, m_isModified and m_isKept settle
 * what may be saved, what is asked on closing and what is kept for a study view.
 */
#include "searchui/SearchResultDoc.h"

#include "books/user/UserBook.h"
#include "core/GlobalObjects.h"
#include "kit/ProgressWnd.h"
#include "kit/ScreenReader.h"
#include "kit/SlippedKeys.h"
#include "kit/TaskDialog.h"
#include "kit/TypedAhead.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "locations/LinkInfo.h"
#include "locations/LocationKinds.h"
#include "searchui/GreekSearchDialog.h"
#include "searchui/QueryReading.h"
#include "searchui/ResultPage.h"
#include "searchui/SearchDialog.h"
#include "searchui/SearchResultView.h"
#include "searchui/SearchTextView.h"
#include "searchui/SearchWindow.h"
#include "searchui/SubjectSearchDialog.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "shell/SectionName.h"
#include "shell/SyncObject.h"
#include "shell/UIEvents.h"
#include "userdata/AnnotationStore.h"
#include "views/Links.h"
#include "views/Menus.h"
#include "views/QuickFind.h"
#include "views/UserBookDoc.h"
#include "web/OfflineDocument.h"
#include "words/HtmlWords.h"
#include "words/PageSections.h"

#include <QApplication>
#include <QMenu>
#include <QShortcut>
#include <QToolBar>

#include <algorithm>
#include <ranges>

using namespace lm;

// In milliseconds.
constexpr int writingPause = 700;
constexpr int listingTime = 1'000; ///< a search that takes longer doesn't keep the reader from doing something else

// The window is made first, because the base class is given both the window and its page.
CLMSearchResultDoc::CLMSearchResultDoc(const SearchServices& services)
    : CLMSearchResultDoc(services, new SearchWindow(new ResultModel(services.books, services.library, services.notes)))
{
}

CLMSearchResultDoc::CLMSearchResultDoc(const SearchServices& services, SearchWindow* window)
    : PageDocument(window, window->page())
    , m_services(services)
    , m_window(window)
    , m_results(window->results())
    , m_list(window->list())
    , m_page(window->page())
    , m_reading(new ReadingLine)
{
    AddCommands();
    fillToolBar(*window->toolBar(), *this,
                {previousChapterCommand, 0, previousSectionCommand, nextSectionCommand, 0, nextChapterCommand, 0,
                 toggleContentsCommand, 0, goToSourceCommand, 0, saveResultsCommand, printResultsCommand, 0,
                 searchWithinCommand, 0});
    m_again = window->toolBar()->addAction(tr("Search Again"), this, &CLMSearchResultDoc::SearchAgain);
    m_again->setVisible(false);
    window->toolBar()->addWidget(m_reading);

    // The runner's signals carry their run in front. Those of other runs are dropped here, and the
    // rest reach the slot without it. m_run is read when the signal comes, so a run that is set
    // later needs no new connection.
    const auto ifMine = [this](auto slot) {
        return [this, slot](RunKey run, auto... values) {
            if (run == m_run)
                (this->*slot)(values...);
        };
    };
    connect(&services.runner, &SearchRunner::bookDone, this, ifMine(&CLMSearchResultDoc::AddBook));
    connect(&services.runner, &SearchRunner::finished, this, ifMine(&CLMSearchResultDoc::Finish));
    // Behind the notes, which go to their places in a new edition first.
    connect(LM::services().m_events.get(), &LMUI::CEventsManager::libraryChanged, this,
            &CLMSearchResultDoc::FollowLibrary, Qt::QueuedConnection);
    connect(m_list, &CLMSearchResultView::hitChosen, this, &CLMSearchResultDoc::ShowHit);
    connect(m_list, &CLMSearchResultView::problemChosen, m_page, &CLMSearchTextView::ShowMessage);
    connect(m_list, &CLMSearchResultView::hitChosen, this, [this] { m_found.invalidate(); });
    connect(m_list, &QTreeView::activated, this, [this] {
        const auto go = [this] {
            GoToSource();
            SlippedKeys::meanOnce();
        };
        // Return, pressed twice to begin the search, isn't meant for what it has found by then. After an arrow it is,
        // and where he types on at once.
        const bool isInHaste = m_found.isValid() && !m_found.hasExpired(QApplication::doubleClickInterval());
        // With a double click interval of 500 ms, Return at 200 ms after the first hit is left to
        // TypedAhead. At 600 ms, or once another hit has been chosen, it goes to the source
        // directly.
        isInHaste ? TypedAhead::actIfTypingOn(this, go) : go();
    });
    connect(m_list, &QTreeView::customContextMenuRequested, this, &CLMSearchResultDoc::ShowRowMenu);
    connect(m_page, &CLMHtmlView::linkClicked, this, &CLMSearchResultDoc::FollowLink);
    connect(m_page, &CLMHtmlView::linkRested, this,
            [this](const QString& address) { ShowLinkHoverInfo(this, GetLinkTarget(address)); });
    // Notes and the reader's own books both start this timer. A further change starts it anew, so
    // that the page is renewed once, 700 ms after the last of them. The hit and its address stay
    // the same meanwhile, hence the Forget before ShowHit.
    m_rewritten.setSingleShot(true);
    m_rewritten.setInterval(writingPause);
    connect(&m_rewritten, &QTimer::timeout, this, [this] {
        m_page->Forget();
        ShowHit(m_hit);
        m_results.renewPreviews();
    });
    connect(&services.notes, &CLMAnnotationStore::noteChanged, this, [this](const CLMNote& note) {
        if (note.GetId() == m_hit.note)
            m_rewritten.start();
    });
    // As a widget shortcut it works while the list itself has the focus, and leaves Delete in the
    // page alone.
    connect(new QShortcut(QKeySequence::Delete, m_list, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated,
            this, [this] { DeleteRow(m_list->currentIndex()); });
}

void CLMSearchResultDoc::AddCommands()
{
    // These conditions read the state when they are asked, not when they are registered. Code that
    // changes the hits, the current one or m_isFinished has to call RefreshCommands afterwards.
    const auto isFinished = [this] { return m_isFinished; };
    const auto hasHits = [this] { return m_isFinished && m_results.hitCount() > 0; };
    // Needs no finished search: a hit can be opened in its book while others are still coming.
    const auto isAtHit = [this] { return m_list->GetCurrentHit().has_value(); };
    const auto add = [this](int id, std::function<void()> run, std::function<bool()> isEnabled) {
        AddCommand(id, {.run = std::move(run), .isEnabled = std::move(isEnabled)});
    };
    add(
        previousSectionCommand, [this] { GoToNextHit(-1); }, hasHits);
    add(
        nextSectionCommand, [this] { GoToNextHit(1); }, hasHits);
    add(
        previousChapterCommand, [this] { m_list->GoToNextBook(-1); }, hasHits);
    add(
        nextChapterCommand, [this] { m_list->GoToNextBook(1); }, hasHits);
    add(
        goToSourceCommand, [this] { GoToSource(); }, isAtHit);
    add(
        addNoteCommand, [this] { m_page->AfterKeys([this] { WriteNote(); }); }, isAtHit);
    add(
        saveResultsCommand, [this] { AskAndSave(); }, [this] { return m_isFinished && CanSave(); });
    add(
        copyResultsCommand, [this] { SendResults(CLMMSHtmlTask::taskCopy); }, hasHits);
    add(
        printResultsCommand, [this] { SendResults(CLMMSHtmlTask::taskPrint); }, hasHits);
    add(
        searchWithinCommand, [this] { SearchWithin(); }, [=, this] { return isFinished() && CanSearchWithin(); });
    AddCommand(toggleContentsCommand, {.run = [this] { m_window->SetTOCVisible(!m_window->IsTOCVisible()); },
                                       .isChecked = [this] { return m_window->IsTOCVisible(); }});
}

// --- The run

void CLMSearchResultDoc::SetRun(RunKey run)
{
    // Set first, since ShowTitle looks up the request by it. m_isFinished and m_isModified are
    // left alone: AskAndSave comes here with results that are finished and stay so under their new
    // number.
    m_run = run;
    m_isKept = false;
    m_results.follow(m_services.store, run);
    ShowTitle();
}

void CLMSearchResultDoc::FollowRun(RunKey run)
{
    SetRun(run);
    m_page->ShowMessage(tr("Searching..."), tr("What is found shows up in the list as it comes."));
    // Keys that are pressed before the first hit is listed are meant for it, and for what it leads to.
    const auto handOn = [this] { TypedAhead::release(this); };
    TypedAhead::hold(this, listingTime);
    connect(m_list, &CLMSearchResultView::hitChosen, this, handOn, Qt::SingleShotConnection);
    // For a search that finds nothing, where no hit would be chosen to end the wait.
    connect(&m_services.runner, &SearchRunner::finished, this, handOn, Qt::SingleShotConnection);
}

// Does for stored results what the runner's signals do for a running search. A run that was kept,
// not saved, starts as modified and as kept: its state counts as changed, but CreateStudyViewEntry
// needn't keep it again.
void CLMSearchResultDoc::ShowRun(RunKey run)
{
    SetRun(run);
    m_isKept = m_isModified = m_services.store.IsKept(run);
    std::vector<BookId> books = m_services.store.GetBooks(run);
    sortAsInLibrary(books, m_services.library); // the first that has something is shown first
    for (const BookId book : books)
        AddBook(book);
    Finish();
}

void CLMSearchResultDoc::ShowLocation(const CLMLocationPtr& location)
{
    const auto* hit = dynamic_cast<const CLMSearchLocation*>(location.get());
    if (!hit)
        return;
    // An address is awaited just while the store isn't open. Until then CreateStudyViewEntry hands
    // it on in place of one built from m_run and m_hit, which don't know this location yet. When
    // the store opens, the same call is made again and clears it.
    m_awaited.clear();
    if (m_services.store.request(hit->GetRun()) || m_services.store.LoadResult(hit->GetRun(), m_services.bookMap)) {
        m_services.runner.followWriting(hit->GetRun(), m_services.notes);
        ShowRun(hit->GetRun());
        // After ShowRun, because the row to be selected has to be in the list. This replaces the
        // first hit, which AddBook has selected.
        OnSync(location, true);
    } else if (!m_services.store.IsOpen()) {
        m_awaited = MakeSearchUrl(hit->GetRun(), hit->GetBookId(), hit->GetSection());
        connect(
            &m_services.store, &CLMSearchStore::opened, this, [this, location] { ShowLocation(location); },
            Qt::SingleShotConnection);
        m_page->ShowMessage(tr("This search can't be read now"), m_services.store.GetProblem());
    } else {
        m_page->ShowMessage(tr("This search is no longer kept"), tr("Its results may have been deleted."));
    }
}

void CLMSearchResultDoc::ShowTitle()
{
    const CLMSearchParams request = m_services.store.request(m_run).value_or(CLMSearchParams());
    const QString& query = request.GetSearchString();
    const QString place = readOutPlace(request, m_services.library);
    // The place is put right behind the quotation mark and brings its own space. An empty query
    // leaves the caption empty and gives the plain title.
    m_caption = query.isEmpty() ? QString() : u'"' + query + u'"' + place;
    SetTitle(query.isEmpty() ? tr("Search Results") : tr("Search for \"%1\"").arg(query) + place);
    m_reading->tell(asSearched(request, m_services.library), advisePassage(request, m_services.books));
}

/// A new edition may have another title, and leads elsewhere from where words stood in the old one. The reader's own
/// books are renamed.
void CLMSearchResultDoc::FollowLibrary()
{
    ShowTitle();
    // Collected first and added after the loop, since AddBook changes the rows that are being
    // counted here.
    std::vector<BookId> replaced;
    for (int row = 0; row < m_results.rowCount(); ++row) {
        const QModelIndex group = m_results.index(row, 0);
        // Of these rows, those whose stored hits tell of a problem are tried again, as the changed
        // library may have removed its cause.
        if (m_results.isWaiting(group)) {
            const BookHitsPtr hits = m_services.store.GetHits(m_run, m_results.bookIdAt(group));
            if (hits && !hits->problem.isEmpty())
                replaced.push_back(hits->book);
            continue;
        }
        const CLMBookPtr searched = m_results.bookAt(group);
        // The same id is asked for again. Another object than the one the row holds means that the
        // book has been replaced, or opened anew. A book of the reader's own may still be the same
        // object and differ in its title.
        const CLMBookPtr present = searched ? m_services.books.GetBook(m_results.bookIdAt(group)) : nullptr;
        const LMLibrary::BookPtr record = m_services.library.FindBook(m_results.bookIdAt(group));
        const bool isRenamed = record && record->CATEGORY == ebcUserBooks && record->TITLE != m_results.titleAt(group);
        if (present && (present != searched || isRenamed))
            replaced.push_back(m_results.bookIdAt(group));
    }
    if (replaced.empty())
        return;
    // Read before the rows are replaced, which can move the selection and with it m_hit. OnSync
    // goes back to this place once they are there again.
    const CLMLocationPtr shown = CreateLocationFromUrl(GetURL());
    // Where the store has no hits under the book's own id, the row stands for notes, and these are
    // stored together under the empty id.
    for (const BookId book : replaced)
        AddBook(m_services.store.GetHits(m_run, book) ? book : BookId());
    m_results.renewPreviews();
    OnSync(shown, true);
    // The number of hits and the books with problems may be others now, and the list's name and
    // the "Search Again" button depend on them.
    if (m_isFinished)
        Finish();
}

// An empty id means the notes, which the store holds as one set for the whole run. When the run or
// its hits are gone, nothing is added.
void CLMSearchResultDoc::AddBook(BookId book)
{
    const BookHitsPtr hits = m_services.store.GetHits(m_run, book);
    const std::optional<CLMSearchParams> request = m_services.store.request(m_run);
    if (!hits || !request)
        return;
    if (book)
        m_results.addBook(*hits, *request);
    else
        m_results.addNotes(hits->sections);
    // The reader sees the first hit at once, and goes on from there.
    if (!m_list->currentIndex().isValid()) {
        // The clock starts after the selection, because hitChosen invalidates m_found. The other
        // way round, choosing this first hit could stop the clock that is meant to run from it.
        m_list->SelectFirstHit();
        m_found.start();
    }
}

void CLMSearchResultDoc::Finish()
{
    // Set before the rest: CanSearchAgain, asked below, and many of the commands say no until it
    // is true. FollowLibrary may come here again later.
    m_isFinished = true;
    if (m_results.rowCount() == 1)
        m_list->expandToDepth(0); // else screen readers call each hit an open row
    // Screen readers say so, since the list has the keys.
    m_list->setAccessibleName(m_results.hitCount() ? tr("%1 found").arg(m_results.hitCount()) : tr("Nothing found"));
    if (!m_results.hitCount())
        ShowNothingFound();
    m_again->setVisible(HasUnsearched() && CanSearchAgain());
    RefreshCommands();
}

// Tells the first reason that applies: a book that couldn't be read, then hits that were deleted,
// then advice on the query. DeleteRow comes here too when the last hit goes, and has set
// m_isModified by then.
void CLMSearchResultDoc::ShowNothingFound()
{
    const auto show = [this](const QString& title, const QString& text) {
        m_page->ShowMessage(title, text);
        sayAtPause(title + QStringLiteral(". ") + text);
    };
    // What would help elsewhere helps nobody whose book couldn't be read. The list has the reasons of all books.
    for (int row = 0; row < m_results.rowCount(); ++row) {
        const QModelIndex book = m_results.index(row, 0);
        if (!m_results.problemAt(book).isEmpty())
            return show(tr("%1 was not searched").arg(m_results.titleAt(book)), m_results.problemAt(book));
    }
    // A search that found nothing is never saved.
    if (m_isModified || m_services.store.HasSavedResult(m_run))
        return show(tr("Nothing left"), tr("All hits of this search have been deleted."));
    const CLMSearchParams request = m_services.store.request(m_run).value_or(CLMSearchParams());
    // A passage keeps the general advice. For words, advice from a row replaces it, and the last
    // row that has some wins: with advice in rows 0 and 2, that of row 2 is shown.
    const bool isPassage = !readPassage(request, m_services.books).IsEmpty();
    QString advice = adviseAfter(request, m_services.library, m_services.books);
    for (int row = 0; !isPassage && row < m_results.rowCount(); ++row)
        if (const QString& inTitle = m_results.adviceAt(m_results.index(row, 0)); !inTitle.isEmpty())
            advice = inTitle;
    show(tr("Nothing found"), advice);
    // The find box may still search since another day, and he wants to go there.
    if (request.origin == SearchOrigin::Ribbon && isPassage)
        QMetaObject::invokeMethod(
            this,
            [this, passage = request.GetSearchString()] {
                // Runs later from the event loop, since Finish still works with this document
                // after ShowNothingFound, and here it may be closed. By then the reader may have
                // gone to another window, and nothing is done. The window closes just when
                // QuickFind could do something with the passage.
                if (GetActiveDocument() == this && QuickFind(passage))
                    MainWindow::get()->documents().close(this);
            },
            Qt::QueuedConnection);
}

// --- The hits

void CLMSearchResultDoc::OnSync(const CLMLocationPtr& location, bool)
{
    const auto* place = dynamic_cast<const CLMSearchLocation*>(location.get());
    if (!place || place->GetRun() != m_run)
        return;
    ResultHit hit{.book = place->GetBookId(), .section = place->GetSection()};
    // Book and section come from the note as it is now, since it may have moved. One that has been
    // deleted gives an empty hit.
    if (!place->GetBookId()) {
        const std::optional<CLMNote> note = m_services.notes.GetNote(place->GetNoteId());
        hit = note ? ResultHit{note->GetBookId(), note->GetSectionKey(), note->GetId()} : ResultHit();
    }
    m_list->SelectHit(hit);
}

void CLMSearchResultDoc::ShowHit(const ResultHit& hit)
{
    // m_mark counts the marked words inside one hit. It is kept when the same hit is shown anew,
    // as after a note was rewritten, and goes back to 0 for another.
    if (hit != m_hit)
        m_mark = 0;
    // Before GetURL is called below, which builds the address from it.
    m_hit = hit;
    m_services.runner.followWriting(m_run, m_services.notes);
    RefreshCommands();
    m_window->TellOfPlace({});
    // Who hears the text knows by this where he is in the list.
    const QModelIndex row = m_results.find(hit);
    // The third of twelve rows has row() 2 and is told as "3 of 12". When several books are
    // listed, places 1 and 12 get the book's title in front as well. A hit that isn't in the list
    // gives an invalid row and an empty title.
    const int place = row.row() + 1, count = m_results.rowCount(row.parent());
    QString title = row.isValid() ? tr("%1, %2 of %3").arg(row.data().toString()).arg(place).arg(count) : QString();
    if (row.isValid() && m_results.rowCount() > 1 && (place == 1 || place == count)) // he may come from another book
        title.prepend(m_results.titleAt(row.parent()) + QStringLiteral(": "));
    m_page->parentWidget()->setWindowTitle(title);
    if (hit.note)
        return m_page->ShowHit(GetURL(), {}, GetURL());
    const CLMBookPtr book = m_results.bookAt(row);
    if (!book)
        return m_page->ShowMessage(m_results.titleAt(row.parent()), m_results.problemAt(row));
    // This runs for further hits in the same book too. Without UniqueConnection, connections would
    // pile up, and one change would start the timer many times.
    if (const auto* const own = dynamic_cast<const CLMUserBook*>(book.get()))
        connect(own, &CLMUserBook::rewritten, &m_rewritten, qOverload<>(&QTimer::start), Qt::UniqueConnection);
    const std::shared_ptr<CLMBookStructure> structure = book->GetStructure();
    // The last address names the page by its first section. On a page that begins at section 10,
    // hits in 12 and 14 share it, and differ in their own address and in the anchor.
    const std::int32_t page = structure->GetPageRange(hit.section).first;
    m_page->ShowHit(GetURL(), structure->GetAnchor(hit.section), MakeSearchUrl(m_run, hit.book, page));
}

/// In a long article, those out of sight come before the next one.
void CLMSearchResultDoc::GoToNextHit(int by)
{
    const auto goOn = [this, by] { m_list->GoToNextSection(by); };
    const std::optional<ResultHit> hit = m_list->GetCurrentHit();
    // A page that is still loading can't be asked for its marks, so the list moves on.
    if (!hit || m_page->IsLoading())
        return goOn();
    const auto [book, section] = hit->note ? std::pair(BookId(), hit->note) : std::pair(hit->book, hit->section);
    // One word or none leaves nothing further to go to inside this hit.
    if (m_services.store.sectionHits(m_run, book, section).size() < 2)
        return goOn();
    const CLMBookPtr shown = hit->note ? nullptr : m_results.bookAt(m_results.find(*hit));
    // Empty for notes and for a section beyond the page. On a page of sections 10 to 14, a hit in
    // 12 is bounded by the anchors of 12 and 13. One in 14 has no second anchor, as 15 isn't on
    // the page.
    const auto anchorOf = [&](std::int32_t key) {
        const bool isInPage = shown && shown->GetStructure()->GetPageRange(section).last >= key;
        return isInPage ? QString::fromStdString(shown->GetStructure()->GetAnchor(key)) : QString();
    };
    m_page->CallPageScript("goToNextMark", {by, anchorOf(section), anchorOf(section + 1)},
                           [this, goOn](const QVariant& mark) {
                               // The script answers 0 when no mark is left in this direction, and
                               // then the list moves on. Otherwise it counts from 1, so an answer
                               // of 3 makes m_mark 2, as GoToSource needs it for an index.
                               if (!mark.toInt())
                                   return goOn();
                               m_mark = mark.toInt() - 1;
                           });
}

// A note is written without a book and with its id in the section's place. OnSync reads it back by
// the same rule.
std::string CLMSearchResultDoc::GetURL() const
{
    return m_hit.note ? MakeSearchUrl(m_run, {}, m_hit.note) : MakeSearchUrl(m_run, m_hit.book, m_hit.section);
}

std::string CLMSearchResultDoc::GetLinkTarget(const QString& address) const
{
    const std::string link = address.toStdString();
    // Links between books are read from the book of the shown hit. What can't be converted is
    // returned as it came.
    return ConvertBookLinkToUrl(link, m_hit.book).value_or(link);
}

void CLMSearchResultDoc::FollowLink(const QString& address)
{
    const std::string url = GetLinkTarget(address);
    if (OpenLinkFromBookView(this, url))
        m_page->Navigate(url);
}

/// One that is marked in the section, as pages count them; 0 where only the title was found.
static std::int32_t findMarkedWord(const CLMBook& book, const CLMSearchLocation& hit, int number)
{
    // The whole page is read, because the result counts from its top and not from the section.
    const CLMMemBufPtr text = book.GetContent(hit, {.wholePage = true});
    const QString page = text ? QString::fromUtf8(text->bytes()) : QString();
    const QString anchor = QString::fromStdString(book.GetStructure()->GetAnchor(hit.GetSection()));
    const QString colour = QStringLiteral("#0A246A");
    qsizetype mark = page.indexOf(colour, FindSectionStart(page, anchor));
    // Number 0 stays at the first mark, and 2 goes on to the third. When there are just two, the
    // search for the third fails and the second is kept.
    for (qsizetype next = mark; number > 0 && (next = page.indexOf(colour, next + 1)) >= 0; --number)
        mark = next;
    const QStringView before = QStringView(page).first(std::max<qsizetype>(0, mark));
    // The colour stands inside the tag that marks the word, so the text is cut at the "<" before
    // it, lest half a tag be counted. With six words in front, the marked one is the 7th.
    return mark < 0 ? 0 : static_cast<std::int32_t>(countedWords(before.first(before.lastIndexOf(u'<'))).size() + 1);
}

void CLMSearchResultDoc::GoToSource()
{
    const QModelIndex row = m_list->currentIndex();
    std::optional<ResultHit> hit = m_list->GetCurrentHit();
    // The row of a book is no hit, but can still lead to that book.
    if (!hit && row.isValid())
        hit = m_results.titledAt(row);
    CLMDocBase* const book = hit ? OpenBookById(hit->book) : nullptr;
    // The notes are made visible before the book goes to the place, and entered after it.
    auto* const notes = hit && hit->note ? FindDocView<CLMLanternistView>(book) : nullptr;
    if (notes)
        notes->SetNotesVisible(true);
    if (hit && !book && !m_services.library.FindBook(hit->book))
        sayInStatusBar(*MainWindow::get(), tr("Its book is not in the library."));
    if (!book)
        return;
    const auto place = std::make_shared<CLMBookLocation>(hit->book, hit->section);
    book->OnSync(place, true);
    LM::services().m_syncObject->SyncLocation(place, book);
    auto* const window = dynamic_cast<CLMBookDoc*>(book);
    if (window)
        window->ComeFrom(this);
    if (notes)
        notes->GoOnInNotes();
    // Articles and what the reader wrote himself may be long, and have no verses to go to.
    if (!window || hit->note || window->GetBookType() == ebcBibles)
        return;
    const std::vector<std::int32_t> words = m_services.store.sectionHits(m_run, hit->book, hit->section);
    const std::optional<CLMSearchParams> request = m_services.store.request(m_run);
    const bool isForWords = request && request->kind != SearchKind::References; // which aren't known by one of theirs
    if (auto* const own = dynamic_cast<CLMUserBookDoc*>(book)) {
        // The store has the words' places in order of the marks. The bound keeps the index valid
        // when there are fewer of them than marks passed: with three words and m_mark 5, the last
        // one, at index 2, is shown.
        if (isForWords && !words.empty())
            own->ShowWord(words[std::min<std::size_t>(m_mark, words.size() - 1)]);
    } else if (const std::int32_t word = findMarkedWord(*window->GetBook(), {m_run, hit->book, hit->section}, m_mark)) {
        // Where findMarkedWord gives 0, the book stays at the section to which OnSync has brought
        // it.
        window->GoToWord(hit->section, word);
    }
}

QString CLMSearchResultDoc::FindWhereToWrite()
{
    const CLMBookPtr book = m_results.bookAt(m_results.find(m_hit));
    return std::dynamic_pointer_cast<CLMUserBook>(book)
               ? tr("To change it, double-click it in the list, which opens the book.")
               : PageDocument::FindWhereToWrite();
}

/// On the verse in which he has clicked beside the list, else on the hit.
void CLMSearchResultDoc::WriteNote()
{
    // Asked before GoToSource, which may put another document in front and leave this page behind.
    const std::string verse = m_page->GetHitInfo().m_verse;
    GoToSource();
    // Still being in front means that no book was opened, so there is nothing to write the note
    // in.
    if (GetActiveDocument() == this)
        return;
    auto* const book = dynamic_cast<CLMBookDoc*>(GetActiveDocument());
    // The anchor goes to ParseAnchor without its "#", along with the section of the hit. If it
    // names no section, the book stays at the hit.
    if (book && book->GetBookType() == ebcBibles && verse.starts_with('#'))
        if (const auto section = book->GetBook()->GetStructure()->ParseAnchor(verse.substr(1), m_hit.section))
            book->GoToSection(*section);
    CLMBookDoc::WriteNoteFrom(this);
}

void CLMSearchResultDoc::DeleteRow(const QModelIndex& row)
{
    if (!m_isFinished || !row.isValid())
        return;
    // Empty for the row of a book, which takes the other way below.
    const std::optional<ResultHit> hit = m_results.hitAt(row);
    const auto remove = [this](const ResultHit& gone) {
        m_services.store.RemoveSectionHit(m_run, gone.note ? BookId() : gone.book,
                                          gone.note ? gone.note : gone.section);
    };
    // Set before ShowNothingFound, which tells by it that hits were deleted. With m_isKept false
    // again, the next study view entry keeps the changed results.
    m_isModified = true;
    m_isKept = false;
    if (hit) {
        remove(*hit);
        m_results.removeHit(row);
    } else {
        // Notes in this row are stored under the empty id, so removing the book's hits wouldn't
        // reach them. They are taken out one by one, and the row itself goes last, since its
        // children are read here.
        for (int i = 0; i < m_results.rowCount(row); ++i)
            if (const auto note = *m_results.hitAt(m_results.index(i, 0, row)); note.note)
                remove(note);
        if (const BookId book = m_results.bookIdAt(row); m_services.store.GetHits(m_run, book))
            m_services.store.RemoveBookHits(m_run, book);
        m_results.removeBook(row);
    }
    if (!m_results.hitCount())
        ShowNothingFound();
    RefreshCommands();
}

// --- What becomes of the results

/// Books that have been replaced since, for instance.
bool CLMSearchResultDoc::HasUnsearched() const
{
    const auto hasProblem = [this](int row) { return !m_results.problemAt(m_results.index(row, 0)).isEmpty(); };
    return std::ranges::any_of(std::views::iota(0, m_results.rowCount()), hasProblem);
}

bool CLMSearchResultDoc::IsUnsaved() const
{
    // Books that couldn't be searched count as something to save too, as they can be searched
    // again later.
    return (m_results.hitCount() > 0 || HasUnsearched()) && !m_services.store.HasSavedResult(m_run);
}

/// A search that was never saved and has nothing left would leave nothing behind.
bool CLMSearchResultDoc::CanSave() const
{
    // The second half lets a saved search be saved again after its last hit was deleted, when
    // IsUnsaved says no.
    return IsUnsaved() || (m_isModified && m_services.store.HasSavedResult(m_run));
}

bool CLMSearchResultDoc::SaveResults()
{
    // After a failure the results still count as modified. CanClose passes the false on, and the
    // window stays open.
    if (!m_services.store.SaveResult(m_run))
        return false;
    m_isModified = false;
    RefreshCommands();
    return true;
}

void CLMSearchResultDoc::AskAndSave()
{
    // Yes writes over what is saved. No goes on under a new run number, which SetRun makes the
    // list and the title follow before SaveResults uses it. Closing the question in another way
    // saves nothing.
    if (m_services.store.HasSavedResult(m_run)) {
        const int answer = ShowAppTaskDialog(m_window, QStringLiteral("OverwriteSearchResults"));
        if (answer != idYes && answer != idNo)
            return;
        if (answer == idNo)
            SetRun(m_services.store.ReRegisterRun(m_run));
    }
    if (SaveResults())
        sayInStatusBar(*MainWindow::get(), tr("The results are saved in \"Saved Searches\"."));
}

bool CLMSearchResultDoc::CanClose()
{
    // Asks just about changes to a search that is saved. Results that were never saved are given
    // up without a question.
    if (!m_isModified || !m_services.store.HasSavedResult(m_run))
        return true;
    // Brings the window forward, so that the reader sees which results the question is about.
    MainWindow::get()->documents().activate(this);
    switch (ShowAppTaskDialog(m_window, QStringLiteral("SearchResultsSaveChanges"))) {
    case idYes:
        return SaveResults();
    case idNo:
        return true;
    default:
        return false;
    }
}

std::optional<CLMStudyViewEntry> CLMSearchResultDoc::CreateStudyViewEntry() const
{
    const bool isSaved = m_services.store.HasSavedResult(m_run);
    if (!m_awaited.empty()) {
        std::optional<CLMStudyViewEntry> entry = PageDocument::CreateStudyViewEntry();
        entry->m_strURL = m_awaited;
        return entry;
    }
    // No entry while the search is running, nor for one that was never saved and has nothing left.
    if (!m_isFinished || (!isSaved && !IsUnsaved()))
        return std::nullopt;
    // Once: when that fails, the user knows why.
    if ((!isSaved || m_isModified) && !std::exchange(m_isKept, true))
        m_services.store.KeepResult(m_run);
    return PageDocument::CreateStudyViewEntry();
}

/// What was found, and not how: the sheet will lie among others.
QString CLMSearchResultDoc::GetPaperTitle() const
{
    const QModelIndex hit = m_results.find(m_hit);
    if (!hit.isValid())
        return PageDocument::GetPaperTitle();
    const CLMBookPtr book = m_results.bookAt(hit);
    const QString title = hit.data().toString();
    // The page's name needs the structure of the book. Without the book, the text of the row has
    // to do.
    return m_hit.note ? tr("Annotation on %1").arg(title)
           : book     ? GetPageName(*book->GetStructure(), m_hit.section)
                      : title;
}

/// The book of the hit that is shown.
QString CLMSearchResultDoc::GetPaperSource() const
{
    const QModelIndex hit = m_results.find(m_hit);
    return hit.isValid() ? m_results.titleAt(hit.parent()) : GetTitle();
}

void CLMSearchResultDoc::SendResults(int task)
{
    CProgressWnd progress(MainWindow::get(), tr("Generating Content"));
    const CLMMemBufPtr page = makeResultsPage(m_results, m_caption, m_services.notes, progress);
    if (!page)
        return;
    // Shared with the queue, because printing returns from here without waiting for the task.
    const auto sent = std::make_shared<CLMMSHtmlTask>(CLMMSHtmlTask::Kind(task), page);
    m_services.pages.Enqueue(sent);
    if (task != CLMMSHtmlTask::taskCopy)
        return;
    // Copying waits under the same progress window, so that the message comes when the text can
    // really be pasted.
    m_services.pages.Wait(*sent, progress, tr("Making the text ready for other programs"));
    if (sent->m_state == CLMMSHtmlTask::done)
        sayInStatusBar(*MainWindow::get(), tr("The results are copied."));
}

bool CLMSearchResultDoc::CanSearchWithin() const
{
    // The commands ask this before SearchWithin runs, which therefore takes the request for
    // granted.
    const std::optional<CLMSearchParams> request = m_services.store.request(m_run);
    return request && m_results.hitCount() > 0 && request->origin != SearchOrigin::NoteDialog &&
           request->origin != SearchOrigin::PreviewDialog;
}

void CLMSearchResultDoc::SearchWithin()
{
    m_services.store.Finish(); // by its number, the form finds what was asked
    const std::optional<CLMSearchParams> request = m_services.store.request(m_run);
    const auto run = [&](SearchForm&& form) {
        const QString& query = request->GetSearchString();
        // A search for faith within grace is passed on as faith" in "grace, and the outer
        // quotation marks are left to the form. Both texts go in with one call of arg, so that a
        // "%2" in the query isn't taken for a place to fill.
        form.LookWithin(request->within.isEmpty() ? query : tr("%1\" in \"%2").arg(query, request->within));
        // The run goes along, so that the new search looks through its hits and not through whole
        // books.
        if (form.exec() == QDialog::Accepted)
            LM::services().m_query->RunSearch(form.GetSearchParams(), m_run);
    };
    if (request->origin == SearchOrigin::SubjectDialog)
        run(CLMSimplSubjScriptureSearchInFoundDlg(m_window, m_services, request->id));
    else if (request->origin == SearchOrigin::GreekDialog)
        run(CLMGreekSearchInFoundDialog(m_window, m_services, request->id));
    else
        run(CLMSearchInFoundDialog(m_window, m_services, request->id));
}

/// What a search looked through that was within another is kept by nobody.
bool CLMSearchResultDoc::CanSearchAgain() const
{
    const std::optional<CLMSearchParams> request = m_services.store.request(m_run);
    return m_isFinished && request && request->within.isEmpty();
}

/// In the editions of today, each of them once.
void CLMSearchResultDoc::SearchAgain()
{
    CLMSearchParams request = m_services.store.request(m_run).value_or(CLMSearchParams());
    for (std::vector<BookId>* const books : {&request.books, &request.bibles}) {
        // The list is emptied while its old content is gone through, and filled again in the same
        // order. If the library now finds book 7 for both 5 and 7, just one 7 remains. An id that
        // it doesn't find is kept as it is.
        for (const BookId id : std::exchange(*books, {})) {
            const LMLibrary::BookPtr present = m_services.library.FindBook(id);
            const BookId edition = present ? BookId(present->BOOKID) : id;
            if (!std::ranges::count(*books, edition))
                books->push_back(edition);
        }
    }
    if (request.origin == SearchOrigin::Dialog)
        request.origin = SearchOrigin::ReadingView; // "Search Books" goes on with what was chosen there
    LM::services().m_query->RunSearch(request);
}

// --- Menus

/// Who finds nothing, or searches again at once, means the same books.
std::vector<BookId> CLMSearchResultDoc::GetSearchedBooks() const
{
    // The book of the shown hit goes before those of the request. If the request names none, the
    // base class decides.
    if (m_hit.book)
        return {m_hit.book};
    const std::vector<BookId> books = m_services.store.request(m_run).value_or(CLMSearchParams()).books;
    return books.empty() ? PageDocument::GetSearchedBooks() : books;
}

bool CLMSearchResultDoc::ShowsNotes() const
{
    return m_services.store.request(m_run).value_or(CLMSearchParams()).origin == SearchOrigin::NoteDialog;
}

bool CLMSearchResultDoc::BuildContextMenu(QMenu& menu)
{
    addWordCommands(menu, *m_page, {searchForCommand, pronounceWordCommand, quickDefineWordCommand, webDefineCommand});
    addCommands(menu, {0, copyCommand, selectAllCommand, 0, sendDocumentCommand, printCommand});
    return true;
}

bool CLMSearchResultDoc::BuildTaskMenu(QMenu& menu)
{
    addTasks(menu, tr("View Tasks"),
             {goToSourceCommand, searchWithinCommand, 0, saveResultsCommand, copyResultsCommand, printResultsCommand, 0,
              selectAllCommand, copyCommand, printCommand});
    addPageTasks(menu, *m_page, false);
    return true;
}

void CLMSearchResultDoc::ShowRowMenu(const QPoint& position)
{
    // Persistent, because books may be added while the menu is open, and the action has to delete
    // the row that was clicked. Beside the rows it is invalid, and the menu comes without that
    // action.
    const QPersistentModelIndex row = m_list->indexAt(position);
    ShowMenu(m_list->viewport()->mapToGlobal(position), [&](QMenu& menu) {
        if (row.isValid()) {
            const QString text = m_results.hitAt(row) ? tr("Delete Item") : tr("Delete Book");
            menu.addAction(text, this, [this, row] { DeleteRow(row); })->setEnabled(m_isFinished);
        }
        menu.addAction(tr("Search Again"), this, &CLMSearchResultDoc::SearchAgain)->setEnabled(CanSearchAgain());
        addCommands(menu, {0, goToSourceCommand, searchWithinCommand, 0, saveResultsCommand, copyResultsCommand,
                           printResultsCommand, 0});
        menu.addAction(tr("Expand All"), m_list, &QTreeView::expandAll);
        menu.addAction(tr("Collapse All"), m_list, &QTreeView::collapseAll);
        return true;
    });
}
