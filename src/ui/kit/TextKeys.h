#pragma once

class QEvent;
class QKeyEvent;
class QObject;
class QWidget;

/// What keys do where the reader writes.
namespace lm
{

/// Whether what is typed there is written.
bool takesText(QWidget& widget);

/// A letter, a sign or a blank.
bool typesLetter(const QKeyEvent& key);
/// Shift and its like, and what switches the keyboard. By itself it does nothing to a text.
bool isModifier(const QKeyEvent& key);
/// A command that changes a text, such as "Paste", "Undo" or "Bold".
bool isTextCommand(const QKeyEvent& key);
/// Whether the reader has pressed it. The program itself tells pages by keys what comes next, and pages hand back late
/// what they have no use for. What a screen reader has heard first comes by way of a window.
bool isReadersKey(const QObject& receiver, const QEvent& key);

} // namespace lm
