#pragma once

#include "books/Book.h"
#include "books/user/SummaryInfo.h"

#include <mutex>

class CLMBookMap;

class CLMBookLocation;
class CLMUserBookStructure;
namespace LMUserBook
{
class CLMUserBookManager;
}
namespace lm
{
class SearchRuns;
}

class CLMUserBookInformation : public CLMBookInformation
{
public:
    explicit CLMUserBookInformation(const LMUserBook::CSummaryInfo& header);
    LMUserBook::Organisation GetUserBookType() const { return m_type; }

private:
    LMUserBook::Organisation m_type;
};

/// A section as it stands in the contents.
struct CLMUserBookItem {
    std::int32_t parent = 0;
    QString name;
    std::shared_ptr<CLMBookReference> reference;
};

/// A book that the user writes.
class CLMUserBook : public QObject, public CLMBook
{
    Q_OBJECT

public:
    /// The search runs, whose hits are marked in the texts, outlive the book. So does the map; without one, all
    /// references are taken to count like the book.
    explicit CLMUserBook(const lm::SearchRuns& runs, const CLMBookMap* map = nullptr);

    void Open(const CLMLibraryLocation& location) override;

    /// Topics, subtopics and the book itself have pages that list what they hold.
    CLMMemBufPtr GetContent(const CLMLocation& location, CLMPageRequest request) const override;
    bool CanDisplay(const CLMLocation& location) const override;
    CLMMemBufPtr GetRangeContent(const BCVRange& range) const override;

    std::shared_ptr<const CLMBookInformation> GetInformation() const override { return GetUserBookInformation(); }
    std::shared_ptr<const CLMUserBookInformation> GetUserBookInformation() const;
    /// Null for a book that is not organised by words, verses or dates.
    std::shared_ptr<CLMBookStructure> GetStructure() const override;
    std::shared_ptr<CLMUserBookStructure> GetUserBookStructure() const { return m_structure; }
    std::shared_ptr<CLMSearchWordFinder> GetWordFinder() const override;
    std::shared_ptr<const CLMBookWordList> GetWordList() const override { return m_wordList; }

    /// Stores the HTML of a section of this book, and answers why it couldn't; the old text is then still there.
    /// `known` is the text that the writer changed: what others have made of it since stays too, and `html` is then
    /// what both have made. If somebody else has deleted the section, it comes back as the `item` that it was when this
    /// was called last.
    QString SaveSection(const CLMLocation& section, QString& html, const QString& known,
                        CLMUserBookItem* item = nullptr);
    CLMUserBookItem GetItem(const CLMLocation& section) const;
    /// Title and text of all sections in a topic, a subtopic or the book.
    std::vector<std::pair<QString, QString>> GetTextsBelow(std::int32_t topic) const;
    /// Whether the reader has deleted the section here, and with it what he was writing in any window.
    bool HasDeleted(const CLMLocation& section) const;
    QString GetFile() const;
    /// False when that was deleted, be it that another one is in its place.
    bool HasFile() const;
    /// What is written from now on stands in the file that the library has now.
    void FollowFile(const QString& path);
    /// Throws LMUserBook::CSummaryInfo::userbook_error when the name can't be written. The catalogue has a title of its
    /// own.
    void Rename(const QString& name);
    /// An import may have renamed it.
    void FollowName();

signals:
    /// Another text stands in one of its sections. Whichever thread stored it tells.
    void rewritten() const;
    /// Something was not stored, or can't be read. The sentence is for the user.
    void failed(const QString& problem) const;

private:
    std::optional<std::int32_t> FindKey(const CLMBookLocation& location) const;
    /// 0 when the place is no section of this book.
    std::int32_t FindOwnSection(const CLMLocation& location) const;
    std::string BuildUserBookNodePage(std::int32_t key) const;
    std::string BuildPropertiesPage() const;
    void KeepHeader() const;

    const lm::SearchRuns& m_runs;
    const CLMBookMap* const m_map;
    std::shared_ptr<LMUserBook::CLMUserBookManager> m_book;
    mutable std::mutex m_mutex; ///< of the information, which changes with the name
    std::shared_ptr<const CLMUserBookInformation> m_information;
    std::shared_ptr<CLMUserBookStructure> m_structure;
    std::shared_ptr<const CLMBookWordList> m_wordList;
};
