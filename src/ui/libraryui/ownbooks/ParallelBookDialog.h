#pragma once

#include "books/parallel/ParallelBookFile.h"
#include "kit/VistaDialog.h"

#include <vector>

class CLMCheckListBox;
class QComboBox;
class QLineEdit;
namespace lm
{
class ProblemLine;
}

/// What stands side by side: the name of the arrangement, its kind and the ticked Bibles.
class CLMNewParallelBookAlt : public CLMVistaDialog
{
    Q_OBJECT

public:
    CLMNewParallelBookAlt(QWidget* parent, LMLibrary::CLibrary& library);

    QString GetName() const;
    _ParallelBookType GetKind() const { return m_kind; }
    std::vector<std::int32_t> GetSelection() const;
    void SetSelection(const std::vector<std::int32_t>& books);

    void accept() override;

protected:
    /// What is wrong with the name; empty when nothing is.
    virtual QString CheckName() const;

    void Fill(const QString& name, _ParallelBookType kind, const std::vector<std::int32_t>& books);

    LMLibrary::CLibrary& m_library;

private:
    QString CheckSelection() const;
    void SetKind(_ParallelBookType kind);

    QLineEdit* m_name;
    lm::ProblemLine* m_nameProblem;
    QComboBox* m_kinds;
    CLMCheckListBox* m_books;
    lm::ProblemLine* m_booksProblem;
    QPushButton* m_all;
    QPushButton* m_none;
    _ParallelBookType m_kind = ParallelBibles;
};

class CLMEditParallelBookAlt : public CLMNewParallelBookAlt
{
    Q_OBJECT

public:
    CLMEditParallelBookAlt(QWidget* parent, LMLibrary::CLibrary& library, const CLMParallelBookFile& book);

protected:
    QString CheckName() const override;

private:
    const QString m_oldName;
};

/// The name of a kind of parallel book, as the user knows it.
QString GetParallelBookKindName(_ParallelBookType kind);
