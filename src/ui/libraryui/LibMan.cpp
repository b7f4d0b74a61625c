/*
 * Shows the library as a tree with a tool bar and a context menu, and carries out what the reader
 * does there with books and folders. Each command is an action with a function to run and a
 * condition, which is asked again for the menu, for a key and before the run. Changes go to the
 * library first; the tree is loaded anew when libraryChanged is emitted or by a direct reload, so
 * items of the tree must not be kept across either. Installing and re-scanning collect their
 * results in one record, which is reported at the end.
 */
#include "libraryui/LibMan.h"

#include "base/FoldDiacritics.h"
#include "base/TextOrder.h"
#include "base/WordMatching.h"
#include "books/BookCache.h"
#include "books/DefaultBooks.h"
#include "core/AppPaths.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "core/UserArchive.h"
#include "kit/CheckListBox.h"
#include "kit/Icons.h"
#include "kit/ProgressWnd.h"
#include "kit/ScreenReader.h"
#include "kit/TaskDialog.h"
#include "kit/Theme.h"
#include "library/Editions.h"
#include "libraryui/BookNames.h"
#include "libraryui/LibraryTree.h"
#include "libraryui/SiteIcons.h"
#include "libraryui/ownbooks/ItemDialogs.h"
#include "libraryui/plans/PlanBranch.h"
#include "pages/BookPages.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "volinstall/LibraryScanner.h"

#include <QKeyEvent>
#include <QMenu>
#include <QRegularExpression>
#include <QToolBar>
#include <QTreeWidgetItemIterator>
#include <QVBoxLayout>

#include <optional>
#include <set>

using namespace lm;

namespace
{

std::string openFoldersEntry()
{
    return MakeUserArchiveName(CLMAppPaths::GetSettingsFolder(), QStringLiteral("library.folders"));
}

/// Numbers of folders are others in a new catalogue.
QString pathOf(const QTreeWidgetItem* item)
{
    // The recursion ends above the top level with an empty string, so each path begins with a tab:
    // a folder "German" in "Bibles" gives "\tBibles\tGerman".
    return item ? pathOf(item->parent()) + u'\t' + item->text(0) : QString();
}

/// Who removes several books in a row has read the question once, and they come back by a re-scan. So it takes the next
/// answer at once.
struct KnownQuestion : TaskDialog {
    using TaskDialog::TaskDialog;
    // Goes past the filter of TaskDialog straight to that of its base class.
    bool eventFilter(QObject* button, QEvent* event) override { return CLMVistaDialog::eventFilter(button, event); }
};

/// Which of the books that he has removed the reader wants back.
std::set<BookId> chooseRemoved(QWidget* parent, std::vector<LMLibrary::_sBook> books)
{
    const QString heading = CLMLibMan::tr("You have removed these books");
    // One book needs only a yes or no; a list with ticks is for several. The caller makes sure
    // that there is at least one.
    if (books.size() == 1) {
        const QString question =
            CLMLibMan::tr("Their files are still there. Bring them back? If you answer \"No\", you "
                          "are asked again at the next re-scan.\n\n%1");
        const int answer =
            ShowMessageTaskDialog(parent, question.arg(listedName(books[0])), heading, YesButton | NoButton);
        return answer == idYes ? std::set{books[0].BOOKID} : std::set<BookId>();
    }
    CLMVistaDialog dialog(parent);
    dialog.setWindowTitle(heading);
    dialog.SetMainInstruction(heading);
    dialog.SetMainIcon(QStringLiteral("library"));
    dialog.setExplanation(
        CLMLibMan::tr("Their files are still there. Tick those that you want back. You are asked again "
                      "about the others at the next re-scan."));
    auto* const list = new CLMCheckListBox;
    list->setAccessibleName(heading);
    // Sorted by the same text that the rows show. The id goes along with each row, so the ticks
    // can be read back without regard to the order.
    std::ranges::sort(books, textOrder(), listedName);
    for (const LMLibrary::_sBook& book : books)
        list->addCheckItem(listedName(book), false, int(book.BOOKID));
    list->setCurrentRow(0);
    dialog.body()->addWidget(list, 1);
    dialog.addOkCancel();
    list->setFocus();
    // Stays empty when the dialog is cancelled, and then no book is brought back.
    std::set<BookId> wanted;
    if (dialog.exec() == QDialog::Accepted)
        for (int row = 0; row < list->count(); ++row)
            if (list->item(row)->checkState() == Qt::Checked)
                wanted.insert(BookId(list->item(row)->data(Qt::UserRole).toInt()));
    return wanted;
}

} // namespace

