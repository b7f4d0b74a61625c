/*
 * Builds two settings pages about books, both working directly on the shared settings object. The
 * first offers one default book for each kind and writes the chosen ID to the setting that a
 * pointer to member names. The second completes the stored selections, then shows each as a list
 * of tick boxes whose changes go back to the matching entry. A kind or selection without books
 * gets no control at all.
 */
#include "studytools/BooksPages.h"

#include "books/BookSelection.h"
#include "books/DefaultBooks.h"
#include "core/GlobalObjects.h"
#include "kit/CheckListBox.h"
#include "libraryui/BookChoiceDialog.h"
#include "libraryui/BookNames.h"

#include <QFormLayout>

using namespace lm;

namespace
{

LMLibrary::CLibrary& library()
{
    return *LM::services().m_library;
}

std::vector<std::int32_t> idsOf(_EBookCategory category)
{
    std::vector<std::int32_t> ids;
    for (const LMLibrary::BookPtr& book : library().FindBooksByCategory(category))
        ids.push_back(book->BOOKID);
    return ids;
}

// An ID of 0 stands for no book, so a missing default needs no special case in the callers.
std::int32_t idOf(const LMLibrary::BookPtr& book)
{
    return book ? book->BOOKID : 0;
}

} // namespace

CLMSettingsDialogDefaultBooks::CLMSettingsDialogDefaultBooks()
    : SettingsPage(tr("Default Books"), "book")
{
    LMLibrary::CLibrary& books = library();
    addGroup(tr("These books open first"), tr("Links, searches and look-ups go to them where no other book is named."));
    addBook(tr("&Bible:"), idsOf(ebcBibles), &CLMSettings::m_masterBible, idOf(FindDefaultBible(books)));
    addBook(tr("&Dictionary:"), idsOf(ebcDictionaries), &CLMSettings::m_masterDictionary,
            idOf(FindDefaultDictionary(books)));
    addBook(tr("&Topics:"), GetTopicalBookIds(books), &CLMSettings::m_masterTopical,
            idOf(FindDefaultTopicalBook(books)));
    addBook(tr("&Greek words:"), GetGreekStrongDictionaryIds(books), &CLMSettings::m_masterGreekStrong,
            idOf(FindDefaultGreekStrongDictionary(books)));
    addBook(tr("&Hebrew words:"), GetHebrewStrongDictionaryIds(books), &CLMSettings::m_masterHebrewStrong,
            idOf(FindDefaultHebrewStrongDictionary(books)));
}

// The pointer to member lets one method serve all five defaults.
void CLMSettingsDialogDefaultBooks::addBook(const QString& label, const std::vector<std::int32_t>& books,
                                            CLMSetting<std::int32_t> CLMSettings::*setting, std::int32_t current)
{
    std::vector<LMLibrary::BookPtr> present;
    // IDs that the library cannot find are dropped, so only books that are present reach the
    // choice.
    for (const std::int32_t id : books)
        if (const LMLibrary::BookPtr book = library().FindBook(id))
            present.push_back(book);
    std::vector<Choice> choices;
    for (const NamedBook& book : listByName(present))
        choices.push_back({book.name, int(book.id)});
    // The pointer to member is captured by value, because the handler runs long after this method
    // has returned.
    if (!choices.empty())
        addChoice(label, choices, current, [setting](int book) { (*CLMSettings::Instance()).*setting = book; });
}

ShownBooksPage::ShownBooksPage()
    : SettingsPage(tr("Compared Books"), "parallel")
{
    using LMBookSelect::CLMBookSettings;
    CLMBookSettings& settings = CLMSettings::Instance()->m_booksettings;
    // Only an empty selection is set up from scratch, so one that has entries keeps its ticks.
    // These checks stand before the merging, since emptiness is their only sign that nothing was
    // set up.
    if (settings.m_refbibles.empty())
        InitBibleSelection(settings, library());
    if (settings.m_dictionaries.empty())
        InitDictionarySelection(settings, library());
    if (settings.m_commentaries.empty())
        InitCommentarySelection(settings, library());
    if (settings.m_passagebibles.empty())
        InitSecondBibleSelection(settings, library());
    for (const _EBookCategory category : {ebcBibles, ebcDictionaries, ebcCommentaries})
        MergeCatalogue(settings, library(), category);
    // Copying keeps the ticked ones only.
    LMBookSelect::AppendNewBooksToSelection(settings.m_passagebibles, library(), ebcBibles);

    addList(tr("Bibles"), tr("Shown by Quick Information for a verse."), &CLMBookSettings::m_refbibles);
    addList(tr("Dictionaries"), tr("Shown by Quick Information for a word."), &CLMBookSettings::m_dictionaries);
    addList(tr("Commentaries"), tr("The tabs of the commentary pane."), &CLMBookSettings::m_commentaries);
    addList(tr("Copied passages"), tr("Offered as a list of Bibles when a passage is copied or sent."),
            &CLMBookSettings::m_passagebibles);
}

void ShownBooksPage::addList(const QString& heading, const QString& explanation,
                             LMBookSelect::BookList LMBookSelect::CLMBookSettings::*list)
{
    auto* const books = new CLMCheckListBox;
    books->SetCheckedByBoxOnly(); // among hundreds one clicks into the list, and types a name
    // Copied passages keep the order of the selection; the other lists are sorted by name.
    const bool isCopied = list == &LMBookSelect::CLMBookSettings::m_passagebibles;
    listBooks(*books, CLMSettings::Instance()->m_booksettings.*list, library(),
              isCopied ? ChosenOrder::asChosen : ChosenOrder::byName);
    // The list has no parent until it is added to the form, so it has to be deleted by hand here.
    // Leaving before addGroup() also avoids a heading with nothing below it.
    if (!books->count()) {
        delete books;
        return;
    }
    addGroup(heading, explanation);
    books->setAccessibleName(heading);
    // At most five rows show: 3 books give a height of three rows, 40 books one of five, with the
    // rest reached by scrolling. The height of row 0 exists only because empty lists have left
    // above.
    books->setFixedHeight(std::min(books->count(), 5) * (books->sizeHintForRow(0) + 1) + 2 * books->frameWidth());
    form()->addRow(books);
    // Connected after the list is filled, so that filling it does not count as a change by the
    // user.
    connect(books, &QListWidget::itemChanged, this, [this, list](const QListWidgetItem* item) {
        change([&] {
            // The entry is found by the book ID kept in the item and not by row, because a list
            // sorted by name need not match the order in the settings. The binding is a reference,
            // so the tick is written into the settings themselves.
            for (auto& [id, isTicked] : CLMSettings::Instance()->m_booksettings.*list)
                if (id == item->data(Qt::UserRole).toInt())
                    isTicked = item->checkState() == Qt::Checked;
        });
    });
}
