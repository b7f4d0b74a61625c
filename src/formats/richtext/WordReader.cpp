/*
 * Walks through a part of a document and hands out its words one by one, each with the lemmas and
 * morphology tags that stand behind it. A call of next() skips what lies between words, reads the
 * spelling and then gathers the tags that follow. The place in the text and the run of formatting
 * that covers it move together through moveTo(), and since runs are searched forwards, going back
 * means restoring both. The run points into the document, which therefore has to outlive the
 * reader.
 */
#include "richtext/WordReader.h"

#include "lmglyph/Characters.h"

namespace lm::rich
{

namespace
{

constexpr QChar maqaf = u'\u05BE'; ///< between Hebrew words, and a word itself

bool isDash(QChar c)
{
    return c == u'-' || c == u'\u2013';
}

/// Signs that belong to a word when it goes on behind them.
bool isInnerSign(QChar c)
{
    return isPunctuationOrSymbol(c) && !isDash(c) && c != u',' && c != u'.' && c != u'\u2014' && c != maqaf;
}

/// Numbers such as 3.14 and words such as "well-known" are one.
bool endsWord(QStringView text, qsizetype at)
{
    const QChar c = text[at];
    // Looks at the whole text, so a neighbour outside the reader's part counts too. "3.14" goes on
    // at its full stop, while "3." ends there.
    const auto stands = [&](bool (QChar::*between)() const) {
        return at > 0 && at + 1 < text.size() && (text[at - 1].*between)() && (text[at + 1].*between)();
    };
    if (c == u',' || c == u'.')
        return !stands(&QChar::isDigit);
    if (isDash(c))
        return !stands(&QChar::isLetter);
    // A blank with a combining mark behind it carries that mark, so it belongs to the word, unless
    // it is a no-break space or a break.
    if (isBlank(c))
        return c == QChar::Nbsp || c >= Mark::lineBreak || at + 1 == text.size() || !isMark(text[at + 1]);
    const QChar::Category category = c.category();
    return category == QChar::Other_Control || category == QChar::Number_Other || category == QChar::Number_Letter ||
           c == u'\u2014' || c == maqaf;
}

/// Where these differ, another word begins.
bool isSameKind(const CharFormat& a, const CharFormat& b)
{
    // Bold, size and the like are left out, so a word with one bold letter stays whole.
    return a.language == b.language && a.concordance == b.concordance && a.isHidden == b.isHidden &&
           a.hasReferences == b.hasReferences;
}

} // namespace

WordReader::WordReader(const Document& document, Part part)
    : m_document(document)
    , m_end(std::min(part.end, document.text.size()))
    , m_at(part.start)
{
    if (!atEnd())
        m_run = &document.characters.at(m_at);
}

void WordReader::moveTo(qsizetype at)
{
    // Goes forwards only. Several runs may end before the new place, hence the loop.
    m_at = at;
    while (!atEnd() && m_at >= m_run->end)
        ++m_run;
}

void WordReader::skipToWord()
{
    for (; !atEnd(); moveTo(m_at + 1)) {
        const QChar c = m_document.text[m_at];
        // A tag may begin with a symbol such as +, which would be skipped in front of an ordinary
        // word.
        const bool isTag = format().concordance == CharFormat::Morphology && c.isSymbol();
        const bool isBetween = c != maqaf && !isTag && (isPunctuationOrSymbol(c) || endsWord(m_document.text, m_at));
        // Hidden text is passed over when it's an ordinary word, but lemmas and tags count even
        // when hidden.
        if (!isBetween && (format().concordance != CharFormat::Word || !format().isHidden))
            return;
    }
}

std::optional<TextWord> WordReader::next()
{
    skipToWord();
    // readUncounted() moves past the ignored text even when it returns nothing, so this loop gets
    // on.
    while (!atEnd() && format().concordance == CharFormat::Ignored) {
        if (auto uncounted = readUncounted())
            return uncounted;
        skipToWord();
    }
    if (atEnd())
        return {};

    TextWord word{{m_at, m_at}, {}, {}, {}};
    // The comparisons rely on the order of the enumerators: what is above Word belongs to the word
    // before it. The part's end is set before the skip, so it leaves out the blanks up to the next
    // word.
    do {
        const int kind = format().concordance;
        const cLanguageString text = readWord();
        word.part.end = m_at;
        if (kind == CharFormat::Word)
            word.spelling = text;
        else if (!text.IsEmpty())
            (kind == CharFormat::Lemma ? word.lemmas : word.morphologies).push_back(text);
        if (!atEnd() && format().concordance > CharFormat::Word)
            skipToWord();
    } while (!atEnd() && format().concordance > CharFormat::Word);
    return word;
}

/// Text that isn't in the concordance counts as one word when a word follows it.
std::optional<TextWord> WordReader::readUncounted()
{
    const qsizetype start = m_at;
    bool hasLetters = false;
    // Hidden, raised or lowered characters don't count as letters, so a lone superscript verse
    // number makes no word.
    for (; !atEnd() && format().concordance == CharFormat::Ignored; moveTo(m_at + 1)) {
        const bool isPlain = !format().isHidden && format().position == CharFormat::Level;
        hasLetters |= isPlain && m_document.text[m_at].isLetterOrNumber();
    }
    if (atEnd() || !hasLetters || format().concordance != CharFormat::Word)
        return {};
    return TextWord{{start, m_at}, {}, {}, {}};
}

// Needs skipToWord() before it: the first character is then no inner sign, so the end lies behind
// the start and the reader moves on.
cLanguageString WordReader::readWord()
{
    const qsizetype start = m_at;
    const Runs<CharFormat>::Run* const run = m_run;
    const Link* const link = m_document.linkAt(start);
    const qsizetype linkEnd = link ? link->text.end : m_end;
    const bool isTag = run->format.concordance == CharFormat::Morphology;

    qsizetype end = start;
    for (; !atEnd() && m_at < linkEnd && isSameKind(format(), run->format); moveTo(m_at + 1)) {
        const QChar c = m_document.text[m_at];
        // A tag's own punctuation stays in it, so "N-NM-S; V" gives two tags.
        if (m_at > start && (isTag ? c == u';' || c == u' ' : endsWord(m_document.text, m_at)))
            break;
        // An inner sign moves the end only once a letter follows: "don't" is read whole, but
        // "word)" ends at the d.
        if (isTag || !isInnerSign(c))
            end = m_at + 1;
        if (c == maqaf)
            break;
    }
    // The loop may have run past the end over trailing signs, perhaps into a later run, so both
    // are reset before moving forwards again.
    m_at = start;
    m_run = run;
    moveTo(end);

    QString word = m_document.text.sliced(start, end - start);
    // Typographic hyphens and apostrophes become the plain ones, so both ways of typing a word
    // give the same spelling.
    for (const char16_t hyphen : {u'\u00AD', u'\u2011', u'\u2013'})
        word.replace(hyphen, u'-');
    word.replace(u'\u2019', u'\'');
    const quint16 language = m_document.languageAt(start);
    if (isTag)
        return {word, static_cast<quint16>((language & 0x3FF) | 0x8800)};
    const auto ofLemma = static_cast<quint16>((language & 0x3FF) | 0x8400);
    const cLanguageString clean =
        cLanguageString(word, run->format.concordance == CharFormat::Lemma ? ofLemma : language).CleanupToken(false);
    return {Decompose(clean.text()), clean.GetLanguage()};
}

} // namespace lm::rich
