#include "locations/ReferenceGrammar.h"

#include "base/WordMatching.h"
#include "locations/BookLookup.h"
#include "locations/BookNamesAbroad.h"
#include "locations/ReferencePunctuation.h"
#include "locations/Versification.h"

#include <QRegularExpression>

#include <algorithm>
#include <charconv>
#include <iterator>
#include <set>
#include <span>

namespace
{

constexpr std::string_view whiteSpace = " \t\r\n\v\f";

bool isLetter(char c)
{
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
}

bool isDigit(char c)
{
    return c >= '0' && c <= '9';
}

bool isBlank(char c)
{
    return c == ' ' || c == '\t';
}

std::string_view trimmed(std::string_view text)
{
    const std::size_t first = text.find_first_not_of(whiteSpace);
    if (first == std::string_view::npos)
        return {};
    return text.substr(first, text.find_last_not_of(whiteSpace) - first + 1);
}

/// Ends the whole parse; carries the message.
struct ReferenceError {
    const char* message;
};

/// One parse: a recursive descent over the text. A rule that doesn't match leaves the position where it was.
class ReferenceReader
{
public:
    ReferenceReader(std::string_view text, const CLMBookMap& map, const std::string& translation,
                    std::vector<BCVRange>& ranges)
        : m_text(text)
        , m_map(map)
        , m_translation(translation)
        , m_ranges(ranges)
    {
    }

    /// Ranges between ";" and ",", where some may be missing. Returns the position behind what could be read.
    std::size_t readList()
    {
        if (m_text.empty())
            return 0;
        range();
        for (std::size_t end = m_at;; end = m_at) {
            skipWhiteSpace();
            if (!separator())
                return end;
            skipWhiteSpace();
            range();
        }
    }

private:
    /// What is known of the place when the next number comes: it decides what that number is.
    enum class Level { Nothing, Book, Chapter, Verse };

    bool separator()
    {
        if (take(','))
            return true;
        if (!take(';'))
            return false;
        if (m_level == Level::Verse) {
            m_current.v = 0;
            m_level = Level::Chapter;
        }
        return true;
    }

    bool range()
    {
        if (!reference())
            return false;
        BCVRange range{m_current, {}};
        if (take('-') && reference())
            range.end = m_current;
        // "Jude 1-5"
        if (range.start.v == 0 && range.end.v > 0 && range.end.b == range.start.b && hasOneChapter(range.start.b))
            range.start.v = 1;
        // What the end leaves open is as in the start: "John 3:16-Rom 8" ends at Romans 8:16.
        if (range.end.b == 0)
            range.end.b = range.start.b;
        if (range.end.c == 0)
            range.end.c = range.start.c;
        if (range.end.v == 0)
            range.end.v = range.start.v;
        range.start.translation = range.end.translation = m_translation;
        // "John 3:18-16"
        if (const BCVRange forward{range.end, range.start};
            range.start != range.end && !isThere(range) && isThere(forward))
            range = forward;
        m_ranges.push_back(std::move(range));
        return true;
    }

    bool reference()
    {
        if (!book())
            return chapterAndVerse();
        if (skipBlanks() && !chapterAndVerse())
            throw ReferenceError{"Chapter and verse are expected."};
        return true;
    }

    /// A name, with or without a full stop.
    bool book()
    {
        const std::string_view name = bookName();
        if (name.empty()) {
            if (m_level == Level::Nothing)
                throw ReferenceError{"Book name is expected."};
            return false;
        }
        const std::uint32_t number = m_map.FindBookNumber(name, m_translation);
        if (number == 0)
            throw ReferenceError{"Book name is not valid."};
        m_current = BCV(number, 0, 0);
        m_level = Level::Book;
        take('.');
        return true;
    }

    /// Words of letters, perhaps behind one digit: "Song of Solomon", "1 John".
    std::string_view bookName()
    {
        const std::size_t start = m_at;
        if (m_at < m_text.size() && isDigit(m_text[m_at])) {
            ++m_at;
            skipBlanks();
        }
        if (!skip(isLetter)) {
            m_at = start;
            return {};
        }
        std::size_t end = m_at;
        while (skipBlanks() && skip(isLetter))
            end = m_at;
        m_at = end;
        return m_text.substr(start, end - start);
    }

