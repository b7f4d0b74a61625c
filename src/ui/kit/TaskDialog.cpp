/*
 * Builds and runs messages, either from a named entry of the message resource or from texts and
 * button flags given in code. The functions that show one make a TaskDialog on the stack, fill it
 * and hand it to run(), whose exec() returns the id a button passed to done(). Much of the rest
 * deals with keys typed before the message was noticed. While a button has the keys, FieldBefore
 * sees them first and carries typing over into the field beneath; then TaskDialog::eventFilter
 * swallows early answers or takes a letter for one, going by timers that start when the message
 * comes to the front and when letters are typed.
 */
#include "kit/TaskDialog.h"

#include "base/XmlData.h"
#include "kit/Icons.h"
#include "kit/ShellOpen.h"
#include "kit/TextKeys.h"
#include "kit/Theme.h"

#include <QApplication>
#include <QComboBox>
#include <QCommandLinkButton>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QRegularExpression>
#include <QVBoxLayout>

#include <algorithm>

using namespace lm;

namespace
{

constexpr int messages = 743;
constexpr int contentWidth = 350;

struct CommonButtonText {
    int flag;
    int id;
    const char* name; // as the resource calls it, and on the button
};
// ask() walks these in order and gives the default to the first whose flag is set, so moving an
// entry can change what Return chooses. With RetryButton | CancelButton that is Retry, though the
// flag of Cancel is the smaller number.
constexpr CommonButtonText commonButtons[] = {
    {OkButton, idOk, "OK"},          {YesButton, idYes, "Yes"},          {NoButton, idNo, "No"},
    {RetryButton, idRetry, "Retry"}, {CancelButton, idCancel, "Cancel"}, {CloseButton, idClose, "Close"},
};

/// Who answers Yes or No needn't look for the button that has the keys.
QString captionOf(const CommonButtonText& button)
{
    const QString name = TaskDialog::tr(button.name);
    // From the mark Qt makes an Alt shortcut, Alt+Y for "&Yes", and TaskDialog::eventFilter looks
    // for it when the bare letter is typed. It stands before the translated name, so the letter
    // follows the language.
    return button.id == idYes || button.id == idNo ? u'&' + name : name;
}

QString toHtml(const QString& text)
{
    // Escaping has to come before the breaks go in, or their tags would show as text.
    return ReplaceEscapedNewlines(text).toHtmlEscaped().replace(u'\n', QStringLiteral("<br>"));
}

/// Links of the resource stay links, everything else is text.
QString toHtmlWithLinks(const QString& text)
{
    // The text is escaped by now, so the pattern looks for a link in its escaped form. Both groups
    // take as little as they can, or two links in one text would become a single one.
    static const QRegularExpression link(QStringLiteral("&lt;a href=&quot;(.*?)&quot;&gt;(.*?)&lt;/a&gt;"));
    return toHtml(text).replace(link, QStringLiteral("<a href=\"\\1\">\\2</a>"));
}

TaskIcon iconOf(const xmlNode* element)
{
    const QString image = GetXmlAttribute(element, QStringLiteral("Image"));
    return image == u"*Warning"       ? TaskIcon::warning
           : image == u"*Error"       ? TaskIcon::error
           : image == u"*Information" ? TaskIcon::information
                                      : TaskIcon::none;
}

QString nameOf(TaskIcon icon)
{
    switch (icon) {
    case TaskIcon::warning:
        return QStringLiteral("warning");
    case TaskIcon::error:
        return QStringLiteral("error");
    case TaskIcon::information:
        return QStringLiteral("information");
    case TaskIcon::shield:
        return QStringLiteral("shield");
    case TaskIcon::none:
        break;
    }
    return {};
}

QString childText(xmlNode* element, const char* child)
{
    return GetXmlNodeText(SelectXmlNode(element, QString::fromLatin1(child)));
}

void addButtons(TaskDialog& dialog, xmlNode* buttons)
{
    const QString defaultButton = GetXmlAttribute(buttons, QStringLiteral("Default"));
    for (xmlNode* const element : CLMXMLNodeList(buttons, QStringLiteral("*"))) {
        const QString kind = GetXmlNodeName(element);
        const int id = GetXmlAttributeInt(element, QStringLiteral("ID"), 0);
        // Default may hold an ID or the name of an element: "7" fits a Button with the ID 7, "No"
        // the common button of that name. An element without an ID counts as 0 here.
        const bool isDefault = defaultButton == QString::number(id) || defaultButton == kind;
        if (kind == u"CommandLink")
            dialog.addCommandLink(childText(element, "Text"), childText(element, "Explanation"), id, isDefault);
        else if (kind == u"Button")
            dialog.addTaskButton(GetXmlNodeText(element), id, isDefault);
        // Common buttons take their id from the table, whatever ID the element carries.
        for (const CommonButtonText& common : commonButtons) {
            if (kind == QLatin1String(common.name))
                dialog.addTaskButton(captionOf(common), common.id, isDefault);
        }
    }
}

xmlNode* findMessage(CLMXMLData& resource, const QString& name)
{
    resource.LoadResource(messages);
    // The name stands between apostrophes in the path, so it must hold none itself.
    xmlNode* const message = SelectXmlNode(resource.GetRoot(), QStringLiteral("Dialog[@Name='%1']").arg(name));
    Q_ASSERT_X(message, "TaskDialog", qUtf8Printable(name));
    return message;
}

/// Lines of about one length: the last word never stands alone.
void balanceLines(QLabel& text)
{
    const auto heightWith = [&text](int margin) {
        text.setContentsMargins(0, 0, margin, 0);
        return text.heightForWidth(text.width());
    };
    const int height = heightWith(0);
    int margin = 0;
    // A wider right margin evens out the lines until one step more would need another line. At a
    // width of 350 steps are tried while the margin is below 175, so that a single short line
    // isn't squeezed further.
    while (margin < text.width() / 2 && heightWith(margin + look::tight) == height)
        margin += look::tight;
    // The last trial may have left a margin one step too wide; this puts back the one that still
    // fitted.
    heightWith(margin);
}

/// Nothing can be answered wrongly where there is but one button.
bool isQuestion(const TaskDialog& dialog)
{
    // Command links count as well, being push buttons too. The count holds only while the dialog
    // is shown, since before that nothing in it is visible.
    return std::ranges::count_if(dialog.findChildren<QPushButton*>(), &QWidget::isVisible) > 1;
}

/// What he types into a message stays in sight, in the field where he was. Behind another place or word Return enters
/// it there; behind a text he may still be writing without looking up.
class FieldBefore : public QObject
{
public:
    FieldBefore(QLineEdit* field, TaskDialog& message)
        : QObject(&message)
        , m_field(field)
        , m_message(message)
    {
    }

