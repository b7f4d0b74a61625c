#include "kit/ScreenReader.h"

#include "kit/ReportTable.h"
#include "kit/Ribbon.h"
#include "kit/SpokenText.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAccessibleWidget>
#include <QApplication>
#include <QComboBox>
#include <QDockWidget>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QMainWindow>
#include <QMenu>
#include <QPointer>
#include <QProgressBar>
#include <QScrollBar>
#include <QStatusBar>
#include <QTextEdit>
#include <QTimer>
#include <QToolBar>
#include <QTreeView>
#include <QtDBus/QDBusConnection>
#include <QtDBus/QDBusMessage>
#include <QtDBus/QDBusVariant>

#include <algorithm>
#include <array>
#include <deque>
#include <map>
#include <memory>

namespace
{

using Tell = std::function<void(QAccessibleEvent&&)>;

/// Readers say the name of such a part when it comes into sight, whatever has the keys.
class Notice : public QAccessibleObject
{
public:
    using QAccessibleObject::QAccessibleObject;
    /// They remember it, and would name a window each time that is long gone.
    QAccessibleInterface* parent() const override { return QAccessible::queryAccessibleInterface(qApp); }
    QAccessibleInterface* child(int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(const QAccessibleInterface*) const override { return -1; }
    QString text(QAccessible::Text which) const override
    {
        return which == QAccessible::Name ? object()->objectName() : QString();
    }
    QAccessible::Role role() const override { return QAccessible::Notification; }
    QAccessible::State state() const override { return {}; }
};

void tellWords(const QString& words, const Tell& tell)
{
    if (words.isEmpty())
        return;
    static std::array<Notice*, 4> notices; // they ask for the words later, when the next may be there
    static std::size_t told = 0;
    Notice*& notice = notices[told++ % notices.size()];
    if (!notice)
        notice = new Notice(new QObject(qApp));
    notice->object()->setObjectName(words);
    tell(QAccessibleEvent(notice, QAccessible::NameChanged));
    tell(QAccessibleEvent(notice, QAccessible::ObjectShow));
}

QAccessibleInterface* findRow(QAbstractItemView& view)
{
    const QModelIndex current = view.currentIndex();
    QAccessibleInterface* const all = QAccessible::queryAccessibleInterface(&view);
    if (!all || !all->tableInterface() || view.visualRect(current).isEmpty())
        return nullptr;
    int row = current.row();
    if (const auto* const tree = qobject_cast<const QTreeView*>(&view)) {
        row = 0;
        for (QModelIndex above = tree->indexAbove(current); above.isValid(); above = tree->indexAbove(above))
            ++row;
    }
    return all->tableInterface()->cellAt(row, current.column());
}

void tellFocus(QAccessibleInterface* part, const Tell& tell)
{
    if (!part)
        return;
    if (part->role() == QAccessible::WebDocument) {
        // The window around it knows first what it is called. They say nothing twice without something else between.
        QAccessibleInterface* view = part->parent();
        while (view && !qobject_cast<QWidget*>(view->object()))
            view = view->parent();
        tellFocus(view, tell);
        if (part->text(QAccessible::Name).isEmpty())
            return;
    }
    for (const auto type : {QAccessible::NameChanged, QAccessible::DescriptionChanged}) // they keep what they heard
        tell(QAccessibleEvent(part, type));
    tell(QAccessibleEvent(part, QAccessible::Focus));
}

/// Of an open row they want to know what belongs to it. They ask all rows below, one by one, and are silent for minutes
/// at the heading of a large search.
bool isLongToTell(const QAbstractItemView& view)
{
    constexpr int many = 1000;
    const auto* const tree = qobject_cast<const QTreeView*>(&view);
    if (!tree || !tree->isExpanded(tree->currentIndex()))
        return false;
    QModelIndex below = tree->currentIndex();
    for (int row = 0; row < many && below.isValid(); ++row)
        below = tree->indexBelow(below);
    return below.isValid();
}

/// A row that has the keys already is only said again when something else had them.
void tellRow(QAbstractItemView& view, const Tell& tell)
{
    tellFocus(QAccessible::queryAccessibleInterface(&view), tell);
    QAccessibleInterface* const row = findRow(view);
    if (row && isLongToTell(view))
        tellWords(row->text(QAccessible::Name) + u' ' + QObject::tr("expanded"), tell);
    else
        tellFocus(row, tell);
    if (!view.currentIndex().isValid() && view.model() && view.model()->rowCount())
        tellWords(QObject::tr("nothing chosen"), tell);
    const auto* const table = qobject_cast<const lm::ReportTable*>(&view);
    if (table && !table->model()->rowCount())
        tellWords(table->emptyText(), tell);
}

/// The Tab key marks the next link of a text.
class LinkTeller : public QObject
{
public:
    LinkTeller(const QTextEdit& text, Tell tell, QObject* parent)
        : QObject(parent)
        , m_text(text)
        , m_tell(std::move(tell))
    {
    }

