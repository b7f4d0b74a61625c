#pragma once

#include "locations/Ids.h"
#include "views/panes/PassagePane.h"

#include <vector>

namespace lm
{
class MainWindow;
class TabbedPage;
} // namespace lm

/// What the user's commentaries say about the verse that is being read, with a tab for each.
class CLMCommentaryPane : public lm::PassagePane
{
public:
    explicit CLMCommentaryPane(lm::MainWindow& window);

protected:
    void showPassage(const std::shared_ptr<CLMBookLocation>& passage) override;

private:
    enum class Rebuild { always, withOtherBooks };
    void RebuildTabs(Rebuild when = Rebuild::always);
    void OnConfigure();

    lm::TabbedPage* m_page;
    std::shared_ptr<CLMBookLocation> m_passage;
    std::vector<lm::BookId> m_books; ///< that speak of it
    bool m_isReadingOn = false;      ///< the reader only scrolls
};

namespace lm
{

void addCommentaryPane(MainWindow& window);

} // namespace lm
