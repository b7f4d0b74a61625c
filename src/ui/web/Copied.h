#pragma once

#include <QList>
#include <QUrl>

class QMimeData;

/// What others hand over for a text that the reader writes: by the clipboard, or by the mouse.
namespace lm
{

/// The program that holds the clipboard hangs. Each question waits seconds for an answer, and the engine would ask
/// many.
bool isClipboardSilent();
/// From a file manager; the engine would paste their names.
QList<QUrl> copiedFiles();

/// Files that are pictures, by their names.
bool arePictures(const QList<QUrl>& files);
/// As a data address; empty when there is none, or it is damaged or too large. Any thread may ask.
QString readPicture(const QUrl& file);
QString readPicture(const QMimeData& copied);
/// Whether there are some that can't come: on the web, or files that are gone or of another system, or named from a
/// page that is known only there.
bool leavesPictures(const QMimeData& data);

} // namespace lm
