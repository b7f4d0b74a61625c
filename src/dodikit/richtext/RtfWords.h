#pragma once

#include "richtext/Document.h"

#include "base/RtfTokens.h"

#include <span>
#include <string_view>
#include <variant>

/// The words of rich text that are a member's value and nothing else, for reader and writer alike.
namespace lm::rich
{

/// A switch is on unless the word has a 0. Of words for a choice, the last one holds. Others are followed by a number.
template <class Format>
struct Word {
    std::string_view name;
    std::variant<bool Format::*, int Format::*, Colour Format::*> member;
    int value = 0; ///< the choice, or what the word means without its number
    int unit = 1;  ///< in twips
    bool isChoice = false;
};

template <class Format, class Value>
constexpr Word<Format> choice(std::string_view name, Value Format::*member, int value)
{
    return {name, member, value, 1, true};
}

/// In the order in which they are written.
template <class Format>
std::span<const Word<Format>> wordsOf();
template <>
std::span<const Word<CharFormat>> wordsOf();
template <>
std::span<const Word<ParaFormat>> wordsOf();
template <>
std::span<const Word<TableRow>> wordsOf();
template <>
std::span<const Word<SectionFormat>> wordsOf();
template <>
std::span<const Word<DocFormat>> wordsOf();
template <>
std::span<const Word<Font>> wordsOf();
template <>
std::span<const Word<Border>> wordsOf();
template <>
std::span<const Word<TabStop>> wordsOf();
template <>
std::span<const Word<Picture>> wordsOf();

template <>
std::span<const Word<Shading>> wordsOf();

/// Shading of cells has the same words behind "cl", but for two of them.
std::string_view cellShading(std::string_view ofParagraph);
std::string_view paragraphShading(std::string_view ofCell);

/// The side of a border, by the word before its own; "box" for all of a paragraph.
inline constexpr std::array paragraphSides = {"brdrl", "brdrt", "brdrr", "brdrb"};
inline constexpr std::array cellSides = {"clbrdrl", "clbrdrt", "clbrdrr", "clbrdrb"};
inline constexpr std::array rowSides = {"trbrdrl", "trbrdrt", "trbrdrr", "trbrdrb", "trbrdrh", "trbrdrv"};

std::span<const RtfTokens::NamedLetter> namedLetters();

/// What a closing brace leaves as it is.
CharFormat afterGroup(CharFormat outer, const CharFormat& inner);

} // namespace lm::rich
