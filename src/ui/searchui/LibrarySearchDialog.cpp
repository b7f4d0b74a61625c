/*
 * Lets the reader search the library by title, then open a found book or show it in the library
 * pane. accept() doesn't close the dialog: it searches, updates the title history and lets
 * ShowFound() fill the list. Opening and going to a book end in done(), which closes the dialog
 * before it acts. Any edit of the fields makes Search the default button again, while a successful
 * search hands that role to Open Book. The settings are saved only when the dialog ends with a
 * chosen book.
 */
#include "searchui/LibrarySearchDialog.h"

#include "base/RecordArchive.h"
#include "core/AppPaths.h"
#include "core/UserArchive.h"
#include "kit/HistoryBox.h"
#include "kit/ProblemLine.h"
#include "kit/ReportTable.h"
#include "kit/TaskDialog.h"
#include "libraryui/BookNames.h"
#include "libraryui/LibMan.h"
#include "shell/OpenDocument.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QHeaderView>
#include <QLineEdit>
#include <QPushButton>

using namespace lm;

namespace
{

constexpr int helpTopic = 213;
// This and the next are results for done(), next to Accepted and Rejected, and tell it what to do
// with the chosen book.
constexpr int opened = 1040;
constexpr int selected = 1045;
// As data of the category box this means no limit; accept() turns it into an empty optional.
constexpr int anyCategory = 13;
constexpr qsizetype historyLength = 20;
constexpr int resultsHeight = 240;

/// What the dialog keeps, by the names that it has in the file.
struct Options {
    bool m_iCaseSensitive = false;
    bool m_iWholeWord = false;
    // Latest title first, as accept() puts each one on top.
    std::vector<QString> m_cTextHistory;
    QString m_cDefText;
    int m_iComboCategory = anyCategory;
    LM_RECORD(m_iCaseSensitive, m_iWholeWord, m_cTextHistory, m_cDefText, m_iComboCategory)
};

std::string entryName()
{
    return MakeUserArchiveName(CLMAppPaths::GetSettingsFolder(), QStringLiteral("search.library.dialog.xml"));
}

QString nameOf(std::int32_t category)
{
    return CLMLibraryLocation::CategoryName(static_cast<_EBookCategory>(category));
}

} // namespace

CLMSearchLibraryDlg::CLMSearchLibraryDlg(QWidget* parent, CLMLibMan& library)
    : CLMVistaDialog(parent)
    , m_library(library)
    , m_results(new ReportTable({tr("Book name"), tr("Category")}))
{
    setWindowTitle(tr("Search Library"));
    SetMainInstruction(tr("Search Library"));
    SetMainIcon(QStringLiteral("find-book"));
    body()->addWidget(MakeOptions());
    m_results->setSelectionMode(QAbstractItemView::SingleSelection);
    m_results->setTextElideMode(Qt::ElideMiddle); // as in the library pane: long titles may differ at their ends
    m_results->setMinimumHeight(resultsHeight);
    m_results->header()->setStretchLastSection(false);
    m_results->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    m_results->header()->setSectionResizeMode(1, QHeaderView::ResizeToContents);
    m_results->hide();
    body()->addWidget(m_results, 1);

    m_search = addButton(tr("Search"), Accepted);
    m_open = addButton(tr("&Open Book"), opened);
    m_goTo = addButton(tr("&Go to"), selected);
    m_open->setEnabled(false);
    m_goTo->setEnabled(false);
    addButton(tr("Cancel"), Rejected);
    setHelpTopic(helpTopic);
    connect(m_results, &QTreeView::doubleClicked, this, [this] { done(opened); });
    connect(m_results->selectionModel(), &QItemSelectionModel::currentChanged, this, [this](const QModelIndex& row) {
        m_open->setEnabled(row.isValid()); // he may have typed a name that none of them has
        m_goTo->setEnabled(row.isValid());
    });

    // The buttons must exist by now: setting the fields can run OfferSearch(), which uses
    // m_search. The direct call after it makes Search the default even if no field changed.
    Restore();
    OfferSearch();
    m_title->setFocus();
    // Typing then replaces the title of the last search.
    m_title->lineEdit()->selectAll();
}

QWidget* CLMSearchLibraryDlg::MakeOptions()
{
    m_title = new HistoryBox;
    m_title->setMinimumContentsLength(40);
    m_problem = new ProblemLine;
    m_category = new QComboBox;
    const std::vector<LMLibrary::BookPtr> online = m_library.FindBooksByTitle({}, false, false, ebcOnlineBooks);
    // Online books are offered as a category only if the library has some. The loop relies on
    // ebcOtherBooks and ebcParallelBooks being the ends of the enumeration.
    for (std::int32_t category = ebcOtherBooks; category <= ebcParallelBooks; ++category)
        if (category != ebcOnlineBooks || !online.empty())
            m_category->addItem(nameOf(category), category);
    // Sorting comes before the insertion, so "Any category" stays on top. After it the index says
    // nothing about the category, which is why each item carries it as data.
    m_category->model()->sort(0);
    m_category->insertItem(0, tr("Any category"), anyCategory);
    m_matchCase = new QCheckBox(tr("Match &Case"));
    m_wholeWord = new QCheckBox(tr("Search for &whole word"));

    auto* const options = new CLMVistaChildDialog;
    options->form()->addRow(tr("&Title:"), m_title);
    options->form()->addRow(QString(), m_problem);
    options->form()->addRow(tr("C&ategory:"), m_category);
    options->form()->addRow(QString(), m_matchCase);
    options->form()->addRow(QString(), m_wholeWord);
    // Connected only after the boxes are filled, because adding the first category changes the
    // index, and OfferSearch() would then use m_search before it is set.
    connect(m_title, &QComboBox::editTextChanged, this, &CLMSearchLibraryDlg::OfferSearch);
    connect(m_category, &QComboBox::currentIndexChanged, this, &CLMSearchLibraryDlg::OfferSearch);
    connect(m_matchCase, &QCheckBox::toggled, this, &CLMSearchLibraryDlg::OfferSearch);
    connect(m_wholeWord, &QCheckBox::toggled, this, &CLMSearchLibraryDlg::OfferSearch);
    return options;
}

