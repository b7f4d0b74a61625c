/*
 * Joins the search dialogs, the windows with results and the runner to the main window. A command
 * opens a form, and an accepted form hands its parameters to the program's query service. Searches
 * is registered there as a provider: its RunSearch opens a results window, starts the run and
 * gives the window the key to follow. addSearch sets all this up once for a window, and the
 * Searches object it creates owns the runner and the services that the commands, the pane and the
 * results windows refer to.
 */
#include "searchui/Search.h"

#include "books/DefaultBooks.h"
#include "core/GlobalObjects.h"
#include "kit/Help.h"
#include "kit/Icons.h"
#include "kit/StatusBar.h"
#include "kit/TaskDialog.h"
#include "libraryui/LibMan.h"
#include "searchui/GreekSearchDialog.h"
#include "searchui/LibrarySearchDialog.h"
#include "searchui/NoteSearchDialog.h"
#include "searchui/SearchDialog.h"
#include "searchui/SearchPane.h"
#include "searchui/SearchResultDoc.h"
#include "searchui/SubjectSearchDialog.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "shell/UIEvents.h"
#include "userdata/AnnotationStore.h"

#include <QTimer>

namespace lm
{

namespace
{

// The results window is registered and opened under this same name, so both uses must agree.
constexpr char resultsName[] = "search.lanternist";
constexpr int notesHelp = 517;
constexpr int startTime = 3'000; // after which the program rests, in milliseconds

// Blocks until the form is closed. The parameters are read afterwards, while the form still
// exists; a cancelled form starts nothing.
void run(SearchForm& form)
{
    if (form.exec() == QDialog::Accepted)
        LM::services().m_query->RunSearch(form.GetSearchParams());
}

// For forms made in the call itself, which live until it returns. Inside, the parameter has a name
// and so counts as an lvalue: the call goes to the overload above and not back to this one.
void run(SearchForm&& form)
{
    run(form);
}

/// Runs the searches of the whole program for as long as the main window is there.
class Searches : public QObject, public LMUI::CUISearchDocumentProvider
{
public:
    // The window is the parent and deletes this object, so nobody else may. The query service
    // keeps being used in the destructor and must therefore outlive the window.
    Searches(MainWindow& window, LM::CLMGlobalObjects& services)
        : QObject(&window)
        , m_program(services)
        , m_runner(*services.m_bookCache, *services.m_bookMap, *services.m_searches,
                   services.m_paths.GetThesaurusFile())
        , m_services{*services.m_searches, m_runner,
                     *services.m_library,  *services.m_bookCache,
                     *services.m_bookMap,  *services.m_annotations,
                     *services.m_htmlQueue}
    {
        services.m_query->RegisterProvider(this);
        // The key of the run is dropped: the status bar shows whichever run reported last.
        connect(&m_runner, &SearchRunner::progress, this,
                [this](RunKey, float percent, const QString& text) { showProgress(percent, text); });
        connect(&m_runner, &SearchRunner::finished, this, &Searches::hideProgress);
        // endWith casts the document, so the signal has to come while the document is still whole.
        connect(&window.documents(), &Documents::closed, this, &Searches::endWith);
        // With this object as its context, the timer does nothing if the window has gone before it
        // fires. Only a book that is being read then is prepared, and only if it has an id.
        QTimer::singleShot(startTime, this, [this, &window] {
            const CLMDocBase* const reading = window.documents().active();
            if (reading && reading->GetDocumentKind() == dtBook && reading->GetBookId())
                m_runner.prepare(*reading->GetBookId());
        });
    }
    // Without this, the query service would be left with a pointer to a destroyed provider.
    ~Searches() override { m_program.m_query->UnregisterProvider(this); }

    const SearchServices& services() const { return m_services; }

    CLMDocBase* RunSearch(const CLMSearchParams& request, RunKey within) override
    {
        // The window comes before the run: if it can't be opened, the result is null and no run
        // has been started that nobody could follow or stop.
        auto* const document = dynamic_cast<CLMSearchResultDoc*>(OpenDocumentFile(resultsName));
        if (!document)
            return nullptr;
        // A search from the note dialog covers the notes alone; the run to search within has no
        // effect on it.
        const bool isForNotes = request.origin == SearchOrigin::NoteDialog;
        document->FollowRun(isForNotes ? m_runner.searchNotes(request, m_services.notes)
                                       : m_runner.start(request, within));
        return document;
    }

    void AskForSearch(const QString& words) override
    {
        // The window isn't kept as a member, hence the global one as the parent. The words are
        // filled in before the form is shown, and the user can still change them or cancel.
        CLMSearchDialog form(MainWindow::get(), m_services);
        form.LookFor(words);
        run(form);
    }

private:
    /// A search ends with its window.
    void endWith(CLMDocBase* document)
    {
        // Every document that closes comes through here; for other kinds the cast gives null and
        // nothing is stopped.
        if (const auto* const search = dynamic_cast<const CLMSearchResultDoc*>(document)) {
            m_runner.stop(search->GetRun());
            hideProgress();
        }
    }

    // Asked for anew at each use, since it can be null; the callers then show nothing.
    ILMStatusBar* statusBar() const { return m_program.m_events->GetProgressHost(); }

    void showProgress(float percent, const QString& text)
    {
        if (ILMStatusBar* const bar = statusBar()) {
            bar->ShowProgress();
            bar->ShowAnimation();
            bar->SetProgress(percent);
            bar->SetText(text.toStdString());
        }
    }

