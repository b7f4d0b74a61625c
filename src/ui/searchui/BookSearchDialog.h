#pragma once

#include "searchui/SearchForm.h"

class CLMBook;
class CLMSearchResultView;
class CLMSearchTextView;
struct CLMMSHtmlTask;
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

    const CLMBook& GetBook() const { return *m_book; }
    // Of an accepted dialog.
    std::int32_t GetSection() const { return m_section; }
    const QString& GetResultHtml() const { return m_html; }

    void accept() override;

private:
    struct Searches;
    CLMSTSearchDialog(std::shared_ptr<CLMBook> book, std::unique_ptr<Searches> searches);

    void MakeOptions();
    void MakeResults();
    void Restore(const CLMSearchParams& request) override;
    void FillIn(CLMSearchParams& request) const override;
    void FollowSearchType();
    void Search();
    void ShowResults(lm::RunKey run);
    void ShowHit(std::int32_t section);
    void Finish();

    const std::shared_ptr<CLMBook> m_book;
    const std::unique_ptr<Searches> m_searches;
    lm::RunKey m_run;
    std::int32_t m_section = -1;
    std::shared_ptr<CLMMSHtmlTask> m_task; ///< makes the HTML
    QString m_html;

    QComboBox* m_type;
    lm::ResultModel* m_results = nullptr;
    CLMSearchResultView* m_list;
    CLMSearchTextView* m_page;
    QPushButton* m_insert;
};
