#pragma once

#include "core/Settings.h"
#include "kit/VistaDialog.h"

class CLMCheckListBox;
namespace LMLibrary
{
class CLibrary;
}

namespace lm
{
/// Of those that are ticked. Columns and copied passages stand as they were chosen.
enum class ChosenOrder { byName, asChosen };
/// Those that are ticked come first, then the others by name.
void listBooks(CLMCheckListBox& list, const LMBookSelect::BookList& books, LMLibrary::CLibrary& library,
               ChosenOrder order);
} // namespace lm

/// Ticks the books that a view shows, in a list that the settings keep.
class CLMBookChoiceDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    CLMBookChoiceDialog(QWidget* parent, const QString& title, LMLibrary::CLibrary& library,
                        const LMBookSelect::BookList& books, lm::ChosenOrder order);

    /// All books of the list in their order, ticked as the user left them.
    LMBookSelect::BookList GetBooks() const;

private:
    CLMCheckListBox* m_list;
    LMBookSelect::BookList m_books;
};

/// The Bibles of the parallel view. False when the user cancels.
bool ShowSelectParallelBiblesDialog(QWidget* parent);
/// The tabs of the commentary pane.
bool ShowSelectCommentariesDialog(QWidget* parent);
