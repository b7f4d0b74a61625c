#pragma once

#include "shell/Document.h"
#include "views/View.h"

class CLMTOCTree;
class QSplitter;
class QToolBar;

namespace lm
{

/// The window of a book: a tool bar, the contents at the left, and the page.
class BookWindow : public QWidget, public CLMLanternistView
{
    Q_OBJECT

public:
    explicit BookWindow(CLMBookCache& books);

    CLMView* view() const { return m_view; }
    CLMTOCTree* contents() const { return m_contents; }
    QToolBar* toolBar() const { return m_toolBar; }

    void SetTOCVisible(bool visible) override;
    bool IsTOCVisible() const override { return m_isTOCVisible; }
    // Notes have no pane here yet.
    void SetNotesVisible(bool) override {}
    bool IsNotesVisible() const override { return false; }

protected:
    void showEvent(QShowEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void loadContents();
    void followReader();

    CLMView* m_view;
    CLMTOCTree* m_contents;
    QToolBar* m_toolBar;
    QSplitter* m_panes;
    int m_contentsWidth = 220; ///< as the user wants it, where there is room
    bool m_isTOCVisible = true;
};

} // namespace lm
