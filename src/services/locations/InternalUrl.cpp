/*
 * Writes the program's internal addresses, and holds the encoding that keeps each of their parts
 * in one segment. The Make functions differ in kind and arguments, but build on makeUrl, which
 * puts the scheme, kind and style first and then picks an append overload for each argument. Texts
 * pass through UrlEncode unless they are wrapped in Plain. RenumberBooks works the other way
 * round: it finds such addresses inside a longer text and replaces the number behind the style.
 */
#include "locations/InternalUrl.h"

#include <QRegularExpression>

#include <charconv>
#include <ranges>

namespace
{

/// A text that is written as it stands.
struct Plain {
    std::string_view text;
};

// std::to_chars ignores the locale, so a decimal point never turns into a comma. The buffer has
// room for any 32-bit number and for a double of six digits.
template <class Number, class... Format>
void appendNumber(std::string& url, Number number, Format... format)
{
    char digits[32];
    url.append(digits, std::to_chars(std::begin(digits), std::end(digits), number, format...).ptr);
}

// The lm::Id types end up here: they convert to exactly this type, while the other number
// overloads would need a further conversion.
void append(std::string& url, std::int32_t number)
{
    appendNumber(url, number);
}

void append(std::string& url, std::uint32_t number)
{
    appendNumber(url, number);
}

void append(std::string& url, double number)
{
    // Six significant digits, not six decimals: 48.137154 is written as 48.1372.
    appendNumber(url, number, std::chars_format::general, 6);
}

void append(std::string& url, std::string_view text)
{
    url += UrlEncode(text);
}

void append(std::string& url, Plain plain)
{
    url += plain.text;
}

// Takes up three segments, such as 43/3/16. The translation is not written; a caller that needs it
// has to add it.
void append(std::string& url, const BCV& verse)
{
    append(url, verse.b);
    url += '/';
    append(url, verse.c);
    url += '/';
    append(url, verse.v);
}

template <class... Arguments>
std::string makeUrl(std::string_view kind, const CLMContentStyle& style, const Arguments&... arguments)
{
    std::string url = "lm://";
    url.append(kind).append("/").append(style.GetName());
    ((url += '/', append(url, arguments)), ...);
    return url;
}

std::string dateText(QDate date)
{
    if (!date.isValid())
        return "not-a-date-time";
    // The C locale gives English month names whatever the user's language is.
    return QLocale::c().toString(date, QStringLiteral("yyyy-MMM-dd")).toStdString();
}

bool isCopied(char letter)
{
    return (letter >= 'a' && letter <= 'z') || (letter >= 'A' && letter <= 'Z') || (letter >= '0' && letter <= '9') ||
           letter == '.';
}

/// The value of a hexadecimal digit; 0 for any other letter.
int hexValue(char letter)
{
    if (letter >= '0' && letter <= '9')
        return letter - '0';
    // Setting this bit turns a capital into its small letter: 'A' is 0x41 and 'a' is 0x61.
    const char lower = letter | 0x20;
    return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : 0;
}

} // namespace

std::string UrlEncode(std::string_view text)
{
    static constexpr char digits[] = "0123456789ABCDEF";
    std::string encoded;
    encoded.reserve(text.size() + text.size() / 2);
    for (const char letter : text) {
        if (letter == ' ')
            encoded += '+';
        else if (isCopied(letter))
            encoded += letter;
        else {
            // A char may be negative, which would give an index outside the digits. In UTF-8, "é"
            // is the bytes C3 A9 and becomes %C3%A9.
            const auto byte = static_cast<unsigned char>(letter);
            encoded += {'%', digits[byte >> 4], digits[byte & 15]};
        }
    }
    if (encoded == "..") // for a browser, one step up
        encoded += '+';
    return encoded;
}

