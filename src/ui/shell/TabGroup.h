#pragma once

#include <QTabBar>
#include <QTabWidget>

#include <optional>

namespace lm
{

/// Style sheets know what holds the active document by its property "active". `painted` shows the difference.
void markActive(QWidget* holder, QWidget* painted, bool isActive);

/// Lets a tab leave the bar under the mouse.
class TabBar : public QTabBar
{
    Q_OBJECT

public:
    using QTabBar::QTabBar;

    /// A click on a tab may scroll the bar, and the cross of another one comes under the resting pointer.
    bool isSlip(int closedTab);

signals:
    void draggedOutside(const QPoint& globalPosition);
    void droppedOutside(const QPoint& globalPosition);

protected:
    /// Long titles give way, so that short ones stay whole.
    QSize tabSizeHint(int index) const override { return QTabBar::tabSizeHint(index).boundedTo({longestTab, 1000}); }
    /// Where there are so many that nobody could read them any more, the bar scrolls.
    QSize minimumTabSizeHint(int index) const override { return tabSizeHint(index).boundedTo({leastTab, 1000}); }
    void tabLayoutChange() override;
    /// The keys go where one can see them, and a row without tabs has no height.
    void tabInserted(int) override { setFocusPolicy(Qt::TabFocus); }
    void tabRemoved(int) override { setFocusPolicy(count() ? Qt::TabFocus : Qt::NoFocus); }
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    static constexpr int longestTab = 210;
    static constexpr int leastTab = 170;

    bool m_isOutside = false;
    int m_seenAt = 0;                ///< the left end of the first tab, as it was painted last
    std::optional<QPoint> m_pressed; ///< where a tab was clicked last, on the screen
};

/// One group of tabs.
class TabGroup : public QTabWidget
{
    Q_OBJECT

public:
    explicit TabGroup(QWidget* parent);

    TabBar* bar() const { return static_cast<TabBar*>(tabBar()); }
    /// Many groups share the window that there is; it doesn't grow beyond the screen for them.
    QSize minimumSizeHint() const override { return {100, 80}; }

signals:
    void menuRequested(QWidget* page, const QPoint& globalPosition);

protected:
    bool event(QEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
};

} // namespace lm
