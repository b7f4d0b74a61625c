#pragma once

#include "books/BookInformation.h"
#include "books/BookStructure.h"
#include "dodibooks/SyncKeys.h"
#include "volumectl/DiriDocument.h"

class CLMBookMap;

/// The contents of a DODI book. Keys are the numbers of its sections. A page shows the sections whose text forms one
/// block of the book, and its anchors count them from 0.
class CLMDiriBookStructure : public CLMBookStructure
{
public:
    CLMDiriBookStructure(DIRIDocument document, std::shared_ptr<const CLMBookInformation> information,
                         const CLMBookMap& map);

    std::vector<Child> GetChildKeys(std::int32_t key) const override;
    bool HasKey(std::int32_t key) const override;
    QString GetTitle(std::int32_t key) const override;

    std::int32_t FindNextPageKey(std::int32_t key) const override;
    std::int32_t FindPreviousPageKey(std::int32_t key) const override;
    std::int32_t GetNextKey(std::int32_t key) const override;
    std::int32_t GetPreviousKey(std::int32_t key) const override;
    std::int32_t GetNextPage(std::int32_t key) const override;
    std::int32_t GetPreviousPage(std::int32_t key) const override;
    KeyRange GetPageRange(std::int32_t key) const override;
    std::int32_t GetPageKey(std::int32_t key) const override;

    std::string GetAnchor(std::int32_t key) const override;
    std::optional<std::int32_t> ParseAnchor(const std::string& anchor, std::int32_t keyOfPage) const override;

    std::shared_ptr<CLMBookReference> GetReference(std::int32_t key) const override;
    std::optional<std::int32_t> FindKey(const CLMBookReference& reference, bool exact) const override;
    bool IsLeftOut(const BCV& verse) const override;

    /// The sections about a passage, in parts that have others between them; one whose first is behind its last is
    /// empty.
    std::vector<KeyRange> FindRange(const BCVRange& range) const;

private:
    /// These three take the book's own numbers.
    KeyRange FindOwnRange(const BCVRange& range) const;
    std::optional<std::int32_t> FindVerse(const BCV& verse) const;
    std::optional<std::int32_t> FindPassage(const BCV& verse, bool exact) const;
    BCV GetPassage(const cSectionsData& section) const;
    QDate GetDay(std::int32_t key) const;

    const DIRIDocument m_document;
    const std::shared_ptr<const CLMBookInformation> m_information;
    const CLMBookMap& m_map;
    const std::string m_numbering;
    const lm::SyncKeys m_keys;
};

/// The month and day that a title such as "March 5", "July" or "12" names; 0 for what it doesn't.
std::pair<int, int> ParseMonthDay(const QString& title);
