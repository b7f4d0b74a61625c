#pragma once

#include "searchui/ResultModel.h"
#include "searchui/SearchServices.h"
#include "views/PageDocument.h"

#include <QElapsedTimer>
#include <QTimer>

class CLMSearchResultView;
class CLMSearchTextView;
namespace lm
{
class ReadingLine;
class SearchWindow;
} // namespace lm

/// The window of one search: what it has found so far, and the page of the chosen hit. With the window ends the search.
class CLMSearchResultDoc : public lm::PageDocument
{
    Q_OBJECT

public:
    explicit CLMSearchResultDoc(const lm::SearchServices& services);

    /// Takes the hits of a run as they come.
    void FollowRun(lm::RunKey run);
    lm::RunKey GetRun() const { return m_run; }
    /// It has found something that goes when the reader closes the window.
    bool IsUnsaved() const;
    /// False when that failed; the user then knows why.
    bool SaveResults();
    /// Its run is to be deleted, so nothing in it is worth a question any more.
    void GiveUpChanges() { m_isModified = false; }

    QString GetCaption() const override { return m_caption.isEmpty() ? GetTitle() : m_caption; }
    /// A hit of a run that is kept.
    void ShowLocation(const CLMLocationPtr& location) override;
    void OnSync(const CLMLocationPtr& location, bool force) override;
    std::string GetURL() const override;
    std::optional<CLMStudyViewEntry> CreateStudyViewEntry() const override;
    bool CanClose() override;

    bool BuildContextMenu(QMenu& menu) override;
    bool BuildTaskMenu(QMenu& menu) override;
    std::vector<lm::BookId> GetSearchedBooks() const override;
    bool ShowsNotes() const override;

    QString GetPaperTitle() const override;

protected:
    QString FindWhereToWrite() override;
    QString GetPaperSource() const override;

private:
    CLMSearchResultDoc(const lm::SearchServices& services, lm::SearchWindow* window);

    void AddCommands();
    void SetRun(lm::RunKey run);
    void ShowTitle();
    void FollowLibrary();
    /// One that has ended.
    void ShowRun(lm::RunKey run);
    void AddBook(lm::BookId book);
    void Finish();
    void ShowNothingFound();
    void ShowHit(const lm::ResultHit& hit);
    void GoToNextHit(int by);
    std::string GetLinkTarget(const QString& address) const;
    void FollowLink(const QString& address);
    void GoToSource();
    void WriteNote();
    bool CanSearchWithin() const;
    void SearchWithin();
    bool CanSearchAgain() const;
    void SearchAgain();
    bool HasUnsearched() const;
    bool CanSave() const;
    void AskAndSave();
    /// Hands all that was found to the queue of unseen pages, which copies or prints it.
    void SendResults(int task);

    void ShowRowMenu(const QPoint& position);
    void DeleteRow(const QModelIndex& row);

    lm::SearchServices m_services;
    lm::SearchWindow* m_window;
    lm::ResultModel& m_results;
    CLMSearchResultView* m_list;
    CLMSearchTextView* m_page;
    lm::ReadingLine* m_reading;
    QAction* m_again;
    QString m_caption;
    lm::RunKey m_run;
    std::string m_awaited; ///< the place to show once kept searches can be read
    lm::ResultHit m_hit;   ///< that is shown
    int m_mark = 0;        ///< the word of it to which the reader has gone
    QTimer m_rewritten;    ///< until the reader rests from writing the text that is shown
    QElapsedTimer m_found; ///< since the first hit came
    bool m_isFinished = false;
    bool m_isModified = false;     ///< the user has deleted hits
    mutable bool m_isKept = false; ///< for the next start, as it is now
};
