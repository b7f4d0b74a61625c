#pragma once

#include <functional>

class QString;
class QWebEngineView;

/// How a page leaves the program.
namespace lm
{

void copyToClipboard(const QString& html, const QString& text);
/// A page that is busy copies later than it was told to.
void awaitCopy();
bool isCopyAwaited();

/// What the middle button puts elsewhere, and whether it is this program's.
void offerSelection(const QString& text);
bool offersSelection();

/// Lays a page out for paper, maybe only when it has come, and then calls what it is given.
using LayOut = std::function<void(const std::function<void()>& makeSheets)>;

/// Asks for a printer at once: a window that comes later would take the keys from whoever writes elsewhere by then.
/// Each sheet says what it is from. `done` is called when all is over, unless the view goes before. The user is told of
/// problems.
void printView(QWebEngineView& view, const QString& title, const QString& source, const LayOut& layOut,
               const std::function<void()>& done = {});

/// Whether the engine still makes sheets. A long text takes it a minute, also when its window was closed.
bool isPrinting();

/// Waits until all that goes to files is there, but not for ever: then it answers with false. To be called when the
/// program ends.
bool finishPrinting();

/// Opens a window for the pages as they will be on paper, to be printed from there.
void previewView(QWebEngineView& view, const QString& title, const QString& source, const LayOut& layOut);

} // namespace lm
