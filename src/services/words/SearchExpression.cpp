/*
 * Turns a typed query into a tree of search terms. QueryReader cuts the text into brackets,
 * operators and words, and parse() puts each into the innermost open group, then joins
 * neighbouring words into phrases if the modes ask for it and checks the order of operators. The
 * modes decide much on the way: whether Latin letters are a form tag, whether a Greek word is a
 * lemma, and whether signs and brackets count at all. On an error the caller gets an empty
 * expression.
 */
#include "words/SearchExpression.h"

#include "words/Words.h"

namespace
{

using Kind = CLMSearchTerm::Kind;
using Operator = CLMSearchTerm::Operator;

// ASCII digits only; QChar::isDigit() would also accept those of other scripts.
bool isDigit(QChar c)
{
    return c >= u'0' && c <= u'9';
}

bool isLatinLetter(QChar c)
{
    return c.unicode() < 0x80 && c.isLetter();
}

bool isWildcard(QChar c)
{
    return c == u'*' || c == u'?';
}

// Includes signs that are operators elsewhere, such as "!" and "&"; next() therefore tests for an
// operator before it reads a tag.
bool isTagCharacter(QChar c)
{
    return isLatinLetter(c) || isDigit(c) || QStringView(u"!&+-/^").contains(c);
}

/// A letter of a script whose words the indexes don't know.
bool isForeignLetter(QChar c)
{
    return c.unicode() >= 0x100 && c.isLetter() && !IsWordLetter(c.unicode());
}

std::optional<Operator> operatorNamed(QStringView word)
{
    // Typed while the keyboard writes Greek, they look alike, and no Greek word is written so.
    static const QHash<QString, Operator> operators = {
        {QStringLiteral("ΟΡ"), Operator::Or},   {QStringLiteral("ΑΝΔ"), Operator::And},
        {QStringLiteral("ΝΟΤ"), Operator::Not}, {QStringLiteral("ΧΟΡ"), Operator::Xor},
        {QStringLiteral("OR"), Operator::Or},   {QStringLiteral("AND"), Operator::And},
        {QStringLiteral("NOT"), Operator::Not}, {QStringLiteral("XOR"), Operator::Xor}};
    // The comparison is exact, so "or" in small letters stays a word.
    const auto found = operators.find(word.toString());
    return found == operators.end() ? std::nullopt : std::optional(*found);
}

// Only the sign itself is judged here; next() also wants a space behind it. A capital "X" is thus
// an operator in "a X b", but begins a word in "Xerxes".
std::optional<Operator> operatorSign(QChar c)
{
    switch (c.unicode()) {
    case u'|':
        return Operator::Or;
    case u'&':
        return Operator::And;
    case u'!':
        return Operator::Not;
    case u'X':
        return Operator::Xor;
    default:
        return std::nullopt;
    }
}

/// The kind of a word by its letters; nothing when it mixes scripts.
std::optional<Kind> kindByScript(QStringView word)
{
    // Digits and wildcards have no say, so "12" and "*" are plain words. Letters neither Greek nor
    // Hebrew count as Word.
    std::optional<Kind> kind;
    for (const QChar c : word) {
        if (!c.isLetter())
            continue;
        const QChar::Script script = c.script();
        const Kind letterKind = script == QChar::Script_Greek    ? Kind::GreekWord
                                : script == QChar::Script_Hebrew ? Kind::HebrewWord
                                                                 : Kind::Word;
        if (kind && *kind != letterKind)
            return std::nullopt;
        kind = letterKind;
    }
    return kind.value_or(Kind::Word);
}

// The text stays empty, which is why next() asks for the kind before it drops terms without text.
CLMSearchTerm makeOperator(Operator op)
{
    CLMSearchTerm term;
    term.kind = Kind::Operator;
    term.op = op;
    return term;
}

CLMSearchTerm makeGroup(std::shared_ptr<const CLMSearchExpression> group)
{
    CLMSearchTerm term;
    term.kind = Kind::Group;
    term.group = std::move(group);
    return term;
}

/// Cuts a query into words, operators and brackets.
class QueryReader
{
public:
    enum class Token { End, Invalid, Opening, Closing, Term };

