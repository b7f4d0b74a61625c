#pragma once

#include "shell/Documents.h"
#include "shell/TabClientWnd.h"

#include <QDockWidget>
#include <QMainWindow>
#include <QPointer>

#include <map>

namespace lm
{

class ViewDock;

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

/// A pane beside the documents, such as the library. The room that has it enters it when the program starts.
struct ToolPane {
    int id = 0;
    QString title = {};
    QIcon icon = {};                       ///< of its commands
    std::function<QWidget*()> create = {}; ///< called when the pane is first seen
    std::vector<int> commands = {};        ///< show and hide it
    Qt::DockWidgetArea area = Qt::LeftDockWidgetArea;
};

/// The main window, as everything in it knows it: documents in groups of tabs, documents and tool panes docked around
/// them or floating. Rooms that have windows enter them here when the program starts, in three tables:
///
///     void lm::addNotes(MainWindow& window)
///     {
///         window.documents().add({…}); // a kind of document, see Documents.h
///         window.addPane({…});         // a tool pane
///         window.commands().add(…);    // a command, see Commands.h
///     }
class MainWindow : public QMainWindow
{
    Q_OBJECT

public:
    explicit MainWindow(CLMSyncObject& syncObject);
    ~MainWindow() override;
    /// Null before it is made and after its end.
    static MainWindow* get();

    Documents& documents() { return m_documents; }
    const Documents& documents() const { return m_documents; }
    Commands& commands() { return m_commands; }
    CLMTabClientWnd& tabs() const { return *m_tabs; }
    /// As the reader sees them: those in docks, then tab after tab.
    std::vector<CLMDocBase*> documentsInOrder() const;

    /// The active document has the keys again, wherever they were.
    void readOn();
    /// After a visit to the ribbon the reader goes on where he was, in a pane or in the active document. What a command
    /// opens here isn't covered by a document in a window of its own.
    void leaveRibbon();
    /// What he types goes there.
    bool isReaderInPane() const;

    void addPane(ToolPane pane);
    /// Where the pane is, its caption, and whether it floats; null when there is no such pane. Arrangements move and
    /// tab the docks by Qt's own means.
    QDockWidget* pane(int id) const;
    void hidePanes();
    void showPane(int id, bool visible = true);
    void dockPane(int id, Qt::DockWidgetArea area);
    /// Stays on its own until dockPane() brings it back.
    void floatPane(int id, const QRect& screenPlace);

    /// The one whose window the widget is in; null for none.
    CLMDocBase* documentOf(const QWidget* widget) const;
    /// Takes the document's window out of the tabs into a dock. `id` is that of a stored place, 0 a new one.
    void dockView(CLMDocBase* document, Qt::DockWidgetArea area = Qt::RightDockWidgetArea, std::int32_t id = 0);
    void floatView(CLMDocBase* document);
    void undockView(CLMDocBase* document);
    /// 0 while the document is among the tabs.
    std::int32_t dockId(const CLMDocBase* document) const;

    /// Where all docks are and how large, and which tabs are in front.
    QByteArray SaveDockingLayout() const;
    bool LoadDockingLayout(const QByteArray& layout);

    // What the information pane and its neighbours show near a place on the screen. The main frame has these panes.
    virtual void ShowQuickDefine(const QPoint&, const std::string& /*url*/) {}
    virtual void ShowMorphology(const QPoint&, const std::string& /*url*/) {}
    virtual void ShowHoverInfo(const QPoint&, const std::string& /*url*/) {}
    virtual void ShowGlossary(const QPoint&, const std::string& /*url*/) {}
    virtual void ShowImageUrl(const std::string& /*url*/) {}
    virtual void ShowMediaUrl(const std::string& /*url*/) {} ///< a map

    /// Begins with the question of that number; 0 for where the user left off.
    virtual void ShowWorkbook(const QString& /*path*/, int /*question*/) {}
    /// The user has chosen other services of the web for look-ups.
    virtual void RefreshWebServices() {}

protected:
    bool event(QEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;
    /// Files from a file manager are opened.
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    void addCommands();
    void addWindowKeys();
    void reclaimFloatingDocks();
    /// Where a dock that is taken out hides neither what takes its place nor others that were taken out.
    QRect placeAside(const QDockWidget& dock) const;
    void placeView(CLMDocBase* document);
    void removeView(CLMDocBase* document);
    void showActive(CLMDocBase* document);
    bool isActiveElsewhere() const;
    bool isReaderBeside() const;
    void awaitClick();
    void returnKeys();
    void followFocus(const QWidget* focus);
    void showTabMenu(QWidget* page, const QPoint& position);
    void showMenu(std::initializer_list<int> commands, const QPoint& position);
    ViewDock* makeViewDock(CLMDocBase* document, std::int32_t id);
    void removeDock(ViewDock* dock);
    void toggleView(CLMDocBase* document);
    void fitDock(QDockWidget* dock);
    std::int32_t freeDockId() const;

    Commands m_commands;
    Documents m_documents;
    CLMTabClientWnd* m_tabs;
    std::map<int, QDockWidget*> m_panes;
    std::map<CLMDocBase*, ViewDock*, std::less<>> m_viewDocks;
    bool m_isClickAwaited = false;
    bool m_isLeavingRibbon = false;
    bool m_wasInPane = false;   ///< the reader, when a dialog opened
    QPointer<QWidget> m_beside; ///< in which he was then, such as a workbook
    QPointer<QWidget> m_inPane; ///< what had the keys last, unless a document has had them since
    QPointer<QWidget> m_left;   ///< the window that had the keys before they went to another program
    QByteArray m_layoutToCome;  ///< until the window has the size for it
};

} // namespace lm