    /// "3:16", or a number alone: a verse behind a verse or a book of one chapter, as in "Jude 3", else a chapter.
    bool chapterAndVerse()
    {
        const std::optional<std::uint32_t> first = number();
        if (!first)
            return false;
        if (take(':')) {
            const std::optional<std::uint32_t> verse = number();
            if (!verse)
                throw ReferenceError{"Verse is expected."};
            m_current.c = *first;
            m_current.v = *verse;
            m_level = Level::Verse;
        } else if (m_level == Level::Verse) {
            m_current.v = *first;
        } else if (*first > 1 && hasOneChapter(m_current.b)) {
            m_current.c = 1;
            m_current.v = *first;
            m_level = Level::Verse;
        } else {
            m_current.c = *first;
            m_current.v = 0;
            m_level = Level::Chapter;
        }
        return true;
    }

    bool isThere(const BCVRange& range) const { return !m_map.ClipRange(m_translation, range).IsEmpty(); }

    bool hasOneChapter(std::uint32_t book) const
    {
        const BCV whole(book, 0, 0, m_translation);
        BCVRange range{whole, whole};
        return m_map.ResolveRange(range) && range.end.c == 1;
    }

    /// Nothing when there is none, or one that is too large.
    std::optional<std::uint32_t> number()
    {
        std::uint32_t value = 0;
        const char* const begin = m_text.data() + m_at;
        const auto [end, error] = std::from_chars(begin, m_text.data() + m_text.size(), value);
        if (error != std::errc())
            return std::nullopt;
        m_at += end - begin;
        return value;
    }

    bool take(char c)
    {
        if (m_at == m_text.size() || m_text[m_at] != c)
            return false;
        ++m_at;
        return true;
    }

    template <typename Kind>
    bool skip(Kind belongs)
    {
        const std::size_t start = m_at;
        while (m_at < m_text.size() && belongs(m_text[m_at]))
            ++m_at;
        return m_at > start;
    }

    bool skipBlanks() { return skip(isBlank); }
    void skipWhiteSpace()
    {
        skip([](char c) { return whiteSpace.find(c) != std::string_view::npos; });
    }

    const std::string_view m_text;
    const CLMBookMap& m_map;
    const std::string& m_translation;
    std::vector<BCVRange>& m_ranges;
    std::size_t m_at = 0;
    Level m_level = Level::Nothing;
    BCV m_current;
};

} // namespace

CLMReferenceParser::CLMReferenceParser(const CLMBookMap& map, std::string translation)
    : m_map(map)
    , m_translation(std::move(translation))
{
}

bool CLMReferenceParser::Parse(std::string_view text, std::vector<BCVRange>& ranges)
{
    text = trimmed(text);
    m_errorPosition = 0;
    m_errorText.clear();
    try {
        m_errorPosition = ReferenceReader(text, m_map, m_translation, ranges).readList();
        return m_errorPosition == text.size();
    } catch (const ReferenceError& error) {
        m_errorText = error.message;
        return false;
    }
}

