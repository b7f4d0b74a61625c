#pragma once

#include "views/information/InfoTabs.h"

#include <QWidget>

class CLMHtmlCtrl;
class QHBoxLayout;
class QTabBar;
namespace lm
{
class MainWindow;
}

/// The pane that explains what the user points at, with a tab for each book that has something to say. It shows what it
/// is told to, and doesn't follow the passage. At the next start it shows the last thing again.
class CLMInfoPane : public QWidget
{
    Q_OBJECT

public:
    static constexpr int paneId = 4003;

    explicit CLMInfoPane(lm::MainWindow& window);
    ~CLMInfoPane() override;

    /// False, and everything stays as it is, when there is nothing to show for the address.
    bool ShowLocationUrl(const std::string& url);

private:
    void addButtons(QHBoxLayout& row);
    void restore();
    int findShownTab() const;
    void showTab(int index);
    void followLink(const QString& address);
    void runWordCommand(int command, const QString& word);

    bool isDocked() const;
    void toggleDocked();

    lm::MainWindow& m_window;
    QTabBar* m_tabBar;
    CLMHtmlCtrl* m_page;
    std::string m_url; ///< empty until something is shown
    std::vector<TabLocation> m_tabs;
    TabLocation m_shown;
};

namespace lm
{

/// Enters the pane; it is made when it is first seen.
void addInformationPane(MainWindow& window);

} // namespace lm
