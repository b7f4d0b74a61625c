#pragma once

#include "lmfind/Units.h"
#include "lmglyph/LanguageTable.h"
#include "richtext/Range.h"
#include "volumectl/DiriDocument.h"

/// Searches a book for other programs, which get what was found as XML:
///
///     <SearchResults SectionsFound="1"><SearchString>love</SearchString>
///       <book location="file:///books/kjv" id="16908291" name="King James Version" caption="…" type="local">
///         <section name="John | 3 | 16" sectionkey="26137" key="998" level="3"/>
///         <wordlist><word value="love" type="word"/></wordlist></book></SearchResults>
class DIRISearch
{
public:
    /// The numbers are those that other programs know.
    enum class SearchType {
        Simple = 1,      ///< one word
        Advanced = 2,    ///< the words of a text that carries grammar
        GreekMorpho = 3, ///< its grammar
        Reference = 4,
        Text = 5,
        LM9Searcher = 6 ///< words of any language with AND, OR, NOT and XOR between them
    };
    explicit DIRISearch(DIRIDocument book, SearchType type = SearchType::Simple);

    // Each kind of search heeds what means something to it.
    lm::find::Units::Kind Proximity = lm::find::Units::Kind::Verse;
    bool CaseSensitive = false;
    bool Order = false; ///< AND means "followed by"
    bool Exact = false;
    bool InTitles = false;
    quint16 Language = lm::LanguageId::English;
    std::vector<quint16> LanguageArray = {}; ///< of each letter, when there are as many

    /// "All", or passages such as "Gen 1; John 3". When they can't be read, this is false and nothing changes.
    bool SetRange(const QString& range);

    /// False when there is no answer; then the results of the last one stay.
    bool SearchWord(const QString& text);
    const QByteArray& SearchResults() const { return m_results; }

private:
    DIRIDocument m_book;
    SearchType m_type;
    std::vector<Range> m_passages; ///< all when empty
    QByteArray m_results;
};
