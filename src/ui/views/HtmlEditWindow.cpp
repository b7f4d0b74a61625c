/*
 * Joins an HTML page and its editor bar in a dialog that ends with the text kept or dropped. The
 * constructor makes the page first, since the editor is built on it. The key that saves comes
 * through saveWanted to accept(), Escape goes to reject(), and reject() turns to accept() when the
 * reader wants to keep his changes.
 */
#include "views/HtmlEditWindow.h"

#include "kit/TaskDialog.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "views/Links.h"
#include "web/HtmlView.h"

#include <QMenu>
#include <QShortcut>
#include <QVBoxLayout>

using namespace lm;

namespace
{

constexpr QSize firstSize{960, 560}; // room for the whole bar

} // namespace

CLMHtmlEditWindow::CLMHtmlEditWindow(QWidget* parent)
    : CLMVistaDialog(parent)
    , m_page(new CLMHtmlView)
    , m_editor(new HtmlEditor(*m_page))
{
    setWindowTitle(tr("Editor"));
    body()->addWidget(m_editor);
    body()->addWidget(m_page, 1);
    addButton(tr("Save"), Accepted)->setDefault(true);
    addButton(tr("Cancel"), Rejected);
    resize(firstSize);

    connect(m_page, &CLMHtmlView::contextMenuRequested, this, [this](const QPoint& position) {
        QMenu menu;
        m_editor->FillMenu(menu);
        menu.exec(position);
    });
    connect(m_page, &CLMHtmlView::linkClicked, this, [](const QString& address) { OpenUrl(GetLinkTarget(address)); });

    connect(m_editor, &HtmlEditor::saveWanted, this, &CLMHtmlEditWindow::accept);
    new QShortcut(Qt::Key_Escape, this, [this] { reject(); }); // the page keeps the key from the dialog

    if (lm::MainWindow* const window = lm::MainWindow::get()) {
        const QAction* const copy = window->commands().action(copyPassageCommand);
        m_editor->addAction(copy->icon(), tr("Copy Passage(s)"), copy, &QAction::trigger)
            ->setEnabled(copy->isEnabled());
    }
    m_editor->SetEditable(true);
    SetHtml({});
    m_page->Navigate("lm://internal/html_editor.htm");
    m_page->setFocus();
}

void CLMHtmlEditWindow::accept()
{
    // False means that the reader has cancelled the question about a failed save, so the window
    // stays open with his text.
    if (!m_editor->CanClose())
        return;
    m_page->setFocus(); // in case it comes back, as the text can't be stored
    CLMVistaDialog::accept();
}

void CLMHtmlEditWindow::reject()
{
    // Comes before IsModified(), so that the question depends on how things stand after the
    // attempt to save.
    m_editor->Save();
    // An unchanged text counts as No and closes without a question. Cancel matches neither branch
    // below, and the window stays.
    const int choice =
        !m_editor->GetEditing().IsModified()
            ? idNo
            : ShowMessageTaskDialog(this, tr("Otherwise it stays as it was."), tr("Keep what you have changed?"),
                                    YesButton | NoButton | CancelButton, TaskIcon::warning);
    if (choice == idYes)
        accept();
    else if (choice == idNo)
        CLMVistaDialog::reject();
}