CLMLibMan::CLMLibMan(LM::CLMGlobalObjects& services, QWidget* parent)
    : QWidget(parent)
    , m_services(services)
    , m_library(*services.m_library)
    , m_tree(new LibraryTree(m_library))
{
    // Comes before makeToolBar(), which takes its actions from m_actions with at() and would throw
    // for one that isn't there.
    addCommands();
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(makeToolBar());
    layout->addWidget(m_tree, 1);
    setFocusProxy(m_tree);

    m_tree->setContextMenuPolicy(Qt::CustomContextMenu);
    // Lets eventFilter() see the keys of the tree before the tree does.
    m_tree->installEventFilter(this);
    connect(m_tree, &QWidget::customContextMenuRequested, this, &CLMLibMan::showMenu);
    connect(m_tree, &QTreeWidget::itemSelectionChanged, this, &CLMLibMan::updateCommands);
    // While a book opens, the tree may be loaded anew, and others hear of the same item.
    connect(m_tree, &QTreeWidget::itemActivated, this, &CLMLibMan::openAsPreferred, Qt::QueuedConnection);
    connect(m_tree, &LibraryTree::moveRefused, this, &CLMLibMan::showRefusal);
    // The program that the files come from waits for the end of the drop.
    connect(m_tree, &LibraryTree::filesDropped, this, &CLMLibMan::InstallBooks, Qt::QueuedConnection);

    const LMUI::CEventsManager* const events = services.m_events.get();
    connect(events, &LMUI::CEventsManager::libraryChanged, this, &CLMLibMan::ReloadTree);
    connect(events, &LMUI::CEventsManager::libraryChanged, this, [this] {
        // Back again, the removed one is the default one again, unless the reader has chosen another meanwhile.
        CLMSetting<std::int32_t>& bible = CLMSettings::Instance()->m_masterBible;
        // followDefaultBible() stored the removed Bible as first and its successor as second. Only
        // while the setting still names the successor, and the removed edition is in the library
        // again, does the setting go back. The exchange clears the pair, so this happens once for
        // a removal.
        if (bible.m_value == m_removedBible.second && m_library.FindEdition(m_removedBible.first))
            bible = std::int32_t(std::exchange(m_removedBible, {}).first);
    });
    connect(events, &LMUI::CEventsManager::bookAdded, this, [this](BookId book) {
        // A book that is listed already needs no new tree, only the selection.
        if (!m_tree->findBook(book))
            ReloadTree();
        SelectBook(book);
    });
    if (services.m_plans)
        m_plans = new CLMPlanTreeBranch(services, *m_tree);
    // After the plans have been set up, so that their items in the tree are restored too, and
    // before the signals below are connected, so that restoring doesn't start the timer.
    openFolders();
    constexpr std::chrono::seconds soon(1);
    m_foldersTimer.setInterval(soon);
    // Each folder that is opened or closed starts the second over. Ten of them in quick succession
    // are stored once, a second after the last.
    m_foldersTimer.setSingleShot(true);
    connect(&m_foldersTimer, &QTimer::timeout, this, &CLMLibMan::storeOpenFolders);
    connect(m_tree, &QTreeWidget::itemExpanded, &m_foldersTimer, qOverload<>(&QTimer::start));
    connect(m_tree, &QTreeWidget::itemCollapsed, &m_foldersTimer, qOverload<>(&QTimer::start));
    services.m_query->RegisterProvider(this);
    updateCommands();
}

CLMLibMan::~CLMLibMan()
{
    // The constructor has registered this object as a provider; the registration must not outlive
    // it.
    m_services.m_query->UnregisterProvider(this);
}

void CLMLibMan::openFolders()
{
    // Without a stored entry the text is empty. Its one path is then the empty string, which
    // pathOf() gives for no item, so all folders are closed.
    m_openFolders = ReadUserArchiveText(openFoldersEntry()).value_or(std::string());
    const QStringList paths = QString::fromStdString(m_openFolders).split(u'\n');
    for (QTreeWidgetItemIterator i(m_tree, QTreeWidgetItemIterator::HasChildren); *i; ++i)
        (*i)->setExpanded(paths.contains(pathOf(*i)));
}

// Stores at once what the timer might still be waiting to store.
void CLMLibMan::hideEvent(QHideEvent* event)
{
    QWidget::hideEvent(event);
    storeOpenFolders();
}