    // Runs while the message deletes its children, so the Return is posted, not sent: the field
    // gets it from the event loop once the message is gone. Nothing here may use m_message any
    // more.
    ~FieldBefore() override
    {
        if (!m_isEntered || !m_field)
            return;
        QWidget* const list = m_field->focusProxy(); // to which the field belongs
        QCoreApplication::postEvent(list ? list : m_field.get(),
                                    new QKeyEvent(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier));
    }

protected:
    bool eventFilter(QObject*, QEvent* event) override
    {
        const auto* const key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event) : nullptr;
        if (!key || !m_field || (key->modifiers() & (Qt::ControlModifier | Qt::AltModifier)))
            return false;
        // Until something was carried over, the field holds only its old text, which Backspace
        // must leave alone.
        if (key->key() == Qt::Key_Backspace && m_kept)
            m_field->backspace();
        const bool isReturn = key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter;
        // One word of any length, or up to 25 characters with a digit behind them, can be entered:
        // "grace" and "page 12" can, "so it is" can't, and there Return only adds a blank.
        static const QRegularExpression wordOrPlace("^\\s*(\\S+|.{1,25}\\d)\\s*$");
        if (isReturn && m_kept && m_typed.contains(wordOrPlace)) {
            m_isEntered = true;
            m_message.reject();
            return true;
        }
        const QString text = isReturn ? QStringLiteral(" ") : key->text();
        // Blanks before the first letter aren't text, so a Return or Space pressed first goes on
        // to the buttons.
        if (text.isEmpty() || !text.front().isPrint() || (m_typed + text).trimmed().isEmpty())
            return false;
        m_typed += text;
        // In a question "is" is held back, and so is the blank behind it, which is trimmed. With
        // the next letter, "is i" has a blank inside and goes into the field whole; m_kept is then
        // 4, and the fifth character follows alone. With one button each letter goes over at once.
        if (isQuestion(m_message) && !m_typed.trimmed().contains(u' ')) // a letter may be meant for an answer
            return false;
        m_field->insert(m_typed.sliced(m_kept));
        m_kept = m_typed.size();
        return false;
    }

private:
    const QPointer<QLineEdit> m_field;
    TaskDialog& m_message;
    QString m_typed;
    qsizetype m_kept = 0; ///< of it stands in the field
    bool m_isEntered = false;
};