    QueryReader(QStringView query, QueryModes modes)
        : m_query(query)
        , m_modes(modes)
    {
    }

    /// Fills the term when there is one.
    Token next(CLMSearchTerm& term)
    {
        // Each round either returns a token or goes past something that is none, such as
        // punctuation. In a phrase, brackets are passed over in this way too.
        while (m_at < m_query.size()) {
            const QChar c = m_query[m_at];
            if (!m_modes.phrase && (c == u'(' || c == u')')) {
                ++m_at;
                return c == u'(' ? Token::Opening : Token::Closing;
            }
            // Tested before anything is skipped, since such a letter would otherwise vanish from
            // the query as if it were punctuation.
            if (isForeignLetter(c))
                return Token::Invalid;
            // In a phrase, which may be copied from a text, signs are punctuation.
            if (const auto sign = operatorSign(c); sign && peek(1).isSpace() && !m_modes.phrase) {
                ++m_at;
                term = makeOperator(*sign);
                return Token::Term;
            }
            if (!startsTerm()) {
                ++m_at;
                continue;
            }
            const Token token = readTerm(term);
            // A tag of signs alone comes back without text. It has been read past, so the loop
            // simply goes on behind it.
            if (token == Token::Invalid || term.kind == Kind::Operator || !term.text.isEmpty())
                return token;
        }
        return Token::End;
    }

private:
    QChar peek(qsizetype distance = 0) const
    {
        // The null character beyond the end is no letter, digit, space or sign, so callers need no
        // check of their own for the end. It also means that an operator sign as the last
        // character isn't taken for an operator.
        return m_at + distance < m_query.size() ? m_query[m_at + distance] : QChar();
    }

    bool startsTerm() const
    {
        const QChar c = peek();
        return isWildcard(c) || isDigit(c) || IsWordLetter(c.unicode()) || (m_modes.greek && isTagCharacter(c));
    }

    Token readTerm(CLMSearchTerm& term)
    {
        const qsizetype start = m_at;
        // Looks past leading wildcards for the first character that tells what kind of term this
        // is.
        while (isWildcard(peek()))
            ++m_at;
        const QChar first = peek();
        // "*:N-GSM" is any word of that form, which is the tag alone.
        if (m_modes.greek && first == u':' && m_at > start && m_query[m_at - 1] == u'*' && isTagCharacter(peek(1))) {
            // Drops the "*" and the ":" and reads again from the tag on.
            ++m_at;
            return readTerm(term);
        }
        // The wildcards belong to the term, so reading starts anew in front of them.
        m_at = start;

        term = {};
        // With Greek on, a Latin letter, a digit or a sign begins a tag, and so do wildcards with
        // no word letter behind them. Greek and Hebrew letters still begin a word.
        if (m_modes.greek && (isTagCharacter(first) || !IsWordLetter(first.unicode())))
            term.text = readTag();
        else
            term.text = readWord(isDigit(first));
        term.isPattern = std::any_of(term.text.cbegin(), term.text.cend(), isWildcard);
        // Comes before the script is judged, so that "OR" isn't taken for a tag while Greek is on,
        // nor its Greek lookalike for a Greek word.
        if (const auto op = operatorNamed(term.text)) {
            term = makeOperator(*op);
            return Token::Term;
        }

        const auto kind = kindByScript(term.text);
        if (!kind)
            return Token::Invalid;
        term.kind = *kind;
        // With Greek on, whatever has neither Greek nor Hebrew letters is a tag.
        if (m_modes.greek && *kind == Kind::Word)
            term.kind = Kind::MorphTag;
        if (m_modes.lemma && *kind == Kind::GreekWord)
            return readLemmaTag(term);
        return Token::Term;
    }

    /// A "!" right behind a word is punctuation, as in "Hear, O Israel! The".
    QString readWord(bool isNumber)
    {
        const QStringView rest = m_query.sliced(m_at);
        const QStringView word =
            isNumber ? ExtractNumberWord(rest, Wildcards::Allowed) : ExtractLetterWord(rest, Wildcards::Allowed);
        m_at += word.size();
        // Without this the "!" and the space behind it would be read as the operator for "not".
        // That sign therefore has to stand apart from the word before it.
        if (peek() == u'!')
            ++m_at;
        return lm::plainWord(word);
    }

