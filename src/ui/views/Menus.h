#pragma once

#include <initializer_list>

class CLMDocBase;
class CLMHtmlView;
class QMenu;
class QToolBar;

namespace lm
{

/// What the menus and tool bars of documents are made of. Commands go by their numbers, 0 is a separator; those that
/// no room has entered are left out.
using CommandList = std::initializer_list<int>;

void addCommands(QMenu& menu, CommandList commands);
/// Commands for the word under the pointer say which one it is.
void addWordCommands(QMenu& menu, const CLMHtmlView& page, CommandList commands);

/// To search a Bible for the word, in all of it or in a part.
void addWordSearches(QMenu& menu, const CLMHtmlView& page);

/// The choices of CLMContentFormat.
enum DisplayMenu : unsigned { fontMenus = 1, layoutMenu = 2 };
void addDisplayMenus(QMenu& menu, unsigned which);
/// The colours that the user can highlight with.
QMenu* addColourMenu(QMenu& menu);
/// Looks up what is selected, else the word, with one of the user's search engines.
void addWebSearchMenu(QMenu& menu, const CLMHtmlView& page);

/// A group of the task pane.
void addTasks(QMenu& menu, const QString& title, CommandList commands);
/// The groups that all pages have: searches, look-ups on the web and sound.
void addPageTasks(QMenu& menu, const CLMHtmlView& page, bool isBible);

/// They act on the document whose window has the tool bar, whichever is the active one.
void fillToolBar(QToolBar& bar, CLMDocBase& document, CommandList commands);

/// Whether ShellOpen() takes it to another program.
bool isOutsideAddress(const QString& address);

} // namespace lm