// A web link opens and leaves the message where it is. Another target is only noted and ends the
// message as Cancel; the handler is called after exec() has returned. Without a handler such a
// link just ends the message.
int run(TaskDialog& dialog, const LinkHandler& onLink = {})
{
    QString target;
    QObject::connect(&dialog, &CLMVistaDialog::linkActivated, &dialog, [&](const QString& link) {
        if (link.startsWith(u"http", Qt::CaseInsensitive)) {
            ShellOpen(link);
        } else {
            target = link;
            dialog.reject();
        }
    });
    const int button = dialog.exec();
    if (!target.isEmpty() && onLink)
        onLink(target);
    return button;
}

} // namespace

TaskDialog::TaskDialog(QWidget* parent)
    : CLMVistaDialog(parent)
{
    explanation()->setMinimumWidth(contentWidth);
    explanation()->setTextFormat(Qt::RichText);
    footer()->setTextFormat(Qt::RichText);
}

TaskDialog::TaskDialog(QWidget* parent, const QString& name)
    : TaskDialog(parent)
{
    CLMXMLData resource;
    xmlNode* const message = findMessage(resource, name);
    xmlNode* const instruction = SelectXmlNode(message, QStringLiteral("MainInstruction"));
    SetMainInstruction(GetXmlNodeText(instruction));
    setIcon(iconOf(instruction));
    setExplanation(toHtmlWithLinks(childText(message, "Content")));
    addButtons(*this, SelectXmlNode(message, QStringLiteral("Buttons")));

    if (xmlNode* const footer = SelectXmlNode(message, QStringLiteral("Footer"))) {
        SetFooterText(toHtmlWithLinks(GetXmlNodeText(footer)));
        SetFooterIcon(nameOf(iconOf(footer)));
        ShowDetails(true);
    }
}

void TaskDialog::setIcon(TaskIcon icon)
{
    if (icon != TaskIcon::none)
        SetMainIcon(nameOf(icon));
}

void TaskDialog::setContent(const QString& text)
{
    setExplanation(toHtml(text));
}

void TaskDialog::addTaskButton(const QString& text, int id, bool isDefault)
{
    QPushButton* const button = addButton(text, -1);
    // Cuts any ties the button already has to this dialog, so that a click ends it with this id
    // and nothing else here answers.
    button->disconnect(this);
    connect(button, &QPushButton::clicked, this, [this, id] { done(id); });
    button->setDefault(isDefault);
    // setDefault() finds its button by this. Command links don't have it and are passed over.
    button->setProperty("task", id);
    button->installEventFilter(this);
    // Without a default, what the keyboard reaches first must change nothing.
    if (isDefault || (!m_first && id == idCancel))
        m_first = button;
}

