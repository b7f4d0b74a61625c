/*
 * Draws a program's commands as a row of tabs with a page of captioned groups under it, and makes
 * it all fit whatever width the window leaves. Groups keep their items in a list and lay them out
 * anew for each level of tightness; a page asks them for their width at each level, picks the
 * levels and places them by hand, without a layout. The ribbon keeps m_tabPages in step with the
 * tab bar, so that a tab's number finds its page in the stack, and turns that stack into a popup
 * when folded. Choosing a command ends in endVisit(), which closes popups and tells by the focus
 * whether to emit left().
 */
#include "kit/Ribbon.h"

#include "kit/DoubleClicks.h"
#include "kit/Gallery.h"
#include "kit/Icons.h"
#include "kit/KeyTips.h"
#include "kit/TextKeys.h"
#include "kit/Theme.h"

#include <QApplication>
#include <QCheckBox>
#include <QContextMenuEvent>
#include <QGridLayout>
#include <QLabel>
#include <QMenu>
#include <QPainter>
#include <QScreen>
#include <QStackedWidget>
#include <QStyle>
#include <QTabBar>
#include <QToolButton>

#include <algorithm>

namespace lm
{

namespace
{

constexpr int rows = 3;
/// How many of a group's large buttons keep their names when it becomes smaller: all, two columns, none.
constexpr std::array namedButtons = {0, 1000, 2 * rows, 0};
// A row's least height in pixels. Large things span three of them, so a group's body is at least
// 72 high, and as high with one small button as with three.
constexpr int rowHeight = 24;

/// A check box that is the action.
class ActionCheckBox : public QCheckBox
{
public:
    ActionCheckBox(QAction* action, QWidget* parent)
        : QCheckBox(parent)
    {
        // A click leaves the keys with the document.
        setFocusPolicy(Qt::TabFocus);
        const auto show = [this, action] {
            setText(action->iconText());
            setToolTip(action->statusTip());
            setEnabled(action->isEnabled());
            setChecked(action->isChecked());
        };
        connect(action, &QAction::changed, this, show);
        // The action decides what becomes of it. Screen readers check a box without a click.
        connect(this, &QCheckBox::toggled, action, [action, show](bool isOn) {
            // show() sets the check mark too, which brings the signal back here. Equal states end
            // that round; without the test, every change of the action would trigger it once more.
            if (isOn == action->isChecked())
                return;
            action->trigger();
            // The trigger may leave the action as it was, for one that cannot be checked, say.
            // Then the box has to go back to what the action says.
            show();
        });
        show();
    }
};

/// Where there is little room, the name of a context tab is cut, and pushes no other out of sight.
class RibbonTabs : public QTabBar
{
public:
    explicit RibbonTabs(QWidget* parent)
        : QTabBar(parent)
    {
        setElideMode(Qt::ElideRight);
    }