std::string UrlDecode(std::string_view text)
{
    text = text.substr(0, text.find('\0'));
    std::string decoded;
    decoded.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '+')
            decoded += ' ';
        else if (text[i] != '%')
            decoded += text[i];
        else if (i + 2 < text.size()) {
            // Two digits make one byte, the first being the upper half: "%2F" is 2 * 16 + 15 = 47,
            // a slash. Any letter that is no hexadecimal digit counts as 0.
            decoded += static_cast<char>(hexValue(text[i + 1]) << 4 | hexValue(text[i + 2]));
            // Reached only with two characters left behind the sign. A percent sign cut off at the
            // end stops the decoding, so "ab%4" gives "ab".
            i += 2;
        } else
            break;
    }
    return decoded;
}

std::string RenumberBooks(const std::string& text, const std::function<std::int32_t(std::int32_t)>& numberNow)
{
    // Behind the kind and the content style.
    static const QRegularExpression number(QStringLiteral("lm://\\w+/\\w+/\\K-?\\d{1,9}(?![^/\"'<>\\s])"));
    // In the pattern, \K drops the address's beginning from the match, so that only the number is
    // replaced. Nine digits at most keep toInt within range, and the number must fill its segment:
    // "12/" matches, "12a" and ten digits don't.
    const auto old = QString::fromStdString(text);
    QString renumbered;
    qsizetype copied = 0;
    // The text is read once from the old string, so numbers can change places: with 1 to 2 and 2
    // to 1, no number is replaced twice.
    for (const QRegularExpressionMatch& match : number.globalMatch(old)) {
        renumbered += QStringView(old).sliced(copied, match.capturedStart() - copied);
        renumbered += QString::number(numberNow(match.capturedView().toInt()));
        copied = match.capturedEnd();
    }
    // A match lies behind the scheme and so never ends at 0; 0 means that nothing was found, and
    // the text is returned without a detour through UTF-16.
    return copied == 0 ? text : renumbered.append(QStringView(old).sliced(copied)).toStdString();
}

std::string RenumberBooks(const std::string& text, const std::map<std::int32_t, std::int32_t>& numbersNow)
{
    return RenumberBooks(text, [&numbersNow](std::int32_t book) {
        const auto changed = numbersNow.find(book);
        // A book that isn't in the map keeps its number.
        return changed == numbersNow.end() ? book : changed->second;
    });
}

std::string MakeBookUrl(lm::BookId book, std::int32_t section, std::string_view page, const CLMContentStyle& style)
{
    return makeUrl("book", style, book, section, page);
}

std::string MakeGlossaryUrl(lm::BookId book, std::int32_t entry, std::string_view word, const CLMContentStyle& style)
{
    return makeUrl("glossary", style, book, entry, word);
}

std::string MakeBcvUrl(lm::BookId book, const BCVRange& range, std::string_view text, const CLMContentStyle& style)
{
    return makeUrl("bcv", style, book, range.start, range.end, Plain{range.start.translation}, text);
}

std::string MakeWordUrl(lm::BookId book, std::string_view word, std::string_view text, const CLMContentStyle& style)
{
    return makeUrl("word", style, book, word, text);
}

std::string MakeStrongUrl(lm::BookId book, std::string_view number, std::string_view display,
                          const CLMContentStyle& style)
{
    return makeUrl("strong", style, book, number, display);
}

std::string MakeMediaUrl(lm::BookId book, std::string_view path, std::string_view caption, std::string_view text,
                         const CLMContentStyle& style)
{
    return makeUrl("media", style, book, path, caption, text);
}

std::string MakePathUrl(lm::BookId book, std::string_view first, std::string_view second, const CLMContentStyle& style)
{
    return makeUrl("path", style, book, first, second);
}

std::string MakeDateUrl(lm::BookId book, QDate date, std::string_view text, const CLMContentStyle& style)
{
    // Plain keeps the hyphens of the date, which UrlEncode would write as %2D. The text isn't
    // encoded either.
    return makeUrl("date", style, book, Plain{dateText(date)}, Plain{text});
}

