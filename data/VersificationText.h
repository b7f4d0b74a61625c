#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <vector>

/// What the texts in data/versification/ say. Whoever makes another table of Bible books reads them here too.
/// A line that can't be read throws std::runtime_error with the file's name and the line.
namespace versification
{

/// Hands on every line that says something; the reader answers whether it could make sense of it.
void readLines(const std::filesystem::path& path, const std::function<bool(const std::string&)>& read);

struct BookNames {
    int number = 0;
    std::vector<std::string> names; ///< the full name first, the short one third
};

struct BookVerses {
    int number = 0;
    std::vector<int> chapters; ///< how many verses each has
};

/// Verses of a numbering that the usual one has under other numbers.
struct AliasRun {
    std::string numbering;
    int book = 0, chapter = 0, verse = 0;
    int otherBook = 0, otherChapter = 0, otherVerse = 0;
    int verses = 0;
    bool isTitle = false; ///< of the other verse, which doesn't hold it
};

std::vector<BookNames> readBookNames(const std::filesystem::path& data);
/// The books of a numbering such as "KJV", in its order.
std::vector<BookVerses> readNumbering(const std::filesystem::path& data, const std::string& name);
std::vector<AliasRun> readAliases(const std::filesystem::path& data, const char* list = "aliases.txt");

} // namespace versification