    bool eventFilter(QObject*, QEvent* event) override
    {
        const int key = event->type() == QEvent::KeyRelease ? static_cast<QKeyEvent*>(event)->key() : 0;
        if (key == Qt::Key_Tab || key == Qt::Key_Backtab)
            tellWords(m_text.textCursor().selectedText(), m_tell);
        return false;
    }

private:
    const QTextEdit& m_text;
    const Tell m_tell;
};

/// Nothing else tells that a row opens or closes, what a text to read says, and which of its links the keys are at.
void followChanges(QWidget* widget, const Tell& tell)
{
    static std::unique_ptr<QObject> follower;
    follower = std::make_unique<QObject>();
    if (auto* const tree = qobject_cast<QTreeView*>(widget)) {
        const auto tellFolding = [tree, tell](const QModelIndex& row) {
            if (tree->hasFocus() && row == tree->currentIndex())
                tellWords(tree->isExpanded(row) ? QObject::tr("expanded") : QObject::tr("collapsed"), tell);
        };
        QObject::connect(tree, &QTreeView::expanded, follower.get(), tellFolding);
        QObject::connect(tree, &QTreeView::collapsed, follower.get(), tellFolding);
    }
    auto* const text = qobject_cast<QTextEdit*>(widget);
    if (!text || !text->isReadOnly())
        return;
    const auto tellText = [text, tell] { tellWords(text->toPlainText(), tell); };
    QObject::connect(text, &QTextEdit::textChanged, follower.get(), tellText);
    text->installEventFilter(new LinkTeller(*text, tell, follower.get()));
    tellText();
}

/// Of a box that drops down they say what it chooses, but not what is chosen.
void tellChoice(const QWidget* widget, const Tell& tell)
{
    const auto* const box = qobject_cast<const QComboBox*>(widget);
    if (box && box->hasFocus() && !box->isEditable())
        tellWords(box->currentText(), tell);
}

QString checkOf(const QModelIndex& row)
{
    const QVariant state = row.data(Qt::CheckStateRole);
    return !state.isValid()                        ? QString()
           : state.toInt() == Qt::PartiallyChecked ? QObject::tr("partly checked")
           : state.toInt() == Qt::Checked          ? QObject::tr("checked")
                                                   : QObject::tr("not checked");
}

/// Of a row in a list they say by themselves that it is checked, but not that it isn't, and of one in a tree neither.
void tellCheckOfRow(const QAbstractItemView* view, const Tell& tell)
{
    if (view && (qobject_cast<const QTreeView*>(view) || view->currentIndex().data(Qt::CheckStateRole) != Qt::Checked))
        tellWords(checkOf(view->currentIndex()), tell);
}

void tellCheck(QAbstractItemView& view, const QAccessibleTableModelChangeEvent& change, const Tell& tell)
{
    const QModelIndex current = view.currentIndex();
    if (change.modelChangeType() != QAccessibleTableModelChangeEvent::DataChanged || !view.hasFocus() ||
        current.row() < change.firstRow() || current.row() > change.lastRow() ||
        !current.data(Qt::CheckStateRole).isValid())
        return;
    if (QAccessibleInterface* const row = findRow(view)) {
        QAccessible::State changed;
        changed.checked = true;
        tell(QAccessibleStateChangeEvent(row, changed));
        tellWords(checkOf(current), tell);
    }
}

/// Buttons follow the text, many at once and some several times. Readers who are told of more than they can take in
/// leave out what is said meanwhile, so they hear of one after the other when all is quiet again.
void tellEnabledLater(QWidget* widget, const Tell& tell)
{
    constexpr int quiet = 1500;
    constexpr int pause = 200;
    static std::deque<std::pair<QPointer<QWidget>, bool>> changed; // and whether it was enabled
    if (std::ranges::find(changed, widget, [](const auto& one) { return one.first.data(); }) != changed.end())
        return;
    changed.emplace_back(widget, !widget->isEnabled());
    if (changed.size() > 1)
        return;
    auto* const timer = new QTimer(qApp);
    QObject::connect(timer, &QTimer::timeout, qApp, [timer, tell] {
        const auto [part, wasEnabled] = changed.front();
        changed.pop_front();
        timer->setInterval(pause);
        if (changed.empty()) {
            timer->stop();
            timer->deleteLater();
        }
        QAccessible::State state;
        state.disabled = true;
        if (part && part->isEnabled() != wasEnabled)
            tell(QAccessibleStateChangeEvent(part, state));
    });
    timer->start(quiet);
}

/// Of long work they hear each second at most: they would be busy with each step of it long after its end.
bool isTimeToTell()
{
    constexpr int pause = 1000;
    static QElapsedTimer told;
    if (told.isValid() && told.elapsed() < pause)
        return false;
    told.start();
    return true;
}

/// What has the keys in a page, which is drawn by a widget in it that has no name.
QAccessibleInterface* findInPage(QWidget* canvas)
{
    QWidget* const page = canvas ? canvas->parentWidget() : nullptr;
    if (!page || page->focusProxy() != canvas)
        return nullptr;
    QAccessibleInterface* const drawn = QAccessible::queryAccessibleInterface(canvas);
    QAccessibleInterface* const whole = QAccessible::queryAccessibleInterface(page);
    if (!drawn || !drawn->text(QAccessible::Name).isEmpty() || !whole)
        return nullptr;
    QAccessibleInterface* const part = whole->focusChild();
    return part ? part : whole;
}

/// A page that loads takes the keys for itself, wherever they are.
bool hasKeys(const QAccessibleInterface* inPage)
{
    while (inPage && !qobject_cast<QWidget*>(inPage->object()))
        inPage = inPage->parent();
    return !inPage || static_cast<const QWidget*>(inPage->object())->hasFocus();
}

/// Commands stand in many menus. Qt takes them for items of the first one, which may have gone.
void forgetItems(const QMenu& menu)
{
    for (QAction* const action : menu.actions())
        if (QAccessibleInterface* const item = QAccessible::queryAccessibleInterface(action))
            QAccessible::deleteAccessibleInterface(QAccessible::uniqueId(item));
}

/// Left leads out of a menu to the item that it belongs to. What is chosen closes both.
void tellItemAround(const Tell& tell)
{
    QTimer::singleShot(0, qApp, [tell] {
        auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        const qsizetype item = menu ? menu->actions().indexOf(menu->activeAction()) : -1;
        if (item >= 0)
            tellFocus(QAccessible::queryAccessibleInterface(menu)->child(static_cast<int>(item)), tell);
    });
}

/// A property of bars that a reader has looked into.
constexpr const char* isSeen = "isSeenByReaders";

/// With each note that one writes, a page of the ribbon makes way for another, and with each window its tool bars.
/// Readers who heard of every button would be busy with them for minutes. Who has never looked into a bar remembers
/// nothing of it, and needn't hear what becomes of its parts.
class SpokenBar : public QAccessibleWidget
{
public:
    using QAccessibleWidget::QAccessibleWidget;
    int childCount() const override
    {
        widget()->setProperty(isSeen, true);
        return QAccessibleWidget::childCount();
    }
    QAccessibleInterface* child(int index) const override
    {
        widget()->setProperty(isSeen, true);
        return QAccessibleWidget::child(index);
    }
};

/// Where it floats it's a window of its own. Qt goes on calling it a part of the main one, and they pass over what has
/// the keys in a window that hasn't.
class SpokenDock : public QAccessibleWidget
{
public:
    explicit SpokenDock(QDockWidget* dock)
        : QAccessibleWidget(dock, QAccessible::Window)
    {
    }
    QAccessibleInterface* parent() const override
    {
        return widget()->isWindow() ? QAccessible::queryAccessibleInterface(qApp) : QAccessibleWidget::parent();
    }
    QString text(QAccessible::Text which) const override
    {
        return which == QAccessible::Name ? widget()->windowTitle() : QAccessibleWidget::text(which);
    }
};

QAccessibleInterface* makePart(const QString& type, QObject* object)
{
    if (type == QLatin1String("QDockWidget"))
        return new SpokenDock(static_cast<QDockWidget*>(object));
    if (type == QLatin1String("lm::RibbonPage"))
        return new SpokenBar(static_cast<QWidget*>(object));
    if (type == QLatin1String("QToolBar"))
        return new SpokenBar(static_cast<QWidget*>(object), QAccessible::ToolBar);
    // Qt calls it a layered pane, and so would they each time that the keys come into one of its pages.
    if (type == QLatin1String("QStackedWidget"))
        return new QAccessibleWidget(static_cast<QWidget*>(object), QAccessible::Client);
    return nullptr;
}

/// Lists that drop down there are parts of it, too, as long as they are closed.
bool isInUnseenBar(const QWidget& widget)
{
    if (widget.isWindow())
        return false;
    const auto isBar = [](const QWidget* part) {
        return qobject_cast<const lm::RibbonPage*>(part) || qobject_cast<const QToolBar*>(part);
    };
    const QWidget* bar = widget.parentWidget();
    while (bar && !isBar(bar) && !(bar->isWindow() && bar->isVisible()))
        bar = bar->parentWidget();
    return isBar(bar) && !bar->property(isSeen).toBool();
}

/// It ends when no key has been pressed for a while.
class Pause : public QTimer
{
public:
    explicit Pause(QObject* parent)
        : QTimer(parent)
    {
        setSingleShot(true);
        setInterval(1000);
        qApp->installEventFilter(this);
    }

    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::KeyPress && isActive())
            start();
        return false;
    }
};

