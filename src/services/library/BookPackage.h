#pragma once

#include <QString>

namespace lm
{

/// Unpacks a book package (".lm") into an empty folder, all files side by side, whatever folders the package has.
/// Throws an lm::FileError that tells the user why a package is refused. The folder may then hold a part of it, for the
/// caller to remove.
void unpackBook(const QString& package, const QString& folder);

} // namespace lm
