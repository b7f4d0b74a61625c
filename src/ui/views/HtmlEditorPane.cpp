#include "views/HtmlEditorPane.h"

#include "books/BookCache.h"
#include "books/ContentFormat.h"
#include "core/GlobalObjects.h"
#include "core/LetterSizes.h"
#include "core/Settings.h"
#include "kit/Icons.h"
#include "kit/PartNames.h"
#include "kit/ScreenReader.h"
#include "kit/Theme.h"
#include "kit/WholeText.h"
#include "markup/NoteLetters.h"
#include "shell/CommandIds.h"
#include "views/Menus.h"
#include "web/HtmlView.h"
#include "words/HtmlWords.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QLabel>
#include <QMenu>
#include <QToolButton>
#include <QWebEngineSettings>

using namespace lm;

namespace
{

constexpr char editorPage[] = "lm://internal/html_editor.htm";
constexpr int titleLetters = 32;

/// A new note begins in the face and the size in which the user reads books.
QString emptyNote()
{
    CLMContentFormat format;
    format.LoadFromSettings();
    return QStringLiteral("<p><font face=\"%1\" size=\"%2\"><br></font></p>")
        .arg(QString::fromStdString(format.GetFontFace()))
        .arg(htmlSize(CLMSettings::Instance()->m_bookfontsize));
}

} // namespace

CLMHtmlEditorPane::CLMHtmlEditorPane(lmnotes::CNotesManager& manager, const CLMAnnotationStore& notes)
    : m_manager(manager)
    , m_notes(notes)
    , m_page(new CLMHtmlView)
    , m_editor(new HtmlEditor(*m_page))
    , m_close(new QToolButton)
    , m_title(new QLabel)
{
    // The reader may be on his way through the book.
    m_page->settings()->setAttribute(QWebEngineSettings::FocusOnNavigationEnabled, false);
    m_title->setTextFormat(Qt::PlainText);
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
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(head);
    layout->addWidget(m_editor->GetProblemLine());
    layout->addWidget(m_page, 1);
    setFocusProxy(m_page);

    connect(m_page, &CLMHtmlView::contextMenuRequested, this, [this](const QPoint& position) {
        auto* const menu = new QMenu(this);
        menu->setAttribute(Qt::WA_DeleteOnClose);
        m_editor->FillMenu(*menu);
        addCommands(*menu, {0, sendDocumentCommand, 0, printPreviewCommand, printCommand});
        menu->popup(position);
    });
    m_page->Navigate(editorPage);
    m_manager.Register(this);
    nameParts(*this);
}

CLMHtmlEditorPane::~CLMHtmlEditorPane()
{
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
    const std::optional<CLMNote> first = m_notes.GetSectionNotesAt(note.GetLocation());
    const bool isFirst = first && first->GetId() == note.GetId();
    show(std::make_shared<CLMBookLocation>(note.GetLocation()), isFirst ? 0 : note.GetId(), title);
}

void CLMHtmlEditorPane::show(Section section, std::int32_t note, const QString& title)
{
    const bool isSame = m_section && section && m_section->GetBookId() == section->GetBookId() &&
                        m_section->GetSection() == section->GetSection() && m_note == note;
    if (isSame)
        return name(title);
    m_editor->GetEditing().StoreLate();
    name(title);
    m_section = std::move(section);
    m_note = note;
    m_isWanted = true;
    if (isVisible())
        showStored();
}

void CLMHtmlEditorPane::name(const QString& title)
{
    const QString heard = tr("Annotation") + u' ' + title; // readers who only hear it know it from the text above
    if (heard == windowTitle())
        return;
    // A long one would leave no room for the tools beside it, nor for the contents of the book.
    const QFontMetrics letters = m_title->fontMetrics();
    m_title->setText(letters.elidedText(title, Qt::ElideRight, titleLetters * letters.averageCharWidth()));
    m_title->setToolTip(m_title->text() == title ? QString() : plainTip(title));
    setWindowTitle(heard);
    m_page->DescribePage();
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
    const std::optional<CLMNote> stored = m_note ? m_notes.GetNote(m_note) : m_notes.GetSectionNotesAt(*m_section);
    if (isAncestorOf(QApplication::focusWidget())) // from now on one writes there
        say(stored ? windowTitle() + ": " + HtmlToPlainText(QString::fromStdString(stored->GetText()))
                   : tr("%1, blank").arg(windowTitle()));
    const auto note = std::make_shared<CLMNote>(stored.value_or(CLMNote(*m_section)));
    // The next printing may have another section of this number.
    const std::string printing = LM::services().m_bookCache->GetPrinting(m_section->GetBookId());
    m_editor->ShowText({.name = QString("note %1 %2 %3 %4")
                                    .arg(std::int32_t(m_section->GetBookId()))
                                    .arg(m_section->GetSection())
                                    .arg(m_note)
                                    .arg(printing.c_str()),
                        .title = windowTitle(),
                        .blank = emptyNote,
                        .read =
                            [&notes = m_notes, note] {
                                const std::optional<CLMNote> stored = notes.FindAgain(*note);
                                return stored ? QString::fromStdString(stored->GetText()) : QString();
                            },
                        .keep =
                            [&manager = m_manager, note](QString& html, const QString& known, bool isWriting) {
                                note->SetText(html.toStdString());
                                const QString problem = manager.SaveNoteText(*note, known.toStdString(), isWriting);
                                html = QString::fromStdString(note->GetText());
                                return problem;
                            }});
    fitLetters();
}

/// An empty note has the face in which its first letters will be.
void CLMHtmlEditorPane::TakeNewStyles()
{
    m_page->TakeNewStyles();
    m_editor->GetEditing().RenewText();
    fitLetters();
}

/// Who wants larger letters now has them in older notes, too, and what he made larger there still is. The engine does
/// this for the sizes of HTML, and what is stored stays as it is.
void CLMHtmlEditorPane::fitLetters()
{
    constexpr int usual = 16;
    const int wanted = htmlPixels(htmlSize(CLMSettings::Instance()->m_bookfontsize));
    const int begun = htmlPixels(begunSize(m_editor->GetEditing().GetHtml().toStdString()));
    m_page->settings()->setFontSize(QWebEngineSettings::DefaultFontSize, wanted * usual / begun);
}

void CLMHtmlEditorPane::ShowNote(const std::string&)
{
    if (!m_isWanted)
        m_editor->GetEditing().RenewText();
}
