/*
 * Builds the small dialogs that ask for a name, and a window that shows the properties of a book
 * as HTML. A name dialog calls addNameField and then addNameButtons, in this order, because the
 * second connects to the field that the first makes. Both are needed before the dialog is shown,
 * since showEvent uses the field and the button. After that each change of the text runs
 * updateButtons, which enables the button while isComplete() agrees.
 */
#include "libraryui/ownbooks/ItemDialogs.h"

#include "kit/Theme.h"

#include <QFormLayout>
#include <QLineEdit>
#include <QTextBrowser>
#include <QVBoxLayout>

// A name of nothing but spaces becomes empty here, and so keeps the button disabled.
QString CLMEditItemBaseDialog::GetName() const
{
    return m_name->text().simplified();
}

QLineEdit* CLMEditItemBaseDialog::addNameField(const QString& caption, const QString& oldName)
{
    if (!oldName.isEmpty()) {
        auto* const old = new QLineEdit(oldName);
        old->setEnabled(false);
        form()->addRow(tr("Old name:"), old);
    }
    m_name = new QLineEdit(oldName);
    // QLineEdit cuts its text to the limit, so a longer old name raises it: 300 characters give
    // 300, while 10 give 255.
    m_name->setMaxLength(std::max(longestName, int(oldName.size())));
    m_name->setMinimumWidth(280);
    form()->addRow(caption, m_name);
    m_name->setFocus();
    return m_name;
}

void CLMEditItemBaseDialog::addNameButtons(const QString& ok, int helpTopic)
{
    m_ok = addButton(ok, Accepted);
    m_ok->setDefault(true);
    addButton(tr("Cancel"), Rejected);
    setHelpTopic(helpTopic);
    // textChanged also comes when the program sets the text, unlike textEdited, so the button
    // can't fall behind.
    connect(m_name, &QLineEdit::textChanged, this, &CLMEditItemBaseDialog::updateButtons);
}

/// What stands in the field is a proposal, to be typed over. What he has typed himself is shown again when it can't be
/// stored, and he goes on there.
void CLMEditItemBaseDialog::showEvent(QShowEvent* event)
{
    CLMVistaDialog::showEvent(event);
    // isModified() is false for a text that the program has set and turns true when the user edits
    // it.
    m_name->isModified() ? m_name->setFocus() : m_name->selectAll();
    // No change has been signalled when the dialog first opens, so an empty field would leave the
    // button enabled. The question isn't put in the base constructor, where a derived isComplete()
    // couldn't be reached yet.
    updateButtons();
}

CLMAddNewFolderDialog::CLMAddNewFolderDialog(QWidget* parent)
    : CLMEditItemBaseDialog(parent)
{
    setWindowTitle(tr("Add New Folder"));
    SetMainInstruction(tr("Specify new folder name"));
    SetMainIcon(QStringLiteral("folder-add"));
    addNameField(tr("Caption:"));
    addNameButtons(tr("Add"), 405);
}

CLMRenameFolderDlg::CLMRenameFolderDlg(QWidget* parent, const QString& oldName)
    : CLMEditItemBaseDialog(parent)
{
    setWindowTitle(tr("Rename folder"));
    SetMainInstruction(tr("Enter new folder name"));
    SetMainIcon(QStringLiteral("folder"));
    addNameField(tr("New name:"), oldName);
    addNameButtons(tr("OK"), 203);
}

CLMRenameDialog::CLMRenameDialog(QWidget* parent, const QString& oldName)
    : CLMRenameDialog(parent, oldName, tr("Rename"), tr("Enter new item name"))
{
}

// Takes the words from derived dialogs, which differ from the plain one in nothing else.
CLMRenameDialog::CLMRenameDialog(QWidget* parent, const QString& oldName, const QString& caption,
                                 const QString& instruction)
    : CLMEditItemBaseDialog(parent)
{
    setWindowTitle(caption);
    SetMainInstruction(instruction);
    SetMainIcon(QStringLiteral("edit"));
    addNameField(tr("New name:"), oldName);
    addNameButtons(tr("OK"), 468);
}

CLMBookPropertiesDialog::CLMBookPropertiesDialog(QWidget* parent, const QString& title, const CLMMemBuf& page)
    : CLMVistaDialog(parent)
{
    setWindowTitle(tr("Book properties"));
    SetMainInstruction(title);
    SetMainIcon(QStringLiteral("book"));
    auto* const text = new QTextBrowser;
    text->setStyleSheet(QStringLiteral("QTextBrowser { border: none; }"));
    // This has to come before setHtml, because a QTextDocument applies its default style sheet
    // only to HTML that is set afterwards.
    text->document()->setDefaultStyleSheet(
        QStringLiteral("th { text-align: left; font-weight: normal; color: %1; } th, td { padding: 3px 16px 3px 0; }")
            .arg(lm::colors().dim.name()));
    text->setHtml(QString::fromUtf8(page.bytes()));
    text->setMinimumSize(560, 360);
    body()->addWidget(text, 1);
    addButton(tr("Close"), Accepted)->setDefault(true);
    setHelpTopic(271);
}
