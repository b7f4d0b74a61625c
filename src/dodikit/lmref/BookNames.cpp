/*
 * Names the books of the Bible by their numbers, from two constant tables. The first leads from
 * names to books: a name may stand for several numbers, and a number may have several names, of
 * which some are marked as full. The second has one abbreviation for each number, found by its
 * position alone. FullBookName searches the first and AbbrevBookName indexes the second; a number
 * that neither knows gives an empty string.
 */
#include "lmref/BookNames.h"

#include <algorithm>

namespace lm
{

namespace
{

// clang-format off
constexpr BookName names[] = {
    {u"1 Samuel", 4, {9}, true}, {u"1 Kings", 4, {11}, true}, {u"1 Chronicles", 4, {13}, true},
    {u"1 Corinthians", 4, {46}, true}, {u"1 Thessalonians", 4, {52}, true}, {u"1 Timothy", 4, {54}, true},
    {u"1 Peter", 4, {60}, true}, {u"1 John", 5, {62}, true}, {u"1Sa", 3, {9}}, {u"1Ki", 3, {11}}, {u"1 Kgs", 5, {11}},
    {u"1Kgs", 3, {11}}, {u"1Ch", 3, {13}}, {u"1Co", 3, {46}}, {u"1Th", 3, {52}}, {u"1Ti", 3, {54}}, {u"1Pe", 3, {60}},
    {u"1 Jn", 3, {62}}, {u"1Jn", 3, {62}}, {u"1 Esdras", 5, {81}, true}, {u"1 Maccabees", 6, {79, 96}, true},
    {u"2 Samuel", 4, {10}, true}, {u"2 Kings", 4, {12}, true}, {u"2 Chronicles", 4, {14}, true},
    {u"2 Corinthians", 4, {47}, true}, {u"2 Thessalonians", 4, {53}, true}, {u"2 Timothy", 4, {55}, true},
    {u"2 Peter", 4, {61}, true}, {u"2 John", 5, {63}, true}, {u"2Sa", 3, {10}}, {u"2Ki", 3, {12}},
    {u"2 Kgs", 5, {12}}, {u"2Kgs", 3, {12}}, {u"2Ch", 3, {14}}, {u"2Co", 3, {47}}, {u"2Th", 3, {53}},
    {u"2Ti", 3, {55}}, {u"2Pe", 3, {61}}, {u"2 Jn", 3, {63}}, {u"2Jn", 3, {63}}, {u"2 Esdras", 5, {83, 87}, true},
    {u"2 Maccabees", 6, {80, 97}, true}, {u"3 John", 5, {64, 67}, true}, {u"3 Jn", 3, {64, 67}},
    {u"3Jn", 3, {64, 67}}, {u"3 Esdras", 5, {81, 83}}, {u"3 Maccabees", 6, {84}, true}, {u"4 Esdras", 5, {83}},
    {u"4 Maccabees", 6, {85}, true}, {u"Amos", 2, {30}, true}, {u"Acts", 2, {44}, true},
    {u"Additions to Esther", 19, {71, 95}, true}, {u"Add Esther", 7, {95}}, {u"AddEsther", 6, {95}},
    {u"Azariah", 3, {76}}, {u"Baruch", 3, {74, 90}, true}, {u"Bel and the Dragon", 3, {78}, true},
    {u"Canticles", 4, {22}, true}, {u"Colossians", 3, {51}, true}, {u"Deuteronomy", 2, {5}, true},
    {u"Daniel", 2, {27, 89, 101}, true}, {u"Dt", 2, {5}}, {u"Exodus", 2, {2}, true}, {u"Ezra", 3, {15}, true},
    {u"Esther", 2, {17, 88, 95, 100}, true}, {u"Ecclesiastes", 2, {21}, true}, {u"Ezekiel", 3, {26}, true},
    {u"Ephesians", 2, {49}, true}, {u"Ecclesiasticus", 14, {73, 94, 99}}, {u"Ecclus", 6, {73, 94, 99}},
    {u"First Samuel", 9, {9}}, {u"First Kings", 8, {11}}, {u"First Chronicles", 9, {13}},
    {u"First Corinthians", 9, {46}}, {u"First Thessalonians", 10, {52}}, {u"First Timothy", 8, {54}},
    {u"First Peter", 11, {60}}, {u"First John", 10, {62}}, {u"First Maccabees", 15, {79, 96}},
    {u"First Esdras", 12, {81}}, {u"Fourth Esdras", 13, {83}}, {u"Fourth Maccabees", 16, {85}},
    {u"Genesis", 2, {1}, true}, {u"Galatians", 2, {48}, true}, {u"Gn", 2, {1}}, {u"Hosea", 2, {28}, true},
    {u"Habakkuk", 3, {35}, true}, {u"Haggai", 3, {37}, true}, {u"Hebrews", 3, {58}, true}, {u"Isaiah", 3, {23}, true},
    {u"Joshua", 3, {6}, true}, {u"Judges", 4, {7}, true}, {u"Job", 3, {18}, true}, {u"Jeremiah", 2, {24}, true},
    {u"Joel", 3, {29}, true}, {u"Jonah", 3, {32}, true}, {u"John", 3, {43}, true}, {u"James", 2, {59}, true},
    {u"Jude", 4, {65}, true}, {u"Judith", 4, {70}, true}, {u"Jdg", 3, {7}}, {u"Jdt", 3, {70}}, {u"Jn", 2, {43}},
    {u"Jnh", 3, {32}}, {u"Jas", 3, {59}}, {u"Jms", 3, {59}}, {u"Leviticus", 3, {3}, true},
    {u"Lamentations", 2, {25}, true}, {u"Luke", 2, {42}, true}, {u"Lv", 2, {3}}, {u"Lk", 2, {42}},
    {u"Letter of Jeremiah", 18, {75}, true}, {u"Let Jeremiah", 7, {75}}, {u"LetJeremiah", 6, {75}},
    {u"Micah", 2, {33}, true}, {u"Malachi", 3, {39}, true}, {u"Matthew", 3, {40}, true}, {u"Mark", 3, {41}, true},
    {u"Manasseh", 8, {82}}, {u"Mt", 2, {40}}, {u"Mk", 2, {41}}, {u"Numbers", 2, {4}, true},
    {u"Nehemiah", 2, {16}, true}, {u"Nahum", 2, {34}, true}, {u"Obadiah", 2, {31}, true},
    {u"Psalms", 2, {19, 92, 91, 86, 102}, true}, {u"Pr Man", 6, {82}}, {u"Proverbs", 2, {20}, true},
    {u"Philippians", 4, {50}, true}, {u"Philemon", 5, {57}, true}, {u"Pss", 3, {19, 92, 91, 86, 102}},
    {u"Phl", 3, {50}}, {u"Php", 3, {50}}, {u"Phm", 3, {57}}, {u"Phlm", 4, {57}},
    {u"Prayer of Azariah", 17, {76}, true}, {u"Prayer of Manasseh", 18, {82}, true}, {u"Ruth", 2, {8}, true},
    {u"Romans", 2, {45}, true}, {u"Revelation", 3, {66, 68}, true}, {u"Rm", 2, {45}}, {u"S of S", 6, {22}},
    {u"Song of Solomon", 4, {22}}, {u"Song of Songs", 4, {22}, true}, {u"SS", 2, {22}}, {u"Sol", 3, {22}},
    {u"Second Samuel", 10, {10}}, {u"Second Kings", 9, {12}}, {u"Second Chronicles", 10, {14}},
    {u"Second Corinthians", 10, {47}}, {u"Second Thessalonians", 11, {53}}, {u"Second Timothy", 9, {55}},
    {u"Second Peter", 12, {61}}, {u"Second John", 11, {63}}, {u"Sirach", 3, {73, 94, 99}, true},
    {u"Susanna", 3, {77}, true}, {u"Second Maccabees", 16, {80, 97}}, {u"Second Esdras", 13, {83, 87}},
    {u"Titus", 3, {56}, true}, {u"Third John", 10, {64, 67}}, {u"Tobit", 3, {69, 93, 98}, true},
    {u"The Prayer of Azariah and the Song of the Three Jews", 52, {76}},
    {u"The Song of the Three Young Men", 31, {76}}, {u"The Song of the Three Children", 30, {76}},
    {u"Third Esdras", 12, {81, 83}}, {u"Third Maccabees", 15, {84}}, {u"Wis Sol", 7, {72}},
    {u"Wisdom of Solomon", 13, {72}, true}, {u"Wisdom of Jesus Son of Sirach", 29, {73, 94, 99}},
    {u"Wisdom", 3, {72}}, {u"Zephaniah", 3, {36}, true}, {u"Zechariah", 3, {38}, true},
};

// Of the books 1 to 102.
constexpr QStringView abbreviations[] = {
    u"Gen", u"Ex", u"Lev", u"Num", u"Deut", u"Josh", u"Judg", u"Ruth", u"1 Sam", u"2 Sam", u"1 Kin", u"2 Kin",
    u"1 Chr", u"2 Chr", u"Ezra", u"Neh", u"Esth", u"Job", u"Psa", u"Prov", u"Eccl", u"S of S", u"Isa", u"Jer", u"Lam",
    u"Ezek", u"Dan", u"Hos", u"Joel", u"Amos", u"Obad", u"Jon", u"Mic", u"Nah", u"Hab", u"Zeph", u"Hag", u"Zech",
    u"Mal", u"Matt", u"Mark", u"Luke", u"John", u"Acts", u"Rom", u"1 Cor", u"2 Cor", u"Gal", u"Eph", u"Phil", u"Col",
    u"1 Thess", u"2 Thess", u"1 Tim", u"2 Tim", u"Titus", u"Philem", u"Heb", u"James", u"1 Pet", u"2 Pet", u"1 John",
    u"2 John", u"3 John", u"Jude", u"Rev", u"3 John", u"Rev", u"Tobit", u"Judith", u"Add Esth", u"Wis Sol", u"Sirach",
    u"Baruch", u"Let Jer", u"Azariah", u"Sus", u"Bel", u"1 Macc", u"2 Macc", u"1 Esd", u"Manasseh", u"2 Esd",
    u"3 Macc", u"4 Macc", u"Psalm 151", u"2 Esd", u"Esth", u"Dan", u"Baruch", u"Psa", u"Psa", u"Tobit", u"Sirach",
    u"Esth", u"1 Macc", u"2 Macc", u"Tobit", u"Sirach", u"Esth", u"Dan", u"Psa",
};
// clang-format on

} // namespace

// A view of the table itself, not a copy; it holds as long as the program runs. The books of an
// entry needn't ascend, as "Psalms" has 19, 92, 91, 86 and 102, and one number may turn up under
// many names: 81 belongs to "1 Esdras", "First Esdras", "3 Esdras" and "Third Esdras".
std::span<const BookName> BookNames()
{
    return names;
}

// Walks through the table for each call and takes only entries marked as full names, so book 1
// gives "Genesis" and not "Gn". Several numbers can share a name: 19 and 86 both give "Psalms",
// though their abbreviations differ.
QString FullBookName(int book)
{
    const auto isIt = [book](const BookName& name) {
        // 0 stands for no book, so it is turned away before the entry's numbers are searched.
        return book > 0 && name.isFullName && std::ranges::find(name.books, book) != name.books.end();
    };
    // From the back, because two numbers have more than one full name and the later entry is the
    // one to show: 22 gives "Song of Songs" rather than "Canticles", and 95 gives "Esther" rather
    // than "Additions to Esther". Moving these entries in the table changes the result, even
    // though their contents stay the same.
    const auto last = std::find_if(std::rbegin(names), std::rend(names), isIt);
    // The end of the reversed table means that no full name has the number, as with 0 or 103.
    return last == std::rend(names) ? QString() : last->name.toString();
}

// Position is all that ties an abbreviation to its book, so an entry put in or taken out in the
// middle would rename the books behind it. The way back isn't unique: "Psa" stands for 19, 91, 92
// and 102. Nor is an abbreviation always an entry of the first table: "Gen" is only the beginning
// of one.
QString AbbrevBookName(int book)
{
    // Books count from 1 and the array from 0, so 1 reads entry 0, "Gen", and 102 reads entry 101,
    // the last. The test for book > 0 comes first, so that no negative number is converted to an
    // unsigned one.
    return book > 0 && std::size_t(book) <= std::size(abbreviations) ? abbreviations[book - 1].toString() : QString();
}

} // namespace lm
