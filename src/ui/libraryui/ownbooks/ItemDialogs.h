#pragma once

#include "base/MemBuf.h"
#include "kit/VistaDialog.h"

#include <QPushButton>

class QLineEdit;

/// Whoever pastes more of a name has something else in his clipboard.
constexpr int longestName = 255;

/// Asks for the name of something. It can't be left empty.
class CLMEditItemBaseDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    QString GetName() const;

protected:
    using CLMVistaDialog::CLMVistaDialog;
    /// With the caption of the field; below the old name when there is one.
    QLineEdit* addNameField(const QString& caption, const QString& oldName = {});
    void addNameButtons(const QString& ok, int helpTopic);

    /// Whether the dialog can be closed with what is in it.
    virtual bool isComplete() const { return !GetName().isEmpty(); }
    /// Asks that again. It happens by itself when the name changes.
    void updateButtons() { m_ok->setEnabled(isComplete()); }

    void showEvent(QShowEvent* event) override;

private:
    QLineEdit* m_name = nullptr;
    QPushButton* m_ok = nullptr;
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

protected:
    CLMRenameDialog(QWidget* parent, const QString& oldName, const QString& caption, const QString& instruction);
};

class CLMRenameUserBookDialog : public CLMRenameDialog
{
    Q_OBJECT

public:
    CLMRenameUserBookDialog(QWidget* parent, const QString& oldName)
        : CLMRenameDialog(parent, oldName, tr("Rename User Book"), tr("Enter User Book name"))
    {
    }
};

class CLMRenameParallelBookDialog : public CLMRenameDialog
{
    Q_OBJECT

public:
    CLMRenameParallelBookDialog(QWidget* parent, const QString& oldName)
        : CLMRenameDialog(parent, oldName, tr("Rename Parallel Book"), tr("Enter Parallel Book name"))
    {
    }
};

/// What the library and the book itself say about a book.
class CLMBookPropertiesDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    CLMBookPropertiesDialog(QWidget* parent, const QString& title, const CLMMemBuf& page);
};
