#include "words/HtmlWords.h"

#include "words/LinkText.h"
#include "words/Words.h"

#include <QRegularExpression>

#include <initializer_list>

namespace
{

/// Length of the tag that starts the text; one without an end goes on to the end of the text.
qsizetype tagLength(QStringView text)
{
    const qsizetype end = text.indexOf(u'>');
    return end < 0 ? text.size() : end + 1;
}

/// What follows "<" or "</".
QStringView tagName(QStringView tag)
{
    return tag.sliced(tag.startsWith(u"</") ? 2 : 1);
}

bool isOneOf(std::initializer_list<QStringView> elements, QStringView tag)
{
    const QStringView name = tagName(tag);
    const auto end = std::find_if_not(name.begin(), name.end(), [](QChar c) { return c.isLetterOrNumber(); });
    return std::any_of(elements.begin(), elements.end(), [element = name.first(end - name.begin())](QStringView other) {
        return element.compare(other, Qt::CaseInsensitive) == 0;
    });
}

/// The name of the element when the tag begins one that shows nothing of its text, else an empty text.
QStringView hiddenElement(QStringView tag)
{
    const QStringView name = tagName(tag);
    for (const QStringView hidden : {u"style", u"script", u"sup"}) {
        if (name.startsWith(hidden, Qt::CaseInsensitive))
            return hidden;
    }
    const bool isHidden = name.startsWith(u"span", Qt::CaseInsensitive) &&
                          (tag.contains(u"id=\"morphology\"") || tag.contains(u"id=\"lemma\"") ||
                           tag.contains(u"display: none") || tag.contains(u"visibility: hidden"));
    return isHidden ? QStringView(u"span") : QStringView();
}

/// Does a reader see the text before and behind the tag run together? The word numbers of own books and notes rely on
/// that: whoever changes it has them counted anew (userbook-index.sql and the newest userdata-*.sql say how).
bool isWithinLine(QStringView tag)
{
    return isOneOf({u"a", u"abbr", u"b", u"big", u"cite", u"del", u"em", u"font", u"i", u"ins", u"mark", u"s", u"small",
                    u"span", u"strike", u"strong", u"u", u"wbr"},
                   tag);
}

/// Copied texts have the letters of footnotes so, right behind a word.
bool isRaised(QStringView tag)
{
    return tag.contains(u"vertical-align: super") || tag.contains(u"vertical-align:super");
}

/// Length of the element that starts the text and shows nothing, up to behind its end tag; 0 when it shows something.
qsizetype hiddenLength(QStringView text)
{
    const QStringView tag = text.first(tagLength(text));
    const QStringView name = hiddenElement(tag);
    if (name.isEmpty() || tag.startsWith(u"</") || tag.endsWith(u"/>"))
        return 0;
    int open = 0;
    for (qsizetype at = 0; at >= 0; at = text.indexOf(u'<', at + 1)) {
        const QStringView other = text.sliced(at);
        if (!tagName(other).startsWith(name, Qt::CaseInsensitive))
            continue;
        open += other.startsWith(u"</") ? -1 : 1;
        if (open == 0)
            return at + tagLength(other);
    }
    return text.size();
}

/// Adds the letter that the text begins with, and answers how long it is there.
qsizetype takeLetter(QStringView rest, QString& text)
{
    const lm::Entity entity = lm::entityAt(rest);
    if (!entity.length) {
        text += rest[0];
        return 1;
    }
    text += entity.character ? QString::fromUcs4(&entity.character, 1) : QStringLiteral(" ");
    return entity.length;
}

} // namespace

