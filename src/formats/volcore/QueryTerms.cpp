#include "volcore/QueryTerms.h"

#include "volcore/HebrewWord.h"

namespace lm
{

namespace
{

/// Matches the set at the start of a pattern; the pattern then begins behind it. A set without an end matches nothing.
bool matchesSet(QChar letter, QStringView& pattern)
{
    const qsizetype end = pattern.indexOf(u']');
    if (end < 0)
        return false;
    QStringView set = pattern.sliced(1, end - 1);
    pattern = pattern.sliced(end + 1);
    const bool others = set.startsWith(u'!');
    if (others)
        set = set.sliced(1);
    for (qsizetype i = 0; i < set.size(); ++i) {
        const bool isRange = i + 2 < set.size() && set[i + 1] == u'-';
        if (letter >= set[i] && letter <= set[isRange ? i + 2 : i])
            return !others;
        if (isRange)
            i += 2;
    }
    return others;
}

bool matches(QStringView word, QStringView pattern)
{
    // After a mismatch the last "*" takes one letter more.
    QStringView wordAtStar;
    QStringView patternAtStar;
    bool hasStar = false;
    while (true) {
        if (pattern.startsWith(u'*')) {
            pattern = pattern.sliced(1);
            wordAtStar = word;
            patternAtStar = pattern;
            hasStar = true;
            continue;
        }
        if (word.isEmpty() && pattern.isEmpty())
            return true;
        bool fits = false;
        if (!word.isEmpty() && !pattern.isEmpty()) {
            if (pattern.front() == u'[') {
                fits = matchesSet(word.front(), pattern);
            } else {
                fits = pattern.front() == u'?' || pattern.front() == word.front();
                pattern = pattern.sliced(1);
            }
            word = word.sliced(1);
        }
        if (fits)
            continue;
        if (!hasStar || wordAtStar.isEmpty())
            return false;
        wordAtStar = wordAtStar.sliced(1);
        word = wordAtStar;
        pattern = patternAtStar;
    }
}

/// Letter case and the form of an apostrophe make no difference.
QString folded(const QString& text)
{
    return text.toCaseFolded().replace(u'\u2019', u'\'');
}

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
        inSet = text[i] == u'[' ? text.indexOf(u']', i) > 0 : inSet && text[i] != u']';
        pieces.back() += text[i];
    }
    pieces.removeAll(QString());
    return pieces;
}

} // namespace

Dictionary::Dictionary(const BookFile& book)
    : m_book(book)
{
    std::string words;
    for (int i = 0; i < book.wordCount(); ++i) {
        const WordIndex word{static_cast<std::uint32_t>(i)};
        const TokenKind kind = book.wordKind(word);
        if (kind == TokenKind::Word || kind == TokenKind::StrongsNumber)
            words += readableWord(book, word);
        words += '\0';
    }
    m_letters = folded(QString::fromStdString(words));
    m_ends.reserve(book.wordCount());
    for (qsizetype end = m_letters.indexOf(QChar(0)); end >= 0; end = m_letters.indexOf(QChar(0), end + 1))
        m_ends.push_back(end);
}

std::vector<std::size_t> Dictionary::FindComp(const QString& term, bool matchCase) const
{
    const QString anyCase = folded(term);
    const bool isPlain = !term.contains(u'*') && !term.contains(u'?') && !term.contains(u'[');
    std::vector<std::size_t> found;
    qsizetype start = 0;
    for (std::size_t i = 0; i < m_ends.size(); ++i) {
        const QStringView word = QStringView(m_letters).sliced(start, m_ends[i] - start);
        start = m_ends[i] + 1;
        if (word.isEmpty() || !(isPlain ? word == anyCase : matches(word, anyCase)))
            continue;
        const WordIndex index{static_cast<std::uint32_t>(i)};
        if (!matchCase || matches(QString::fromStdString(readableWord(m_book, index)), term))
            found.push_back(i);
    }
    return found;
}

QueryTerms::QueryTerms(const Dictionary& dictionary, const QString& query, bool matchCase)
    : m_matches(dictionary.size())
{
    // Signs end a term, but for those within a word: "king's", "Beth-el", "1.5".
    const auto isInner = [&](qsizetype i) {
        if (i == 0 || i == query.size() - 1 || !isTermLetter(query[i - 1]) || !isTermLetter(query[i + 1]))
            return false;
        return query[i] == u'.' ? query[i - 1].isDigit() && query[i + 1].isDigit()
                                : !query[i].isSpace() && query[i] != u'!' && query[i] != u',';
    };
    for (const QString& term : cut(query, [&](qsizetype i) { return !isTermLetter(query[i]) && !isInner(i); })) {
        const QStringList parts =
            cut(term, [&](qsizetype i) { return !isTermLetter(term[i]) && term[i] != u'\'' && term[i] != u'\u2019'; });
        // "rose-garden" may be two words in this book.
        if (parts.size() > 1 && dictionary.FindComp(term, matchCase).empty()) {
            for (const QString& part : parts)
                add(dictionary, part, matchCase);
        } else {
            add(dictionary, term, matchCase);
        }
    }
}

void QueryTerms::add(const Dictionary& dictionary, const QString& term, bool matchCase)
{
    const std::vector<std::size_t> words = dictionary.FindComp(term, matchCase);
    m_hasUnknown |= words.empty();
    if (words.empty() || m_count == mostTerms)
        return;
    for (const std::size_t word : words)
        m_matches[word] |= Terms(1) << m_count;
    ++m_count;
}

} // namespace lm