std::string MakeInfoUrl(std::string_view target, std::string_view anchor, const CLMContentStyle& style)
{
    std::string url = makeUrl("info", style, target);
    // The anchor follows its sign unencoded; as part of the target, the sign would become %23.
    if (!anchor.empty())
        url.append("#").append(anchor);
    return url;
}

std::string MakeFileUrl(std::string_view path, const CLMContentStyle& style)
{
    // The slashes of the path become %2F, so the whole path stays one segment.
    return makeUrl("file", style, path);
}

std::string MakePronounceUrl(std::uint32_t id, const CLMContentStyle& style)
{
    return makeUrl("pronounce", style, id);
}

std::string MakeParallelUrl(const BCV& verse, const CLMContentStyle& style)
{
    return makeUrl("parallel", style, verse);
}

std::string MakeParallelPlusUrl(lm::BookId book, const BCV& verse, std::string_view word, const CLMContentStyle& style)
{
    return makeUrl("parallelplus", style, book, verse, word);
}

std::string MakeGospelUrl(CLMGospelPair pair, const CLMContentStyle& style)
{
    return makeUrl("gospel", style, pair.section, pair.entry);
}

std::string MakeGospelPlusUrl(lm::BookId book, CLMGospelPair pair, const CLMContentStyle& style)
{
    return makeUrl("gospelplus", style, book, pair.section, pair.entry);
}

std::string MakeSearchUrl(lm::RunKey run, lm::BookId book, std::int32_t sectionOrNote, const CLMContentStyle& style)
{
    // The empty Plain ends the address with a slash and an empty last segment.
    return makeUrl("search", style, run, book, sectionOrNote, Plain{});
}

std::string MakePropertiesUrl(lm::BookId book, const CLMContentStyle& style)
{
    return makeUrl("properties", style, book);
}

std::string MakeRssUrl(std::string_view feed, std::int32_t item, const CLMContentStyle& style)
{
    return makeUrl("rss", style, feed, item);
}

std::string MakeDrpRangeUrl(const std::vector<BCVRange>& passages, lm::BookId book, const CLMContentStyle& style)
{
    // There must be at least one passage, as front() of an empty vector is undefined. The first
    // passage takes up six segments of its own.
    std::string url = makeUrl("drprange", style, passages.front().start, passages.front().end, book, Plain{});
    for (const BCVRange& further : passages | std::views::drop(1))
        for (const BCV& verse : {further.start, further.end})
            for (const std::uint32_t number : {verse.b, verse.c, verse.v})
                url += std::to_string(number) + '.';
    return url;
}

std::string MakeMorphoUrl(const QString& inflected, const QString& code, const QString& lemma,
                          const CLMContentStyle& style)
{
    // The words are turned into UTF-8 and then encoded byte by byte, so a Greek letter such as "λ"
    // takes six characters, %CE%BB.
    return makeUrl("morpho", style, inflected.toStdString(), code.toStdString(), lemma.toStdString());
}

std::string MakeMapUrl(double latitude, double longitude, std::int32_t zoom, bool interactive, std::string_view place,
                       const CLMContentStyle& style)
{
    // Written under the alias, because the map's scripts only run in pages of the web.
    std::string url = makeUrl("gmap", style, latitude, longitude, zoom, std::int32_t(interactive), place);
    // Only the scheme at the beginning is exchanged; the kind, the style and the segments stay as
    // makeUrl wrote them.
    return url.replace(0, std::string_view("lm://").size(), webAlias);
}

std::string MakeAnnotLibUrl(std::int32_t note, const CLMContentStyle& style)
{
    return makeUrl("annotlib", style, note);
}

std::string MakeMemoryUrl(std::uint32_t page, const CLMContentStyle& style)
{
    return makeUrl("memory", style, page);
}

std::string MakeQuickDefineUrl(std::string_view word, std::string_view strongsNumber, const CLMContentStyle& style)
{
    // Without a Strong's number its segment is left out altogether, not written empty.
    return strongsNumber.empty() ? makeUrl("quickdefine", style, word)
                                 : makeUrl("quickdefine", style, word, strongsNumber);
}
