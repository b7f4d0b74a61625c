#pragma once

#include "library/Library.h"

namespace lm
{

/// What the book is called wherever books are listed: two editions of one Bible can be told apart.
QString listedName(const LMLibrary::_sBook& book);

/// Of books that are listed together. Where several have one title, these say what their files are called,
/// or where they lie.
std::vector<QString> listedNames(const std::vector<LMLibrary::BookPtr>& books);

struct NamedBook {
    QString name;
    lm::BookId id;
};
/// The same in the order of these names.
std::vector<NamedBook> listByName(const std::vector<LMLibrary::BookPtr>& books);

} // namespace lm
