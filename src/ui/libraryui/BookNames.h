#pragma once

#include "library/Library.h"

namespace lm
{

/// What the book is called wherever books are listed: two editions of one Bible can be told apart.
QString listedName(const LMLibrary::_sBook& book);

struct NamedBook {
    QString name;
    lm::BookId id;
};
/// In the order of their names. Where several have one title, these say what their files are called.
std::vector<NamedBook> listByName(const std::vector<LMLibrary::BookPtr>& books);

} // namespace lm
