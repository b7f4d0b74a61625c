#pragma once

#include "locations/LibraryLocation.h"

#include <string>

class CLMBookMap;

/// What the windows have to agree on for a book to follow them.
enum class SyncType { None = 0, Verse = 1, Word = 2, Date = 3, Strong = 4 };

namespace lm
{

/// The facts of a book; texts in UTF-8, empty when the book doesn't say.
struct BookFacts {
    BookId id;
    std::int32_t edition = 0;
    SyncType syncType = SyncType::None;
    _EBookCategory category = ebcOtherBooks;
    std::string title = {};
    std::string abbreviation = {}; ///< of a translation, such as "KJV"
    std::string editionText = {};
    std::string copyright = {};
    std::string author = {};
    std::string publisher = {};
    std::string publisherLocation = {};
    std::string permission = {};
};

/// The facts that a file tells, but with the name that its translation has in the library.
BookFacts asInLibrary(BookFacts facts);

} // namespace lm

/// What an opened book says about itself. Kinds with more to say derive from it.
class CLMBookInformation
{
public:
    explicit CLMBookInformation(lm::BookFacts facts)
        : m_facts(std::move(facts))
    {
    }
    virtual ~CLMBookInformation() = default;

    lm::BookId GetBookId() const { return m_facts.id; }
    std::int32_t GetEditionId() const { return m_facts.edition; }
    SyncType GetSyncType() const { return m_facts.syncType; }
    _EBookCategory GetCategory() const { return m_facts.category; }
    const std::string& GetTitle() const { return m_facts.title; }
    const std::string& GetAbbreviation() const { return m_facts.abbreviation; }
    const std::string& GetEdition() const { return m_facts.editionText; }
    const std::string& GetCopyright() const { return m_facts.copyright; }
    const std::string& GetAuthor() const { return m_facts.author; }
    const std::string& GetPublisher() const { return m_facts.publisher; }
    const std::string& GetPublisherLocation() const { return m_facts.publisherLocation; }
    const std::string& GetPermission() const { return m_facts.permission; }

private:
    lm::BookFacts m_facts;
};

/// Whose verses the book counts: the name of a translation, or of the way in which this book alone does.
std::string numberingOf(const CLMBookInformation& book, const CLMBookMap* map);
