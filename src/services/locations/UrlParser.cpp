/*
 * Turns the text of an address into a location object, or into null when it can't be read. The
 * scheme decides first: web and file addresses are wrapped directly, while internal ones are cut
 * at their slashes into `Steps`. The third step is then looked up in a table, which checks the
 * number of steps before it calls the reader for that kind, so readers ask only for optional
 * arguments whether they are there. Arguments are decoded after the cutting, so that decoded text
 * can't shift the steps. Anything impossible throws `Malformed`, which the entry function turns
 * into null.
 */
#include "locations/BookLocation.h"
#include "locations/BookLookup.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"
#include "locations/MediaLocation.h"

#include <array>
#include <charconv>
#include <cmath>

namespace
{

/// Ends the reading of an address that says something impossible.
struct Malformed {
};

bool equalsNoCase(std::string_view a, std::string_view b)
{
    return QLatin1String(a.data(), a.size()).compare(QLatin1String(b.data(), b.size()), Qt::CaseInsensitive) == 0;
}

bool startsWith(std::string_view text, std::string_view start)
{
    // A text shorter than `start` is compared whole and differs by its length, so it needs no
    // check.
    return equalsNoCase(text.substr(0, start.size()), start);
}

// The whole text must be the number. Empty text, blanks, a plus sign, "12a" and values too large
// for the type, such as 70000 for 16 bits, all end the reading. Unsigned types refuse a minus
// sign, too.
template <class Number>
Number readNumber(std::string_view text)
{
    Number number{};
    const char* end = text.data() + text.size();
    const auto read = std::from_chars(text.data(), end, number);
    if (read.ec != std::errc() || read.ptr != end)
        throw Malformed();
    return number;
}

/// The number of a month, given as digits or as its English name, in full or by its first three letters.
int readMonth(std::string_view text)
{
    static constexpr std::string_view months[] = {"January",   "February", "March",    "April",
                                                  "May",       "June",     "July",     "August",
                                                  "September", "October",  "November", "December"};
    for (std::size_t i = 0; i < std::size(months); ++i)
        if (equalsNoCase(text, months[i]) || equalsNoCase(text, months[i].substr(0, 3)))
            return static_cast<int>(i) + 1;
    // A 13 gets through here; `date` refuses it when it checks the finished date.
    return static_cast<int>(readNumber<std::uint16_t>(text));
}

/// The steps of an address: "lm:", "", the kind, the style, then the arguments from number 1 on. No kind reads more
/// than twelve steps.
class Steps
{
public:
    // Keeps views, not copies: the text of the address must outlive this object.
    explicit Steps(std::string_view url)
    {
        std::size_t start = 0;
        // With "<=", a slash at the end still yields a last, empty step. Reading stops after
        // twelve steps, but `m_starts` reaches to the end of the address, which `rest` relies on.
        while (m_count < m_steps.size() && start <= url.size()) {
            const std::size_t end = std::min(url.find('/', start), url.size());
            m_starts[m_count] = url.substr(start);
            m_steps[m_count++] = url.substr(start, end - start);
            start = end + 1;
        }
    }

    std::size_t count() const { return m_count; }
    std::string_view scheme() const { return m_steps[0]; }
    std::string_view kind() const { return m_steps[2]; }
    std::string_view style() const { return m_steps[3]; }
    bool has(int argument) const { return m_count > step(argument); }

    // An argument that the address lacks is empty, and reading it as a number then throws. Nothing
    // above 8 may be asked for, as that is the last of the twelve steps.
    std::string_view plain(int argument) const { return m_steps[step(argument)]; }
    /// The argument and whatever follows it.
    std::string_view rest(int argument) const { return m_starts[step(argument)]; }
    std::string text(int argument) const { return UrlDecode(plain(argument)); }
    std::int32_t number(int argument) const { return readNumber<std::int32_t>(plain(argument)); }
    lm::BookId book(int argument) const { return lm::BookId(number(argument)); }

    /// Takes a negative number for the same 32 bits.
    std::uint32_t unsignedNumber(int argument) const
    {
        const std::string_view digits = plain(argument);
        if (digits.starts_with('-'))
            return 0u - readNumber<std::uint32_t>(digits.substr(1));
        return readNumber<std::uint32_t>(digits);
    }

    double degrees(int argument) const
    {
        const auto value = readNumber<double>(plain(argument));
        // std::from_chars also accepts "inf" and "nan", which are no degrees.
        return std::isfinite(value) ? value : throw Malformed();
    }

    std::string path(int argument) const
    {
        std::string path = text(argument);
        // A zero byte would end the path early wherever it is passed on as a C string.
        return path.find('\0') == std::string::npos ? path : throw Malformed();
    }

    BCV verse(int first, std::string_view translation = {}) const
    {
        return BCV(unsignedNumber(first), unsignedNumber(first + 1), unsignedNumber(first + 2),
                   std::string(translation));
    }

    // Takes six arguments in a row: book, chapter and verse of the beginning, then those of the
    // end.
    BCVRange range(int first, std::string_view translation = {}) const
    {
        return {verse(first, translation), verse(first + 3, translation)};
    }