struct Remark {
    QString text;
    QPointer<const QWidget> place;
    bool isLine;
};

std::vector<Remark> remarks; ///< that wait for a pause, one for each place

/// A key that is held, or pressed again at once, leads past many places. Readers who heard of each would take in none
/// of them, and be silent long after: they are told of the last one when the key has come to rest.
class PassedPlaces : public QTimer
{
public:
    static PassedPlaces& get()
    {
        static auto* const places = new PassedPlaces(qApp);
        return *places;
    }

    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride)
            notePress(*static_cast<QKeyEvent*>(event));
        return false;
    }

    static bool isOfPlace(QAccessible::Event type) { return std::ranges::find(ofPlaces, type) != ofPlaces.end(); }

    /// Answers whether they hear of it later.
    bool take(const QAccessibleEvent& event, const Tell& tell)
    {
        if (!isActive() || !event.object() || !isOfPlace(event.type()))
            return false;
        // Each part has one name, and all together one that has the keys.
        const Event last{event.object(), event.type(), event.child()};
        std::erase_if(m_last, [&last](const Event& other) {
            return other.type == last.type && (other.object == last.object || last.type == QAccessible::Focus);
        });
        m_last.push_back(last);
        m_tell = tell;
        return true;
    }

    bool take(const QString& words)
    {
        if (isActive())
            m_words = words;
        return isActive();
    }

