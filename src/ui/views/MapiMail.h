#pragma once

#include "base/MemBuf.h"
#include "kit/VistaDialog.h"

class QComboBox;

/// Lets the user choose how his letter looks.
class CLMSelectMailTemplateDlg : public CLMVistaDialog
{
    Q_OBJECT

public:
    explicit CLMSelectMailTemplateDlg(QWidget* parent = nullptr);

    /// The paths of template files.
    void SetTemplates(const QStringList& paths);
    /// Empty when there is none to choose.
    QString GetTemplatePath() const;

private:
    QComboBox* m_templates;
};

/// The user's templates for letters, else those that come with the program.
QStringList ListMailTemplates();

/// A page on its way into a letter.
class CLMMapiMail
{
public:
    /// Asks the user for a template.
    explicit CLMMapiMail(QWidget* parent);

    /// Opens a letter in the user's mail program that has the page attached, within the template. False when the user
    /// chose none, or the letter can't be written; the user is told why.
    bool SendHtml(const CLMMemBufPtr& page) const;

private:
    QWidget* m_parent;
    QString m_template;
};
