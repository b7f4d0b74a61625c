#pragma once

#include "kit/RibbonButton.h"

#include <QIcon>
#include <QWidget>

#include <array>
#include <functional>
#include <vector>

class QBoxLayout;
class QGridLayout;
class QLabel;
class QStackedWidget;
class QTabBar;
class QToolButton;

namespace lm
{

class Gallery;
class KeyTips;

/// What was opened to choose a command, such as a folded ribbon, closes with the choice.
void closePopups();

/// A captioned group of a ribbon page. What is added stands in columns: large buttons and galleries take a whole one,
/// small things share it by threes.
class RibbonGroup : public QWidget
{
    Q_OBJECT

public:
    /// `options` stands as a small button beside the caption.
    RibbonGroup(const QString& title, QAction* options, QWidget* parent);

    /// For the button that stands for the group where there is no room for more; else that of its first button.
    void setIcon(const QIcon& icon);

    /// With a menu it is a split button.
    void addButton(QAction* action, QMenu* menu = nullptr, RibbonButton::Shape shape = RibbonButton::large);
    void addCheckBox(QAction* action);
    void addWidget(QWidget* widget);
    /// The arrow beside the gallery opens a menu with a larger one of the same items. The menu takes further actions.
    QMenu* addGallery(Gallery* gallery, Gallery* larger, int width);
    void addSeparator();
    /// Until the next row, buttons without text stand side by side in a third of the height.
    void startRow();
    void endRow() { m_row = nullptr; }

    // How much room the group makes for others, from all captions shown to a single button that opens the group.
    static constexpr int collapsed = 4;
    int widthAt(int level);
    void setLevel(int level);
    bool isCollapsed() const { return m_level == collapsed; }

protected:
    bool eventFilter(QObject* popup, QEvent* event) override;
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    friend class KeyTips;

    struct Item {
        QWidget* widget; ///< null for a separator
        bool isTall;
        int galleryWidth; ///< 0 for what is none
    };

    void add(QWidget* widget, bool isTall, int galleryWidth = 0);
    void arrange(int level);
    void open();

    QAction* const m_self; ///< what the collapsed group shows
    RibbonButton* m_button;
    QWidget* m_popup;
    QWidget* m_content;
    QWidget* m_body;
    QGridLayout* m_grid;
    QBoxLayout* m_bottom;
    QWidget* m_row = nullptr;
    std::vector<Item> m_items;
    int m_level = 0;
    std::array<int, collapsed + 1> m_widths{};
};

/// One tab's groups. They become smaller, from the right, as the window does.
class RibbonPage : public QWidget
{
    Q_OBJECT

public:
    RibbonPage(const QString& title, const QIcon& icon, QWidget* parent);

    const QString& title() const { return m_title; }
    const QIcon& icon() const { return m_icon; }

    RibbonGroup* addGroup(const QString& title, QAction* options = nullptr);
    /// Adds the groups when the page is first seen; most pages of a start never are.
    void fillWhenSeen(std::function<void(RibbonPage&)> fill);

    void setVisible(bool visible) override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {0, sizeHint().height()}; }

signals:
    void filled();

protected:
    bool event(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void arrange();

    const QString m_title;
    const QIcon m_icon; ///< none but on context tabs
    std::function<void(RibbonPage&)> m_fill;
    std::vector<RibbonGroup*> m_groups;
};

/// The program's commands on tabs, over the actions that menus and keys use too. F10 or Alt shows letters to type.
class Ribbon : public QWidget
{
    Q_OBJECT

public:
    explicit Ribbon(QWidget* parent = nullptr);

    /// The menu at the left end, with what concerns the whole program.
    void setMenu(const QString& title, QMenu* menu);
    /// By their order.
    int currentTab() const;
    void setCurrentTab(int tab);

    /// At the right end. A field gives way to the tabs, as far as its least width.
    void addField(QWidget* field, int leastWidth, int width);
    void addCorner(QAction* action, QMenu* menu = nullptr);
    /// With less, what stands beside the tabs lies over each other.
    int leastWidth() const;

    /// Folded, only the tabs show, and a click on one opens its page until a command is chosen. A double click on a tab
    /// folds and unfolds too.
    void setFolded(bool folded);
    bool isFolded() const { return m_isFolded; }

    RibbonPage* addTab(const QString& title);
    /// A tab for one kind of thing, marked by a colour. Hidden until that thing is at hand.
    RibbonPage* addContextTab(const QString& title, const QColor& color);
    /// Shown, it becomes the current one; hidden, it gives way to the tab that was there before.
    void showContextTab(RibbonPage* page, bool visible);
    /// What a window that closes leads back to takes no tab's place under the reader's hand: not before he writes
    /// there.
    void keepTab();

    /// Small buttons that always show. Users add and remove theirs by a right click on any button; the ribbon's own
    /// actions are in that menu, too.
    void setQuickAccess(const QList<QAction*>& actions);
    const QList<QAction*>& quickAccess() const { return m_quickAccess; }

signals:
    void quickAccessChanged();
    void foldedChanged(bool folded);
    void left(); ///< the user wants to go on with what he did before

protected:
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    friend class KeyTips;

    void fitField();
    void fitTabs();
    void openPage();
    void orderKeys(const RibbonPage& page);
    void hearReader(QObject* receiver, const QEvent& event);
    /// The number of tabs where it has none.
    int tabOf(const RibbonPage* page) const;
    void insertTab(RibbonPage* page);

    QBoxLayout* m_strip;
    QToolButton* m_menuButton;
    QWidget* m_quickAccessBar;
    QTabBar* m_tabs;
    std::vector<RibbonPage*> m_tabPages; ///< of each tab
    QStackedWidget* m_pages;
    QWidget* m_field = nullptr;
    int m_leastFieldWidth = 0;
    int m_fieldWidth = 0;
    RibbonPage* m_pageBefore = nullptr; ///< the last one that is no context tab's
    RibbonPage* m_pageToCome = nullptr; ///< once the reader writes
    bool m_isTabKept = false;           ///< until he does something
    QList<QAction*> m_quickAccess;
    bool m_isFolded = false;
    bool m_isSecondHalf = false; ///< of a double click on a tab
    bool m_isOnCurrentTab = true;
};

} // namespace lm