void CLMLibMan::storeOpenFolders()
{
    QStringList paths;
    for (QTreeWidgetItemIterator i(m_tree, QTreeWidgetItemIterator::HasChildren); *i; ++i)
        if ((*i)->isExpanded())
            paths += pathOf(*i);
    const std::string now = paths.join(u'\n').toStdString();
    const StoredSoon soon;
    // Compares with what was read or written last. A folder that is opened and closed again within
    // the second causes no writing.
    if (std::exchange(m_openFolders, now) != now)
        WriteUserArchiveEntry(openFoldersEntry(), now);
}

// --- commands

void CLMLibMan::addCommands()
{
    // The conditions are functions and not values, since the selection changes long after the
    // commands have been set up.
    const auto isBook = [this] { return GetSelectedItem() != nullptr; };
    const auto isUserFolder = [this] { return isUserFolderChosen(); };
    const auto target = [this] { // beside a book, too
        return chosen() && chosen()->book() ? chosen()->parent() : m_tree->chosen();
    };

    addCommand(openCommand, {}, tr("Open Attached"), {[this] { openBook(false); }, isBook});
    addCommand(openDetachedCommand, {}, tr("Open Detached"), {[this] { openBook(true); }, isBook});
    addCommand(cutCommand, {}, tr("Cut"),
               {[this] { m_tree->cut(m_tree->chosen()); }, [this] { return m_tree->canMove(m_tree->chosen()); }},
               QKeySequence::Cut);
    addCommand(pasteCommand, {}, tr("Paste"),
               {[this, target] { m_tree->move(target(), m_tree->cutItem()); },
                [this, target] { return m_tree->canDropOn(target(), m_tree->cutItem()); }},
               QKeySequence::Paste);
    // Delete is the key of this command and of "Remove Folder". findCommand() takes the one whose
    // condition holds for what is chosen.
    addCommand(removeBookCommand, {}, tr("Remove"), {[this] { removeBook(); }, isBook}, QKeySequence::Delete);
    // Possible with nothing chosen, too. An item of the tree that is no LibraryItem makes chosen()
    // null, and no folder can be added there.
    addCommand(addFolderCommand, icon("folder-add"), tr("Add Folder..."),
               {[this] { addFolder(); }, [this] { return !m_tree->chosen() || (chosen() && chosen()->folder()); }});
    addCommand(renameFolderCommand, {}, tr("Rename Folder..."), {[this] { renameFolder(); }, isUserFolder},
               QKeySequence(Qt::Key_F2));
    addCommand(removeFolderCommand, icon("folder-remove"), tr("Remove Folder"),
               {[this] { removeFolder(); }, isUserFolder}, QKeySequence::Delete);
    addCommand(rescanCommand, {}, tr("Re-scan library folder"), {[this] { rescan(); }});
    addCommand(propertiesCommand, {}, tr("Properties"), {[this] { showProperties(); }, isBook},
               QKeySequence(Qt::ALT | Qt::Key_Return));
    addOwnBookCommands();
}

void CLMLibMan::addCommand(int id, const QIcon& icon, const QString& text, Command command, const QKeySequence& key)
{
    auto* const action = new QAction(icon, text, this);
    action->setShortcut(key);
    // The keys work in the tree alone, see eventFilter(). Elsewhere they belong to the documents.
    action->setShortcutContext(Qt::WidgetShortcut);
    connect(action, &QAction::triggered, this, [this, id] {
        // Asked again here, because the state of the action may date from before the last change
        // of the library or of the selection.
        if (canRun(id))
            m_commands.at(id).run();
        // The run may have changed what is possible: after "Cut", for instance, "Paste" may be.
        updateCommands();
    });
    m_commands[id] = std::move(command);
    m_actions[id] = action;
}

QToolBar* CLMLibMan::makeToolBar()
{
    auto* const bar = new QToolBar;
    bar->setIconSize({look::smallIcon, look::smallIcon});
    const auto add = [&](int id, const QString& tip) {
        bar->addAction(m_actions.at(id));
        m_actions.at(id)->setToolTip(tip);
    };
    add(addFolderCommand, tr("Add Library Folder"));
    add(removeFolderCommand, tr("Remove Folder"));
    if (MainWindow* const window = MainWindow::get())
        bar->addAction(window->commands().action(findBookCommand));
    add(newUserBookCommand, tr("New User Book"));
    return bar;
}

bool CLMLibMan::canRun(int id) const
{
    const Command& command = m_commands.at(id);
    // A command without a condition, such as the re-scan, can be run at any time.
    return !command.isEnabled || command.isEnabled();
}

