#pragma once

#include "books/BookStructure.h"
#include "books/zid/ZidPassages.h"

#include <mutex>
#include <unordered_map>

class CLMBookMap;

/// The contents of a ZID book. Keys are the numbers of its nodes; the glossary is no part of it.
class CLMZidBookStructure : public CLMBookStructure
{
public:
    /// The translation is the one whose verse numbers the book follows.
    CLMZidBookStructure(const CCoreDeco& reader, std::string translation, const CLMBookMap* map);

    std::vector<Child> GetChildKeys(std::int32_t key) const override;
    bool HasKey(std::int32_t key) const override { return key == 0 || m_reader.TreeNode(key); }
    bool IsHeading(std::int32_t key) const override;
    QString GetTitle(std::int32_t key) const override;

    std::int32_t FindNextPageKey(std::int32_t key) const override;
    std::int32_t FindPreviousPageKey(std::int32_t key) const override;
    std::int32_t GetNextKey(std::int32_t key) const override;
    std::int32_t GetPreviousKey(std::int32_t key) const override;
    std::int32_t GetNextPage(std::int32_t key) const override;
    std::int32_t GetPreviousPage(std::int32_t key) const override;
    KeyRange GetPageRange(std::int32_t key) const override;
    std::int32_t GetPageKey(std::int32_t key) const override { return key; }

    std::string GetAnchor(std::int32_t key) const override;
    std::optional<std::int32_t> ParseAnchor(const std::string& anchor, std::int32_t keyOfPage) const override;

    std::shared_ptr<CLMBookReference> GetReference(std::int32_t key) const override;
    std::optional<std::int32_t> FindKey(const CLMBookReference& reference, bool exact) const override;

    /// The passage as the book counts it.
    std::vector<BCVRange> InOwnNumbers(const BCVRange& range) const;
    /// A key may come from anywhere, such as a link: nothing for one that the book doesn't have.
    std::optional<int> FindNode(std::int32_t key) const;
    const lm::ZidPassages& GetPassages() const { return m_passages; }

private:
    bool IsBesideVerses(std::int32_t key) const;

    CCoreDeco m_reader;
    lm::ZidPassages m_passages;
    std::string m_translation;
    const CLMBookMap* m_map;
    mutable std::mutex m_mutex; ///< for the titles
    mutable std::unordered_map<std::int32_t, QString> m_titles;
};
