#include "web/PageOutput.h"

#include "base/RecordArchive.h"
#include "base/SafeFile.h"
#include "core/AppPaths.h"
#include "core/UserArchive.h"
#include "kit/ProgressWnd.h"
#include "kit/ScreenReader.h"
#include "kit/TaskDialog.h"
#include "kit/Theme.h"
#include "web/SheetFooters.h"

#include <QApplication>
#include <QBuffer>
#include <QClipboard>
#include <QComboBox>
#include <QDeadlineTimer>
#include <QDialogButtonBox>
#include <QFileInfo>
#include <QLabel>
#include <QLineEdit>
#include <QMimeData>
#include <QPageSetupDialog>
#include <QPdfDocument>
#include <QPdfView>
#include <QPointer>
#include <QPrintDialog>
#include <QPrintEngine>
#include <QPrinter>
#include <QPrinterInfo>
#include <QProcess>
#include <QPushButton>
#include <QRegularExpression>
#include <QShortcut>
#include <QStackedLayout>
#include <QTemporaryDir>
#include <QTimer>
#include <QVBoxLayout>
#include <QWebEngineView>

#include <cmath>
#include <set>

namespace lm
{

namespace
{

constexpr int paperMargin = 15; ///< in millimetres
/// That the end of the program waits for, in milliseconds.
constexpr int longestPrinting = 5000;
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

/// The engine ends the program when a page goes that it is printing. With one of these the page stays, whatever becomes
/// of its view.
class PrintedPage
{
public:
    explicit PrintedPage(QWebEngineView& view)
        : m_view(&view)
        , m_page(view.page())
    {
        m_page->setParent(nullptr);
        s_pages.insert(m_page);
    }

    ~PrintedPage()
    {
        delete m_progress;
        s_pages.erase(m_page);
        if (m_view)
            m_page->setParent(m_view);
        else
            m_page->deleteLater();
    }

    PrintedPage(const PrintedPage&) = delete;
    PrintedPage& operator=(const PrintedPage&) = delete;

    /// A long text takes the engine a minute. Then a window says so, and the reader may give up: the engine goes on,
    /// but nobody waits for it.
    void showProgress(const std::function<void()>& givenUp)
    {
        constexpr int moment = 20;
        constexpr int longWork = 500;
        m_look.callOnTimeout([this, givenUp, isShown = false, time = QDeadlineTimer(longWork)]() mutable {
            if (!time.hasExpired())
                return;
            if (!std::exchange(isShown, true)) {
                QWidget* const window = m_view && m_view->isVisible() ? m_view->window() : QApplication::activeWindow();
                m_progress = new CProgressWnd(window, QObject::tr("Printing"));
                m_progress->SetRange(0, 0);
                m_progress->SetText(QObject::tr("The sheets are being made..."));
            }
            m_isGivenUp = m_progress && m_progress->isHidden();
            if (!m_progress || m_isGivenUp)
                m_look.stop();
            if (m_isGivenUp)
                givenUp();
        });
        m_look.start(moment);
    }

    /// The sheets are there. False when the reader has given them up.
    bool endProgress()
    {
        m_look.stop();
        delete m_progress;
        return !m_isGivenUp;
    }