void CLMLibMan::updateCommands()
{
    for (const auto& [id, action] : m_actions)
        action->setEnabled(canRun(id));
}

// Asks the condition itself and not the state of the action, which may be out of date. Null means
// that the key has no command here at the moment.
QAction* CLMLibMan::findCommand(const QKeySequence& key) const
{
    for (const auto& [id, action] : m_actions)
        if (action->shortcut() == key && canRun(id))
            return action;
    return nullptr;
}

bool CLMLibMan::eventFilter(QObject* receiver, QEvent* event)
{
    // Qt sends a ShortcutOverride before it looks for a shortcut. Accepting it makes the key
    // arrive as a KeyPress in the tree, instead of starting a shortcut of the window with the same
    // key. The command runs only at the KeyPress, so it runs once.
    if (event->type() != QEvent::ShortcutOverride && event->type() != QEvent::KeyPress)
        return QWidget::eventFilter(receiver, event);
    QAction* const action = findCommand(static_cast<QKeyEvent*>(event)->keyCombination());
    // The key is left to the tree, which needs arrows and letters for itself.
    if (!action)
        return false;
    event->accept();
    if (event->type() == QEvent::KeyPress) {
        // trigger() does nothing on a disabled action, and the state may be old. The condition has
        // just been checked in findCommand().
        action->setEnabled(true);
        action->trigger();
    }
    return true;
}

void CLMLibMan::FillMenu(QMenu& menu)
{
    updateCommands();
    const auto add = [&](const std::vector<int>& commands) {
        for (const int command : commands)
            if (canRun(command))
                menu.addAction(m_actions.at(command));
        // A group that stays empty still adds its separator. QMenu shows no separators at the ends
        // and only one of several in a row.
        menu.addSeparator();
    };
    add({openCommand, openDetachedCommand});
    add({cutCommand, pasteCommand});
    const _EBookCategory category = m_tree->categoryOf(m_tree->chosen());
    add(ownBookCommands(category));
    add({removeBookCommand});
    add({addFolderCommand, renameFolderCommand, removeFolderCommand});
    if (MainWindow* const window = MainWindow::get()) {
        QAction* const search = window->commands().action(findBookCommand);
        if (!search->text().isEmpty())
            menu.addAction(search);
        menu.addSeparator();
    }
    // Only these lie in the folders that are scanned.
    if (category <= ebcDictionaries || category == ebcOnlineBooks || category >= ebcDailyReadingPlans)
        add({rescanCommand});
    add({propertiesCommand});
}

void CLMLibMan::showMenu(const QPoint& position)
{
    QMenu menu;
    // The plans are asked first. Only when they don't take the item as theirs is the menu of the
    // library filled in.
    if (!m_plans || !m_plans->FillMenu(menu, m_tree->chosen()))
        FillMenu(menu);
    if (menu.isEmpty()) // one that nobody sees would take the next click
        lm::say(tr("no menu"));
    else
        menu.exec(m_tree->viewport()->mapToGlobal(position));
}

// --- what is chosen

LibraryItem* CLMLibMan::chosen() const
{
    // Null when nothing is chosen, and for items that are no LibraryItem.
    return LibraryTree::asLibraryItem(m_tree->chosen());
}

bool CLMLibMan::isUserFolderChosen() const
{
    const LibraryItem* const item = chosen();
    return item && item->folder() && m_tree->isUserFolder(*item);
}

// Null for a folder as well, so callers that dereference the result rely on the condition isBook
// of their command.
LMLibrary::BookPtr CLMLibMan::GetSelectedItem() const
{
    const LibraryItem* const item = chosen();
    return item ? item->book() : nullptr;
}

// For a book this is the folder that it lies in. A record whose PKID is 0 counts as no folder.
LMLibrary::FolderPtr CLMLibMan::GetSelectedFolder() const
{
    const LibraryItem* item = chosen();
    if (item && item->book())
        item = LibraryTree::asLibraryItem(item->parent());
    const LMLibrary::FolderPtr folder = item ? m_library.GetFolderInfo(item->folder()) : nullptr;
    return folder && folder->PKID ? folder : nullptr;
}

void CLMLibMan::ReloadTree()
{
    m_tree->reload();
    // After the reload, for what was chosen before may no longer be.
    updateCommands();
}

// False when the tree doesn't list the book; the selection then stays as it is.
bool CLMLibMan::SelectBook(BookId book)
{
    LibraryItem* const item = m_tree->findBook(book);
    if (item)
        m_tree->choose(item);
    return item != nullptr;
}

