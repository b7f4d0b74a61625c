#pragma once

#include <QFuture>
#include <QStringList>

#include <cstdint>
#include <functional>
#include <system_error>

namespace lm
{

/// The user's folders may lie on a drive that goes away while the program runs. Its place may stay behind, empty: what
/// is written there lies hidden beneath the drive when that is back. So a folder that has been named here is never made
/// anew.
void followDrive(const QString& folder);

/// Whether the path lies in such a folder whose drive isn't there now.
bool isDriveAway(const QString& path);

/// Another number whenever the file's disk was taken out and is back: what was open on it stays dead. 0 when there is
/// no such file.
std::uint64_t diskOf(const char* path);

/// A drive may sleep for minutes, and whoever asks for something on it waits as long. So a thread does it, for which
/// nobody waits.
QFuture<void> askInThread(std::function<void()> question);

/// Asks for these files and all folders that have been named.
void askForDrives(const QStringList& files);

/// Makes a folder, with those in which it lies.
std::error_code makeFolder(const QString& folder);
/// Removes those that were made so and are empty: some drives can't be connected where something lies.
void removeMadeFolders();

/// What to do about it, as a sentence for the user.
QString explainDriveAway(const QString& path);

} // namespace lm
