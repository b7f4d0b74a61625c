#pragma once

#include "library/Library.h"

namespace lm
{

/// What the book is called wherever books are listed: two editions of one Bible can be told apart.
QString listedName(const LMLibrary::_sBook& book);

/// Of books that are listed together. Where several have one title, these say what their files are called,
/// or where they lie.
std::vector<QString> listedNames(const std::vector<LMLibrary::BookPtr>& books);

/// Of one book alone, as on a tab: what tells it from others of the library that are called the same stands behind.
QString uniqueName(const QString& name, const LMLibrary::_sBook& book, LMLibrary::CLibrary& library);

struct NamedBook {
    QString name;
    lm::BookId id;
};
/// The same in the order of these names.
std::vector<NamedBook> listByName(const std::vector<LMLibrary::BookPtr>& books);

} // namespace lm
