#pragma once

#include "kit/VistaDialog.h"
#include "views/HtmlEditor.h"

/// Edits one text in a window of its own: "Save" ends it with QDialog::Accepted, and GetHtml() is what the text has
/// become.
class CLMHtmlEditWindow : public CLMVistaDialog
{
    Q_OBJECT

public:
    explicit CLMHtmlEditWindow(QWidget* parent = nullptr);

    void SetTitle(const QString& title) { setWindowTitle(title); }
    void SetHtml(const QString& html) { m_editor->GetEditing().ShowText(html); }
    QString GetHtml() const { return m_editor->GetEditing().GetHtml(); }
    /// The book that links are made for.
    void SetBook(CLMBookPtr book) { m_editor->SetBook(std::move(book)); }

    void accept() override;
    /// Asks first when the text has changed.
    void reject() override;

private:
    CLMHtmlView* m_page;
    lm::HtmlEditor* m_editor;
};
