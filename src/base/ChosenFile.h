#pragma once

#include <QString>

namespace lm
{

/// The path that somebody typed: "~/sermons" lies in his home folder. An address on the web stays as it is.
QString typedPath(const QString& text);

/// Throws FileError when that is no PDF file, whatever it is called.
void checkPdfFile(const QString& path);

} // namespace lm