    void hideProgress()
    {
        if (ILMStatusBar* const bar = statusBar()) {
            bar->HideProgress();
            bar->HideAnimation();
            bar->SetText(tr("Ready").toStdString());
        }
    }

    LM::CLMGlobalObjects& m_program;
    // Members are built in the order of their declaration, whatever the constructor's list says.
    // The services below are given the runner, so it has to stay above them.
    SearchRunner m_runner;
    SearchServices m_services;
};

void searchNotes(MainWindow& window, const SearchServices& services)
{
    // With no notes in any book the form would have nothing to search, so a message takes its
    // place.
    if (!services.notes.GetNotedBooks().empty())
        run(CLMSearchAnnotationDialog(&window, services));
    else if (ShowAppTaskDialog(&window, QStringLiteral("NoBooksWithAnnotation")) == idHelp)
        ShowHelpTopic(&window, notesHelp);
}

void searchSubjects(MainWindow& window, const SearchServices& services)
{
    if (!CLMSimplSubjScriptureSearchDlg::GetBooks(services.library).empty())
        return run(CLMSimplSubjScriptureSearchDlg(&window, services));
    ShowMessageTaskDialog(&window, MainWindow::tr("Add a topical book to your library, and start the search again."),
                          MainWindow::tr("There is no book that lists passages by subject"), OkButton,
                          TaskIcon::information);
}

void searchGreek(MainWindow& window, const SearchServices& services)
{
    if (FindTaggedGreekNewTestament(services.library))
        return run(CLMGreekSearchDialog(&window, services));
    // Called with the target of a link in the message. Only this one target, in upper or lower
    // case, does something: it runs the command for downloading books.
    const auto download = [&window](const QString& target) {
        if (target.compare(QLatin1String("downloadlibrary"), Qt::CaseInsensitive) == 0)
            window.commands().run(downloadBooksCommand);
    };
    if (ShowAppTaskDialog(&window, QStringLiteral("TGNTNotFound"), download) == idHelp)
        ShowHelpContents(&window);
}

void searchLibrary(MainWindow& window)
{
    // findChild sees only widgets that already exist below the window, so the pane is shown first.
    // If there is still no CLMLibMan, the dialog is left out. It searches the list of books and
    // not their texts, so it doesn't go through run().
    window.showPane(libraryPane);
    if (auto* const library = window.findChild<CLMLibMan*>())
        CLMSearchLibraryDlg(&window, *library).exec();
}

// The actions hold references to the window and the services and use them long after this function
// has returned. Both must live as long as the commands can be run.
void addCommands(Commands& commands, const SearchServices& services, MainWindow& window)
{
    // A free function has no tr() of its own; this one looks the texts up among those of the main
    // window.
    const auto tr = [](const char* text) { return MainWindow::tr(text); };
    commands.add(searchBooksCommand, icon("search"), tr("Search Books..."),
                 {[&] { run(CLMSearchDialog(&window, services)); }}, Qt::CTRL | Qt::SHIFT | Qt::Key_F);
    commands.add(greekSearchCommand, icon("greek-search"), tr("Analytical Greek Search..."),
                 {[&] { searchGreek(window, services); }});
    commands.add(searchNotesCommand, icon("search-notes"), tr("Search Annotations..."),
                 {[&] { searchNotes(window, services); }});
    commands.add(subjectSearchCommand, icon("topics"), tr("Subject Scripture Search..."),
                 {[&] { searchSubjects(window, services); }});
    commands.add(findBookCommand, icon("find-book"), tr("Search Library..."), {[&] { searchLibrary(window); }});
    // Answered by the windows with results.
    commands.add(saveResultsCommand, icon("save-results"), tr("Save Search Results"));
    commands.add(copyResultsCommand, icon("copy-results"), tr("Copy Search Results"));
    commands.add(printResultsCommand, icon("print-results"), tr("Print Search Results"));
    commands.add(goToSourceCommand, icon("source"), tr("Go To Source"));
    commands.add(searchWithinCommand, icon("search"), tr("Search In Search Results"));
}

} // namespace

void addSearch(MainWindow& window)
{
    // Not a leak: the window is the parent and deletes it. The services are a member of this
    // object, so the references to them in the functions below stay valid just as long.
    const auto* const searches = new Searches(window, LM::services());
    const SearchServices& services = searches->services();
    window.documents().add({.type = dtSearchResults,
                            .name = resultsName,
                            .title = MainWindow::tr("Search Results"),
                            .icon = icon("search"),
                            .severalWindows = true,
                            .create = [&services] { return std::make_unique<CLMSearchResultDoc>(services); }});
    window.addPane({.id = searchPane,
                    .title = MainWindow::tr("Search"),
                    .icon = icon("saved-searches"),
                    .create = [&services] { return new CLMSearchPane(services); },
                    .commands = {savedSearchesCommand, searchesBox}});
    // Beside the other searches, "Search" wouldn't say which one it is.
    window.commands().action(savedSearchesCommand)->setText(MainWindow::tr("Saved Searches"));
    addCommands(window.commands(), services, window);
}

bool saveSearches(MainWindow& window)
{
    // The order of the tests matters: a document of another kind agrees at once, and so does a
    // window with nothing unsaved. SaveResults is called only for the rest, and if it returns
    // false the answer for the whole window is false.
    return window.documents().allAgree([](CLMDocBase& document) {
        auto* const search = dynamic_cast<CLMSearchResultDoc*>(&document);
        return !search || !search->IsUnsaved() || search->SaveResults();
    });
}

} // namespace lm