    /// One range, and further ones behind the book, as numbers that each end with a dot.
    std::vector<BCVRange> ranges(int first, int further) const
    {
        std::vector<BCVRange> ranges{range(first)};
        std::string_view text = has(further) ? plain(further) : std::string_view();
        const auto next = [&text] {
            // Each number needs its dot, the last one included: "1.2.3.1.2.5." is one range, from
            // 1, 2, 3 to 1, 2, 5. When the text ends within a range no dot is found, so half a
            // range is refused, too.
            const std::size_t end = text.find('.');
            if (end == text.npos)
                throw Malformed();
            const auto number = readNumber<std::uint32_t>(text.substr(0, end));
            text.remove_prefix(end + 1);
            return number;
        };
        const auto nextVerse = [&next] {
            // Book and chapter are read beforehand because C++ doesn't fix the order in which
            // arguments are evaluated, and each call of `next` consumes text.
            const std::uint32_t book = next(), chapter = next();
            return BCV(book, chapter, next());
        };
        while (!text.empty()) {
            const BCV start = nextVerse();
            ranges.push_back({start, nextVerse()});
        }
        return ranges;
    }

    /// Year, month and day.
    QDate date(int argument) const
    {
        std::string_view text = plain(argument);
        std::array<std::string_view, 3> parts;
        for (std::string_view& part : parts) {
            part = text.substr(0, text.find_first_of(",-. "));
            // The last part has no separator behind it, so the length is limited to what is left.
            text.remove_prefix(std::min(part.size() + 1, text.size()));
        }
        const QDate date(readNumber<std::uint16_t>(parts[0]), readMonth(parts[1]), readNumber<std::uint16_t>(parts[2]));
        // Text that remains after three parts makes the date impossible, as does a day that the
        // month doesn't have.
        const bool possible = date.isValid() && date.year() >= 1400 && date.year() <= 10000 && text.empty();
        return possible ? date : throw Malformed();
    }

private:
    // Argument 1 is at index 4, behind the scheme, the empty step, the kind and the style.
    static std::size_t step(int argument) { return static_cast<std::size_t>(argument) + 3; }

