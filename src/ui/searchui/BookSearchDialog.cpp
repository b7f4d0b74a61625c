/*
 * Searches one book with a runner of its own and hands back the chosen section as HTML. Search
 * starts a run and keeps its key in m_run; ShowResults fills the list when that run has finished,
 * and ShowHit displays a hit and enables Insert. Closing takes two steps: accept queues a task
 * that prepares the HTML, and Finish looks at it repeatedly until it is done, then stores the text
 * and closes the dialog.
 */
#include "searchui/BookSearchDialog.h"

#include "core/GlobalObjects.h"
#include "kit/Theme.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "searchui/QueryReading.h"
#include "searchui/SearchResultView.h"
#include "searchui/SearchServices.h"
#include "searchui/SearchTextView.h"
#include "views/BookSearch.h"
#include "web/OfflineDocument.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QPushButton>
#include <QSplitter>
#include <QTimer>

using namespace lm;

namespace
{

constexpr int helpTopic = 451;
constexpr QSize firstSize{860, 620};
constexpr int listWidth = 280;
constexpr int nextLook = 20; // in milliseconds

bool isFromThisDialog(const CLMSearchParams& request)
{
    return request.origin == SearchOrigin::PreviewDialog;
}

} // namespace

/// Those of the main window end with it.
struct CLMSTSearchDialog::Searches {
    explicit Searches(LM::CLMGlobalObjects& program)
        : runner(*program.m_bookCache, *program.m_bookMap, *program.m_searches, program.m_paths.GetThesaurusFile())
        , services{*program.m_searches, runner,
                   *program.m_library,  *program.m_bookCache,
                   *program.m_bookMap,  *program.m_annotations,
                   *program.m_htmlQueue}
    {
    }

    // Must stay above services, which is built with it: members are initialised in the order of
    // their declaration.
    SearchRunner runner;
    const SearchServices services;
};

CLMSTSearchDialog::CLMSTSearchDialog(std::shared_ptr<CLMBook> book)
    : CLMSTSearchDialog(std::move(book), std::make_unique<Searches>(LM::services()))
{
}

// The searches come in as an argument because the base class needs their services before any
// member of this class exists. Moving the pointer into m_searches later leaves the object itself
// where it is.
CLMSTSearchDialog::CLMSTSearchDialog(std::shared_ptr<CLMBook> book, std::unique_ptr<Searches> searches)
    : SearchForm(nullptr, searches->services, tr("Search"), QStringLiteral("search"))
    , m_book(std::move(book))
    , m_searches(std::move(searches))
{
    SetMainInstruction(tr("Search in %1").arg(QString::fromStdString(m_book->GetInformation()->GetTitle())));
    AddQuery(*form());
    MakeOptions();
    MakeResults();

    m_insert = addButton(tr("&Insert"), Accepted);
    // An auto-default button would take over the Enter key when it has the focus; so Enter stays
    // with Search.
    m_insert->setAutoDefault(false);
    m_insert->setEnabled(false);
    addButton(tr("Close"), Rejected)->setAutoDefault(false);
    setHelpTopic(helpTopic);

    LoadHistory(isFromThisDialog);
    FollowSearchType();
    ShowReading();
    m_query->setFocus();
    resize(firstSize);
}

// Defined here because Searches is incomplete in the header, and unique_ptr needs the full type to
// delete it.
CLMSTSearchDialog::~CLMSTSearchDialog() = default;

void CLMSTSearchDialog::MakeOptions()
{
    m_type = makeChoice({tr("Text Expression"), tr("Phrase"), tr("Verse Reference"), tr("Text in Titles")});
    form()->addRow(makeLabel(tr("Search &Type:"), m_type), m_type);
    auto* const options = new QHBoxLayout;
    options->setSpacing(look::margin);
    QCheckBox* const matchCase = MakeOption(&CLMSearchParams::caseSensitive);
    options->addWidget(matchCase);
    options->addWidget(MakeOption(&CLMSearchParams::wordForms));
    options->addWidget(MakeOption(&CLMSearchParams::synonyms));
    options->addWidget(MakeOption(&CLMSearchParams::jesusWords));
    options->addStretch(1);
    auto* const search = new QPushButton(tr("&Search"));
    search->setDefault(true);
    connect(search, &QPushButton::clicked, this, &CLMSTSearchDialog::Search);
    options->addWidget(search);
    form()->addRow(QString(), options);
    connect(m_type, &QComboBox::currentIndexChanged, this, &CLMSTSearchDialog::FollowSearchType);
    connect(matchCase, &QCheckBox::toggled, this, &CLMSTSearchDialog::FollowSearchType);
}

void CLMSTSearchDialog::MakeResults()
{
    m_results = new ResultModel(m_services.books, m_services.library, m_services.notes, this);
    m_list = new CLMSearchResultView(*m_results);
    m_page = new CLMSearchTextView;
    auto* const panes = new QSplitter;
    panes->setChildrenCollapsible(false);
    panes->addWidget(m_list);
    panes->addWidget(m_page);
    panes->setStretchFactor(1, 1);
    panes->setSizes({listWidth, firstSize.width() - listWidth});
    body()->addWidget(panes, 1);

    connect(&m_searches->runner, &SearchRunner::finished, this, &CLMSTSearchDialog::ShowResults);
    connect(m_list, &CLMSearchResultView::hitChosen, this, [this](const ResultHit& hit) { ShowHit(hit.section); });
    // Insert is enabled only while a hit has been shown for the current search; accept still
    // checks that a hit is selected.
    connect(m_list, &QAbstractItemView::doubleClicked, this, [this] {
        if (m_insert->isEnabled())
            accept();
    });
}

