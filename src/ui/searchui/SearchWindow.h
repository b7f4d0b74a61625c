#pragma once

#include "searchui/ResultModel.h"
#include "views/ContentsWindow.h"

class CLMSearchResultView;
class CLMSearchTextView;

namespace lm
{

/// A tool bar, the list of hits at the left, and the page of the chosen one.
class SearchWindow : public ContentsWindow
{
    Q_OBJECT

public:
    /// The results become part of the window.
    explicit SearchWindow(ResultModel* results);

    ResultModel& results() const { return *m_results; }
    CLMSearchResultView* list() const { return m_list; }
    CLMSearchTextView* page() const { return m_page; }

private:
    SearchWindow(ResultModel* results, CLMSearchResultView* list, CLMSearchTextView* page);

    ResultModel* m_results;
    CLMSearchResultView* m_list;
    CLMSearchTextView* m_page;
};

} // namespace lm
