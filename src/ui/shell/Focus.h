#pragma once

#include <QDockWidget>
#include <QObject>
#include <QPointer>
#include <QWidget>

namespace lm
{

class MainWindow;

/// Whether the reader can see it. QWidget::isVisible() also says so of docks that lie behind others.
bool isInSight(const QWidget& widget);
/// Gives it the keyboard, in whichever of the program's windows it is.
void giveKeys(QWidget& widget);
/// The system gives it the keys once it is on the screen.
bool isWindowOpening();
/// Where the keyboard was in it, or begins.
QWidget* focusOf(QWidget* part);

/// Qt forgets where the keyboard was in a view that goes to another place. It is there again at the end of this.
class KeptFocus
{
public:
    explicit KeptFocus(const QWidget& view)
        : m_focus(view.focusWidget())
    {
    }
    ~KeptFocus()
    {
        if (m_focus)
            m_focus->setFocus();
    }

private:
    const QPointer<QWidget> m_focus;
};

/// Dialogs, menus, the ribbon and other programs have the keyboard for a while, and the system gives it back to the
/// main window. Here it goes on to where the reader was: in a pane, or in the active document, which may have a window
/// of its own.
class FocusKeeper : public QObject
{
    Q_OBJECT

public:
    explicit FocusKeeper(MainWindow& window);

    /// What the main window hears of itself.
    void hear(const QEvent& event);
    /// The document that has the keys is the active one. Panes leave it as it is.
    void follow(const QWidget* focus);
    bool isPassedOn(const QWidget* before, const QWidget* focus) const;

    /// A screen has gone, and the system has moved what was on it.
    void takeScreens();

    /// See MainWindow::leaveRibbon().
    void leaveRibbon();
    /// He goes on there when he leaves the ribbon.
    void goOnIn(QWidget* part) { m_inPane = part; }
    /// Or was, before the ribbon had the keys.
    bool isIn(const QWidget& pane) const { return m_inPane && pane.isAncestorOf(m_inPane); }
    /// He is in this window, and not in a document.
    bool isReaderBeside() const;

    /// While windows are being shown, the system gives the keys to one after the other, which is no choice of the
    /// reader's. Only a click of his counts.
    void hold(bool isHeld = true) { m_isClickAwaited = m_areWindowsComing = isHeld; }
    bool isHeld() const { return m_isClickAwaited; }
    void watchClicks();
    /// All are there. The active document comes forward, unless he has begun to do something else.
    void release();

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    bool isActiveElsewhere() const;
    void awaitClick();
    void endDialog();
    void returnKeys();
    QRect usedPlace() const;
    bool isInTheWay(const QDockWidget& dock, const QRect& place) const;
    QRect placeAside(const QDockWidget& dock) const;
    /// While the reader works in the main window, no other lies over it whole, nor over his line or list.
    void uncover();

    MainWindow& m_window;
    bool m_isClickAwaited = false;
    bool m_areWindowsComing = false; ///< until then a click is awaited, however long that takes
    bool m_isLeavingRibbon = false;
    bool m_hasUncoveredList = false; ///< what was moved for that is back once he goes on elsewhere
    bool m_wasInPane = false;        ///< the reader, when a dialog opened; the same of the find box
    QPointer<QWidget> m_beside;      ///< in which he was then, such as a workbook
    QPointer<QWidget> m_inPane;      ///< what had the keys last, unless a document has had them since
    QPointer<QWidget> m_left;        ///< the window that had the keys before they went to another program
};

} // namespace lm
