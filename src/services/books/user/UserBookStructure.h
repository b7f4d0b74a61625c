#pragma once

#include "books/BookStructure.h"

class CLMBookMap;
namespace LMUserBook
{
class CLMUserBookManager;
}

/// The tree of a user book, which the user builds. LMUserBook::KindOf() tells what a key stands for. Pages don't follow
/// each other in these books.
///
/// The reference given with an item says what it is about, so that windows that follow a word or a passage find it. All
/// changes come to the book at once, or not at all.
class CLMUserBookStructure : public CLMBookStructure
{
public:
    /// Without a map, all references are taken to count like the book.
    explicit CLMUserBookStructure(std::shared_ptr<LMUserBook::CLMUserBookManager> book,
                                  const CLMBookMap* map = nullptr);

    std::vector<Child> GetChildKeys(std::int32_t key) const override;
    bool HasKey(std::int32_t key) const override;
    bool IsValidKey(std::int32_t key) const override;
    QString GetTitle(std::int32_t key) const override;

    /// Adds a subtopic to a topic, or a section to a subtopic. Its key, or 0 when it could not be added.
    std::int32_t AddItem(std::int32_t parent, const QString& caption, const CLMBookReference& reference = {});
    /// The parent may be the book or a topic as well.
    std::int32_t AddSection(std::int32_t parent, const QString& caption, const CLMBookReference& reference = {});
    /// One that somebody else has deleted comes back; at the top of the book, if its parent has gone, too.
    bool RestoreSection(std::int32_t section, std::int32_t parent, const QString& caption,
                        const CLMBookReference& reference);
    bool MoveSection(std::int32_t section, std::int32_t subtopic, const CLMBookReference& reference = {});
    /// Deletes a section, or a subtopic with all its sections; with their number, only if there are no others.
    bool DeleteItem(std::int32_t key, std::optional<std::size_t> known = {});
    /// See LMUserBook::CLMUserBookManager.
    std::size_t GetItemsMark() const;
    std::size_t CountOthersChanges() const;
    /// Renames a section or subtopic.
    bool RenameItem(std::int32_t key, const QString& caption, const CLMBookReference& reference = {});
    /// The sections of a topic or subtopic, or all of the book, in the order in which they were begun.
    std::vector<std::int32_t> GetItems(std::int32_t above) const;
    /// The verses of the subtopic that have a section, wherever that was moved.
    std::vector<BCV> GetSubtopicVerses(std::int32_t subtopic) const;
    /// As its file has it now.
    std::size_t CountWords(std::int32_t section) const;
    bool HasPictures(std::int32_t section) const;

protected:
    virtual bool AddSync(std::int32_t, const CLMBookReference&) { return true; }
    virtual void UpdateSync(std::int32_t, const CLMBookReference&) {}

    const std::shared_ptr<LMUserBook::CLMUserBookManager> m_book;
    const CLMBookMap* const m_map;
};

/// Topics are letters, their subtopics words.
class CLMWordUserBookStructure : public CLMUserBookStructure
{
public:
    using CLMUserBookStructure::CLMUserBookStructure;
    /// In the order of the alphabet.
    std::vector<Child> GetChildKeys(std::int32_t key) const override;
    std::shared_ptr<CLMBookReference> GetReference(std::int32_t key) const override;
    std::optional<std::int32_t> FindKey(const CLMBookReference& reference, bool exact) const override;
    /// The topic of a Latin or Greek letter, in either case and with any accent.
    std::optional<std::int32_t> FindLetterTopic(QChar letter) const;
    /// The same for the first letter of a name: that of "12 Apostles" is A.
    std::optional<std::int32_t> FindLetterTopicOf(const QString& name) const;

private:
    bool AddSync(std::int32_t key, const CLMBookReference& reference) override;
    void UpdateSync(std::int32_t key, const CLMBookReference& reference) override;
};

/// Topics are the books of the Bible, their subtopics chapters, counted like the Bible that the reader had when
/// he made the book.
class CLMVerseUserBookStructure : public CLMUserBookStructure
{
public:
    using CLMUserBookStructure::CLMUserBookStructure;
    /// The sections of a chapter stand in the order of its verses, whenever they were added.
    std::vector<Child> GetChildKeys(std::int32_t key) const override;
    std::shared_ptr<CLMBookReference> GetReference(std::int32_t key) const override;
    std::optional<std::int32_t> FindKey(const CLMBookReference& reference, bool exact) const override;

private:
    bool AddSync(std::int32_t key, const CLMBookReference& reference) override;
};

/// Topics are months, their subtopics days.
class CLMDateUserBookStructure : public CLMUserBookStructure
{
public:
    using CLMUserBookStructure::CLMUserBookStructure;
    QString GetWholeTitle(std::int32_t key) const override;
    std::shared_ptr<CLMBookReference> GetReference(std::int32_t key) const override;
    std::optional<std::int32_t> FindKey(const CLMBookReference& reference, bool exact) const override;
};
