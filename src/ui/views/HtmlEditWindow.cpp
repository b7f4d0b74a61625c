#include "views/HtmlEditWindow.h"

#include "kit/Theme.h"
#include "web/HtmlView.h"

#include <QDialogButtonBox>
#include <QVBoxLayout>

using namespace lm;

namespace
{

constexpr QSize firstSize{720, 480};

} // namespace

CLMHtmlEditWindow::CLMHtmlEditWindow(QWidget* parent)
    : QDialog(parent)
    , m_page(new CLMHtmlView)
    , m_editor(new HtmlEditor(*m_page, [this](const QString& html, bool) {
        m_html = html;
        return true;
    }))
{
    setWindowTitle(tr("Editor"));
    auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Save | QDialogButtonBox::Cancel);
    buttons->setContentsMargins(look::margin, look::gap, look::margin, look::margin);
    connect(buttons, &QDialogButtonBox::accepted, this, [this] {
        m_editor->Save();
        accept();
    });
    connect(buttons, &QDialogButtonBox::rejected, this, &CLMHtmlEditWindow::reject);
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(m_editor);
    layout->addWidget(m_page, 1);
    layout->addWidget(buttons);

    m_editor->SetEditable(true);
    m_page->Navigate("lm://internal/html_editor.htm");
    m_page->setFocus();
    resize(firstSize);
}

void CLMHtmlEditWindow::SetHtml(const QString& html)
{
    m_html = html;
    m_editor->ShowText(html);
}
