/*
 * Joins a tree of annotations and an editor for the chosen one into a single document. A choice in
 * the tree reaches ShowNote, which fills the editor, remembers the note in m_shown and refreshes
 * the commands that depend on it. Locations from other windows and a reopened store go the same
 * way, but first move the tree to the note, since ShowNote takes the title from the tree's current
 * item. In the other direction, OpenSource leads from a note to its place in the book.
 */
#include "views/AnnotLibDoc.h"

#include "core/GlobalObjects.h"
#include "kit/SlippedKeys.h"
#include "libraryui/AnnotLibTree.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "shell/SyncObject.h"
#include "shell/UIEvents.h"
#include "views/BookDoc.h"
#include "views/ContentsWindow.h"
#include "views/HtmlEditorPane.h"
#include "views/Links.h"
#include "views/Menus.h"

#include <QToolBar>

using LM::services;
using namespace lm;

namespace
{

constexpr int leastTreeWidth = 150;

// Tells the contents window where its notes are, so that it can hand the keys to the editor and
// ask whether they are there.
class NotesWindow : public ContentsWindow
{
public:
    NotesWindow(CLMAnnotLibTree* tree, CLMHtmlEditorPane* note)
        : ContentsWindow(tree, note)
        , m_note(*note)
    {
    }

    void GoOnInNotes() override { giveKeys(m_note); }
    // focusWidget() is the child that would get the keys when the window is active, so the answer
    // doesn't change while the reader is in another window. Without such a child it is false.
    bool IsReaderInNotes() const override { return m_note.isAncestorOf(focusWidget()); }

private:
    CLMHtmlEditorPane& m_note;
};

} // namespace

// The constructors hand on to each other because the base class needs the finished window and the
// editor's page, and the window in turn needs the tree and the editor.
CLMAnnotLibDoc::CLMAnnotLibDoc()
    : CLMAnnotLibDoc(new CLMAnnotLibTree(*services().m_annotations, *services().m_library, *services().m_bookCache),
                     new CLMHtmlEditorPane(*services().m_notes, *services().m_annotations))
{
}

CLMAnnotLibDoc::CLMAnnotLibDoc(CLMAnnotLibTree* tree, CLMHtmlEditorPane* note)
    : CLMAnnotLibDoc(tree, note, new NotesWindow(tree, note))
{
}

CLMAnnotLibDoc::CLMAnnotLibDoc(CLMAnnotLibTree* tree, CLMHtmlEditorPane* note, ContentsWindow* window)
    : PageDocument(window, note->GetPage())
    , m_tree(tree)
    , m_note(note)
    , m_window(window)
{
    window->SetLeastContentsWidth(leastTreeWidth);
    window->BeginInContents(); // there is no text before an annotation is chosen
    AddTreeCommands();
    for (const auto& [id, command] : note->GetEditor()->GetCommands())
        AddCommand(id, command);
    fillToolBar(*window->toolBar(), *this,
                {previousChapterCommand, 0, previousSectionCommand, nextSectionCommand, 0, nextChapterCommand, 0,
                 toggleContentsCommand, sourceBookCommand});

    // Tree and document are the receivers here, so Qt drops the connections to the longer-lived
    // services when either is destroyed.
    connect(tree, &CLMAnnotLibTree::noteSelected, this, &CLMAnnotLibDoc::ShowNote);
    connect(tree, &CLMAnnotLibTree::writingWanted, this, [note] { giveKeys(*note); });
    connect(note->GetEditor(), &HtmlEditor::escaped, tree,
            [tree] { tree->setFocus(Qt::TabFocusReason); }); // letters look for names again
    connect(tree, &CLMAnnotLibTree::sourceWanted, this, &CLMAnnotLibDoc::OpenSource);
    connect(services().m_events.get(), &LMUI::CEventsManager::libraryChanged, tree, &CLMAnnotLibTree::NameBooks);
    connect(note->GetPage(), &CLMHtmlView::linkClicked, this,
            [this](const QString& address) { OpenLinkFromBookView(this, GetLinkTarget(address)); });
    connect(services().m_annotations.get(), &CLMAnnotationStore::opened, this, &CLMAnnotLibDoc::ShowNoteAgain);
    // The id -1 stands for no note, here as in GetURL: the editor starts empty and the commands
    // that need a note are disabled.
    ShowNote(-1);
}

