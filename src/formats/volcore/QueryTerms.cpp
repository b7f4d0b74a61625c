/*
 * Finds the dictionary words that the terms of a query stand for. A query is first cut into terms;
 * the QueryTerms constructor then looks up each term whole and, where signs divide it, in parts,
 * asking Dictionary::FindComp for each word. Dictionary keeps a loose key of each word in one long
 * string, so that most words can be ruled out without unpacking them from the book. It refers to
 * the book and must not outlive it.
 */
#include "volcore/QueryTerms.h"

#include "volcore/HebrewWord.h"

namespace lm
{

namespace
{

bool isTermLetter(QChar letter)
{
    return letter.unicode() >= 0x80 ? letter.isLetterOrNumber() || letter.isMark()
                                    : letter.isLetterOrNumber() || QStringView(u"*?[]").contains(letter);
}

/// Cuts where `ends` says so, but never within a set.
template <class Test>
QStringList cut(const QString& text, Test ends)
{
    QStringList pieces(1);
    bool inSet = false;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (!inSet && ends(i)) {
            pieces.emplace_back();
            continue;
        }
        // A set begins only if a "]" follows, so a lone "[" doesn't swallow the rest. Within
        // "[a,b]" the comma ends nothing.
        inSet = text[i] == u'[' ? text.indexOf(u']', i) > 0 : inSet && text[i] != u']';
        pieces.back() += text[i];
    }
    // Signs in a row, or at either end, leave empty pieces behind.
    pieces.removeAll(QString());
    return pieces;
}

} // namespace

Dictionary::Dictionary(const BookFile& book)
    : m_book(book)
{
    m_ends.reserve(book.wordCount());
    for (int i = 0; i < book.wordCount(); ++i) {
        const WordIndex word{static_cast<std::uint32_t>(i)};
        const TokenKind kind = book.wordKind(word);
        if (kind == TokenKind::Word || kind == TokenKind::StrongsNumber)
            m_letters += wordKey(QString::fromStdString(readableWord(book, word)), {});
        // Entries that aren't words get an end too, with no letters of their own, so that the
        // place in m_ends stays equal to the WordIndex.
        m_ends.push_back(m_letters.size());
    }
}

std::vector<WordIndex> Dictionary::FindComp(const QString& term, WordMatching matching) const
{
    const QString plain = wordKey(term, {});
    const QString exact = wordKey(term, matching);
    const bool isPattern = term.contains(u'*') || term.contains(u'?') || term.contains(u'[');
    // A plain term has to equal the whole key, so it can't hit a Strong's number by chance as a
    // pattern like "h*" would.
    const bool meansNumbers = !isPattern || std::any_of(term.begin(), term.end(), [](QChar c) { return c.isDigit(); });
    const auto fits = [isPattern](QStringView word, QStringView wanted) {
        return isPattern ? fitsPattern(wanted, word) : word == wanted;
    };
    std::vector<WordIndex> found;
    qsizetype start = 0;
    for (std::size_t i = 0; i < m_ends.size(); ++i) {
        const QStringView word = QStringView(m_letters).sliced(start, m_ends[i] - start);
        // Has to move on before any `continue`, or the next word would begin with the letters of
        // this one.
        start = m_ends[i];
        if (word.isEmpty() || !fits(word, plain))
            continue;
        const WordIndex index{static_cast<std::uint32_t>(i)};
        if (!meansNumbers && m_book.wordKind(index) == TokenKind::StrongsNumber)
            continue;
        // The stored keys ignore case and diacritics. Only a stricter search has to read the word
        // again and compare it by its exact key.
        const bool isLoose = !matching.caseSensitive && !matching.diacritics;
        if (isLoose || fits(wordKey(QString::fromStdString(readableWord(m_book, index)), matching), exact))
            found.push_back(index);
    }
    return found;
}

QueryTerms::Query QueryTerms::cut(const QString& query)
{
    // A sign stays in a term only between two term letters, and a full stop only between digits:
    // "1.5" is one term, "end.Then" two. Spaces, "!" and "," part terms wherever they stand
    // outside a set.
    const auto isInner = [&](qsizetype i) {
        if (i == 0 || i == query.size() - 1 || !isTermLetter(query[i - 1]) || !isTermLetter(query[i + 1]))
            return false;
        return query[i] == u'.' ? query[i - 1].isDigit() && query[i + 1].isDigit()
                                : !query[i].isSpace() && query[i] != u'!' && query[i] != u',';
    };
    Query terms;
    for (const QString& term : lm::cut(query, [&](qsizetype i) { return !isTermLetter(query[i]) && !isInner(i); }))
        terms.push_back({term});
    return terms;
}

QueryTerms::QueryTerms(const Dictionary& dictionary, const Query& query, WordMatching matching)
{
    for (const QStringList& texts : query) {
        Term term;
        const auto add = [&](const QStringList& words) {
            Row row;
            for (const QString& word : words)
                row.push_back(dictionary.FindComp(word, matching));
            // A row is of use only if the book has every word of it; one missing word rules out
            // the whole sequence.
            if (std::ranges::none_of(row, &Words::empty))
                term.push_back(std::move(row));
        };
        for (const QString& text : texts) {
            const auto partsWords = [&](qsizetype i) {
                // "3:16" is one word, and so may be "1,000".
                const bool isInNumber = i > 0 && i + 1 < text.size() && text[i - 1].isDigit() &&
                                        (text[i + 1].isDigit() || QStringView(u"*?").contains(text[i + 1])) &&
                                        text[i] != u'-' && text[i] != u',' && !text[i].isSpace();
                return !isTermLetter(text[i]) && text[i] != u'\'' && text[i] != u'\u2019' && !isInNumber;
            };
            const QStringList parts = lm::cut(text, partsWords);
            // "Beth-el" gives up to two rows: the single word "Beth-el", and "Beth" followed by
            // "el".
            add({text});
            if (parts.size() > 1)
                add(parts);
        }
        if (term.empty())
            m_hasUnknown = true;
        else
            m_terms.push_back(std::move(term));
    }
}

} // namespace lm