    std::array<std::string_view, 12> m_steps;
    std::array<std::string_view, 12> m_starts;
    std::size_t m_count = 0;
};

template <class Location, class... Values>
CLMLocationPtr make(Values&&... values)
{
    return std::make_shared<Location>(std::forward<Values>(values)...);
}

template <class... Values>
CLMLocationPtr makeReference(lm::BookId book, Values&&... values)
{
    return make<CLMBookLocation>(book, std::make_shared<CLMBookReference>(std::forward<Values>(values)...));
}

/// Links that readers made name the subject in place of a page, since a new printing may have other keys.
CLMLocationPtr readBook(const Steps& url)
{
    lm::BookId book = url.book(1);
    std::int32_t section = url.number(2);
    // Without such a subject, the book and section stay as the address gives them.
    if (const std::string subject = url.has(3) ? url.text(3) : std::string(); subject.starts_with("lm://")) {
        book = lm::BookLookup::current().present(book);
        const auto present = lm::BookLookup::current().section(book, section, subject);
        // The subject is tried as a section of the book first. If there is none, it is read as an
        // address of its own, whose reference is then opened in this book. If that fails as well,
        // the section number from the link has to do.
        const auto place = present ? nullptr : ParseBookLocationUrl(subject);
        if (place)
            return make<CLMBookLocation>(book, place->GetReference());
        section = present.value_or(section);
    }
    auto location = make<CLMBookLocation>(book, section);
    location->SetContent(MakeContentStyle(url.style()));
    return location;
}

CLMLocationPtr readStrong(const Steps& url)
{
    auto reference = std::make_shared<CLMBookReference>();
    reference->SetStrongReference(url.text(2), url.text(3));
    return make<CLMBookLocation>(url.book(1), reference);
}

/// The anchor stands behind the target and isn't encoded, unlike a "#" of the target's own.
CLMLocationPtr readInfo(const Steps& url)
{
    const std::string_view target = url.plain(1).substr(0, url.plain(1).find('#'));
    // In "a#b/c" the slash has cut the argument to "a#b", so the anchor "b/c" is taken from
    // `rest`, which starts at the same place. Without a "#" the target is the whole argument and
    // the anchor is empty.
    const std::string_view anchor = target.size() < url.plain(1).size() ? url.rest(1).substr(target.size() + 1) : "";
    return make<CLMInfoLocation>(UrlDecode(target), std::string(anchor), "default");
}

struct Kind {
    std::string_view word;
    std::size_t steps; ///< that an address of this kind has at least
    CLMLocationPtr (*read)(const Steps& url);
};

using Url = const Steps&;

// The number of steps is 4 plus the last argument that the reader can't do without: "bcv" reads up
// to argument 8 and needs 12. Keep both in step when changing a reader. Optional arguments aren't
// counted and must be asked for with `has`.
constexpr Kind kinds[] = {
    {"book", 6, readBook},
    {"glossary", 6,
     [](Url url) {
         return make<CLMGlossaryLocation>(url.book(1), url.number(2), url.has(3) ? url.text(3) : std::string());
     }},
    {"bcv", 12, [](Url url) { return makeReference(url.book(1), url.range(2, url.plain(8))); }},
    {"word", 6, [](Url url) { return makeReference(url.book(1), url.text(2)); }},
    {"strong", 7, readStrong},
    {"media", 7, [](Url url) { return make<CLMMediaLocation>(url.book(1), url.path(2), url.text(3)); }},
    {"path", 6,
     [](Url url) { return makeReference(url.book(1), url.text(2), url.has(3) ? url.text(3) : std::string()); }},
    {"date", 6, [](Url url) { return makeReference(url.book(1), url.date(2)); }},
    {"info", 5, readInfo},
    // Has no style: the name stands in its place.
    {"internal", 4, [](Url url) { return make<CLMInternalLocation>(UrlDecode(url.style())); }},
    {"pdf", 5, [](Url url) { return make<CLMPDFLocation>(url.path(1)); }},
    {"file", 5, [](Url url) { return make<CLMFileLocation>(url.path(1)); }},
    {"pronounce", 5, [](Url url) { return make<CLMPronounceLocation>(url.unsignedNumber(1)); }},
    {"parallel", 7, [](Url url) { return make<CLMParallelLocation>(url.verse(1)); }},
    {"parallelplus", 9, [](Url url) { return make<CLMParallelLocation>(url.book(1), url.verse(2), url.text(5)); }},
    {"gospel", 6,
     [](Url url) {
         return make<CLMGospelLocation>(CLMGospelPair{url.number(1), url.number(2)});
     }},
    {"gospelplus", 7,
     [](Url url) {
         return make<CLMGospelLocation>(url.book(1), CLMGospelPair{url.number(2), url.number(3)});
     }},
    {"search", 7,
     [](Url url) { return make<CLMSearchLocation>(lm::RunKey(url.number(1)), url.book(2), url.number(3)); }},
    {"properties", 5, [](Url url) { return make<CLMBookPropertiesLocation>(url.book(1)); }},
    {"rss", 6, [](Url url) { return make<CLMRssLocation>(url.text(1), url.number(2)); }},
    {"drprange", 11, [](Url url) { return make<CLMDrpRangeLocation>(url.ranges(1, 8), url.book(7)); }},
    {"morpho", 7,
     [](Url url) {
         return make<CLMMorphoLocation>(QString::fromStdString(url.text(1)), QString::fromStdString(url.text(2)),
                                        QString::fromStdString(url.text(3)));
     }},
    {"gmap", 9,
     [](Url url) {
         // Argument 4 is a switch: any number but 0 turns it on, and what is no number makes the
         // whole address malformed.
         return make<CLMMapLocation>(url.degrees(1), url.degrees(2), url.number(3), url.number(4) != 0, url.text(5));
     }},
    {"annotlib", 5, [](Url url) { return make<CLMAnnotLibLocation>(url.number(1)); }},
    {"memory", 5, [](Url url) { return make<CLMMemLocation>(url.unsignedNumber(1)); }},
    {"quickdefine", 5,
     [](Url url) { return make<CLMQuickDefineLocation>(url.text(1), url.has(2) ? url.text(2) : std::string()); }},
};

CLMLocationPtr readInternal(std::string_view text)
{
    const Steps url(text);
    // The scheme must be in small letters, while the kind below is found in any case. Four steps
    // are needed before the kind and style can be relied on.
    if (url.count() < 4 || url.scheme() != "lm:")
        return nullptr;
    for (const Kind& kind : kinds)
        if (equalsNoCase(url.kind(), kind.word))
            return url.count() >= kind.steps ? kind.read(url) : nullptr;
    return nullptr;
}

CLMLocationPtr readFile(std::string_view text)
{
    // Unlike in our own arguments, "+" stands for itself here.
    const QByteArray encoded = QByteArray(text.data(), text.size()).replace('+', "%2B");
    // The plus signs were encoded above, so decoding gives them back: "/a+b" goes in as "/a%2Bb"
    // and comes out unchanged.
    const std::string path = UrlDecode(std::string_view(encoded.data(), encoded.size()));
    return path.find('\0') == std::string::npos ? make<CLMFileLocation>(path) : nullptr;
}

} // namespace

// The try block spans the whole function, so `Malformed` from any reader ends here. Other
// exceptions pass through to the caller.
CLMLocationPtr CreateLocationFromUrl(std::string_view url)
try {
    static constexpr std::string_view fileScheme = "file://";
    if (startsWith(url, webAlias))
        return readInternal("lm://" + std::string(url.substr(webAlias.size())));
    for (const std::string_view scheme : {"http://", "https://", "ftp://"})
        if (startsWith(url, scheme))
            return make<CLMInternetLocation>(std::string(url));
    if (startsWith(url, fileScheme))
        return readFile(url.substr(fileScheme.size()));
    return readInternal(url);
} catch (const Malformed&) {
    return nullptr;
}
