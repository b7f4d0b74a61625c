/*
 * Builds the dialogs that ask for the title and address of a PDF book, a web page or an RSS feed.
 * The base constructor lays out both fields, each with a line for problems below it, and the
 * derived ones supply the words, add a button or switch a field off. A caller may fill the fields
 * with SetEntry and set a check before the dialog runs. accept() then either closes it or shows
 * what is wrong, and GetTitle and GetLocation give the cleaned texts.
 */
#include "libraryui/ownbooks/AddBookDialogs.h"

#include "base/ChosenFile.h"
#include "kit/ProblemLine.h"
#include "kit/TaskDialog.h"
#include "libraryui/ownbooks/ItemDialogs.h"

#include <QFileDialog>
#include <QFormLayout>
#include <QLineEdit>

using namespace lm;

CLMBaseAddBookDialog::CLMBaseAddBookDialog(QWidget* parent, const Words& words)
    : CLMVistaDialog(parent)
    , m_title(new QLineEdit)
    , m_location(new QLineEdit)
    , m_locationRow(new QHBoxLayout)
    , m_titleProblem(new ProblemLine)
    , m_locationProblem(new ProblemLine)
{
    setWindowTitle(words.caption);
    SetMainInstruction(words.instruction);
    SetMainIcon(words.icon);
    m_title->setMinimumWidth(360);
    m_title->setMaxLength(longestName);
    form()->addRow(tr("&Title:"), m_title);
    form()->addRow(QString(), m_titleProblem);
    auto* const label = new QLabel(words.address);
    label->setBuddy(m_location);
    m_locationRow->addWidget(m_location);
    form()->addRow(label, m_locationRow);
    form()->addRow(QString(), m_locationProblem);
    addOkCancel();
    setHelpTopic(words.helpTopic);
    // A message goes as soon as the user types in its field. textEdited isn't sent for setText.
    connect(m_title, &QLineEdit::textEdited, m_titleProblem, [this] { m_titleProblem->tell({}); });
    connect(m_location, &QLineEdit::textEdited, m_locationProblem, [this] { m_locationProblem->tell({}); });
    m_title->setFocus();
}

QString CLMBaseAddBookDialog::GetTitle() const
{
    // Runs of spaces shrink to one, so "  My   Book " becomes "My Book".
    return m_title->text().simplified();
}

QString CLMBaseAddBookDialog::GetLocation() const
{
    // Only the ends are trimmed, because two spaces inside a path can be a part of it.
    return m_location->text().trimmed();
}

void CLMBaseAddBookDialog::SetEntry(const BookEntry& entry)
{
    m_title->setText(entry.title);
    m_title->selectAll();
    m_location->setText(entry.address);
}

void CLMBaseAddBookDialog::accept()
{
    const BookEntry entry{GetTitle(), GetLocation()};
    BookEntry problem;
    // A title that is switched off, as for a new feed, may be empty. The address is demanded even
    // when its field is off.
    if (m_title->isEnabled() && entry.title.isEmpty())
        problem.title = GetTaskDialogContent(QStringLiteral("EmptyTitle"));
    if (entry.address.isEmpty())
        problem.address = GetTaskDialogContent(QStringLiteral("EmptyURL"));
    // The check runs only when nothing is missing, so it never gets an empty address. It is
    // optional, and calling an empty std::function would throw.
    if (problem == BookEntry() && m_check)
        problem = m_check(entry);
    // Both lines are set each time, so that the message of a field that has been put right goes
    // away.
    m_titleProblem->tell(problem.title);
    m_locationProblem->tell(problem.address);
    if (problem == BookEntry())
        return CLMVistaDialog::accept();
    // With both fields wrong the title comes first.
    QLineEdit* const wrong = problem.title.isEmpty() ? m_location : m_title;
    wrong->setFocus();
    wrong->selectAll();
}

CLMAddPdfDialog::CLMAddPdfDialog(QWidget* parent)
    : CLMAddPdfDialog(parent, {tr("Add PDF Book"), tr("Enter PDF book title and location"), QStringLiteral("book"),
                               tr("&Location:"), 411})
{
}

CLMAddPdfDialog::CLMAddPdfDialog(QWidget* parent, const Words& words)
    : CLMBaseAddBookDialog(parent, words)
{
    auto* const browse = new QPushButton(tr("&Browse..."));
    // Push buttons in a QDialog are autoDefault and can take the Enter key, which would open the
    // file chooser instead of confirming.
    browse->setAutoDefault(false);
    m_locationRow->addWidget(browse);
    connect(browse, &QPushButton::clicked, this, [this] {
        const QString file = QFileDialog::getOpenFileName(this, tr("Choose a PDF file"), typedPath(m_location->text()),
                                                          tr("PDF Files (*.pdf);;All Files (*)"));
        // The name is empty when the chooser was canceled, and the field keeps what it has.
        if (file.isEmpty())
            return;
        m_location->setText(file);
        // A title that is already there stays. Otherwise the file proposes one without its last
        // suffix: "Acts.v2.pdf" gives "Acts.v2".
        if (GetTitle().isEmpty())
            m_title->setText(QFileInfo(file).completeBaseName());
    });
}

CLMEditPdfBookDialog::CLMEditPdfBookDialog(QWidget* parent)
    : CLMAddPdfDialog(parent, {tr("Edit PDF Book"), tr("Edit PDF book title and location"), QStringLiteral("book"),
                               tr("&Location:"), 411})
{
}

CLMAddWebPageDialog::CLMAddWebPageDialog(QWidget* parent)
    : CLMBaseAddBookDialog(
          parent, {tr("Add Web Page"), tr("Enter web page URL and title"), QStringLiteral("globe"), tr("&Url:"), 412})
{
}

CLMEditWebPageDialog::CLMEditWebPageDialog(QWidget* parent)
    : CLMBaseAddBookDialog(
          parent, {tr("Edit Web Page"), tr("Edit web page URL and title"), QStringLiteral("globe"), tr("&Url:"), 412})
{
}

CLMAddRssDialog::CLMAddRssDialog(QWidget* parent)
    : CLMBaseAddBookDialog(parent, {tr("Add RSS Feed"), tr("Enter RSS url"), QStringLiteral("feed"), tr("&Url:"), 402})
{
    // Switching the field off also makes accept() allow an empty title. The focus has to move, as
    // the base constructor gave it to this field.
    m_title->setEnabled(false);
    m_title->setPlaceholderText(tr("<no title>"));
    m_location->setFocus();
}

CLMEditRssDialog::CLMEditRssDialog(QWidget* parent)
    : CLMBaseAddBookDialog(parent,
                           {tr("Edit RSS Feed"), tr("Edit RSS title"), QStringLiteral("feed"), tr("&Url:"), 402})
{
    // accept() still reads this field, so SetEntry has to fill it first, or the dialog can't be
    // confirmed.
    m_location->setEnabled(false);
}
