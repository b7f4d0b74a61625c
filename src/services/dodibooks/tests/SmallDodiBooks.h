#pragma once

#include "books/BookFactory.h"
#include "books/WordFinder.h"
#include "dodibooks/ZippedBook.h"
#include "locations/Versification.h"
#include "words/SearchRuns.h"

/// A run that asked and found what the test says.
struct LastRun : lm::SearchRuns {
    std::optional<CLMSearchParams> request(lm::RunKey) const override { return params; }
    std::vector<std::int32_t> sectionHits(lm::RunKey, lm::BookId, std::int32_t section) const override;

    CLMSearchParams params;
    WordHits hits;
};

/// "bible" has two books, of which John has verses in two chapters; "lexicon" has Greek words, two of which differ in
/// their accent only; "daily" has two days of a month, one of them with drawings.
class SmallDodiBooks
{
public:
    static constexpr lm::BookId bibleId{0x013F01F0};

    SmallDodiBooks();
    QString path(const QString& name) const { return m_folder.filePath(name); }
    CLMBookPtr open(const QString& name) const;
    void pack(const QString& folder, const QString& package) const;

    LastRun run;
    CLMBookFactory factory;

private:
    QTemporaryDir m_folder;
    CLMBookMap m_map;
    CLMBookPtr m_bible;
    const CLMDiriBookModule::Program m_program{run, m_map, [this](lm::BookId) { return m_bible; }};
};
