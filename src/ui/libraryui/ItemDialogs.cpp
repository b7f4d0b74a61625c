/*
 * Builds the small forms that ask for a name and the one that lists the facts of a book. A name
 * dialog puts in its field first and its buttons second, because the accepting button watches the
 * field. Whoever runs such a dialog reads the name from it after it has been accepted. The
 * properties form is filled row by row in the constructor, and facts that are empty leave no row.
 */
#include "libraryui/ItemDialogs.h"

#include "kit/Theme.h"

#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace
{

// A value outside the cases gives an empty string, and addRow() then leaves the row out.
QString nameOf(SyncType type)
{
    switch (type) {
    case SyncType::None:
        return QStringLiteral("None");
    case SyncType::Verse:
        return QStringLiteral("Verse");
    case SyncType::Word:
        return QStringLiteral("Word");
    case SyncType::Date:
        return QStringLiteral("Date");
    case SyncType::Strong:
        return QStringLiteral("Strong");
    }
    return {};
}

} // namespace

QString CLMEditItemBaseDialog::GetName() const
{
    // Trimmed, so a name of nothing but blanks counts as empty, both for the caller and for the
    // button in addNameButtons().
    return m_name->text().trimmed();
}

void CLMEditItemBaseDialog::addNameField(const QString& caption, const QString& oldName)
{
    if (!oldName.isEmpty()) {
        auto* const old = new QLineEdit(oldName);
        old->setEnabled(false);
        form()->addRow(tr("Old name:"), old);
    }
    // The field starts with the old name, all of it selected, so that typing replaces it and a
    // small correction needs no retyping.
    m_name = new QLineEdit(oldName);
    m_name->setMinimumWidth(280);
    m_name->selectAll();
    form()->addRow(caption, m_name);
    m_name->setFocus();
}

// Needs m_name, so addNameField() has to be called before.
void CLMEditItemBaseDialog::addNameButtons(const QString& ok, int helpTopic)
{
    QPushButton* const button = addButton(ok, Accepted);
    button->setDefault(true);
    addButton(tr("Cancel"), Rejected);
    setHelpTopic(helpTopic);
    const auto update = [this, button] { button->setEnabled(!GetName().isEmpty()); };
    connect(m_name, &QLineEdit::textChanged, button, update);
    // textChanged comes only with the first change. Without this call the button would be enabled
    // over an empty field when the dialog opens.
    update();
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
    : CLMEditItemBaseDialog(parent)
{
    setWindowTitle(tr("Rename"));
    SetMainInstruction(tr("Enter new item name"));
    addNameField(tr("New name:"), oldName);
    addNameButtons(tr("OK"), 468);
}

CLMBookPropertiesDialog::CLMBookPropertiesDialog(QWidget* parent, const LMLibrary::_sBook& record,
                                                 const CLMBookPtr& book)
    : CLMVistaDialog(parent)
{
    const auto text = [](const std::string& utf8) { return QString::fromStdString(utf8); };
    setWindowTitle(tr("Book properties"));
    SetMainInstruction(text(record.TITLE));
    SetMainIcon(QStringLiteral("book"));

    addRow(tr("Translation"), text(record.TRANSLATION));
    // Without an open book there is only the record of the library, and the rows that the book
    // itself would fill are left out.
    if (book) {
        const std::shared_ptr<const CLMBookInformation> facts = book->GetInformation();
        addRow(tr("Author"), text(facts->GetAuthor()));
        addRow(tr("Edition"), text(facts->GetEdition()));
        addRow(tr("Copyright"), text(facts->GetCopyright()));
        addRow(tr("Publisher"), text(facts->GetPublisher()));
        addRow(tr("Publisher location"), text(facts->GetPublisherLocation()));
        addRow(tr("Permission to quote"), text(facts->GetPermission()));
        addRow(tr("SyncType"), nameOf(facts->GetSyncType()));
    }
    // Unsigned, so that the shift below brings in zeros and the hexadecimal form has no sign. An
    // id of 0x0102FFFE is shown as "0x0102FFFE", as book ID -2 (the low 16 bits, signed) and as
    // publisher ID 2 (the next 8 bits). The highest byte shows in the full ID alone.
    const auto id = static_cast<std::uint32_t>(record.BOOKID);
    addRow(tr("Full book ID"), QStringLiteral("0x") + QStringLiteral("%1").arg(id, 8, 16, QChar('0')).toUpper());
    addRow(tr("Book ID"), QString::number(static_cast<std::int16_t>(id)));
    addRow(tr("Publisher ID"), QString::number(id >> 16 & 0xFF));
    addRow(tr("Edition number"), QString::number(record.EDITIONID));
    addRow(tr("Category"), text(CLMLibraryLocation::CategoryName(_EBookCategory(record.CATEGORY))));
    addRow(tr("Location"), text(record.LOCATION));

    addButton(tr("Close"), Accepted)->setDefault(true);
    setHelpTopic(271);
}

void CLMBookPropertiesDialog::addRow(const QString& name, const QString& value)
{
    if (value.isEmpty())
        return;
    auto* const label = new QLabel(value);
    // Otherwise QLabel guesses the format, and a text that looks like markup would be shown as
    // rich text.
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    label->setMinimumWidth(380);
    label->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    form()->addRow(name + u':', label);
}