private:
    struct Event {
        QPointer<QObject> object;
        QAccessible::Event type;
        int child;
    };

    explicit PassedPlaces(QObject* parent)
        : QTimer(parent)
    {
        setSingleShot(true);
        connect(this, &QTimer::timeout, this, &PassedPlaces::tellLast);
        qApp->installEventFilter(this);
    }

    void notePress(const QKeyEvent& press)
    {
        const bool isHeldBeside = press.key() >= Qt::Key_Shift && press.key() <= Qt::Key_Alt;
        if (isHeldBeside || !press.timestamp() || press.timestamp() == m_time) // on its way from part to part
            return;
        const quint64 time = std::exchange(m_time, press.timestamp());
        const int key = press.key();
        const bool isOfWindows =
            press.modifiers() & Qt::ControlModifier && (key == Qt::Key_Tab || key == Qt::Key_Backtab);
        const int quick = isOfWindows ? quickForWindows : quickForRows;
        const bool isSame = std::exchange(m_key, key) == key && m_time - time < quint64(quick);
        const bool isStep =
            (key >= Qt::Key_Home && key <= Qt::Key_PageDown) || key == Qt::Key_Tab || key == Qt::Key_Backtab;
        if (isSame && isStep)
            start(quick);
        else if (isActive())
            tellLast();
    }

    void tellLast()
    {
        stop();
        for (const Event& last : std::exchange(m_last, {}))
            if (last.object) {
                QAccessibleEvent event(last.object, last.type);
                event.setChild(last.child);
                lm::correctSpeech(event, m_tell);
            }
        lm::say(std::exchange(m_words, {}));
    }

    static constexpr int quickForRows = 250;                 // in milliseconds
    static constexpr int quickForWindows = 2 * quickForRows; // each with a page of its own
    static constexpr std::array ofPlaces{QAccessible::Focus, QAccessible::NameChanged, QAccessible::DescriptionChanged,
                                         QAccessible::SelectionAdd, QAccessible::SelectionRemove};

    int m_key = 0;
    quint64 m_time = 0;
    std::vector<Event> m_last;
    Tell m_tell;
    QString m_words; ///< said last
};

