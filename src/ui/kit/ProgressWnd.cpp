/*
 * Shows how far long work on the window thread has come, and lets the program handle events
 * between its steps. The work reports through SetPos, SetText or OnProgress; PeekAndPump then runs
 * the waiting events while this object, as a filter on the whole application, holds back input to
 * other windows. Cancelling only sets a flag and hides the window, so the work has to ask for it
 * after each step. The place on the screen is read when the window is made and stored when it is
 * destroyed. LateProgress makes such a window only for work that lasts.
 */
#include "kit/ProgressWnd.h"

#include "base/RecordArchive.h"
#include "core/AppPaths.h"
#include "core/UserArchive.h"
#include "kit/TextKeys.h"
#include "kit/Theme.h"
#include "kit/TypedAhead.h"

#include <QApplication>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QScreen>
#include <QStyle>
#include <QWindow>

#include <cmath>

using namespace lm;

namespace
{

constexpr int windowWidth = 390;
constexpr int textLines = 4;

// The -1 stands for a place that was never stored; place() then centres the window.
struct Place {
    int x = -1;
    int y = -1;
};

template <class Archive>
void members(Archive& archive, Place& place)
{
    archive("X", place.x);
    archive("Y", place.y);
}

std::string entryName()
{
    return MakeUserArchiveName(CLMAppPaths::GetSettingsFolder(), QStringLiteral("progresswindow.xml"));
}

Place storedPlace()
{
    Place place;
    if (const std::optional<std::string> text = ReadUserArchiveText(entryName()))
        readRecord(*text, "Settings", place);
    return place;
}

// Repainting, timers and mouse moves are not input here and go on during the work. For keys,
// isReadersKey decides.
bool isUserInput(const QObject* receiver, const QEvent* event)
{
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseButtonRelease:
    case QEvent::ContextMenu:
    case QEvent::Wheel:
    case QEvent::Shortcut:
    case QEvent::Drop:
    case QEvent::Close:
        return true;
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
    case QEvent::ShortcutOverride:
        return isReadersKey(*receiver, *event);
    default:
        return false;
    }
}

} // namespace

CProgressWnd::CProgressWnd(QWidget* parent, const QString& title, bool withCancel)
    : QWidget(parent, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowStaysOnTopHint)
    , m_title(title.isEmpty() ? tr("Progress") : title)
    , m_text(new QLabel(this))
    , m_bar(new QProgressBar(this))
{
    setWindowTitle(m_title);
    setAttribute(Qt::WA_ShowWithoutActivating);
    m_text->setTextFormat(Qt::PlainText);
    m_text->setAlignment(Qt::AlignLeft | Qt::AlignTop);
    m_text->setWordWrap(true);
    // The height is fixed, so a longer or shorter text doesn't move the bar and the button.
    m_text->setFixedHeight(textLines * m_text->fontMetrics().lineSpacing());
    m_bar->setTextVisible(false);

    auto* const layout = new QGridLayout(this);
    layout->setContentsMargins(look::margin, look::margin, look::margin, look::margin);
    layout->setSpacing(look::gap);
    layout->addWidget(m_text, 0, 0, 1, 2);
    layout->addWidget(m_bar, 1, 0);
    if (withCancel) {
        auto* const button = new QPushButton(tr("Cancel"), this);
        layout->addWidget(button, 1, 1);
        connect(button, &QPushButton::clicked, this, &CProgressWnd::cancel);
    }
    // The layout must be filled before its height is asked for, and place() needs the final size
    // to centre the window.
    setFixedSize(windowWidth, sizeHint().height());
    place();
    Show();
}

CProgressWnd::~CProgressWnd()
{
    rememberPlace();
}

void CProgressWnd::place()
{
    const Place stored = storedPlace();
    const QWidget* const below = parentWidget() ? parentWidget()->window() : nullptr;
    const QRect area = below ? below->frameGeometry() : screen()->availableGeometry();
    QRect place(QPoint(stored.x, stored.y), size());
    // A stored corner may lie on a screen that is no longer connected.
    if (stored.x < 0 || stored.y < 0 || !QGuiApplication::screenAt(place.topLeft()))
        place.moveCenter(area.center());

    // Such as the summary of an import, which is being read.
    const QWidget* const dialog = QApplication::activeModalWidget();
    m_isAside = dialog && dialog->frameGeometry().intersects(place);
    if (m_isAside) {
        const QRect taken = dialog->frameGeometry();
        // The window manager may still be making the dialog's frame.
        const int frame = std::max(taken.height() - dialog->height(), style()->pixelMetric(QStyle::PM_TitleBarHeight));
        // Two frames are taken off, the dialog's and this window's own. With the dialog at 300,
        // frames of 30 and a height of 120, the top comes to 120; with the dialog at 150 it would
        // be -30, so the window goes to the right instead, as far as the screen allows.
        if (const int above = dialog->geometry().top() - 2 * frame - height(); above >= 0)
            place.moveTop(above);
        else // on a small screen: its heading stands at the left
            place.moveRight(std::min(taken.right() + width(), dialog->screen()->availableGeometry().right()));
    }
    move(place.topLeft());
}

