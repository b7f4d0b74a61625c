// How long it takes to read and to show a reference, and to list the verses of the whole Bible.
#include "locations/ReferenceFormatter.h"
#include "locations/ReferenceGrammar.h"
#include "locations/Versification.h"

#include "base/ProgramData.h"

#include <QCoreApplication>

#include <chrono>
#include <cstdio>

namespace
{

// Runs a piece of work many times and prints the average microseconds and results of one call. The
// map is opened first because the listing, the parser and the formatter all work on it. The whole
// Bible is listed once by itself, then a hundred times, which separates the cost of the first call
// from the later ones.
void measure(const char* what, int times, const std::function<std::size_t()>& work)
{
    const auto start = std::chrono::steady_clock::now();
    std::size_t results = 0;
    for (int i = 0; i < times; ++i)
        results += work();
    const std::chrono::duration<double, std::micro> spent = std::chrono::steady_clock::now() - start;
    std::printf("%-40s %10.2f us   (%zu results)\n", what, spent.count() / times, results / times);
}

} // namespace

int main(int argc, char** argv)
{
    QCoreApplication application(argc, argv);
    const QString path = lm::programDataFile(QStringLiteral("bookmap.db3"));
    CLMBookMap map;
    measure("open the map", 1, [&] { return map.Open(path); });

    const BCVRange bible{BCV(1, 0, 0, "KJV"), BCV(66, 0, 0, "KJV")};
    const auto listBible = [&] { return map.GetVerses("KJV", bible).size(); };
    measure("verses of the whole Bible, first time", 1, listBible);
    measure("verses of the whole Bible, then", 100, listBible);

    CLMReferenceParser parser(map, "KJV");
    std::vector<BCVRange> ranges;
    for (const char* text : {"Ps 23", "1 John 4:7-8", "Song of Solomon 2:4"}) {
        measure(text, 100000, [&] {
            // Cleared in each round, so the size counts one parse and the vector can reuse its
            // memory.
            ranges.clear();
            parser.Parse(text, ranges);
            return ranges.size();
        });
    }
    // Formats the first range left by the last text, Song of Solomon 2:4, so that text must have
    // given at least one.
    measure("show it again", 100000, [&] { return FormatBCVRange(map, ranges[0]).size(); });
}
