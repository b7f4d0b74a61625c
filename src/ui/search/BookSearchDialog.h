#pragma once

#include "searchui/SearchForm.h"

class CLMBook;
class CLMSearchResultView;
class CLMSearchTextView;
class QCheckBox;
class QPushButton;
namespace lm
{
class ResultModel;
}

/// Searches one book, shows what is found, and gives the chosen place to whoever opened the dialog: another program. It
/// needs no main window.
class CLMSTSearchDialog : public lm::SearchForm
{
    Q_OBJECT

public:
    explicit CLMSTSearchDialog(std::shared_ptr<CLMBook> book);
    ~CLMSTSearchDialog() override;

    /// Empty unless the dialog was accepted.
    const QString& GetResultHtml() const { return m_html; }

    void accept() override;

private:
    struct Searches;
    CLMSTSearchDialog(std::shared_ptr<CLMBook> book, std::unique_ptr<Searches> searches);

    void MakeOptions();
    void MakeResults();
    void Restore(const CLMSearchParams& request) override;
    void FollowSearchType();
    void Search();
    void ShowResults(lm::RunKey run);
    void ShowHit(std::int32_t section);

    const std::shared_ptr<CLMBook> m_book;
    const std::unique_ptr<Searches> m_searches;
    lm::RunKey m_run;
    QString m_html;

    QComboBox* m_type;
    QCheckBox* m_matchCase;
    QCheckBox* m_wordForms;
    QCheckBox* m_synonyms;
    QCheckBox* m_jesusWords;
    lm::ResultModel* m_results = nullptr;
    CLMSearchResultView* m_list;
    CLMSearchTextView* m_page;
    QPushButton* m_insert;
};
