#pragma once

#include "library/Library.h"
#include "shell/Commands.h"
#include "shell/UIEvents.h"

#include <QDeadlineTimer>
#include <QTimer>
#include <QWidget>

#include <set>

class CLMPlanTreeBranch;
class QMenu;
class QToolBar;
namespace LM
{
class CLMGlobalObjects;
}
namespace LMVolinstall
{
struct Installed;
}
namespace lm
{
class LibraryItem;
class LibraryTree;
} // namespace lm

/// The library pane: all books in their folders. From here the user opens and sorts them, and adds others by dropping
/// their files and folders.
class CLMLibMan : public QWidget, public LMUI::CUILibraryProvider
{
    Q_OBJECT

public:
    enum CommandId : int {
        addFolderCommand = 32843,
        propertiesCommand = 32848,
        renameFolderCommand = 32850,
        removeFolderCommand = 32851,
        removeBookCommand = 32852,
        openCommand = 32854,
        cutCommand = 33032,
        pasteCommand = 33033,
        rescanCommand = 33043,
        openDetachedCommand = 33122,
    };

    /// Uses the library, the books and the events.
    explicit CLMLibMan(LM::CLMGlobalObjects& services, QWidget* parent = nullptr);
    ~CLMLibMan() override;

    void ReloadTree();
    /// False when the library doesn't have the book.
    bool SelectBook(lm::BookId book);
    /// By what the tree shows, from top to bottom; of all categories when none is given.
    std::vector<LMLibrary::BookPtr> FindBooksByTitle(const QString& text, bool matchCase, bool wholeWord,
                                                     std::optional<_EBookCategory> category = {}) const;

    /// The folder that is chosen, or that of the chosen book; null for none.
    LMLibrary::FolderPtr GetSelectedFolder() const override;
    /// Null when no book is chosen.
    LMLibrary::BookPtr GetSelectedItem() const;

    /// What can be done with what is chosen.
    void FillMenu(QMenu& menu);
    /// Takes books, packages, folders of books, volume ini files and PDF files, and tells the user about those that
    /// aren't there afterwards. They go into the folder where they fit, else into that of their kind.
    void InstallBooks(const QStringList& paths, std::uint32_t folder = 0);

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    /// Those that were open last time.
    void openFolders();
    void storeOpenFolders();
    void addCommand(int id, const QIcon& icon, const QString& text, lm::Command command, const QKeySequence& key = {});
    void addCommands();
    void addOwnBookCommands();
    /// What can be done with the books of a kind that the user makes; nothing for others.
    static std::vector<int> ownBookCommands(_EBookCategory category);
    QToolBar* makeToolBar();
    void updateCommands();
    bool canRun(int id) const;
    QAction* findCommand(const QKeySequence& key) const;
    void showMenu(const QPoint& position);

    lm::LibraryItem* chosen() const;
    bool isUserFolderChosen() const;
    bool bookIsOpen(const LMLibrary::_sBook& book);
    void openAsPreferred();
    void openBook(bool detached);
    void fetchSiteIcon(const LMLibrary::_sBook& book);
    void removeBook();
    bool remove(const LMLibrary::_sBook& book);
    void followDefaultBible(lm::BookId removed);
    void addFolder();
    void renameFolder();
    void removeFolder();
    /// What is new on the disk comes into the library. The reader is asked about two kinds of books: those that he has
    /// removed, and whose files are there, stay away unless he wants them back. Those without a file stay unless he
    /// wants them removed and still nobody knows where they are.
    void rescan();
    void offerRemoved(LMVolinstall::Installed& installed);
    void removeGone();
    void showProperties();
    void showInstalled(const LMVolinstall::Installed& installed);
    void showRefusal();
    void tellIfTaken(const LMLibrary::FolderPtr& other);

    LM::CLMGlobalObjects& m_services;
    LMLibrary::CLibrary& m_library;
    lm::LibraryTree* m_tree;
    CLMPlanTreeBranch* m_plans = nullptr;
    QDeadlineTimer m_inARow{0};                       ///< until then, one more book that he removes is one of several
    std::pair<lm::BookId, lm::BookId> m_removedBible; ///< the default one, and the one that stands in for it
    lm::CommandMap m_commands;
    std::map<int, QAction*> m_actions;
    std::string m_openFolders; ///< as stored
    QTimer m_foldersTimer;
};
