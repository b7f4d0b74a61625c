/*
 * Turns books into plain lists of words and evaluates a search request on them. readZidBook and
 * readHtml make the sections; the constructor of PlainSearch does the whole search, and its public
 * methods only read the outcome. Control goes from evaluate, which joins the terms, to findPhrase,
 * which tries each word of the sections as a beginning, and on to match and fits for the single
 * words. PlainSearch refers to the book and the request without copying them, so both have to
 * outlive it.
 */
#include "PlainSearch.h"

#include "locations/VersificationBooks.h"
#include "volcore/HebrewWord.h"
#include "volcore/TokenStream.h"
#include "words/HtmlWords.h"

#include <tuple>

using Operator = CLMSearchTerm::Operator;

PlainBook readZidBook(const QString& path)
{
    lm::BookFile file(path);
    file.load();
    PlainBook book{.isBible = file.field(lm::BookFile::Kind) == 1, .countsThrough = true};
    bool isRed = false; // styles hold until the next one
    for (int node = 0; node < file.nodeCount() - file.glossaryCount(); ++node) {
        const RTreeInfo info = file.node(node);
        const BCV place(lm::bookOfZid(info.sync.book), info.sync.chapter, info.sync.verse);
        PlainSection& section = book.sections.emplace_back(PlainSection{.key = node, .place = place, .words = {}});
        bool inTitle = true;
        lm::TokenStream tokens(file, info.position);
        // The first token is passed over, because the loop stops at a NodeStart and would
        // otherwise end at once on the node's own.
        tokens.next();
        for (Token token = tokens.next(); token && token.kind != TokenKind::NodeStart; token = tokens.next()) {
            if (token.kind == TokenKind::Style) {
                const RStylInfo style = file.style(tokens.style());
                isRed = file.colour(file.font(style.font).textColour) == RFontClut{255, 0, 0, 0};
            } else if (token.kind == TokenKind::TitleEnd) {
                inTitle = false;
            } else if (token.isWord()) {
                const bool isStrongs = token.kind == TokenKind::StrongsNumber;
                (inTitle ? section.title : section.words)
                    .push_back({QString::fromStdString(lm::readableWord(file, token.word)),
                                static_cast<std::int32_t>(token.position), isRed, isStrongs});
            }
        }
        if (info.hasChildren)
            section.words.clear(); // not searched
    }
    // Goes backwards so that of several headings in a row each finds the verse already handed up
    // to the one below it. The size is cast before the subtraction, as an unsigned one would wrap
    // around for an empty book.
    for (int node = int(book.sections.size()) - 2; node >= 0; --node) {
        if (file.node(node).isHeading() && book.sections[node + 1].place.v != 0) // of the verse below it
            book.sections[node].place = book.sections[node + 1].place;
    }
    // Forwards this time: headings with no verse below them take the place of the section before,
    // one after the other.
    for (std::size_t node = 1; node < book.sections.size(); ++node) {
        if (file.node(int(node)).isHeading() && book.sections[node].place.v == 0) // last words
            book.sections[node].place = book.sections[node - 1].place;
    }
    return book;
}

PlainSection readHtml(std::int32_t key, const QString& html)
{
    PlainSection section{.key = key, .place = {}, .words = {}};
    for (const LMUserBook::_sWordEntry& word : TokenizeHtmlWords(html, false))
        section.words.push_back({.text = word.word, .position = word.position});
    return section;
}

PlainSearch::PlainSearch(const PlainBook& book, const CLMSearchParams& request)
    : m_book(book)
    , m_request(request)
{
    if (request.kind == SearchKind::Phrase) {
        QStringList phrase;
        for (const CLMSearchTerm& term : request.GetExpression())
            phrase += term.text;
        m_found = findPhrase(phrase);
    } else {
        m_found = evaluate(request.GetExpression());
    }
}

PositionTable PlainSearch::words() const
{
    // combine() keeps words of sections that it has dropped, so they are sorted out here. Where
    // positions count through the book, they tell the word by themselves and the section is given
    // as 0.
    PositionTable words;
    for (const auto& [section, position] : m_found.words) {
        if (m_found.sections.contains(section))
            words.push_back({m_book.countsThrough ? 0 : section, position});
    }
    return words;
}

PlainSearch::Found PlainSearch::evaluate(const CLMSearchExpression& terms) const
{
    Found found;
    // Starting with nothing and Or takes the first term as it is. There is no precedence, so "a Or
    // b And c" means "(a Or b) And c", and terms without an operator between them are united,
    // since Or is set again after each.
    Operator op = Operator::Or;
    for (const CLMSearchTerm& term : terms) {
        if (term.kind == CLMSearchTerm::Kind::Operator) {
            op = term.op;
        } else {
            found = combine(op, found, term.group ? evaluate(*term.group) : findPhrase({term.text}));
            op = Operator::Or;
        }
    }
    return found;
}

