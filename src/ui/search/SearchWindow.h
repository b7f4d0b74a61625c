#pragma once

#include "searchui/ResultModel.h"
#include "shell/Document.h"

class CLMSearchResultView;
class CLMSearchTextView;
class QSplitter;
class QToolBar;

namespace lm
{

/// A tool bar, the list of hits at the left, and the page of the chosen one.
class SearchWindow : public QWidget, public CLMLanternistView
{
    Q_OBJECT

public:
    /// The results become part of the window.
    explicit SearchWindow(ResultModel* results);

    ResultModel& results() const { return *m_results; }
    CLMSearchResultView* list() const { return m_list; }
    CLMSearchTextView* page() const { return m_page; }
    QToolBar* toolBar() const { return m_toolBar; }

    void SetTOCVisible(bool visible) override;
    bool IsTOCVisible() const override { return m_isListVisible; }
    void SetNotesVisible(bool) override {}
    bool IsNotesVisible() const override { return false; }

private:
    ResultModel* m_results;
    CLMSearchResultView* m_list;
    CLMSearchTextView* m_page;
    QToolBar* m_toolBar;
    bool m_isListVisible = true;
};

} // namespace lm