namespace
{

constexpr auto anyCase = QRegularExpression::CaseInsensitiveOption;

/// So that "1 juan" is the same as "1Juan", and "Exodo" as "Éxodo".
QString lettersOf(const QString& name)
{
    return lm::wordKey(QString(name).remove(u' '), {});
}

/// Two letters do where one book begins with them.
constexpr int leastLength = 2;

enum class Names { begun, shortened };

/// The books that are called so, such as "Jonás", or "San Mateo" by its last word. "Hch" is shortened from "Hechos":
/// behind the first letter come consonants only, since "las" is a word. "1 Mose" stands for "1. Mose", too; but "1.
/// John" may be John in a numbered list, where no Bible writes it so.
std::set<std::uint32_t> findTitle(const QString& typed, const std::vector<lm::BookLookup::BookName>& titles,
                                  Names names)
{
    static const QRegularExpression vowelBehind("\\pL.*[aeiou]"), between("(?<=\\pL)(?=\\pL)");
    const QRegularExpression shortened('^' + QString(typed).replace(between, ".*"));
    const bool isShort = typed.size() > leastLength && !typed.contains(vowelBehind);
    std::set<std::uint32_t> fitting;
    for (const auto& [book, title] : titles) {
        const QString letters = lettersOf(typed.contains(u'.') ? title : QString(title).remove(u'.'));
        const bool isNumbered = title.front().isDigit();
        const bool isBegun =
            letters.startsWith(typed) || (!isNumbered && lettersOf(title.section(u' ', -1)).startsWith(typed));
        if (names == Names::begun ? isBegun : isShort && letters.contains(shortened))
            fitting.insert(book);
    }
    return fitting;
}

/// The books that the contents of the Bible call so. Where they say "San Mateo", "San Lucas" and "Juan", the last is
/// "San Juan" too.
std::set<std::uint32_t> findInContents(const QString& name, const std::string& bible, Names names)
{
    const auto titles = lm::BookLookup::current().bookNames(bible);
    const std::set<std::uint32_t> fitting = findTitle(lettersOf(name), titles, names);
    const QString honour = lettersOf(name.section(u' ', 0, 0)), rest = lettersOf(name.section(u' ', 1));
    if (!fitting.empty() || rest.size() < leastLength || name.front().isDigit())
        return fitting;
    const auto hasHonour = [&](const lm::BookLookup::BookName& title) {
        return title.name.contains(u' ') && lettersOf(title.name.section(u' ', 0, 0)) == honour;
    };
    return std::ranges::count_if(titles, hasHonour) > 1 ? findTitle(rest, titles, names) : fitting;
}

/// As Bibles of that language call them. Two letters are too few: "No" begins the French name of Numbers.
std::set<std::uint32_t> findAbroad(const QString& name, lm::BookNames titles, Names names)
{
    std::erase_if(titles, [&](const auto& title) { return name.contains(u' ') && !title.name.contains(u' '); });
    const QString typed = lettersOf(name);
    if (typed.size() > leastLength)
        return findTitle(typed, titles, names);
    std::set<std::uint32_t> fitting;
    for (const auto& [book, title] : titles)
        if (lettersOf(title) == typed)
            fitting.insert(book);
    return fitting;
}

/// Those whose contents tell what the reader may call a book.
std::vector<std::string> findBibles(const std::string& translation)
{
    const lm::BookLookup& books = lm::BookLookup::current();
    std::vector<std::string> bibles{translation, books.defaultTranslation()};
    std::ranges::copy(books.translations(), std::back_inserter(bibles));
    return bibles;
}

/// Whether a Bible calls one of its books so.
bool isTitle(const QString& name, const std::string& translation)
{
    const auto plain = [](QString name) { return lettersOf(name.remove(u'.')); };
    return std::ranges::any_of(findBibles(translation), [&, typed = plain(name)](const std::string& bible) {
        return std::ranges::any_of(lm::BookLookup::current().bookNames(bible),
                                   [&](const lm::BookLookup::BookName& title) { return plain(title.name) == typed; });
    });
}

/// The name that the map has for the book; empty unless there is one.
QString nameOf(const std::set<std::uint32_t>& books, const CLMBookMap& map, const std::string& translation)
{
    const auto names = books.size() == 1 ? map.GetBookNames(translation, *books.begin()) : std::vector<std::string>();
    return names.empty() ? QString() : QString::fromStdString(names.front());
}

/// The name that the map has for the book whose contents are headed so; empty when there is none, or several. With an
/// accent the beginning will do: "És" isn't short for "Esther".
QString findByTitle(const QString& title, const CLMBookMap& map, const std::string& translation)
{
    const bool hasAccent = std::ranges::any_of(title, [](QChar letter) { return letter > u'\x7f'; });
    std::set<std::uint32_t> books, begun;
    for (const auto& [book, its] : lm::BookLookup::current().bookNames(translation)) {
        if (lettersOf(its) == lettersOf(title))
            books.insert(book);
        else if (hasAccent && its.startsWith(title, Qt::CaseInsensitive))
            begun.insert(book);
    }
    return nameOf(books.empty() ? begun : books, map, translation);
}

/// What the Bible itself prints as a name comes first: old Catholic ones call 1 Samuel "1 Kings", and "1 Kgs" is short
/// for that there.
std::set<std::uint32_t> findKnown(const QString& name, const CLMBookMap& map, const std::string& translation)
{
    for (const QString& known : {name, lettersOf(name)}) { // "Tobías" as "Tobias"
        const std::uint32_t book = map.FindBookNumber(known.toStdString(), translation);
        if (!book)
            continue;
        const QString titled = findByTitle(nameOf({book}, map, translation), map, translation);
        return {titled.isEmpty() ? book : map.FindBookNumber(titled.toStdString(), translation)};
    }
    return {};
}

/// "Philip" and "Revelations" fit one book only.
std::set<std::uint32_t> findBeginning(const QString& typed, const CLMBookMap& map, const std::string& translation)
{
    std::set<std::uint32_t> fitting;
    for (const CLMBookMap::Book& book : map.GetBookList(translation)) {
        const QString letters = lettersOf(QString::fromStdString(book.name));
        if (letters.startsWith(typed) || letters + u's' == typed)
            fitting.insert(book.number);
    }
    return fitting;
}

struct Number {
    int value = 0;
    bool isBeforeVerse = false;
};

/// Behind the name of a book that has only one, a number alone is a verse.
bool hasChapter(std::uint32_t book, Number chapter, const CLMBookMap& map, const std::string& translation)
{
    for (const std::string& bible : findBibles(translation)) { // a common one lacks "1 Esdras"
        const BCV place(book, 0, 0, bible);
        if (BCVRange whole{place, place}; map.ResolveRange(whole))
            return (whole.end.c == 1 && !chapter.isBeforeVerse) || chapter.value <= int(whole.end.c);
    }
    return true;
}

/// The reader may also call books as his Bibles do. Of several that fit, he means the one that has the chapter.
QString completedName(const QString& name, Number chapter, const CLMBookMap& map, const std::string& translation)
{
    if (const QString titled = findByTitle(name, map, translation);
        !titled.isEmpty()) // "Jó": five English names begin so
        return titled;
    std::set<std::uint32_t> meant;
    const auto isAmong = [&](const std::set<std::uint32_t>& fitting) {
        std::set<std::uint32_t> there = fitting;
        const Number asked{chapter.value, chapter.isBeforeVerse || !meant.empty()}; // "Phil 5" isn't in Philemon either
        std::erase_if(there, [&](std::uint32_t book) { return !hasChapter(book, asked, map, translation); });
        if (!there.empty())
            meant = there;
        else if (meant.empty())
            meant = fitting; // so that the reader learns how many it has
        return !there.empty();
    };
    const auto isOne = [&](const std::set<std::uint32_t>& fitting) { return isAmong(fitting) && meant.size() == 1; };
    if (!isAmong(findKnown(name, map, translation)) && name.size() >= leastLength &&
        !isOne(findBeginning(lettersOf(name), map, translation))) { // "Ha" begins one French name
        // "Esr" begins the German name of Ezra, and might be shortened from "Esther".
        const std::vector<std::string> bibles = findBibles(translation);
        const bool mayBeListed = !findKnown(name.section(u'.', 1).trimmed(), map, translation).empty(); // "1. John"
        const std::vector<lm::BookNames> abroad = mayBeListed ? std::vector<lm::BookNames>() : lm::bookNamesAbroad();
        const auto findIn = [&](Names names) {
            return std::ranges::any_of(
                       bibles, [&](const std::string& bible) { return isAmong(findInContents(name, bible, names)); }) ||
                   std::ranges::any_of(
                       abroad, [&](const lm::BookNames& titles) { return isAmong(findAbroad(name, titles, names)); });
        };
        findIn(Names::begun) || findIn(Names::shortened);
    }
    const QString whole = nameOf(meant, map, translation);
    return whole.isEmpty() ? name : whole;
}

/// The names in front of numbers, and whole ones alone. False at the first that is no book's: the text is something
/// else.
bool completeNames(QString& text, const CLMBookMap& map, const std::string& translation)
{
    static const QRegularExpression written("\\b(?:\\d\\.? ?)?\\pL+(?: \\pL+)*(?=( \\d+)(:?)| ?(?:[-;,]|$))",
                                            QRegularExpression::UseUnicodePropertiesOption);
    for (qsizetype at = 0;;) {
        const QRegularExpressionMatch match = written.match(text, at);
        if (!match.hasMatch())
            return true;
        const bool isName = match.hasCaptured(1) || isTitle(match.captured(), translation);
        const Number chapter{match.captured(1).toInt(), match.capturedLength(2) > 0};
        const QString name = isName ? completedName(match.captured(), chapter, map, translation) : match.captured();
        if (!map.FindBookNumber(name.toStdString(), translation))
            return false;
        text.replace(match.capturedStart(), match.capturedLength(), name);
        at = match.capturedStart() + name.size();
    }
}

/// "3:16f" goes on to the next verse, "3:16ff" to the end of the chapter. Whether there are such as the latter, whose
/// last verse has yet to be found.
bool readFollowing(QString& text)
{
    static const QRegularExpression written("(-?)(\\d+)(ff?)(?![A-Z])", anyCase);
    constexpr int beyondAllVerses = 199;
    bool isOpen = false;
    for (QRegularExpressionMatch match; (match = written.match(text)).hasMatch();) {
        const bool isToEnd = match.capturedLength(3) > 1;
        const int last = isToEnd ? beyondAllVerses : match.captured(2).toInt() + 1;
        const QString first = match.captured(1).isEmpty() ? match.captured(2) : QString();
        text.replace(match.capturedStart(), match.capturedLength(), first + '-' + QString::number(last));
        isOpen = isOpen || isToEnd;
    }
    return isOpen;
}

/// "11:25-6" ends at verse 26: of the last number, only what differs is written.
void completeEnds(QString& text)
{
    static const QRegularExpression written("(\\d+)-(\\d+)(?![\\d:]| ?\\pL)");
    for (qsizetype at = 0;;) {
        const QRegularExpressionMatch match = written.match(text, at);
        if (!match.hasMatch())
            return;
        const QString first = match.captured(1), last = match.captured(2);
        const QString whole = first.chopped(std::min(first.size(), last.size())) + last;
        if (last.toInt() < first.toInt() && whole.toInt() > first.toInt())
            text.replace(match.capturedStart(2), last.size(), whole);
        at = match.capturedEnd();
    }
}

/// Copied passages are headed "John 3:16 (KJV)": takes the name out of the text, when all passages have that one.
std::string takeTranslation(QString& text, const CLMBookMap& map, const std::string& usual)
{
    std::vector<std::string> names = map.GetTranslations();
    std::ranges::copy(lm::BookLookup::current().translations(), std::back_inserter(names));
    names.push_back(usual);
    for (const std::string& name : names) {
        const QRegularExpression written("(?<=\\d|\\d[a-c]|[fs]|[fs]\\.) \\(?" +
                                             QRegularExpression::escape(QString::fromStdString(name)) +
                                             "\\)?(?= ?(?:;|$))",
                                         anyCase);
        const qsizetype count = name.empty() ? 0 : text.count(written);
        if (count > 0 && (name == usual || count == text.count(u';') + 1)) {
            text.remove(written);
            return name;
        }
    }
    return usual;
}

/// The books are called as in that translation.
std::optional<std::vector<BCVRange>> readNames(QString text, const CLMBookMap& map, const std::string& translation)
{
    struct Habit {
        QRegularExpression written;
        const char* meant;
    };
    static const Habit habits[] = {
        {QRegularExpression("\\bEsther \\(Greek[^)]*\\)", anyCase), "Greek Esther"}, // as contents call it
        {QRegularExpression("\\b(?:I|1st|First)\\s+(?=[A-Z])", anyCase), "1 "},
        {QRegularExpression("\\b(?:II|2nd|Second)\\s+(?=[A-Z])", anyCase), "2 "},
        {QRegularExpression("\\b(?:III|3rd|Third)\\s+(?=[A-Z])", anyCase), "3 "},
        {QRegularExpression("\\b(?:S\\.|St\\.?|Saint) (?=[A-Z])", anyCase), ""}, // S. Juan, St. John
        {QRegularExpression("(?<=\\d)\\.? ?[ªº]"), ""},                          // 1.ª Juan
        {QRegularExpression("(?<=\\d)[a-c](?![A-Z])", anyCase), ""},             // 3:16b
        {QRegularExpression("(?<=\\d)\\.(?= ?(?:;|$))"), ""},                    // at the end of a sentence
        {QRegularExpression("\\s*[-\u2010-\u2015\u2212]\\s*"), "-"},
        {QRegularExpression("(?<=\\d)(?:\\.|\\s*:\\s*)(?=\\d)"), ":"},          // 3.16
        {QRegularExpression("(?<=\\pL)\\.?\\s*(?=\\d)"), " "},                  // John3
        {QRegularExpression("(?<=\\pL )(\\d+) (?=\\d+ ?(?:[-,;]|$))"), "\\1:"}, // John 3 16
        {QRegularExpression("\\bPsalm 151 (?=\\d+:)", anyCase), "Additional Psalm "},
        {QRegularExpression("\\bJud (?=(?:[2-9]|\\d\\d+):)", anyCase), "Judg "}, // Jude has one chapter
    };
    const bool isOpen = readFollowing(text);
    for (const Habit& habit : habits)
        text.replace(habit.written, QLatin1String(habit.meant));
    completeEnds(text);
    std::vector<BCVRange> ranges;
    if (!completeNames(text, map, translation) ||
        !CLMReferenceParser(map, translation).Parse(text.toStdString(), ranges))
        return std::nullopt;
    for (BCVRange& range : isOpen ? std::span(ranges) : std::span<BCVRange>())
        if (const BCVRange present = map.ClipRange(translation, range); !present.IsEmpty())
            range = present;
    return ranges;
}

/// Names and verses are those of the translation, or of Bibles that have more than that.
std::optional<std::vector<BCVRange>> readPassages(const QString& text, const CLMBookMap& map,
                                                  const std::string& translation)
{
    const std::string anyBible = CLMBookMap::allBooks;
    auto ranges = readNames(text, map, translation);
    if (!ranges)
        ranges = readNames(text, map, anyBible);
    if (!ranges)
        return std::nullopt;
    for (BCVRange& range : *ranges) {
        const auto isIn = [&](const std::string& numbering) {
            range.start.translation = range.end.translation = numbering;
            BCVRange whole = range;
            return map.ResolveRange(whole);
        };
        if (!isIn(translation) && !isIn(anyBible))
            range.start.translation = range.end.translation = translation;
    }
    return ranges;
}

/// The letters that the same keys write when the keyboard isn't the Greek one.
QString readGreekKeys(QString text)
{
    constexpr QStringView greek = u"ςερτυθιοπασδφγηξκλζχψωβνμ", latin = u"wertyuiopasdfghjklzxcvbnm";
    for (QChar& letter : text)
        if (const qsizetype key = greek.indexOf(letter.toLower()); key >= 0)
            letter = latin[key];
    return text;
}

/// On that keyboard the colon's key only writes accents, and "heb 4:16" comes as "heb 416". Where it may stand in one
/// place only, and there is no such chapter, it stands there.
QString withLostColon(const QString& text, const CLMBookMap& map, const std::string& translation)
{
    static const QRegularExpression numbers("\\pL\\s*(\\d{2,6})(?:-\\d+)?\\s*$");
    const auto isThere = [&](const QString& place) {
        const auto references = lm::readReferences(place, map, translation);
        return references && lm::findMissing(*references, map).empty();
    };
    const QRegularExpressionMatch found = numbers.match(text);
    if (!found.hasMatch() || isThere(text))
        return text;
    QStringList places;
    for (qsizetype colon = found.capturedStart(1) + 1; colon < found.capturedEnd(1); ++colon)
        if (const QString place = QString(text).insert(colon, u':'); text[colon] != u'0' && isThere(place))
            places += place;
    return places.size() == 1 ? places.front() : text;
}

} // namespace

