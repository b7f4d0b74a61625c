#pragma once

#include <QString>

#include <memory>
#include <vector>

struct CLMSearchTerm;

/// What a query asks for: operands and the operators between them, from left to right, none before another. Two
/// operands may stand side by side; the search decides what that means.
using CLMSearchExpression = std::vector<CLMSearchTerm>;

struct CLMSearchTerm {
    enum class Kind {
        Group = 0, ///< a part in brackets
        Word = 1,
        GreekWord = 2,
        MorphTag = 3,
        GreekLemma = 4,
        LemmaWithTag = 5,
        HebrewWord = 6,
        Operator = 7,
        Phrase = 8 ///< words side by side, where phrases are searched: a group
    };
    enum class Operator { Or = 0, And = 1, Not = 2, Xor = 3 };

    Kind kind = Kind::Word;
    /// The word, lemma or tag, in the form of lm::plainWord().
    QString text;
    /// The tag of a lemma with a tag.
    QString tag;
    /// The text holds "*" or "?".
    bool isPattern = false;
    Operator op = Operator::Or;
    /// Copies of an expression share their groups.
    std::shared_ptr<const CLMSearchExpression> group;
};

enum class SearchError {
    None = 0,
    InvalidWord = 1,
    BracketOrder = 2,
    WordOrder = 3,
    ReferenceRange = 4,
    EmptyQuery = 5
};

/// For the user.
QString GetSearchErrorText(SearchError error);

struct QueryModes {
    bool greek = false;   ///< Latin letters are morphology tags
    bool lemma = false;   ///< Greek words are lemmas, and "lemma:tag" asks for both at once
    bool phrase = false;  ///< neither operators nor brackets
    bool phrases = false; ///< words side by side are one operand
    bool titles = false;  ///< neither Greek nor Hebrew
};

/// The expression is empty when the query has an error.
SearchError ParseSearchExpression(QStringView query, QueryModes modes, CLMSearchExpression& expression);
