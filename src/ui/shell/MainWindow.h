#pragma once

#include "shell/DockLengths.h"
#include "shell/Documents.h"
#include "shell/Focus.h"
#include "shell/TabClientWnd.h"

#include <QDockWidget>
#include <QMainWindow>

#include <map>
#include <memory>

namespace lm
{

class ViewDock;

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
    void leaveRibbon() { m_focus->leaveRibbon(); }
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
    /// On the screen: the lower right corner of this window, large enough to read in.
    QRect floatingPlace() const;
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
    void showTabMenu(QWidget* page, const QPoint& position);
    void showMenu(std::initializer_list<int> commands, const QPoint& position);
    ViewDock* makeViewDock(CLMDocBase* document, std::int32_t id);
    void removeDock(ViewDock* dock);
    void toggleView(CLMDocBase* document);
    void fitDock(QDockWidget* dock);
    std::int32_t freeDockId() const;

    const std::unique_ptr<FocusKeeper> m_focus; ///< outlives the windows that take the keys with them
    Commands m_commands;
    Documents m_documents;
    CLMTabClientWnd* m_tabs;
    std::map<int, QDockWidget*> m_panes;
    std::map<CLMDocBase*, ViewDock*, std::less<>> m_viewDocks;
    DockLengths m_dockLengths{*this};
    QByteArray m_layoutToCome; ///< until the window has the size for it
};

} // namespace lm
