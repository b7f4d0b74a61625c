/*
 * Lets the reader choose the font, size and colors of the text in an HtmlEditing. The two boxes
 * keep what is typed or picked as a mere proposal until Enter or a click in the list takes it,
 * which runs a command on the followed editor and then emits left(). In the other direction, the
 * editor's stateChanged leads to showState(), which also puts back the real values when a box
 * loses the focus. Apart from the boxes, one table of named colors serves both the color menu and
 * the naming of a color.
 */
#include "views/FontControls.h"

#include "kit/Gallery.h"
#include "kit/Icons.h"
#include "kit/ScreenReader.h"
#include "kit/Theme.h"
#include "shell/MainWindow.h"
#include "web/HtmlEditing.h"

#include <QComboBox>
#include <QElapsedTimer>
#include <QFontDatabase>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QTimer>

#include <algorithm>
#include <utility>

namespace lm
{

namespace
{

/// What the seven sizes of the web are in points.
constexpr int points[] = {8, 10, 12, 14, 18, 24, 36};

struct NamedColor {
    const char* value;
    const char* name;
};
// The position of an entry is its id in makeColorMenu(), and nameOfColor() prefers the earlier of
// two that are equally near.
constexpr NamedColor namedColors[] = {
    {"#000000", "Black"},      {"#5f5f5f", "Dark gray"},    {"#9a9a9a", "Gray"},         {"#ffffff", "White"},
    {"#a3241c", "Red"},        {"#c0561a", "Orange"},       {"#9c7a00", "Yellow"},       {"#2f7d32", "Green"},
    {"#1f6f78", "Cyan"},       {"#1370ab", "Blue"},         {"#3b3f9c", "Indigo"},       {"#7b2d8b", "Violet"},
    {"#fbd5d1", "Light red"},  {"#ffe3c2", "Light orange"}, {"#fff3a8", "Light yellow"}, {"#d3efcf", "Light green"},
    {"#cdeff0", "Light cyan"}, {"#cfe4f7", "Light blue"},   {"#dcdcf7", "Light indigo"}, {"#efd6f3", "Light violet"},
};

/// Keys only choose in it, until Enter takes what they chose. The text has the keys then, and would take more letters
/// of a name in place of what is marked. After an Escape, or when its list closes, the reader writes on, too.
class FontBox : public QComboBox
{
public:
    // All three have to be set before the box is used, since calling an empty std::function
    // throws. The first applies the choice, the second runs when the focus has gone, the third
    // gives the keys back to the text.
    std::function<void()> m_take;
    std::function<void()> m_leave;
    std::function<void()> m_writeOn;

    FontBox()
    {
        // Qt sends activated for choices made with the keys, too. The flag is set from hidePopup()
        // until its queued end, so just a choice from the list is counted.
        connect(this, &QComboBox::activated, this, [this] { m_isChosen = m_isFromList; });
    }

    void hidePopup() override
    {
        m_isFromList = true;
        QComboBox::hidePopup();
        // Then it is known whether he has chosen something, or clicked elsewhere, and the text can have the keys.
        const auto end = [this] {
            m_isFromList = false;
            // If the focus has already gone to something he clicked, it is left there.
            if (std::exchange(m_isChosen, false))
                take();
            else if (window()->focusWidget() == this)
                m_writeOn();
        };
        // Queued, so that it runs after the event that closed the list has been dealt with, and
        // not at all if the box is gone by then.
        QMetaObject::invokeMethod(this, end, Qt::QueuedConnection);
    }

protected:
    void keyPressEvent(QKeyEvent* event) override
    {
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
            take();
        else if (event->matches(QKeySequence::Cancel))
            m_writeOn();
        else if (leadsOn(*event))
            focusNextPrevChild(event->key() == Qt::Key_Right);
        else
            QComboBox::keyPressEvent(event);
    }

