#pragma once

#include <QFont>
#include <QIcon>
#include <QWidget>

#include <vector>

class QMenu;

namespace lm
{

struct GalleryItem {
    int id = 0;
    QString text = {};
    QIcon icon = {};
    QFont font = {}; ///< shows a sample of itself where there is no icon
};

/// Pictures to choose from. Whoever looks at one, by mouse or arrow keys, can be shown what it would do; then either it
/// is chosen, or the look ends and all must be as before.
class Gallery : public QWidget
{
    Q_OBJECT

public:
    Gallery(std::vector<GalleryItem> items, QSize itemSize, int columns, QWidget* parent = nullptr);

    const std::vector<GalleryItem>& items() const { return m_items; }
    /// The item that holds now; none for an id that isn't here.
    void setChecked(int id);
    int checked() const { return m_checked; }

    /// A menu that holds the gallery. It closes with the choice.
    QMenu* makeMenu(QWidget* parent);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return m_itemSize; }

signals:
    void hovered(int id);
    void left(); ///< after hovered(), when nothing was chosen
    void chosen(int id);

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void lookAt(int index);
    void choose();
    void nameItem();
    QRect rectOf(int index) const;
    int indexAt(const QPoint& point) const;
    int columnsShown() const;
    /// Rows above the window: a low gallery shows the row of the checked item.
    int hiddenRows() const;

    const std::vector<GalleryItem> m_items;
    const QSize m_itemSize;
    const int m_columns;
    int m_checked = -1;
    int m_hot = -1; ///< an index
    mutable int m_hiddenRows = 0;
};

} // namespace lm
