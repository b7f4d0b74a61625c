/*
 * Reads the text of a query into a tree of operands and operators by recursive descent. parseQuery
 * runs one Parser over the text; its methods look at the next token with peek, pass it with skip,
 * and share position, depth and error. An expression reads operands, and a bracketed operand reads
 * an expression again. The first error stays, as the loop ends on it and later checks set theirs
 * only when there is none.
 */
#include "lmfind/Query.h"

namespace lm::find
{

namespace
{

// Bounds the recursion: ten brackets within each other are read, the eleventh gives TooDeep.
constexpr int deepestGroup = 10;

constexpr std::pair<QStringView, Operator> operators[] = {
    {u"AND", Operator::And}, {u"&", Operator::And}, {u"OR", Operator::Or},   {u"|", Operator::Or},
    {u"NOT", Operator::Not}, {u"!", Operator::Not}, {u"XOR", Operator::Xor}, {u"X", Operator::Xor},
};

class Parser
{
public:
    explicit Parser(const cLanguageString& text)
        : m_text(text)
    {
    }

    Query parse()
    {
        Query query;
        if (peek().IsEmpty())
            return {{}, QueryError::Empty};
        query.expression = readExpression();
        // Left over is what can't continue an expression, such as the bracket in "grace (law)" or
        // the word in "(law) sin".
        if (m_error == QueryError::None && !peek().IsEmpty())
            m_error = QueryError::MoreBehindIt;
        query.error = m_error;
        return query;
    }

private:
    cLanguageString peek() const
    {
        qsizetype at = m_at;
        return m_text.GetNextToken(at, true);
    }
    void skip() { m_text.GetNextToken(m_at, true); }
    static bool isBracket(const cLanguageString& word, QChar bracket)
    {
        return word.GetLength() == 1 && word.text()[0] == bracket;
    }

    Expression readExpression()
    {
        Expression expression{readOperand(), {}};
        while (m_error == QueryError::None) {
            // No operator binds tighter: "a OR b AND c" is kept as a, OR b, AND c and evaluated as
            // (a OR b) AND c.
            const Operator operation = operatorOf(peek());
            if (operation == Operator::None)
                break;
            skip();
            expression.rest.emplace_back(operation, readOperand());
        }
        return expression;
    }

    Expression::Operand readOperand()
    {
        const cLanguageString word = peek();
        if (word.IsEmpty())
            m_error = QueryError::TermMissing;
        else if (operatorOf(word) != Operator::None)
            m_error = QueryError::OperatorForTerm;
        else if (isBracket(word, u')'))
            m_error = QueryError::ClosedForTerm;
        else
            return isBracket(word, u'(') ? readGroup() : Expression::Operand{readTerm(), {}};
        return {};
    }

    Expression::Operand readGroup()
    {
        skip();
        if (++m_depth > deepestGroup) {
            m_error = QueryError::TooDeep;
            return {};
        }
        Expression::Operand group{{}, {readExpression()}};
        --m_depth;
        if (m_error == QueryError::None && !isBracket(peek(), u')'))
            m_error = QueryError::NotClosed;
        skip();
        return group;
    }

    cLanguageString readTerm()
    {
        cLanguageString term;
        for (cLanguageString word = peek(); !word.IsEmpty(); word = peek()) {
            if (operatorOf(word) != Operator::None || isBracket(word, u'(') || isBracket(word, u')'))
                break;
            // The space needs a language, too, and takes that of the character before it.
            if (!term.IsEmpty())
                term += {QStringLiteral(" "), term.languageAt(term.GetLength() - 1)};
            term += word;
            skip();
        }
        return term;
    }

    const cLanguageString& m_text;
    qsizetype m_at = 0;
    int m_depth = 0;
    QueryError m_error = QueryError::None;
};

} // namespace

Operator operatorOf(const cLanguageString& word)
{
    // The same letters in another language are a word to search for. The comparison below is
    // exact, so "and" stays part of a term.
    if (word.GetLanguage() != LanguageId::English)
        return Operator::None;
    const auto found = std::ranges::find(operators, QStringView(word.text()), &std::pair<QStringView, Operator>::first);
    return found == std::end(operators) ? Operator::None : found->second;
}

Query parseQuery(const cLanguageString& text)
{
    return Parser(text).parse();
}

} // namespace lm::find