    void focusOutEvent(QFocusEvent* event) override
    {
        QComboBox::focusOutEvent(event);
        // When its own list opens, the box loses the focus for this reason, and what was typed
        // must not be reset.
        if (event->reason() != Qt::PopupFocusReason)
            m_leave();
    }

private:
    /// Arrows go from button to button of the ribbon, and past a name in which they aren't needed.
    bool leadsOn(const QKeyEvent& key) const
    {
        const bool isForward = key.key() == Qt::Key_Right;
        // Arrows of the number pad carry the keypad modifier, so that one is let through.
        if ((key.key() != Qt::Key_Left && !isForward) || key.modifiers() & ~Qt::KeypadModifier)
            return false;
        const QLineEdit* const name = lineEdit();
        // In "Arial", Right leads on from position 5 or when the whole name is marked, but from
        // position 2 it moves the caret. An empty name counts as marked, and a box without a line
        // to type in is left at once.
        return !name || name->selectedText() == name->text() ||
               name->cursorPosition() == (isForward ? name->text().size() : 0);
    }

    void take()
    {
        // The order matters: giving the keys back makes the box lose the focus, and showState()
        // then overwrites the choice that m_take() has to read.
        m_take();
        m_writeOn();
    }

    bool m_isFromList = false;
    bool m_isChosen = false;
};

/// Chooses the size that is nearest to the number typed.
class SizeBox : public FontBox
{
protected:
    void keyPressEvent(QKeyEvent* event) override
    {
        constexpr int pause = 1'000; // in milliseconds, behind which another number begins
        const int digit = event->text().isEmpty() ? -1 : event->text().front().digitValue();
        if (digit < 0)
            return FontBox::keyPressEvent(event);
        // From 100 on, the next digit begins a new number, so it never exceeds 999.
        const bool isNext = m_sinceDigit.isValid() && !m_sinceDigit.hasExpired(pause) && m_typed < 100;
        m_typed = (isNext ? m_typed * 10 : 0) + digit;
        m_sinceDigit.start();
        // A 2 alone chooses 8, and a second 2 within the pause makes 22, which chooses 24. With
        // 16, both 14 and 18 are 2 away, and the first one, 14, wins.
        const auto* const nearest =
            std::ranges::min_element(points, {}, [this](int size) { return std::abs(size - m_typed); });
        setCurrentIndex(static_cast<int>(nearest - points));
    }

private:
    int m_typed = 0;
    QElapsedTimer m_sinceDigit;
};

/// Reads which faces the computer has when the reader first asks for them.
class FaceBox : public FontBox
{
public:
    FaceBox()
    {
        setEditable(true);
        // Otherwise Enter could add a mistyped name to the list as if it were a font.
        setInsertPolicy(NoInsert);
        // The width is fixed by a number of letters, so it doesn't jump when the list is filled
        // later.
        setMinimumContentsLength(13);
        setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    }

