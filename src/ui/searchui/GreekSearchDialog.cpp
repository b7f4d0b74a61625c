/*
 * Builds the form for searches in a tagged Greek New Testament and turns its fields into a
 * CLMSearchParams. The constructor makes the fields first, then the aids beside them, then loads
 * the history, so the later steps find their widgets. AddTag() writes grammatical tags into the
 * query text, and FillIn() recognizes them there again, so the two have to agree on the notation.
 * accept() fills in the request, names the book and accepts only if no foreign word is left in the
 * expression.
 */
#include "searchui/GreekSearchDialog.h"

#include "base/Diacritics.h"
#include "books/DefaultBooks.h"
#include "books/WordList.h"
#include "kit/ProblemLine.h"
#include "kit/Theme.h"
#include "searchui/PassageOptions.h"
#include "searchui/QueryReading.h"
#include "searchui/SearchServices.h"
#include "searchui/TagDialog.h"
#include "searchui/WordListPanel.h"
#include "views/BookSearch.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QTabWidget>

using namespace lm;

namespace
{

constexpr int helpTopic = 187;

bool isForGreek(const CLMSearchParams& request)
{
    return request.origin == SearchOrigin::GreekDialog;
}

// Only the last character counts: "λόγος" gives true, "λόγος " and "λόγος:N" give false.
bool endsInGreekWord(const QString& query)
{
    return !query.isEmpty() && query.back().script() == QChar::Script_Greek;
}

} // namespace

CLMGreekSearchDialog::CLMGreekSearchDialog(QWidget* parent, const SearchServices& services)
    : CLMGreekSearchDialog(parent, services, tr("Analytical Greek Search"), {})
{
}

CLMGreekSearchDialog::CLMGreekSearchDialog(QWidget* parent, const SearchServices& services, const QString& title,
                                           std::optional<std::int32_t> first)
    : SearchForm(parent, services, title, QStringLiteral("greek-search"))
{
    auto* const columns = new QHBoxLayout;
    columns->setSpacing(look::margin);
    // This has to come before the connection and LoadHistory() below, as MakeFields() creates
    // m_lemma and m_phrase.
    columns->addWidget(MakeFields(), 1);
    auto* const aids = new QTabWidget;
    AddInputAids(*aids, FindTaggedGreekNewTestament(services.library));
    // The word list is found among the children of the tabs, so AddInputAids() must have run. It
    // shows lemmas while the box is ticked and word forms otherwise.
    auto* const words = aids->findChild<CLMWordListDialog*>();
    connect(m_lemma, &QCheckBox::toggled, words,
            [words](bool isLemma) { words->ChooseLanguage(isLemma ? greekLemmas : greekWords); });
    columns->addWidget(aids);
    body()->addLayout(columns, 1);
    LoadHistory(isForGreek, first);
    AddButtons(helpTopic);
}

QWidget* CLMGreekSearchDialog::MakeFields()
{
    m_lemma = MakeOption(&CLMSearchParams::lemma);
    m_phrase = new QCheckBox(tr("Search &whole phrase"));
    auto* const tagButton = new QPushButton(tr("Friberg T&ag..."));
    tagButton->setToolTip(tr("Looks for a grammatical form, or for one of the word before it"));
    // Push buttons in a dialog are auto-default, so Enter in the query could otherwise open the
    // tag dialog.
    tagButton->setAutoDefault(false);
    connect(tagButton, &QPushButton::clicked, this, &CLMGreekSearchDialog::AddTag);
    m_passages = new PassageOptions(
        std::vector{NamedRange{QT_TRANSLATE_NOOP("lm::PassageOptions", "New Testament"), newTestament}});

    auto* const fields = new CLMVistaChildDialog;
    AddQuery(*fields->form());
    m_query->lineEdit()->setPlaceholderText(tr("λόγος AND θεός"));
    fields->form()->addRow(tr("Form:"), atLeft(tagButton));
    for (QCheckBox* const box : {m_lemma, MakeOption(&CLMSearchParams::diacritics), m_phrase})
        fields->form()->addRow(QString(), box);
    fields->form()->addRow(m_passages);
    return fields;
}

/// Right behind a word, a tag asks for that form of it; behind a blank it is the next one.
void CLMGreekSearchDialog::AddTag()
{
    CLMTagDialog dialog(this);
    if (dialog.exec() != Accepted)
        return;
    const QString query = m_query->currentText();
    // With a tag N, "λόγος" becomes "λόγος:N" and the lemma box is ticked, while "λόγος " becomes
    // "λόγος N", a word of its own.
    if (endsInGreekWord(query)) {
        m_lemma->setChecked(true);
        AppendText(u':' + dialog.GetTag());
    } else {
        AppendText((query.endsWith(u' ') ? QString() : QStringLiteral(" ")) + dialog.GetTag());
    }
}

void CLMGreekSearchDialog::Restore(const CLMSearchParams& request)
{
    SearchForm::Restore(request);
    m_phrase->setChecked(request.kind == SearchKind::GreekPhrase);
}

void CLMGreekSearchDialog::FillIn(CLMSearchParams& request) const
{
    // Starts afresh, so nothing of an earlier search stays in the request. The base class must
    // fill in its part after this, or its values would be lost.
    request = CLMSearchParams();
    request.origin = SearchOrigin::GreekDialog;
    request.kind = m_phrase->isChecked() ? SearchKind::GreekPhrase : SearchKind::Greek;
    SearchForm::FillIn(request);
    request.AdjustDiacritics(ComposeSeparateAccents(m_query->currentText()));
    // Matches a Greek letter, any marks or asterisks behind it, a colon and a capital: in
    // "λόγος:N" it finds "ς:N". Such a query is a lemma search even if the reader typed it by hand
    // and left the box unticked.
    static const QRegularExpression taggedWord("\\p{Greek}[\\p{M}*]*:[A-Z]");
    request.lemma = request.lemma || m_query->currentText().contains(taggedWord); // as AddTag() writes it
}

void CLMGreekSearchDialog::accept()
{
    const LMLibrary::BookPtr book = FindTaggedGreekNewTestament(m_services.library);
    FillIn(m_request);
    // The list has one entry in any case; without a tagged New Testament it is a default BookId.
    m_request.books = {book ? book->BOOKID : BookId()};
    if (RefuseRequest())
        return;
    const QString foreign = findForeignWord(m_request.GetExpression());
    if (foreign.isEmpty())
        return AcceptRequest();
    m_query->setFocus();
    const QString capitals = foreign.toUpper();
    // For "and" the reader is told to write AND. Such a word is no misspelt Greek, so it must not
    // get to the suggestion below.
    if (QStringList{"AND", "OR", "NOT", "XOR"}.contains(capitals))
        return m_problem->tell(tr("Between words, write %1 in capitals.").arg(capitals));
    const QString greek = findGreekWord(foreign, m_services.library, m_services.books);
    const QString problem = tr("\"%1\" names no grammatical form. Write Greek words with Greek letters").arg(foreign);
    m_problem->tell(problem + (greek.isEmpty() ? tr("; the page Word List has them all.") : tr(": %1").arg(greek)));
}

// Differs from the plain form in its title and in the request number, which the base constructor
// hands to LoadHistory().
CLMGreekSearchInFoundDialog::CLMGreekSearchInFoundDialog(QWidget* parent, const SearchServices& services,
                                                         std::int32_t request)
    : CLMGreekSearchDialog(parent, services, tr("Analytical Greek Search in Search Results"), request)
{
}
