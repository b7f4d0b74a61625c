#pragma once

#include "lmfind/Query.h"
#include "lmfind/Units.h"

#include <functional>

namespace lm::find
{

/// By section, the places of its words, which count from 0 and ascend.
using WordPlaces = std::map<int, std::vector<int>>;

/// An occurrence within a unit, whose words count through its sections.
struct Span {
    int start = 0;
    int end = 0;
};

/// What a part of a query has found in a book.
struct Found {
    KeySet sections;
    WordPlaces words;                         ///< of the terms, wherever they were found
    std::vector<cLanguageString> terms;       ///< those that count for the result
    std::map<int, std::vector<Span>> spans;   ///< by the first section of a unit
    std::vector<cLanguageString> concordance; ///< words of the book that fit the terms
};

/// Whether the words at these places, of a section each, are the ones that were meant.
using Occurrence = std::vector<std::pair<int, int>>;
using Accept = std::function<bool(const Occurrence&)>;

/// Where the words follow each other. One without places stands for any.
Found findPhrase(const std::vector<WordPlaces>& words, const Units& units, const Accept& accept = {});

enum class Order { Any, AsAsked };
/// What a unit has counts as being in one place. In order, AND means "followed by", and NOT "not followed by".
void combine(Found& left, Operator operation, Found right, const Units& units, Order order = Order::Any);

/// Both lists ascend.
void addPlaces(std::vector<int>& places, const std::vector<int>& more);

} // namespace lm::find
