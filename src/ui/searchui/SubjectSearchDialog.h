#pragma once

#include "library/Library.h"
#include "searchui/SearchForm.h"

/// The form for searches in a book that lists passages by subject.
class CLMSimplSubjScriptureSearchDlg : public lm::SearchForm
{
    Q_OBJECT

public:
    CLMSimplSubjScriptureSearchDlg(QWidget* parent, const lm::SearchServices& services);

    /// The books to choose from; a dictionary stands in for a topical book that is missing.
    static std::vector<LMLibrary::BookPtr> GetBooks(LMLibrary::CLibrary& library);

    void accept() override;

protected:
    CLMSimplSubjScriptureSearchDlg(QWidget* parent, const lm::SearchServices& services, const QString& title,
                                   std::optional<std::int32_t> first);

private:
    void Restore(const CLMSearchParams& request) override;
    void FillIn(CLMSearchParams& request) const override;

    QComboBox* m_book;
};

/// The same form, to search again in what a run has found.
class CLMSimplSubjScriptureSearchInFoundDlg : public CLMSimplSubjScriptureSearchDlg
{
    Q_OBJECT

public:
    CLMSimplSubjScriptureSearchInFoundDlg(QWidget* parent, const lm::SearchServices& services, std::int32_t request);
};