/// "Übungen" is found by "ubungen" and "uebungen", too: among titles nobody has to tell them apart.
static QString spellings(const QString& title)
{
    static const QRegularExpression marks(QStringLiteral("[\\x{300}-\\x{36F}]"));
    QString apart = title;
    for (const auto& [letter, letters] : {std::pair(u'ä', "ae"), {u'ö', "oe"}, {u'ü', "ue"}, {u'ß', "ss"}})
        apart.replace(letter, QLatin1String(letters), Qt::CaseInsensitive);
    // The three spellings stand on lines of their own, so that no match runs from one into the
    // next: "übungen" gives "übungen", "ubungen" and "uebungen". The second comes from splitting
    // letters from their marks and dropping the marks. "ß" has none, so "straße" becomes "strasse"
    // only in the third.
    return title + u'\n' + title.normalized(QString::NormalizationForm_D).remove(marks) + u'\n' + apart;
}

std::vector<LMLibrary::BookPtr> CLMLibMan::FindBooksByTitle(const QString& text, bool matchCase, bool wholeWord,
                                                            std::optional<_EBookCategory> category) const
{
    // Applied to the search text and to the titles alike; otherwise the two could not be compared.
    const auto fold = [matchCase](const QString& text) {
        QString folded = FoldDiacritics(text);
        if (!matchCase)
            std::ranges::transform(folded, folded.begin(),
                                   [same = CaseFolding()](QChar c) { return same(c.unicode()); });
        return folded;
    };
    std::vector<QRegularExpression> words; // readers don't know in what order a title has them
    // Each word becomes a pattern of its own, and a title must contain them all: "luther 1984"
    // finds "1984 Luther Bible". An empty text gives no patterns, and then every book of the
    // category is found.
    for (const QString& word : fold(text).split(u' ', Qt::SkipEmptyParts)) {
        const QString escaped = QRegularExpression::escape(word);
        // The lookarounds ask only that no letter or digit adjoins. "\b" would fail for a word
        // such as "(NT)", which begins and ends with a sign. With Unicode properties "ü" counts as
        // a letter, so "bung" is no whole word in "übung".
        words.emplace_back(wholeWord ? QStringLiteral("(?<!\\w)%1(?!\\w)").arg(escaped) : escaped,
                           QRegularExpression::UseUnicodePropertiesOption);
    }
    std::vector<LMLibrary::BookPtr> found;
    for (const LibraryItem* const item : m_tree->bookItems()) {
        const QString title = spellings(fold(item->text(0)));
        if ((!category || item->book()->CATEGORY == *category) &&
            std::ranges::all_of(words, [&title](const QRegularExpression& word) { return title.contains(word); }))
            found.push_back(item->book());
    }
    return found;
}

// --- books

/// What a double click does. Web pages open where the reader wants them; the menu opens them here in any case. To a
/// book that is open already the reader comes back, where he left it; the menu opens a second window.
void CLMLibMan::openAsPreferred()
{
    // The call is queued, so the selection may have changed since the double click, and may be
    // empty.
    const LMLibrary::BookPtr book = GetSelectedItem();
    if (!book)
        return;
    const QString address = book->LOCATION;
    if (book->CATEGORY == ebcWebPages && IsOpenedOutside(address)) {
        OpenWebPage(address);
        // openBook() would fetch the icon itself, but this way goes past it.
        fetchSiteIcon(*book);
    } else if (const BookId id = book->BOOKID; FindOpenBookDocument(id)) {
        OpenBookById(id);
    } else {
        openBook(CLMSettings::Instance()->m_detachedbydoubleclick);
    }
}

void CLMLibMan::fetchSiteIcon(const LMLibrary::_sBook& book)
{
    FetchFavicon(book.LOCATION.toStdString(), this, [this] { ReloadTree(); });
}

void CLMLibMan::openBook(bool detached)
{
    // Holds the record itself and not the item, which may be gone once the document is open.
    const LMLibrary::BookPtr book = GetSelectedItem();
    if (!book)
        return;
    // Lives to the end of the function, so it covers both the opening and the move into a window
    // of its own.
    std::optional<ManyWindows> moving; // it opens in the main window first
    if (detached)
        moving.emplace();
    // News feeds and PDF books go by their id, the others get a document by the type of their
    // category.
    const bool isOpenOnce = book->CATEGORY == ebcRssFeeds || book->CATEGORY == ebcPdfBooks;
    CLMDocBase* const document =
        isOpenOnce ? OpenBookById(book->BOOKID) : OpenDocumentByType(GetDocumentTypeForCategory(book->CATEGORY), book);
    if (book->CATEGORY == ebcWebPages || book->CATEGORY == ebcOnlineBooks)
        fetchSiteIcon(*book);
    // Without a document, when opening has failed, there is nothing to detach.
    if (document && detached)
        MainWindow::get()->floatView(document);
}

