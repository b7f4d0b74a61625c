/*
 * Asks for the name and the organisation of a new user book. The constructor builds the form, and
 * accept lets the dialog close only when the name passes; GetBookName and GetOrganisation then
 * give the answers. Apart from refusing an empty name, the rules for names come from the caller as
 * m_check.
 */
#include "libraryui/NewUserBookDialog.h"

#include "kit/ProblemLine.h"
#include "kit/TaskDialog.h"

#include <QButtonGroup>
#include <QFormLayout>
#include <QLineEdit>
#include <QRadioButton>

using LMUserBook::Organisation;

CLMNewUserBookDialog::CLMNewUserBookDialog(QWidget* parent, Check check)
    : CLMVistaDialog(parent)
    , m_name(new QLineEdit(tr("New User's Book")))
    , m_problem(new lm::ProblemLine)
    , m_organisation(new QButtonGroup(this))
    , m_check(std::move(check))
{
    setWindowTitle(tr("New User Book"));
    SetMainInstruction(tr("Create a new User Book"));
    SetMainIcon(QStringLiteral("new-book"));
    form()->addRow(tr("&Name:"), m_name);
    form()->addRow(QString(), m_problem);
    QString label = tr("Parts:");
    for (const auto& [organisation, text] :
         {std::pair(Organisation::Words, tr("&Words: topics in alphabetical order, with their articles")),
          std::pair(Organisation::Verses, tr("&Verses: by book, chapter and verse of the Bible")),
          std::pair(Organisation::Dates, tr("&Days: by month and day of the year"))}) {
        auto* const choice = new QRadioButton(text);
        choice->setChecked(organisation == Organisation::Words);
        m_organisation->addButton(choice, int(organisation));
        // The exchange hands out the label once: the first row gets "Parts:", the two after it an
        // empty one.
        form()->addRow(std::exchange(label, QString()), choice);
    }
    addButton(tr("Create"), Accepted)->setDefault(true);
    addButton(tr("Cancel"), Rejected);
    setHelpTopic(401);
    connect(m_name, &QLineEdit::textEdited, m_problem, [this] { m_problem->tell({}); });
    m_name->selectAll();
    m_name->setFocus();
}

QString CLMNewUserBookDialog::GetBookName() const
{
    return m_name->text().trimmed();
}

Organisation CLMNewUserBookDialog::GetOrganisation() const
{
    // The ids are the enum values given in the constructor. One button is checked from the start,
    // and the exclusive group keeps it so.
    return Organisation(m_organisation->checkedId());
}

void CLMNewUserBookDialog::accept()
{
    // The name is trimmed, so spaces alone count as empty, and m_check never sees an empty name.
    const QString problem =
        GetBookName().isEmpty() ? GetTaskDialogContent(QStringLiteral("EmptyUserBookName")) : m_check(GetBookName());
    m_problem->tell(problem);
    if (problem.isEmpty())
        CLMVistaDialog::accept();
}