// The commands for chapters and sections get a meaning of their own here: a chapter is a book in
// the tree, a section is a note.
void CLMAnnotLibDoc::AddTreeCommands()
{
    const auto step = [this](void (CLMAnnotLibTree::*go)()) {
        return Command{.run = [tree = m_tree, go] { (tree->*go)(); },
                       .isEnabled = [this] { return m_tree->HasSelection(); }};
    };
    AddCommand(previousChapterCommand, step(&CLMAnnotLibTree::GoToPreviousBook));
    AddCommand(nextChapterCommand, step(&CLMAnnotLibTree::GoToNextBook));
    AddCommand(previousSectionCommand, step(&CLMAnnotLibTree::GoToPreviousNote));
    AddCommand(nextSectionCommand, step(&CLMAnnotLibTree::GoToNextNote));
    // Needs a selected note, while the steps above are content with any selection.
    AddCommand(sourceBookCommand, {.run = [this] { m_tree->OpenSelectedNote(); },
                                   .isEnabled = [this] { return m_tree->GetSelectedNote().has_value(); }});
    // The key that leads into a note beside a book, and out of it.
    AddCommand(addNoteCommand,
               {.run = [this] { giveKeys(m_note->GetEditor()->HasKeys() ? static_cast<QWidget&>(*m_tree) : *m_note); },
                .isEnabled = [this] { return m_shown.has_value(); }});
    AddCommand(toggleContentsCommand, {.run = [this] { m_window->SetTOCVisible(!m_window->IsTOCVisible()); },
                                       .isChecked = [this] { return m_window->IsTOCVisible(); }});
}

void CLMAnnotLibDoc::ShowNote(std::int32_t id)
{
    const std::optional<CLMNote> note = services().m_annotations->GetNote(id);
    const LMLibrary::BookPtr book = note ? services().m_library->FindBook(note->GetBookId()) : nullptr;
    // Only a Bible brings its own verse numbering, named by its translation; other books, and a
    // note whose book isn't found, get the empty name.
    m_note->GetEditor()->SetNumbering(book && book->CATEGORY == ebcBibles ? book->TRANSLATION.toStdString() : "");
    if (note && m_tree->currentItem())
        m_note->SetNote(*note, m_tree->currentItem()->text(0));
    else
        m_note->SetLocation(nullptr, {});
    // Must be set before RefreshCommands, because addNoteCommand is enabled by it.
    m_shown = note;
    m_window->TellOfPlace({});
    RefreshCommands();
}

/// It may have another place, or be gone.
void CLMAnnotLibDoc::ShowNoteAgain()
{
    // m_shown is a copy from before the store was opened again, so the id may have changed. The
    // note is looked up by that copy, and the id found is used from here on.
    const std::optional<CLMNote> note = m_shown ? services().m_annotations->FindAgain(*m_shown) : std::nullopt;
    if (note)
        m_tree->SyncToNote(*note);
    ShowNote(note ? note->GetId() : -1);
}

// Follows only locations that name an existing annotation. For others, and for an empty pointer,
// the cast or the lookup yields nothing and the shown note stays.
void CLMAnnotLibDoc::OnSync(const CLMLocationPtr& location, bool)
{
    const auto* const place = dynamic_cast<const CLMAnnotLibLocation*>(location.get());
    const auto note = place ? services().m_annotations->GetNote(place->GetNoteId()) : std::nullopt;
    if (!note)
        return;
    m_tree->SyncToNote(*note);
    ShowNote(note->GetId());
}

std::string CLMAnnotLibDoc::GetURL() const
{
    const std::optional<CLMNote> note = m_tree->GetSelectedNote();
    return MakeAnnotLibUrl(note ? note->GetId() : -1);
}

QString CLMAnnotLibDoc::GetPaperTitle() const
{
    return m_tree->GetSelectedNote() ? m_tree->currentItem()->text(0) : PageDocument::GetPaperTitle();
}

// Opens the book with its notes visible, shows the place, tells the other windows of it and names
// this document as the one the reader came from. The keys go to the notes last, once the book is
// at its place. A document without such a view is still opened, just without notes.
void CLMAnnotLibDoc::OpenSource(const CLMBookLocation& section)
{
    CLMDocBase* const book = OpenBookById(section.GetBookId());
    auto* const notes = FindDocView<CLMLanternistView>(book);
    if (notes)
        notes->SetNotesVisible(true);
    if (!book)
        return;
    const auto place = std::make_shared<CLMBookLocation>(section);
    book->ShowLocation(place);
    services().m_syncObject->SyncLocation(place, book);
    if (auto* const window = dynamic_cast<CLMBookDoc*>(book))
        window->ComeFrom(this);
    if (notes)
        notes->GoOnInNotes();
    SlippedKeys::meanOnce();
}

void CLMAnnotLibDoc::Refresh()
{
    m_note->TakeNewStyles();
}

// The editor alone decides; the tree has no say in whether the window may close.
bool CLMAnnotLibDoc::CanClose()
{
    return m_note->GetEditor()->CanClose();
}

bool CLMAnnotLibDoc::BuildTaskMenu(QMenu& menu)
{
    addTasks(menu, tr("Library"), {libraryCommand, downloadBooksCommand, 0, helpCommand});
    addTasks(menu, tr("Search Tasks"), {searchBooksCommand, findBookCommand});
    return true;
}