std::optional<std::vector<BCVRange>> lm::readReferences(const QString& text, const CLMBookMap& map,
                                                        const std::string& translation)
{
    QString plain = text.simplified();
    const std::string own = takeTranslation(plain, map, translation);
    const auto isThere = [&](const QString& passage) {
        const auto ranges = readPassages(passage, map, own);
        return ranges && findMissing(*ranges, map).empty();
    };
    const std::optional<QString> references = withColons(plain, isThere);
    return references ? readPassages(*references, map, own) : std::nullopt;
}

std::optional<std::vector<BCVRange>> lm::readTypedReferences(const QString& text, const CLMBookMap& map,
                                                             const std::string& translation)
{
    const auto references = readReferences(text, map, translation);
    const QString meant = references ? text : readGreekKeys(text);
    return meant == text ? references : readReferences(withLostColon(meant, map, translation), map, translation);
}

std::optional<std::vector<BCVRange>> lm::readTypedRange(const QString& text, const CLMBookMap& map,
                                                        const std::string& translation)
{
    if (const auto references = readTypedReferences(text, map, translation))
        return references;
    static const QRegularExpression nameAlone("(?:\\d\\.? ?)?\\pL[\\pL. ]*(?=\\s*(?:[-;,]|$))",
                                              QRegularExpression::UseUnicodePropertiesOption);
    QString known;
    qsizetype done = 0;
    for (const QRegularExpressionMatch& name : nameAlone.globalMatch(text)) {
        const auto chapter = readTypedReferences(name.captured() + QStringLiteral(" 1"), map, translation);
        if (!chapter || chapter->empty())
            return std::nullopt;
        known += text.sliced(done, name.capturedStart() - done) + nameOf({chapter->front().start.b}, map, translation);
        done = name.capturedEnd();
    }
    return readTypedReferences(known + text.sliced(done), map, translation);
}

