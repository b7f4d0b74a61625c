/*
 * Builds the list and the page around one ResultModel and hands both to ContentsWindow, keeping
 * typed pointers to them.
 */
#include "searchui/SearchWindow.h"

#include "searchui/SearchResultView.h"
#include "searchui/SearchTextView.h"

using namespace lm;

namespace
{

constexpr int listWidth = 300;
constexpr int leastListWidth = 200;

} // namespace

SearchWindow::SearchWindow(ResultModel* results)
    : SearchWindow(results, new CLMSearchResultView(*results), new CLMSearchTextView)
{
}

SearchWindow::SearchWindow(ResultModel* results, CLMSearchResultView* list, CLMSearchTextView* page)
    : ContentsWindow(list, page, listWidth)
    , m_results(results)
    , m_list(list)
    , m_page(page)
{
    // From here the window deletes the model, which the list refers to all along.
    results->setParent(this);
    SetLeastContentsWidth(leastListWidth);
    setFocusProxy(list);
}