    void setRoom(int room)
    {
        if (std::exchange(m_room, room) != room && count() > 0)
            setTabText(count() - 1, tabText(count() - 1)); // lays them out anew
    }

protected:
    // A tab with an icon is a context tab. It gets what the plain tabs leave of the room, though
    // not less than 60 and not more than it wants: with room for 500, plain tabs of 430 and a wish
    // for 120, it becomes 70 wide.
    QSize tabSizeHint(int tab) const override
    {
        constexpr int leastWidth = 60;
        const QSize wanted = QTabBar::tabSizeHint(tab);
        // Plain tabs keep their full width. The second test also keeps the bounds of the clamp
        // below in order, which need the wish to be no less than the least width.
        if (tabIcon(tab).isNull() || wanted.width() <= leastWidth)
            return wanted;
        int room = m_room;
        for (int i = 0; i < count(); ++i)
            room -= tabIcon(i).isNull() ? QTabBar::tabSizeHint(i).width() : 0;
        return {std::clamp(room, leastWidth, wanted.width()), wanted.height()};
    }
    // With eliding on, the bar's own minimum would let plain tabs be cut as well. The same answer
    // for both leaves only context tabs to give way.
    QSize minimumTabSizeHint(int tab) const override { return tabSizeHint(tab); }

private:
    int m_room = QWIDGETSIZE_MAX;
};

QHBoxLayout* makeRow(QWidget* parent, int spacing)
{
    auto* const layout = new QHBoxLayout(parent);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(spacing);
    return layout;
}

/// What the reader has chosen there by keys ends his visit. He goes on in what it has opened, or where he was.
void endVisit(const QWidget& buttons)
{
    closePopups();
    QWidget* ribbon = buttons.parentWidget();
    while (ribbon && !qobject_cast<Ribbon*>(ribbon))
        ribbon = ribbon->parentWidget();
    if (!ribbon)
        return;
    // The page of a folded one is a window of its own, and keeps its last button when it has closed.
    const QWidget* const focus = ribbon->window()->focusWidget();
    const bool isFolded = buttons.window() != ribbon->window();
    // The action may have come from a menu or a shortcut while the focus was in the document; then
    // there is no visit to end. Unfolded, the focus must lie within the given buttons; folded, the
    // main window still has it on the tabs from which the page was opened.
    if (isFolded ? qobject_cast<const QTabBar*>(focus) && ribbon->isAncestorOf(focus) : buttons.isAncestorOf(focus))
        emit static_cast<Ribbon*>(ribbon)->left();
}

} // namespace

void closePopups()
{
    while (QWidget* const popup = QApplication::activePopupWidget())
        popup->close();
}

// The content, that is body and caption, is one widget that moves between this group's layout and
// the popup. m_self is the action of the button that takes its place when the group is collapsed,
// and triggering it opens the popup.
RibbonGroup::RibbonGroup(const QString& title, QAction* options, QWidget* parent)
    : QWidget(parent)
    , m_self(new QAction(title, this))
    , m_popup(new QWidget(this, Qt::Popup))
    , m_content(new QWidget(this))
    , m_body(new QWidget(m_content))
{
    auto* const popupLayout = makeRow(m_popup, 0);
    popupLayout->setContentsMargins(look::tight, look::tight, look::tight, look::tight);
    m_popup->setObjectName(QStringLiteral("ribbonPopup"));
    m_popup->setAccessibleName(title);
    m_popup->setAttribute(Qt::WA_StyledBackground);
    m_popup->installEventFilter(this);

    m_grid = new QGridLayout(m_body);
    m_grid->setContentsMargins(0, 0, 0, 0);
    m_grid->setHorizontalSpacing(2);
    m_grid->setVerticalSpacing(0);
    for (int i = 0; i < rows; ++i)
        m_grid->setRowMinimumHeight(i, rowHeight);

    auto* const caption = new QLabel(title, m_content);
    caption->setObjectName(QStringLiteral("dim"));
    caption->setFont(look::small());
    caption->setAlignment(Qt::AlignCenter);
    m_bottom = new QHBoxLayout;
    m_bottom->setSpacing(0);
    m_bottom->addWidget(caption, 1);
    if (options) {
        auto* const button = new QToolButton(m_content);
        button->setObjectName(QStringLiteral("ribbonOptions"));
        button->setIcon(icon(QStringLiteral("settings")));
        button->setIconSize({12, 12});
        button->setFixedHeight(caption->sizeHint().height());
        button->setToolTip(options->iconText());
        connect(button, &QToolButton::clicked, options, &QAction::trigger);
        // Connected to the action and not to the button, so that it also runs when the options are
        // opened some other way; endVisit() sorts out by the focus whether the reader was here.
        connect(options, &QAction::triggered, this, [this] { endVisit(*this); });
        m_bottom->addWidget(button);
    }
    auto* const content = new QVBoxLayout(m_content);
    content->setContentsMargins(0, 0, 0, 0);
    content->setSpacing(2);
    content->addWidget(m_body, 1);
    content->addLayout(m_bottom);

    m_button = new RibbonButton(m_self, nullptr, RibbonButton::large, this);
    m_button->hide();
    connect(m_self, &QAction::triggered, this, &RibbonGroup::open);

    auto* const layout = makeRow(this, 0);
    // One pixel more at the right is for the dividing line that paintEvent() draws at width() - 1.
    layout->setContentsMargins(look::tight, look::tight, look::tight + 1, 2);
    layout->addWidget(m_content);
    layout->addWidget(m_button, 0, Qt::AlignTop);
}

// Within a row, the widget goes into the row's own layout and makes no item, as the row is one
// already. Either way the measured widths no longer hold: 0 marks a width that widthAt() has to
// measure again.
void RibbonGroup::add(QWidget* widget, bool isTall, int galleryWidth)
{
    if (m_row)
        m_row->layout()->addWidget(widget);
    else
        m_items.push_back({widget, isTall, galleryWidth});
    m_widths.fill(0);
    arrange(m_level);
}

void RibbonGroup::setIcon(const QIcon& icon)
{
    m_self->setIcon(icon);
}

void RibbonGroup::addButton(QAction* action, QMenu* menu, RibbonButton::Shape shape)
{
    if (m_row)
        shape = RibbonButton::iconOnly;
    if (m_self->icon().isNull())
        setIcon(action->icon());
    auto* const button = new RibbonButton(action, menu, shape, m_body);
    connect(action, &QAction::triggered, this, [this] { endVisit(*this); });
    if (menu)
        connect(menu, &QMenu::triggered, this, [this] { endVisit(*this); });
    // updateGeometry() makes Qt send the page a LayoutRequest, and the page shares out the room
    // again. The widths must be forgotten first, or it would reckon with the old ones.
    connect(button, &RibbonButton::sizeChanged, this, [this] {
        m_widths.fill(0);
        updateGeometry();
    });
    add(button, shape == RibbonButton::large);
}

void RibbonGroup::addCheckBox(QAction* action)
{
    if (m_self->icon().isNull())
        setIcon(action->icon());
    add(new ActionCheckBox(action, m_body), false);
}

void RibbonGroup::addWidget(QWidget* widget)
{
    add(widget, false);
}

QMenu* RibbonGroup::addGallery(Gallery* gallery, Gallery* larger, int width)
{
    auto* const frame = new QWidget(m_body);
    frame->setObjectName(QStringLiteral("ribbonGallery"));
    frame->setAttribute(Qt::WA_StyledBackground);
    auto* const layout = makeRow(frame, 0);
    layout->setContentsMargins(1, 1, 1, 1);
    // The frame's fixed width, which arrange() sets for each level, decides how wide the gallery
    // is; its own size hint must not count.
    gallery->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    layout->addWidget(gallery, 1);
    auto* const more = new QToolButton(frame);
    more->setIcon(icon(QStringLiteral("expand")));
    more->setIconSize({10, 10});
    more->setToolTip(tr("More"));
    more->setAccessibleName(m_self->text() + QStringLiteral(", ") + more->toolTip());
    more->setPopupMode(QToolButton::InstantPopup);
    QMenu* const menu = larger->makeMenu(more);
    more->setMenu(menu);
    more->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Expanding);
    layout->addWidget(more);
    // Each gallery passes its choice on to the other, so that the small one and the one in the
    // menu mark the same item.
    for (const auto& [one, other] : {std::pair(gallery, larger), std::pair(larger, gallery)}) {
        connect(one, &Gallery::chosen, other, &Gallery::setChecked);
        connect(one, &Gallery::chosen, this, [this] { endVisit(*this); });
    }
    add(frame, true, width);
    return menu;
}

