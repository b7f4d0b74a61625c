/*
 * Builds the status bar: a text that takes the free width, and at the right progress, animation,
 * connection sign and keyboard locks. The Show and Hide methods work directly on the widgets and
 * belong to the window thread, while the Post methods queue the same calls to it. Signs follow the
 * system: the connection by a signal, the locks by an event filter on the whole application that
 * reads the lamps again after a key.
 */
#include "kit/StatusBar.h"

#include "kit/Icons.h"
#include "kit/Theme.h"
#include "kit/WndAnimate.h"

#include <QApplication>
#include <QDir>
#include <QFile>
#include <QKeyEvent>
#include <QLabel>
#include <QNetworkInformation>
#include <QProgressBar>
#include <QTimer>

using namespace lm;

namespace
{

constexpr int progressWidth = 150;
constexpr int frameInterval = 90;

struct KeyboardLock {
    const char* caption;
    const char* lamp; // as the system names it
};
// In the order of m_locks: both are read with the same index, so they need the same number of
// entries.
constexpr KeyboardLock keyboardLocks[] = {{"CAP", "capslock"}, {"NUM", "numlock"}, {"SCRL", "scrolllock"}};

/// Qt can't tell, but the lamps of the keyboards can.
bool isLampOn(const char* name)
{
    const QDir lamps(QStringLiteral("/sys/class/leds"));
    // Each keyboard has lamps of its own, with names such as "input3::capslock", and one that is
    // lit is enough. Files that can't be opened are passed over, and without any lamp the lock
    // counts as off.
    for (const QString& lamp : lamps.entryList({QStringLiteral("*::") + QLatin1String(name)})) {
        QFile brightness(lamps.filePath(lamp + QStringLiteral("/brightness")));
        if (brightness.open(QIODevice::ReadOnly) && brightness.readAll().trimmed() != "0")
            return true;
    }
    return false;
}

bool setShown(QWidget* widget, bool shown)
{
    // isHidden() tells what was asked of the widget itself, so the answer is right even while the
    // whole window isn't visible yet.
    if (widget->isHidden() != shown)
        return false;
    widget->setVisible(shown);
    return true;
}

} // namespace

CLMStatusBar::CLMStatusBar(QWidget* parent)
    : QStatusBar(parent)
    , m_text(new QLabel(this))
    , m_progress(new QProgressBar(this))
    , m_animation(new CLMXWndAnimate(this))
    , m_connection(new QLabel(this))
{
    m_text->setTextFormat(Qt::PlainText);
    m_text->setContentsMargins(look::gap, 0, 0, 0);
    // A long text is cut off, and doesn't make the window wider.
    m_text->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    addWidget(m_text, 1);

    m_progress->setFixedWidth(progressWidth);
    m_progress->setTextVisible(false);
    m_animation->LoadFrames(QStringLiteral("busy"));
    m_animation->SetInterval(frameInterval);
    // Hidden after being added, since adding may show a widget. The explicit hiding also makes the
    // first setShown() count as a change.
    for (QWidget* const widget : std::initializer_list<QWidget*>{m_progress, m_animation, m_connection}) {
        addPermanentWidget(widget);
        widget->hide();
    }
    for (std::size_t i = 0; i < m_locks.size(); ++i) {
        m_locks[i] = new QLabel(QString::fromLatin1(keyboardLocks[i].caption), this);
        m_locks[i]->setFont(look::small());
        addPermanentWidget(m_locks[i]);
    }
    showKeyboardLocks();
    connect(this, &QStatusBar::messageChanged, this, [this](const QString& message) { // which may be cut off
        // The tag makes Qt take the tip for rich text, which wraps long lines. Escaping keeps a
        // "<" in the message as a letter.
        setToolTip(message.isEmpty() ? QString() : QStringLiteral("<span>%1</span>").arg(message.toHtmlEscaped()));
    });
    qApp->installEventFilter(this);
}

bool CLMStatusBar::ShowConnectionState()
{
    // The backend has to be loaded first, as instance() is null without one. The unique connection
    // keeps repeated calls from adding more of the same.
    if (QNetworkInformation::loadBackendByFeatures(QNetworkInformation::Feature::Reachability))
        connect(QNetworkInformation::instance(), &QNetworkInformation::reachabilityChanged, this,
                &CLMStatusBar::showConnection, Qt::UniqueConnection);
    showConnection();
    // The sign is drawn again in any case; the answer tells only whether it was hidden before.
    return setShown(m_connection, true);
}

