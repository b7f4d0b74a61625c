#pragma once

#include <QString>

#include <array>
#include <span>

namespace lm
{

/// A name by which people call a book of the Bible, or all forms of it that translations have.
struct BookName {
    QStringView name;
    int shortest = 0;              ///< how many letters are enough
    std::array<quint8, 5> books{}; ///< the most usual form first; 0 behind the last one
    bool isFullName = false;
};

/// Of those that begin alike, the first one that fits is meant.
std::span<const BookName> BookNames();

/// Empty for what is no book.
QString FullBookName(int book);
QString AbbrevBookName(int book);

} // namespace lm
