/*
 * Lets the user pick a workbook and answer its questions one at a time, storing the answers while
 * he types. The selection dialog hands a path to OpenWorkbook, which raises the dialog that
 * already shows this file or reads the file and creates one. In the question dialog the field
 * holds the newest words, m_answers those last taken from it, and the storage may hold answers
 * that came from elsewhere. Store brings the three together, so it runs before another question is
 * shown, on a timer, before printing, on closing and in the destructor. The vectors of answers run
 * parallel to the questions, with m_question as their common index.
 */
#include "studytools/WorkbookDialogs.h"

#include "base/SafeFile.h"
#include "core/GlobalObjects.h"
#include "core/LetterSizes.h"
#include "core/Settings.h"
#include "core/UserArchive.h"
#include "kit/DoubleClicks.h"
#include "kit/LinkLabel.h"
#include "kit/ProblemLine.h"
#include "kit/ScreenReader.h"
#include "kit/TaskDialog.h"
#include "kit/Theme.h"
#include "kit/Tree.h"
#include "kit/TypedAhead.h"
#include "kit/WritingField.h"
#include "locations/BookLookup.h"
#include "locations/ReferenceGrammar.h"
#include "markup/PageFrames.h"
#include "markup/Template.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "views/Passages.h"
#include "views/QuickFind.h"
#include "web/LostTexts.h"

#include <QApplication>
#include <QLayout>
#include <QListWidget>
#include <QRegularExpression>
#include <QScreen>
#include <QShortcut>
#include <QTextDocument>
#include <QTextEdit>
#include <QTimer>

using namespace lm;

namespace
{

/// Over the panes at the left, so that the text can be read that the questions are about.
void moveToCorner(QDialog& dialog, const QWidget& window)
{
    dialog.resize(dialog.sizeHint()); // adjustSize() keeps a third of the screen free, whatever that cuts
    QPoint corner = window.mapToGlobal(window.rect().bottomLeft());
    for (const QScreen* const other : QGuiApplication::screens())
        if (!other->geometry().intersects(window.frameGeometry())) // there it covers nothing
            corner = other->availableGeometry().bottomLeft();
    // height() leaves out the title bar and borders, while move() places the outer frame. This
    // allowance keeps the lower edge from slipping below the corner.
    constexpr int frame = 3 * look::margin;
    dialog.move(corner.x(), corner.y() - dialog.height() - frame);
}

/// For a longer question than the one before. The lower edge stays where it is.
void growToText(QDialog& dialog)
{
    // The constructor gets here through Show() before the window is visible, so OpenWorkbook calls
    // this once more after show().
    if (!dialog.isVisible())
        return;
    QApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest); // the layout still knows the last one
    const QRect room = dialog.screen()->availableGeometry();
    // The question wraps, so the height it needs depends on the present width.
    const int wanted = dialog.layout()->totalMinimumHeightForWidth(dialog.width());
    const int missing = std::min(wanted, room.height() - 3 * look::margin) - dialog.height();
    if (missing <= 0)
        return;
    // With 100 pixels missing, the top goes up by 100 and the height grows by 100. Near the top of
    // the screen the move is cut: from 40 below it the window rises by 40, and the lower edge
    // sinks by the other 60.
    dialog.move(dialog.x(), std::max(dialog.y() - missing, room.top()));
    dialog.resize(dialog.width(), dialog.height() + missing);
}

/// Questions and answers are read as books are: who wants larger letters there has them here, too.
QFont readingFont()
{
    QFont font = QApplication::font();
    // A negative result counts as 0, so small book letters never make these smaller than the
    // program's own.
    const int more = std::max(0, morePoints(CLMSettings::Instance()->m_bookfontsize));
    // Grows in proportion: if usualPoints were 12 and more 6, a font of 10 points would get 15.
    font.setPointSizeF(font.pointSizeF() * (usualPoints + more) / usualPoints);
    return font;
}

/// On paper, below a question without an answer.
const QString roomToWrite(5, u'\n');

