#pragma once

#include <functional>
#include <memory>

class QPrinter;
class QString;
class QWidget;

/// The printer, and the paper that the reader wants in it.
namespace lm
{

/// The usual one, with the paper that was set up last.
std::shared_ptr<QPrinter> makePrinter();
/// Asks the user for size, direction and margins of the paper, for all that is printed from now on.
void setUpPaper(QWidget* window);
/// The printer that the user chooses, with that paper, or a PDF file, which is called like the title. Null if he
/// doesn't print.
std::shared_ptr<QPrinter> choosePrinter(const QString& title);

/// Takes a PDF file where the reader wants it. `done` is called in any case, when the file is needed no more.
void printFile(const QPrinter& printer, const QString& path, const std::function<void()>& done);

/// Messages to the user: where the file is, and why there is none.
void tellPrinted(const QPrinter& printer);
void tellUnprinted(const QString& reason);

} // namespace lm
