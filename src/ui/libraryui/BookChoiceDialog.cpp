/*
 * Lets the user tick books in a list and carries the result back to the settings, for parallel
 * Bibles and for commentaries. Each function prepares a list of ids with ticks, runs the dialog on
 * it and stores the outcome after OK. listBooks turns ids into named rows, and GetBooks turns the
 * rows back into ids with ticks. Ids that the library doesn't know get no row but stay in the
 * list.
 */
#include "libraryui/BookChoiceDialog.h"

#include "books/BookSelection.h"
#include "core/GlobalObjects.h"
#include "kit/CheckListBox.h"
#include "libraryui/BookNames.h"
#include "shell/Document.h"
#include "shell/OpenDocument.h"

#include <QPushButton>

#include <ranges>

using namespace LMBookSelect;

namespace
{

/// As many fit beside each other on any screen.
constexpr std::size_t proposedBibles = 3;

LMLibrary::CLibrary& library()
{
    return *LM::services().m_library;
}

} // namespace

void lm::listBooks(CLMCheckListBox& list, const BookList& books, LMLibrary::CLibrary& library, ChosenOrder order)
{
    // What is gone stays in the settings, for the day when it is back.
    std::vector<LMLibrary::BookPtr> present;
    for (const auto& [id, isTicked] : books)
        if (const LMLibrary::BookPtr book = library.FindBook(id))
            present.push_back(book);
    std::vector<NamedBook> named = listByName(present);
    // The place among the ticked, or the size of the list for the others. With 5 ticked, 7 not and
    // 9 ticked, the ranks are 0, 3 and 2, so asChosen lists 5, 9, 7.
    const auto rank = [&](const NamedBook& book) {
        return std::ranges::find(books, std::pair(std::int32_t(book.id), true)) - books.begin();
    };
    const auto isTicked = [&](const NamedBook& book) { return rank(book) < std::ssize(books); };
    // Both ways are stable and start from names in order, so the unticked books stay sorted by
    // name.
    if (order == ChosenOrder::asChosen)
        std::ranges::stable_sort(named, {}, rank);
    else
        std::ranges::stable_partition(named, isTicked);
    // The id travels with the row, where GetBooks reads it back to find the entry.
    for (const NamedBook& book : named)
        list.addCheckItem(book.name, isTicked(book), int(book.id));
}

CLMBookChoiceDialog::CLMBookChoiceDialog(QWidget* parent, const QString& title, LMLibrary::CLibrary& library,
                                         const BookList& books, lm::ChosenOrder order)
    : CLMVistaDialog(parent)
    , m_list(new CLMCheckListBox)
    , m_books(books)
{
    setWindowTitle(title);
    SetMainInstruction(title);
    SetMainIcon(QStringLiteral("parallel"));
    lm::listBooks(*m_list, books, library, order);
    m_list->setMinimumSize(380, 260);
    m_list->setCurrentRow(0);
    body()->addWidget(m_list, 1);
    QPushButton* const ok = addOkCancel();
    const auto update = [this, ok] {
        // OK can't be pressed while no entry is ticked.
        ok->setEnabled(std::ranges::any_of(GetBooks(), &LMBookSelect::BookList::value_type::second));
    };
    connect(m_list, &QListWidget::itemChanged, ok, update);
    // Calls the lambda, not QWidget::update. The signal was connected after the list was filled,
    // so the first state of the button is set here.
    update();
    m_list->setFocus();
}

BookList CLMBookChoiceDialog::GetBooks() const
{
    // Starts from the full list, so an id without a row keeps its place and its tick.
    BookList books = m_books;
    for (int row = 0; row < m_list->count(); ++row) {
        const QListWidgetItem* const item = m_list->item(row);
        const auto book = std::find_if(books.begin(), books.end(), [&](const auto& entry) {
            return entry.first == item->data(Qt::UserRole).toInt();
        });
        // Rows are made from m_books alone, so the search above finds an entry for each of them.
        book->second = item->checkState() == Qt::Checked;
    }
    return books;
}

bool ShowSelectParallelBiblesDialog(QWidget* parent)
{
    CLMSettings& settings = *CLMSettings::Instance();
    std::vector<std::int32_t>& shown = settings.m_parallel.m_TranslationList;
    BookList books;
    for (const std::int32_t book : shown)
        books.emplace_back(book, true);
    std::vector<LMLibrary::BookPtr> others = library().FindBooksByCategory(ebcBibles);
    // The open Bible moves to the front, so it is among those proposed below.
    if (const CLMDocBase* const read = GetActiveDocument()) // he wants to see others beside it
        std::ranges::stable_partition(others, [&](const auto& book) { return read->GetBookId() == book->BOOKID; });
    // Proposals are made just when none are chosen yet. Of 4, 8, 15 and 16, with 15 open, these
    // are 15, 4 and 8.
    for (const LMLibrary::BookPtr& book : others | std::views::take(books.empty() ? proposedBibles : 0))
        books.emplace_back(book->BOOKID, true);
    // Without this a Bible that is already ticked would come in a second time, unticked.
    std::erase_if(others, [&](const LMLibrary::BookPtr& book) {
        return std::ranges::count(books, std::pair(std::int32_t(book->BOOKID), true)) > 0;
    });
    for (const lm::NamedBook& book : lm::listByName(others)) // so that the columns stand as in the list
        books.emplace_back(book.id, false);
    CLMBookChoiceDialog dialog(parent, QObject::tr("Parallel Bibles Translation Selection"), library(), books,
                               lm::ChosenOrder::asChosen);
    dialog.setHelpTopic(1509);
    if (dialog.exec() != QDialog::Accepted)
        return false;
    // Reached after OK alone; shown refers to the settings themselves, so cancelling must return
    // before this.
    shown.clear();
    for (const auto& [book, isTicked] : GetSelectedEntries(dialog.GetBooks()))
        shown.push_back(book);
    return true;
}

bool ShowSelectCommentariesDialog(QWidget* parent)
{
    CLMBookSettings& settings = CLMSettings::Instance()->m_booksettings;
    // This and the merge run before the dialog, and cancelling doesn't undo them.
    if (settings.m_commentaries.empty())
        InitCommentarySelection(settings, library());
    MergeCatalogue(settings, library(), ebcCommentaries);
    CLMBookChoiceDialog dialog(parent, QObject::tr("Select Commentaries"), library(), settings.m_commentaries,
                               lm::ChosenOrder::byName);
    if (dialog.exec() != QDialog::Accepted)
        return false;
    // Keeps the unticked entries as well, unlike the Bibles, where the chosen ids alone are
    // stored.
    settings.m_commentaries = dialog.GetBooks();
    return true;
}
