#include "web/Printer.h"

#include "base/RecordArchive.h"
#include "base/SafeFile.h"
#include "core/AppPaths.h"
#include "core/UserArchive.h"
#include "kit/ScreenReader.h"
#include "kit/TaskDialog.h"
#include "web/SheetFooters.h"

#include <QApplication>
#include <QComboBox>
#include <QDir>
#include <QFileInfo>
#include <QLineEdit>
#include <QMainWindow>
#include <QPageSetupDialog>
#include <QPrintDialog>
#include <QPrintEngine>
#include <QPrinter>
#include <QPrinterInfo>
#include <QProcess>
#include <QRegularExpression>

#include <cmath>

namespace lm
{

namespace
{

constexpr int paperMargin = 15; ///< in millimetres
/// Of a PDF file, in letters.
constexpr int longestPath = 1000;

/// What the user chose for printing, kept for the next start. Lengths are hundredths of a millimetre.
struct PrintChoices {
    int width = 0; ///< of the paper as it is; 0 until the user sets it up
    int height = 0;
    bool isLandscape = false;
    int left = 0;
    int top = 0;
    int right = 0;
    int bottom = 0;
    std::string folder; ///< of PDF files
    LM_RECORD(width, height, isLandscape, left, top, right, bottom, folder)
};

constexpr auto recordName = "Printing";

std::string entryName()
{
    return MakeUserArchiveName(CLMAppPaths::GetSettingsFolder(), QStringLiteral("printing.xml"));
}

PrintChoices readChoices()
{
    PrintChoices choices;
    if (const std::optional<std::string> text = ReadUserArchiveText(entryName()))
        readRecord(*text, recordName, choices);
    return choices;
}

void writeChoices(const PrintChoices& choices)
{
    const StoredSoon soon;
    WriteUserArchiveEntry(entryName(), writeRecord(recordName, choices).toStdString());
}

/// As the user set it up; until then as the system has it.
std::optional<QPageLayout> readPaper()
{
    constexpr double unit = 100;
    const PrintChoices choices = readChoices();
    if (choices.width <= 0 || choices.height <= 0)
        return std::nullopt;
    return QPageLayout(QPageSize(QSizeF(choices.width, choices.height) / unit, QPageSize::Millimeter),
                       choices.isLandscape ? QPageLayout::Landscape : QPageLayout::Portrait,
                       QMarginsF(choices.left, choices.top, choices.right, choices.bottom) / unit,
                       QPageLayout::Millimeter);
}

void writePaper(const QPageLayout& paper)
{
    const auto toUnits = [](double length) { return int(std::lround(length * 100)); };
    const QSizeF size = paper.pageSize().size(QPageSize::Millimeter);
    const QMarginsF margins = paper.margins(QPageLayout::Millimeter);
    writeChoices({toUnits(size.width()), toUnits(size.height()), paper.orientation() == QPageLayout::Landscape,
                  toUnits(margins.left()), toUnits(margins.top()), toUnits(margins.right()), toUnits(margins.bottom()),
                  readChoices().folder});
}

/// The toolkit goes back to the printer's own paper and to its least margins, where footers would be cut off. Whoever
/// saw its properties chose the paper there.
void keepPaper(QPrinter& printer, bool arePropertiesSeen)
{
    QPageLayout layout = printer.pageLayout();
    if (const std::optional<QPageLayout> paper = readPaper(); paper && !arePropertiesSeen) {
        layout = *paper;
    } else if (layout.margins() == layout.minimumMargins()) {
        layout.setUnits(QPageLayout::Millimeter);
        layout.setMargins(QMarginsF() + paperMargin);
    }
    printer.setPageLayout(layout);
}

/// What the printing system has to know of the reader's choices in the dialog.
QStringList makeQueueOptions(const QPrinter& printer)
{
    // Those of the printer itself, which the dialog keeps there as names and values.
    constexpr auto ofPrinter = QPrintEngine::PrintEnginePropertyKey(0xfe00);
    QStringList options = printer.printEngine()->property(ofPrinter).toStringList();
    options << "media" << printer.pageLayout().pageSize().key();
    const auto sides = std::map<QPrinter::DuplexMode, QString>{{QPrinter::DuplexNone, "one-sided"},
                                                               {QPrinter::DuplexLongSide, "two-sided-long-edge"},
                                                               {QPrinter::DuplexShortSide, "two-sided-short-edge"}};
    if (const auto side = sides.find(printer.duplex()); side != sides.end())
        options << "sides" << side->second;
    if (printer.colorMode() == QPrinter::GrayScale)
        options << "print-color-mode"
                << "monochrome";
    if (printer.pageOrder() == QPrinter::LastPageFirst)
        options << "outputorder"
                << "reverse";
    if (printer.collateCopies())
        options << "collate"
                << "true";
    QStringList arguments;
    for (int i = 0; i + 1 < options.size(); i += 2)
        arguments << "-o" << options[i] + '=' + options[i + 1];
    return arguments;
}

/// Copies, another order and shades of grey are for printers; a file has none of them.
void offerWhatIsDone(QPrintDialog& dialog)
{
    auto* const copies = dialog.findChild<QWidget*>("copies");
    auto* const colours = dialog.findChild<QWidget*>("colorMode");
    auto* const printers = dialog.findChild<QComboBox*>("printers");
    if (!copies || !colours || !printers)
        return;
    const auto offer = [=, &dialog] {
        const bool isFile = dialog.printer()->outputFormat() == QPrinter::PdfFormat;
        copies->parentWidget()->setEnabled(!isFile);
        colours->setEnabled(!isFile);
    };
    QObject::connect(printers, &QComboBox::currentIndexChanged, &dialog, offer);
    offer();
}

} // namespace

std::shared_ptr<QPrinter> makePrinter()
{
    auto printer = std::make_shared<QPrinter>(QPrinter::HighResolution);
    if (const std::optional<QPageLayout> paper = readPaper()) {
        printer->setPageLayout(*paper);
        return printer;
    }
    if (const QPageSize usual = QPrinterInfo::defaultPrinter().defaultPageSize(); usual.isValid())
        printer->setPageSize(usual);
    printer->setPageMargins(QMarginsF() + paperMargin, QPageLayout::Millimeter);
    return printer;
}

void setUpPaper(QWidget* window)
{
    const std::shared_ptr<QPrinter> printer = makePrinter();
    const QPageLayout now = printer->pageLayout();
    printer->setOutputFormat(QPrinter::PdfFormat); // else the dialog forgets the paper for that of the printer
    printer->setPageLayout(now);
    if (QPageSetupDialog(printer.get(), window).exec() == QDialog::Accepted)
        writePaper(printer->pageLayout());
}

std::shared_ptr<QPrinter> choosePrinter(const QString& title)
{
    const std::shared_ptr<QPrinter> printer = makePrinter();
    // The dialog makes a file's name of it, and takes what stands behind a full stop for an ending.
    static const QRegularExpression noName(QStringLiteral("[\\\\/:*?\"<>|.]+"));
    constexpr int longestName = 80; // a file's name has room for 255 bytes, and some letters take three
    printer->setDocName(QString(title).replace(noName, QStringLiteral(" ")).simplified().left(longestName));
    QPrintDialog dialog(printer.get(), QApplication::activeWindow());
    dialog.setWindowTitle(QObject::tr("Print %1").arg(title)); // with a note and a text in sight, it may be either
    // It quotes what it refuses, however long that is.
    for (QLineEdit* const field : dialog.findChildren<QLineEdit*>())
        field->setMaxLength(longestPath);
    // It refuses every list of sheets. "From" and "to" are beside it.
    for (const char* const part : {"pagesRadioButton", "pagesLineEdit"})
        if (auto* const widget = dialog.findChild<QWidget*>(part))
            widget->hide();
    offerWhatIsDone(dialog);
    PrintChoices choices = readChoices();
    auto* const file = dialog.findChild<QLineEdit*>("filename");
    if (const QString folder = QString::fromStdString(choices.folder);
        file && !folder.isEmpty() && QFileInfo(folder).isDir())
        file->setText(folder + '/' + QFileInfo(file->text()).fileName());
    bool areSeen = false;
    if (auto* const files = dialog.findChild<QAbstractButton*>("fileBrowser"))
        files->setAccessibleName(QObject::tr("Choose a file")); // it says "..."
    if (auto* const properties = dialog.findChild<QAbstractButton*>("properties")) {
        properties->setMinimumWidth(properties->sizeHint().width());
        QObject::connect(properties, &QAbstractButton::clicked, [&areSeen] { areSeen = true; });
    }
    if (dialog.exec() != QDialog::Accepted)
        return nullptr;
    if (printer->outputFormat() == QPrinter::PdfFormat) {
        const std::string folder = QFileInfo(printer->outputFileName()).absolutePath().toStdString();
        if (std::exchange(choices.folder, folder) != folder)
            writeChoices(choices);
    }
    keepPaper(*printer, areSeen);
    return printer;
}

void printFile(const QPrinter& printer, const QString& path, const std::function<void()>& done)
{
    const auto end = [done](const QString& problem) {
        if (!problem.isEmpty())
            tellUnprinted(problem);
        done();
    };
    try {
        const QByteArray pdf = takeSheets(readFile(path), printer.pageRanges());
        if (printer.outputFormat() == QPrinter::PdfFormat) {
            writeFile(printer.outputFileName(), pdf);
            tellPrinted(printer);
            return end({});
        }
    } catch (const std::exception& error) {
        return end(QString::fromUtf8(error.what()));
    }
    QStringList arguments{"-d", printer.printerName(), "-n", QString::number(printer.copyCount())};
    if (!printer.docName().isEmpty())
        arguments << "-t" << printer.docName();
    if (!printer.pageRanges().isEmpty())
        arguments << "-P" << printer.pageRanges().toString();
    auto* const queue = new QProcess(qApp);
    const QString refused = QObject::tr("The printer doesn't take it. Choose another one.");
    QObject::connect(queue, &QProcess::finished, queue, [=](int code, QProcess::ExitStatus status) {
        queue->deleteLater();
        end(code == 0 && status == QProcess::NormalExit ? QString() : refused);
    });
    QObject::connect(queue, &QProcess::errorOccurred, queue, [=](QProcess::ProcessError error) {
        if (error != QProcess::FailedToStart) // else it has finished, too
            return;
        queue->deleteLater();
        end(refused);
    });
    queue->start("lp", arguments + makeQueueOptions(printer) << "--" << path);
}

void tellPrinted(const QPrinter& printer)
{
    if (printer.outputFormat() != QPrinter::PdfFormat) // the system tells of its printers
        return;
    const QFileInfo file(printer.outputFileName());
    writeOut(file.filePath());
    for (QWidget* const window : QApplication::topLevelWidgets())
        if (auto* const main = qobject_cast<QMainWindow*>(window))
            sayInStatusBar(*main, QObject::tr("Saved as %1").arg(QDir::toNativeSeparators(file.absoluteFilePath())));
}

void tellUnprinted(const QString& reason)
{
    ShowMessageTaskDialog(QApplication::activeWindow(), reason, QObject::tr("The text was not printed"), OkButton,
                          TaskIcon::warning);
}

} // namespace lm
