/*
 * Builds and checks the two dialogs in which a parallel book is named, given a kind and filled
 * with books. The constructor lays out the form and lists the Bibles unticked; the edit dialog
 * then puts the stored book's values over these defaults through Fill. From there SetKind keeps
 * the list's tick mode in step with the kind. Save leads to accept, which closes the dialog once
 * both the name and the selection pass their checks. The caller reads the result through the
 * getters, while the library is used here for looking books up.
 */
#include "libraryui/ownbooks/ParallelBookDialog.h"

#include "kit/CheckListBox.h"
#include "kit/ProblemLine.h"
#include "kit/TaskDialog.h"
#include "library/Library.h"
#include "libraryui/BookNames.h"
#include "libraryui/ownbooks/ItemDialogs.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLineEdit>

#include <set>

using namespace lm;

// A value without a case of its own, ParallelBibles among them, gets the name "Parallel Bibles".
// The texts are translated in the context of CLMNewParallelBookAlt, as this function has no class
// of its own.
QString GetParallelBookKindName(_ParallelBookType kind)
{
    switch (kind) {
    case ParallelGospels:
        return CLMNewParallelBookAlt::tr("Parallel Gospels");
    case ParallelBiblesPlus:
        return CLMNewParallelBookAlt::tr("Parallel Bibles Plus");
    case ParallelDictionariesPlus:
        return CLMNewParallelBookAlt::tr("Parallel Dictionaries Plus");
    default:
        return CLMNewParallelBookAlt::tr("Parallel Bibles");
    }
}

CLMNewParallelBookAlt::CLMNewParallelBookAlt(QWidget* parent, LMLibrary::CLibrary& library)
    : CLMVistaDialog(parent)
    , m_library(library)
    , m_name(new QLineEdit(tr("New Parallel Book")))
    , m_nameProblem(new ProblemLine)
    , m_kinds(new QComboBox)
    , m_books(new CLMCheckListBox)
    , m_booksProblem(new ProblemLine)
{
    setWindowTitle(tr("Parallel Book"));
    m_name->setMaxLength(longestName);
    SetMainInstruction(tr("Parallel Bible Translation Selection"));
    SetMainIcon(QStringLiteral("parallel"));
    // The user can choose between these two kinds. A stored book of another kind has no row here,
    // so findData in Fill gives -1 and the box shows no choice, while m_kind keeps the book's own
    // kind until the user picks a row.
    for (const _ParallelBookType kind : {ParallelBibles, ParallelGospels})
        m_kinds->addItem(GetParallelBookKindName(kind), kind);
    m_books->setMinimumSize(420, 200);

    form()->addRow(tr("&Name:"), m_name);
    form()->addRow(QString(), m_nameProblem);
    form()->addRow(tr("&Type:"), m_kinds);
    form()->addRow(tr("&Bibles:"), m_books);
    form()->addRow(QString(), m_booksProblem);
    auto* const ticks = new QHBoxLayout;
    ticks->addWidget(m_all = new QPushButton(tr("Select &All")));
    ticks->addWidget(m_none = new QPushButton(tr("&Clear")));
    ticks->addStretch();
    form()->addRow(QString(), ticks);
    addButton(tr("Save"), Accepted)->setDefault(true);
    addButton(tr("Exit"), Rejected);
    setHelpTopic(1509);
    SetFooterText(tr("Enter book name, select book type from the book type drop down, select Bible translations and "
                     "press \"Save\" to save your changes and create new parallel book."));
    SetExpandoTexts(tr("Show Details"), tr("Hide Details"));

    connect(m_all, &QPushButton::clicked, m_books, [this] { m_books->CheckAll(); });
    connect(m_none, &QPushButton::clicked, m_books, [this] { m_books->UncheckAll(); });
    // The activated signal comes when the user picks a row, not when code calls setCurrentIndex.
    // Fill therefore has to call SetKind itself.
    connect(m_kinds, &QComboBox::activated, this,
            [this](int row) { SetKind(_ParallelBookType(m_kinds->itemData(row).toInt())); });
    // A message goes away as soon as the user changes what it was about; the next Save checks
    // again.
    connect(m_name, &QLineEdit::textEdited, m_nameProblem, [this] { m_nameProblem->tell({}); });
    connect(m_books, &QListWidget::itemChanged, m_booksProblem, [this] { m_booksProblem->tell({}); });
    SetSelection({});
    m_name->selectAll();
    m_name->setFocus();
}

void CLMNewParallelBookAlt::Fill(const QString& name, _ParallelBookType kind, const std::vector<std::int32_t>& books)
{
    m_name->setText(name);
    m_name->selectAll();
    m_kinds->setCurrentIndex(m_kinds->findData(kind));
    SetKind(kind);
    SetSelection(books);
}

// Switches the list between one tick and many. Gospels take a single book, so "Select All" and
// "Clear" are off for them. SetSingleCheck is called when the mode really changes; as m_kind
// starts as ParallelBibles, a first call with that kind leaves the list as it is.
void CLMNewParallelBookAlt::SetKind(_ParallelBookType kind)
{
    const bool wasSingle = m_kind == ParallelGospels;
    m_kind = kind;
    const bool isSingle = kind == ParallelGospels;
    if (isSingle != wasSingle)
        m_books->SetSingleCheck(isSingle);
    m_all->setEnabled(!isSingle);
    m_none->setEnabled(!isSingle);
}

