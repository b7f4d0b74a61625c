#pragma once

class QWidget;

/// The help lies in pages of our own. One window shows them all and stays beside the program's windows.
void ShowHelpContents(QWidget* owner);
void ShowHelpIndex(QWidget* owner);
/// Dialogs go by their own numbers. A topic without a page shows the index.
void ShowHelpTopic(QWidget* owner, int topic);
