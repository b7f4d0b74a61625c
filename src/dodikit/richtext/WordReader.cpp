/*
 * Walks through a part of a document and cuts it into words, each with the lemmas and morphologies
 * that follow it. Callers ask next() again and again until it gives nothing. It skips to a letter
 * that may begin a word, reads up to what ends it, and goes on collecting while the format says
 * that a lemma or morphology comes. The place and the run of formats move together through
 * moveTo(), so m_run is the run that holds m_at until the end is reached.
 */
#include "richtext/WordReader.h"

#include "lmglyph/Characters.h"

namespace lm::rich
{

namespace
{

constexpr QChar maqaf = u'\u05BE'; ///< between Hebrew words, and a word itself

bool isLetter(QChar c)
{
    return c.isLetter() || c.isMark();
}

/// Does the word go on at the sign? It does in numbers such as 3:16, and behind letters, as in "don't", "well-known"
/// and "and/or". A hyphen may also join a number and a letter.
bool isInner(QStringView text, qsizetype at)
{
    if (at == 0 || at + 1 == text.size())
        return false;
    const QChar before = text[at - 1];
    const QChar after = text[at + 1];
    switch (text[at].unicode()) {
    case u',':
    case u'.':
    case u':':
        return before.isDigit() && after.isDigit();
    case u'/':
        return (before.isDigit() && after.isDigit()) || isLetter(before);
    case u'-':
    case u'\u2011':
    case u'\u2013':
        return isLetter(before) || (before.isDigit() && isLetter(after));
    case u'\'':
    case u'\u00B4':
    case u'\u2018':
    case u'\u2019':
        // What stands behind isn't asked here, so the apostrophe in "κατ’ " counts as inner too;
        // readWord() leaves it out again when it sets the end of the word.
        return isLetter(before);
    default:
        return false;
    }
}

bool endsWord(QStringView text, qsizetype at)
{
    const QChar c = text[at];
    if (isPunctuationOrSymbol(c))
        return !isInner(text, at);
    // A plain blank with a mark behind it carries that mark, so the word doesn't end there.
    if (isBlank(c))
        return c == QChar::Nbsp || c >= Mark::lineBreak || at + 1 == text.size() || !isMark(text[at + 1]);
    const QChar::Category category = c.category();
    return category == QChar::Other_Control || category == QChar::Number_Other || category == QChar::Number_Letter;
}

/// Numbers of verses and notes, and what stands below the line, are no words.
bool isUncounted(QChar c, const CharFormat& format)
{
    return format.position == CharFormat::Subscript || (format.position == CharFormat::Superscript && c.isDigit());
}

bool startsWord(QStringView text, qsizetype at, const CharFormat& format)
{
    const QChar c = text[at];
    if (isUncounted(c, format) || (format.isHidden && format.concordance == CharFormat::Word))
        return false;
    if (c == maqaf || (format.concordance == CharFormat::Morphology && c.isSymbol()))
        return true;
    // A modifier is an apostrophe or an accent by itself.
    return (isLetter(c) || c.isDigit()) && c.category() != QChar::Letter_Modifier;
}

/// Where these differ, another word begins.
bool isSameKind(const CharFormat& a, const CharFormat& b)
{
    return a.concordance == b.concordance && a.isHidden == b.isHidden && a.hasReferences == b.hasReferences;
}

} // namespace

WordReader::WordReader(const Document& document, Part part)
    : m_document(document)
    , m_end(std::min(part.end, document.text.size()))
    , m_at(part.start)
{
    // With an empty part m_run stays null, so format() may be asked only after atEnd().
    if (!atEnd())
        m_run = &document.characters.at(m_at);
}

void WordReader::moveTo(qsizetype at)
{
    m_at = at;
    while (!atEnd() && m_at >= m_run->end)
        ++m_run;
}

void WordReader::skipToWord()
{
    while (!atEnd() && !startsWord(m_document.text, m_at, format()))
        moveTo(m_at + 1);
}

std::optional<TextWord> WordReader::next()
{
    skipToWord();
    // readUncounted() moves on even when it gives nothing, so the loop can't hang on a stretch
    // without letters.
    while (!atEnd() && format().concordance == CharFormat::Ignored) {
        if (auto uncounted = readUncounted())
            return uncounted;
        skipToWord();
    }
    if (atEnd())
        return {};

    TextWord word{{m_at, m_at}, {}, {}, {}};
    do {
        const int kind = format().concordance;
        const cLanguageString text = readWord();
        word.part.end = m_at;
        if (kind == CharFormat::Word)
            word.spelling = text;
        else if (!text.IsEmpty())
            (kind == CharFormat::Lemma ? word.lemmas : word.morphologies).push_back(text);
        // The word stays open as long as kinds above Word come, so several lemmas and morphologies
        // can be gathered before the next word of the text.
        skipToWord();
    } while (!atEnd() && format().concordance > CharFormat::Word);
    return word;
}

/// Text that isn't in the concordance counts as one word when a word follows it.
std::optional<TextWord> WordReader::readUncounted()
{
    const qsizetype start = m_at;
    bool hasLetters = false;
    for (; !atEnd() && format().concordance == CharFormat::Ignored; moveTo(m_at + 1)) {
        const bool isPlain = !format().isHidden && format().position == CharFormat::Level;
        hasLetters |= isPlain && m_document.text[m_at].isLetterOrNumber();
    }
    if (atEnd() || !hasLetters || format().concordance != CharFormat::Word)
        return {};
    return TextWord{{start, m_at}, {}, {}, {}};
}

cLanguageString WordReader::readWord()
{
    const qsizetype start = m_at;
    const Runs<CharFormat>::Run* const run = m_run;
    const bool isTag = run->format.concordance == CharFormat::Morphology;

    std::optional<int> language; // signs may have any
    qsizetype end = start + 1;
    for (; !atEnd() && isSameKind(format(), run->format); moveTo(m_at + 1)) {
        const QChar c = m_document.text[m_at];
        // The first letter sets the language and signs don't: "α-γω" stays whole around a hyphen
        // of another language, but a letter of another language begins a new word.
        const bool isOther =
            isUncounted(c, format()) || (c.isLetter() && language.value_or(format().language) != format().language);
        if (m_at > start && (isOther || (isTag ? c == u';' || c == u' ' : endsWord(m_document.text, m_at))))
            break;
        if (c.isLetter())
            language = format().language;
        if (isTag || !isPunctuationOrSymbol(c))
            end = m_at + 1;
        if (c == maqaf)
            break;
    }
    // The loop may have run past signs that close the word, so the place goes back to the end of
    // what is kept. The run must be set back first, as moveTo() follows runs forward only.
    m_at = start;
    m_run = run;
    moveTo(end);

    QString word = m_document.text.sliced(start, end - start);
    for (const char16_t hyphen : {u'\u00AD', u'\u2011', u'\u2013'})
        word.replace(hyphen, u'-');
    word.replace(u'\u2019', u'\'');
    const quint16 own = m_document.languageAt(start);
    if (isTag)
        return {word, static_cast<quint16>((own & 0x3FF) | 0x8800)};
    // The low ten bits of the language stay and the upper ones tell the kind: 0x0408 becomes
    // 0x8408 for a lemma and 0x8808 for a morphology.
    const auto ofLemma = static_cast<quint16>((own & 0x3FF) | 0x8400);
    const cLanguageString clean =
        cLanguageString(word, run->format.concordance == CharFormat::Lemma ? ofLemma : own).CleanupToken(false);
    return {Decompose(clean.text()), clean.GetLanguage()};
}

} // namespace lm::rich
