#pragma once

#include "kit/VistaDialog.h"
#include "library/Library.h"

#include <optional>

class CLMKeyboardInput;
class QComboBox;
class QLineEdit;
class QTreeView;
class QPushButton;
namespace lm
{
class WordListModel;
struct SearchServices;
} // namespace lm

/// The words that a book has, to be chosen for a query.
class CLMWordListDialog : public CLMDialogPanel
{
    Q_OBJECT

public:
    /// Offers the words of one book, when there is one; else the reader chooses the book.
    CLMWordListDialog(const lm::SearchServices& services, CLMKeyboardInput& input, const LMLibrary::BookPtr& only = {},
                      QWidget* parent = nullptr);

    /// Where the book has words of it.
    void ChooseLanguage(int language);

signals:
    void wordTaken(lm::BookId from);

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    void FillBooks(const LMLibrary::BookPtr& only);
    void ShowLanguages();
    void ShowWords();
    void FindStart(const QString& typed);
    void InsertWord();

    const lm::SearchServices& m_services;
    CLMKeyboardInput& m_input;
    QComboBox* m_book;
    QComboBox* m_language;
    QLineEdit* m_start;
    lm::WordListModel* m_words;
    QTreeView* m_list;
    QPushButton* m_insert;
};
