#pragma once

namespace lm
{

class MainWindow;

/// Enters the windows in which books are read, and the commands of their pages.
void addBookViews(MainWindow& window);

} // namespace lm