    QString readTag()
    {
        const qsizetype start = m_at;
        while (isTagCharacter(peek()) || isWildcard(peek()))
            ++m_at;
        const QStringView tag = m_query.sliced(start, m_at - start);
        // "N-NSM" and "*" say something, "-" or "+/" doesn't.
        const bool saysSomething =
            std::any_of(tag.begin(), tag.end(), [](QChar c) { return c.isLetterOrNumber() || isWildcard(c); });
        return saysSomething ? tag.toString() : QString();
    }

    /// The ":" and the tag that may follow a lemma.
    Token readLemmaTag(CLMSearchTerm& term)
    {
        term.kind = Kind::GreekLemma;
        // Remembered so that spaces are given back when no ":" follows; the next term then starts
        // where the lemma ended.
        const qsizetype end = m_at;
        skipSpaces();
        if (!m_modes.greek || peek() != u':') {
            m_at = end;
            return Token::Term;
        }
        ++m_at;
        // Spaces are allowed on both sides of the ":", so "λόγος : N-NSM" is one term. A ":" with
        // no tag behind it makes the query invalid.
        skipSpaces();
        term.kind = Kind::LemmaWithTag;
        term.tag = readTag();
        return term.tag.isEmpty() ? Token::Invalid : Token::Term;
    }

    void skipSpaces()
    {
        while (peek().isSpace())
            ++m_at;
    }