void TaskDialog::setDefault(int id)
{
    for (QPushButton* const button : findChildren<QPushButton*>())
        if (button->property("task") == id) {
            button->setDefault(true);
            // showEvent() gives the keys to this one, so Return and the first focus move together.
            m_first = button;
        }
}

void TaskDialog::addCommandLink(const QString& text, const QString& explanation, int id, bool isDefault)
{
    auto* const link = new QCommandLinkButton(text, explanation, this);
    link->setAutoDefault(true); // Enter chooses it
    link->setIcon(lm::icon(QStringLiteral("arrow-right")));
    besideIcon()->addWidget(link);
    connect(link, &QCommandLinkButton::clicked, this, [this, id] { done(id); });
    link->setDefault(isDefault);
    link->installEventFilter(this);
    // Its own idea of a width leaves out the border, and the caption never wraps.
    link->setMinimumWidth(link->sizeHint().width() + 2 * look::margin);
    if (isDefault)
        m_first = link;
}

void TaskDialog::showEvent(QShowEvent* event)
{
    // Asked before m_first takes the keys, or the place where he was writing would be lost.
    QWidget* writing = QApplication::focusWidget();
    if (!writing && parentWidget()) // right behind another message, the window hasn't got the keys back
        writing = parentWidget()->window()->focusWidget();
    const auto* const list = qobject_cast<QComboBox*>(writing);
    // A list that can't be typed into has no line edit, so it gets no filter.
    QLineEdit* const field = list ? list->lineEdit() : qobject_cast<QLineEdit*>(writing);
    if (field && !field->isReadOnly() && !event->spontaneous()) {
        // Qt asks the filter installed last first, so this one sees a key before the dialog's own
        // filter can swallow it.
        auto* const before = new FieldBefore(field, *this);
        for (QPushButton* const button : findChildren<QPushButton*>())
            button->installEventFilter(before);
    }
    CLMVistaDialog::showEvent(event);
    balanceLines(*explanation());
    if (m_first)
        m_first->setFocus();
}

bool TaskDialog::event(QEvent* event)
{
    // Starts anew whenever the message comes back to the front, so the first keys after a change
    // of windows are held off again.
    if (event->type() == QEvent::Show || event->type() == QEvent::WindowActivate)
        m_inFront.start();
    return CLMVistaDialog::event(event);
}

constexpr int longestPause = 5'000; ///< of one who looks for his keys, in milliseconds
constexpr int readingTime = 1'500;  ///< of a message, behind the last letter
constexpr int secondTry = 700;      ///< behind the first one; in a word, a letter comes twice in less

