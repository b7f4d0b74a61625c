#pragma once

#include <QMainWindow>

#include <string>

class CLMTOCTree;
class CLMView;
class QLabel;
class QSplitter;

/// The main window: the contents of the open book at the left, its page beside them.
class CMainFrame : public QMainWindow
{
    Q_OBJECT

public:
    /// Takes the view, which may be loading its first page already.
    explicit CMainFrame(CLMView* view);

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    QWidget* makePageBar();
    void showBook();
    void showSection();
    void restorePlace();

    CLMView* m_view;
    CLMTOCTree* m_contents;
    QSplitter* m_splitter;
    QLabel* m_place;
    QAction* m_previousPage = nullptr;
    QAction* m_nextPage = nullptr;
};

namespace lm
{

/// The address of the last window's page; empty when there was none.
std::string lastAddress();

} // namespace lm