    QStringView m_query;
    QueryModes m_modes;
    qsizetype m_at = 0;
};

/// Signs alone, as in "πίστεως * Χριστοῦ", stand for a word of the language beside them.
void takeLanguages(CLMSearchExpression& phrase)
{
    // Only terms of the plain kind qualify. Where Greek is on, wildcards alone are already tags
    // and remain so.
    const auto isWordOfSigns = [](const CLMSearchTerm& term) {
        return term.kind == Kind::Word && std::ranges::none_of(term.text, [](QChar c) { return c.isLetterOrNumber(); });
    };
    // Signs at the start take the kind of the first real word, later ones that of the term before
    // them. In "* πίστεως ? Israel" both signs become Greek words; a phrase of signs alone stays
    // plain.
    const auto first = std::ranges::find_if_not(phrase, isWordOfSigns);
    Kind kind = first == phrase.end() ? Kind::Word : first->kind;
    for (CLMSearchTerm& term : phrase)
        isWordOfSigns(term) ? term.kind = kind : kind = term.kind;
}

/// Words side by side become one operand.
void joinPhrases(CLMSearchExpression& expression)
{
    // Operators and groups end a run of words. A phrase made earlier has a group as well, so it
    // isn't joined again.
    const auto isWord = [](const CLMSearchTerm& term) { return term.kind != Kind::Operator && !term.group; };
    CLMSearchExpression joined;
    for (auto term = expression.cbegin(); term != expression.cend();) {
        const auto end = std::find_if_not(term, expression.cend(), isWord);
        // A single word stays as it is. "faith hope AND love" becomes a phrase of two words, the
        // operator and the word "love".
        if (end - term > 1) {
            const auto phrase = std::make_shared<CLMSearchExpression>(term, end);
            takeLanguages(*phrase);
            joined.push_back(makeGroup(phrase));
            joined.back().kind = Kind::Phrase;
            term = end;
        } else {
            joined.push_back(*term++);
        }
    }
    // The contents change, but the object stays, so the pointers that parse() keeps to open groups
    // remain good.
    expression = std::move(joined);
}

/// An operator stands between two operands, and brackets hold something.
bool isInOrder(const CLMSearchExpression& expression)
{
    // Refuses an operator at the start, right behind another or at the end, and with that an empty
    // bracket. "NOT" is no exception: it needs an operand before it.
    bool expectsOperand = true;
    for (const CLMSearchTerm& term : expression) {
        const bool isOperator = term.kind == Kind::Operator;
        if ((isOperator && expectsOperand) || (term.group && !isInOrder(*term.group)))
            return false;
        expectsOperand = isOperator;
    }
    return !expectsOperand;
}

bool fits(const CLMSearchTerm& term, QueryModes modes)
{
    // Capitals such as "AND" are recognised in a phrase too and make it invalid here, as a phrase
    // has no operators. Titles accept operators, but of the words only plain ones.
    if (term.kind == Kind::Operator)
        return !modes.phrase;
    return !modes.titles || term.kind == Kind::Word;
}

SearchError parse(QStringView query, QueryModes modes, CLMSearchExpression& expression)
{
    // Nobody means more, and whoever walks the groups goes down into each.
    constexpr std::size_t deepestGroup = 100;

    // Wildcards and signs alone are no query; at least one word letter or digit is needed.
    const auto saysSomething = [](QChar c) { return IsWordLetter(c.unicode()) || isDigit(c); };
    if (std::none_of(query.begin(), query.end(), saysSomething))
        return SearchError::EmptyQuery;

    // The innermost open group is last, the whole expression first. The groups are held by shared
    // pointers, so these plain ones stay good when the list around a group grows and moves its
    // terms.
    std::vector<CLMSearchExpression*> open = {&expression};
    QueryReader reader(query, modes);
    CLMSearchTerm term;
    for (auto token = reader.next(term); token != QueryReader::Token::End; token = reader.next(term)) {
        switch (token) {
        case QueryReader::Token::Opening: {
            // The whole expression counts as one, so 100 brackets may be open at once and the next
            // one is refused.
            if (open.size() > deepestGroup)
                return SearchError::BracketOrder;
            const auto group = std::make_shared<CLMSearchExpression>();
            open.back()->push_back(makeGroup(group));
            open.push_back(group.get());
            break;
        }
        case QueryReader::Token::Closing:
            // Only the whole expression is left, so there is no bracket to close.
            if (open.size() == 1)
                return SearchError::BracketOrder;
            // The group is complete now. It is joined before it leaves the list, as the loop at
            // the end sees only what is still open.
            if (modes.phrases)
                joinPhrases(*open.back());
            open.pop_back();
            break;
        case QueryReader::Token::Term:
            if (!fits(term, modes))
                return SearchError::InvalidWord;
            open.back()->push_back(term);
            break;
        default:
            return SearchError::InvalidWord;
        }
    }
    // Brackets left open count as closed at the end of the query, so "(a OR b" is accepted.
    for (CLMSearchExpression* const group : open)
        if (modes.phrases)
            joinPhrases(*group);
    // A phrase has no operators whose order could be wrong.
    return modes.phrase || isInOrder(expression) ? SearchError::None : SearchError::WordOrder;
}

} // namespace

// ReferenceRange has a text here, though parsing a query doesn't return it.
QString GetSearchErrorText(SearchError error)
{
    switch (error) {
    case SearchError::None:
        return QStringLiteral("Success!");
    case SearchError::InvalidWord:
        return QStringLiteral("Invalid word!");
    case SearchError::BracketOrder:
        return QStringLiteral("Invalid brackets order!");
    case SearchError::WordOrder:
        return QStringLiteral("Invalid words order!");
    case SearchError::ReferenceRange:
        return QStringLiteral("Invalid verse reference range!\nSee \"Specifying the verse reference\nfor your search\" "
                              "in Lanternist Help");
    case SearchError::EmptyQuery:
        return QStringLiteral("Search string is empty!");
    }
    return {};
}

SearchError ParseSearchExpression(QStringView query, QueryModes modes, CLMSearchExpression& expression)
{
    expression.clear();
    const SearchError error = parse(query, modes, expression);
    // Drops the terms read before the error, so that no half-read query is left.
    if (error != SearchError::None)
        expression.clear();
    // With phrase on, the whole query is one phrase that joinPhrases() need not have gone through,
    // so signs get their language here.
    if (modes.phrase)
        takeLanguages(expression);
    return error;
}
