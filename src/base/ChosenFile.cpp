/*
 * Turns typed text into a path, and refuses by an exception what has no PDF marker near its start.
 */
#include "base/ChosenFile.h"

#include "base/SafeFile.h"

#include <QDir>

QString lm::typedPath(const QString& text)
{
    const QString path = QDir::fromNativeSeparators(text.trimmed());
    // "~/a.pdf" loses its first character and becomes the home folder plus "/a.pdf"; "~bob/a.pdf"
    // stays as typed.
    return path == u"~" || path.startsWith(u"~/") ? QDir::homePath() + path.sliced(1) : path;
}

void lm::checkPdfFile(const QString& path)
{
    constexpr int longestPreface = 1024; // so far viewers look for the beginning
    QFile file(path);
    if (!QFileInfo(path).isFile())
        throw FileError(path, QStringLiteral("this is no file"));
    if (!file.open(QIODevice::ReadOnly))
        throw FileError(path, file.errorString());
    if (!file.read(longestPreface).contains("%PDF-"))
        throw FileError(path, QStringLiteral("this is no PDF file"));
}