void RibbonGroup::addSeparator()
{
    // Without a widget, and tall, it ends the column begun before it. It is placed when arrange()
    // next runs, which the next add() sees to.
    m_items.push_back({nullptr, true, 0});
}

void RibbonGroup::startRow()
{
    // A row still open has to end first, or add() would put the new one inside it instead of into
    // the grid.
    m_row = nullptr;
    auto* const row = new QWidget(m_body);
    makeRow(row, 1)->setAlignment(Qt::AlignLeft);
    add(row, false);
    m_row = row;
}

// Fills the grid column by column, each three rows high. Two small things and then a large button,
// at level 0, take rows 0 and 1 of the first column and the whole second one. It only lays out:
// m_level stays as it is, so widthAt() can use it to try a level.
void RibbonGroup::arrange(int level)
{
    // This deletes the layout items and not the widgets, which go back into the grid below.
    while (QLayoutItem* const item = m_grid->takeAt(0))
        delete item;
    // Separators leave a least width on their columns, and a grid keeps its columns once it has
    // had them. At another level the same column may hold buttons.
    for (int column = 0; column < m_grid->columnCount(); ++column)
        m_grid->setColumnMinimumWidth(column, 0);
    // Opened from its button, a group has all the room it wants.
    const int tightness = level == collapsed ? 0 : level;
    int largeButtons = 0;

    int column = 0;
    int row = 0;
    for (const Item& item : m_items) {
        auto* const button = qobject_cast<RibbonButton*>(item.widget);
        // As soon as there is any tightness, large buttons stand by threes like small ones.
        // Galleries and separators still take a whole column.
        const bool isTall = item.isTall && (tightness == 0 || !button);
        // With eight large buttons, level 1 shows all of them small with names, level 2 names the
        // first six and leaves two as icons, and level 3 shows icons only. The counter runs only
        // over buttons added as large; others keep their shape.
        if (button && item.isTall)
            button->setShape(tightness == 0                             ? RibbonButton::large
                             : largeButtons++ < namedButtons[tightness] ? RibbonButton::small
                                                                        : RibbonButton::iconOnly);
        // A gallery 300 wide gets 300, 150, 100 and 100 at levels 0 to 3.
        if (item.galleryWidth)
            item.widget->setFixedWidth(item.galleryWidth / std::min(tightness + 1, 3));
        if (isTall && row > 0) {
            ++column;
            row = 0;
        }
        if (!item.widget) {
            // An empty column of its own makes the gap. The row is 0 here, so what follows starts
            // at the top of the next column.
            m_grid->setColumnMinimumWidth(column++, look::gap);
            continue;
        }
        m_grid->addWidget(item.widget, row, column, isTall ? rows : 1, 1, isTall ? Qt::Alignment() : Qt::AlignVCenter);
        row = isTall ? rows : row + 1;
        if (row == rows) {
            ++column;
            row = 0;
        }
    }
}