/// Who types faster than he can read doesn't mean the question: Delete and Return may have been meant for a text.
bool TaskDialog::eventFilter(QObject* button, QEvent* event)
{
    if (event->type() == QEvent::KeyPress) {
        const int key = static_cast<QKeyEvent*>(event)->key();
        const QString text = static_cast<QKeyEvent*>(event)->text();
        const bool isAnswer = key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Space;
        const bool isClosing = isAnswer && key != Qt::Key_Space && !isQuestion(*this);
        // A letter sets m_written to 5000 ms. With several buttons Return is swallowed until that
        // has run out; with one, until no more than 3500 ms are left, which is 1500 ms behind the
        // letter. Space waits the full time in both cases.
        const bool isWriting = m_written.remainingTime() > (isClosing ? longestPause - readingTime : 0);
        if (isAnswer && (!m_inFront.hasExpired(QApplication::doubleClickInterval()) || isWriting))
            return true;
        // Who has had time to read the question, and typed nothing since, means an answer by its letter. So does who
        // was too early with it, and types it once more.
        const bool isOnceMore = key == m_letter && m_sinceLetter.isValid() && m_sinceLetter.hasExpired(secondTry);
        // A "Y" typed 1000 ms after the message came up is too early and only noted. Typed again
        // at 1800 ms, it is the same key 800 ms later, more than 700, and the message has stood
        // for over 1500, so it answers. At 1600 ms it would come too soon and start the wait
        // afresh.
        if ((m_written.hasExpired() || isOnceMore) && m_inFront.hasExpired(readingTime) &&
            typesLetter(static_cast<QKeyEvent&>(*event)))
            for (QPushButton* const answer : findChildren<QPushButton*>())
                if (answer->shortcut() == QKeySequence(Qt::ALT | Qt::Key(key))) {
                    answer->click();
                    return true;
                }
        // Who writes still doesn't look up, however slowly he does it, until a moment after an arrow or Tab.
        const bool isStep =
            key == Qt::Key_Tab || key == Qt::Key_Backtab || (key >= Qt::Key_Left && key <= Qt::Key_Down);
        if (!text.isEmpty() && text.front().isPrint()) {
            // Noted only after the comparison above, or each letter would look like a repeat of
            // itself.
            m_letter = key;
            m_sinceLetter.start();
        }
        // An arrow or Tab cuts the time that is left to that of a double click. If none is left it
        // stays at 0, so whoever wasn't writing can press Tab and then Return without a wait.
        if (isStep || (!isAnswer && !text.isEmpty() && text.front().isPrint()))
            m_written.setRemainingTime(!isStep                  ? longestPause
                                       : m_written.hasExpired() ? 0
                                                                : QApplication::doubleClickInterval());
    }
    return CLMVistaDialog::eventFilter(button, event);
}

int ShowTaskDialog(QWidget* parent, const QString& name, const LinkHandler& onLink)
{
    TaskDialog dialog(parent, name);
    return run(dialog, onLink);
}

int ShowAppTaskDialog(QWidget* parent, const QString& name, const LinkHandler& onLink)
{
    TaskDialog dialog(parent, name);
    return run(dialog, onLink);
}

int ShowAppTaskDialogWithContent(QWidget* parent, const QString& name, const QString& content)
{
    TaskDialog dialog(parent, name);
    // Takes the place of the text that the constructor read from the resource.
    dialog.setContent(content);
    return run(dialog);
}

static int ask(QWidget* parent, const QString& content, const QString& mainInstruction, int buttons, TaskIcon icon,
               int preferred)
{
    TaskDialog dialog(parent);
    dialog.SetMainInstruction(mainInstruction);
    dialog.setContent(content);
    dialog.setIcon(icon);
    bool isFirst = true;
    for (const CommonButtonText& common : commonButtons) {
        if (buttons & common.flag)
            dialog.addTaskButton(captionOf(common), common.id, std::exchange(isFirst, false));
    }
    // Has to follow the loop, since the button must exist. For isLossWanted() the loop makes Yes
    // the default and this moves it to No; 0 keeps the first button, as none has that id.
    if (preferred)
        dialog.setDefault(preferred);
    return run(dialog);
}

int ShowMessageTaskDialog(QWidget* parent, const QString& content, const QString& mainInstruction, int buttons,
                          TaskIcon icon)
{
    return ask(parent, content, mainInstruction, buttons, icon, 0);
}

bool isLossWanted(QWidget* parent, const QString& consequence, const QString& question)
{
    // Escape and the close box give idCancel, so they count as a refusal just like No.
    return ask(parent, consequence, question, YesButton | NoButton, TaskIcon::warning, idNo) == idYes;
}

QString GetTaskDialogContent(const QString& name)
{
    CLMXMLData resource;
    // No dialog is made and nothing becomes HTML, so tags of links in the text stay as they are.
    return ReplaceEscapedNewlines(childText(findMessage(resource, name), "Content")).trimmed();
}

QString ReplaceEscapedNewlines(QString text)
{
    return text.replace(QStringLiteral("\\n"), QStringLiteral("\n"));
}
