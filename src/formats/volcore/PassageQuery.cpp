/*
 * Turns what a user types into book, chapter and verse numbers. makeNames builds one list of
 * lowercase names, and readPassage searches it from its end, so the order of the rows decides
 * which book wins when several names fit. What follows the name is read as up to two numbers by
 * takeNumber, which also moves the view past the digits it used.
 */
#include "volcore/PassageQuery.h"

#include "volcore/SyncNames.h"

#include <QString>

namespace lm
{

namespace
{

using Name = std::pair<QString, int>;

/// All names of all books. Where one is the beginning of another, the one further down is meant.
std::vector<Name> makeNames()
{
    std::vector<Name> names;
    const auto add = [&names](int first, int last, std::string_view BookNames::*form) {
        for (int book = first; book <= last; ++book) {
            const std::string_view name = bookNames(book).*form;
            names.emplace_back(QString::fromUtf8(name.data(), name.size()).toLower(), book);
        }
    };
    // Full names come after the abbreviations and so are tried first. In both groups books 40-57
    // stand in front and lose to any other of the group that fits.
    add(40, 57, &BookNames::abbreviated);
    add(85, 96, &BookNames::abbreviated);
    add(1, 39, &BookNames::abbreviated);
    add(58, 84, &BookNames::abbreviated);
    for (const auto& [name, book] : std::initializer_list<std::pair<const char*, int>>{
             {"deu", 5},    {"judg", 7},   {"1 sam", 9},  {"2 sam", 10}, {"1 ki", 11},  {"2 ki", 12}, {"1 kin", 11},
             {"2 kin", 12}, {"1 chr", 13}, {"2 chr", 14}, {"1 cor", 64}, {"2 cor", 65}, {"1 th", 70}, {"2 th", 71},
             {"1 tim", 72}, {"2 tim", 73}, {"1 pet", 78}, {"2 pet", 79}, {"song", 22},  {"mat", 58}})
        names.emplace_back(name, book);
    add(40, 57, &BookNames::full);
    add(1, 39, &BookNames::full);
    names.emplace_back("psalms", 19);
    names.emplace_back("song of solomon", 22);
    add(58, 140, &BookNames::full);
    return names;
}

/// Takes the number at the start of a text; 0 when there is none.
int takeNumber(QStringView& text)
{
    // Stops once the number reaches 1000, so it can't overflow: of "12345" it takes 1234 and
    // leaves "5".
    int number = 0;
    for (; !text.isEmpty() && text.front().isDigit() && number < 1000; text = text.sliced(1))
        number = number * 10 + text.front().digitValue();
    return number;
}

} // namespace

std::optional<RSync> readPassage(std::string_view query)
{
    static const std::vector<Name> names = makeNames();
    const QString text = QString::fromUtf8(query.data(), query.size()).simplified().toLower();
    const auto name =
        std::find_if(names.rbegin(), names.rend(), [&](const Name& row) { return text.startsWith(row.first); });
    if (name == names.rend())
        return std::nullopt;

    // Skips what a short form leaves over: if "deu" fits "deut 5:6", reading goes on at "5:6".
    QStringView rest = QStringView(text).sliced(name->first.size());
    while (!rest.isEmpty() && !rest.front().isDigit())
        rest = rest.sliced(1);
    const int chapter = takeNumber(rest);
    int verse = 0;
    if (rest.size() > 1 && (rest.front() == u':' || rest.front() == u'.' || rest.front() == u' ')) {
        rest = rest.sliced(1);
        verse = takeNumber(rest);
    }
    // RSync holds single bytes: 256 would become 0 and pass for a number that wasn't given.
    if (chapter > 255 || verse > 255)
        return std::nullopt;
    return RSync{static_cast<std::uint8_t>(name->second), static_cast<std::uint8_t>(chapter),
                 static_cast<std::uint8_t>(verse)};
}

} // namespace lm