// Measures by laying the group out at that level and then putting it back to its current one,
// which is why it is not const. The result is kept until something changes the contents, the style
// or the font. Collapsed, the button alone counts.
int RibbonGroup::widthAt(int level)
{
    if (!m_widths[level]) {
        int width = m_button->sizeHint().width();
        if (level < collapsed) {
            arrange(level);
            m_grid->invalidate();
            // A long caption can be wider than the buttons above it, and then it sets the width.
            width = std::max(m_grid->sizeHint().width(), m_bottom->sizeHint().width());
            arrange(m_level);
        }
        const QMargins margins = layout()->contentsMargins();
        m_widths[level] = width + margins.left() + margins.right();
    }
    return m_widths[level];
}

// Between open levels only the grid changes. The content moves to the popup or back only when the
// group becomes collapsed or ceases to be.
void RibbonGroup::setLevel(int level)
{
    if (level == m_level)
        return;
    const bool wasCollapsed = std::exchange(m_level, level) == collapsed;
    arrange(level);
    if (wasCollapsed == (level == collapsed))
        return;
    m_button->setVisible(level == collapsed);
    if (level == collapsed) {
        m_popup->layout()->addWidget(m_content);
    } else {
        m_popup->hide();
        static_cast<QBoxLayout*>(layout())->insertWidget(0, m_content);
        // Changing its parent hides a widget, so it has to be shown again.
        m_content->show();
    }
}

void RibbonGroup::open()
{
    m_content->show();
    m_popup->adjustSize();
    const QPoint place = mapToGlobal(rect().bottomLeft());
    // Keeps the popup's right edge on the screen. right() is the last pixel inside, hence the 1:
    // with a right of 1919 and a popup 300 wide, a group at 1800 opens it at 1620.
    m_popup->move(std::min(place.x(), screen()->availableGeometry().right() + 1 - m_popup->width()), place.y());
    m_popup->show();
    m_popup->setFocus();
}

/// Nobody tells the button that the pointer left it for what it opened.
bool RibbonGroup::eventFilter(QObject* popup, QEvent* event)
{
    if (event->type() == QEvent::Hide) {
        m_button->setAttribute(Qt::WA_UnderMouse, m_button->rect().contains(m_button->mapFromGlobal(QCursor::pos())));
        m_button->update();
    }
    return QWidget::eventFilter(popup, event);
}

bool RibbonGroup::event(QEvent* event)
{
    // Widths were measured with the old font and style, and widthAt() would go on handing them
    // out.
    if (event->type() == QEvent::StyleChange || event->type() == QEvent::FontChange)
        m_widths.fill(0);
    return QWidget::event(event);
}

void RibbonGroup::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setPen(colors().line);
    painter.drawLine(width() - 1, look::gap, width() - 1, height() - look::gap);
}

RibbonPage::RibbonPage(const QString& title, const QIcon& icon, QWidget* parent)
    : QWidget(parent)
    , m_title(title)
    , m_icon(icon)
{
}

RibbonGroup* RibbonPage::addGroup(const QString& title, QAction* options)
{
    m_groups.push_back(new RibbonGroup(title, options, this));
    return m_groups.back();
}

void RibbonPage::fillWhenSeen(std::function<void(RibbonPage&)> fill)
{
    m_fill = std::move(fill);
    // A page that the stack shows already may get no further call of setVisible(), so it is filled
    // at once.
    if (!isHidden())
        setVisible(true);
}

void RibbonPage::setVisible(bool visible)
{
    if (visible && m_fill) {
        // Filled before the page shows, so that the groups appear together with it. The function
        // is taken out of m_fill before it runs, so it runs once, even if filling leads back here.
        std::exchange(m_fill, nullptr)(*this);
        emit filled();
    }
    QWidget::setVisible(visible);
}