/// A crash takes no more than what was typed in this time, in milliseconds.
constexpr int keepInterval = 2000;

// Escapes before it puts in the line breaks; the other way round, the tags themselves would be
// escaped and printed as text.
std::string html(const QString& text)
{
    return text.toHtmlEscaped().replace(u'\n', QStringLiteral("<br>")).toStdString();
}

} // namespace

// Fills the list in the order of m_workbooks, because accept() uses the row as an index into that
// vector.
CLMWorkbookSelectDialog::CLMWorkbookSelectDialog(QWidget* parent)
    : CLMVistaDialog(parent)
    , m_workbooks(listWorkbooks())
    , m_list(new QListWidget)
{
    setWindowTitle(tr("Select Workbook"));
    SetMainInstruction(tr("Select Workbook"));
    SetMainIcon(QStringLiteral("workbook"));
    setExplanation(tr("Questions to read with. Your answers are kept."));
    for (const Workbook& workbook : m_workbooks) {
        const std::vector<QString> answers = readAnswers(workbook);
        const auto done = std::ranges::count_if(answers, [](const QString& text) { return !text.isEmpty(); });
        const QString name = nameAmong(m_workbooks, workbook);
        // A workbook without questions stays in the list with this state, where others show a
        // count such as "3 of 12 answered".
        const QString state = workbook.questions.empty()
                                  ? tr("Can't be opened")
                                  : tr("%1 of %2 answered").arg(done).arg(workbook.questions.size());
        auto* const item = new QListWidgetItem(name + u'\n' + state, m_list);
        item->setToolTip(workbook.about);
    }
    m_list->setFont(treeFont());
    m_list->setSpacing(look::tight / 2);
    m_list->setMinimumSize(380, 200);
    m_list->setCurrentRow(0);
    body()->addWidget(m_list, 1);
    QPushButton* const open = addButton(tr("Open"), Accepted);
    open->setDefault(true);
    open->setEnabled(!m_workbooks.empty());
    addButton(tr("Cancel"), Rejected);
    connect(m_list, &QListWidget::itemActivated, this, &CLMWorkbookSelectDialog::accept);
    m_list->setFocus();
}

// The workbook's window gets this dialog's parent, not this dialog. So it doesn't hang on the
// selection, and OpenWorkbook finds it among the parent's children the next time. Without a
// current row, as in an empty list, nothing is opened.
void CLMWorkbookSelectDialog::accept()
{
    const int row = m_list->currentRow();
    CLMVistaDialog::accept();
    if (row >= 0)
        OpenWorkbook(parentWidget(), m_workbooks[row].path);
}

