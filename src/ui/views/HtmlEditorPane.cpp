#include "views/HtmlEditorPane.h"

#include "books/ContentFormat.h"
#include "core/Settings.h"
#include "kit/Icons.h"
#include "kit/Theme.h"
#include "web/HtmlView.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QMenu>
#include <QShortcut>
#include <QToolButton>
#include <QWebEngineSettings>

using namespace lm;

namespace
{

constexpr char editorPage[] = "lm://internal/html_editor.htm";

/// A new note begins in the face and the size in which the user reads books.
QString emptyNote()
{
    constexpr int sizes[] = {5, 4, 4, 3, 2, 1}; // the nearest ones, from the largest
    const int size = CLMSettings::Instance()->m_bookfontsize.m_value - CLMContentFormat::Huge;
    CLMContentFormat format;
    format.LoadFromSettings();
    return QStringLiteral("<p><font face=\"%1\" size=\"%2\"><br></font></p>")
        .arg(QString::fromStdString(format.GetFontFace()))
        .arg(sizes[std::clamp(size, 0, int(std::size(sizes)) - 1)]);
}

} // namespace

CLMHtmlEditorPane::CLMHtmlEditorPane(lmnotes::CNotesManager& notes)
    : m_notes(notes)
    , m_page(new CLMHtmlView)
    , m_editor(new HtmlEditor(*m_page, [this](const QString& html, bool isWriting) { return keep(html, isWriting); }))
    , m_title(new QLabel)
{
    // The reader may be on his way through the book.
    m_page->settings()->setAttribute(QWebEngineSettings::FocusOnNavigationEnabled, false);
    m_title->setFont(look::strong());
    m_title->setContentsMargins(look::gap, 0, look::gap, 0);
    auto* const close = new QToolButton;
    close->setIcon(icon("close"));
    close->setToolTip(tr("Close"));
    close->setAutoRaise(true);
    connect(close, &QToolButton::clicked, this, &CLMHtmlEditorPane::closeWanted);

    auto* const head = new QWidget;
    head->setObjectName("editorHead");
    auto* const row = new QHBoxLayout(head);
    row->setContentsMargins(0, 0, look::tight, 0);
    row->setSpacing(0);
    row->addWidget(m_title);
    row->addWidget(m_editor, 1);
    row->addWidget(close);
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(head);
    layout->addWidget(m_page, 1);
    setFocusProxy(m_page);

    connect(new QShortcut(Qt::Key_Escape, this, nullptr, nullptr, Qt::WidgetWithChildrenShortcut),
            &QShortcut::activated, this, &CLMHtmlEditorPane::left);
    connect(m_page, &CLMHtmlView::contextMenuRequested, this, [this](const QPoint& position) {
        auto* const menu = new QMenu(this);
        menu->setAttribute(Qt::WA_DeleteOnClose);
        m_editor->FillMenu(*menu);
        menu->popup(position);
    });
    m_page->Navigate(editorPage);
    m_notes.Register(this);
}

CLMHtmlEditorPane::~CLMHtmlEditorPane()
{
    m_editor->Save();
    m_notes.Unregister(this);
}

void CLMHtmlEditorPane::SetLocation(std::shared_ptr<CLMBookLocation> section, const QString& title)
{
    m_title->setText(title);
    if (m_section && section && m_section->GetBookId() == section->GetBookId() &&
        m_section->GetSection() == section->GetSection())
        return;
    m_editor->Save();
    m_section = std::move(section);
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
    if (m_section)
        ShowNote(m_notes.GetNoteText(*m_section));
}

/// What the reader is writing here is newer than what comes from elsewhere.
void CLMHtmlEditorPane::ShowNote(const std::string& html)
{
    if (!m_editor->GetEditing().IsModified())
        m_editor->ShowText(html.empty() ? emptyNote() : QString::fromStdString(html));
}

bool CLMHtmlEditorPane::keep(const QString& html, bool isWriting)
{
    if (!m_section)
        return true;
    if (!isWriting)
        return m_notes.SaveNoteText(*m_section, html.toStdString(), this);
    m_notes.KeepNoteText(*m_section, html.toStdString(), this);
    return true;
}
