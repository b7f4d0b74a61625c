#pragma once

#include "base/MemBuf.h"
#include "core/ParallelSettings.h"
#include "locations/BibleReference.h"

#include <string>
#include <vector>

class CLMBookCache;
class CLMBookInformation;
class CLMParallelLocation;

/// Makes the pages that show a passage or a word in several books, in columns or one below another. Books that
/// have nothing to do with the page are left out, and it tells of those that can't be opened.
class CLMParallelHtmlBuilder
{
public:
    /// The location outlives the builder.
    CLMParallelHtmlBuilder(CLMBookCache& books, const CLMParallelLocation& location, CLMParallelSettings settings);

    /// The passage in Bibles.
    CLMMemBufPtr BuildParallelHtml() const;
    /// The passage in Bibles, and what commentaries say about it.
    CLMMemBufPtr BuildParallelPlusHtml() const;
    /// The word in books of any kind.
    CLMMemBufPtr BuildParallelBooksHtml() const;

private:
    struct Text {
        std::shared_ptr<const CLMBookInformation> book;
        std::string html;
    };
    using Texts = std::vector<Text>;
    enum class Kind { Bible, Reference };

    struct Verse {
        std::string text;
        std::string name; ///< as "John 3:16"
    };
    /// What a Bible has for the page; no text where it lacks a verse.
    struct Column {
        std::shared_ptr<const CLMBookInformation> book;
        std::vector<Verse> verses;
        std::uint32_t chapter; ///< as it counts them itself
    };

    CLMMemBufPtr MakePage(const std::string& texts) const;
    std::string BuildVerseTable() const;
    std::vector<Column> CollectVerses() const;
    bool IsTable() const { return m_settings.m_layout != ParallelList; }
    Texts CollectPassage(Kind kind, BCV start) const;
    Texts CollectWordTexts() const;

    CLMBookCache& m_books;
    const CLMParallelLocation& m_location;
    CLMParallelSettings m_settings;
};
