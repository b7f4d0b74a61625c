#pragma once

#include <QByteArray>
#include <QString>

#include <stdexcept>

class QFileDevice;

namespace lm
{

/// A file could not be read or written. what() is a sentence for the user that names the file and the reason.
class FileError : public std::runtime_error
{
public:
    FileError(const QString& path, const QString& reason);
};

/// Writes everything to an open file, or returns false; errorString() then holds the reason. On a full disk QFile
/// itself writes what fits and knows of no error, and a small file would stay in its memory.
bool writeAll(QFileDevice& file, QByteArrayView bytes);

/// Replaces a file, or makes it with its folders: whatever happens meanwhile, the disk holds the old or the new one.
void writeFile(const QString& path, QByteArrayView bytes);

/// After a power cut, or on a stick that is pulled out, a new file may lack its name or its end until this is done.
void writeOut(const QString& path);

QByteArray readFile(const QString& path);

/// Where the file itself lies, or would lie. Whoever moves or replaces a file goes there: else the link that leads to
/// it would be replaced, and a folder that is kept alike on two computers would get nothing more.
QString followLinks(const QString& path);

/// A path that no file has. The time alone doesn't make one: clocks are put back.
QString unusedPath(const QString& path, const QString& ending = {});
/// What a damaged file is called from now on, beside the one that takes its place.
QString pathForDamaged(const QString& path);

} // namespace lm
