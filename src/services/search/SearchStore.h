#pragma once

#include "search/BookHits.h"
#include "userdata/UserData.h"
#include "words/SearchRuns.h"

/// The runs of this session and those that the user has saved. Any thread may ask.
class CLMSearchStore : public lm::UserDataStore, public lm::SearchRuns
{
    Q_OBJECT

public:
    std::optional<CLMSearchParams> request(lm::RunKey run) const override;
    std::vector<std::int32_t> sectionHits(lm::RunKey run, lm::BookId book, std::int32_t section) const override;

    lm::RunKey RegisterRun(CLMSearchParams& request); // the next free second; a PARAM row unless there is one
    void AddBookHits(lm::RunKey run, lm::BookHits hits);
    std::vector<lm::BookId> GetBooks(lm::RunKey run) const;                      // ascending, as the window groups them
    lm::BookHitsPtr GetHits(lm::RunKey run, lm::BookId book) const;              // null: not searched (yet)
    int RemoveSectionHit(lm::RunKey run, lm::BookId book, std::int32_t section); // what is left; -1 for nothing done
    void RemoveBookHits(lm::RunKey run, lm::BookId book);
    void RemoveResult(lm::RunKey run); // from memory; what is saved stays
    lm::RunKey
    ReRegisterRun(lm::RunKey run); // the same run under a new key, so that saving keeps the old one; 0: no such run
    bool HasSavedResult(lm::RunKey run) const;
    bool DeleteResultRows(lm::RunKey run);                              // the saved ones
    bool SaveResult(lm::RunKey run);                                    // one transaction; false tells the user why
    bool LoadResult(lm::RunKey run, const CLMBookMap& map);             // prepares the request again
    std::vector<std::pair<lm::RunKey, QString>> LoadAllResults() const; // key and query, for the search pane
    std::vector<CLMSearchParams> LoadAllParams() const;                 // history, oldest use first
    void TouchParams(std::int32_t id, std::int32_t time);
signals:
    void resultSaved(lm::RunKey run); // "message 1945"
};