bool CLMStatusBar::HideConnectionState()
{
    return setShown(m_connection, false);
}

void CLMStatusBar::showConnection()
{
    // A system that can't tell is taken for connected.
    const QNetworkInformation* const network = QNetworkInformation::instance();
    // Only Online and Unknown count as connected; a computer that reaches just its local network
    // is shown as offline.
    const bool isOnline = !network || network->reachability() == QNetworkInformation::Reachability::Online ||
                          network->reachability() == QNetworkInformation::Reachability::Unknown;
    m_connection->setPixmap(icon(isOnline ? QStringLiteral("globe") : QStringLiteral("offline"))
                                .pixmap(QSize(look::smallIcon, look::smallIcon), devicePixelRatio()));
    m_connection->setToolTip(isOnline ? tr("Connected to the internet") : tr("Not connected to the internet"));
    m_connection->setAccessibleName(m_connection->toolTip());
}

bool CLMStatusBar::ShowProgress()
{
    // A bar that is already shown keeps its value; only a new one starts at 0.
    if (!setShown(m_progress, true))
        return false;
    m_progress->setValue(0);
    return true;
}

bool CLMStatusBar::HideProgress()
{
    return setShown(m_progress, false);
}

void CLMStatusBar::SetProgress(float percent)
{
    // Fractions are cut off, so 99.9 shows as 99.
    m_progress->setValue(static_cast<int>(percent));
}

bool CLMStatusBar::ShowAnimation()
{
    // If it is already shown, Play() isn't called again and the answer is false.
    return setShown(m_animation, true) && m_animation->Play();
}

bool CLMStatusBar::HideAnimation()
{
    if (m_animation->isHidden())
        return false;
    return m_animation->Stop(true);
}

void CLMStatusBar::SetText(const std::string& text)
{
    m_text->setText(QString::fromStdString(text));
}

void CLMStatusBar::PostShowProgress()
{
    // Runs later in the thread of the bar, so the answer of ShowProgress() is lost.
    QMetaObject::invokeMethod(this, &CLMStatusBar::ShowProgress, Qt::QueuedConnection);
}

void CLMStatusBar::PostHideProgress()
{
    QMetaObject::invokeMethod(this, &CLMStatusBar::HideProgress, Qt::QueuedConnection);
}

void CLMStatusBar::PostSetProgress(float percent)
{
    QMetaObject::invokeMethod(
        this, [this, percent] { SetProgress(percent); }, Qt::QueuedConnection);
}

void CLMStatusBar::PostShowAnimation()
{
    QMetaObject::invokeMethod(this, &CLMStatusBar::ShowAnimation, Qt::QueuedConnection);
}

void CLMStatusBar::PostHideAnimation()
{
    QMetaObject::invokeMethod(this, &CLMStatusBar::HideAnimation, Qt::QueuedConnection);
}

void CLMStatusBar::PostSetText(const std::string& text)
{
    // The text is captured as a copy, since the caller's may be gone when the call runs.
    QMetaObject::invokeMethod(
        this, [this, text] { SetText(text); }, Qt::QueuedConnection);
}

bool CLMStatusBar::eventFilter(QObject*, QEvent* event)
{
    const auto isLock = [](int key) {
        return key == Qt::Key_CapsLock || key == Qt::Key_NumLock || key == Qt::Key_ScrollLock;
    };
    // The type is checked before the cast, as events of all kinds pass here. Coming back to the
    // program counts too, because a lock may have changed in another one.
    const bool mayHaveChanged = event->type() == QEvent::ApplicationActivate ||
                                (event->type() == QEvent::KeyRelease && isLock(static_cast<QKeyEvent*>(event)->key()));
    // The lamps follow the keys a moment later.
    if (mayHaveChanged)
        QTimer::singleShot(frameInterval, this, &CLMStatusBar::showKeyboardLocks);
    return false;
}

/// The sign has the colours of the theme.
void CLMStatusBar::changeEvent(QEvent* event)
{
    QStatusBar::changeEvent(event);
    // A hidden sign needs no new picture, as ShowConnectionState() draws it before showing it.
    if (event->type() == QEvent::PaletteChange && m_connection->isVisible())
        showConnection();
}

void CLMStatusBar::showKeyboardLocks()
{
    // A lock that is off is shown greyed, not hidden, so the bar keeps its layout.
    for (std::size_t i = 0; i < m_locks.size(); ++i)
        m_locks[i]->setEnabled(isLampOn(keyboardLocks[i].lamp));
}
