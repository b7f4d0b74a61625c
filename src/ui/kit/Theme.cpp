#include "kit/Theme.h"

#include "base/Resources.h"
#include "kit/MenuSearch.h"
#include "kit/ReportTable.h"
#include "kit/ScreenReader.h"
#include "kit/SmallScreens.h"
#include "kit/VistaDialog.h"

#include <QAbstractButton>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFileSystemModel>
#include <QGroupBox>
#include <QHoverEvent>
#include <QKeyEvent>
#include <QLabel>
#include <QMenu>
#include <QPainter>
#include <QPalette>
#include <QProxyStyle>
#include <QRadioButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QSet>
#include <QStyleOption>
#include <QTableView>
#include <QToolButton>
#include <QTreeView>

namespace lm
{

namespace
{

// window, base, frame, line, text, dim, accent, on accent, hover, selected
const Colors themes[] = {
    {"#f5f8fc", "#ffffff", "#dce7f5", "#b7c8de", "#1d2733", "#516174", "#116498", "#ffffff", "#d8e6f7", "#c8dcf4"},
    {"#2b2e33", "#232629", "#1d1f22", "#4a5057", "#e6e8ea", "#b2b7bd", "#89bcea", "#14181c", "#353a41", "#384a5d"},
    {"#f2f9f9", "#ffffff", "#d3e9eb", "#a6c9cd", "#192a2c", "#4c6264", "#096776", "#ffffff", "#cfe8ea", "#bbdee2"},
    {"#f6f7f8", "#ffffff", "#e3e5e9", "#c1c5cb", "#23272b", "#565d64", "#44576f", "#ffffff", "#e0e2e7", "#d0d6df"},
};

Theme current = Theme::blue;

QPalette paletteOf(const Colors& c)
{
    QPalette palette(c.text, c.window, c.base, c.line, c.line, c.text, c.text, c.base, c.window);
    palette.setColor(QPalette::Button, c.window);
    palette.setColor(QPalette::ButtonText, c.text);
    palette.setColor(QPalette::AlternateBase, c.window);
    palette.setColor(QPalette::Highlight, c.accent);
    palette.setColor(QPalette::HighlightedText, c.onAccent);
    palette.setColor(QPalette::Link, c.accent);
    palette.setColor(QPalette::LinkVisited, c.accent);
    palette.setColor(QPalette::PlaceholderText, c.dim);
    palette.setColor(QPalette::ToolTipBase, c.base);
    palette.setColor(QPalette::ToolTipText, c.text);
    QColor disabled = c.dim;
    disabled.setAlphaF(0.6F);
    for (const QPalette::ColorRole role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
        palette.setColor(QPalette::Disabled, role, disabled);
    return palette;
}

QString styleSheetOf(const Colors& c)
{
    QString sheet = QString::fromUtf8(LoadResourceByName(QStringLiteral("program.qss"))->bytes());
    // The tick on a checked box must stand out from the accent.
    sheet.replace(QStringLiteral("@mark"),
                  c.onAccent.lightness() > 127 ? QStringLiteral("white") : QStringLiteral("black"));
    const std::pair<const char*, QColor> names[] = {
        {"@window", c.window}, {"@base", c.base},         {"@frame", c.frame},   {"@line", c.line},
        {"@text", c.text},     {"@dim", c.dim},           {"@accent", c.accent}, {"@onAccent", c.onAccent},
        {"@hover", c.hover},   {"@selected", c.selected},
    };
    for (const auto& [name, color] : names)
        sheet.replace(QLatin1String(name), color.name());
    return sheet;
}

/// Nobody tells a button that the pointer left it for its menu, nor a list that it was put elsewhere since the pointer
/// was over it. They would go on showing what is pointed at.
class PointerMarks : public QObject
{
public:
    void watch(QWidget* widget)
    {
        const auto* const list = qobject_cast<QAbstractItemView*>(widget->parentWidget());
        if (qobject_cast<QToolButton*>(widget) || (list && list->viewport() == widget))
            widget->installEventFilter(this);
    }

    bool eventFilter(QObject* object, QEvent* event) override
    {
        auto* const widget = static_cast<QWidget*>(object);
        if (event->type() == QEvent::HoverEnter || event->type() == QEvent::HoverMove)
            m_pointedAt.insert(widget);
        else if (event->type() == QEvent::HoverLeave)
            m_pointedAt.remove(widget);
        const bool isLeft = event->type() == QEvent::Paint && m_pointedAt.contains(widget) &&
                            !widget->rect().contains(widget->mapFromGlobal(QCursor::pos()));
        if (!isLeft)
            return false;
        widget->setAttribute(Qt::WA_UnderMouse, false);
        const QPointF outside(-1, -1);
        QHoverEvent left(QEvent::HoverLeave, outside, outside, outside);
        QCoreApplication::sendEvent(widget, &left);
        return false;
    }

private:
    QSet<const QWidget*> m_pointedAt; ///< as far as they have heard
};

/// Readers would hear what they choose, but not for what.
void labelBoxes(const QFileDialog& dialog)
{
    for (const char* const name : {"lookIn", "fileType"})
        if (auto* const label = dialog.findChild<QLabel*>(name + QStringLiteral("Label")))
            label->setBuddy(dialog.findChild<QComboBox*>(name + QStringLiteral("Combo")));
}

/// Beside the names of files, dates and sizes would be cut off: the dialog reckons without the padding in its list.
void fitColumns(const QFileDialog& dialog)
{
    auto* const files = dialog.findChild<QTreeView*>(QStringLiteral("treeView")); // the system's own dialog has none
    const auto* const model = files ? qobject_cast<QFileSystemModel*>(files->model()) : nullptr;
    if (!model)
        return;
    QObject::connect(model, &QFileSystemModel::directoryLoaded, files, [files] {
        const int width = files->maximumViewportSize().width() - files->verticalScrollBar()->sizeHint().width();
        int rest = width;
        for (int column = 0; column < files->model()->columnCount(); ++column) {
            files->resizeColumnToContents(column);
            rest -= column ? files->columnWidth(column) : 0;
        }
        // The names are what he looks for, and some are endless.
        files->setColumnWidth(0, std::max(rest, std::min(files->columnWidth(0), width * 2 / 3)));
    });
}

/// What style sheets can't say.
class Style : public QProxyStyle
{
public:
    Style()
        : QProxyStyle(QStringLiteral("Fusion"))
    {
    }

    using QProxyStyle::polish;
    void polish(QWidget* widget) override
    {
        QProxyStyle::polish(widget);
        m_pointerMarks.watch(widget);
        // Readers who don't see its picture hear what it tells the mouse.
        if (const auto* const button = qobject_cast<QAbstractButton*>(widget);
            button && button->text().isEmpty() && button->accessibleName().isEmpty())
            widget->setAccessibleName(button->toolTip());
        if (const auto* const dialog = qobject_cast<QFileDialog*>(widget)) {
            fitColumns(*dialog);
            labelBoxes(*dialog);
        }
        // The controls in it have the keys. With them, it would show nothing.
        if (qobject_cast<QScrollArea*>(widget))
            widget->setFocusPolicy(Qt::NoFocus);
        if (qobject_cast<QDialog*>(widget) && !qobject_cast<CLMVistaDialog*>(widget))
            widget->installEventFilter(&m_smallScreens);
        if (qobject_cast<QMenu*>(widget)) {
            widget->installEventFilter(&m_menuSearch);
            widget->installEventFilter(&m_smallScreens);
        }
        if (qobject_cast<QAbstractItemView*>(widget) || qobject_cast<QComboBox*>(widget))
            widget->installEventFilter(&m_listSearch);
        if (qobject_cast<QAbstractButton*>(widget) || qobject_cast<QTabBar*>(widget))
            widget->installEventFilter(&m_keyLetters);
        if (isChoice(widget))
            widget->installEventFilter(this);
        if (!qobject_cast<QComboBox*>(widget) && !qobject_cast<QAbstractSpinBox*>(widget))
            return;
        if (widget->focusPolicy() == Qt::WheelFocus)
            widget->setFocusPolicy(Qt::StrongFocus);
        widget->installEventFilter(this);
    }

    /// The wheel scrolls what holds a field, and never changes what the field says.
    bool eventFilter(QObject* field, QEvent* event) override
    {
        if (event->type() != QEvent::Wheel && !isForDefaultButton(field, *event))
            return QProxyStyle::eventFilter(field, event);
        event->ignore();
        return true;
    }

    QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& size,
                           const QWidget* widget) const override
    {
        QSize room = QProxyStyle::sizeFromContents(type, option, size, widget);
        // Rows of lists, trees and tables.
        if (type == CT_ItemViewItem)
            room.setHeight(std::max(room.height(), option->fontMetrics.height() + look::gap));
        return room;
    }

    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override
    {
        // The texts of a table stand below those of its headings.
        const bool isTable = qobject_cast<const ReportTable*>(widget) || qobject_cast<const QTableView*>(widget);
        if (metric == PM_FocusFrameHMargin && isTable)
            return look::gap - 1;
        return QProxyStyle::pixelMetric(metric, option, widget);
    }

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* answer) const override
    {
        switch (hint) {
        case SH_ComboBox_PopupFrameStyle: // the list in it has one
            return QFrame::NoFrame;
        case SH_Menu_Scrollable: // a second column would hide the text, and be nearly empty
            return true;
        // The same hands on every desktop: some open what is clicked once, and have buttons in another order.
        case SH_ItemView_ActivateItemOnSingleClick:
        case SH_DialogButtonBox_ButtonsHaveIcons:
            return false;
        case SH_ToolButtonStyle:
            return Qt::ToolButtonIconOnly;
        case SH_DialogButtonLayout:
            return QDialogButtonBox::WinLayout;
        default:
            return QProxyStyle::styleHint(hint, option, widget, answer);
        }
    }

    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override
    {
        if (element == PE_FrameTabBarBase) // a line beside the tabs, which Qt wants whenever panes come together
            return;
        // Tables don't say who draws their rows.
        if (element != PE_FrameFocusRect || (widget && !qobject_cast<const QAbstractItemView*>(widget)))
            return QProxyStyle::drawPrimitive(element, option, painter, widget);
        // A line only: a row that is filled looks chosen.
        painter->setPen(colors().accent);
        painter->drawRect(option->rect.adjusted(0, 0, -1, -1));
    }