void CLMSTSearchDialog::Restore(const CLMSearchParams& request)
{
    // A kind without an entry becomes the last one: with four entries, a kind of 5 gives index 3.
    m_type->setCurrentIndex(std::min(int(request.kind), m_type->count() - 1));
    SearchForm::Restore(request);
    FollowSearchType();
}

void CLMSTSearchDialog::FollowSearchType()
{
    AllowOptions(SearchKind(m_type->currentIndex()));
    // Comes after AllowOptions so that its refusal stands, whatever the search type permits.
    if (m_book->GetInformation()->GetCategory() != ebcBibles)
        AllowOption(&CLMSearchParams::jesusWords, false);
}

void CLMSTSearchDialog::FillIn(CLMSearchParams& request) const
{
    // Begins with a fresh request, so nothing from the previous search remains. The base class
    // fills in its part last, as this assignment would wipe it out.
    request = CLMSearchParams(wholeBible);
    request.origin = SearchOrigin::PreviewDialog;
    request.kind = SearchKind(m_type->currentIndex());
    SearchForm::FillIn(request);
}

void CLMSTSearchDialog::Search()
{
    FillIn(m_request);
    // Set after FillIn, which replaces the whole request, books included.
    m_request.books = {m_book->GetInformation()->GetBookId()};
    if (RefuseRequest())
        return;
    EnterRequest();
    // The earlier run is stopped before its key is overwritten, and Insert waits until a hit of
    // the new run is shown.
    m_searches->runner.stop(m_run);
    m_insert->setEnabled(false);
    m_run = m_searches->runner.start(m_request);
}

void CLMSTSearchDialog::ShowResults(RunKey run)
{
    // A run that was replaced may still report its end; its hits must not appear under the newer
    // request.
    if (run != m_run)
        return;
    // The rows move up after each removal, so taking the first one until none is left empties the
    // list.
    while (m_results->rowCount())
        m_results->removeBook(m_results->index(0, 0));
    m_results->follow(m_services.store, run);
    if (const BookHitsPtr hits = m_services.store.GetHits(run, m_request.books.front()))
        m_results->addBook(*hits, m_request);
    m_list->expandAll();
    if (m_results->hitCount())
        m_list->SelectFirstHit();
    else
        m_page->ShowMessage(tr("Nothing found"), adviseAfter(m_request, m_services.library, m_services.books));
}

void CLMSTSearchDialog::ShowHit(std::int32_t section)
{
    const BookId book = m_request.books.front();
    const auto structure = m_book->GetStructure();
    // The page starts at the first section of its range, which needn't be the hit. For section 42
    // in a range that begins at 40, the page address names 40 and the anchor leads to 42.
    m_page->ShowHit(MakeSearchUrl(m_run, book, section), structure->GetAnchor(section),
                    MakeSearchUrl(m_run, book, structure->GetPageRange(section).first));
    m_insert->setEnabled(true);
}

void CLMSTSearchDialog::accept()
{
    const std::optional<ResultHit> hit = m_list->GetCurrentHit();
    // A pending m_task also serves as the sign of being busy, so pressing Insert twice doesn't
    // queue the text twice.
    if (!hit || m_task)
        return;
    m_section = hit->section;
    CLMBookLocation place(hit->book, hit->section);
    place.SetContent(std::make_shared<CLMSimpleContent>());
    const CLMMemBufPtr text = m_book->GetContent(place, {.withHead = true, .withTail = true});
    // Nothing has been queued yet, so the dialog stays open and Insert can be tried again.
    if (!text)
        return;
    // As the browser has it, since the reader's colours may go along.
    m_task = std::make_shared<CLMMSHtmlTask>(CLMMSHtmlTask::taskBodyHtml, text);
    m_services.pages.Enqueue(m_task);
    Finish();
}

void CLMSTSearchDialog::Finish()
{
    if (m_task->m_state == CLMMSHtmlTask::waiting) {
        // Looks again after 20 milliseconds by timer instead of blocking, so the dialog keeps
        // responding. With this dialog as the receiver, the call is dropped if the dialog is
        // destroyed first.
        QTimer::singleShot(nextLook, this, &CLMSTSearchDialog::Finish);
        return;
    }
    // Clears m_task for success and failure alike, so that accept works again after an error. The
    // local pointer keeps the task alive while its text is read.
    const std::shared_ptr<CLMMSHtmlTask> task = std::exchange(m_task, nullptr);
    if (task->m_state == CLMMSHtmlTask::failed)
        return m_page->ShowMessage(tr("The text could not be inserted"), tr("Choose the place again."));
    // Stored before the base class accepts, so the result is there when the caller learns that the
    // dialog has closed.
    m_html = QStringLiteral("<body>") + QString::fromStdString(task->m_text) + QStringLiteral("</body>");
    SearchForm::accept();
}
