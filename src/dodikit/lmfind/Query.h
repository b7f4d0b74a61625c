#pragma once

#include "lmglyph/LanguageString.h"

#include <utility>
#include <vector>

/// What is asked of books: terms with operators between them, which hold from left to right. Brackets group; several
/// words in a row are one term.
///
///     grace AND (law OR "works") NOT sin
namespace lm::find
{

enum class Operator { None, And, Or, Not, Xor };
/// Only in capitals, and as "&", "|", "!" and "X".
Operator operatorOf(const cLanguageString& word);

/// The numbers are those that other programs know.
enum class QueryError {
    None = 0,
    Empty = 1,
    OperatorForTerm = 2,
    MoreBehindIt = 3,
    ClosedForTerm = 4,
    NotClosed = 5,
    TermMissing = 6,
    TooDeep = 7,
    Refused = 9 ///< a term that can't be searched for
};

struct Expression {
    struct Operand {
        cLanguageString term;          ///< empty for a group
        std::vector<Expression> group; ///< one, or none
    };
    Operand first;
    std::vector<std::pair<Operator, Operand>> rest;
};

struct Query {
    Expression expression;
    QueryError error = QueryError::None;
};
Query parseQuery(const cLanguageString& text);

/// `evaluate` finds a term; `combine` joins what was found to what stands before the operator.
template <class Found, class Evaluate, class Combine>
Found evaluateQuery(const Expression& expression, const Evaluate& evaluate, const Combine& combine)
{
    const auto operand = [&](const Expression::Operand& part) {
        return part.group.empty() ? evaluate(part.term) : evaluateQuery<Found>(part.group.front(), evaluate, combine);
    };
    Found found = operand(expression.first);
    for (const auto& [operation, part] : expression.rest)
        combine(found, operation, operand(part));
    return found;
}

} // namespace lm::find
