#pragma once

#include "userdata/RssFeedStore.h"
#include "views/PageDocument.h"

namespace lm
{
class ProblemLine;
class ReportTable;
} // namespace lm

/// The articles of a feed, those not read yet in bold, above the one that is being read.
class CLMRssReportView : public QWidget
{
    Q_OBJECT

public:
    CLMRssReportView();

    CLMHtmlView* page() const { return m_page; }
    lm::ReportTable* list() const { return m_list; }

    /// The article that is chosen stays so, as long as it is there.
    void RefreshItems(const std::vector<CLMRssItem>& items);
    void SelectItemById(std::int32_t item);
    std::optional<std::int32_t> GetSelectedItem() const;
    /// The selected one.
    void MarkRead();
    void tell(const QString& problem);

signals:
    void itemChosen(std::int32_t item);

private:
    lm::ProblemLine* m_problem;
    lm::ReportTable* m_list;
    CLMHtmlView* m_page;
};

/// The window of a feed. It is fetched in the background, as often as the reader wants.
class CLMRssReportDoc : public lm::PageDocument
{
    Q_OBJECT

public:
    explicit CLMRssReportDoc(const QString& userData);

    void SetBookRecord(const LMLibrary::BookPtr& record) override;
    void ShowLocation(const CLMLocationPtr& location) override;
    /// Shows an article of a feed, whoever asks for it.
    void OnSync(const CLMLocationPtr& location, bool force) override;
    std::string GetURL() const override;
    void Refresh() override;
    bool BuildContextMenu(QMenu& menu) override;
    bool BuildTaskMenu(QMenu& menu) override;

private:
    CLMRssReportDoc(CLMRssReportView* view, const QString& userData);

    void AddArticleCommands();
    void SetTimes();
    void LoadFeed(const std::string& url);
    void ShowFeed(const QString& problem);
    void ShowItem(std::int32_t item);
    void OpenFullArticle();
    void RemoveItem();
    void RemoveAllItems();
    /// Empty when there is no article, or nothing more of it.
    QString GetFullArticle() const;

    CLMRssReportView* m_view;
    CLMRssFeedStore m_feeds;
    std::int32_t m_item = -1; ///< the one whose page was shown last
    QTimer m_patience;
};
