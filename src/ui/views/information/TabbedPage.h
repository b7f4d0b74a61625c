#pragma once

#include "views/information/InfoTabs.h"

#include <QWidget>

#include <optional>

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

    /// The book that the reader chose is in front where it is among them, else the default one; without that, the last
    /// one that he saw.
    void setTabs(std::vector<TabLocation> tabs, std::optional<int> defaultIndex = {});
    /// The same, but a text that is there already stays where he has scrolled it.
    void updateTabs(std::vector<TabLocation> tabs);
    /// For the next tabs, as if the reader had done it; 0 for the default one.
    void chooseBook(BookId book)
    {
        m_chosen = book;
        m_shown = {};
    }
    /// In place of tabs.
    void showMessage(const QString& title, const QString& text);
    /// Aloud, to readers who don't see it.
    void readPage();
    QToolButton* addButton(const char* icon, const QString& text);

    /// What is chosen from the menu of a word: a CLMHtmlCtrl::WordCommand.
    static void runWordCommand(int command, const QString& word);

signals:
    void bookChosen(BookId book);
    /// The link's own address, or what it leads to in the book of the page.
    void linkClicked(const std::string& url);

private:
    int findTab(BookId book) const;
    void fillTabBar(std::vector<TabLocation> tabs, std::optional<int> defaultIndex);
    void showTab(int index);

    QTabBar* m_tabBar;
    QHBoxLayout* m_buttons;
    CLMHtmlCtrl* m_page;
    std::vector<TabLocation> m_tabs;
    TabLocation m_shown;
    BookId m_chosen{};
};

} // namespace lm