// Rebuilds the list from all Bibles plus the given books that are of another category. The ticks
// go by the BOOKID of the book that was found, not by the id that was asked for. If ids 5 and 7
// both lead to book 7, the set takes 7 once and the second insert fails, so a dictionary found
// twice still gets one row. Ids without a book in the library are left out.
void CLMNewParallelBookAlt::SetSelection(const std::vector<std::int32_t>& books)
{
    m_books->clear();
    std::vector<LMLibrary::BookPtr> choices = m_library.FindBooksByCategory(ebcBibles);
    std::set<BookId> ticked;
    for (const std::int32_t id : books) {
        const LMLibrary::BookPtr book = m_library.FindBook(id); // maybe a newer edition
        if (book && ticked.insert(book->BOOKID).second && book->CATEGORY != ebcBibles)
            choices.push_back(book); // some kinds hold other books as well, which must not get lost
    }
    for (const NamedBook& book : listByName(choices)) {
        const bool isTicked = ticked.contains(book.id);
        QListWidgetItem* const item = m_books->addCheckItem(book.name, isTicked, int(book.id));
        if (isTicked && !m_books->currentItem())
            m_books->setCurrentItem(item); // so that it is in sight, however many Bibles there are
    }
}

// The ids come in the order of the rows, not in the order in which they were ticked or handed to
// SetSelection.
std::vector<std::int32_t> CLMNewParallelBookAlt::GetSelection() const
{
    std::vector<std::int32_t> books;
    for (int row = 0; row < m_books->count(); ++row)
        if (const QListWidgetItem* const item = m_books->item(row); item->checkState() == Qt::Checked)
            books.push_back(item->data(Qt::UserRole).toInt());
    return books;
}

// Outer blanks go and inner runs of them become one, so "  My   Book " is "My Book". The checks
// and the caller thus see the same name.
QString CLMNewParallelBookAlt::GetName() const
{
    return m_name->text().simplified();
}

QString CLMNewParallelBookAlt::CheckName() const
{
    if (GetName().isEmpty())
        return GetTaskDialogContent(QStringLiteral("EmptyParallelBookName"));
    if (m_library.FindBook(GetName()))
        return GetTaskDialogContent(QStringLiteral("DuplicateParallelBookName"));
    return {};
}

// All kinds but ParallelBiblesPlus need just one ticked book. That kind needs a Bible and
// something else: with two Bibles and a dictionary, 2 of 3 are Bibles and it passes; with the two
// Bibles alone, 2 of 2 are and the dictionary is asked for. An empty selection counts 0 Bibles and
// ends at the first message.
QString CLMNewParallelBookAlt::CheckSelection() const
{
    const std::vector<std::int32_t> books = GetSelection();
    if (m_kind != ParallelBiblesPlus)
        return books.empty() ? GetTaskDialogContent(QStringLiteral("ParallelBookRequiresRefBook")) : QString();
    const auto bibles = std::count_if(books.begin(), books.end(), [this](std::int32_t id) {
        const LMLibrary::BookPtr book = m_library.FindBook(id);
        return book && book->CATEGORY == ebcBibles;
    });
    if (bibles == 0)
        return GetTaskDialogContent(QStringLiteral("ParallelBookRequiresBibleBook"));
    return bibles == std::ssize(books) ? GetTaskDialogContent(QStringLiteral("ParallelBookRequiresDictionary"))
                                       : QString();
}

// Both checks run before either message is shown, so the user sees both problems at once. With a
// problem left, the base accept isn't called and the dialog stays open; the focus goes to the name
// first, and to the list when the name is fine.
void CLMNewParallelBookAlt::accept()
{
    const QString name = CheckName();
    const QString selection = CheckSelection();
    m_nameProblem->tell(name);
    m_booksProblem->tell(selection);
    if (name.isEmpty() && selection.isEmpty())
        return CLMVistaDialog::accept();
    if (name.isEmpty())
        m_books->setFocus();
    else
        m_name->setFocus();
}

CLMEditParallelBookAlt::CLMEditParallelBookAlt(QWidget* parent, LMLibrary::CLibrary& library,
                                               const CLMParallelBookFile& book)
    : CLMNewParallelBookAlt(parent, library)
    , m_oldName(QString::fromStdString(book.GetDescriptor().m_cTitle))
{
    SetFooterText(tr("Enter book name, select book type from the book type drop down, select Bible translations and "
                     "press \"Save\" to save your changes in the existing parallel book"));
    // The base constructor has already set up the fields and an unticked list, which this
    // replaces.
    Fill(m_oldName, book.GetDescriptor().m_eType, book.GetSettings().m_TranslationList);
}

// The book is in the library under its old name, so keeping that name would count as a duplicate
// in the base check. A book that had no name gets no such pass and must be given one.
QString CLMEditParallelBookAlt::CheckName() const
{
    return GetName() == m_oldName && !m_oldName.isEmpty() ? QString() : CLMNewParallelBookAlt::CheckName();
}
