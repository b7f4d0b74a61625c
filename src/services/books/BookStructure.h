#pragma once

#include "locations/BibleReference.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

/// A book as a tree of sections, and the way from page to page. Sections go by keys that mean something to their book
/// only; 0 is the root. What a kind of book doesn't answer itself is answered as by a book without sections.
class CLMBookStructure
{
public:
    struct Child {
        std::int32_t key;
        QString title;
    };
    struct KeyRange {
        std::int32_t first;
        std::int32_t last;
        friend bool operator==(const KeyRange&, const KeyRange&) = default;
    };

    CLMBookStructure() = default;
    virtual ~CLMBookStructure() = default;
    CLMBookStructure(const CLMBookStructure&) = delete;
    CLMBookStructure& operator=(const CLMBookStructure&) = delete;

    /// The answer of books that have no sections.
    static std::shared_ptr<CLMBookStructure> None();

    virtual std::vector<Child> GetChildKeys(std::int32_t) const { return {}; }
    /// Whether the section has children at this moment; the root of a book with sections always has.
    virtual bool HasKey(std::int32_t) const { return false; }
    /// Whether the section is a folder, that is, can have children.
    virtual bool IsValidKey(std::int32_t key) const { return HasKey(key); }
    /// Whether the section only stands above the text that readers look for.
    virtual bool IsHeading(std::int32_t key) const { return HasKey(key); }
    virtual QString GetTitle(std::int32_t) const { return {}; }
    /// As one knows it outside of the contents: an entry of a diary may be called like those of all other days.
    virtual QString GetWholeTitle(std::int32_t key) const { return GetTitle(key); }

    /// A key on the next or previous page; -1 when there is none.
    virtual std::int32_t FindNextPageKey(std::int32_t) const { return -1; }
    virtual std::int32_t FindPreviousPageKey(std::int32_t) const { return -1; }

    /// One step in reading order, or to the start of the next or previous page; the same key when there is none.
    virtual std::int32_t GetNextKey(std::int32_t key) const { return key; }
    virtual std::int32_t GetPreviousKey(std::int32_t key) const { return key; }
    virtual std::int32_t GetNextPage(std::int32_t key) const { return key; }
    virtual std::int32_t GetPreviousPage(std::int32_t key) const { return key; }

    /// The first and last section of the page that shows the key.
    virtual KeyRange GetPageRange(std::int32_t key) const { return {key, key}; }
    virtual std::int32_t GetPageKey(std::int32_t) const { return 0; }

    /// The name of the section's anchor in its page, and the way back. Some books count anchors within a page, so
    /// they need a key of that page.
    virtual std::string GetAnchor(std::int32_t) const { return {}; }
    virtual std::optional<std::int32_t> ParseAnchor(const std::string&, std::int32_t /*keyOfPage*/) const { return {}; }

    /// What the section is about. Never null; an empty reference when it is about nothing that others could follow.
    virtual std::shared_ptr<CLMBookReference> GetReference(std::int32_t) const
    {
        return std::make_shared<CLMBookReference>();
    }
    /// The section about that verse, word or day. When not exact, the nearest one will do.
    virtual std::optional<std::int32_t> FindKey(const CLMBookReference&, bool /*exact*/) const { return {}; }
    /// Whether a Bible leaves the verse out, for which FindKey() gives the one before.
    virtual bool IsLeftOut(const BCV&) const { return false; }
};

inline std::shared_ptr<CLMBookStructure> CLMBookStructure::None()
{
    static const auto none = std::make_shared<CLMBookStructure>();
    return none;
}