QPointer<QWidget> heardWidget; ///< they have been told that it has the keys
QAccessible::Id heardPage = 0; ///< the same, when nothing else has had them since

QPointer<QWidget> windowBehindMenu; ///< it has the keys for them, all the while
bool isMenuUnheard = false;         ///< they have been told that one is there, but of nothing in it

int openings = 0;                                  ///< of many windows at once
bool isFocusUnheard = false;                       ///< since the first of them
std::map<const QObject*, QPointer<QWidget>> moved; ///< that came into sight, or out of it

/// What asks him something meanwhile is heard.
bool isOpening()
{
    return openings && !QApplication::activeModalWidget();
}

/// Where the keys are, and what is in sight, changes back and forth until all is done.
bool isPassing(const QAccessibleEvent& event)
{
    auto* const widget = qobject_cast<QWidget*>(event.object());
    const bool isMove = widget && (event.type() == QAccessible::ObjectShow || event.type() == QAccessible::ObjectHide);
    if (isMove)
        moved[widget] = widget;
    isFocusUnheard = isFocusUnheard || event.type() == QAccessible::Focus;
    const bool isOfRow = qobject_cast<QAbstractItemView*>(widget) && PassedPlaces::isOfPlace(event.type());
    return isMove || isOfRow || event.type() == QAccessible::Focus;
}

/// The keys have come there.
void tellNewFocus(QAccessibleEvent& event, const Tell& tell)
{
    auto* const widget = qobject_cast<QWidget*>(event.object());
    auto* const view = qobject_cast<QAbstractItemView*>(widget);
    isMenuUnheard = isMenuUnheard && !qobject_cast<QMenu*>(widget);
    heardWidget = QApplication::focusWidget();
    const QAccessible::Id before = std::exchange(heardPage, 0);
    if (view && (event.child() < 0 || isLongToTell(*view))) {
        tellRow(*view, tell);
        tellCheckOfRow(view, tell);
        return followChanges(view, tell);
    }
    QAccessibleInterface* const inPage = findInPage(widget);
    QAccessibleInterface* part = inPage ? inPage : event.accessibleInterface();
    if (part && part->role() == QAccessible::WebDocument) {
        if (auto* const page = part->parent() ? qobject_cast<QWidget*>(part->parent()->object()) : nullptr)
            part = lm::getTextOfPage(*page);
        heardPage = QAccessible::uniqueId(part);
        if (heardPage == before) // the keys lead on in it
            return tell(QAccessibleEvent(part, QAccessible::NameChanged));
        if (QAccessibleTextInterface* const text = part->textInterface())
            text->setCursorPosition(0); // where they have read to, the line is all the rest
    }
    tellFocus(part, tell);
    tellChoice(widget, tell);
    tellCheckOfRow(view, tell);
    followChanges(widget, tell);
}

