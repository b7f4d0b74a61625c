/*
 * Offers a form for searching the reader's annotations in a set of ticked books. Restore() and
 * FillIn() carry the query and its kind between the fields and a request, while accept() adds the
 * ticked books. A request without books is refused with a message below the list, and the dialog
 * stays open.
 */
#include "searchui/NoteSearchDialog.h"

#include "kit/ProblemLine.h"
#include "kit/TaskDialog.h"
#include "libraryui/LibrarySelectCtrl.h"
#include "searchui/SearchServices.h"
#include "userdata/AnnotationStore.h"
#include "views/BookSearch.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>

using namespace lm;

namespace
{

constexpr int helpTopic = 517;
constexpr QSize firstSize{520, 460};

bool isForNotes(const CLMSearchParams& request)
{
    return request.origin == SearchOrigin::NoteDialog;
}

} // namespace

CLMSearchAnnotationDialog::CLMSearchAnnotationDialog(QWidget* parent, const SearchServices& services)
    : SearchForm(parent, services, tr("Search Annotations"), QStringLiteral("search-notes"))
    , m_type(makeChoice({tr("Text Expression"), tr("Phrase")}))
    , m_books(new CLMAnnotSelectCtrl(services.library, services.notes))
    , m_booksProblem(new ProblemLine)
{
    AddQuery(*form());
    form()->addRow(tr("&Search:"), m_type);
    form()->addRow(QString(), MakeOption(&CLMSearchParams::caseSensitive));
    auto* const books = new QGroupBox(tr("Books for search"));
    auto* const list = new QVBoxLayout(books);
    list->setContentsMargins({});
    list->addWidget(m_books, 1);
    list->addWidget(m_booksProblem);
    body()->addWidget(books, 1);
    // The message that no book is chosen goes away as soon as a tick changes.
    connect(m_books, &QTreeWidget::itemChanged, m_booksProblem, &QWidget::hide);
    resize(firstSize);

    LoadHistory(isForNotes);
    // Has to follow LoadHistory(), or the books of a restored request would replace this choice.
    m_books->SetCheckedBooks(services.notes.GetNotedBooks()); // also those that had no notes then
    AddButtons(helpTopic);
}

void CLMSearchAnnotationDialog::Restore(const CLMSearchParams& request)
{
    m_request = request;
    SearchForm::Restore(request);
    // The comparison gives 1 for a phrase and 0 for any other kind, which are the indexes of the
    // two items.
    m_type->setCurrentIndex(request.kind == SearchKind::Phrase);
    m_books->SetCheckedBooks(request.books);
}

void CLMSearchAnnotationDialog::FillIn(CLMSearchParams& request) const
{
    request = CLMSearchParams(wholeBible);
    request.origin = SearchOrigin::NoteDialog;
    // The order of the items in m_type must match the values of SearchKind.
    request.kind = static_cast<SearchKind>(m_type->currentIndex());
    SearchForm::FillIn(request);
}

void CLMSearchAnnotationDialog::accept()
{
    FillIn(m_request);
    // The books are set here and not in FillIn(), which leaves them as the new request has them.
    m_request.books = m_books->GetCheckedBooks();
    if (RefuseRequest())
        return;
    if (m_request.books.empty())
        m_booksProblem->tell(GetTaskDialogContent(QStringLiteral("SearchAnnotationsNoBooks")));
    else
        AcceptRequest();
}