// The members depend on their order: the answers are read by the workbook that has been moved in,
// and m_longest starts as their copy. The documents in m_written start as null and are made when
// their question is first shown.
CLMWorkbookDialog::CLMWorkbookDialog(QWidget* parent, Workbook workbook, int question)
    : CLMVistaDialog(parent)
    , m_workbook(std::move(workbook))
    , m_answers(readAnswers(m_workbook))
    , m_longest(m_answers)
    , m_written(m_answers.size())
    , m_text(new LinkLabel)
    , m_answer(new WritingField<QTextEdit>)
    , m_problem(new ProblemLine)
{
    setWindowTitle(nameAmong(listWorkbooks(), m_workbook));
    SetMainIcon(QStringLiteral("workbook"));
    m_text->setWordWrap(true);
    m_text->setMinimumWidth(460);
    m_text->setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
    // Answers are stored as plain text, so formats that come with pasted text are dropped at once.
    m_answer->setAcceptRichText(false);
    m_answer->setTabChangesFocus(true);
    m_answer->setAccessibleName(tr("Your answer"));
    m_answer->setPlaceholderText(tr("Your answer"));
    m_answer->setMinimumHeight(160);
    body()->addWidget(m_text);
    body()->addWidget(m_answer, 1);
    body()->addWidget(m_problem);

    const auto button = [this](const QString& text, auto run) {
        QPushButton* const made = addButton(text, -1);
        // Cuts what addButton() has connected to this dialog, so that a click runs the given
        // action and doesn't end the dialog with -1.
        made->disconnect(this);
        made->setProperty(DoubleClicks::isOneClick, true);
        connect(made, &QPushButton::clicked, this, run);
        return made;
    };
    button(tr("&Print..."), &CLMWorkbookDialog::Print);
    m_back = button(tr("P&revious"), [this] { Show(m_question - 1); });
    m_next = button(tr("&Next"), [this] { Show(m_question + 1); });
    m_next->setDefault(true);
    addButton(tr("Close"), Accepted);

    connect(m_text, &QLabel::linkActivated, this, [this](const QString& passage) {
        m_answer->setFocus(); // he reads there, and writes on here
        // The call is queued, so that it doesn't run ahead of the opening of the book below.
        const auto writeOn = [this] { TypedAhead::callForward(*this); };
        QMetaObject::invokeMethod(this, writeOn, Qt::QueuedConnection);
        if (!OpenDefaultBook(ebcBibles))
            return;
        // The questions mean the same verses whichever Bible is in front.
        const BCVRange verses =
            readTypedPlace(passage, *LM::services().m_bookMap, BookLookup::current().defaultTranslation());
        // What can't be read as verses goes to the search just as it stands in the workbook.
        if (verses.IsEmpty())
            QuickFind(passage);
        else
            GoToReference(CLMBookReference(verses));
    });
    for (const QKeyCombination key : {Qt::CTRL | Qt::Key_F6, Qt::CTRL | Qt::Key_Tab})
        connect(new QShortcut(key, this), &QShortcut::activated, this, [] { MainWindow::get()->readOn(); });
    m_keep.setSingleShot(true);
    m_keep.setInterval(keepInterval);
    connect(&m_keep, &QTimer::timeout, this, &CLMWorkbookDialog::Store);
    // A running timer isn't started afresh, or typing without a pause would put off storing for as
    // long as it lasts. So steady typing is stored about every two seconds.
    connect(m_answer, &QTextEdit::textChanged, this, [this] {
        if (!m_keep.isActive())
            m_keep.start();
    });
    // The caller counts from 1, Show() from 0: question 3 becomes index 2. With 0 the first empty
    // answer is taken, and the first question when all are answered.
    const auto open = std::ranges::find(m_answers, QString());
    Show(question > 0 ? question - 1 : open == m_answers.end() ? 0 : int(open - m_answers.begin()));
}

