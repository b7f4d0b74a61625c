#pragma once

#include "kit/VistaDialog.h"

class CLMAnnotationStore;
class CLMBookMark;
class QComboBox;
class QLineEdit;
class QPlainTextEdit;

/// Asks for a bookmark's name, category and notes. OK stores it.
class CLMBookmarkDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    /// The bookmark may be new. It and the store outlive the dialog.
    CLMBookmarkDialog(QWidget* parent, CLMAnnotationStore& store, CLMBookMark& bookmark);

    /// Stays open when the bookmark can't be stored.
    void accept() override;

private:
    std::int32_t GetCategoryId();

    CLMAnnotationStore& m_store;
    CLMBookMark& m_bookmark;
    QLineEdit* m_name;
    QComboBox* m_category;
    QPlainTextEdit* m_notes;
};
