#include "views/TypedReference.h"

#include "locations/BookLookup.h"
#include "locations/InternalUrl.h"
#include "locations/ReferenceGrammar.h"
#include "locations/Versification.h"

#include <QRegularExpression>

#include <set>

namespace lm
{

namespace
{

/// "Song of Solomon 2:1 - Song of Solomon 3:2" is the longest kind.
constexpr int longestReference = 8;

/// The reference that the whole text is; empty when it is none.
BCVRange parse(const QString& text, const CLMBookMap& map, const std::string& translation)
{
    auto ranges = readReferences(text, map, translation);
    const bool isReference = ranges && ranges->size() == 1 && ranges->front().start.b;
    return isReference && map.ResolveRange(ranges->front()) ? ranges->front() : BCVRange();
}

/// Where the last one of "Ps 23; 24:1" begins, whose book only the first one names, or of "Gal 2,16.20".
std::optional<std::pair<int, BCVRange>> findNext(const QString& text, const CLMBookMap& map,
                                                 const std::string& translation)
{
    static const QRegularExpression last("\\p{Lu}.*\\d[:,]\\s?\\d[^:;,]*\\.(\\d+(?:[\u2013-]\\d+)?[a-f]{0,2})$|"
                                         "\\pL.*\\d.*;\\s*(\\d+[:.,]\\d[\\d:.,\u2013-]*[a-f]{0,2})$");
    const QRegularExpressionMatch found = last.match(text);
    auto ranges = found.hasMatch() ? readReferences(text, map, translation) : std::nullopt;
    if (!ranges || ranges->size() < 2 || !map.ResolveRange(ranges->back()))
        return {};
    const bool isVerse = found.capturedLength(1) > 0;
    if (isVerse && ranges->back().start.v <= ranges->end()[-2].end.v) // "Joh 3,16.5" ends with a footnote's number
        return {};
    return std::pair(int(found.capturedStart(isVerse ? 1 : 2)), ranges->back());
}

/// "John 3:16", and "Jude 3" in a book of one chapter. Behind other names a number alone may count anything, as may one
/// behind a word that only begins like a name: "let 3" would do for the Letter of Jeremiah. "am 3,5" is no verse of
/// Amos, and "Ob 1 oder 2 fehlen" is German.
bool isVerse(const QString& text, const BCVRange& range, const CLMBookMap& map, const std::string& translation)
{
    static const QRegularExpression behindChapter("\\d(?:\\.|\\s?:\\s?)\\d|^(?:\\d\\.?\\s*)?\\p{Lu}.*,\\s?\\d"),
        numbers("\\.?\\s*\\d[^\\pL]*(ff?)?$");
    if (text.contains(behindChapter))
        return true;
    const BCV book(range.start.b, 0, 0, range.start.translation);
    BCVRange whole{book, book};
    const QString name = QString(text).remove(numbers).simplified();
    return map.ResolveRange(whole) && whole.end.c == 1 && name != "Ob" &&
           (map.FindBookNumber(name.toStdString(), translation) ||
            std::ranges::any_of(BookLookup::current().bookNames(translation),
                                [&](const auto& title) { return title.name == name; }));
}

/// "Psalm 23", "Rom 8" and "1 Cor 13". Behind a word, or the name of somebody who may be written about, a small number
/// counts anything, such as in "Mark 3", "Acts 2" and "Is 5", but not in "see Mark 3" and "Luke 15". A comma leaves
/// open whether a verse follows.
bool isChapter(const QString& text, const BCVRange& range, const QString& before, const QString& rest)
{
    static const std::set<std::uint32_t> peopleAndWords{4,  6,  7,  8,  15, 17, 18, 27, 29, 30,
                                                        32, 33, 40, 41, 42, 43, 44, 56, 59, 65};
    constexpr auto anyBlank = QRegularExpression::UseUnicodePropertiesOption; // at a line's end it is unbreakable
    static const QRegularExpression written("^([1-5]\\.?\\s?)?(\\p{Lu}[\\pL\\s]*)\\.?\\s?\\d+([-\u2013]\\d+)?$",
                                            anyBlank),
        end("^(?:[)\\];!?\"”»]|\\.?\\s)", anyBlank), vowel("[aeiou]", QRegularExpression::CaseInsensitiveOption),
        lead("(?:\\(|\\b(?:in|see|read|cf|siehe|vgl|lies|en|ver|lee|dans|voir|lire)\\.?\\s)$",
             anyBlank | QRegularExpression::CaseInsensitiveOption);
    constexpr std::uint32_t revelation = 66, mostCounted = 12;
    const QRegularExpressionMatch parts = written.match(text);
    if (!parts.hasMatch() || range.start.b > revelation || !rest.contains(end))
        return false;
    const QString name = parts.captured(2).trimmed();
    static const QStringList shortWords{"Act", "Dan", "Hab", "Job", "Joe", "Jon", "Song"};
    const bool isBook = name.size() == 3 || !peopleAndWords.contains(range.start.b); // "Apg", "Jak", "Mt"
    const bool isWord = name.contains(vowel) && (name.size() < 3 || !isBook || shortWords.contains(name));
    return !isWord || parts.hasCaptured(1) || parts.hasCaptured(3) ||
           (name.size() > 2 && range.start.c > mostCounted) || before.contains(lead);
}

} // namespace

std::string makeLastingUrl(const CLMBookMap& map, BookId bible, const BCVRange& passage, std::string_view text)
{
    const auto usual = map.InTranslation(passage, CLMBookMap::usualNumbering);
    const bool isThere = usual.size() == 1 && // else it's a psalm's title, or in a book that few have
                         map.InTranslation(usual.front(), passage.start.translation) == std::vector{passage};
    return MakeBcvUrl(bible, isThere ? usual.front() : passage, text);
}

std::optional<TypedReference> findTypedReference(const QString& text, const CLMBookMap& map,
                                                 const std::string& translation, BookId bible)
{
    static const QRegularExpression word("[\\p{L}\\p{N}]\\S*");
    static const QRegularExpression numberOfBook("^([1-5])\\.\\s*(?=\\pL)");
    static const QRegularExpression lastLetter("[\\p{L}\\p{N}](?=[^\\p{L}\\p{N}]*$)");
    const int end = int(text.indexOf(lastLetter)) + 1;

    std::vector<int> starts;
    for (auto words = word.globalMatch(text.left(end)); words.hasNext();)
        starts.push_back(int(words.next().capturedStart()));
    // "1 John 4:8" ends with "John 4:8" too.
    for (auto i = starts.size() - std::min<std::size_t>(starts.size(), longestReference); i < starts.size(); ++i) {
        const QString reference = text.mid(starts[i], end - starts[i]);
        BCVRange range = parse(reference, map, translation);
        // "1. Jn 4:18" is of the first letter, but where a line begins so, it may also be the first one of a list.
        bool isUnclear = false;
        // "Ruth 4, 1" may go on with "Samuel".
        static const QRegularExpression numberOfNext(",\\s[1-5]$");
        const bool goesOn = end < text.size() && (text[end].isSpace() || text[end] == '.');
        if (const QString numbered = QString(reference).replace(numberOfBook, "\\1 ");
            range.IsEmpty() && numbered != reference) {
            range = parse(numbered, map, translation);
            isUnclear = starts[i] == 0 && !parse(numbered.sliced(2), map, translation).IsEmpty();
        }
        if (const auto next = findNext(reference, map, translation))
            return TypedReference{starts[i] + next->first, end, MakeBcvUrl(bible, next->second, "UserBook"), true};
        // A German date, such as "am 5.1." or "Sa 2.1.", is none of Amos or Zechariah.
        static const QRegularExpression date("^(am|mi|sa)\\s\\d+\\.\\d+$", QRegularExpression::CaseInsensitiveOption);
        isUnclear = isUnclear || (goesOn && reference.contains(numberOfNext)) ||
                    (end < text.size() && text[end] == '.' && reference.contains(date));
        if (!range.IsEmpty())
            return TypedReference{starts[i], end, makeLastingUrl(map, bible, range, "UserBook"),
                                  !isUnclear && (isVerse(reference, range, map, translation) ||
                                                 isChapter(reference, range, text.first(starts[i]), text.mid(end)))};
    }
    return {};
}

} // namespace lm