// Store() has to come before m_question changes, since it files the field's text under the old
// index. ReadOthers() follows because Store() returns early when nothing was typed.
void CLMWorkbookDialog::Show(int question)
{
    Store();
    ReadOthers();
    // Numbers beyond the ends are cut: 12 among 10 questions gives 9. There must be at least one
    // question, or the upper bound would lie below the lower.
    m_question = std::clamp(question, 0, int(m_workbook.questions.size()) - 1);
    const Workbook::Question& shown = m_workbook.questions[m_question];
    const QString number = tr("%1 of %2").arg(m_question + 1).arg(m_workbook.questions.size());
    const QString heading = shown.header.isEmpty() ? number : number + ": " + shown.header;
    SetMainInstruction(heading);
    m_text->setFont(readingFont());
    m_answer->setFont(readingFont());
    // Splits only at a semicolon before a new book's name, which may begin with a digit. "Ruth 1;
    // 2:3; 1 Samuel 2" gives two links, "Ruth 1; 2:3" and "1 Samuel 2".
    static const QRegularExpression nextBook(QStringLiteral(R"(;\s*(?=\d?\s*\p{L}))"));
    QStringList links;
    for (const QString& passage : shown.passage.toHtmlEscaped().split(nextBook, Qt::SkipEmptyParts))
        links += QStringLiteral("<a href=\"%1\">%1</a>").arg(passage);
    m_text->setText((links.empty() ? QString() : "<p>" + links.join("; ") + "</p>") +
                    QStringLiteral("<p>%1</p>").arg(shown.text.toHtmlEscaped()));
    m_text->setFocusPolicy(links.empty() ? Qt::NoFocus : Qt::TabFocus); // a click leaves the keys in the answer
    {
        // Filling the field would otherwise count as typing and start the timer.
        const QSignalBlocker blocker(m_answer);
        // A document for each question keeps its steps of Undo while another question is shown.
        // The dialog owns them, so the field doesn't delete one when it gets the next.
        QTextDocument*& written = m_written[m_question];
        const bool isNew = !written;
        if (isNew)
            written = new QTextDocument(this);
        written->setDefaultFont(m_answer->font());
        m_answer->setDocument(written);
        const QString& answer = m_answers[m_question];
        const QString lost = isNew ? findLostText(GetTextName()) : QString();
        if (hasLostMost(answer.toHtmlEscaped(), lost.toHtmlEscaped())) { // "Undo" brings it back
            // setPlainText() clears the steps of Undo, and replacing the whole through a cursor
            // adds one. A single Undo therefore leads from the stored answer to the lost text.
            m_answer->setPlainText(lost);
            QTextCursor whole(written);
            whole.select(QTextCursor::Document);
            whole.insertText(answer);
        } else if (isNew || written->toPlainText() != answer) {
            // Done only for a new document or an answer that has changed elsewhere, because it
            // costs the steps of Undo.
            m_answer->setPlainText(answer);
        }
    }
    m_answer->moveCursor(QTextCursor::End);
    m_answer->setFocus();
    m_back->setEnabled(m_question > 0);
    m_next->setEnabled(m_question + 1 < std::ssize(m_workbook.questions));
    growToText(*this);
    if (isVisible()) // the first question is heard with the window
        say(QStringList({heading, shown.passage, shown.text, m_answers[m_question]}).join(u'\n'));
}

CLMWorkbookDialog::~CLMWorkbookDialog()
{
    // The field still exists here, as child widgets are deleted after this body. If done() has
    // stored everything, this finds nothing new.
    Store(); // the program ends, and nobody has closed the window
}

/// An import may have brought some, or better ones.
void CLMWorkbookDialog::ReadOthers()
{
    // After a failed write m_answers holds words that the storage lacks, so they aren't replaced
    // by what is there. The answer on show is replaced only while it is empty.
    const std::vector<QString> stored = m_isStored ? readAnswers(m_workbook) : m_answers;
    for (std::size_t i = 0; i < stored.size(); ++i)
        if (int(i) != m_question || m_answers[i].isEmpty())
            m_answers[i] = stored[i];
}

/// Of the answer that is shown.
QString CLMWorkbookDialog::GetTextName() const
{
    // Made of the question's words rather than its number, so the name holds when questions are
    // put in before it.
    const Workbook::Question& question = m_workbook.questions[m_question];
    return QStringList({m_workbook.path, question.header, question.text}).join(u'\n');
}

// Store() calls this after taking the new text and before writing it, so that a long text is kept
// before a short one replaces it. What was kept is forgotten only if the write before this one
// succeeded. m_longest grows after the comparison and never shrinks.
void CLMWorkbookDialog::KeepLost()
{
    const QString& answer = m_answers[m_question];
    QString& longest = m_longest[m_question];
    if (hasLostMost(answer.toHtmlEscaped(), longest.toHtmlEscaped()))
        keepLostText(GetTextName(), longest);
    else if (m_isStored)
        forgetLostText(GetTextName());
    if (answer.size() > longest.size())
        longest = answer;
}

