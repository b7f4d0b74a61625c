/*
 * Cuts a text into the tokens of which references are made, a paragraph at a time. The constructor
 * makes a copy without the hidden letters and with linked ones replaced, and notes where each
 * letter stood, so that place() can lead from a token back to the given text. nextParagraph() lets
 * next() read what stands at m_at and then moves m_at behind it; the readers themselves are const
 * and leave it alone. next() tries the kinds of token in a fixed order and takes the first that
 * fits, so changing that order changes what is found.
 */
#include "richtext/ReferenceTokens.h"

#include <algorithm>

namespace lm
{

namespace
{

using Kind = ReferenceToken::Kind;

// matchWord() takes the first that fits, so the longer ones stand first. The plain "and" serves
// where " and" fails, as behind two spaces, which are read as a Space.
constexpr QStringView listSeparators[] = {u", and", u",and", u" and", u"and"};
constexpr QStringView throughWords[] = {u" through ", u" thru "};
// With "chap" before "chap." the full stop would be left over as a token of its own.
constexpr QStringView chapterWords[] = {u"chapters", u"chapter", u"chaps.", u"chaps", u"chap.",
                                        u"chap",     u"chs.",    u"chs",    u"ch.",   u"ch"};
// A digit may follow at once: "v16" gives "v" and then "16".
constexpr QStringView verseWords[] = {u"verses", u"verse", u"vss.", u"vss", u"vs.", u"vv.", u"vs", u"vv", u"v.", u"v"};
// In prose these are taken before readBook() gets to see them. They fit as whole words in either
// case, so "Act" is caught here and "Acts" is not.
constexpr QStringView otherWords[] = {u"Hebrew",
                                      u"the Hebrews",
                                      u"the Exodus",
                                      u"Levi",
                                      u"Judge",
                                      u"John the Baptist",
                                      u"John the Baptiser",
                                      u"Philip",
                                      u"Philippian",
                                      u"Roman",
                                      u"Number",
                                      u"act",
                                      u"ff.",
                                      u"cf.",
                                      u"prove"};

// Neither letter, digit, space nor dash: a word before it ends there, and it becomes a token of
// kind Other.
constexpr QChar linkedLetter = QChar::ObjectReplacementCharacter;
constexpr int longestLabel = 4;

bool isSpace(QChar c)
{
    // Takes in the non-breaking space but not the tab, which becomes a token of kind Other.
    return c.category() == QChar::Separator_Space;
}

bool isDash(QChar c)
{
    return c.category() == QChar::Punctuation_Dash;
}

/// Ends of sections, table rows and cells, lines and paragraphs.
bool isBreak(QChar c)
{
    return (c >= u'\x01' && c <= u'\x03') || c == u'\n' || c == QChar::LineSeparator || c == QChar::ParagraphSeparator;
}

} // namespace

ReferenceTokens::ReferenceTokens(const QString& text, const std::vector<Letter>& letters, Mode mode)
    : m_mode(mode)
{
    for (qsizetype i = 0; i < text.size(); ++i) {
        const Letter letter = std::size_t(i) < letters.size() ? letters[i] : Letter::Plain;
        if (letter == Letter::Hidden)
            continue;
        // Breaks stay what they are even within a link, because next() must still end the
        // paragraph there.
        m_text += letter == Letter::Linked && !isBreak(text[i]) ? linkedLetter : text[i];
        m_places.push_back(i);
    }
    // One place more than there are letters, for the end of the last token. "abc" with a hidden
    // "b" gives "ac" and the places 0, 2, 3.
    m_places.push_back(text.size());
}

qsizetype ReferenceTokens::place(qsizetype at) const
{
    // The end of a token leads to the next letter that was kept, so hidden ones between belong to
    // it: with the places 0, 2, 3 a token from 0 to 1 covers 0 to 2.
    return m_places[std::min<std::size_t>(at, m_places.size() - 1)];
}

std::vector<ReferenceToken> ReferenceTokens::nextParagraph()
{
    std::vector<ReferenceToken> tokens;
    do {
        // At the end of the text this is an empty End, so the result has at least one token and
        // callers need atEnd() to know when to stop.
        tokens.push_back(next(tokens.empty() ? ReferenceToken() : tokens.back()));
        m_at = tokens.back().end;
    } while (tokens.back().kind != Kind::End);
    return tokens;
}

ReferenceToken ReferenceTokens::token(Kind kind, qsizetype length) const
{
    return {.kind = kind, .start = m_at, .end = m_at + length};
}

bool ReferenceTokens::isWordEnd(qsizetype at) const
{
    return at >= m_text.size() || !m_text[at].isLetter();
}

// How many letters of the word stand at m_at, which may be only its beginning: for "Genesis" and
// the text "Gen 1" it is 3. A non-breaking space counts as a space.
qsizetype ReferenceTokens::commonLength(QStringView word, Qt::CaseSensitivity sensitivity) const
{
    const qsizetype most = std::min(word.size(), m_text.size() - m_at);
    qsizetype length = 0;
    while (length < most) {
        const QChar c = m_text[m_at + length] == QChar::Nbsp ? QChar(u' ') : m_text[m_at + length];
        if (QStringView(&c, 1).compare(word.sliced(length, 1), sensitivity) != 0)
            break;
        ++length;
    }
    return length;
}

/// Of the words, the length of the first that stands here.
qsizetype ReferenceTokens::matchWord(std::span<const QStringView> words) const
{
    for (const QStringView word : words) {
        // Only words ending with a letter need a word's end behind them; "ch." and " through "
        // bring their own.
        if (commonLength(word, Qt::CaseInsensitive) == word.size() &&
            (!word.back().isLetter() || isWordEnd(m_at + word.size())))
            return word.size();
    }
    return 0;
}

template <class Test>
qsizetype ReferenceTokens::runLength(Test test) const
{
    const auto end = std::find_if_not(m_text.begin() + m_at, m_text.end(), test);
    return end - m_text.begin() - m_at;
}

ReferenceToken ReferenceTokens::next(const ReferenceToken& previous) const
{
    if (atEnd())
        return token(Kind::End, 0);
    const QChar c = m_text[m_at];
    if (isBreak(c))
        return token(Kind::End, 1);
    // Must come before the single comma, which would split ", and", and before the spaces, which
    // would take the first letter of " and".
    if (const qsizetype length = matchWord(listSeparators))
        return token(Kind::ListSeparator, length);
    if (c == u';' || c == u',') {
        ReferenceToken separator = token(Kind::ListSeparator, 1);
        separator.startsPlaceAnew = c == u';';
        return separator;
    }
    if (const qsizetype length = matchWord(throughWords))
        return token(Kind::Through, length);
    if (isDash(c))
        return token(Kind::Through, runLength(isDash));
    if (isSpace(c))
        return token(Kind::Space, runLength(isSpace));
    // Before the parentheses, since "(KJV)" is one token.
    if (const ReferenceToken translation = readTranslation(); translation.kind == Kind::Translation)
        return translation;
    if (c == u'(' || c == u')')
        return token(c == u'(' ? Kind::OpenParenthesis : Kind::CloseParenthesis, 1);
    if (c == u':' || (c == u'.' && m_mode == Mode::Query))
        return token(Kind::ChapterVerseSeparator, 1);
    if (const qsizetype length = matchWord(chapterWords))
        return token(Kind::ChapterWord, length);
    if (const qsizetype length = matchWord(verseWords))
        return token(Kind::VerseWord, length);
    if (const qsizetype length = m_mode == Mode::Prose ? matchWord(otherWords) : 0)
        return token(Kind::Other, length);
    // Right behind the colon a digit is a verse, so the 1 in "3:1 John" doesn't begin the name of
    // a book.
    if (previous.kind != Kind::ChapterVerseSeparator || !c.isDigit()) {
        if (const ReferenceToken book = readBook(); book.kind == Kind::Book)
            return book;
    }
    const qsizetype length = runLength([](QChar letter) { return letter.isLetter() || letter.isDigit(); });
    // At least one letter long; an empty token would keep nextParagraph() at the same place
    // without end.
    return token(length > 0 && length <= longestLabel ? Kind::ShortWord : Kind::Other, std::max<qsizetype>(1, length));
}

ReferenceToken ReferenceTokens::readTranslation() const
{
    const bool inParentheses = m_text[m_at] == u'(';
    const auto& translations = BibleData::ofProgram().translations;
    for (std::size_t i = 0; i < translations.size(); ++i) {
        const QString name = (inParentheses ? QStringLiteral("(") : QString()) + translations[i].GetTranslationName();
        const QStringView names[] = {name};
        const qsizetype length = matchWord(names);
        if (length == 0)
            continue;
        // The closing parenthesis belongs to it only if the opening one does: "(KJV)" has 5
        // letters, "(KJV 3" gives 4 and "KJV)" gives 3.
        const bool isClosed = m_at + length < m_text.size() && m_text[m_at + length] == u')';
        ReferenceToken translation = token(Kind::Translation, length + (inParentheses && isClosed ? 1 : 0));
        // Counted from 1, as 0 stands for no translation.
        translation.translation = int(i) + 1;
        return translation;
    }
    return {};
}

ReferenceToken ReferenceTokens::readBook() const
{
    const auto sensitivity = m_mode == Mode::Query ? Qt::CaseInsensitive : Qt::CaseSensitive;
    for (const BookName& name : BookNames()) {
        // Shortened names fit too, from their shortest form on, and the first name in the list
        // that fits is taken.
        const qsizetype length = commonLength(name.name, sensitivity);
        if (length < name.shortest)
            continue;
        // The common part may end at a space within the name. For "Song of Solomon" and the text
        // "Song 2" it is "Song ", 5 letters; the space shows the word's end and is left out of the
        // token, which has 4.
        const bool endsWithSpace = name.name[length - 1] == u' ';
        if (!endsWithSpace && !isWordEnd(m_at + length))
            continue;
        const bool hasStop = !endsWithSpace && m_at + length < m_text.size() && m_text[m_at + length] == u'.';
        ReferenceToken book = token(Kind::Book, length - (endsWithSpace ? 1 : 0) + (hasStop ? 1 : 0));
        book.book = &name;
        book.certainty = (length == name.name.size() ? 1 : 0) + (hasStop ? 1 : 0);
        return book;
    }
    return {};
}

} // namespace lm