namespace lm
{

HtmlWords::HtmlWords(QStringView html)
    : m_plain(html.size(), Qt::Uninitialized)
{
    QChar* const plain = m_plain.data();
    qsizetype length = 0;
    bool isBehindTag = false;
    for (qsizetype at = 0; at < html.size();) {
        const QChar c = html[at];
        // Copied verses have their number right before the first word, where it only looks otherwise.
        if (isBehindTag && c.isLetter() && plain[length - 1].isDigit()) {
            plain[length++] = u' ';
            m_gaps.push_back({length, at - length});
        }
        plain[length++] = c;
        const QStringView rest = html.sliced(at);
        const bool isInvisible = c.category() == QChar::Other_Format; // such as soft hyphens and joiners
        const qsizetype skipped = c == u'<' ? tagLength(rest) : c == u'&' ? entityAt(rest).length : isInvisible;
        if (skipped) {
            const QStringView tag = rest.first(skipped);
            if (isInvisible || (c == u'<' && isWithinLine(tag) && !isRaised(tag) && hiddenElement(tag).isEmpty()))
                --length;
            else
                plain[length - 1] = u' ';
            m_gaps.push_back({length, at + skipped - length});
        }
        isBehindTag = c == u'<' && length > 0;
        at += std::max<qsizetype>(skipped, 1);
    }
    m_plain.truncate(length);
}

bool HtmlWords::next()
{
    m_word = NextTextWord(m_plain, m_at);
    ++m_number;
    return !m_word.isEmpty();
}

qsizetype HtmlWords::htmlPosition(qsizetype plain) const
{
    const auto gap = std::upper_bound(m_gaps.begin(), m_gaps.end(), plain,
                                      [](qsizetype at, const Gap& gap) { return at < gap.plain; });
    return gap == m_gaps.begin() ? plain : plain + std::prev(gap)->shift;
}

} // namespace lm

std::vector<LMUserBook::_sWordEntry> TokenizeHtmlWords(QStringView html, bool lowerCase)
{
    std::vector<LMUserBook::_sWordEntry> entries;
    lm::HtmlWords words(html);
    while (words.next()) {
        QString word = lm::plainWord(words.word());
        entries.push_back({lowerCase ? ToLowerMultilingual(std::move(word)) : std::move(word), words.number()});
    }
    return entries;
}

std::vector<std::int32_t> FindWordsInText(QStringView html, QStringView word, const std::vector<std::int32_t>& numbers,
                                          lm::WordMatching matching)
{
    const QString pattern = lm::wordKey(word, matching);
    std::vector<std::int32_t> found;
    lm::HtmlWords words(html);
    auto number = numbers.begin();
    while (number != numbers.end() && words.next()) {
        if (words.number() < *number)
            continue;
        if (words.number() == *number && MatchWildcard(pattern, lm::wordKey(words.word(), matching), true))
            found.push_back(*number);
        number = std::upper_bound(number, numbers.end(), words.number());
    }
    return found;
}

QStringList lm::countedWords(QStringView html)
{
    static const QRegularExpression word("[\\p{L}\\p{M}\\p{N}]+(?:['\u2019-][\\p{L}\\p{M}\\p{N}]+)*",
                                         QRegularExpression::UseUnicodePropertiesOption);
    QStringList words;
    QString text;
    for (qsizetype at = 0; at <= html.size();) {
        const QStringView rest = html.sliced(at);
        if (rest.isEmpty() || rest[0] == u'<') { // each text between two tags has words of its own
            for (auto found = word.globalMatch(text); found.hasNext();)
                words += found.next().captured();
            text.clear();
            const qsizetype hidden = rest.isEmpty() ? 1 : hiddenLength(rest);
            at += hidden ? hidden : tagLength(rest);
        } else {
            at += takeLetter(rest, text);
        }
    }
    return words;
}

QString HtmlToPlainText(QStringView html)
{
    QString text;
    for (qsizetype at = 0; at < html.size();) {
        const QStringView rest = html.sliced(at);
        if (rest[0] == u'<') {
            const qsizetype skipped = hiddenLength(rest);
            if (!skipped && !isWithinLine(rest))
                text += u' ';
            at += skipped ? skipped : tagLength(rest);
        } else {
            at += takeLetter(rest, text);
        }
    }
    return text.simplified();
}
