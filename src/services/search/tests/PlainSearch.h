#pragma once

#include "words/SearchParams.h"
#include "words/SortedLists.h"

#include <set>

/// A search without index, shortcut or memory: it reads every word of the text for every term. What the quick ones
/// find has to be the same.

struct PlainWord {
    QString text;
    std::int32_t position = 0;
    bool isRed = false;
    bool isStrongs = false;
};

struct PlainSection {
    std::int32_t key = 0;
    BCV place; // of a verse; verse 0 is a heading
    std::vector<PlainWord> words;
    std::vector<PlainWord> title = {};
};

struct PlainBook {
    std::vector<PlainSection> sections = {};
    bool isBible = false;
    bool countsThrough = false; // positions go on from section to section
};

/// Token by token, as the pages are made.
PlainBook readZidBook(const QString& path);
PlainSection readHtml(std::int32_t key, const QString& html);

class PlainSearch
{
public:
    PlainSearch(const PlainBook& book, const CLMSearchParams& request);

    SectionList sections() const { return {m_found.sections.begin(), m_found.sections.end()}; }
    PositionTable words() const;

private:
    struct Found {
        std::set<std::int32_t> sections;
        std::set<std::pair<std::int32_t, std::int32_t>> words; // section, position
    };
    using Words = std::vector<PlainWord>;

    Found evaluate(const CLMSearchExpression& terms) const;
    Found findPhrase(const QStringList& phrase) const;
    Found combine(CLMSearchTerm::Operator op, const Found& a, const Found& b) const;
    bool isSearched(const PlainSection& section) const;
    std::int64_t unitOf(std::int32_t section) const;
    bool fits(const PlainWord& word, const QString& text) const;
    /// The words of the phrase that begins at a word; empty when none does.
    std::vector<std::size_t> match(const Words& words, std::size_t at, const QStringList& phrase) const;

    const PlainBook& m_book;
    const CLMSearchParams& m_request;
    Found m_found;
};
