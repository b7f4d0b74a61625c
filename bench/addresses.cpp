// How long an address takes to become a location, and a link of an older book to become an address.

#include "locations/InternalUrl.h"
#include "locations/LinkInfo.h"

#include <QElapsedTimer>

#include <cstdio>

namespace
{

// Runs a piece of work many times in a row and prints the average cost of one run in microseconds.
// The main function passes it addresses, which go through CreateLocationFromUrl, and then links,
// which go through ConvertBookLinkToUrl with book 7. The results are dropped, as only the time
// matters.
template <class Work>
void measure(const char* text, Work work)
{
    constexpr int runs = 200'000;
    // A tenth of the runs, 20,000, go first and untimed, so that setup on first use doesn't count.
    for (int i = 0; i < runs / 10; ++i)
        work();
    QElapsedTimer clock;
    clock.start();
    for (int i = 0; i < runs; ++i)
        work();
    // Nanoseconds to microseconds, then per run: 100,000,000 ns give 100,000 µs, and over 200,000
    // runs 0.50 µs.
    std::printf("%7.2f µs  %s\n", double(clock.nsecsElapsed()) / 1000 / runs, text);
}

} // namespace

int main()
{
    for (const char* url : {
             "lm://book/default/51970324/1234/section1234.htm",
             "lm://bcv/default/51970324/43/3/16/43/3/18/KJV/John+3%3A16%2D18",
             "lm://morpho/default/%CE%BB%CF%8C%CE%B3%CE%BF%CF%85/N%2DGSM/%CE%BB%CF%8C%CE%B3%CE%BF%CF%82",
             "http://lanternist/gmap/default/31.7767/35.2346/8/1/Jerusalem",
             "lm://quickdefine/default/grace",
             "lm://book/default/not a number/5",
         })
        measure(url, [url] { CreateLocationFromUrl(url); });
    for (const char* link : {
             "lm://dirilinkto4 43 3:16 - 43 3:18 John",
             "linkToStrongs:data//H1254;vhid//51970324;/",
             "lm://internal/image_place.bmp",
         })
        measure(link, [link] { ConvertBookLinkToUrl(link, lm::BookId(7)); });
}
