#pragma once

namespace lm
{

class MainWindow;

/// Ask for a file, and copy the user's notes, bookmarks, highlights and reading plans into it or back from it. What
/// goes wrong changes nothing, and the user is told.
void backUpNotes(MainWindow& window);
void restoreNotes(MainWindow& window);

} // namespace lm
