// What the library pane offers for the books that the user makes himself: each kind has commands of its own.

#include "core/GlobalObjects.h"
#include "kit/Icons.h"
#include "libraryui/LibMan.h"
#include "libraryui/LibraryCommands.h"
#include "libraryui/LibraryTree.h"
#include "shell/Document.h"
#include "shell/OpenDocument.h"

using namespace lm;

namespace
{

using Add = void (*)(QWidget*, const LMLibrary::FolderPtr&);
using Change = void (*)(QWidget*, BookId);

// The text is only marked for translation here; addOwnBookCommands translates it when it makes the
// command.
struct AddCommand {
    int id;
    _EBookCategory category;
    const char* icon;
    const char* text;
    Add run;
};
const AddCommand additions[] = {
    {32853, ebcUserBooks, "new-book", QT_TR_NOOP("New User Book..."), NewUserBook},
    {33091, ebcParallelBooks, "parallel", QT_TR_NOOP("New Parallel Book..."), NewParallelBook},
    {32944, ebcRssFeeds, "feed", QT_TR_NOOP("Add RSS Feed..."), AddRssFeed},
    {32960, ebcPdfBooks, "add", QT_TR_NOOP("Add PDF Book..."), AddPdfBook},
    {32959, ebcWebPages, "globe", QT_TR_NOOP("Add Web Page..."),
     [](QWidget* parent, const LMLibrary::FolderPtr& folder) { AddWebPage(parent, {}, {}, folder); }},
    {33045, ebcRssFeeds, "import", QT_TR_NOOP("Import a List of Feeds..."),
     [](QWidget* parent, const LMLibrary::FolderPtr&) { ImportFeeds(parent); }},
};

// A plain function pointer returns nothing here, so functions that answer a bool are wrapped in
// lambdas without captures. A key of zero gives an empty QKeySequence, and the command has no
// shortcut.
struct ChangeCommand {
    int id;
    _EBookCategory category;
    const char* text;
    Change run;
    bool whileOpen = false;
    int key = 0;
};
// F2 stands in two rows. Their categories differ, so the chosen book meets the condition of one of
// them at most.
const ChangeCommand changes[] = {
    {33029, ebcUserBooks, QT_TR_NOOP("Rename User Book..."), RenameUserBook, false, Qt::Key_F2},
    {33093, ebcParallelBooks, QT_TR_NOOP("Edit Parallel Book..."),
     [](QWidget* parent, BookId book) { EditParallelBook(parent, book); }, true},
    {33094, ebcParallelBooks, QT_TR_NOOP("Rename Parallel Book..."),
     [](QWidget* parent, BookId book) { RenameParallelBook(parent, book); }, true, Qt::Key_F2},
    {33035, ebcRssFeeds, QT_TR_NOOP("Edit RSS Feed..."), EditRssFeed},
    {33034, ebcPdfBooks, QT_TR_NOOP("Edit PDF Book..."), EditPdfBook},
    {33036, ebcWebPages, QT_TR_NOOP("Edit Web Page..."), EditWebPage},
};

} // namespace

// Makes one command for each row of both tables. The handlers keep references to the rows, which
// works because the tables have static storage.
void CLMLibMan::addOwnBookCommands()
{
    // Asks the tree anew at each call, so the handlers that copy it follow the current choice and
    // not the one at the time of their making.
    const auto isOf = [this](_EBookCategory category) { return m_tree->categoryOf(m_tree->chosen()) == category; };
    for (const AddCommand& add : additions) {
        // From the tool bar a book can be added wherever the user is in the tree.
        addCommand(add.id, icon(QLatin1String(add.icon)), tr(add.text),
                   {[this, isOf, &add] { add.run(window(), isOf(add.category) ? GetSelectedFolder() : nullptr); }});
    }
    for (const ChangeCommand& change : changes) {
        addCommand(change.id, {}, tr(change.text),
                   {[this, &change] {
                        // Needs a chosen book, which is what the condition below asks for. The
                        // pointer is held while the dialog runs, so the id is still at hand for
                        // the refresh.
                        const LMLibrary::BookPtr book = GetSelectedItem();
                        if (!change.whileOpen && bookIsOpen(*book))
                            return;
                        change.run(window(), book->BOOKID);
                        // The refresh comes whether or not the dialog changed anything, since run
                        // gives no answer.
                        if (CLMDocBase* const document = FindOpenBookDocument(book->BOOKID))
                            document->Refresh();
                    },
                    [this, isOf, &change] { return GetSelectedItem() && isOf(change.category); }},
                   QKeySequence(change.key));
    }
}

// The ids come in the order of the tables, additions first: ebcRssFeeds gives 32944, 33045, 33035.
// A category that is in neither table gives an empty list.
std::vector<int> CLMLibMan::ownBookCommands(_EBookCategory category)
{
    std::vector<int> commands;
    for (const AddCommand& add : additions)
        if (add.category == category)
            commands.push_back(add.id);
    for (const ChangeCommand& change : changes)
        if (change.category == category)
            commands.push_back(change.id);
    return commands;
}