    static bool areThereAny() { return !s_pages.empty(); }
    /// The engine forgets whoever wants a page printed that it is printing already.
    static bool isPrinted(const QWebEngineView& view) { return s_pages.contains(view.page()); }

private:
    static inline std::set<QWebEnginePage*> s_pages;
    const QPointer<QWebEngineView> m_view;
    QWebEnginePage* const m_page;
    QPointer<CProgressWnd> m_progress; ///< goes with its window
    QTimer m_look;
    bool m_isGivenUp = false;
};

/// The sheets as they will be, with buttons below. It opens at once, since a long text takes the engine seconds.
class PreviewWindow : public QDialog
{
public:
    PreviewWindow(QWebEngineView& page, const QString& title, const QString& source)
        : QDialog(page.window())
        , m_sheets(new QPdfView)
        , m_buttons(new QDialogButtonBox(QDialogButtonBox::Close))
    {
        setAttribute(Qt::WA_DeleteOnClose);
        setWindowTitle(QObject::tr("Print Preview"));
        resize(page.window()->size());

        m_sheets->setDocument(&m_document);
        m_sheets->setPageMode(QPdfView::PageMode::MultiPage);
        m_sheets->setZoomMode(QPdfView::ZoomMode::FitInView);
        m_sheets->setPageSpacing(look::margin); // less, and a single sheet would have to be scrolled
        QPalette ground = m_sheets->palette();
        ground.setColor(QPalette::Dark, colors().frame);
        m_sheets->setPalette(ground);
        new QShortcut(QKeySequence::ZoomIn, this, [this] { m_sheets->setZoomMode(QPdfView::ZoomMode::FitToWidth); });
        new QShortcut(QKeySequence::ZoomOut, this, [this] { m_sheets->setZoomMode(QPdfView::ZoomMode::FitInView); });

        m_print = m_buttons->addButton(QObject::tr("Print..."), QDialogButtonBox::AcceptRole);
        m_print->setEnabled(false);
        connect(m_buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        connect(m_buttons, &QDialogButtonBox::accepted, &page,
                [&page, title, source] { printView(page, title, source); });
        connect(m_buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(&page, &QObject::destroyed, this, &QDialog::reject);

        auto* const wait = new QLabel(QObject::tr("The sheets are being made..."));
        wait->setAlignment(Qt::AlignCenter);
        m_content = new QStackedLayout;
        m_content->addWidget(wait);
        m_content->addWidget(m_sheets);
        auto* const layout = new QVBoxLayout(this);
        layout->addLayout(m_content, 1);
        layout->addWidget(m_buttons);
    }

    void showSheets(const QByteArray& pdf)
    {
        m_pdf.setData(pdf);
        m_pdf.open(QIODevice::ReadOnly);
        m_document.load(&m_pdf);
        m_content->setCurrentWidget(m_sheets);
        m_sheets->setFocus();
        m_print->setEnabled(true);
    }

private:
    QBuffer m_pdf;
    QPdfDocument m_document;
    QPdfView* const m_sheets;
    QDialogButtonBox* const m_buttons;
    QPushButton* m_print;
    QStackedLayout* m_content;
};

void tellProblem(const QString& reason)
{
    ShowMessageTaskDialog(QApplication::activeWindow(), reason, QObject::tr("The text was not printed"), OkButton,
                          TaskIcon::warning);
}

/// A PDF file that is there as long as somebody has it.
class SheetFile
{
public:
    /// Null when the engine made no sheets of the page, or the disk is full; the reader is told.
    static std::shared_ptr<SheetFile> make(const QByteArray& pdf, const QPageLayout& layout, const QString& source)
    {
        auto file = std::make_shared<SheetFile>();
        try {
            writeFile(file->path(), addSheetFooters(pdf, layout, source));
            return file;
        } catch (const std::exception& error) {
            tellProblem(QString::fromUtf8(error.what()));
            return nullptr;
        }
    }

    QString path() const { return m_folder.filePath("Sheets.pdf"); }

private:
    const QTemporaryDir m_folder;
};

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

/// Takes a PDF file where the reader wants it. `done` is called in any case, when the file is needed no more.
void deliver(const QPrinter& printer, const QString& path, const std::function<void()>& done)
{
    const auto end = [done](const QString& problem) {
        if (!problem.isEmpty())
            tellProblem(problem);
        done();
    };
    try {
        const QByteArray pdf = takeSheets(readFile(path), printer.pageRanges());
        if (printer.outputFormat() == QPrinter::PdfFormat) {
            writeFile(printer.outputFileName(), pdf);
            say(QObject::tr("saved"));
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

void copyToClipboard(const QString& html, const QString& text)
{
    auto* data = new QMimeData;
    data->setText(text);
    // Some programs take HTML that doesn't say otherwise for Latin.
    data->setHtml("<meta http-equiv=\"Content-Type\" content=\"text/html; charset=utf-8\">" + html);
    QGuiApplication::clipboard()->setMimeData(data);
}

void offerSelection(const QString& text)
{
    QGuiApplication::clipboard()->setText(text, QClipboard::Selection);
}

bool offersSelection()
{
    return QGuiApplication::clipboard()->ownsSelection();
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

void printView(QWebEngineView& view, const QString& title, const QString& source, const std::function<void()>& done)
{
    const QPointer<QWebEngineView> guard = &view;
    // The first page of a book has no title of its own.
    const std::shared_ptr<QPrinter> printer = choosePrinter(title.isEmpty() ? source : title);
    if (!guard)
        return;
    const bool isPrinted = PrintedPage::isPrinted(view);
    if (printer && isPrinted)
        tellProblem(QObject::tr("It is still being made ready from the last time. Try again in a moment."));
    if (!printer || isPrinted) {
        if (done && guard)
            done();
        return;
    }
    const QPageLayout layout = printer->pageLayout();
    const auto page = std::make_shared<PrintedPage>(view);
    const auto end = [done, guard] {
        if (done && guard)
            done();
    };
    const auto take = [=](const QByteArray& pdf) {
        if (!page->endProgress())
            return;
        if (const auto file = SheetFile::make(pdf, layout, source))
            deliver(*printer, file->path(), [end, file, page] { end(); });
        else
            end();
    };
    page->showProgress(end);
    view.printToPdf(take, layout);
}

bool isPrinting()
{
    return PrintedPage::areThereAny();
}

bool finishPrinting()
{
    const QDeadlineTimer deadline(longestPrinting);
    while (PrintedPage::areThereAny() && !deadline.hasExpired())
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents, 50);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    return !PrintedPage::areThereAny();
}

void printPdfFile(const QString& path, const QString& title, const std::function<void()>& done)
{
    if (const std::shared_ptr<QPrinter> printer = choosePrinter(title))
        deliver(*printer, path, done);
}

void previewView(QWebEngineView& view, const QString& title, const QString& source)
{
    if (PrintedPage::isPrinted(view))
        return;
    const QPageLayout layout = makePrinter()->pageLayout();
    const QPointer<PreviewWindow> window = new PreviewWindow(view, title, source);
    window->show();
    const auto show = [=, printed = std::make_shared<PrintedPage>(view)](const QByteArray& pdf) {
        if (!window)
            return;
        try {
            window->showSheets(addSheetFooters(pdf, layout, source));
        } catch (const std::exception& error) {
            window->reject();
            tellProblem(QString::fromUtf8(error.what()));
        }
    };
    view.printToPdf(show, layout);
}

} // namespace lm
