#pragma once

#include "kit/VistaDialog.h"

#include <span>

class CLMAnnotationStore;
class CLMBookMark;
class QComboBox;
class QLineEdit;
class QPlainTextEdit;

/// Asks first. What he wrote about it stays where he presses Return by habit.
bool isDeletionWanted(QWidget* parent, const CLMBookMark& bookmark);

/// Asks for a bookmark's name, category and notes, or for the category of several. OK stores them.
class CLMBookmarkDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    /// The bookmark may be new. It and the store outlive the dialog.
    CLMBookmarkDialog(QWidget* parent, CLMAnnotationStore& store, CLMBookMark& bookmark);
    CLMBookmarkDialog(QWidget* parent, CLMAnnotationStore& store, std::span<CLMBookMark> bookmarks);

    /// Stays open when the bookmark can't be stored.
    void accept() override;
    /// Asks first when the notes would be lost.
    void reject() override;

protected:
    /// Enter takes a category that was completed, and the dialog with it.
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    void AddTexts(const CLMBookMark& bookmark);
    std::int32_t GetCategoryId();

    CLMAnnotationStore& m_store;
    std::span<CLMBookMark> m_bookmarks;
    QComboBox* m_category;
    QLineEdit* m_name = nullptr; ///< these two only for a single one
    QPlainTextEdit* m_notes = nullptr;
};
