#pragma once

#include <functional>

class QAccessibleInterface;
class QString;
class QWidget;

namespace lm
{

/// Screen readers ask Qt for texts in pieces. Its answers leave out the last letter of each field, and asked for the
/// word behind the last one, as after Ctrl+Right, it never returns.
void correctSpokenTexts();

/// They read on in a page by themselves ("Say All") when they can ask for its text, which the engine keeps to itself.
/// This is what stands there from the reader's place on. They tell to which letter of it they have come.
void offerTextOfPage(QWidget& page, const QString& text, std::function<void(int letter)> follow = {});

/// Where he writes in a page. The engine says that this is the first line, always.
void offerLineOfCaret(QWidget& page, const QString& line);

/// Until the engine tells of the field in a page, nothing else says that one can write there.
void tellWhetherWritten(QWidget& page, bool isWritten);

/// Has the keys in place of the engine's document.
QAccessibleInterface* getTextOfPage(QWidget& page);

} // namespace lm
