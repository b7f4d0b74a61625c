#pragma once

#include "books/BookCache.h"
#include "library/Library.h"
#include "locations/BookLookup.h"
#include "words/SearchRuns.h"

#include <QTemporaryDir>

/// Books of a few verses or words. All but Easton are ticked; the default ones are WEB and Easton.
class SmallLibrary : public lm::BookLookup
{
public:
    enum Book { kjv = 1, web = 2, gospels = 3, smith = 11, easton = 12, strongs = 21 };

    SmallLibrary();
    ~SmallLibrary() override;

    /// In a book that has it.
    std::int32_t section(Book book, const CLMBookReference& reference);

    QString folder(lm::BookId) const override { return m_folder.path(); }
    std::optional<std::string> anchor(lm::BookId book, std::int32_t section) const override;
    std::shared_ptr<CLMBookReference> reference(lm::BookId book, std::int32_t section) const override;
    std::string defaultTranslation() const override { return "KJV"; }

private:
    void addBible(Book book, const QString& abbreviation, std::initializer_list<std::uint8_t> parts);
    void addDictionary(Book book, const QString& title, const QStringList& words);
    void add(Book book, const QString& title, int category);

    QTemporaryDir m_folder;
    lm::SearchRuns m_runs;
    CLMBookFactory m_factory;

public:
    LMLibrary::CLibrary library;
    mutable CLMBookCache books{m_factory, library};
};
