#include "kit/Tree.h"

#include "base/TextOrder.h"
#include "core/Settings.h"
#include "kit/MenuSearch.h"
#include "kit/ScreenReader.h"
#include "kit/TextKeys.h"
#include "kit/Theme.h"
#include "kit/WholeText.h"

#include <QApplication>
#include <QDrag>
#include <QDropEvent>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QResizeEvent>
#include <QStyledItemDelegate>
#include <QTreeWidgetItemIterator>

namespace lm
{

/// Since the mouse began to drag an item. A hand that slips while it clicks is faster than one that means it.
static QElapsedTimer dragTime;

static const CLMSettings& delivered()
{
    static const CLMSettings settings;
    return settings;
}

QFont treeFont()
{
    const std::string& face = CLMSettings::Instance()->m_tocfontface;
    const int size = CLMSettings::Instance()->m_tocfontsize;
    QFont font = QApplication::font();
    if (face != delivered().m_tocfontface.m_value)
        font.setFamily(QString::fromStdString(face));
    if (size != delivered().m_tocfontsize && size != 0)
        font.setPointSize(std::abs(size));
    return font;
}

/// The size that came with the program stands for that of all windows. Who wants just that size has it negative.
void setTreeFontSize(int points)
{
    CLMSettings::Instance()->m_tocfontsize = points == delivered().m_tocfontsize ? -points : points;
}

QColor treeBackground()
{
    const std::int32_t back = CLMSettings::Instance()->m_tocbackcolor;
    return back == delivered().m_tocbackcolor ? colors().base : toColor(back);
}

static constexpr char followsTreeFont[] = "followsTreeFont";

/// The icons grow with the letters: weak eyes look for the tick of a day that was read.
static void takeTreeFont(QWidget& list)
{
    list.setFont(treeFont());
    constexpr int step = 4; // else those of letters in the usual sizes would be a little larger, and blurred
    const int size = std::max(look::smallIcon, QFontMetrics(treeFont()).height() / step * step);
    if (auto* const view = qobject_cast<QAbstractItemView*>(&list))
        view->setIconSize({size, size});
}

void useTreeFont(QWidget* list)
{
    list->setProperty(followsTreeFont, true);
    takeTreeFont(*list);
}

void showTreeLook()
{
    for (QWidget* const widget : QApplication::allWidgets()) {
        if (widget->property(followsTreeFont).toBool())
            takeTreeFont(*widget);
        if (auto* const tree = qobject_cast<Tree*>(widget))
            tree->showBackground();
    }
}

struct SortedItem : QTreeWidgetItem {
    using QTreeWidgetItem::QTreeWidgetItem;
    bool operator<(const QTreeWidgetItem& other) const override { return textOrder()(text(0), other.text(0)); }
};

/// Where there is no room for "Genesis 31:10", it isn't to become another place, as "Gene…1:10" is.
struct Names : QStyledItemDelegate {
    using QStyledItemDelegate::QStyledItemDelegate;
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override
    {
        QStyledItemDelegate::initStyleOption(option, index);
        const QString name = option->text, place = name.sliced(name.lastIndexOf(u' ') + 1);
        if (option->textElideMode != Qt::ElideMiddle || !option->widget || option->rect.isEmpty() || place == name ||
            place.isEmpty() || !place.front().isDigit())
            return;
        const QStyle& style = *option->widget->style();
        const int margin = style.pixelMetric(QStyle::PM_FocusFrameHMargin, option, option->widget) + 1;
        const int room = style.subElementRect(QStyle::SE_ItemViewItemText, option, option->widget).width() - 2 * margin;
        if (option->fontMetrics.horizontalAdvance(name) > room)
            option->text = option->fontMetrics.elidedText(name.chopped(place.size()), Qt::ElideRight,
                                                          room - option->fontMetrics.horizontalAdvance(place)) +
                           place;
    }
};

static QString meaningOf(TreeIcon icon)
{
    switch (icon) {
    case TreeIcon::activePlan1:
    case TreeIcon::activePlan2:
    case TreeIcon::activePlan3:
    case TreeIcon::activePlan4:
    case TreeIcon::activePlanN:
        return Tree::tr("active plan");
    case TreeIcon::sectionsWithNotes:
    case TreeIcon::sectionWithNotes:
        return Tree::tr("with notes");
    case TreeIcon::dayRead:
    case TreeIcon::partOfDayRead:
    case TreeIcon::readingRead:
        return Tree::tr("read");
    default:
        return {};
    }
}

Tree::Tree(QWidget* parent)
    : QTreeWidget(parent)
{
    setItemDelegate(new Names(this));
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setIndentation(look::gap + look::tight);
    setDragDropOverwriteMode(true); // items are dropped onto others, never between them
    useTreeFont(this);
    showBackground();
    connect(this, &QTreeWidget::itemExpanded, this, &Tree::loadChildren);
    connect(this, &QTreeWidget::itemPressed, this, [this](QTreeWidgetItem* item) {
        m_isChoosing = QGuiApplication::mouseButtons() == Qt::LeftButton;
        if (!m_isChoosing) // nothing may follow but a menu, and what is marked is what windows show
            emit itemChosen(item);
    });
    connect(this, &QTreeWidget::itemClicked, this, [this](QTreeWidgetItem* item) {
        m_isChoosing = false;
        emit itemChosen(item);
    });
}

void Tree::showBackground()
{
    const QColor back = treeBackground();
    const QString sheet = back == colors().base ? QString()
                                                : QStringLiteral("QTreeView { background: %1; color: %2; }")
                                                      .arg(back.name(), back.lightness() > 127 ? "black" : "white");
    if (sheet != styleSheet()) // even the same one is looked at anew
        setStyleSheet(sheet);
}

QTreeWidgetItem* Tree::addItem(QTreeWidgetItem* parent, const QString& text, TreeIcon icon, const QVariant& data)
{
    auto* const item = new SortedItem(parent ? parent : invisibleRootItem(), QStringList(text));
    setTreeIcon(item, icon);
    item->setData(0, Qt::UserRole, data);
    return item;
}

void Tree::setTreeIcon(QTreeWidgetItem* item, TreeIcon icon)
{
    item->setIcon(0, treeIcon(icon));
    const QString meaning = meaningOf(icon);
    const QString before = item->data(0, Qt::AccessibleDescriptionRole).toString();
    if (meaning == before)
        return;
    item->setData(0, Qt::AccessibleDescriptionRole, meaning);
    const QTreeWidget* const tree = item->treeWidget();
    if (tree && tree->hasFocus() && tree->currentItem() == item)
        say(meaning.isEmpty() ? tr("not %1").arg(before) : meaning);
}

void Tree::expectChildren(QTreeWidgetItem* item)
{
    item->setChildIndicatorPolicy(QTreeWidgetItem::ShowIndicator);
}

void Tree::loadChildren(QTreeWidgetItem* item)
{
    if (item->childIndicatorPolicy() != QTreeWidgetItem::ShowIndicator)
        return;
    item->setChildIndicatorPolicy(QTreeWidgetItem::DontShowIndicatorWhenChildless);
    emit childrenWanted(item);
}

void Tree::chooseItem(QTreeWidgetItem* item)
{
    setCurrentItem(item);
    emit itemChosen(item);
}

void Tree::keyboardSearch(const QString& typed)
{
    if (ListSearch::isFirstLetter()) {
        m_markedBefore = currentIndex();
        m_isClickedBefore = m_isClicked;
        m_namedLetters = 0;
    }
    m_isSearching = true;
    QTreeWidget::keyboardSearch(typed);
    if (const QModelIndex named = ListSearch::findNumber(currentIndex()); named.isValid())
        setCurrentIndex(named);
    else if (!ListSearch::isFirstLetter() && m_markedBefore.isValid() &&
             ListSearch::isMeant(m_markedBefore.data().toString()))
        setCurrentIndex(m_markedBefore); // its first letter has led to the next one
    else if (const QModelIndex word = ListSearch::findAccented(currentIndex(), isExpanded(currentIndex()));
             word.isValid())
        setCurrentIndex(word);
    findTitle();
}

void Tree::findTitle()
{
    // "web" means "WEB - World English Bible" rather than "Web Pages".
    for (QTreeWidgetItemIterator item(this); *item; ++item)
        if (!titleOf(**item).isEmpty() && ListSearch::isWhole((*item)->text(0).section(QStringLiteral(" - "), 0, 0)))
            return setCurrentItem(*item);
    if (currentItem() && ListSearch::isMeant(currentItem()->text(0)))
        return;
    const auto isInSight = [](const QTreeWidgetItem* item) {
        while ((item = item->parent()) && item->isExpanded())
            ;
        return !item;
    };
    for (const bool isAnywhere : {false, true})
        for (const auto isMeant : {ListSearch::isMeant, ListSearch::isWordMeant})
            for (QTreeWidgetItemIterator item(this); *item; ++item)
                if (const QString title = titleOf(**item);
                    !title.isEmpty() && isMeant(title) && (isAnywhere || isInSight(*item)))
                    return setCurrentItem(*item);
}

/// Letters that he types after a click may be no name at all. Who slips in one has hit more of it.
bool Tree::leaveUnlessNamed()
{
    const QTreeWidgetItem* const item = currentItem();
    const bool isNamed = item && (ListSearch::isMeant(item->text(0)) || ListSearch::isWordMeant(titleOf(*item)));
    if (isNamed || ListSearch::isRepeated())
        m_namedLetters = ListSearch::letterCount();
    if (!m_isClickedBefore || ListSearch::letterCount() - m_namedLetters <= std::max<qsizetype>(m_namedLetters, 1))
        return false;
    setCurrentIndex(m_markedBefore);
    return true;
}

static void pass(QKeyEvent& event, QWidget* text)
{
    // A page knows by this what the key does in a text.
    QKeyEvent before(QEvent::ShortcutOverride, event.key(), event.modifiers(), event.text());
    QCoreApplication::sendEvent(text, &before);
    QCoreApplication::sendEvent(text, &event);
}

/// Letters look for a name. But whoever came here by the mouse, and types, goes on writing in the text that is marked:
/// the one that he has clicked, or to which the arrows above it have led him since.
bool Tree::write(QKeyEvent& event)
{
    const std::int32_t marked = m_isClicked && currentItem() ? textOf(currentItem()) : 0;
    if (!marked)
        return false;
    const bool isLetter = typesLetter(event);
    if (isLetter && event.key() == Qt::Key_Space) { // it belongs to the letter that may come
        m_isAfterBlank = true;
        return true;
    }
    const bool isEnd = event.key() == Qt::Key_Home || event.key() == Qt::Key_End;
    const bool isCommand = isTextCommand(event) && (m_clicked.isValid() || event.matches(QKeySequence::Paste));
    if (!isLetter && !isEnd && !isCommand)
        return false;
    const bool isAdding = isLetter || event.matches(QKeySequence::Paste);
    const bool isAfterBlank = std::exchange(m_isAfterBlank, false) && isAdding;
    emit writingWanted(marked);
    QWidget* const text = QApplication::focusWidget();
    if (!text || text == this)
        return true;
    if (isAfterBlank) {
        QKeyEvent blank(QEvent::KeyPress, Qt::Key_Space, Qt::NoModifier, " ");
        pass(blank, text);
    }
    QKeyEvent toEnd(QEvent::KeyPress, event.key(),
                    event.modifiers() | Qt::ControlModifier); // of the text, not of a line
    pass(isEnd ? toEnd : event, text);
    return true;
}

void Tree::keyPressEvent(QKeyEvent* event)
{
    if (write(*event))
        return;
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    QTreeWidgetItem* const before = currentItem();
    const bool isUnfolding = isEnter && before && isFolder(*before);
    // Else Enter may lead out of the list. But who has clicked a text goes on writing in that.
    const bool isDone = isUnfolding || (isEnter && before && m_isClicked && textOf(before));
    if (isUnfolding)
        before->setExpanded(!before->isExpanded());
    if (isEnter && before)
        emit itemChosen(before);
    QTreeWidget::keyPressEvent(event);
    if (isDone)
        event->accept();
    const bool isInVain = std::exchange(m_isSearching, false) && leaveUnlessNamed();
    if (currentItem() && currentItem() != before) {
        m_isClicked = false;
        emit itemChosen(currentItem());
    }
    if (isInVain)
        emit typedInVain();
}

/// Letters with accents come from there. Without an answer, only the letters would.
bool Tree::event(QEvent* event)
{
    if (event->type() != QEvent::InputMethodQuery)
        return QTreeWidget::event(event);
    auto& query = *static_cast<QInputMethodQueryEvent*>(event);
    query.setValue(Qt::ImEnabled, true);
    query.setValue(Qt::ImCursorRectangle, visualItemRect(currentItem()));
    query.accept();
    return true;
}

void Tree::inputMethodEvent(QInputMethodEvent* event)
{
    const QString letters = event->commitString();
    if (letters.isEmpty())
        return;
    QKeyEvent key(QEvent::KeyPress, letters.front().toUpper().unicode(), Qt::NoModifier, letters);
    QCoreApplication::sendEvent(this, &key);
}

void Tree::mousePressEvent(QMouseEvent* event)
{
    QTreeWidget::mousePressEvent(event);
    m_isClicked = true;
    m_clicked = currentIndex();
    m_isAfterBlank = false;
}

/// No click ends a press that has slid to another item, though that one is marked then.
void Tree::mouseReleaseEvent(QMouseEvent* event)
{
    QTreeWidget::mouseReleaseEvent(event);
    if (std::exchange(m_isChoosing, false) && currentItem())
        chooseItem(currentItem()); // where an item can't be dragged, the view marks the one below the mouse
}

/// Whoever passes by with the Tab key has chosen nothing; the view would take its first item, and windows would go
/// there.
void Tree::focusInEvent(QFocusEvent* event)
{
    if (event->reason() == Qt::TabFocusReason || event->reason() == Qt::BacktabFocusReason ||
        event->reason() == Qt::ShortcutFocusReason)
        m_isClicked = false; // else he comes back, as from another window
    if (currentItem())
        return QTreeWidget::focusInEvent(event);
    QAbstractScrollArea::focusInEvent(event);
    viewport()->update();
}

bool Tree::viewportEvent(QEvent* event)
{
    if (event->type() == QEvent::Resize) {
        const bool staysInSight = keepsMarkInSight(*this, *static_cast<QResizeEvent*>(event));
        const bool isHandled = QTreeWidget::viewportEvent(event);
        if (staysInSight)
            scrollToItem(currentItem());
        return isHandled;
    }
    return showWholeText(*this, event) || QTreeWidget::viewportEvent(event);
}

void Tree::startDrag(Qt::DropActions actions)
{
    if (!canMove(currentItem()))
        return;
    dragTime.start();
    const QRect row = visualItemRect(currentItem());
    auto* const drag = new QDrag(this);
    drag->setMimeData(model()->mimeData({currentIndex()}));
    drag->setPixmap(viewport()->grab(row));
    drag->setHotSpot({-look::gap, -row.height()}); // he reads what he drops it on
    drag->exec(actions, Qt::MoveAction);
    setVerticalScrollMode(ScrollPerItem);
    m_isChoosing = false;
    // The mouse has marked it, and no click follows, wherever it was dropped.
    if (currentItem())
        emit itemChosen(currentItem());
}

void Tree::dragMoveEvent(QDragMoveEvent* event)
{
    // By whole items, a list at whose edge the mouse waits a moment would rush to its end. But at its end, it would
    // slide away below the mouse.
    const int y = event->position().toPoint().y();
    if (event->source() == this && std::min(y, viewport()->height() - y) <= autoScrollMargin())
        setVerticalScrollMode(ScrollPerPixel);
    QTreeWidget::dragMoveEvent(event); // scrolls, and marks the target
    event->setAccepted(event->source() == this && canDropOn(itemAt(event->position().toPoint()), currentItem()));
}

void Tree::resizeEvent(QResizeEvent* event)
{
    QTreeWidget::resizeEvent(event);
    // What is dragged over the first or last item scrolls. In a low list that may be the one that is meant.
    constexpr int many = 8;
    const int row = fontMetrics().height();
    setAutoScrollMargin(viewport()->height() > many * row ? row : look::tight);
}

/// The view looks which item has come below the mouse. That may be over a window in front, or this one has no place
/// yet.
void Tree::verticalScrollbarValueChanged(int value)
{
    if (viewport()->underMouse())
        QTreeWidget::verticalScrollbarValueChanged(value);
}

void Tree::dropEvent(QDropEvent* event)
{
    stopAutoScroll();
    setState(NoState);
    viewport()->update();
    event->accept();
    QTreeWidgetItem* const target = itemAt(event->position().toPoint());
    const bool isSlip = !dragTime.hasExpired(QApplication::doubleClickInterval());
    if (event->source() == this && !isSlip && canDropOn(target, currentItem()))
        move(target, currentItem());
}

} // namespace lm