void CProgressWnd::rememberPlace()
{
    const Place stored = storedPlace();
    // A place that only made way for a dialog must not replace the one the user chose.
    if (m_isAside || pos() == QPoint(stored.x, stored.y))
        return;
    const StoredSoon soon;
    WriteUserArchiveEntry(entryName(), writeRecord("Settings", Place{pos().x(), pos().y()}).toStdString());
}

void CProgressWnd::Show()
{
    // SetPos calls this at each step; without the check, a cancelled window would come back before
    // the work has noticed.
    if (!m_cancelled)
        show();
}

void CProgressWnd::SetRange(int lower, int upper, int step)
{
    m_lower = lower;
    m_upper = upper;
    m_step = step;
    // The bar takes a range without a length for "nobody knows how long".
    m_bar->setRange(lower, std::max(upper, lower + 1));
}

int CProgressWnd::percentage() const
{
    // An empty or reversed range would otherwise divide by zero or count backwards.
    if (m_lower >= m_upper)
        return 0;
    // The half rounds to the nearest number: 2 of 3 gives 67.17 and so 67.
    return static_cast<int>((m_position - m_lower) * 100.0 / (m_upper - m_lower) + 0.5);
}

int CProgressWnd::SetPos(int position)
{
    Show();
    const int before = std::exchange(m_position, position);
    // The title is set only when the whole number changes, however small the steps are.
    if (const int now = percentage(); now != m_shownPercentage) {
        m_shownPercentage = now;
        setWindowTitle(QStringLiteral("%1 [%2%]").arg(m_title).arg(now));
    }
    // QProgressBar ignores values outside its range; clamped, the bar stays full when the work
    // counts too far.
    m_bar->setValue(std::clamp(position, m_bar->minimum(), m_bar->maximum()));
    return before;
}

void CProgressWnd::SetText(const QString& text)
{
    m_text->setText(text);
}

void CProgressWnd::PeekAndPump(bool cancelOnEscape)
{
    if (cancelled())
        return;
    m_cancelOnEscape = cancelOnEscape;
    // The filter is there only while events are being handled, and has to go again before the work
    // continues.
    qApp->installEventFilter(this);
    TypedAhead::holdForWork(true);
    // Sent rather than posted, it reaches customEvent at once, and the waiting events are handled
    // inside that call.
    QEvent breath(QEvent::User);
    QCoreApplication::sendEvent(this, &breath);
    TypedAhead::holdForWork(false);
    qApp->removeEventFilter(this);
}

/// The menu in which this work was chosen has closed, and would go with the first events, but Qt writes to it when the
/// work is done. What is handled within another event leaves it there until then.
void CProgressWnd::customEvent(QEvent*)
{
    QCoreApplication::processEvents();
}

bool CProgressWnd::OnProgress(float percentage, const QString& text)
{
    // The percentage is turned into a position in the range: 25 in a range from 0 to 200 gives 50.
    SetPos(m_lower + static_cast<int>(std::lround(percentage * (m_upper - m_lower) / 100)));
    SetText(text);
    PeekAndPump();
    return !cancelled();
}

void CProgressWnd::StopAll()
{
    // Shared by all these windows: each then counts as cancelled, and their filters let input
    // through.
    s_isStopped = true;
}

bool CProgressWnd::eventFilter(QObject* receiver, QEvent* event)
{
    // A message that asks something during the work must get its answer.
    if (!isUserInput(receiver, event) || QApplication::activeModalWidget() || s_isStopped)
        return false;
    // Escape is swallowed even where it may not cancel, so it can't close something else during
    // the work.
    if (event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape) {
        if (m_cancelOnEscape)
            cancel();
        return true;
    }
    // It comes to the command itself, which belongs to no window.
    if (event->type() == QEvent::Shortcut)
        return true;
    // Input to this window's own widgets passes, or Cancel couldn't be clicked.
    if (const auto* const widget = qobject_cast<QWidget*>(receiver))
        return widget->window() != this;
    // Qt delivers input to the native window before the widget in it, so other windows are stopped
    // here already.
    return receiver->isWindowType() && receiver != windowHandle();
}

void CProgressWnd::closeEvent(QCloseEvent* event)
{
    // The work still uses this object, so closing counts as Cancel and merely hides it.
    event->ignore();
    cancel();
}

void CProgressWnd::cancel()
{
    // The flag comes first, and nothing here takes it back: one object serves one run of work.
    m_cancelled = true;
    hide();
    if (parentWidget())
        parentWidget()->window()->activateWindow();
}

LateProgress::LateProgress(QWidget* parent, const QString& title)
    : m_parent(parent)
    , m_title(title)
{
    m_time.start();
}

bool LateProgress::OnProgress(float percentage, const QString& text)
{
    constexpr int moment = 300;
    // Reports in the first 300 milliseconds are dropped and answered with "go on". The first one
    // after that makes the window, which then stays until this object goes.
    if (!m_window && m_time.elapsed() < moment)
        return true;
    if (!m_window)
        m_window.emplace(m_parent, m_title);
    return m_window->OnProgress(percentage, text);
}