QSize RibbonPage::sizeHint() const
{
    QSize size;
    for (RibbonGroup* const group : m_groups)
        size = {size.width() + group->widthAt(0), std::max(size.height(), group->sizeHint().height())};
    return size;
}

bool RibbonPage::event(QEvent* event)
{
    // The page has no layout to hear that a group wants another size; the request ends up here
    // instead.
    if (event->type() == QEvent::LayoutRequest)
        arrange();
    return QWidget::event(event);
}

void RibbonPage::resizeEvent(QResizeEvent*)
{
    arrange();
}

// Finds the least tight levels that fit, in two passes. The first goes through the levels, and
// within each from the right, until the sum fits. If all groups are collapsed and it still does
// not, the last ones run past the right edge.
void RibbonPage::arrange()
{
    std::vector<int> chosen(m_groups.size(), 0);
    const auto total = [&] {
        int sum = 0;
        for (std::size_t i = 0; i < m_groups.size(); ++i)
            sum += m_groups[i]->widthAt(chosen[i]);
        return sum;
    };
    for (int level = 1; level <= RibbonGroup::collapsed; ++level) {
        for (std::size_t i = m_groups.size(); i-- > 0 && total() > width();) {
            // A step that wins nothing only hides captions.
            if (m_groups[i]->widthAt(level) < m_groups[i]->widthAt(chosen[i]))
                chosen[i] = level;
        }
    }
    // What the last step won beyond need goes back to those at the left.
    for (std::size_t i = 0; i < m_groups.size(); ++i) {
        // Say there is room for 230, the left group is 200 or 120 wide at levels 0 and 1, and the
        // right one 100 or 90. The first pass puts both at level 1, which makes 210. Here the left
        // one cannot have its 200 back, as 290 is too much, but the right one can: 220 fits.
        const int least = chosen[i];
        for (chosen[i] = 0; chosen[i] < least && total() > width();)
            ++chosen[i];
    }
    int x = 0;
    for (std::size_t i = 0; i < m_groups.size(); ++i) {
        m_groups[i]->setLevel(chosen[i]);
        const int groupWidth = m_groups[i]->widthAt(chosen[i]);
        m_groups[i]->setGeometry(x, 0, groupWidth, height());
        x += groupWidth;
    }
}

Ribbon::Ribbon(QWidget* parent)
    : QWidget(parent)
    , m_menuButton(new QToolButton(this))
    , m_quickAccessBar(new QWidget(this))
    , m_tabs(new RibbonTabs(this))
    , m_pages(new QStackedWidget(this))
{
    setObjectName(QStringLiteral("ribbon"));
    setAttribute(Qt::WA_StyledBackground);
    m_menuButton->setObjectName(QStringLiteral("ribbonMenu"));
    m_menuButton->setPopupMode(QToolButton::InstantPopup);
    m_menuButton->hide();
    makeRow(m_quickAccessBar, 0);
    m_tabs->setExpanding(false);
    m_tabs->setIconSize({10, 10});
    m_pages->setObjectName(QStringLiteral("ribbonPages"));

    m_strip = makeRow(nullptr, look::tight);
    m_strip->setContentsMargins(look::tight, 0, look::tight, 0);
    m_strip->addWidget(m_menuButton);
    m_strip->addWidget(m_quickAccessBar);
    m_strip->addWidget(m_tabs, 0, Qt::AlignBottom);
    m_strip->addStretch(1);

    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addLayout(m_strip);
    layout->addWidget(m_pages);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);

    // Looks the page up by the tab's number, so m_tabPages must already match whenever the bar may
    // emit this. m_pageBefore remembers plain tabs only, as a context tab may be gone when its
    // successor is sought.
    connect(m_tabs, &QTabBar::currentChanged, this, [this](int tab) {
        m_pages->setCurrentWidget(m_tabPages[tab]);
        if (m_tabPages[tab]->icon().isNull())
            m_pageBefore = m_tabPages[tab];
    });
    connect(m_tabs, &QTabBar::tabBarClicked, this, [this](int tab) {
        // The signal comes before the bar changes its current tab, so this tells whether the click
        // met the tab that was open. For the second half of a double click the answer of the first
        // one stands, since by then the tab is current in any case.
        if (!std::exchange(m_isSecondHalf, false))
            m_isOnCurrentTab = tab == m_tabs->currentIndex();
        openPage();
    });
    // The second half of a double click comes as a click of its own, too.
    connect(m_tabs, &QTabBar::tabBarDoubleClicked, this, [this] { m_isSecondHalf = true; });
    // Once the click is over: a ribbon that folds must not open a page by the same one.
    connect(
        m_tabs, &QTabBar::tabBarDoubleClicked, this,
        [this] {
            if (m_isOnCurrentTab) // else the first half went there, and the reader wants what it has
                setFolded(!m_isFolded);
        },
        Qt::QueuedConnection);
    m_pages->installEventFilter(this);
    m_pages->setProperty(DoubleClicks::isWanted, true);
    new KeyTips(this);
}