// Also tells the reader about it, so a caller just stops when this is true.
bool CLMLibMan::bookIsOpen(const LMLibrary::_sBook& book)
{
    if (!FindOpenBookDocument(book.BOOKID))
        return false;
    ShowAppTaskDialog(window(), QStringLiteral("BookIsOpen"));
    return true;
}

/// An old edition stays away without a question then.
static bool hasNewerEdition(LMLibrary::CLibrary& library, const LMLibrary::_sBook& book)
{
    // Only a higher EDITIONID counts: with edition 3 in the library, edition 2 is an old one, but
    // edition 3 itself is not.
    return std::ranges::any_of(
        library.FindBooksByCategory(_EBookCategory(book.CATEGORY)), [&book](const LMLibrary::BookPtr& other) {
            return isSameBook(BookId(other->BOOKID), BookId(book.BOOKID)) && other->EDITIONID > book.EDITIONID;
        });
}

void CLMLibMan::removeBook()
{
    // Not null here: the command runs only while a book is chosen.
    const LMLibrary::BookPtr book = GetSelectedItem();
    if (bookIsOpen(*book))
        return;
    QString question = tr("Are you sure you want to remove book \"%1\"?").arg(chosen()->text(0));
    if (book->CATEGORY == ebcUserBooks)
        question += tr("\n\nWhat you wrote stays on the disk.");
    else if (QFile::exists(book->LOCATION))
        question += tr("\n\nIts file stays on the disk.");
    // True for what a re-scan would find again. The slash behind the folder matters: without it a
    // file in "Books2" would count as lying in "Books".
    const bool isScanned = book->CATEGORY != ebcParallelBooks && QFile::exists(book->LOCATION) &&
                           !book->LOCATION.endsWith(u".pdf", Qt::CaseInsensitive) &&
                           book->LOCATION.startsWith(m_services.m_paths.GetBooksFolder() + u'/');
    // offerRemoved() drops books with a newer edition, so a re-scan would not bring this one back.
    // The reader is pointed to the file instead.
    if (isScanned && hasNewerEdition(m_library, *book))
        question += tr(" Open it to bring the book back.");
    else if (isScanned)
        question += tr(" \"Re-scan library folder\" in the menu of \"Bibles\" brings the book back.");
    const QString name = QStringLiteral("ConfirmDeleteBook");
    // Within five seconds of the last yes the question comes as a KnownQuestion. Each further yes
    // starts the time over; a no leaves it running.
    const std::unique_ptr<TaskDialog> dialog = m_inARow.hasExpired() ? std::make_unique<TaskDialog>(window(), name)
                                                                     : std::make_unique<KnownQuestion>(window(), name);
    dialog->setContent(question);
    if (dialog->exec() != idYes)
        return;
    constexpr int pause = 5'000;
    m_inARow.setRemainingTime(pause);
    remove(*book);
}

bool CLMLibMan::remove(const LMLibrary::_sBook& book)
{
    // Looked up before the deletion, as afterwards the search would end at another book. When the
    // setting names no book that is there, the first Bible counts as the default one.
    const LMLibrary::BookPtr bible =
        FindLibraryBookOrFirst(m_library, CLMSettings::Instance()->m_masterBible, ebcBibles);
    if (!m_library.DeleteBook(book.PKID))
        return false;                            // what keeps it, CLibrary::failed() tells
    m_services.m_bookCache->Forget(book.BOOKID); // another edition may go on in its place
    // Compared by PKID, so the default moves only when this very record was the one in use.
    if (bible && bible->PKID == book.PKID)
        followDefaultBible(BookId(book.BOOKID));
    return true;
}

/// Who removes it goes on with the one that he reads. The first one of the library may be in another language.
void CLMLibMan::followDefaultBible(BookId removed)
{
    CLMSetting<std::int32_t>& chosen = CLMSettings::Instance()->m_masterBible;
    // While the setting still leads to a book, nothing has to follow, and no pair is remembered
    // for the way back.
    const LMLibrary::BookPtr bible = m_library.FindBook(chosen) ? nullptr : FindReadersBible();
    if (!bible)
        return;
    m_removedBible = {removed, BookId(bible->BOOKID)};
    chosen = std::int32_t(bible->BOOKID);
}

