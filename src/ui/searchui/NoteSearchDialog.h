#pragma once

#include "searchui/SearchForm.h"

class CLMAnnotSelectCtrl;

/// The form for searches in what the reader has written about chosen books.
class CLMSearchAnnotationDialog : public lm::SearchForm
{
    Q_OBJECT

public:
    CLMSearchAnnotationDialog(QWidget* parent, const lm::SearchServices& services);

    void accept() override;

private:
    void Restore(const CLMSearchParams& request) override;
    void FillIn(CLMSearchParams& request) const override;

    QComboBox* m_type;
    CLMAnnotSelectCtrl* m_books;
    lm::ProblemLine* m_booksProblem;
};
