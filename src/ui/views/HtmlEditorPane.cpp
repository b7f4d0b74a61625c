#include "views/HtmlEditorPane.h"

#include "books/ContentFormat.h"
#include "core/Settings.h"
#include "kit/Icons.h"
#include "kit/ProblemLine.h"
#include "kit/Theme.h"
#include "shell/CommandIds.h"
#include "views/Menus.h"
#include "web/HtmlView.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QMenu>
#include <QToolButton>
#include <QWebEngineSettings>

using namespace lm;

namespace
{

constexpr char editorPage[] = "lm://internal/html_editor.htm";

/// Between two tries to store a text, in milliseconds.
constexpr int nextTryTime = 3'000;

/// A new note begins in the face and the size in which the user reads books.
QString emptyNote()
{
    constexpr int sizes[] = {5, 4, 4, 3, 2, 1}; // the nearest ones, from the largest
    const int size = CLMSettings::Instance()->m_bookfontsize - CLMContentFormat::Huge;
    CLMContentFormat format;
    format.LoadFromSettings();
    return QStringLiteral("<p><font face=\"%1\" size=\"%2\"><br></font></p>")
        .arg(QString::fromStdString(format.GetFontFace()))
        .arg(sizes[std::clamp(size, 0, int(std::size(sizes)) - 1)]);
}

} // namespace

CLMHtmlEditorPane::CLMHtmlEditorPane(lmnotes::CNotesManager& manager, const CLMAnnotationStore& notes)
    : m_manager(manager)
    , m_notes(notes)
    , m_page(new CLMHtmlView)
    , m_editor(new HtmlEditor(*m_page))
    , m_close(new QToolButton)
    , m_title(new QLabel)
    , m_problem(new ProblemLine)
{
    // The reader may be on his way through the book.
    m_page->settings()->setAttribute(QWebEngineSettings::FocusOnNavigationEnabled, false);
    m_title->setFont(look::strong());
    m_title->setContentsMargins(look::gap, 0, look::gap, 0);
    m_close->setIcon(icon("close"));
    m_close->setToolTip(tr("Close"));
    m_close->setAutoRaise(true);
    m_close->hide();

    auto* const head = new QWidget;
    head->setObjectName("editorHead");
    auto* const row = new QHBoxLayout(head);
    row->setContentsMargins(0, 0, look::tight, 0);
    row->setSpacing(0);
    row->addWidget(m_title);
    row->addWidget(m_editor, 1);
    row->addWidget(m_close);
    m_problem->setContentsMargins(look::gap, look::tight, look::gap, look::tight);
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(head);
    layout->addWidget(m_problem);
    layout->addWidget(m_page, 1);
    setFocusProxy(m_page);

    connect(m_page, &CLMHtmlView::contextMenuRequested, this, [this](const QPoint& position) {
        auto* const menu = new QMenu(this);
        menu->setAttribute(Qt::WA_DeleteOnClose);
        m_editor->FillMenu(*menu);
        addCommands(*menu, {0, sendDocumentCommand, 0, printPreviewCommand, printCommand});
        menu->popup(position);
    });
    m_nextTry.setSingleShot(true);
    m_nextTry.setInterval(nextTryTime);
    connect(&m_nextTry, &QTimer::timeout, this, [this] { m_editor->GetEditing().Store(true); });
    m_page->Navigate(editorPage);
    m_manager.Register(this);
}

CLMHtmlEditorPane::~CLMHtmlEditorPane()
{
    m_editor->Store();
    m_editor->disconnect(this); // the keys leave it when little of the pane is left to hear of it
    m_manager.Unregister(this);
}

void CLMHtmlEditorPane::SetClosable(std::function<void()> close)
{
    connect(m_close, &QToolButton::clicked, this, std::move(close));
    m_close->show();
}

void CLMHtmlEditorPane::SetLocation(std::shared_ptr<CLMBookLocation> section, const QString& title)
{
    show(std::move(section), 0, title);
}

void CLMHtmlEditorPane::SetNote(const CLMNote& note, const QString& title)
{
    show(std::make_shared<CLMBookLocation>(note.GetLocation()), note.GetId(), title);
}

void CLMHtmlEditorPane::show(Section section, std::int32_t note, const QString& title)
{
    const bool isSame = m_section && section && m_section->GetBookId() == section->GetBookId() &&
                        m_section->GetSection() == section->GetSection() && m_note == note;
    // A text that can't be stored stays in sight until it can.
    if (isSame || !m_editor->Store())
        return;
    m_title->setText(title);
    m_section = std::move(section);
    m_note = note;
    m_isWanted = true;
    if (isVisible())
        showStored();
}

void CLMHtmlEditorPane::showEvent(QShowEvent* event)
{
    QWidget::showEvent(event);
    showStored();
}

/// A pane that nobody sees doesn't read the note of each section that the reader comes by.
void CLMHtmlEditorPane::showStored()
{
    if (!std::exchange(m_isWanted, false))
        return;
    m_editor->SetEditable(m_section != nullptr);
    if (!m_section) {
        m_editor->GetEditing().ShowText("<p class=\"quiet\">" + tr("Choose an annotation to read or change it.") +
                                        "</p>");
        return;
    }
    m_editor->ShowText({.read =
                            [this, section = m_section, id = m_note] {
                                const std::optional<CLMNote> note = getStored(section, id);
                                return note && !note->GetText().empty() ? QString::fromStdString(note->GetText())
                                                                        : emptyNote();
                            },
                        .keep = [this, section = m_section,
                                 id = m_note](const QString& html, const QString& known,
                                              bool isWriting) { return keep(section, id, html, known, isWriting); }});
}

std::optional<CLMNote> CLMHtmlEditorPane::getStored(const Section& section, std::int32_t note) const
{
    if (!section)
        return {};
    return note ? m_notes.GetNote(note) : m_notes.GetSectionNotesAt(*section);
}

void CLMHtmlEditorPane::ShowNote(const std::string&)
{
    // What couldn't be stored yet is joined with it first.
    if (!m_isWanted && m_problem->isHidden())
        m_editor->GetEditing().RenewText();
}

void CLMHtmlEditorPane::ShowProblem(const QString& problem)
{
    const bool wasFailing = !m_problem->isHidden();
    m_problem->tell(problem.isEmpty() ? problem : tr("What you write here isn't stored yet.") + u' ' + problem);
    if (!problem.isEmpty())
        m_nextTry.start();
    else if (wasFailing && m_notes.IsOpen())
        m_editor->GetEditing().RenewText();
}

bool CLMHtmlEditorPane::keep(const Section& section, std::int32_t id, const QString& html, const QString& known,
                             bool isWriting)
{
    // The first note of a section goes without its number: it may have none yet, or one that can't be read now.
    CLMNote note = id ? getStored(section, id).value_or(CLMNote(*section)) : CLMNote(*section);
    note.SetText(html.toStdString());
    // The last letters may come when the pane is at another section, or there again.
    const CNoteEditor* const sender = section == m_section ? this : nullptr;
    if (!isWriting)
        return m_manager.SaveNoteText(note, sender, known.toStdString());
    m_manager.KeepNoteText(note, sender, known.toStdString());
    return true;
}