void CLMLibMan::showProperties()
{
    const LMLibrary::BookPtr book = GetSelectedItem();
    // Without a page no dialog appears.
    if (const auto page = BuildBookPropertiesPage(book->BOOKID, m_library, *m_services.m_bookCache))
        CLMBookPropertiesDialog(this, book->TITLE, *page).exec();
}

void CLMLibMan::InstallBooks(const QStringList& paths, std::uint32_t folder)
{
    // They stay in the folder that the reader chose for them.
    std::set<BookId> present;
    for (const LibraryItem* const item : m_tree->bookItems())
        present.insert(item->book()->BOOKID);
    LMVolinstall::Installed installed;
    {
        CProgressWnd progress(this, tr("Installing books"));
        // One step more than there are files. With three files the bar stands at 3 of 4 while the
        // last one is installed, so it isn't full too early.
        progress.SetRange(0, int(paths.size()) + 1);
        progress.SetText(tr("Initializing..."));
        progress.Show();
        LMVolinstall::CLMVolinstall installer(m_library, *m_services.m_bookFactory,
                                              m_services.m_paths.GetBooksFolder());
        for (const QString& path : paths) {
            progress.SetText(tr("Installing \"%1\"").arg(path));
            progress.Advance();
            // Lets the click on "Cancel" get through. Books that were installed before it stay,
            // and are reported below like the others.
            progress.PeekAndPump();
            if (progress.cancelled())
                break;
            installed.append(installer.InstallBook(path, &progress));
        }
    }
    // Must come before the loop: it emits libraryChanged, and only the tree loaded by that has
    // items for the new books, which canDropOn() needs.
    showInstalled(installed);
    for (const LMLibrary::_sBook& book : installed.books)
        if (!present.contains(book.BOOKID) &&
            m_tree->canDropOn(m_tree->findFolder(folder), m_tree->findBook(book.BOOKID)))
            m_library.MoveBook(book.PKID, folder);
    // Shows the books in their new places. The selection follows, because a reload gives the tree
    // new items.
    if (folder)
        ReloadTree();
    if (!installed.books.empty())
        SelectBook(installed.books.front().BOOKID);
    if (!installed.known.isEmpty())
        ShowMessageTaskDialog(window(), installed.known.join(u'\n'), tr("The library has this already"), OkButton,
                              TaskIcon::information);
}

void CLMLibMan::rescan()
{
    LMVolinstall::Installed installed;
    {
        CProgressWnd progress(this, tr("Reading your books"), false);
        installed = CLMLibraryScanner(m_library, *m_services.m_bookFactory, m_services.m_paths).Rescan(progress);
    }
    // The order counts. Books that are brought back join the same record, so one report covers
    // them, and removeGone() then goes through a tree that is up to date.
    offerRemoved(installed);
    showInstalled(installed);
    removeGone();
}

void CLMLibMan::offerRemoved(LMVolinstall::Installed& installed)
{
    // These are neither asked about nor installed.
    std::erase_if(installed.removed,
                  [this](const LMLibrary::_sBook& book) { return hasNewerEdition(m_library, book); });
    if (installed.removed.empty())
        return;
    const std::set<BookId> wanted = chooseRemoved(window(), installed.removed);
    LMVolinstall::CLMVolinstall installer(m_library, *m_services.m_bookFactory, m_services.m_paths.GetBooksFolder());
    // The loop has the list to itself, while append() changes the record that the list came from.
    for (const LMLibrary::_sBook& book : std::exchange(installed.removed, {}))
        if (wanted.contains(book.BOOKID))
            installed.append(installer.InstallBook(book.LOCATION));
}

/// As long as the library has an edition that is gone, the notes on it don't show in the one that is there.
void CLMLibMan::removeGone()
{
    const LMVolinstall::CLMVolinstall installer(m_library, *m_services.m_bookFactory,
                                                m_services.m_paths.GetBooksFolder());
    // Filled in step with the titles, so that one index serves both further down. Keeps the
    // records and not the items, which a reload would delete.
    std::vector<LMLibrary::BookPtr> gone;
    QStringList titles; // as listed, so that editions can be told apart
    for (const LibraryItem* const item : m_tree->bookItems()) {
        if (installer.IsGone(item->book()->LOCATION)) {
            gone.push_back(item->book());
            titles += item->text(0);
        }
    }
    if (gone.empty() ||
        ShowMessageTaskDialog(
            window(), tr("Remove them from the library? Your notes on them are kept.\n\n%1").arg(titles.join(u'\n')),
            tr("These books are no longer on the disk"), YesButton | NoButton, TaskIcon::warning) != idYes)
        return;
    QStringList open;
    for (std::size_t i = 0; i < gone.size(); ++i) {
        // While the question stood there, its disk may have been connected, or its file given to the program.
        const LMLibrary::BookPtr book = m_library.FindEdition(gone[i]->BOOKID);
        if (!book || !installer.IsGone(book->LOCATION))
            continue;
        // A book that is open stays in the library and is named at the end. The first removal that
        // fails ends the whole run.
        if (FindOpenBookDocument(book->BOOKID))
            open += titles[qsizetype(i)];
        else if (!remove(*book))
            return;
    }
    if (!open.empty())
        ShowAppTaskDialogWithContent(
            window(), QStringLiteral("BookIsOpen"),
            tr("These are still open. Close them, and scan again.\n\n%1").arg(open.join(u'\n')));
}