/// It opens or closes.
void tellMenu(const QMenu& menu, QAccessibleEvent& event, const Tell& tell)
{
    forgetItems(menu);
    if (event.type() == QAccessible::PopupMenuStart && !menu.activeAction()) {
        const auto isChoice = [](const QAction* item) { return item->isEnabled() && !item->isSeparator(); };
        const bool isForUse = std::ranges::any_of(menu.actions(), isChoice);
        isMenuUnheard = true;
        tell(std::move(event));
        // The arrows say what it holds, but pass over what is grey.
        return tellWords(isForUse ? QObject::tr("menu") : QObject::tr("menu, nothing can be chosen"), tell);
    }
    if (event.type() == QAccessible::PopupMenuEnd) {
        if (std::exchange(isMenuUnheard, false))
            tellWords(QObject::tr("menu closed"), tell);
        tellItemAround(tell);
    }
    tell(std::move(event));
}

void hear(QAccessibleEvent* event)
{
    if (isOpening() && isPassing(*event))
        return;
    lm::correctSpeech(*event, [](QAccessibleEvent&& told) {
        QAccessible::installUpdateHandler(nullptr);
        QAccessible::updateAccessibility(&told);
        QAccessible::installUpdateHandler(hear);
    });
}

} // namespace

void lm::helpScreenReaders()
{
    QAccessible::installUpdateHandler(hear);
    QAccessible::installFactory(makePart);
    correctSpokenTexts();
}

void lm::correctSpeech(QAccessibleEvent& event, const Tell& tell)
{
    auto* const widget = qobject_cast<QWidget*>(event.object());
    auto* const view = qobject_cast<QAbstractItemView*>(widget);
    if (widget && !widget->hasFocus() && isInUnseenBar(*widget))
        return;
    if (event.type() == QAccessible::Focus &&
        (view ? !view->hasFocus() : !widget && !hasKeys(event.accessibleInterface())))
        return; // it follows what is read elsewhere
    if (PassedPlaces::get().take(event, tell))
        return;
    switch (event.type()) {
    case QAccessible::Focus:
        return tellNewFocus(event, tell);
    case QAccessible::ValueChanged:
        if ((qobject_cast<QComboBox*>(widget) || qobject_cast<QScrollBar*>(widget)) && !widget->hasFocus())
            return; // tools follow the text
        if (qobject_cast<QProgressBar*>(widget) && !isTimeToTell())
            return;
        tell(std::move(event));
        return tellChoice(widget, tell);
    case QAccessible::TextCaretMoved:
        // A page without the keys has a caret, too, and it's at the first letter always. Readers would take that for
        // the place of the keys, and say nothing when they really come there. Nor of a field that has just got them.
        if (!widget || std::exchange(heardWidget, QApplication::focusWidget()) != QApplication::focusWidget())
            return;
        break;
    case QAccessible::NameChanged:
        if (view && view->hasFocus())
            return tellRow(*view, tell);
        [[fallthrough]];
    case QAccessible::DescriptionChanged:
        if (qobject_cast<QAbstractButton*>(widget) && !widget->hasFocus())
            return; // it is told with the focus
        break;
    case QAccessible::StateChanged:
        if (static_cast<QAccessibleStateChangeEvent&>(event).changedStates().active) {
            heardPage = 0; // they come from elsewhere
            // The window behind an open menu has no keys, whatever the screen says, and then goes on.
            if (const QWidget* const menu = QApplication::activePopupWidget()) {
                if (widget != menu)
                    windowBehindMenu = widget;
                return;
            }
            if (std::exchange(windowBehindMenu, nullptr) == widget && widget)
                return;
        }
        if (widget && !widget->hasFocus() && static_cast<QAccessibleStateChangeEvent&>(event).changedStates().disabled)
            return tellEnabledLater(widget, tell);
        break;
    case QAccessible::SelectionAdd:
    case QAccessible::SelectionRemove:
        if (view && !view->hasFocus())
            return; // its row follows what is read elsewhere, too
        break;
    case QAccessible::TableModelChanged:
        // Qt has noted it by now, and would do so twice.
        if (view)
            tellCheck(*view, static_cast<QAccessibleTableModelChangeEvent&>(event), tell);
        return;
    case QAccessible::PopupMenuStart:
    case QAccessible::PopupMenuEnd:
        if (const auto* const menu = qobject_cast<QMenu*>(widget))
            return tellMenu(*menu, event, tell);
        break;
    default:
        break;
    }
    tell(std::move(event));
}

