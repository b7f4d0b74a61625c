/*
 * Shares a window between contents and text, and works out anew at each change of size, font or
 * wish whether the contents stand beside the text, above it, or out of sight. The reader's wishes
 * are kept in members, and placeContents() derives the real sizes from them, so a narrow window
 * doesn't overwrite a wish. A drag of the border goes through eventFilter() to keepLengths(),
 * which makes the new length a wish. placeKeys() runs before the contents go, so that the focus
 * isn't left in them.
 */
#include "views/ContentsWindow.h"

#include "kit/ProblemLine.h"
#include "kit/SlippedKeys.h"
#include "kit/Theme.h"
#include "kit/Tree.h"
#include "shell/Focus.h"
#include "shell/MainWindow.h"
#include "web/FirstKey.h"

#include <QApplication>
#include <QKeyEvent>
#include <QSplitter>
#include <QToolBar>
#include <QVBoxLayout>

#include <algorithm>

namespace lm
{

ContentsWindow::ContentsWindow(QWidget* contents, QWidget* text, int contentsWidth, const QString& longName)
    : m_contents(contents)
    , m_toolBar(new QToolBar)
    , m_placeProblem(new ProblemLine)
    , m_panes(new QSplitter)
    , m_longName(longName)
    , m_contentsWidth(contentsWidth)
{
    contents->setAccessibleName(tr("Contents"));
    contents->installEventFilter(this);
    m_placeProblem->setContentsMargins(look::gap, look::tight, look::gap, look::tight);
    auto* const reading = new QWidget;
    auto* const lines = new QVBoxLayout(reading);
    lines->setContentsMargins({});
    lines->setSpacing(0);
    lines->addWidget(m_placeProblem);
    lines->addWidget(text, 1);
    // placeKeys() gives the focus to this pane, and the proxy hands it on to the text.
    reading->setFocusProxy(text);
    m_panes->setHandleWidth(1);
    m_panes->addWidget(contents);
    m_panes->addWidget(reading);
    m_panes->setStretchFactor(1, 1);
    // Both panes have to be in the splitter by now: handle(1) is the border in front of the second
    // one.
    watchBorder(m_panes);
    m_toolBar->setIconSize({look::smallIcon, look::smallIcon});

    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(m_toolBar);
    layout->addWidget(m_panes, 1);
    setFocusProxy(text);
}

void ContentsWindow::TellOfPlace(const QString& problem, bool isAnswer)
{
    m_placeProblem->tell(problem, isAnswer);
}

void ContentsWindow::BeginInContents()
{
    m_beginsInContents = true;
    setFocusProxy(m_contents);
}

// A height of 0 lifts the limit, and the contents get their usual share again.
void ContentsWindow::SetLeastTextHeight(int height)
{
    m_leastTextHeight = height;
    placeContents();
}

/// What is hidden takes no keys, and they would go to another window, or to a pane.
void ContentsWindow::placeKeys(bool areContentsThere)
{
    if (m_beginsInContents)
        setFocusProxy(areContentsThere ? m_contents : m_panes->widget(1));
    if (!areContentsThere && m_contents->isAncestorOf(QApplication::focusWidget()))
        m_panes->widget(1)->setFocus();
}

void ContentsWindow::SetTOCVisible(bool visible)
{
    m_isTOCVisible = visible;
    // The focus moves while the contents are still shown; once they were hidden, Qt would choose
    // the next widget itself.
    if (!visible)
        placeKeys(false);
    m_contents->setVisible(visible);
    placeContents();
}

void ContentsWindow::watchBorder(QSplitter* panes)
{
    panes->handle(1)->installEventFilter(this);
    // Comes many times during one drag, so it just notes the splitter. The lengths are read once,
    // when the button is released.
    connect(panes, &QSplitter::splitterMoved, this, [this, panes] { m_dragged = panes; });
}

bool ContentsWindow::eventFilter(QObject* part, QEvent* event)
{
    // Holds while the contents are the focus proxy, as after BeginInContents(). What counts as
    // writing is swallowed whole, but the signal is sent for key presses and input methods alone.
    if (part == m_contents && focusProxy() == part && SlippedKeys::hasLostText() && isWriting(*event)) {
        event->accept();
        if (event->type() == QEvent::KeyPress || event->type() == QEvent::InputMethod)
            emit typedInVain();
        return true;
    }
    // Cleared before the call, so a later click that moves nothing doesn't store lengths again.
    if (event->type() == QEvent::MouseButtonRelease && m_dragged)
        keepLengths(*std::exchange(m_dragged, nullptr));
    if (event->type() == QEvent::FontChange) // larger letters need more room
        placeContents();
    return QWidget::eventFilter(part, event);
}

void ContentsWindow::keepLengths(const QSplitter& panes)
{
    const int length = panes.sizes().front();
    // A length of 0 means dragged shut. It isn't stored, so the earlier length is there when the
    // contents come back.
    if (length) {
        (panes.orientation() == Qt::Horizontal ? m_contentsWidth : m_contentsHeight) = length;
    } else {
        m_isTOCAbove = false;
        SetTOCVisible(false);
    }
    if (MainWindow* const window = MainWindow::get())
        window->commands().refresh();
}

Command ContentsWindow::contentsCommand()
{
    return {.run =
                [this] {
                    // Asks what is in sight, not what is allowed: contents squeezed out by a
                    // narrow window are shown by this command, not hidden.
                    const bool isWanted = !isTOCInSight();
                    if (!widthBeside())
                        m_isTOCAbove = isWanted;
                    SetTOCVisible(isWanted);
                },
            .isChecked = [this] { return isTOCInSight(); }};
}

bool ContentsWindow::isTOCInSight() const
{
    // Contents may be allowed and still have no size, when placeContents() found no room for them.
    return m_isTOCVisible && m_panes->sizes().front() > 0;
}

void ContentsWindow::SetTOCWidth(int width)
{
    m_contentsWidth = width;
    placeContents();
}

void ContentsWindow::SetTOCHeight(int height)
{
    m_contentsHeight = height;
    placeContents();
}

void ContentsWindow::SetTOCAbove(bool above)
{
    m_isTOCAbove = above;
    placeContents();
}

void ContentsWindow::resizeEvent(QResizeEvent* event)
{
    QWidget::resizeEvent(event);
    // The wanted width stays as it was, so contents that made room return when the window grows.
    placeContents();
}

/// Out of contents beside a text, these keys lead into it.
void ContentsWindow::keyPressEvent(QKeyEvent* event)
{
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if ((isEnter || event->key() == Qt::Key_Escape) && m_contents->hasFocus() && focusProxy() != m_contents)
        giveKeys(*focusProxy());
    else
        QWidget::keyPressEvent(event);
}

/// The name can be read, between its icon and the scroll bar.
int ContentsWindow::leastContentsWidth() const
{
    constexpr int besideIcon = 76;
    const QFontMetrics letters(treeFont());
    return letters.horizontalAdvance(m_longName) + std::max(look::smallIcon, letters.height()) + besideIcon;
}

/// However narrow the window, most of it is for the text.
int ContentsWindow::widthBeside() const
{
    // With 220 wanted and 190 needed for the name, a window of 900 gives 220, one of 600 gives
    // 200, and one of 540 would give 180, which is too little, so the answer is 0: not beside. A
    // wanted width of 0 gives 0 as well.
    const int wanted = m_contentsWidth ? std::max(m_contentsWidth, leastContentsWidth()) : 0;
    const int width = std::min(wanted, this->width() / 3);
    return width < std::max(leastContentsWidth(), m_leastWidth) ? 0 : width;
}

/// Contents that can't be read beside the text make room for it.
void ContentsWindow::placeContents()
{
    const bool wereInSight = isTOCInSight();
    const int beside = widthBeside();
    // Without a request of the reader or a least width, contents that don't fit beside the text
    // get the size 0 below.
    const bool isAbove = !beside && (m_isTOCAbove || m_leastWidth);
    placeKeys(m_isTOCVisible && (beside || isAbove));
    if (isAbove) {
        const int high = m_panes->height() - m_panes->handleWidth();
        // Of 600 in height, the usual share is 200, and a wish for 500 is cut to 400.
        int above = std::min(m_contentsHeight ? m_contentsHeight : high / 3, high * 2 / 3);
        // If the text needs 450 of 600, 150 are left: contents that would have 200 get 150, or
        // nothing when their minimum is larger than that.
        if (const int room = high - m_leastTextHeight; m_leastTextHeight) // while he writes a note on it
            above = room >= m_contents->minimumSizeHint().height() ? std::min(above, room) : 0;
        m_panes->setOrientation(Qt::Vertical);
        m_panes->setSizes({above, high - above});
    } else {
        m_panes->setOrientation(Qt::Horizontal);
        m_panes->setSizes({beside, width() - beside});
    }
    // Resizing calls this often, so the commands are refreshed only when the contents have
    // appeared or gone.
    if (MainWindow* const window = MainWindow::get(); window && isTOCInSight() != wereInSight)
        window->commands().refresh();
}

} // namespace lm
