#pragma once

#include "books/zid/ZidBook.h"
#include "words/SearchRuns.h"

#include <QTemporaryDir>

/// A run that found the words at the given places.
struct OneRun : lm::SearchRuns {
    std::optional<CLMSearchParams> request(lm::RunKey) const override { return CLMSearchParams(); }
    std::vector<std::int32_t> sectionHits(lm::RunKey, lm::BookId, std::int32_t section) const override
    {
        return section == 0 ? hits : std::vector<std::int32_t>();
    }
    std::vector<std::int32_t> hits;
};

/// Books of a few verses, whose words tell where they stand: "alpha2" is in the second verse of the first chapter.
/// The third verse of Genesis 1 is missing.
class SmallBooks
{
public:
    static constexpr lm::BookId bibleId{51970324};
    static constexpr lm::BookId commentaryId{355};

    SmallBooks();
    QString path(const QString& name) const { return m_folder.filePath(name); }
    std::shared_ptr<CLMZidBook> open(const QString& name) const;

    OneRun run;

private:
    QTemporaryDir m_folder;
};
