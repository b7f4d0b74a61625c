#pragma once

class QString;
class QWidget;

namespace lm
{
class MainWindow;

/// Preferences and workbooks.
void addStudyTools(MainWindow& window);

} // namespace lm

/// After settings were changed: every window has them, but documents keep what they show.
void ShowChangedSettings();

/// The default books alone, as a new user is asked for them. The program goes on meanwhile.
void ShowDefaultBooksSettings(const QString& title, QWidget* parent);
