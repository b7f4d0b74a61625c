#pragma once

#include "search/BookHits.h"
#include "userdata/UserData.h"
#include "words/SearchRuns.h"

#include <QDateTime>

#include <map>

/// The runs of this session and those that the user has saved. Any thread may ask.
class CLMSearchStore : public lm::UserDataStore, public lm::SearchRuns
{
    Q_OBJECT

public:
    CLMSearchStore();
    ~CLMSearchStore() override;

    std::optional<CLMSearchParams> request(lm::RunKey run) const override;
    std::vector<std::int32_t> sectionHits(lm::RunKey run, lm::BookId book, std::int32_t section) const override;

    // --- runs in memory

    /// The key is the next free second. The request gets the last place in the history, and an id unless it has one, as
    /// soon as the disk has taken it.
    lm::RunKey RegisterRun(const CLMSearchParams& request);
    void AddBookHits(lm::RunKey run, lm::BookHits hits);
    /// When the run was made: keys begin anew in 2038.
    static QDateTime GetTime(lm::RunKey run, qint64 now = QDateTime::currentSecsSinceEpoch());
    /// Ascending, as the window groups them.
    std::vector<lm::BookId> GetBooks(lm::RunKey run) const;
    /// Null: not searched (yet).
    lm::BookHitsPtr GetHits(lm::RunKey run, lm::BookId book) const;
    /// What is left; -1 for nothing done.
    int RemoveSectionHit(lm::RunKey run, lm::BookId book, std::int32_t section);
    void RemoveBookHits(lm::RunKey run, lm::BookId book);
    /// What is saved stays.
    void RemoveResult(lm::RunKey run);
    /// As its window shows it, saved by the user or not, it can be loaded after a restart, until it is removed.
    void KeepResult(lm::RunKey run);
    bool IsKept(lm::RunKey run) const;
    /// The same run under a new key, so that saving it keeps what the old one saved; 0 when there is no such run.
    lm::RunKey ReRegisterRun(lm::RunKey run);

    // --- saved runs

    /// Who tells from which file a book comes (CLMBookCache::GetPrinting). What was found in another one isn't true.
    void SetPrintingOf(std::function<std::string(lm::BookId)> printingOf) { m_printingOf = std::move(printingOf); }
    bool HasSavedResult(lm::RunKey run) const;
    /// Whole or not at all; failed() tells the user why not.
    bool SaveResult(lm::RunKey run);
    bool DeleteResultRows(lm::RunKey run);
    /// Brings a kept or saved run into memory, ready for pages to mark its hits.
    bool LoadResult(lm::RunKey run, const CLMBookMap& map);
    struct SavedSearch {
        lm::RunKey run;
        CLMSearchParams request;
        friend bool operator==(const SavedSearch&, const SavedSearch&) = default;
    };
    /// In the order in which they were saved.
    std::vector<SavedSearch> LoadAllResults() const;
    /// Saves here what was saved in another file with the same tables, unless the same search is saved already. Books
    /// and notes may have other numbers here than there. Answers how many came; on failure `problem` tells the user
    /// why.
    int TakeOver(const QString& other, const std::map<std::int32_t, std::int32_t>& books,
                 const std::map<std::int32_t, std::int32_t>& notes, QString& problem);

    // --- history

    /// Those used longest ago first.
    std::vector<CLMSearchParams> LoadAllParams() const;

signals:
    void resultSaved(lm::RunKey run);

private:
    struct Run {
        CLMSearchParams request;
        std::map<lm::BookId, lm::BookHitsPtr> books = {};
        bool isUnsaved = false; ///< so nobody has to ask the disk, which may be busy
    };
    std::optional<Run> find(lm::RunKey run) const;
    static bool storeAs(Connection& database, lm::RunKey key, lm::RunKey run, std::optional<Run> found);
    void storeSoon(std::function<void(Connection&)> work);
    lm::RunKey add(Run run);

    std::function<std::string(lm::BookId)> m_printingOf = [](lm::BookId) { return std::string(); };
    mutable std::mutex m_runsMutex;
    std::map<lm::RunKey, Run> m_runs;
};