    void showPopup() override
    {
        fill();
        FontBox::showPopup();
    }

protected:
    void focusInEvent(QFocusEvent* event) override
    {
        fill();
        FontBox::focusInEvent(event);
        if (event->reason() == Qt::MouseFocusReason)
            QTimer::singleShot(0, lineEdit(), &QLineEdit::selectAll); // the click still sets the caret
    }

private:
    void fill()
    {
        // Filled once; later calls find entries and return.
        if (count())
            return;
        // The first entry added to an empty box becomes the current one and replaces the name
        // shown, which is therefore put back at the end, even if the list doesn't have it.
        const QString shown = currentText();
        for (const QString& face : QFontDatabase::families()) {
            addItem(face);
            setItemData(count() - 1, QFont(face), Qt::FontRole);
        }
        setCurrentIndex(findText(shown));
        setEditText(shown);
    }
};

/// The first of a list such as "\"Gentium Book Plus\", Georgia, serif".
QString firstFace(const QString& faces)
{
    return faces.section(u',', 0, 0).remove(u'"').trimmed();
}

} // namespace

FontControls::FontControls(QWidget* parent)
    : QWidget(parent)
{
    auto* const face = new FaceBox;
    auto* const sizes = new SizeBox;
    m_face = face;
    m_size = sizes;
    m_face->setToolTip(tr("Font"));
    m_size->setToolTip(tr("Font Size"));
    for (const int size : points)
        m_size->addItem(QString::number(size));
    auto* const layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(look::tight);
    layout->addWidget(m_face);
    layout->addWidget(m_size);

    face->m_take = [this] {
        const QString typed = m_face->currentText();
        // This match ignores case, so "georgia" finds "Georgia", and the list's spelling is what
        // the editor gets. An unknown name is reported and changes nothing in the text, and an
        // empty one does nothing.
        const int known = m_face->findText(typed, Qt::MatchFixedString);
        if (m_editing && known >= 0)
            m_editing->Execute("fontName", m_face->itemText(known));
        else if (m_editing && !typed.isEmpty())
            sayInStatusBar(*MainWindow::get(), tr("This computer has no font \"%1\".").arg(typed));
    };
    sizes->m_take = [this] {
        // The web counts its sizes from 1: 14 points is at index 3 and is sent as "4".
        if (m_editing)
            m_editing->Execute("fontSize", QString::number(m_size->currentIndex() + 1));
    };
    face->m_leave = sizes->m_leave = [this] { showState(); };
    face->m_writeOn = sizes->m_writeOn = [this] { emit left(); };
    // Starts without an editor, so the boxes are empty and disabled until one is followed.
    Follow(nullptr);
}

void FontControls::Follow(HtmlEditing* editing)
{
    if (m_editing && m_editing != editing)
        m_editing->disconnect(this);
    // Following the same editor again must not connect twice, or each change would be shown twice.
    if (std::exchange(m_editing, editing) != editing && editing)
        connect(editing, &HtmlEditing::stateChanged, this, &FontControls::showState);
    showState();
}

void FontControls::showState()
{
    setEnabled(m_editing && m_editing->IsDesignMode());
    // The face may be one that this computer lacks.
    m_face->setEditText(m_editing ? firstFace(m_editing->GetValue("fontName")) : QString());
    m_face->lineEdit()->setCursorPosition(0);
    // The reverse of the step in m_take: "4" gives index 3, which is 14 points. Text that is no
    // number becomes 0 and then -1, and no size is shown.
    m_size->setCurrentIndex(m_editing ? m_editing->GetValue("fontSize").toInt() - 1 : -1);
}

QString nameOfColor(const QColor& color)
{
    // The square root is left out, as it wouldn't change which is nearest. Pure red, #ff0000, is
    // 10544 from "Red" and 12041 from "Orange", so it is called "Red". Transparency isn't
    // considered.
    const auto distance = [&color](const NamedColor& one) {
        const QColor other(one.value);
        const int red = color.red() - other.red();
        const int green = color.green() - other.green();
        const int blue = color.blue() - other.blue();
        return red * red + green * green + blue * blue;
    };
    return std::ranges::min_element(namedColors, {}, distance)->name;
}

QMenu* makeColorMenu(QWidget* parent, std::function<void(const QColor&)> choose)
{
    constexpr QSize square(24, 24);
    constexpr int columns = 10;
    std::vector<GalleryItem> items;
    for (const NamedColor& color : namedColors)
        items.push_back({.id = int(items.size()), .text = color.name, .icon = colorIcon(QColor(color.value))});
    auto* const colors = new Gallery(std::move(items), square, columns);
    // The id leads back to the table: 4 is "Red". With the parent as context, the connection ends
    // when the parent is destroyed.
    QObject::connect(colors, &Gallery::chosen, parent,
                     [choose = std::move(choose)](int id) { choose(QColor(namedColors[id].value)); });
    return colors->makeMenu(parent);
}

} // namespace lm