lm::ManyWindows::ManyWindows()
{
    ++openings;
}

lm::ManyWindows::~ManyWindows()
{
    if (--openings)
        return;
    for (const auto& [address, part] : std::exchange(moved, {})) {
        const QWidget* const whole = part ? part->parentWidget() : nullptr;
        if (!part || (whole && !whole->isVisible())) // they hear of the whole
            continue;
        QAccessibleEvent move(part, part->isVisible() ? QAccessible::ObjectShow : QAccessible::ObjectHide);
        QAccessible::updateAccessibility(&move);
    }
    if (QWidget* const widget = QApplication::focusWidget(); widget && std::exchange(isFocusUnheard, false)) {
        QAccessibleEvent focus(widget, QAccessible::Focus);
        QAccessible::updateAccessibility(&focus);
    }
}

void lm::say(const QString& text)
{
    if (QAccessible::isActive() && !isOpening() && !PassedPlaces::get().take(text))
        tellWords(text, [](QAccessibleEvent&& told) { QAccessible::updateAccessibility(&told); });
}

void lm::sayInStatusBar(QMainWindow& window, const QString& text)
{
    constexpr int messageTime = 10'000;
    window.statusBar()->showMessage(text, messageTime);
    say(text);
}

void lm::sayAtPause(const QString& text, const QWidget* line)
{
    static auto* const pause = [] {
        auto* const timer = new Pause(qApp);
        QObject::connect(timer, &QTimer::timeout, qApp, [] { say(takeRemarks()); });
        return timer;
    }();
    const QWidget* const place = line ? line : QApplication::focusWidget();
    std::erase_if(remarks, [place](const Remark& remark) { return remark.place == place; });
    remarks.push_back({text, place, line != nullptr});
    pause->start();
}

QString lm::takeRemarks()
{
    QStringList texts;
    for (const auto& [text, place, isLine] : std::exchange(remarks, {}))
        if (place && (isLine ? place->isVisible() : place->hasFocus()))
            texts << text;
    return texts.join(u' ');
}

void lm::sayNow(QWidget& text)
{
    QAccessibleEvent focus(&text, QAccessible::Focus);
    QAccessible::updateAccessibility(&focus);
}

void lm::sayTextOfPage(QWidget& page)
{
    QAccessibleInterface* const text = QAccessible::isActive() ? getTextOfPage(page) : nullptr;
    if (!text)
        return;
    QAccessibleEvent focus(text, QAccessible::Focus);
    QAccessible::updateAccessibility(&focus);
}

/// Qt leaves this out. Without a value, they ask for it when they need it.
void lm::tellProperty(QAccessibleInterface* part, const QString& name)
{
    QDBusMessage change =
        QDBusMessage::createSignal(QStringLiteral("/org/a11y/atspi/accessible/%1").arg(QAccessible::uniqueId(part)),
                                   QStringLiteral("org.a11y.atspi.Event.Object"), QStringLiteral("PropertyChange"));
    change << name << 0 << 0 << QVariant::fromValue(QDBusVariant(QString())) << QVariantMap();
    QDBusConnection(QStringLiteral("a11y")).send(change); // Qt's own
}

void lm::tellParent(QWidget& part)
{
    if (QAccessible::isActive())
        tellProperty(QAccessible::queryAccessibleInterface(&part), QStringLiteral("accessible-parent"));
}

void lm::changeTitle(QWidget& window, const QString& title)
{
    if (title == window.windowTitle())
        return;
    window.setWindowTitle(title);
    QAccessibleEvent change(&window, QAccessible::NameChanged);
    QAccessible::updateAccessibility(&change);
}
