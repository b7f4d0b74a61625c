/*
 * Reads the line-based texts about Bible books into plain structures. Each reader passes readLines
 * a function that takes one line apart and answers whether it made sense; readLines skips remarks
 * and throws at the first line refused. The readers append an entry before they judge it, which
 * does no harm because the exception discards the whole list. A numbering may borrow books from
 * another, so readNumbering can call itself.
 */
#include "VersificationText.h"

#include <cstdio>
#include <fstream>
#include <sstream>
#include <stdexcept>

namespace versification
{

void readLines(const std::filesystem::path& path, const std::function<bool(const std::string&)>& read)
{
    std::ifstream file(path);
    if (!file)
        throw std::runtime_error(path.string() + " can't be read");
    for (std::string line; std::getline(file, line);) {
        // The order of the tests matters: the reader is never given an empty line or a remark.
        if (!line.empty() && line[0] != '#' && !read(line))
            throw std::runtime_error(path.string() + ": " + line);
    }
}

namespace
{

std::string trimmed(const std::string& text)
{
    const std::size_t first = text.find_first_not_of(' ');
    return first == std::string::npos ? std::string() : text.substr(first, text.find_last_not_of(' ') - first + 1);
}

} // namespace

std::vector<BookNames> readBookNames(const std::filesystem::path& data)
{
    std::vector<BookNames> books;
    readLines(data / "versification/books.txt", [&](const std::string& line) {
        std::istringstream text(line);
        BookNames book;
        text >> book.number;
        // Takes the rest of the line after the number, so names may contain blanks. Those around
        // the semicolons are trimmed.
        for (std::string name; std::getline(text, name, ';');)
            book.names.push_back(trimmed(name));
        books.push_back(book);
        return book.number > 0 && !book.names.empty();
    });
    return books;
}

std::vector<BookVerses> readNumbering(const std::filesystem::path& data, const std::string& name)
{
    std::vector<BookVerses> books;
    const auto path = name == "KJV" ? data / "kjv-verses.txt" : data / "versification" / (name + ".txt");
    readLines(path, [&](const std::string& line) {
        int first = 0, last = 0;
        char other[32];
        // "1-39 as KJV" takes books 1 to 39 from that numbering, and "40 as KJV" just the one. An
        // ordinary line fits neither form and is read below. Numberings must not borrow from each
        // other in a circle, as the call would never end.
        if (std::sscanf(line.c_str(), "%d-%d as %31s", &first, &last, other) == 3 ||
            (std::sscanf(line.c_str(), "%d as %31s", &first, other) == 2 && (last = first))) {
            for (const BookVerses& book : readNumbering(data, other)) {
                if (book.number >= first && book.number <= last)
                    books.push_back(book);
            }
            return true;
        }
        std::istringstream text(line);
        BookVerses book;
        std::string label;
        text >> book.number >> label;
        for (int verses = 0; text >> verses;)
            book.chapters.push_back(verses);
        books.push_back(book);
        // The loop stops at whatever isn't a number. Only at the end of the line was everything
        // read; "25 x" stops before it and is refused.
        return text.eof() && book.number > 0 && !book.chapters.empty();
    });
    return books;
}

std::vector<AliasRun> readAliases(const std::filesystem::path& data, const char* list)
{
    std::vector<AliasRun> runs;
    readLines(data / "versification" / list, [&](const std::string& line) {
        AliasRun& run = runs.emplace_back();
        char numbering[32], sign = 0;
        // "WEB 5 13:1 = 5 12:32 x 1" fills all nine parts. The blank before %c skips the space in
        // front of the sign.
        const int parts =
            std::sscanf(line.c_str(), "%31s %d %d:%d %c %d %d:%d x %d", numbering, &run.book, &run.chapter, &run.verse,
                        &sign, &run.otherBook, &run.otherChapter, &run.otherVerse, &run.verses);
        // If nothing was read, the buffer was never filled and must not be used.
        run.numbering = parts > 0 ? numbering : "";
        run.isTitle = sign == '~';
        return parts == 9 && (sign == '=' || run.isTitle);
    });
    return runs;
}

} // namespace versification