    /// A style sheet cuts what has no room, as in narrow boxes with a list.
    void drawItemText(QPainter* painter, const QRect& place, int flags, const QPalette& palette, bool isEnabled,
                      const QString& text, QPalette::ColorRole role) const override
    {
        const bool isLine = !(flags & Qt::TextWordWrap) && !text.contains(u'\n');
        const QFontMetrics letters = painter->fontMetrics();
        const bool isCut = isLine && letters.size(flags, text).width() > place.width() + 1;
        QProxyStyle::drawItemText(painter, place, flags, palette, isEnabled,
                                  isCut ? letters.elidedText(text, Qt::ElideRight, place.width(), flags) : text, role);
    }

    QIcon standardIcon(StandardPixmap name, const QStyleOption* option, const QWidget* widget) const override
    {
        // The style sheet has one. To find Qt's own, the start would load the readers of all kinds of pictures.
        return name == SP_ToolBarHorizontalExtensionButton ? QIcon() : QProxyStyle::standardIcon(name, option, widget);
    }

private:
    /// Groups of fields take keys for a tick that only few of them have.
    static bool isChoice(const QObject* part)
    {
        return qobject_cast<const QCheckBox*>(part) || qobject_cast<const QRadioButton*>(part) ||
               qobject_cast<const QGroupBox*>(part);
    }

