#pragma once

#include "views/parallel/ParallelPage.h"

#include <QTimer>

class QLabel;
class QProgressBar;
class QPushButton;
namespace lm
{
class OutsidePage;
}

/// Shows a page of the web, or a file, unchanged. Behind other windows it loads nothing until it is seen.
class CLMSimpleOnlineView : public lm::ParallelPage
{
    Q_OBJECT

public:
    /// Gives a page that opens a window another view for it; null keeps it from doing so.
    using MakeWindow = std::function<CLMSimpleOnlineView*()>;

    explicit CLMSimpleOnlineView(QWidget* parent = nullptr);

    void SetWindowMaker(MakeWindow make) { m_makeWindow = std::move(make); }
    /// Of what is shown, wherever the reader went from the page that was asked for.
    std::string GetPlace() const;
    void CopySelection() override;
    /// Goes to the next place in the page that has this text, and tells the reader when there is none.
    void FindNext(const QString& text, bool matchCase);

signals:
    /// The page has broken down again, and isn't loaded anew by itself.
    void brokeDown();

protected:
    void LoadAgain() override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    QWebEngineView* createWindow(QWebEnginePage::WebWindowType type) override;

private:
    lm::OutsidePage* m_page;
    MakeWindow m_makeWindow;
    QUrl m_broken; ///< the page that broke down last
};

namespace lm
{

/// The page, below a line that tells how far it is, and why it isn't there.
class OnlineWindow : public QWidget
{
    Q_OBJECT

public:
    OnlineWindow();

    CLMSimpleOnlineView* page() const { return m_page; }

private:
    QWidget* makeNotice();
    void tell(const QString& problem);

    CLMSimpleOnlineView* m_page;
    QUrl m_wanted; ///< what was to be loaded last
    QLabel* m_problem;
    QPushButton* m_outside;
    QWidget* m_notice;
    QProgressBar* m_progress;
    QTimer m_patience;
};

} // namespace lm
