/*
 * Runs the tool bar with which the text of a web page is edited, and sees to it that the text is
 * stored when the reader saves, leaves or closes. One table in each editor, m_commands, holds what
 * a command does and when it is enabled; the constructor fills it before the buttons are made, and
 * the context menu reads it later. The commands act on the page through HtmlEditing, whose
 * stateChanged brings buttons and menu up to date. A second strand follows the keyboard focus to
 * tell whether the reader is writing here, which decides about late storing and about the editor
 * that findActiveEditor() returns.
 */
#include "views/HtmlEditor.h"

#include "books/BookCache.h"
#include "core/GlobalObjects.h"
#include "kit/Icons.h"
#include "kit/ProblemLine.h"
#include "kit/ScreenReader.h"
#include "kit/SlippedKeys.h"
#include "kit/TaskDialog.h"
#include "kit/Theme.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "locations/ReferenceFormatter.h"
#include "locations/ReferenceGrammar.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "views/FontControls.h"
#include "views/LinkDialogs.h"
#include "views/Links.h"
#include "views/PassageDialog.h"
#include "views/TypedReference.h"
#include "web/HtmlView.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QKeyEvent>
#include <QMenu>
#include <QToolButton>
#include <QToolTip>

#include <algorithm>

namespace lm
{

namespace
{

// Each editor enters itself in its constructor and takes itself out in its destructor, so no
// pointer here outlives its object.
std::vector<HtmlEditor*> editors; ///< all that there are

/// Of the sizes that text can have.
constexpr int largestSize = 7;

/// As menus, ribbon and bar show them.
struct Name {
    int command;
    const char* icon;
    // Still untranslated: QT_TRANSLATE_NOOP only marks it for the translators, and tr() looks it
    // up where it is shown.
    const char* text;
};

const std::vector<Name>& names()
{
    static const std::vector<Name> all{
        {saveCommand, "save", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Save")},
        {undoCommand, "undo", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Undo")},
        {redoCommand, "redo", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Redo")},
        {pasteCommand, "paste", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Paste")},
        {pastePassageCommand, "copy-passage", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Paste Passage...")},
        {cutCommand, "cut", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Cut")},
        {copyTextCommand, "copy", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Copy")},
        {deleteTextCommand, "delete", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Delete")},
        {largerFontCommand, "font-larger", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Grow Font")},
        {smallerFontCommand, "font-smaller", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Shrink Font")},
        {boldCommand, "bold", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Bold")},
        {italicCommand, "italic", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Italic")},
        {underlineCommand, "underline", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Underline")},
        {strikethroughCommand, "strikethrough", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Strikethrough")},
        {textColorCommand, "text-color", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Font color")},
        {backColorCommand, "back-color", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Background color")},
        {alignLeftCommand, "align-left", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Align Left")},
        {alignCenterCommand, "align-center", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Align Center")},
        {alignRightCommand, "align-right", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Align Right")},
        {bulletsCommand, "list-bullets", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Bullets")},
        {numberingCommand, "list-numbers", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Numbering")},
        {linkCommand, "link", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Create Hyperlink")},
        {verseLinkCommand, "link-verse", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Create BCV Link")},
        {mediaLinkCommand, "link-media", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Create Link to Media file")},
        {mapLinkCommand, "link-map", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Create Map Link")},
        {unlinkCommand, "unlink", QT_TRANSLATE_NOOP("lm::HtmlEditor", "Unlink")},
    };
    return all;
}

const Name& nameOf(int command)
{
    // The result is used without a check, so the command must be in names(). Whatever is added to
    // the bar or the text menu needs an entry there as well.
    return *std::ranges::find(names(), command, &Name::command);
}

/// What the page does by itself, and what must hold at the caret for it; null: nothing.
struct PageCommand {
    int command;
    const char* name;
    // Asked through IsOn(). Cut, for instance, is enabled only while "selection" is on, but paste,
    // with null, wherever the text is editable.
    const char* condition;
};

// The commands keep references to these entries, which is possible because the array lives as long
// as the program.
constexpr PageCommand pageCommands[] = {
    {undoCommand, "undo", "undo"},          {redoCommand, "redo", "redo"},
    {pasteCommand, "paste", nullptr},       {cutCommand, "cut", "selection"},
    {copyTextCommand, "copy", "selection"}, {deleteTextCommand, "forwardDelete", "selection"},
    {unlinkCommand, "unlink", "link"},
};

/// Those that are on or off at the caret.
constexpr std::pair<int, const char*> toggles[] = {
    {boldCommand, "bold"},
    {italicCommand, "italic"},
    {underlineCommand, "underline"},
    {strikethroughCommand, "strikeThrough"},
    {alignLeftCommand, "justifyLeft"},
    {alignCenterCommand, "justifyCenter"},
    {alignRightCommand, "justifyRight"},
    {bulletsCommand, "insertUnorderedList"},
    {numberingCommand, "insertOrderedList"},
};

// Marks the place of the font boxes in the bar. Like the separator it is no command, so both must
// be sorted out before nameOf() is asked.
constexpr int fonts = -1;
constexpr int separator = 0;
constexpr int bar[] = {undoCommand,
                       redoCommand,
                       separator,
                       fonts,
                       largerFontCommand,
                       smallerFontCommand,
                       separator,
                       boldCommand,
                       italicCommand,
                       underlineCommand,
                       strikethroughCommand,
                       textColorCommand,
                       backColorCommand,
                       separator,
                       linkCommand,
                       verseLinkCommand,
                       mediaLinkCommand,
                       mapLinkCommand,
                       unlinkCommand,
                       separator,
                       bulletsCommand,
                       numberingCommand,
                       alignLeftCommand,
                       alignCenterCommand,
                       alignRightCommand};

// Each command here needs an isEnabled in m_commands, as FillMenu() calls it without asking
// whether there is one.
constexpr int textMenu[] = {undoCommand,     redoCommand,  separator,           cutCommand,
                            copyTextCommand, pasteCommand, pastePassageCommand, deleteTextCommand};

struct ColorCommand {
    int command;
    const char* name;
    const char* first; ///< for a reader who hasn't chosen one yet
};
constexpr ColorCommand colorCommands[] = {{textColorCommand, "foreColor", "#a3241c"},
                                          {backColorCommand, "backColor", "#fff3a8"}};

std::optional<TypedReference> findReference(const QString& text, const std::string& translation)
{
    const LM::CLMGlobalObjects& services = LM::services();
    // Without a default Bible there is no book to look in, and no reference is found.
    const CLMBookPtr bible = services.m_bookCache->GetDefaultBible();
    if (!bible)
        return {};
    return findTypedReference(text, *services.m_bookMap, translation, bible->GetInformation()->GetBookId());
}

/// What the reader chooses, as a page; null when he takes nothing.
CLMMemBufPtr choosePassages(QWidget* parent, const std::string& translation)
{
    const LM::CLMGlobalObjects& services = LM::services();
    const CLMBookMap& map = *services.m_bookMap;
    const BCV here = map.InTranslation(GetReadersPassage(), translation);
    // Without a passage of the reader's, the dialog still opens with a reference filled in, in the
    // numbering that was asked for.
    const BCV proposed = here.IsEmpty() ? BCV(1, 1, 1, translation) : here;
    PassageDialog dialog(parent, PassageDialog::Purpose::paste, map, translation,
                         QString::fromStdString(FormatBCV(map, proposed)));
    return dialog.exec() == QDialog::Accepted
               ? BuildSelectedPassages(dialog.passages(), dialog.action(), dialog.source())
               : nullptr;
}

/// A link into a book is called by what it leads to, any other by its address.
QString nameOfLink(const QString& address)
{
    const QString passage = DescribeLink(address.toStdString());
    // The address is parsed as a place in a book only if DescribeLink() had no name for it. If
    // that yields no name either, the address itself is shown.
    const auto place = passage.isEmpty() ? ParseBookLocationUrl(address.toStdString()) : nullptr;
    const QString name = place ? GetPlaceName(*place->GetReference()) : passage;
    return name.isEmpty() ? address : name;
}

} // namespace

// The order counts: the commands must be in m_commands before addButtons() looks them up, and the
// colours in m_colors, or their buttons would get no menu.
HtmlEditor::HtmlEditor(CLMHtmlView& view)
    : m_view(view)
    , m_editing(new HtmlEditing(view))
    , m_problem(new ProblemLine(this))
{
    editors.push_back(this);
    m_problem->setContentsMargins(look::gap, look::tight, look::gap, look::tight);
    setIconSize({look::smallIcon, look::smallIcon});
    addPageCommands();
    addFontCommands();
    addLinkCommands();
    addButtons();

    connect(m_editing, &HtmlEditing::textStored, this, &HtmlEditor::followStoring);
    connect(m_editing, &HtmlEditing::stateChanged, this, &HtmlEditor::followStoring);
    // Makes the slot for a warning: it shows the message and then gives the keys back to the page.
    // The connections that use it directly are queued, so that the dialog doesn't run inside the
    // code that has sent the signal.
    const auto warn = [this](const QString& title, const QString& advice) {
        return [this, title, advice] {
            ShowMessageTaskDialog(window(), advice, title, OkButton, TaskIcon::warning);
            m_view.setFocus();
        };
    };
    connect(m_editing, &HtmlEditing::lettersLost, this,
            warn(tr("The page in which you write broke down"),
                 tr("It is there again, but the words that you typed last may be missing.")),
            Qt::QueuedConnection);
    connect(m_editing, &HtmlEditing::pictureUnread, this,
            warn(tr("The picture can't be pasted"),
                 tr("It is too large, or damaged. Make it smaller, or take fewer at once.")),
            Qt::QueuedConnection);
    connect(m_editing, &HtmlEditing::picturesLeft, this, [] {
        if (MainWindow* const window = MainWindow::get())
            sayInStatusBar(
                *window, tr("The pictures didn't come along. Copy each by itself where they are, and paste it here."));
    });
    connect(m_editing, &HtmlEditing::filesLeft, this, [] {
        if (MainWindow* const window = MainWindow::get())
            sayInStatusBar(*window,
                           tr("Only pictures can be put in as files. Open the file, copy its text, and paste that."));
    });
    connect(&view.GetExternal(), &CLMExternal::referencesLeft, this, [] {
        if (MainWindow* const window = MainWindow::get())
            sayInStatusBar(*window,
                           tr("There are very many references, and the last ones are no links. Paste the text in "
                              "parts to have them all."));
    });
    // What was typed while everything stood still comes first.
    connect(m_editing, &HtmlEditing::clipboardSilent, this, [this, warn] {
        constexpr int moment = 1000;
        const auto tell =
            warn(tr("Nothing can be pasted"),
                 tr("The program in which you copied something doesn't answer. Wait until it does, or end it."));
        // The editor is the context of the timer, so nothing is shown if it is gone within that
        // second.
        QTimer::singleShot(moment, this, tell);
    });
    // The engine's widget goes with the page, and the keys go elsewhere.
    connect(view.page(), &QWebEnginePage::renderProcessTerminated, this, [this] {
        constexpr int moment = 300;
        // The focus may have left the text just before the signal comes, so having left it less
        // than 300 ms ago counts as being in it. Before the text is left for the first time,
        // m_sinceLeft isn't valid and only m_isInText decides.
        if (m_isInText || (m_sinceLeft.isValid() && !m_sinceLeft.hasExpired(moment)))
            connect(
                &m_view, &QWebEngineView::loadFinished, this,
                [this, soon = QDeadlineTimer(10 * moment)] {
                    // Reloading has 10 * 300 ms, that is three seconds. After that the keys stay
                    // where they are, and the connection is used up either way.
                    if (!soon.hasExpired()) // else he has gone on elsewhere
                        m_view.setFocus();
                },
                Qt::SingleShotConnection);
    });
    connect(this, &HtmlEditor::saveWanted, this, [this] {
        // Storing waits for the answer of the page. Other receivers of saveWanted act besides this
        // one, as the window for a single text does when it closes.
        m_editing->Ask([this] {
            if (Store())
                sayAtPause(tr("saved"));
            else if (MainWindow* const window = MainWindow::get())
                sayInStatusBar(*window, tr("Not saved.") + u' ' + m_editing->GetProblem());
        });
    });
    connect(m_editing, &HtmlEditing::stateChanged, this, [] {
        if (MainWindow* const window = MainWindow::get())
            window->commands().refresh();
    });
    // The numbering is asked for at each call, so one that is set later counts too.
    view.m_findReference = [this](const QString& text) { return findReference(text, getNumbering()); };
    connect(&view, &CLMHtmlView::linkHovered, this, &HtmlEditor::showLink);
    connect(qApp, &QApplication::focusChanged, this, [this](const QWidget*, QWidget* now) { followFocus(now); });
    if (MainWindow* const window = MainWindow::get())
        connect(&window->documents(), &Documents::closed, this, [this](const CLMDocBase* document) {
            // CanClose() has noted whether the reader was writing here. It matters only if the
            // document that closes is the one that holds this page.
            if (m_isLeftWriting && document->GetMainView()->isAncestorOf(&m_view))
                SlippedKeys::loseText();
        });
}

/// The focus leaves the buttons when little of the editor is left to hear of it.
HtmlEditor::~HtmlEditor()
{
    std::erase(editors, this);
    // QObject would cut this connection only in its own destructor, when the members that
    // followFocus() uses are already gone.
    disconnect(qApp, nullptr, this, nullptr);
}

void HtmlEditor::SetEditable(bool isEditable)
{
    m_editing->SetDesignMode(isEditable);
}

bool HtmlEditor::Store()
{
    return m_editing->Store();
}

bool HtmlEditor::Save()
{
    const bool isWhole = m_editing->Finish();
    // Store() stands first so that it runs even if Finish() has failed: what has arrived is
    // stored, though the result is still false.
    return Store() && isWhole;
}

/// Also while a dialog or the ribbon has the keys.
bool HtmlEditor::isReaderHere() const
{
    const MainWindow* const window = MainWindow::get();
    const CLMDocBase* const document = window ? window->documentOf(&m_view) : nullptr;
    // Asks for the focus widget of the document's view, not of the application. That one stays the
    // same while another window has the keys.
    return document && m_view.isAncestorOf(document->GetMainView()->focusWidget());
}

bool HtmlEditor::CanClose()
{
    // Must be found out before the loop, since a question that is shown there takes the focus. The
    // handler of Documents::closed reads it later.
    m_isLeftWriting = IsEditable() && m_editing->IsWrittenLast() && isReaderHere();
    // Each Retry saves anew. The loop ends with true once Save() succeeds or the reader chooses
    // Close, and with false if he cancels.
    while (!Save()) {
        // The question is about the text in sight.
        MainWindow* const main = MainWindow::get();
        if (CLMDocBase* const document = main ? main->documentOf(this) : nullptr)
            main->documents().activate(document);
        // Save() can fail in two ways. If nothing is left modified, storing went well and only the
        // last words from the page are missing; otherwise the text itself couldn't be stored. The
        // message differs accordingly.
        const bool isStored = !m_editing->IsModified();
        const int choice = ShowMessageTaskDialog(
            window(),
            isStored
                ? tr("Give it some time and try again. If you close it now, the words that you typed last are lost.")
                : m_editing->GetProblem() + u' ' + tr("If you close it now, what you wrote last is lost."),
            isStored ? tr("The page in which you write doesn't answer") : tr("What you wrote can't be stored"),
            RetryButton | CloseButton | CancelButton, TaskIcon::warning);
        if (choice != idRetry)
            return choice == idClose;
    }
    return true;
}

QWidget* HtmlEditor::GetProblemLine() const
{
    return m_problem;
}

void HtmlEditor::followStoring()
{
    if (m_problem)
        m_problem->tell(describeProblem(), false);
}

QString HtmlEditor::describeProblem() const
{
    // Text that isn't stored is the graver matter, so its reason hides the hint about replaced
    // text.
    const QString reason = m_editing->GetProblem();
    if (!reason.isEmpty())
        return tr("What you write here isn't stored yet.") + u' ' + reason;
    return IsEditable() && m_editing->IsOn(QStringLiteral("replaced"))
               ? tr("What you typed has replaced all that stood here. \"Undo\" brings it back.")
               : QString();
}

void HtmlEditor::FillMenu(QMenu& menu) const
{
    for (const int id : textMenu) {
        if (id == separator) {
            menu.addSeparator();
            continue;
        }
        const Name& name = nameOf(id);
        const Command& command = m_commands.at(id);
        QAction* const action = menu.addAction(icon(name.icon), tr(name.text), this, command.run);
        // The click that opens the menu selects a picture, which the page tells a moment later.
        const auto update = [action, &command] { action->setEnabled(command.isEnabled()); };
        // The action is the context, so the connection ends with the menu, and update() never
        // touches an action that has been deleted.
        connect(m_editing, &HtmlEditing::stateChanged, action, update);
        update();
    }
    menu.addSeparator();
    menu.addAction(tr("Select All"), &m_view, [this] { m_view.triggerPageAction(QWebEnginePage::SelectAll); });
}

/// Whoever writes means his text by the key that saves. Elsewhere it searches.
bool HtmlEditor::eventFilter(QObject* object, QEvent* event)
{
    // A click in the text chooses a new place, so the step that was remembered when the reader
    // left no longer holds.
    if (event->type() == QEvent::MouseButtonPress)
        m_stepLeft.reset();
    // Only reported: the event goes on below and reaches the page as well.
    if (event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape && HasKeys())
        emit escaped();
    const bool isSaveKey =
        event->type() == QEvent::ShortcutOverride && static_cast<QKeyEvent*>(event)->matches(QKeySequence::Save);
    if (!isSaveKey || !IsEditable())
        return QToolBar::eventFilter(object, event);
    emit saveWanted();
    // An accepted ShortcutOverride tells Qt that the key is taken here, so the shortcut of the
    // window with the same key doesn't run.
    event->accept();
    return true;
}

void HtmlEditor::followFocus(QWidget* now)
{
    // The new widget is null when no widget of the program has the focus. That counts as outside
    // the text, so it is safe to use it in the next branch.
    const bool isInText = now == &m_view || m_view.isAncestorOf(now);
    // The keys go to the widget that has the focus, which may be a child of the view. Qt keeps a
    // filter only once for each object, so coming back doesn't add another.
    if (isInText)
        now->installEventFilter(this);
    if (!isInText) {
        leaveText();
    } else if (!std::exchange(m_isInText, true)) {
        // Runs only on entering, not when the focus moves between widgets inside the text, as
        // m_isInText is then already true.
        m_editing->WaitForOthers();
        if (!m_editing->GetProblem().isEmpty()) // it still holds, and not everybody sees it
            sayAtPause(describeProblem());
    }

    MainWindow* const window = MainWindow::get();
    const CLMDocBase* const document = window ? window->documents().active() : nullptr;
    // True for a widget in the view of the active document but outside this bar. That includes the
    // text itself, which is why isInText is asked separately below.
    const bool isElsewhere = document && document->GetMainView()->isAncestorOf(now) && !isAncestorOf(now);
    // If the bar isn't in that view, the reader has gone to another document, and the step is
    // kept. Another place in the same document drops it.
    if (isElsewhere && !document->GetMainView()->isAncestorOf(this))
        m_stepLeft = m_editing->GetStep();
    else if (isElsewhere && !isInText)
        m_stepLeft.reset();
    // Unlike m_isInText, this outlasts a visit to the buttons. From the text to the font box it
    // stays true, as the box belongs to the bar; a dialog or the ribbon doesn't end it either. A
    // click on something else in the document's view does.
    const bool isWriting = isInText || (m_isWriting && !isElsewhere);
    if (std::exchange(m_isWriting, isWriting) != isWriting && window)
        window->commands().refresh();
}

void HtmlEditor::leaveText()
{
    // Called at every change of focus outside the text, but only the first one after writing does
    // anything.
    if (!std::exchange(m_isInText, false))
        return;
    m_sinceLeft.start();
    // The page is asked first, so that the late storing starts from its answer.
    if (IsEditable())
        m_editing->Ask([this] { m_editing->StoreLate(); });
    emit textLeft();
}

std::string HtmlEditor::getNumbering() const
{
    // A numbering set for this editor goes before the one that holds for the writer in general.
    return m_numbering.empty() ? GetWritersNumbering() : m_numbering;
}

void HtmlEditor::addPageCommands()
{
    const auto isEditable = [this] { return IsEditable(); };
    m_commands[saveCommand] = {.run = [this] { emit saveWanted(); }, .isEnabled = isEditable};
    for (const PageCommand& command : pageCommands)
        m_commands[command.command] = {.run = [this, &command] { m_editing->Execute(command.name); },
                                       .isEnabled =
                                           [this, &command] {
                                               return IsEditable() &&
                                                      (!command.condition || m_editing->IsOn(command.condition));
                                           }};
    m_commands[pastePassageCommand] = {.run =
                                           [this] {
                                               // Null means that the dialog was cancelled, and the
                                               // text stays untouched.
                                               if (const CLMMemBufPtr page = choosePassages(window(), getNumbering()))
                                                   m_editing->Execute("insertPassage", page->bytes());
                                           },
                                       .isEnabled = isEditable};
    // Only these commands get an isChecked, and by that addButton() knows which buttons can stay
    // pressed.
    for (const auto& [command, name] : toggles)
        m_commands[command] = {.run = [this, name] { m_editing->Execute(name); },
                               .isEnabled = isEditable,
                               .isChecked = [this, name] { return m_editing->IsOn(name); }};
    for (const ColorCommand& color : colorCommands) {
        m_colors[color.command] = QColor(color.first);
        // Looks the colour up when it runs, so it applies the one chosen last and not the first
        // one from the table.
        m_commands[color.command] = {.run = [this, &color] { SetColor(color.command, m_colors[color.command]); },
                                     .isEnabled = isEditable};
    }
}

void HtmlEditor::SetColor(int command, const QColor& color)
{
    // Remembered for the button, which gives the same colour again without the menu. The command
    // must be one of colorCommands, as the search below is used unchecked.
    m_colors[command] = color;
    m_editing->Execute(std::ranges::find(colorCommands, command, &ColorCommand::command)->name, color.name());
    say(nameOfColor(color));
}

/// Of several sizes that are chosen, some can change when the first one can't.
void HtmlEditor::addFontCommands()
{
    // At size 7 without a selection, Grow is off and Shrink is on; at size 1 it is the other way
    // round. A value that is no number gives 0, which equals neither limit, so both stay on.
    const auto resize = [this](int step, int last) {
        return Command{.run = [this, step] { m_editing->Execute("changeSize", QString::number(step)); },
                       .isEnabled =
                           [this, last] {
                               return IsEditable() &&
                                      (m_editing->IsOn("selection") || m_editing->GetValue("fontSize").toInt() != last);
                           }};
    };
    m_commands[largerFontCommand] = resize(1, largestSize);
    m_commands[smallerFontCommand] = resize(-1, 1);
}

void HtmlEditor::addLinkCommands()
{
    // Each kind of link differs only in how its address is chosen. An empty address means that the
    // reader has chosen none, and nothing is sent to the page.
    const auto add = [this](int command, std::function<std::string()> choose) {
        m_commands[command] = {.run =
                                   [this, choose = std::move(choose)] {
                                       const std::string url = choose();
                                       if (!url.empty())
                                           m_editing->Execute("createLink", QString::fromStdString(url));
                                   },
                               .isEnabled = [this] { return IsEditable() && m_editing->IsOn("selection"); }};
    };
    // Called when the command runs, so it reads what is selected at that moment. The dialogs start
    // from the verse that it names.
    const auto namedVerse = [this] {
        return readTypedPlace(m_view.selectedText(), *LM::services().m_bookMap, getNumbering()).start;
    };
    add(linkCommand, [this, namedVerse] {
        CLMCreateLinkDialog dialog(m_book, window(), namedVerse(), m_view.selectedText());
        return dialog.exec() == QDialog::Accepted ? dialog.GetLinkUrl() : std::string();
    });
    add(verseLinkCommand, [this, namedVerse] {
        const bool isBible = m_book && m_book->GetInformation()->GetCategory() == ebcBibles;
        // A verse link leads into the editor's own book only if that is a Bible, otherwise into
        // the default one. With neither, the empty result makes no link.
        const CLMBookPtr bible = isBible ? m_book : LM::services().m_bookCache->GetDefaultBible();
        return bible ? PickVerseLink(window(), bible->GetInformation()->GetBookId(), namedVerse()) : std::string();
    });
    add(mediaLinkCommand, [this] {
        CLMMediaLinkDialog dialog(window());
        return dialog.exec() == QDialog::Accepted ? dialog.GetLinkUrl() : std::string();
    });
    add(mapLinkCommand, [this] {
        CLMMapLinkDialog dialog(window(), m_view.selectedText());
        return dialog.exec() == QDialog::Accepted ? dialog.GetMapUrl() : std::string();
    });
}

void HtmlEditor::addButtons()
{
    for (const int command : bar) {
        if (command == separator) {
            addSeparator();
        } else if (command == fonts) {
            auto* const controls = new FontControls;
            controls->Follow(m_editing);
            // The boxes take the keys while a font is chosen. This returns them to the text, so
            // that the reader can write on.
            connect(controls, &FontControls::left, this, [this] { m_view.setFocus(); });
            addWidget(controls);
        } else {
            addButton(command);
        }
    }
}

void HtmlEditor::addButton(int id)
{
    const Name& name = nameOf(id);
    QAction* const action = addAction(icon(name.icon), tr(name.text));
    // The button keeps this reference for as long as it lives, so the entry must not be removed
    // from m_commands or replaced by another afterwards.
    const Command& command = m_commands.at(id);
    // Follows triggered and not toggled: setChecked() in update() also sends toggled, and the page
    // would then be told to change what it has just reported.
    connect(action, &QAction::triggered, this, [&command] { command.run(); });
    action->setCheckable(bool(command.isChecked));
    if (m_colors.contains(id)) {
        action->setMenu(makeColorMenu(this, [this, id](const QColor& color) { SetColor(id, color); }));
        // The cast holds because a tool bar makes a QToolButton for an ordinary action. The button
        // itself gives the last colour, and its arrow opens the menu.
        static_cast<QToolButton*>(widgetForAction(action))->setPopupMode(QToolButton::MenuButtonPopup);
    }
    const auto update = [action, &command] {
        action->setEnabled(!command.isEnabled || command.isEnabled());
        action->setChecked(command.isChecked && command.isChecked());
    };
    connect(m_editing, &HtmlEditing::stateChanged, action, update);
    update();
}

void HtmlEditor::showLink(const QString& address)
{
    if (!IsEditable())
        return;
    // The address is empty when the pointer leaves a link. The empty text then hides the tip.
    const QString text = address.isEmpty() ? QString() : nameOfLink(address) + tr("\nCTRL + click to follow link");
    QToolTip::showText(QCursor::pos(), text, &m_view);
}

HtmlEditor* findActiveEditor(const CLMDocBase* document)
{
    // Each command asks, and below a long page hang thousands of objects that the engine has made for screen readers.
    const auto found = std::ranges::find_if(editors, [document](const HtmlEditor* editor) {
        // The cheap question comes first, so the widgets are walked only for an editor in which
        // somebody writes.
        return editor->IsWriting() && document && document->GetMainView()->isAncestorOf(editor);
    });
    return found == editors.end() ? nullptr : *found;
}

bool canLeaveWaitingTexts(QWidget* window)
{
    while (true) {
        QStringList places;
        QString problem;
        // Each round tries all the waiting texts again, also after one has failed. If two of them
        // fail, both titles are listed, but the reason shown is that of the last one.
        for (const WrittenTextPtr& text : WrittenText::GetWaiting()) {
            if (text->Store())
                continue;
            places += text->GetTitle();
            problem = text->GetProblem();
        }
        if (places.isEmpty())
            return true;
        const int choice = ShowMessageTaskDialog(
            window,
            problem + u' ' +
                HtmlEditor::tr("If you close it now, this is lost: %1").arg(places.join(QStringLiteral(", "))),
            HtmlEditor::tr("What you wrote can't be stored"), RetryButton | CloseButton | CancelButton,
            TaskIcon::warning);
        // Close gives the unstored texts up and returns true, and cancelling returns false. As in
        // CanClose(), only Retry goes round again.
        if (choice != idRetry)
            return choice == idClose;
    }
}

void addEditorCommands(Commands& commands)
{
    // Only number, icon and text are entered here. What a command does, and when it is enabled, is
    // kept by each editor in its own m_commands.
    for (const Name& name : names())
        commands.add(name.command, icon(name.icon), HtmlEditor::tr(name.text));
}

} // namespace lm
