#pragma once

#include "books/Book.h"

#include <QMainWindow>

#include <functional>

class CLMTOCTree;
class InfoPopup;
class CLMBookLocation;
class CLMView;
class QLabel;
class QSplitter;

/// The main window: the contents of the open book at the left, its page beside them.
class CMainFrame : public QMainWindow
{
    Q_OBJECT

public:
    /// The book that has something to show at a location which names none; null when no book has.
    using FindBook = std::function<CLMBookPtr(const CLMBookLocation&)>;

    /// Takes the view, which may be loading its first page already.
    CMainFrame(CLMView* view, FindBook findBook);

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    QWidget* makePageBar();
    void followLink(const QString& address);
    void showBesidePointer(const std::string& url);
    void showBook();
    void showSection();
    void restorePlace();

    CLMView* m_view;
    FindBook m_findBook;
    InfoPopup* m_popup = nullptr;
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
