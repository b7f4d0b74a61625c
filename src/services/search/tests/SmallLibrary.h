#pragma once

#include "books/BookCache.h"
#include "locations/Versification.h"
#include "search/SearchStore.h"
#include "userdata/AnnotationStore.h"

#include <QTemporaryDir>

/// Two small Bibles, a book that is damaged, and one that is missing; notes and searches in an own "userdata.db3".
class SmallLibrary
{
public:
    static constexpr lm::BookId bible{1};
    static constexpr lm::BookId otherBible{2};
    static constexpr lm::BookId damaged{3};
    static constexpr lm::BookId missing{4};

    SmallLibrary();

    /// A prepared request.
    CLMSearchParams request(const QString& query, std::vector<lm::BookId> books) const;
    QString path(const QString& name) const { return m_folder.filePath(name); }

private:
    QTemporaryDir m_folder;

public:
    CLMBookMap map;
    CLMSearchStore searches;
    CLMAnnotationStore notes;
    CLMBookFactory factory;
    CLMBookCache books;
};
