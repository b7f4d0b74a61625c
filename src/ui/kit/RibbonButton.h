#pragma once

#include <QAbstractButton>

class QAction;
class QMenu;

namespace lm
{

/// A button of the ribbon. It shows its action and does what that does; an arrow opens the menu. The button of an
/// action that is a menu's own opens it wherever it is clicked. Down opens the menu by key.
class RibbonButton : public QAbstractButton
{
    Q_OBJECT

public:
    enum Shape {
        large, ///< icon above text
        small, ///< icon beside text
        link,  ///< the same with the text that menus have
        iconOnly,
    };

    RibbonButton(QAction* action, QMenu* menu, Shape shape, QWidget* parent);

    QAction* action() const { return m_action; }
    void setShape(Shape shape);
    Shape shape() const { return m_shape; }
    void openMenu();
    bool hasMenu() const;

    QSize sizeHint() const override;

signals:
    void sizeChanged();

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void nextCheckState() override {} ///< the action decides

private:
    QAction* findChoice() const;
    void enable();
    void showAction();
    void drawGround(QPainter& painter) const;
    void drawLarge(QPainter& painter) const;
    void drawSmall(QPainter& painter) const;
    bool opensMenuOnly() const;
    /// Where a click opens the menu.
    QRect menuPart() const;

    QAction* const m_action;
    QMenu* const m_menu;
    const bool m_isFilledLater; ///< the menu, whenever it opens
    Shape m_shape;
    bool m_isOpen = false;
    bool m_isVisible = true; ///< as the action is; a group may hide it all the same
};

} // namespace lm
