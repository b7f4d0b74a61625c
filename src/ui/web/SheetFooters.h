#pragma once

class QByteArray;
class QPageLayout;
class QPageRanges;
class QString;

/// What the engine's sheets of paper lack.
namespace lm
{

/// The same PDF file with a line in the lower margin of each sheet: where its text is from, and the sheet's number if
/// there are more. Throws std::exception when it is none.
QByteArray addSheetFooters(const QByteArray& pdf, const QPageLayout& layout, const QString& source);

/// A PDF file of these sheets alone; of all when there are no ranges. Throws std::exception, also when there are none
/// of them.
QByteArray takeSheets(const QByteArray& pdf, const QPageRanges& ranges);

} // namespace lm