PlainSearch::Found PlainSearch::combine(Operator op, const Found& a, const Found& b) const
{
    // Compares units, not sections: if a chapter is the unit and has "a" in verse 2 and "b" in
    // verse 9, And keeps both verses, though neither has both words.
    std::set<std::int64_t> inA, inB;
    for (const std::int32_t section : a.sections)
        inA.insert(unitOf(section));
    for (const std::int32_t section : b.sections)
        inB.insert(unitOf(section));
    Found result{.sections = {}, .words = a.words};
    for (const auto* sections : {&a.sections, &b.sections}) {
        for (const std::int32_t section : *sections) {
            const bool x = inA.contains(unitOf(section));
            const bool y = inB.contains(unitOf(section));
            if (op == Operator::And ? x && y : op == Operator::Not ? x && !y : op == Operator::Xor ? x != y : true)
                result.sections.insert(section);
        }
    }
    // With Not, the second operand only takes sections away and has no words to mark.
    if (op != Operator::Not)
        result.words.insert(b.words.begin(), b.words.end());
    return result;
}

std::int64_t PlainSearch::unitOf(std::int32_t section) const
{
    if (!m_book.isBible || m_request.proximity == SearchProximity::Section)
        return section;
    // The key is used as an index here, so in a Bible the key of a section has to be its place in
    // the list, as readZidBook makes it. Chapter 5 of book 2 gives 2005, the whole book 2000.
    const BCV& place = m_book.sections[section].place;
    return place.b * 1000 + (m_request.proximity == SearchProximity::Chapter ? place.c : 0);
}

bool PlainSearch::isSearched(const PlainSection& section) const
{
    const auto number = [](const BCV& verse) { return std::tuple(verse.b, verse.c, verse.v); };
    const auto& scope = m_request.GetScope();
    return !m_book.isBible || scope.empty() || std::ranges::any_of(scope, [&](const BCVRange& range) {
        BCV start = range.start;
        if (start.v == 1) // headings belong to it
            start = {start.b, start.c == 1 ? 0 : start.c, 0};
        // An end at chapter 4, verse 0 becomes 4:999 and so takes in all of the chapter.
        BCV end = range.end; // perhaps all of a book or chapter
        end.c = end.c == 0 ? 999 : end.c;
        end.v = end.v == 0 ? 999 : end.v;
        return number(start) <= number(section.place) && number(section.place) <= number(end);
    });
}

PlainSearch::Found PlainSearch::findPhrase(const QStringList& phrase) const
{
    Found found;
    for (const PlainSection& section : m_book.sections) {
        const Words& words = m_request.kind == SearchKind::Titles ? section.title : section.words;
        for (std::size_t i = 0; i < words.size() && isSearched(section); ++i) {
            // The hits come last word first, which doesn't matter in a set.
            for (const std::size_t hit : match(words, i, phrase)) {
                found.sections.insert(section.key);
                if (m_request.kind != SearchKind::Titles)
                    found.words.emplace(section.key, words[hit].position);
            }
        }
    }
    return found;
}

std::vector<std::size_t> PlainSearch::match(const Words& words, std::size_t at, const QStringList& phrase) const
{
    if (phrase.isEmpty())
        return {};
    const auto rest = [&](std::size_t next, const QStringList& others) -> std::vector<std::size_t> {
        if (others.isEmpty())
            return {at};
        // Strong's numbers stand between the words and don't part them.
        for (; next < words.size(); ++next) {
            // The next word is tried before it may be skipped, so a phrase can also contain a
            // Strong's number itself.
            std::vector<std::size_t> found = match(words, next, others);
            if (!found.empty()) {
                found.push_back(at);
                return found;
            }
            if (!words[next].isStrongs)
                break;
        }
        return {};
    };
    if (fits(words[at], phrase.front())) {
        const auto found = rest(at + 1, phrase.sliced(1));
        if (!found.empty())
            return found;
    }
    // "well-known man" didn't fit with its first word in one piece, so now "well" has to stand
    // here, followed by "known" and "man".
    const QStringList parts = phrase.front().split(u'-', Qt::SkipEmptyParts);
    if (parts.size() > 1 && fits(words[at], parts.front()))
        return rest(at + 1, parts.sliced(1) + phrase.sliced(1));
    return {};
}

bool PlainSearch::fits(const PlainWord& word, const QString& text) const
{
    const bool isPattern = text.contains(u'*') || text.contains(u'?');
    // A pattern without a digit, such as "*", is meant for words and doesn't hit the numbers
    // between them.
    if (word.isStrongs && isPattern && std::ranges::none_of(text, [](QChar c) { return c.isDigit(); }))
        return false;
    if (m_request.jesusWords && m_book.countsThrough && !word.isRed && m_request.kind != SearchKind::Titles)
        return false;
    const lm::WordMatching matching{m_request.caseSensitive, m_request.diacritics};
    // Both sides get their key with the same settings, so that case and diacritics are treated
    // alike in the pattern and in the text.
    return MatchWildcard(lm::wordKey(text, matching), lm::wordKey(word.text, matching), true);
}
