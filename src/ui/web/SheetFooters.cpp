/*
 * Puts a line of text into the lower margin of a finished PDF's sheets, or cuts a PDF down to
 * chosen sheets. The footers are painted with Qt as a second PDF with one sheet for each of the
 * first, and qpdf then lays them over each other in pairs. Both ways lead from bytes into a QPDF
 * object and back to bytes, and what qpdf throws passes through to the caller.
 */
#include "web/SheetFooters.h"

#include <QBuffer>
#include <QLocale>
#include <QPageRanges>
#include <QPainter>
#include <QPdfWriter>

// The qpdf headers look at this, so it must stand before them.
#define POINTERHOLDER_TRANSITION 4
#include <qpdf/Buffer.hh>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>
#include <qpdf/QPDFPageObjectHelper.hh>
#include <qpdf/QPDFWriter.hh>

using Sheets = std::vector<QPDFPageObjectHelper>;

namespace
{

// The bytes aren't copied, and qpdf reads objects from them when it needs them: `pdf` must outlive
// `file`.
void read(QPDF& file, const QByteArray& pdf)
{
    file.processMemoryFile("sheets", pdf.constData(), pdf.size());
}

QByteArray write(QPDF& file)
{
    QPDFWriter writer(file);
    writer.setOutputMemory();
    writer.write();
    const std::shared_ptr<Buffer> bytes = writer.getBufferSharedPointer();
    return {reinterpret_cast<const char*>(bytes->getBuffer()), static_cast<qsizetype>(bytes->getSize())};
}

constexpr double columnWidth = 165 / 25.4; ///< of portrait sheets, in inches, as lmprint.css has it

/// On sheets of their own. Letters of all languages come with their faces that way.
QByteArray drawFooters(const QPageLayout& layout, const QString& source, int count)
{
    QBuffer pdf;
    pdf.open(QIODevice::WriteOnly);
    QPdfWriter writer(&pdf);
    QPageLayout whole = layout;
    // The painter then starts at the corner of the sheet. The measures below come from `layout`,
    // as the paint rectangle of `whole` leaves no margin.
    whole.setMode(QPageLayout::FullPageMode);
    writer.setPageLayout(whole);
    QPainter painter(&writer);
    QFont font;
    font.setPointSizeF(8.5);
    painter.setFont(font);
    painter.setPen(QColor(80, 80, 80));
    const QRect text = layout.paintRectPixels(writer.resolution());
    const int margin = layout.fullRectPixels(writer.resolution()).bottom() - text.bottom();
    const bool isLandscape = text.width() > text.height();
    // At 1200 dots an inch, 165 mm are 7795 pixels; a narrower text area keeps its own width.
    const int width = isLandscape ? text.width() : std::min(text.width(), int(columnWidth * writer.resolution()));
    const QRect line(text.center().x() - width / 2, text.bottom(), width, margin);
    const bool hasRoom = margin > painter.fontMetrics().height();
    for (int sheet = 1; sheet <= count; ++sheet) {
        if (sheet > 1)
            writer.newPage();
        // The sheet stays blank but is still made, as `lay` needs a partner for each.
        if (!hasRoom)
            continue;
        const QString number = count > 1 ? QLocale().toString(sheet) : QString();
        // Taken off twice, the number's width also leaves a gap before it.
        const int room = line.width() - 2 * painter.fontMetrics().horizontalAdvance(number);
        painter.drawText(line, Qt::AlignVCenter | Qt::AlignLeft,
                         painter.fontMetrics().elidedText(source, Qt::ElideRight, room));
        painter.drawText(line, Qt::AlignVCenter | Qt::AlignRight, number);
    }
    // This writes the end of the PDF; until then the buffer holds an unfinished one.
    painter.end();
    return pdf.data();
}

/// Lays one sheet over another of the same size.
void lay(QPDF& file, QPDFPageObjectHelper& sheet, QPDFPageObjectHelper& over)
{
    const QPDFObjectHandle drawing = file.copyForeignObject(over.getFormXObjectForPage());
    // Sheets may share their resources. With `true` this one gets its own copy, and the others
    // don't see the new name.
    QPDFObjectHandle resources = sheet.getAttribute("/Resources", true);
    resources.mergeResources(QPDFObjectHandle::parse("<< /XObject << >> >>"));
    int number = 1;
    const std::string name = resources.getUniqueResourceName("/Footer", number);
    resources.getKey("/XObject").replaceKey(name, drawing);
    const std::string call = sheet.placeFormXObject(drawing, name, sheet.getTrimBox().getArrayAsRectangle());
    // What the engine draws may leave its own measures behind.
    sheet.addPageContents(file.newStream("q\n"), true);
    sheet.addPageContents(file.newStream("\nQ\n" + call), false);
}

} // namespace

QByteArray lm::addSheetFooters(const QByteArray& pdf, const QPageLayout& layout, const QString& source)
{
    QPDF file;
    read(file, pdf);
    Sheets sheets = QPDFPageDocumentHelper(file).getAllPages();
    const QByteArray drawn = drawFooters(layout, source, static_cast<int>(sheets.size()));
    // Streams copied from here may be read as late as in `write`, so this and `drawn` must last
    // until then.
    QPDF footers;
    read(footers, drawn);
    Sheets lines = QPDFPageDocumentHelper(footers).getAllPages();
    for (std::size_t i = 0; i < sheets.size(); ++i)
        lay(file, sheets[i], lines.at(i));
    return write(file);
}

QByteArray lm::takeSheets(const QByteArray& pdf, const QPageRanges& ranges)
{
    if (ranges.isEmpty())
        return pdf;
    QPDF file;
    read(file, pdf);
    QPDFPageDocumentHelper document(file);
    int number = 0;
    // The list stays as it was while sheets are removed, so the numbers don't shift: of five
    // sheets, "3-4" removes 1, 2 and 5.
    const Sheets sheets = document.getAllPages();
    for (const QPDFPageObjectHelper& sheet : sheets)
        if (!ranges.contains(++number))
            document.removePage(sheet);
    if (document.getAllPages().empty())
        throw std::runtime_error(QObject::tr("The last sheet is number %1.").arg(sheets.size()).toStdString());
    return write(file);
}
