#pragma once

#include "books/BookCache.h"
#include "books/parallel/GospelList.h"
#include "library/Library.h"
#include "locations/Versification.h"
#include "pages/PageStore.h"
#include "pages/ProtocolHandler.h"
#include "userdata/AnnotationStore.h"
#include "words/SearchRuns.h"

#include <QTemporaryDir>

/// A run that found the words with these numbers, everywhere.
struct OneRun : lm::SearchRuns {
    std::optional<CLMSearchParams> request(lm::RunKey run) const override
    {
        return run == 7 ? std::optional(CLMSearchParams()) : std::nullopt;
    }
    std::vector<std::int32_t> sectionHits(lm::RunKey, lm::BookId, std::int32_t) const override { return {1}; }
};

/// The stores that pages come from, with books of a few lines.
class TestSources
{
public:
    TestSources();

    /// Each line is a section: what it is about ("43 3:16", or a word), a tab, and its HTML. Without any, the book's
    /// file is missing.
    void addBook(std::int32_t id, const char* title, const QByteArray& lines, const char* translation = "",
                 _EBookCategory category = ebcOtherBooks);
    QString path(const QString& name) const { return m_folder.filePath(name); }
    lm::PageSources sources() const { return {library, map, gospels, notes, run, path("userdata.db3")}; }

private:
    QTemporaryDir m_folder;
    CLMBookFactory m_factory;

public:
    mutable LMLibrary::CLibrary library;
    CLMBookCache books;
    CLMMemBufMap pages;
    CLMBookMap map;
    CLMGospelList gospels{books, map};
    CLMAnnotationStore notes;
    OneRun run;
};