void CLMLibMan::showInstalled(const LMVolinstall::Installed& installed)
{
    for (const LMLibrary::_sBook& book : installed.books)
        ShowNewPrinting(book.BOOKID);
    emit m_services.m_events->libraryChanged(); // a book printed anew may have other sections, and the same name
    QStringList problems = installed.problems;
    // Ten books that are refused for the same reason give one line.
    problems.removeDuplicates(); // a library that can't be changed is one for all books
    if (!problems.isEmpty())
        ShowMessageTaskDialog(window(), problems.join(QStringLiteral("\n\n")), tr("Some books are not in the library"),
                              OkButton, TaskIcon::warning);
}

// --- folders

// The tree may be loaded anew while a dialog is open, so items are looked up again behind it.

void CLMLibMan::addFolder()
{
    // With nothing chosen the parent is 0.
    const std::uint32_t parent = chosen() ? chosen()->folder() : 0;
    CLMAddNewFolderDialog dialog(this);
    if (dialog.exec() != QDialog::Accepted)
        return;
    const std::uint32_t folder = m_library.AddFolder(dialog.GetName(), parent);
    // 0 means that no folder was made. The search for one of the same name under this parent tells
    // whether the name was the reason.
    if (!folder)
        return tellIfTaken(m_library.FindFolder(dialog.GetName(), parent));
    ReloadTree();
    m_tree->choose(m_tree->findFolder(folder));
}

void CLMLibMan::renameFolder()
{
    // The number and the name are kept, not the item, which may be gone when the dialog closes.
    const std::uint32_t folder = chosen()->folder();
    const QString oldName = chosen()->text(0);
    CLMRenameFolderDlg dialog(this, oldName);
    // An unchanged name ends here; otherwise the library could find the folder itself and report
    // its name as taken.
    if (dialog.exec() != QDialog::Accepted || dialog.GetName() == oldName)
        return;
    if (!m_library.RenameFolder(folder, dialog.GetName()))
        return tellIfTaken(m_library.FindFolder(dialog.GetName()));
    ReloadTree();
    m_tree->choose(m_tree->findFolder(folder)); // its new place may be far away
}

/// Of a library that can't be changed the user hears anyway, see CLibrary::failed().
void CLMLibMan::tellIfTaken(const LMLibrary::FolderPtr& other)
{
    // Null means that the name is free and the change failed for another reason, so nothing is
    // said here.
    if (other)
        ShowAppTaskDialog(window(), QStringLiteral("FolderExists"));
}

void CLMLibMan::removeFolder()
{
    const std::uint32_t folder = chosen()->folder();
    // Checked before the question, so that nobody confirms a removal that is then refused.
    if (m_library.HasChildren(folder)) {
        ShowAppTaskDialog(window(), QStringLiteral("DeleteNonEmptyFolder"));
        return;
    }
    const QString question = tr("Are you sure you want to remove folder \"%1\"?").arg(chosen()->text(0));
    if (ShowAppTaskDialogWithContent(window(), QStringLiteral("ConfirmDeleteFolder"), question) != idYes)
        return;
    if (!m_library.DeleteFolder(folder))
        ShowAppTaskDialog(window(), QStringLiteral("DeleteFolderError"));
}

void CLMLibMan::showRefusal()
{
    // Read at once, while it still belongs to the move that was refused. When the library names no
    // problem, a general text stands in its place.
    const QString reason = m_library.GetProblem();
    ShowMessageTaskDialog(window(),
                          reason.isEmpty() ? tr("Another program may have changed the folders. Try again.") : reason,
                          tr("This could not be moved"), OkButton, TaskIcon::warning);
}
