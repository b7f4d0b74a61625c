#include "locations/ReferenceFormatter.h"

#include "locations/BookLookup.h"
#include "locations/Versification.h"

#include <QRegularExpression>

#include <chrono>
#include <map>
#include <mutex>
#include <set>

namespace
{

using BookNames = std::map<std::uint32_t, std::string>;

/// What a Bible calls its books, when its names are of another language than English, which the map speaks, or when one
/// of them is another book's there, as "1 Kings" for 1 Samuel.
BookNames readOwnNames(const CLMBookMap& map, const std::string& translation)
{
    // Others would not be read again where they are typed, or are whole titles.
    static const QRegularExpression name("^(\\d\\.? ?)?\\pL+( \\pL+)*$");
    constexpr qsizetype longest = 24;
    BookNames names;
    std::set<std::uint32_t> books;
    int english = 0;
    bool isAmbiguous = false;
    const auto titles = lm::BookLookup::current().bookNames(translation);
    for (const auto& [book, title] : titles) {
        if (!books.insert(book).second) // parts of books, or what is written about them
            return {};
        const auto isEnglish = [&map](const QString& name) {
            return map.FindBookNumber(name.toStdString(), CLMBookMap::allBooks) != 0;
        };
        const std::uint32_t namesake = map.FindBookNumber(title.toStdString(), CLMBookMap::allBooks);
        isAmbiguous |= namesake && namesake != book;
        english += isEnglish(title) || isEnglish(title.section(u' ', -1)); // "The Gospel of John"
        if (title.size() <= longest && name.match(title).hasMatch())
            names.emplace(book, title.toStdString());
    }
    const bool areNames = names.size() * 2 >= titles.size();
    const bool isAsUsual = english * 2 > int(names.size()) && !isAmbiguous;
    return !areNames || isAsUsual ? BookNames() : names;
}

/// Lists ask for thousands of references at once. A Bible may be replaced, so nothing is remembered for long.
std::string ownName(const CLMBookMap& map, const std::string& translation, std::uint32_t book)
{
    using Clock = std::chrono::steady_clock;
    static std::mutex mutex;
    static const lm::BookLookup* asked = nullptr;
    static std::map<std::string, BookNames> known;
    static Clock::time_point until;
    const auto nameIn = [book](const BookNames& names) {
        const auto found = names.find(book);
        return found == names.end() ? std::string() : found->second;
    };
    std::unique_lock lock(mutex);
    if (asked != &lm::BookLookup::current() || Clock::now() > until) {
        asked = &lm::BookLookup::current();
        known.clear();
        until = Clock::now() + std::chrono::seconds(2);
    }
    if (const auto names = known.find(translation); names != known.end())
        return nameIn(names->second);
    lock.unlock(); // the library may have to open the Bible
    const BookNames names = readOwnNames(map, translation);
    lock.lock();
    return nameIn(known.insert_or_assign(translation, names).first->second);
}

std::string translationOf(const BCV& verse)
{
    return verse.translation.empty() ? lm::BookLookup::current().defaultTranslation() : verse.translation;
}

/// Any Bible's reader may come to a book that only others have.
std::vector<std::string> namesOf(const CLMBookMap& map, const std::string& translation, std::uint32_t book)
{
    if (const std::string own = ownName(map, translation, book); !own.empty())
        return {own};
    std::vector<std::string> names = map.GetBookNames(translation, book);
    return names.empty() && !translation.empty() ? map.GetBookNames(CLMBookMap::allBooks, book) : names;
}

/// The third name is the short one.
std::string bookName(const std::vector<std::string>& names, bool shortName)
{
    if (names.empty())
        return {};
    return shortName && names.size() > 2 ? names[2] : names[0];
}

void startAtOne(BCV& verse)
{
    verse.c = std::max(verse.c, 1u);
    verse.v = std::max(verse.v, 1u);
}

} // namespace

std::string FormatBCV(const CLMBookMap& map, const BCV& verse)
{
    return FormatBCVEx(map, verse, false);
}

std::string FormatBCVEx(const CLMBookMap& map, const BCV& verse, bool shortNames)
{
    if (verse.IsEmpty())
        return {};
    const std::vector<std::string> names = namesOf(map, translationOf(verse), verse.b);
    if (names.empty())
        return {};
    BCV shown = verse;
    if (!shortNames)
        startAtOne(shown);
    // "Esther" is short enough as it is.
    return FormatReferenceText(bookName(names, shortNames && names[0] != "Esther"), shown.c, shown.v);
}

std::string FormatBCVRange(const CLMBookMap& map, const BCVRange& range)
{
    return FormatBCVRangeEx(map, range, false);
}

std::string FormatBCVRanges(const CLMBookMap& map, const std::vector<BCVRange>& ranges)
{
    std::string text;
    for (const BCVRange& range : ranges)
        text += (text.empty() ? "" : "; ") + FormatBCVRange(map, range);
    return text;
}

std::string FormatBCVRangeEx(const CLMBookMap& map, const BCVRange& range, bool shortNames)
{
    if (range.start.IsEmpty())
        return {};
    const std::string translation = translationOf(range.start);
    BCV start = range.start;
    BCV end = range.end;
    if (!shortNames) {
        startAtOne(start);
        startAtOne(end);
    }
    const bool sameChapter = start.b == end.b && start.c == end.c;
    // "John 3-5" would be three chapters.
    if (sameChapter && start.v == 0 && end.v != 0)
        start.v = 1;

    std::string text = FormatReferenceText(bookName(namesOf(map, translation, start.b), shortNames), start.c, start.v);
    if (sameChapter) {
        if (end.v != start.v && end.v != 0)
            text += '-' + std::to_string(end.v);
    } else if (start.b == end.b) {
        if (end.c != 0)
            text += '-' + FormatChapterVerse(end.c, end.v);
    } else if (end.b != 0) {
        text += '-' + FormatReferenceText(bookName(namesOf(map, translation, end.b), shortNames), end.c, end.v);
    }
    return text;
}

std::string FormatReadingRange(const CLMBookMap& map, const BCV& verse)
{
    return verse.IsEmpty() ? std::string() : bookName(namesOf(map, translationOf(verse), verse.b), false);
}

std::string FormatReferenceText(const std::string& book, std::uint32_t chapter, std::uint32_t verse)
{
    std::string text = book;
    if (chapter != 0 || verse != 0)
        text += ' ';
    if (chapter != 0)
        text += std::to_string(chapter);
    if (verse != 0)
        text += ':' + std::to_string(verse);
    return text;
}

std::string FormatChapterVerse(std::uint32_t chapter, std::uint32_t verse)
{
    return std::to_string(chapter) + (verse != 0 ? ':' + std::to_string(verse) : std::string());
}