void Ribbon::setMenu(const QString& title, QMenu* menu)
{
    m_menuButton->setText(title);
    m_menuButton->setMenu(menu);
    m_menuButton->show();
}

void Ribbon::addField(QWidget* field, int leastWidth, int width)
{
    m_field = field;
    m_leastFieldWidth = leastWidth;
    m_fieldWidth = width;
    field->setFixedWidth(width);
    m_strip->addWidget(field);
}

void Ribbon::fitField()
{
    if (!m_field)
        return;
    // The field has a fixed width, so its minimum is its present width. At 200, with a strip that
    // wants 850 and has 800, it shrinks to 150; when room comes back, the missing part is negative
    // and it grows, up to m_fieldWidth.
    const int now = m_field->minimumWidth();
    const int missing = m_strip->sizeHint().width() - width();
    const int fitting = std::clamp(now - missing, m_leastFieldWidth, m_fieldWidth);
    if (fitting != now)
        m_field->setFixedWidth(fitting);
}

/// Where letters are large, tabs stand closer: a context tab would push the first ones out of sight.
void Ribbon::fitTabs()
{
    constexpr int padding = 2 * 11; // in program.qss
    int wanted = 0;
    int context = 0;
    // Goes over the pages of the stack and not over m_tabPages, so that context tabs count before
    // they show. The widths come from the titles and a constant padding, so the sum does not
    // depend on how close the tabs stand now.
    for (const RibbonPage* const page : m_pages->findChildren<RibbonPage*>(Qt::FindDirectChildrenOnly)) {
        const int width = m_tabs->fontMetrics().horizontalAdvance(page->title()) + padding;
        if (page->icon().isNull())
            wanted += width;
        else if (!context || width < context)
            context = width + m_tabs->iconSize().width();
    }
    // What the tabs can have when all else is at its least. leastWidth() contains the tabs' own
    // minimum, which is therefore added back: 1000 less 400, with 100 of those for the tabs, gives
    // 700.
    const int room = width() - leastWidth() + m_tabs->minimumSizeHint().width();
    static_cast<RibbonTabs*>(m_tabs)->setRoom(room);
    const bool areClose = wanted + context > room;
    if (m_tabs->property("areClose") == areClose)
        return;
    m_tabs->setProperty("areClose", areClose);
    // The style sheet looks at the property only when a widget is polished, so a new value alone
    // would change nothing.
    m_tabs->style()->unpolish(m_tabs);
    m_tabs->style()->polish(m_tabs);
    QEvent anew(QEvent::StyleChange); // or they keep the room that they had
    QApplication::sendEvent(m_tabs, &anew);
}

bool Ribbon::event(QEvent* event)
{
    if (event->type() == QEvent::Resize || event->type() == QEvent::LayoutRequest) {
        // Tabs first: their spacing changes what the strip wants, and the field is fitted to that.
        fitTabs();
        fitField();
    }
    return QWidget::event(event);
}

void Ribbon::addCorner(QAction* action, QMenu* menu)
{
    m_strip->addWidget(new RibbonButton(action, menu, RibbonButton::iconOnly, this));
}

int Ribbon::leastWidth() const
{
    // The field may still shrink by this much, so it does not count as needed: now 200 wide and at
    // least 80, it takes 120 off the strip's minimum.
    const int spare = m_field ? m_field->minimumWidth() - m_leastFieldWidth : 0;
    return m_strip->minimumSize().width() - spare;
}

int Ribbon::currentTab() const
{
    return m_tabs->currentIndex();
}

void Ribbon::setCurrentTab(int tab)
{
    m_tabs->setCurrentIndex(tab);
}

int Ribbon::tabOf(const RibbonPage* page) const
{
    return int(std::ranges::find(m_tabPages, page) - m_tabPages.begin());
}