/// Answers false when the disk is full, and tries again later.
bool CLMWorkbookDialog::Store()
{
    m_keep.stop();
    // The index is -1 until the first question is shown. After a failed write even unchanged text
    // goes on from here, which makes the retry work.
    if (m_question < 0 || (m_isStored && m_answers[m_question] == m_answer->toPlainText()))
        return true;
    // writeAnswers() gets the answers to all questions, so newer ones from elsewhere are fetched
    // first, or older ones would be written over them.
    ReadOthers();
    m_answers[m_question] = m_answer->toPlainText();
    KeepLost();
    m_isStored = writeAnswers(m_workbook, m_answers);
    m_problem->tell(m_isStored ? QString() : tr("What you write here isn't stored yet.") + u' ' + ExplainUserArchive(),
                    false);
    if (!m_isStored) {
        // Makes room for the message, then has the timer try again.
        growToText(*this);
        m_keep.start();
    }
    return m_isStored;
}

// Asks until the answer is stored or the user decides: Retry stores again, Close gives up the last
// words, and anything else keeps the window open.
bool CLMWorkbookDialog::CanClose()
{
    while (!Store()) {
        const int choice = ShowMessageTaskDialog(
            this, ExplainUserArchive() + u' ' + tr("If you close it now, what you wrote last is lost."),
            tr("The answer can't be stored"), RetryButton | CloseButton | CancelButton, TaskIcon::warning);
        if (choice != idRetry)
            return choice == idClose;
    }
    return true;
}

// QDialog leads accept(), reject() and the window's close button through here, so one check covers
// them.
void CLMWorkbookDialog::done(int result)
{
    if (CanClose())
        CLMVistaDialog::done(result);
}

void CLMWorkbookDialog::Print()
{
    // Takes the words just typed into m_answers, which are then printed even if writing them
    // fails.
    Store();
    const std::string form = LoadQuestionTemplate();
    const std::string title = html(windowTitle());
    std::string text = "<title>" + title + "</title><h2>" + title + "</h2>";
    for (std::size_t i = 0; i < m_answers.size(); ++i) {
        const Workbook::Question& question = m_workbook.questions[i];
        TemplateValues values;
        // With both, the line reads "Leaving (Ruth 1)"; otherwise one of them is empty, and
        // joining them gives the other alone.
        const bool hasBoth = !question.header.isEmpty() && !question.passage.isEmpty();
        values.set("QUESTION_HEADER", html(hasBoth ? question.header + " (" + question.passage + ")"
                                                   : question.header + question.passage));
        values.set("QUESTION_TEXT", html(question.text));
        // An open question gets no heading for the answer, but empty lines to write on.
        values.set("ANSWER_HEADER", m_answers[i].isEmpty() ? std::string() : html(tr("Answer")));
        values.set("ANSWER_TEXT", html(m_answers[i].isEmpty() ? roomToWrite : m_answers[i]));
        text += m_answers[i].isEmpty() ? "<div class=\"question open\">" : "<div class=\"question\">";
        text += fillTemplate(form, values) + "</div>";
    }
    printPage(makePage("<div class=\"text\">" + text + "</div>"));
}

void OpenWorkbook(QWidget* parent, const QString& path, int question)
{
    // A second window would write its older answers over the new ones.
    for (CLMWorkbookDialog* const open : parent->findChildren<CLMWorkbookDialog*>())
        if (open->GetPath() == path) {
            // A window that is already open keeps its present question unless a number is given.
            if (question > 0)
                open->Show(question - 1);
            open->raise();
            // The dialog in which it was chosen gives the keys back to where they were.
            QTimer::singleShot(0, open, [open] { open->activateWindow(); });
            return;
        }
    try {
        // readWorkbook() throws before the dialog is made, so a bad file leaves no half-built
        // window behind.
        auto* const dialog = new CLMWorkbookDialog(parent, readWorkbook(path), question);
        dialog->setAttribute(Qt::WA_DeleteOnClose);
        moveToCorner(*dialog, *parent);
        dialog->show();
        growToText(*dialog);
    } catch (const FileError& error) {
        // A file that is there but can't be used is reported with the reason; one that is gone
        // gets its own message.
        if (QFile::exists(path))
            ShowAppTaskDialogWithContent(parent, QStringLiteral("WorkbookTemplateError"),
                                         QString::fromUtf8(error.what()));
        else
            ShowAppTaskDialog(parent, QStringLiteral("WorkbookNotFound"));
    }
}
