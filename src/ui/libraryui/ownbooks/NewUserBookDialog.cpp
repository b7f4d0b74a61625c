/*
 * Asks for the name of a new user book and how it is organized. The radio buttons carry the
 * Organisation values as their ids, so GetOrganisation can turn the checked id straight back into
 * a value. accept() refuses an empty name, then puts the name to the caller's check, and closes
 * the dialog only when there is no complaint. The caller reads the name and the organisation
 * afterwards.
 */
#include "libraryui/ownbooks/NewUserBookDialog.h"

#include "kit/ProblemLine.h"
#include "kit/TaskDialog.h"
#include "libraryui/ownbooks/ItemDialogs.h"

#include <QButtonGroup>
#include <QFormLayout>
#include <QLabel>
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
    m_name->setMaxLength(longestName);
    SetMainInstruction(tr("Create a new User Book"));
    SetMainIcon(QStringLiteral("new-book"));
    SetFooterText(tr("Enter the new book name and select organization type.\n"
                     " - Word organization: books by Topic in alphabetical order,\n"
                     " - Verse organization: books by Bible \"Book/Chapter/Verse\".\n"
                     " - Date organization: Month and Day"));
    SetExpandoTexts(tr("Show Details"), tr("Hide Details"));
    form()->addRow(tr("&New user book name:"), m_name);
    form()->addRow(QString(), m_problem);
    form()->addRow(new QLabel(tr("Select Book Type")));
    for (const auto& [organisation, text] :
         {std::pair(Organisation::Words, tr("&Word Organization: User Books organized by alphabetical order, divided "
                                            "by topics and words")),
          std::pair(Organisation::Verses, tr("&Verse Organization: User Books organized by BCV order")),
          std::pair(Organisation::Dates, tr("&Date Organization: User Books organized by date"))}) {
        auto* const choice = new QRadioButton(text);
        // One choice is checked from the start, and the group is exclusive, so checkedId() doesn't
        // come back as -1.
        choice->setChecked(organisation == Organisation::Words);
        m_organisation->addButton(choice, int(organisation));
        form()->addRow(choice);
    }
    addButton(tr("Create"), Accepted)->setDefault(true);
    addButton(tr("Cancel"), Rejected);
    setHelpTopic(401);
    connect(m_name, &QLineEdit::textEdited, m_problem, [this] { m_problem->tell({}); });
    // The proposed name is selected, so that typing replaces it.
    m_name->selectAll();
    m_name->setFocus();
}

QString CLMNewUserBookDialog::GetBookName() const
{
    // The check and the caller both get this cleaned name, so what was checked is what will be
    // used.
    return m_name->text().simplified();
}

Organisation CLMNewUserBookDialog::GetOrganisation() const
{
    return Organisation(m_organisation->checkedId());
}

void CLMNewUserBookDialog::accept()
{
    // An empty name doesn't reach the check. The check itself isn't optional here: the constructor
    // has to be given a function that can be called.
    const QString problem =
        GetBookName().isEmpty() ? GetTaskDialogContent(QStringLiteral("EmptyUserBookName")) : m_check(GetBookName());
    // Told even when it is empty, which removes the message of an earlier try.
    m_problem->tell(problem);
    if (problem.isEmpty())
        CLMVistaDialog::accept();
}
