#pragma once

#include "books/user/SummaryInfo.h"
#include "kit/VistaDialog.h"

class QButtonGroup;
class QLineEdit;
namespace lm
{
class ProblemLine;
}

/// The name of a book that the user wants to write, and what its parts are about.
class CLMNewUserBookDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    /// Answers what is wrong with a name; empty when nothing is.
    using Check = std::function<QString(const QString& name)>;

    CLMNewUserBookDialog(QWidget* parent, Check check);

    QString GetBookName() const;
    LMUserBook::Organisation GetOrganisation() const;

    void accept() override;

private:
    QLineEdit* m_name;
    lm::ProblemLine* m_problem;
    QButtonGroup* m_organisation;
    Check m_check;
};