    /// Return in a dialog means OK. Some desktops would have it open a list or set a tick.
    static bool isForDefaultButton(const QObject* field, const QEvent& event)
    {
        if (event.type() != QEvent::KeyPress || !qobject_cast<QDialog*>(static_cast<const QWidget*>(field)->window()))
            return false;
        const auto* const box = qobject_cast<const QComboBox*>(field);
        if (!isChoice(field) && (!box || box->isEditable()))
            return false;
        const int key = static_cast<const QKeyEvent&>(event).key();
        return key == Qt::Key_Return || key == Qt::Key_Enter;
    }

    MenuSearch m_menuSearch;
    ListSearch m_listSearch;
    KeyLetters m_keyLetters;
    SmallScreens m_smallScreens;
    PointerMarks m_pointerMarks;
};

QFont scaled(double factor, QFont::Weight weight = QFont::Normal)
{
    QFont font = QApplication::font();
    font.setPointSizeF(font.pointSizeF() * factor);
    font.setWeight(weight);
    return font;
}

} // namespace

Theme themeOf(int setting)
{
    return setting >= 0 && setting <= static_cast<int>(Theme::silver) ? static_cast<Theme>(setting) : Theme::blue;
}

void applyTheme(Theme theme)
{
    const bool isFirst = qApp->styleSheet().isEmpty();
    // Every control of every window looks at a style sheet anew, even at the same one.
    if (!isFirst && theme == current)
        return;
    current = theme;
    if (isFirst) {
        QApplication::setStyle(new Style);
        helpScreenReaders();
    }
    QApplication::setPalette(paletteOf(colors()));
    qApp->setStyleSheet(styleSheetOf(colors()));
}

QColor toColor(std::int32_t stored)
{
    return QColor(stored & 0xFF, stored >> 8 & 0xFF, stored >> 16 & 0xFF);
}

const Colors& colors()
{
    return themes[static_cast<int>(current)];
}

QFont look::heading()
{
    return scaled(1.35);
}

QFont look::strong()
{
    return scaled(1, QFont::DemiBold);
}

QFont look::small()
{
    return scaled(0.9);
}

} // namespace lm
