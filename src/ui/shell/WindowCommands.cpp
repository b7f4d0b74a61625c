// The main window's commands that place documents, and the menus they are in.

#include "kit/Icons.h"
#include "kit/ScreenReader.h"
#include "kit/SlippedKeys.h"
#include "kit/TaskDialog.h"
#include "shell/CommandIds.h"
#include "shell/Dock.h"
#include "shell/Docks.h"
#include "shell/MainWindow.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QMenu>
#include <QShortcut>
#include <QSplitter>
#include <QTabWidget>

#include <algorithm>

using namespace lm;

namespace
{

/// The document that it is a part of, or itself.
const QWidget* wholeOf(const MainWindow& window, const QWidget* part)
{
    for (const CLMDocBase* const document : window.documents().all())
        if (document->GetMainView()->isAncestorOf(part))
            return document->GetMainView();
    return part;
}

/// What docks and splitters divide the window into, from left to right, and from top to bottom, one document after the
/// other.
std::vector<QWidget*> partsOf(const MainWindow& window)
{
    std::vector<QWidget*> parts;
    for (QWidget* const widget : window.findChildren<QWidget*>()) {
        const auto* const splitter = qobject_cast<QSplitter*>(widget->parent());
        const auto* const dock = qobject_cast<QDockWidget*>(widget->parent());
        const bool isPart =
            splitter ? splitter->widget(splitter->indexOf(widget)) == widget : dock && dock->widget() == widget;
        if (!isPart || !isInSight(*widget))
            continue;
        if (!parts.empty() && parts.back()->isAncestorOf(widget)) // which is divided itself
            parts.pop_back();
        const auto* const tabs = qobject_cast<QTabWidget*>(widget);
        if (!tabs || tabs->count()) // without documents there is nothing to do in the middle
            parts.push_back(tabs ? tabs->currentWidget() : widget);
    }
    // Such as a workbook, beside which one reads.
    for (QDialog* const dialog : window.findChildren<QDialog*>(Qt::FindDirectChildrenOnly))
        if (dialog->isVisible() && !dialog->isModal())
            parts.push_back(dialog);
    const auto placeOf = [](const QWidget* widget) {
        const QPoint place = widget->mapToGlobal(QPoint());
        return std::pair(place.x(), place.y());
    };
    // A document begins with its text, from which the keys lead to its notes and contents.
    std::ranges::stable_sort(parts, {}, [&](const QWidget* part) {
        const QWidget* const whole = wholeOf(window, part);
        const QWidget* const text = whole->focusProxy();
        const bool isBeforeText = text && part != text && !part->isAncestorOf(text) && placeOf(part) < placeOf(text);
        return std::tuple(placeOf(whole), whole, isBeforeText, placeOf(part));
    });
    return parts;
}

/// Where the reader was in a document that F6 leads through, until he does something there. Once he has passed it, he
/// comes back to that place, and not to a note that lay on his way.
class PassedPlace : public QObject
{
public:
    static PassedPlace& get()
    {
        static auto* const place = new PassedPlace(qApp);
        return *place;
    }

    void leave(const MainWindow& window, const QWidget* next)
    {
        const CLMDocBase* const document = window.documentOf(QApplication::focusWidget());
        const CLMDocBase* const nextDocument = window.documentOf(next);
        if (document == nextDocument && m_widget)
            return;
        if (m_widget && document && document->GetMainView()->isAncestorOf(m_widget))
            m_widget->setFocus();
        m_widget = nextDocument ? nextDocument->GetMainView()->focusWidget() : nullptr;
    }

    bool eventFilter(QObject*, QEvent* event) override
    {
        const bool isKey = event->type() == QEvent::KeyPress && event->spontaneous(); // the program presses some itself
        const int key = isKey ? static_cast<QKeyEvent*>(event)->key() : 0;
        if (event->type() == QEvent::MouseButtonPress || (key && key != Qt::Key_F6 && key != Qt::Key_Shift))
            m_widget = nullptr;
        return false;
    }

private:
    explicit PassedPlace(QObject* parent)
        : QObject(parent)
    {
        qApp->installEventFilter(this);
    }

