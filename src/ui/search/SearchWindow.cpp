/*
 * Puts a tool bar above a splitter that holds the list of hits and the page, with both the window
 * and the list working on one ResultModel.
 */
#include "searchui/SearchWindow.h"

#include "kit/Theme.h"
#include "searchui/SearchResultView.h"
#include "searchui/SearchTextView.h"

#include <QSplitter>
#include <QToolBar>
#include <QVBoxLayout>

using namespace lm;

namespace
{

constexpr int listWidth = 300;

}

SearchWindow::SearchWindow(ResultModel* results)
    : m_results(results)
    , m_list(new CLMSearchResultView(*results))
    , m_page(new CLMSearchTextView)
    , m_toolBar(new QToolBar)
{
    // As a child of the window, the model is deleted along with it.
    results->setParent(this);
    auto* const panes = new QSplitter;
    panes->setHandleWidth(1);
    panes->setChildrenCollapsible(false);
    panes->addWidget(m_list);
    panes->addWidget(m_page);
    panes->setStretchFactor(1, 1);
    // The panes start at 300 and 600; extra width goes to the page through its stretch factor.
    panes->setSizes({listWidth, 2 * listWidth});
    m_toolBar->setIconSize({look::smallIcon, look::smallIcon});

    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(m_toolBar);
    layout->addWidget(panes, 1);
    setFocusProxy(m_list);
}

void SearchWindow::SetTOCVisible(bool visible)
{
    // Remembered separately, since isVisible() would also be false while the window itself is
    // hidden.
    m_isListVisible = visible;
    m_list->setVisible(visible);
}