/// Tabs stand in the order of their pages.
void Ribbon::insertTab(RibbonPage* page)
{
    // The stack holds all pages in the order they were added, hidden context pages too. With pages
    // 0, 1 and 3 on tabs, page 2 becomes tab 2.
    const auto place = std::ranges::lower_bound(m_tabPages, m_pages->indexOf(page), {},
                                                [this](RibbonPage* each) { return m_pages->indexOf(each); });
    const int tab = int(place - m_tabPages.begin());
    // Before the bar gets its tab: the first tab in an empty bar becomes current at once, and the
    // slot for that looks here for its page.
    m_tabPages.insert(place, page);
    m_tabs->insertTab(tab, page->icon(), page->title());
    if (!page->icon().isNull())
        m_tabs->setTabToolTip(tab, page->title());
}

RibbonPage* Ribbon::addTab(const QString& title)
{
    // An invalid colour gives no icon, and a missing icon is what marks a plain tab throughout.
    RibbonPage* const page = addContextTab(title, {});
    insertTab(page);
    return page;
}

RibbonPage* Ribbon::addContextTab(const QString& title, const QColor& color)
{
    auto* const page = new RibbonPage(title, color.isValid() ? colorIcon(color) : QIcon(), m_pages);
    m_pages->addWidget(page);
    connect(page, &RibbonPage::filled, this, [this, page] { orderKeys(*page); });
    return page;
}

/// The Tab key goes from the tabs into their page, whatever was there before it.
void Ribbon::orderKeys(const RibbonPage& page)
{
    QWidget* before = m_tabs;
    for (QWidget* const part : page.findChildren<QWidget*>()) {
        // Parts in another window, such as those in the popup of a collapsed group, are left out,
        // as a tab order holds only within one window.
        if (part->focusPolicy() != Qt::NoFocus && part->window() == window())
            setTabOrder(std::exchange(before, part), part);
    }
}

/// A hidden tab would still be read out, and behind the last one that shows the bar finds no end to scroll to.
void Ribbon::showContextTab(RibbonPage* page, bool visible)
{
    const int tab = tabOf(page);
    // tabOf() gives the number of tabs for a page without one, so this compares the wish with what
    // is shown already.
    if (visible == (tab < m_tabs->count()))
        return;
    if (!visible && page == m_pageToCome)
        m_pageToCome = nullptr;
    if (visible) {
        insertTab(page);
        if (m_pages->underMouse()) // a second click would hit what comes there
            keepTab();
        // While the tab is kept, the new one appears without becoming current, and hearReader()
        // goes to it once the reader writes.
        if (m_isTabKept)
            m_pageToCome = page;
        else
            m_tabs->setCurrentIndex(tabOf(page));
        return;
    }
    // Leave the tab while the lists still match, then take the page out before its tab. The
    // removal can shift the current tab's number and emit it, and that number has to fit the
    // shortened list.
    if (m_tabs->currentIndex() == tab)
        m_tabs->setCurrentIndex(tabOf(m_pageBefore));
    m_tabPages.erase(m_tabPages.begin() + tab);
    m_tabs->removeTab(tab);
}

void Ribbon::setFolded(bool folded)
{
    if (folded == m_isFolded)
        return;
    m_isFolded = folded;
    // As a popup the stack is a window of its own and takes no room in the ribbon. Changing its
    // window type hides it, so it waits for openPage(), or for the show() below when unfolded.
    m_pages->setParent(this, folded ? Qt::Popup : Qt::Widget);
    if (!folded) {
        layout()->addWidget(m_pages);
        m_pages->show();
        for (const RibbonPage* const page : m_pages->findChildren<RibbonPage*>(Qt::FindDirectChildrenOnly))
            orderKeys(*page); // it comes back behind all others
    }
    emit foldedChanged(folded);
}

/// Of a folded ribbon.
void Ribbon::openPage()
{
    if (!m_isFolded)
        return;
    m_pages->resize(width(), m_pages->sizeHint().height());
    m_pages->move(mapToGlobal(QPoint(0, height())));
    m_pages->show();
}

void Ribbon::keepTab()
{
    m_isTabKept = true;
    // On the whole application, since the key or click it waits for may go to any widget. Qt does
    // not install the same filter twice; hearReader() takes it off.
    qApp->installEventFilter(this);
}

