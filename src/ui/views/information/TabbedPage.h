#pragma once

#include "views/information/InfoTabs.h"

#include <QWidget>

class CLMHtmlCtrl;
class QTabBar;
class QToolButton;
class QHBoxLayout;
namespace lm
{

class MainWindow;

/// What the panes consist of that tell about a place out of several books: a tab for each, its page below them, and
/// buttons that load the page again and take the pane out of the window.
class TabbedPage : public QWidget
{
    Q_OBJECT

public:
    TabbedPage(MainWindow& window, int paneId);

    /// The reader stays with the book that he chose while it is among them.
    void setTabs(std::vector<TabLocation> tabs, int defaultIndex = 0);
    /// From now on he gets the default one again.
    void leaveBook() { m_shown = {}; }
    /// In place of tabs.
    void showMessage(const QString& title, const QString& text);
    /// Aloud, to readers who don't see it.
    void readPage();
    QToolButton* addButton(const char* icon, const QString& text);

    /// What is chosen from the menu of a word: a CLMHtmlCtrl::WordCommand.
    static void runWordCommand(int command, const QString& word);

signals:
    /// The link's own address, or what it leads to in the book of the page.
    void linkClicked(const std::string& url);

private:
    int findShownTab() const;
    void showTab(int index);

    QTabBar* m_tabBar;
    QHBoxLayout* m_buttons;
    CLMHtmlCtrl* m_page;
    std::vector<TabLocation> m_tabs;
    TabLocation m_shown;
};

} // namespace lm
