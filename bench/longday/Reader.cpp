/*
 * Plays a user of the program by chance, one action after the other. act() looks after the stored
 * records and the window sizes, arms a timer for the next round and calls choose(), which turns
 * first to a menu, popup or dialog over the window, then to written text that isn't found in the
 * files yet, then to the end, a rest or a deed drawn by weight. Deeds send their input through
 * Hands or run commands, and raise m_wait when the next action has to come later than usual. The
 * choices are drawn from one generator, whose seed is printed at the start.
 */
#include "longday/Reader.h"

#include "longday/Watch.h"

#include "core/GlobalObjects.h"
#include "library/Library.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "views/HtmlEditor.h"
#include "web/HtmlView.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenu>
#include <QScreen>
#include <QTabBar>
#include <QTextEdit>

#include <csignal>
#include <cstdio>

using namespace lm;

namespace longday
{

namespace
{

/// Between two actions, in milliseconds: a click takes that long.
constexpr int shortest = 20;
/// The actions between two rests.
constexpr int dayPart = 500;

// Empty parts are kept. A literal that goes on in the next line has to end with a bar, or two
// entries run together.
QStringList split(const char* text)
{
    return QString::fromUtf8(text).split('|');
}

const QStringList passages =
    split("John 3:16|Gen 1|Ps 119:105|Ps 23|Rom 8:28-39|1 Cor 13|Jude 3|Mt 5|Rev 22:21|Obad 1|Is 53|Prov 31|3 Jn|"
          "Ex 20:1-17|Gen 1-3|Luke 2; Acts 2|Ps 151|Gen 51:99|Esth 4:14|Joh 1, 1|Song 2:4|Heb 11:1f|Psalm 119:1-176");
const QStringList words =
    split("love|the|lord|grace|in the beginning|sh*|?od|faith AND works|Strong|λόγος|ἀγάπη|G25|H430|בראשית|Jesus|light|"
          "Moses|a|dios|amor|temple|Paul|Jerusalem|wisdom|covenant|unicorn|verily verily");
/// None of it leads out of his folder when a dialog wants a file.
const QStringList nonsense = split("| |%|%s%n|'; drop table NOTES; --|\"|<b>&amp;</b>|*|?|((|AND|lm://book/0|😀|-1|\\|"
                                   "9999999999999999999|a:b:c|\u202e\u0301x|NOT|0");

/// What can be seen of the widget, if nothing lies over it.
QRect placeInSight(const QWidget& widget)
{
    QRect place = widget.rect();
    QPoint corner;
    // corner is where the widget lies within the parent just reached, so shifting the parent's
    // rectangle by -corner brings it into the widget's own coordinates. A widget 300 wide at x =
    // 150 in a parent 200 wide keeps x from 0 to 49. The position has to be added before the
    // parent is cut with.
    for (const QWidget* part = &widget; !part->isWindow(); part = part->parentWidget()) {
        corner += part->pos();
        place &= part->parentWidget()->rect().translated(-corner);
    }
    return place;
}

// Qt calls a widget visible even when it is scrolled out of its parent, where no click could reach
// it, so the part in sight must not be empty.
bool canBeUsed(const QWidget& widget)
{
    return widget.isVisible() && widget.isEnabled() && !placeInSight(widget).isEmpty();
}

} // namespace

Reader::Reader(std::uint32_t seed, int actions)
    : m_random(seed)
    , m_actions(actions)
{
    std::printf("= seed %u\n", seed);
    later(3000, [this] { act(); });
}

void Reader::say(const QString& what) const
{
    std::printf("%d %s\n", m_done, qPrintable(what));
}

void Reader::later(int milliseconds, const std::function<void()>& work)
{
    // Bound to the reader, so nothing runs once he is gone. The work runs in whatever event loop
    // is active by then, that of an open dialog included.
    QTimer::singleShot(milliseconds, this, work);
}

/// Dialogs and menus run within the action that opens them, so the next one is on its way before it begins.
void Reader::act()
{
    // From 20 to 79 ms, unless the deed sets another wait.
    m_wait = shortest + any(60);
    MainWindow* const window = MainWindow::get();
    // Without a main window nothing is done or counted; he tries again a little later.
    if (!window)
        return later(100, [this] { act(); });
    m_records.look();
    checkSizes();
    ++m_done;
    auto* const next = new QTimer(this);
    next->setSingleShot(true);
    // Fires first as soon as an event loop runs, which is after choose() or within a dialog that
    // it opened. By then the deed may have set m_wait, so the timer starts again for that long and
    // clears it; the next time it finds 0 and goes on. A wait set in the meantime, by a deed whose
    // dialog has just closed, prolongs it once more.
    connect(next, &QTimer::timeout, this, [this, next] {
        if (m_wait > 0) {
            next->start(std::exchange(m_wait, 0));
            return;
        }
        next->deleteLater();
        act();
    });
    next->start(0);
    choose();
}

/// Nothing that he types or opens makes a window larger than his screen.
void Reader::checkSizes()
{
    for (QWidget* const window : QApplication::topLevelWidgets()) {
        const QSize screen = window->screen()->size();
        const bool isLarge =
            window->isVisible() && (window->width() > screen.width() || window->height() > screen.height());
        // Told once for as long as the window stays too large. The set holds bare pointers, which
        // are compared and not followed.
        if (isLarge && !m_large.contains(window)) {
            std::printf("! larger than the screen: %s, %d x %d\n", window->metaObject()->className(), window->width(),
                        window->height());
            // To show which part is to blame: the visible direct children in any case, deeper ones
            // if they ask for more than 800 in width or 500 in height.
            for (const QWidget* const part : window->findChildren<QWidget*>())
                if (const QSize least = part->minimumSizeHint();
                    part->isVisible() &&
                    (part->parentWidget() == window || least.width() > 800 || least.height() > 500))
                    std::printf("%s in %s needs %d x %d\n", part->metaObject()->className(),
                                part->parentWidget()->metaObject()->className(), least.width(), least.height());
        }
        isLarge ? void(m_large.insert(window)) : void(m_large.remove(window));
    }
}

void Reader::choose()
{
    // A popup can be open above a modal dialog and takes the input then, so it is asked for first.
    QWidget* const over =
        QApplication::activePopupWidget() ? QApplication::activePopupWidget() : QApplication::activeModalWidget();
    // Counts the rounds in a row with the same widget on top, from 0. The methods below give up by
    // this number, so that he doesn't stay in one dialog for good.
    m_patience = over == m_over ? m_patience + 1 : 0;
    m_over = over;
    if (auto* const menu = qobject_cast<QMenu*>(over))
        return useMenu(*menu);
    if (QApplication::activePopupWidget())
        return usePopup(*over);
    // Has to come before the test for QDialog, which a file dialog would pass too.
    if (auto* const files = qobject_cast<QFileDialog*>(over))
        return useFileDialog(*files);
    if (auto* const dialog = qobject_cast<QDialog*>(over))
        return useDialog(*dialog);

    // Written text goes before rest and end, so neither begins while a word is still looked for.
    // Records drops a word after some seconds even if it isn't found, so this can't hold him up
    // for long.
    if (m_records.isWaiting())
        leaveText();
    else if (m_done >= m_actions)
        end();
    else if (m_done >= m_nextRest)
        rest();
    else
        live();
}

void Reader::live()
{
    static constexpr struct {
        int weight;
        Deed deed;
    } day[] = {
        {12, &Reader::goToPassage},   {14, &Reader::followLink}, {8, &Reader::selectWords}, {8, &Reader::scroll},
        {20, &Reader::chooseCommand}, {5, &Reader::openBook},    {8, &Reader::write},       {20, &Reader::useControl},
        {6, &Reader::pressKeys},      {5, &Reader::useWords},
    };
    // The weights needn't add up to 100; here they make 106. A choice of 15 leaves 3 after
    // goToPassage and -11 after followLink, which is then done.
    int all = 0;
    for (const auto& part : day)
        all += part.weight;
    int choice = any(all);
    for (const auto& [weight, deed] : day)
        if ((choice -= weight) < 0)
            return (this->*deed)();
}

// What lies over the window

void Reader::useMenu(QMenu& menu)
{
    QList<QAction*> actions = menu.actions();
    erase_if(actions, [](const QAction* action) {
        return !action->isVisible() || !action->isEnabled() || action->isSeparator();
    });
    // Escape is the usual way out. If the same menu is still there after more than ten rounds, it
    // is closed from the code as well.
    if (actions.isEmpty() || m_patience > 5 || chance(20)) {
        say("leaves a menu");
        if (m_patience > 10)
            menu.close();
        return m_hands.press(Qt::Key_Escape);
    }
    QAction* const action = oneOf(actions);
    say("menu: " + action->text());
    m_hands.click(menu, menu.actionGeometry(action).center());
}

/// The list of a box, mostly.
void Reader::usePopup(QWidget& popup)
{
    say("popup " + QString(popup.metaObject()->className()));
    // After more than five rounds with the same popup neither keys nor clicks are tried any
    // longer.
    if (m_patience > 5)
        popup.close();
    else if (chance(50))
        m_hands.press(oneOf(std::array{Qt::Key_Escape, Qt::Key_Down, Qt::Key_Return}));
    else
        m_hands.click(popup, {any(popup.width()), any(popup.height())});
}

void Reader::leave(QDialog& dialog)
{
    say("leaves " + dialog.windowTitle());
    // The count passes 60 once per stay, so this is told once. Up to then he relies on Escape as a
    // user would; afterwards the dialog is rejected directly, so that the run can go on.
    if (m_patience == 60)
        std::printf("! can't leave %s \"%s\"\n", dialog.metaObject()->className(), qPrintable(dialog.windowTitle()));
    if (m_patience > 60)
        return dialog.reject();
    m_hands.press(Qt::Key_Escape);
}

void Reader::useFileDialog(QFileDialog& dialog)
{
    if (chance(40) || m_patience > 10)
        return leave(dialog);
    // Relative to the working directory.
    const QDir files(QStringLiteral("files"));
    const QStringList names = files.entryList(QDir::Files);
    // When saving, one of twenty names is made up, so the same ones come back and may meet a file
    // that exists. When opening, a file from the folder is taken, or a made-up name if there is
    // none.
    const bool isSaving = dialog.acceptMode() == QFileDialog::AcceptSave;
    const QString name = isSaving || names.isEmpty() ? QStringLiteral("file%1").arg(any(20)) : oneOf(names);
    say("file " + name + " for " + dialog.windowTitle());
    dialog.setDirectory(files);
    dialog.selectFile(files.absoluteFilePath(name));
    m_hands.press(Qt::Key_Return);
}

void Reader::useDialog(QDialog& dialog)
{
    // The draws come one after the other, so the later shares are parts of what is left: the 12 in
    // 100 for Enter apply to rounds in which he neither left nor filled in the fields.
    if (m_patience > 20 || chance(8))
        return leave(dialog);
    // Just in the first round with this dialog, while its fields are likely to be untouched.
    if (m_patience == 0 && chance(50))
        return fillIn(dialog);
    if (chance(12)) {
        say("Enter in " + dialog.windowTitle());
        return m_hands.press(Qt::Key_Return);
    }
    useControl(dialog);
}

void Reader::fillIn(QDialog& dialog)
{
    say("fills in " + dialog.windowTitle());
    // Fields that already hold text are left as they are. Each gets the focus before typing, since
    // keys follow the focus and not the widget.
    for (auto* const field : dialog.findChildren<QLineEdit*>())
        if (canBeUsed(*field) && field->text().isEmpty()) {
            field->setFocus();
            m_hands.type(oneOf(words));
        }
    m_hands.press(Qt::Key_Return);
}

// His day

void Reader::goToPassage()
{
    const QString passage = chance(80) ? oneOf(passages) : makeText();
    say("goes to " + passage);
    // The command comes first: the letters go wherever it has left the focus.
    MainWindow::get()->commands().run(quickFindCommand);
    m_hands.type(passage);
    m_hands.press(Qt::Key_Return);
}

void Reader::useWords()
{
    const QString word = makeText();
    say("looks for " + word);
    MainWindow::get()->commands().run(findInBookCommand);
    m_hands.type(word);
    m_hands.press(Qt::Key_Return);
}

template <class Widget>
Widget* Reader::findAny(QWidget* inside)
{
    // Needs a main window unless a widget to search in is given. Returns null if nothing usable is
    // found, which callers have to check.
    QList<Widget*> all = (inside ? inside : MainWindow::get())->findChildren<Widget*>();
    erase_if(all, [](const Widget* widget) { return !canBeUsed(*widget); });
    return all.isEmpty() ? nullptr : oneOf(all);
}

void Reader::followLink()
{
    // Guarded, because the page answers the script later and the view may be closed by then.
    QPointer<CLMHtmlView> view = findAny<CLMHtmlView>();
    if (!view)
        return openBook();
    const Qt::MouseButton button = chance(70) ? Qt::LeftButton : Qt::RightButton;
    const bool twice = chance(10);
    if (chance(40)) {
        say("clicks into " + QString::fromStdString(view->GetURL()));
        return m_hands.click(*view, {any(view->width()), any(view->height())}, button, twice);
    }
    say("link in " + QString::fromStdString(view->GetURL()));
    // Gathers the links whose upper edge is in sight and takes one by remainder: 437 with 10 links
    // gives number 7. The number is drawn here and not in the page, so it depends on the seed.
    // Without links the index is no number, and the answer is an empty list.
    const QString script = QStringLiteral("(()=>{const a=[...document.links].map(l=>l.getBoundingClientRect())"
                                          ".filter(r=>r.top>=0&&r.top<innerHeight&&r.width>0);"
                                          "const r=a[%1%a.length];return r?[r.left+r.width/2,r.top+r.height/2]:[]})()")
                               .arg(any(1000));
    // A click can open a menu and not return until it is closed, so it is put off until the
    // callback is over; the view is checked again then. The page answers in its own units, which
    // zoom enlarges: at 1.5, the point 100, 40 is clicked at 150, 60.
    view->page()->runJavaScript(script, [this, view, button, twice](const QVariant& answer) {
        const QVariantList place = answer.toList();
        if (place.size() == 2 && view)
            later(0, [=, this] {
                if (view)
                    m_hands.click(*view,
                                  (QPointF(place[0].toDouble(), place[1].toDouble()) * view->zoomFactor()).toPoint(),
                                  button, twice);
            });
    });
}

void Reader::selectWords()
{
    auto* const view = findAny<CLMHtmlView>();
    if (!view)
        return;
    say("selects words in " + QString::fromStdString(view->GetURL()));
    const QPoint from(any(view->width()), any(view->height()));
    m_hands.drag(*view, from, from + QPoint(any(200), any(40)));
    // Leaves room for the command at 150 ms, when the drag, which takes 10 ms, has ended.
    m_wait = 200;
    if (chance(60))
        later(150, [this] {
            // highlightCommand stands there twice and so comes up two times in seven.
            const int command = oneOf(std::array{highlightCommand, highlightCommand, copyCommand, addBookmarkCommand,
                                                 deleteHighlightCommand, searchForCommand, defineSelectionCommand});
            say("with them: " + MainWindow::get()->commands().action(command)->text());
            MainWindow::get()->commands().run(command);
        });
}

void Reader::scroll()
{
    QWidget* const widget = chance(60) ? static_cast<QWidget*>(findAny<CLMHtmlView>())
                                       : static_cast<QWidget*>(findAny<QAbstractScrollArea>());
    if (!widget)
        return;
    say(QStringLiteral("scrolls ") + widget->metaObject()->className());
    // From 5 turns up to 9 down, so that he gets on in the text by and by. A draw of 5 gives 0 and
    // turns nothing.
    m_hands.turnWheel(*widget, any(15) - 5, chance(10) ? Qt::ControlModifier : Qt::NoModifier);
}

void Reader::chooseCommand()
{
    QList<QAction*> actions = MainWindow::get()->commands().findChildren<QAction*>();
    // The object name holds the command's number. Exit is left out, because end() decides when the
    // program is closed.
    erase_if(actions, [](const QAction* action) {
        return !action->isEnabled() || action->text().isEmpty() || action->objectName().toInt() == exitCommand;
    });
    if (actions.isEmpty())
        return;
    QAction* const action = oneOf(actions);
    // Told before it is done, as trigger() may not return before a dialog is closed.
    say("command " + action->objectName() + ' ' + action->text());
    action->trigger();
}

void Reader::openBook()
{
    const std::vector<LMLibrary::BookPtr> books = LM::CLMGlobalObjects::Get()->m_library->GetBooks();
    if (books.empty())
        return;
    // If the library has books in .udf files, the first of them takes the place of the drawn one a
    // quarter of the time.
    LMLibrary::BookPtr book = oneOf(books);
    // His own ones are dear to him.
    if (const auto own = std::ranges::find_if(books, [](const auto& each) { return each->LOCATION.endsWith(".udf"); });
        own != books.end() && chance(25))
        book = *own;
    say("opens " + book->TITLE);
    OpenBookById(book->BOOKID);
}

void Reader::write()
{
    // Climbs from the editor to the nearest parent that has a usable view in it, so that the click
    // goes to a page close to this editor and not to some book elsewhere in the window.
    if (HtmlEditor* const editor = findAny<HtmlEditor>(); editor && editor->IsEditable())
        for (QWidget* around = editor->parentWidget(); around; around = around->parentWidget())
            if (auto* const page = findAny<CLMHtmlView>(around))
                return writeInto(*editor, *page);
    // Without such an editor he runs a command that has to do with notes or items, and a later
    // round may find one open.
    const int command = oneOf(std::array{noteBarCommand, addNoteCommand, noteLibraryCommand, newUserBookCommand,
                                         addItemCommand, editItemCommand, editItemCommand});
    say("wants to write: " + MainWindow::get()->commands().action(command)->text());
    MainWindow::get()->commands().run(command);
    m_wait = 300;
}

void Reader::writeInto(HtmlEditor& editor, CLMHtmlView& page)
{
    // The closing z keeps one word from being found within another: w12z isn't part of w123z,
    // while w12 would be.
    const QString word = QStringLiteral("w%1z").arg(m_random.generate());
    say("writes " + word);
    m_hands.click(page, page.rect().center());
    // After the click's release, which comes at 5 ms, so that the page can have taken the focus.
    later(50, [=, this] { m_hands.type(word + ' '); });
    // Typing may have gone elsewhere, into a dialog for instance. The word is expected in the
    // files only if the editor really holds it.
    later(800, [=, this, editor = QPointer(&editor)] {
        if (!editor || !editor->GetEditing().GetHtml().contains(word))
            return;
        say("has written " + word);
        m_records.expect(word);
    });
    // Longer than the 800 ms above, so the next round already knows that a word is awaited.
    m_wait = 850;
}

/// What he wrote is kept, whether he thinks about it or goes on at once.
void Reader::leaveText()
{
    // Comes again in each round until the word is found or given up.
    if (chance(50)) {
        say("thinks");
        m_wait = 2500;
    } else {
        (this->*oneOf(std::array{&Reader::goToPassage, &Reader::openBook, &Reader::useWords}))();
        m_wait = 300;
    }
}

void Reader::useControl()
{
    QWidgetList windows = QApplication::topLevelWidgets();
    // Without a native window Hands would drop the click.
    erase_if(windows, [](const QWidget* window) { return !canBeUsed(*window) || !window->windowHandle(); });
    if (!windows.isEmpty())
        useControl(chance(60) ? *MainWindow::get() : *oneOf(windows));
}

void Reader::useControl(QWidget& window)
{
    QWidgetList controls = window.findChildren<QWidget*>();
    // Controls in dialogs that are children of this window are found too, but belong to a window
    // of their own and are left out.
    erase_if(controls, [&](QWidget* widget) {
        const bool isControl = qobject_cast<QAbstractButton*>(widget) || qobject_cast<QLineEdit*>(widget) ||
                               qobject_cast<QComboBox*>(widget) || qobject_cast<QAbstractItemView*>(widget) ||
                               qobject_cast<QTabBar*>(widget) || qobject_cast<QTextEdit*>(widget) ||
                               qobject_cast<QAbstractSpinBox*>(widget);
        return !isControl || widget->window() != &window || !canBeUsed(*widget);
    });
    if (controls.isEmpty())
        return m_hands.press(Qt::Key_Return);
    QWidget& control = *oneOf(controls);
    const auto* const button = qobject_cast<QAbstractButton*>(&control);
    say(QStringLiteral("%1 %2 \"%3\" in %4")
            .arg(control.metaObject()->className(), control.objectName(),
                 button ? button->text() + button->toolTip() : QString(), window.windowTitle()));
    const QRect place = placeInSight(control);
    const bool isText = qobject_cast<QLineEdit*>(&control) || qobject_cast<QTextEdit*>(&control) ||
                        qobject_cast<QAbstractSpinBox*>(&control);
    // Buttons and text fields are hit in the middle of what can be seen. In lists, tabs and boxes
    // the spot matters, so it is drawn. Buttons get no double click.
    m_hands.click(control,
                  button || isText ? place.center() : place.topLeft() + QPoint(any(place.width()), any(place.height())),
                  chance(85) ? Qt::LeftButton : Qt::RightButton, !button && chance(20));
    // Once the click is over, whose last release comes at 15 ms at the latest. Half of the time
    // the old text is selected first and so replaced.
    if (isText)
        later(20, [this] {
            if (chance(50))
                m_hands.press(Qt::Key_A, Qt::ControlModifier, QStringLiteral("\x01"));
            m_hands.type(makeText());
            if (chance(30))
                m_hands.press(Qt::Key_Return);
        });
    // The typing at 20 ms has to come before the next action.
    m_wait = 40;
}

void Reader::pressKeys()
{
    static constexpr Qt::Key keys[] = {Qt::Key_Escape, Qt::Key_Tab,  Qt::Key_Return,   Qt::Key_Up,     Qt::Key_Down,
                                       Qt::Key_Left,   Qt::Key_Home, Qt::Key_PageDown, Qt::Key_Delete, Qt::Key_F1,
                                       Qt::Key_F3,     Qt::Key_F6,   Qt::Key_Space,    Qt::Key_Menu,   Qt::Key_Z,
                                       Qt::Key_C,      Qt::Key_V,    Qt::Key_Alt,      Qt::Key_F4,     Qt::Key_W};
    // The keys carry no text, so a plain Z writes nothing, while with Ctrl it can be a shortcut.
    // Two of the five choices below are without a modifier.
    const Qt::Key key = oneOf(keys);
    const Qt::KeyboardModifiers modifiers =
        oneOf(std::array<Qt::KeyboardModifiers, 5>{Qt::NoModifier, Qt::NoModifier, Qt::ControlModifier,
                                                   Qt::ShiftModifier, Qt::ControlModifier | Qt::ShiftModifier});
    say("key " + QKeySequence(QKeyCombination(modifiers, key)).toString());
    m_hands.press(key, modifiers);
}

/// A calm moment, with one book open: what the program holds now can be compared.
void Reader::rest()
{
    say("rests");
    // m_nextRest starts at 1, so the first report comes near the start and gives the later ones
    // something to be compared with.
    m_nextRest = m_done + dayPart;
    MainWindow::get()->documents().closeAll();
    OpenDefaultBook(ebcBibles);
    // The figures are taken at 2800 ms, when the closed books have had time to go and the next
    // action hasn't begun.
    m_wait = 3000;
    later(2800, [this] { std::printf("= after %d actions: %s\n", m_done, describeUse().c_str()); });
}

void Reader::end()
{
    // Called again each second while the program still runs, since a dialog or a refused exit can
    // hold it up.
    m_wait = 1000;
    if (++m_ends == 30)
        std::printf("! doesn't end\n");
    switch (any(4)) {
    case 0:
        say("is killed");
        // Killed up to three seconds after he began to write, without a chance to save. The next
        // start compares what is left. The long wait has to be set after write(), which sets a
        // shorter one.
        write();
        m_wait = 10'000;
        return later(any(3000), [] { std::raise(SIGKILL); });
    case 1:
        say("ends the session");
        std::raise(SIGTERM);
        return;
    default:
        say("ends");
        MainWindow::get()->commands().run(exitCommand);
    }
}

QString Reader::makeText()
{
    // Of 100 texts about 3 are very long and get pasted, 22 are nonsense, 35 passages and 40
    // words.
    const int kind = any(100);
    if (kind < 3)
        return QString(5000, QChar('x'));
    return kind < 25 ? oneOf(nonsense) : kind < 60 ? oneOf(passages) : oneOf(words);
}

} // namespace longday