void Ribbon::hearReader(QObject* receiver, const QEvent& event)
{
    const bool isInput = event.type() == QEvent::KeyPress || event.type() == QEvent::MouseButtonPress;
    if ((!m_isTabKept && !m_pageToCome) || !isInput || !receiver->isWidgetType())
        return;
    auto* const widget = static_cast<QWidget*>(receiver);
    // A click, or a key that gives text, can bring the waiting page. Other keys count only if
    // isReadersKey() says so, and then they merely end the keeping.
    const bool isWritten =
        event.type() == QEvent::MouseButtonPress || !static_cast<const QKeyEvent&>(event).text().isEmpty();
    // What he answers a dialog is no text of his.
    if (isAncestorOf(widget) || widget->window()->isModal() || (!isWritten && !isReadersKey(*receiver, event)))
        return;
    m_isTabKept = false;
    if (m_pageToCome && isWritten && takesText(*widget))
        m_tabs->setCurrentIndex(tabOf(std::exchange(m_pageToCome, nullptr)));
    // A page that still waits needs the filter, even though the tab is no longer kept.
    if (!m_pageToCome)
        qApp->removeEventFilter(this);
}

/// The page that a folded ribbon shows gets the clicks on what stands above it, and the second half of the one that
/// opened it.
bool Ribbon::eventFilter(QObject* object, QEvent* event)
{
    hearReader(object, *event);
    // As a filter of the application it sees the events of all objects, and lets them pass.
    if (object != m_pages)
        return false;
    const bool isPress = event->type() == QEvent::MouseButtonPress;
    if (!m_isFolded || (!isPress && event->type() != QEvent::MouseButtonDblClick))
        return QWidget::eventFilter(object, event);
    // The popup receives clicks outside itself as well, so only the global position tells what the
    // reader hit in the ribbon.
    const QPoint where = static_cast<QMouseEvent*>(event)->globalPosition().toPoint();
    if (auto* const button = qobject_cast<QAbstractButton*>(childAt(mapFromGlobal(where)));
        button && isPress && static_cast<QMouseEvent*>(event)->button() == Qt::LeftButton) {
        m_pages->hide();
        const auto press = [this, button] { button == m_menuButton ? m_menuButton->showMenu() : button->click(); };
        // Queued, so that the popup is gone and this press is over before the button acts, which
        // may open a menu or another popup.
        QMetaObject::invokeMethod(button, press, Qt::QueuedConnection);
        return true;
    }
    const int tab = m_tabs->tabAt(m_tabs->mapFromGlobal(where));
    // A press on the current tab goes on to the popup, which closes as Qt's popups do when the
    // press falls outside them. A press on another tab changes the page instead, and a double
    // click unfolds the ribbon.
    if (tab < 0 || (isPress && tab == m_tabs->currentIndex()))
        return QWidget::eventFilter(object, event);
    if (isPress) {
        m_tabs->setCurrentIndex(tab);
        openPage();
        return true;
    }
    m_pages->hide();
    setFolded(false);
    return true;
}

void Ribbon::setQuickAccess(const QList<QAction*>& actions)
{
    m_quickAccess = actions;
    qDeleteAll(m_quickAccessBar->findChildren<RibbonButton*>());
    for (QAction* const action : actions) {
        auto* const button = new RibbonButton(action, nullptr, RibbonButton::iconOnly, m_quickAccessBar);
        // The button is the connection's context, so deleting the old buttons above also ends
        // their connections. Otherwise one would be added to the same action at each change.
        connect(action, &QAction::triggered, button, [this] { endVisit(*m_quickAccessBar); });
        m_quickAccessBar->layout()->addWidget(button);
    }
    emit quickAccessChanged();
}

void Ribbon::keyPressEvent(QKeyEvent* event)
{
    if (event->matches(QKeySequence::Cancel))
        emit left();
    else if (event->key() == Qt::Key_Down && m_tabs->hasFocus())
        focusNextChild();
    else
        QWidget::keyPressEvent(event);
}

void Ribbon::contextMenuEvent(QContextMenuEvent* event)
{
    QMenu menu(this);
    const auto* const button = qobject_cast<RibbonButton*>(childAt(event->pos()));
    // Quick access shows icons without names, so a button without an icon is not offered for it.
    if (button && !button->action()->icon().isNull()) {
        QList<QAction*> changed = m_quickAccess;
        const bool isThere = changed.removeOne(button->action());
        if (!isThere)
            changed.append(button->action());
        menu.addAction(isThere ? tr("Remove from Quick Access") : tr("Add to Quick Access"), this,
                       [this, changed] { setQuickAccess(changed); });
        menu.addSeparator();
    }
    menu.addActions(actions());
    if (!menu.isEmpty())
        menu.exec(event->globalPos());
}

} // namespace lm