// --- What it keeps

void CLMSearchLibraryDlg::Restore()
{
    Options options;
    // Without a stored entry the defaults of Options stand.
    if (const auto text = ReadUserArchiveText(entryName()))
        readRecord(*text, "settings", options);
    for (const QString& title : options.m_cTextHistory)
        m_title->addItem(title);
    m_title->setEditText(options.m_cDefText);
    // A stored category may not be on offer now, such as online books when there are none;
    // findData() then gives -1 and "Any category" at index 0 is chosen.
    m_category->setCurrentIndex(std::max(m_category->findData(options.m_iComboCategory), 0));
    m_matchCase->setChecked(options.m_iCaseSensitive);
    m_wholeWord->setChecked(options.m_iWholeWord);
}

void CLMSearchLibraryDlg::Save() const
{
    Options options{.m_iCaseSensitive = m_matchCase->isChecked(),
                    .m_iWholeWord = m_wholeWord->isChecked(),
                    .m_cTextHistory = {},
                    .m_cDefText = m_title->currentText(),
                    .m_iComboCategory = m_category->currentData().toInt()};
    for (int i = 0; i < m_title->count(); ++i)
        options.m_cTextHistory.push_back(m_title->itemText(i));
    // Being a named object, it lives until the end of the function and so beyond the write.
    const StoredSoon soon;
    WriteUserArchiveEntry(entryName(), writeRecord("settings", options).toStdString());
}

// --- Searching

/// Enter searches until there is something to open.
void CLMSearchLibraryDlg::OfferSearch()
{
    // A message about the last search no longer fits once a field has changed.
    m_problem->tell({});
    m_search->setDefault(true);
}

void CLMSearchLibraryDlg::accept()
{
    const QString title = m_title->currentText().trimmed();
    const int category = m_category->currentData().toInt();
    m_found = m_library.FindBooksByTitle(
        title, m_matchCase->isChecked(), m_wholeWord->isChecked(),
        category == anyCategory ? std::nullopt : std::optional(static_cast<_EBookCategory>(category)));
    // An empty title is searched for too, but it isn't put into the history.
    if (!title.isEmpty()) {
        // Compares whole titles with their case, so "Acts" and "acts" are two entries. Removing
        // the old entry first moves a repeated title to the top instead of listing it twice.
        if (const int known = m_title->findText(title, Qt::MatchFixedString | Qt::MatchCaseSensitive); known >= 0)
            m_title->removeItem(known);
        m_title->insertItem(0, title);
        // Removing and inserting items may alter the edited text. Setting it can run
        // OfferSearch(), which makes Search the default, so ShowFound() has to come later to give
        // that role to Open Book.
        m_title->setEditText(title);
        // Cuts the list at its end, where the oldest titles are: a twenty-first entry drops out.
        m_title->setMaxCount(historyLength);
    }
    ShowFound();
}

void CLMSearchLibraryDlg::ShowFound()
{
    m_results->clear();
    const std::vector<QString> names = listedNames(m_found);
    for (std::size_t i = 0; i < m_found.size(); ++i)
        m_results->addRow({names[i], nameOf(m_found[i]->CATEGORY)}, int(i));
    const bool hasFound = !m_found.empty();
    m_results->setVisible(hasFound);
    m_open->setEnabled(hasFound);
    m_goTo->setEnabled(hasFound);
    if (hasFound) {
        m_results->setCurrentIndex(m_results->model()->index(0, 0));
        m_results->setFocus();
        // Enter now opens the first book, unless the reader moves to another or edits a field.
        m_open->setDefault(true);
    } else {
        m_problem->tell(GetTaskDialogContent(QStringLiteral("LibrarySearchNotFound")));
        m_title->setFocus();
    }
    partsChanged();
}

LMLibrary::BookPtr CLMSearchLibraryDlg::GetSelectedBook() const
{
    const QVariant row = m_results->currentData();
    // Without a current row there is no data and the result is null.
    return row.isNull() ? nullptr : m_found[row.toInt()];
}

void CLMSearchLibraryDlg::done(int result)
{
    // The book is looked up and the settings are saved while the dialog is still open. Cancelling,
    // or having no row chosen, gives null, and then nothing is saved or opened.
    const LMLibrary::BookPtr book = result == opened || result == selected ? GetSelectedBook() : nullptr;
    if (book)
        Save();
    CLMVistaDialog::done(result);
    // Comes after the dialog is closed, so the focus can go to the book or to the library pane.
    if (book && result == opened)
        OpenBookById(book->BOOKID);
    else if (book && m_library.SelectBook(book->BOOKID))
        m_library.setFocus(); // for Enter, Delete and the arrow keys
}
