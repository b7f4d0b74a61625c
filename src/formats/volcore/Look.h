#pragma once

#include "volcore/Records.h"

#include <optional>
#include <vector>

/// How the user wants to read a book.
struct RLookInfo {
    /// A colour counts where `set` is true. For links it means "underlined".
    struct Colour {
        std::uint8_t red = 0;
        std::uint8_t green = 0;
        std::uint8_t blue = 0;
        bool set = false;
    };

    enum Layout { Running, VersePerLine, WithDividers };

    Layout layout = Running;
    int morePoints = 0; ///< added to every size of the book
    /// Stands in for "Times New Roman", the face of ordinary text. "Default" is the one made for reading.
    std::string defaultFace = {};
    std::string fixedFace = {};
    std::string wingdingsFace = {};
    std::string symbolFace = {};
    Colour text = {};
    /// In place of the book's red.
    Colour red = {};
    Colour syncLinks = {};
    Colour bookLinks = {};
    Colour mediaLinks = {};
    Colour glossaryLinks = {};
};

/// A place in a book that outlives a new edition: found by node, else by passage, else by the titles that lead there.
struct RLocoData {
    std::optional<int> node = {};
    std::string path = {};
    RSync sync = {};
    /// For marks: the number of a word in the node.
    int value = 0;
};

/// What the user marked in a book: a range of words on a coloured ground, or a sign before a node.
struct RMarkData {
    enum Type { Sign, Range };

    int id = 0;
    std::uint32_t bookId = 0;
    std::int64_t time = 0; ///< the latest mark of a word is the one that shows
    Type type = Range;
    int colour = 0; ///< 0-8
    RLocoData start = {};
    RLocoData end = {};
};

using RMarkInfo = std::vector<RMarkData>;

enum class PageFlag : unsigned {
    NumberWords = 0x400,
    WithoutHebrewPoints = 0x800,
    WithoutHeadings = 0x1000 ///< those that stand between verses
};
Q_DECLARE_FLAGS(PageFlags, PageFlag)
Q_DECLARE_OPERATORS_FOR_FLAGS(PageFlags)
