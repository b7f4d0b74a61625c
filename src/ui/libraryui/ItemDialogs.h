#pragma once

#include "base/MemBuf.h"
#include "kit/VistaDialog.h"

class QLineEdit;

/// Asks for the name of something. It can't be left empty.
class CLMEditItemBaseDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    QString GetName() const;

protected:
    using CLMVistaDialog::CLMVistaDialog;
    /// With the caption of the field; below the old name when there is one.
    void addNameField(const QString& caption, const QString& oldName = {});
    void addNameButtons(const QString& ok, int helpTopic);

private:
    QLineEdit* m_name = nullptr;
};

class CLMAddNewFolderDialog : public CLMEditItemBaseDialog
{
    Q_OBJECT

public:
    explicit CLMAddNewFolderDialog(QWidget* parent);
};

class CLMRenameFolderDlg : public CLMEditItemBaseDialog
{
    Q_OBJECT

public:
    CLMRenameFolderDlg(QWidget* parent, const QString& oldName);
};

/// For what the user has entered in a book of their own.
class CLMRenameDialog : public CLMEditItemBaseDialog
{
    Q_OBJECT

public:
    CLMRenameDialog(QWidget* parent, const QString& oldName);
};

/// What the library and the book itself say about a book.
class CLMBookPropertiesDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    CLMBookPropertiesDialog(QWidget* parent, const QString& title, const CLMMemBuf& page);
};
