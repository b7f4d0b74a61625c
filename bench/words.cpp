// How fast text is cut into words, folded and matched, in megabytes of UTF-8 text.
#include "words/Words.h"
#include "base/Diacritics.h"
#include "base/FoldDiacritics.h"
#include "words/HtmlWords.h"
#include "words/Matching.h"
#include "words/SortedLists.h"

#include <chrono>
#include <cstdio>

namespace
{

// Times the text functions on English, Greek and Hebrew, and the uniting of two sorted hit lists
// at the end. measureText() repeats one verse into a text of nearly eight million characters and
// hands measure() small functions that each return a count; measure() turns the fastest run into
// an amount per second. The amount is in bytes of UTF-8 while the functions work on QString, so
// texts of about the same length differ in megabytes between the languages.
constexpr int repeats = 5;

/// Prints the best of some runs.
void measure(const char* what, const char* unit, double amount, const std::function<std::size_t()>& work)
{
    double best = 1e9;
    std::size_t results = 0;
    for (int i = 0; i < repeats; ++i) {
        const auto start = std::chrono::steady_clock::now();
        results = work();
        const std::chrono::duration<double> spent = std::chrono::steady_clock::now() - start;
        best = std::min(best, spent.count());
    }
    // With 8 MB and a best run of 0.04 s this prints 200 MB/s. An amount of 1 gives runs per
    // second.
    std::printf("  %-34s %8.0f %s   (%zu results)\n", what, amount / best, unit, results);
}

void measureText(const char* language, const QString& verse)
{
    // Only whole verses are repeated: one of 150 characters comes 53,333 times and makes
    // 7,999,950. The verse must not be empty, as its size is the divisor.
    const QString text = verse.repeated(8'000'000 / verse.size());
    const double megabytes = double(text.toUtf8().size()) / 1e6;
    std::printf("%s, %.0f MB\n", language, megabytes);

    // NextTextWord() moves the position on with each call, and an empty word ends the loop. The
    // true or false of matches() is added as 1 or 0.
    const auto countWords = [&text](const auto& matches) {
        std::size_t count = 0;
        qsizetype at = 0;
        for (QStringView word = NextTextWord(text, at); !word.isEmpty(); word = NextTextWord(text, at))
            count += matches(word);
        return count;
    };
    const QString name = QStringLiteral("*s");
    measure("fold accents", "MB/s", megabytes, [&] { return FoldDiacritics(text).size(); });
    measure("small letters", "MB/s", megabytes, [&] { return ToLowerMultilingual(text).size(); });
    // Accepts every word and so shows the cost of cutting alone, which the next two measurements
    // contain as well. Compare them as time per megabyte: 200 MB/s against 100 MB/s means 5 ms of
    // cutting and 5 ms of matching.
    measure("cut into words", "MB/s", megabytes, [&] { return countWords([](QStringView) { return true; }); });
    measure("cut and match a pattern", "MB/s", megabytes,
            [&] { return countWords([&](QStringView word) { return MatchWildcard(name, word, false); }); });
    measure("cut and fold word by word", "MB/s", megabytes,
            [&] { return countWords([](QStringView word) { return !lm::wordKey(word, {}).isEmpty(); }); });
    measure("index verse by verse", "MB/s", megabytes, [&] {
        std::size_t count = 0;
        // As many verses as the text holds, so the megabytes are right here too, but with the cost
        // of starting afresh for each verse.
        for (qsizetype i = 0; i < text.size() / verse.size(); ++i)
            count += TokenizeHtmlWords(verse, true).size();
        return count;
    });
    measure("join marks and letters", "MB/s", megabytes, [&] { return AdjustDiacriticalSymbols(text).size(); });
    measure("preview", "MB/s", megabytes, [&] { return HtmlToPlainText(text).size(); });
}

} // namespace

int main()
{
    measureText("English",
                "<p><sup>16</sup>For God so loved the world, that he gave his <i>only begotten</i> Son, that whosoever "
                "believeth in him should not perish, but have everlasting life.</p>\n");
    measureText(
        "Greek",
        "<p><sup>16</sup>Οὕτως γὰρ ἠγάπησεν ὁ θεὸς τὸν κόσμον, ὥστε τὸν υἱὸν τὸν μονογενῆ ἔδωκεν, ἵνα πᾶς ὁ πιστεύων "
        "εἰς αὐτὸν μὴ ἀπόληται ἀλλ’ ἔχῃ ζωὴν αἰώνιον.</p>\n");
    measureText("Hebrew", "<p>בְּרֵאשִׁית בָּרָא אֱלֹהִים אֵת הַשָּׁמַיִם וְאֵת הָאָרֶץ׃</p>\n");

    PositionTable often;
    PositionTable rarely;
    // Ascending sections, and position 1 before 9, keep both lists sorted. Every 50th section from
    // 0 to 31100 makes the 623 rare hits; at position 5 they never coincide with a frequent one.
    for (std::int32_t section = 0; section < 31102; ++section) {
        often.push_back({section, 1});
        often.push_back({section, 9});
        if (section % 50 == 0)
            rarely.push_back({section, 5});
    }
    std::printf("Hits of a whole Bible\n");
    measure("unite 62,204 with 623", "times/s", 1, [&] { return UniteSorted(often, rarely).size(); });
}