    QPointer<QWidget> m_widget;
};

/// What was explained to the reader in a small window lies beside his text, and he goes there and back.
bool goToExplanation(MainWindow& window)
{
    QDockWidget* const popup = window.pane(informationPane);
    if (!popup || !popup->isVisible() || popup->allowedAreas() != Qt::NoDockWidgetArea)
        return false;
    if (popup->isAncestorOf(QApplication::focusWidget())) {
        window.readOn();
        popup->hide();
    } else {
        giveKeys(*focusOf(popup->widget()));
    }
    return true;
}

void goToPart(MainWindow& window, int step)
{
    if (goToExplanation(window))
        return;
    const std::vector<QWidget*> parts = partsOf(window);
    const QWidget* const focus = QApplication::focusWidget();
    const auto current = std::ranges::find_if(
        parts, [focus](const QWidget* part) { return part == focus || part->isAncestorOf(focus); });
    if (const CLMDocBase* const active = window.documents().active(); active && current == parts.end()) {
        // Out of the ribbon to where he was, out of a document's tools to its text.
        const QWidget* const whole = active->GetMainView();
        const auto text = std::ranges::find_if(parts, [&](const QWidget* part) { return whole->isAncestorOf(part); });
        if (!whole->isAncestorOf(focus) || text == parts.end())
            return window.readOn();
        return giveKeys(*focusOf(*text));
    }
    if (parts.empty())
        return;
    const std::size_t next = current == parts.end() ? 0 : current - parts.begin() + parts.size() + step;
    QWidget* const part = focusOf(parts[next % parts.size()]);
    const ManyWindows quiet; // he hears of this part only
    PassedPlace::get().leave(window, part);
    if (qobject_cast<QAbstractItemView*>(part)) // he may have clicked there before: now letters look for names again
        part->setFocus(Qt::ShortcutFocusReason);
    giveKeys(*part);
}

/// Its letter stands beside others in the ribbon, and nothing brings back how many windows were arranged.
bool mayCloseAll(MainWindow& window)
{
    constexpr std::size_t fewWindows = 2;
    const std::size_t count = window.documents().all().size();
    return count <= fewWindows ||
           isLossWanted(&window, MainWindow::tr("To have them again as they are now, save a study view first."),
                        MainWindow::tr("Close all %1 windows?").arg(count));
}

} // namespace

void MainWindow::addCommands()
{
    const auto forActive = [this](void (*run)(MainWindow&, CLMDocBase*)) {
        return Command{.run = [this, run] { run(*this, m_documents.active()); },
                       .isEnabled = [this] { return m_documents.active() != nullptr; }};
    };
    auto close = forActive([](MainWindow& window, CLMDocBase* document) {
        // The help, a workbook or a pane may be in front of it.
        QWidget* const front = QApplication::activeWindow();
        if (front && front != &window && !qobject_cast<ViewDock*>(front))
            front->close();
        else if (document && window.m_documents.close(document) && !window.m_documents.active())
            window.readOn();
    });
    close.isEnabled = [this] { return m_documents.active() || qobject_cast<PaneDock*>(QApplication::activeWindow()); };
    const auto toggle = forActive([](MainWindow& window, CLMDocBase* document) {
        if (window.dockId(document))
            window.undockView(document);
        else
            window.dockView(document);
    });
    const auto isDocked = [this] { return dockId(m_documents.active()) != 0; };

    Command closeByKey = close;
    closeByKey.run = [run = close.run] { SlippedKeys::closeUnlessWriting(run); };
    m_commands.add(closeCommand, tr("Close"), closeByKey, QKeySequence::Close);
    m_commands.add(closeDockedCommand, tr("Close"), close);
    m_commands.add(closeAllCommand, icon("close-all"), tr("Close All"),
                   {.run =
                        [this] {
                            if (mayCloseAll(*this) && m_documents.closeAll())
                                readOn();
                        },
                    .isEnabled = [this] { return !m_documents.all().empty(); }});

    m_commands.add(dockCommand, icon("dock"), tr("Dock"), toggle);
    m_commands.add(dockFocusedCommand, tr("Dock"), {toggle.run, toggle.isEnabled, isDocked});
    m_commands.add(attachCommand, tr("Attach to Main"),
                   {.run = [this] { undockView(m_documents.active()); }, .isEnabled = isDocked});
    m_commands.add(undockAllCommand, tr("Regroup Windows"),
                   {.run =
                        [this] {
                            const ManyWindows moving;
                            CLMDocBase* const active = m_documents.active();
                            const std::vector<CLMDocBase*> recent = m_documents.recent();
                            QWidget* const focus = active ? active->GetMainView()->focusWidget() : nullptr;
                            while (!m_viewDocks.empty())
                                undockView(m_viewDocks.begin()->first);
                            m_tabs->JoinWorkspaces();
                            m_documents.recall(recent);
                            if (!active)
                                return;
                            m_documents.activate(active);
                            giveKeys(*(focus ? focus : active->GetMainView())); // moving tabs takes them
                        },
                    .isEnabled = [this] { return !m_viewDocks.empty() || m_tabs->GetWorkspaceCount() > 1; }});
    m_commands.add(detachCommand, tr("Detach Window"),
                   forActive([](MainWindow& window, CLMDocBase* document) { window.floatView(document); }));
    m_commands.add(dockLeftCommand, tr("Dock Left"), forActive([](MainWindow& window, CLMDocBase* document) {
                       window.dockView(document, Qt::LeftDockWidgetArea);
                   }));
    m_commands.add(dockRightCommand, tr("Dock Right"), forActive([](MainWindow& window, CLMDocBase* document) {
                       window.dockView(document, Qt::RightDockWidgetArea);
                   }));
    m_commands.add(dockTopCommand, tr("Dock Top"), forActive([](MainWindow& window, CLMDocBase* document) {
                       window.dockView(document, Qt::TopDockWidgetArea);
                   }));
    m_commands.add(dockBottomCommand, tr("Dock Bottom"), forActive([](MainWindow& window, CLMDocBase* document) {
                       window.dockView(document, Qt::BottomDockWidgetArea);
                   }));
}

