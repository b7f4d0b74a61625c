// Measures a user book with 5,000 sections of 200 words.

#include "books/WordFinder.h"
#include "books/user/UserBook.h"
#include "books/user/UserBookManager.h"
#include "books/user/UserBookStructure.h"
#include "locations/BookLocation.h"
#include "words/SearchRuns.h"

#include <QElapsedTimer>
#include <QRandomGenerator>
#include <QTemporaryDir>

#include <cstdio>

namespace
{

// Makes a user book in a temporary folder, fills it with random sections and times opening,
// reading, saving, adding, deleting and searching. The steps build on one another: the book is
// created, opened, filled through a second object and only then measured in detail. One random
// generator with a fixed seed serves both the filling and the measurements, so moving or adding a
// step changes what the later ones draw. The searches come last and see what the edits have left.
constexpr int sections = 5000;

// Prints the median, which a few slow runs don't shift: of 99 sorted times it is the one at index
// 49. The runs must be at least one, as the list of times may not be empty; with one run all three
// numbers are the same.
template <class Work>
void measure(const char* name, int times, Work work)
{
    std::vector<double> milliseconds;
    for (int i = 0; i < times; ++i) {
        QElapsedTimer timer;
        timer.start();
        work();
        milliseconds.push_back(timer.nsecsElapsed() / 1e6);
    }
    std::sort(milliseconds.begin(), milliseconds.end());
    std::printf("%-36s %8.3f ms (fastest %.3f, slowest %.3f)\n", name, milliseconds[times / 2], milliseconds.front(),
                milliseconds.back());
}

/// Few words are frequent and most are rare, as in any language.
std::string text(QRandomGenerator& random, int words = 200)
{
    std::string html = "<p>";
    for (int i = 0; i < words; ++i) {
        // The fourth power crowds the numbers towards zero: 0.5 gives word1875, 0.1 gives word3.
        // In a million words word1 comes about 14,000 times, word20000 about 11 times.
        const double rarity = random.generateDouble();
        html += "word" + std::to_string(int(30'000 * rarity * rarity * rarity * rarity)) + " ";
    }
    return html + "</p>";
}

} // namespace

int main()
{
    // In the home folder: the temporary one may lie in memory, where nothing has to come to a disk.
    const QTemporaryDir folder(QDir::home().filePath(QStringLiteral("userbook-XXXXXX")));
    LMUserBook::CSummaryInfo header(folder.path());
    header.SetUserBookType(LMUserBook::Organisation::Verses);
    measure("make a book", 1, [&] { LMUserBook::CreateUserBook(header); });

    const lm::SearchRuns runs;
    CLMUserBook book(runs);
    const CLMLibraryLocation file(header.GetDatabasePath());
    measure("open it for the first time", 1, [&] { book.Open(file); });
    const lm::BookId id = book.GetInformation()->GetBookId();
    const auto tree = book.GetUserBookStructure();
    QRandomGenerator random(1);
    {
        LMUserBook::CLMUserBookManager writer(header.GetDatabasePath());
        writer.Change([&] {
            // The sections go round 1189 chapter keys: 5000 is 4 * 1189 + 244, so the first 244
            // chapters get five sections and the others four.
            for (int i = 0; i < sections; ++i)
                writer.SetSectionData(writer.InsertSection(0x10000001 + i % 1189, QStringLiteral("Section")),
                                      text(random));
            return true;
        });
    }

    // bounded() leaves out its upper end, so this draws from 1 to 5000 and takes the sections to
    // be numbered that way.
    const auto place = [&] { return CLMBookLocation(id, 1 + random.bounded(sections)); };
    measure("open the book", 99, [&] { CLMUserBook(runs).Open(file); });
    measure("open a section", 999, [&] { book.GetContent(place(), {.withHead = true, .withTail = true}); });
    measure("contents of a chapter", 999, [&] { tree->GetChildKeys(0x10000001 + random.bounded(1189)); });
    // Saving needs the text as it was known before the edit, so the time includes reading the
    // section.
    measure("save 20 new words in a section", 499, [&] {
        const CLMBookLocation section = place();
        const QString known = QString::fromStdString(book.GetContent(section, {})->ToString());
        QString html = known;
        html.insert(html.size() / 2, QString::fromStdString(text(random, 20)));
        book.SaveSection(section, html, known);
    });
    measure("save another text of 200 words", 499, [&] {
        const CLMBookLocation section = place();
        const QString known = QString::fromStdString(book.GetContent(section, {})->ToString());
        QString html = QString::fromStdString(text(random));
        book.SaveSection(section, html, known);
    });
    measure("add a section", 99, [&] { tree->AddItem(0x10000001, QStringLiteral("Section")); });
    measure("delete a chapter", 99, [&] { tree->DeleteItem(0x10000001 + random.bounded(1189)); });
    const auto search = [&](const char* word) {
        const auto finder = book.GetWordFinder();
        finder->SetSearchRange({});
        finder->FindWord(QString::fromLatin1(word), CLMSearchTerm::Kind::Word);
    };
    // Run once and before the other searches, so that what only a first search has to do isn't
    // hidden in a median.
    measure("first search", 1, [&] { search("word20"); });
    measure("find a frequent word", 99, [&] { search("word1"); });
    measure("find a rare word", 99, [&] { search("word20000"); });
}