std::vector<BCVRange> lm::findMissing(const std::vector<BCVRange>& passages, const CLMBookMap& map)
{
    std::vector<BCVRange> missing;
    std::ranges::copy_if(passages, std::back_inserter(missing), [&map](const BCVRange& passage) {
        return map.ClipRange(passage.start.translation, passage).IsEmpty();
    });
    return missing;
}

BCVRange lm::readTypedPlace(const QString& text, const CLMBookMap& map, const std::string& translation)
{
    static const QRegularExpression numberOfBook("^\\s*(\\d)\\.\\s*(?=\\pL)"); // "1. John"
    // "John, 3:16", but not "Genesis-2 Samuel"
    static const QRegularExpression behindBook("^(\\d?\\D*\\pL)\\s*[-,;:]\\s*(?=\\d+(?!\\d|\\.?\\s*\\pL))");
    const QString plain = QString(text).replace(numberOfBook, "\\1 ").replace(behindBook, "\\1 ");
    bool isVerse = false;
    for (const QString& reading : {withVerse(plain), plain}) {
        const auto passages = readTypedReferences(reading, map, translation);
        if (!passages || passages->empty())
            continue;
        const BCVRange& place = passages->front();
        const auto isThere = [&](const BCVRange& passage) {
            return !map.ClipRange(passage.start.translation, passage).IsEmpty();
        };
        // "John 3,40", which has 36, "Ps 4,9" and "Ps 23, 7"; but "Ps 23, 24" are two chapters
        static const QRegularExpression bareComma("\\d,\\d");
        const bool isTwoChapters = !plain.contains(bareComma) && passages->size() > 1 && isThere(passages->at(1)) &&
                                   place.start.c < passages->at(1).start.c;
        const bool isItsChapter = isVerse && place.start.v == 0 && !isTwoChapters;
        if (!isItsChapter && isThere(place))
            return place;
        isVerse = place.start.v != 0;
    }
    return {};
}