void MainWindow::readOn()
{
    CLMDocBase* const document = m_documents.active();
    if (!document) {
        if (isReaderInPane())
            return;
        QDockWidget* const library = pane(libraryPane); // where he chooses what comes next
        if (!library || !library->isVisible())
            return goToPart(*this, 1);
        bringForward(*library);
        return giveKeys(*focusOf(library->widget()));
    }
    // The ribbon is done, and wouldn't pass on the keys when this window gets them again.
    if (menuWidget() && menuWidget()->isAncestorOf(focusWidget()))
        setFocus();
    showActive(document);
}

std::vector<CLMDocBase*> MainWindow::documentsInOrder() const
{
    std::vector<CLMDocBase*> all = m_documents.all();
    std::ranges::stable_sort(all, {}, [this](const CLMDocBase* document) {
        const CLMWorkspaceInfo place = m_tabs->GetTabPosition(document->GetMainView());
        // After a start, those that lie on top of each other have been opened in another order.
        return std::tuple(place.m_lWorkspaceIndex, place.m_lWorkspaceTabIndex, dockId(document));
    });
    return all;
}

/// Through all documents, whichever group or dock they are in, and through all that can be seen.
void MainWindow::addWindowKeys()
{
    for (const auto& [key, step] :
         {std::pair(QKeySequence(Qt::Key_F6), 1), {QKeySequence(Qt::SHIFT | Qt::Key_F6), -1}}) {
        auto* const shortcut = new QShortcut(key, this);
        shortcut->setContext(Qt::ApplicationShortcut); // out of a workbook, too
        connect(shortcut, &QShortcut::activated, this, [this, step = step] { goToPart(*this, step); });
    }
    const auto addKey = [this](const QKeySequence& key, int step) {
        connect(new QShortcut(key, this), &QShortcut::activated, this, [this, step] {
            const std::vector<CLMDocBase*> all = documentsInOrder();
            const auto active = std::ranges::find(all, m_documents.active());
            if (active != all.end())
                m_documents.passTo(all[(active - all.begin() + step + all.size()) % all.size()]);
        });
    };
    for (const int key : {Qt::Key_Tab, Qt::Key_F6}) {
        addKey(QKeySequence(Qt::CTRL | Qt::Key(key)), 1);
        addKey(QKeySequence(Qt::CTRL | Qt::SHIFT | Qt::Key(key)), -1);
    }
    addKey(QKeySequence(Qt::CTRL | Qt::SHIFT | Qt::Key_Backtab), -1); // how most systems report it
}

void MainWindow::showTabMenu(QWidget* page, const QPoint& position)
{
    if (!page) {
        showMenu({closeAllCommand, undockAllCommand}, position);
        return;
    }
    m_documents.activate(documentOf(page));
    showMenu({closeCommand, 0, detachCommand, 0, dockLeftCommand, dockRightCommand, dockTopCommand, dockBottomCommand,
              0, undockAllCommand},
             position);
}

void MainWindow::showMenu(std::initializer_list<int> commands, const QPoint& position)
{
    auto* const menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (const int command : commands)
        if (command)
            menu->addAction(m_commands.action(command));
        else
            menu->addSeparator();
    menu->popup(position);
}
