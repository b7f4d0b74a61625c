#pragma once

#include "locations/Ids.h"
#include "views/Way.h"

#include <QWidget>

class QToolButton;
namespace lm
{
class MainWindow;
class TabbedPage;
} // namespace lm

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
    /// Screen readers read what it is about to show.
    void ReadAloud();

protected:
    bool eventFilter(QObject* command, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void restore();

    lm::MainWindow& m_window;
    lm::TabbedPage* m_page;
    QToolButton* m_back;
    lm::Way<std::string> m_way;                   ///< of addresses
    std::string m_url;                            ///< empty until something is shown
    bool m_isFound = false;                       ///< some book explains it
    std::pair<lm::BookId, lm::BookId> m_defaults; ///< Bible and dictionary, as they were then
};

namespace lm
{

/// Enters the pane; it is made when it is first seen.
void addInformationPane(MainWindow& window);

} // namespace lm
