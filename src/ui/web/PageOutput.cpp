#include "web/PageOutput.h"

#include <QApplication>
#include <QClipboard>
#include <QDeadlineTimer>
#include <QDialogButtonBox>
#include <QMimeData>
#include <QPageSetupDialog>
#include <QPointer>
#include <QPrintDialog>
#include <QPrinter>
#include <QProcess>
#include <QRegularExpression>
#include <QShortcut>
#include <QTemporaryDir>
#include <QVBoxLayout>
#include <QWebEngineSettings>
#include <QWebEngineView>

#include <set>

namespace lm
{

namespace
{

/// The engine draws a sheet of paper as one picture: finer ones need hundreds of megabytes.
constexpr int paperResolution = 300;
constexpr int paperMargin = 15; ///< in millimetres
/// That the end of the program waits for, in milliseconds.
constexpr int longestPrinting = 5000;

/// As the user set it up; until then as the system has it.
std::optional<QPageLayout> paper;

std::shared_ptr<QPrinter> makePrinter(QString title = {})
{
    auto printer = std::make_shared<QPrinter>(QPrinter::HighResolution);
    printer->setResolution(paperResolution);
    // The dialog makes a file's name of it, and takes what stands behind a full stop for an ending.
    static const QRegularExpression noName(QStringLiteral("[\\\\/:*?\"<>|.]+"));
    printer->setDocName(title.replace(noName, QStringLiteral(" ")).simplified());
    if (paper)
        printer->setPageLayout(*paper);
    else
        printer->setPageMargins(QMarginsF() + paperMargin, QPageLayout::Millimeter);
    return printer;
}

/// The engine ends the program when a page goes that it is printing. With one of these the page stays, whatever becomes
/// of its view.
class PrintedPage
{
public:
    explicit PrintedPage(QWebEngineView& view, std::shared_ptr<QPrinter> printer = {})
        : m_view(&view)
        , m_page(view.page())
        , m_printer(std::move(printer))
    {
        m_page->setParent(nullptr);
        s_pages.insert(m_page);
    }

    ~PrintedPage()
    {
        s_pages.erase(m_page);
        if (m_view)
            m_page->setParent(m_view);
        else
            m_page->deleteLater();
    }

    PrintedPage(const PrintedPage&) = delete;
    PrintedPage& operator=(const PrintedPage&) = delete;

    bool hasView() const { return m_view; }
    static bool areThereAny() { return !s_pages.empty(); }
    /// The engine forgets whoever wants a page printed that it is printing already.
    static bool isPrinted(const QWebEngineView& view) { return s_pages.contains(view.page()); }

private:
    static inline std::set<QWebEnginePage*> s_pages;
    const QPointer<QWebEngineView> m_view;
    QWebEnginePage* const m_page;
    const std::shared_ptr<QPrinter> m_printer;
};

/// The engine's own view of PDF files, with buttons below.
class PreviewWindow : public QDialog
{
public:
    PreviewWindow(QWebEngineView& page, const QString& title, const QString& file)
        : QDialog(page.window())
    {
        setAttribute(Qt::WA_DeleteOnClose);
        setWindowTitle(QObject::tr("Print Preview"));
        resize(page.window()->size());

        auto* const sheets = new QWebEngineView;
        sheets->settings()->setAttribute(QWebEngineSettings::PluginsEnabled, true);
        QUrl address = QUrl::fromLocalFile(file);
        address.setFragment("toolbar=0&navpanes=0&view=Fit"); // sheets only
        sheets->load(address);
        sheets->setContextMenuPolicy(Qt::NoContextMenu);
        new QShortcut(Qt::Key_Escape, this, [this] { reject(); }); // the sheets would keep the key to themselves

        auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Close);
        buttons->addButton(QObject::tr("Print..."), QDialogButtonBox::AcceptRole);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        connect(buttons, &QDialogButtonBox::accepted, &page, [&page, title] { printView(page, title); });
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);

        auto* const layout = new QVBoxLayout(this);
        layout->addWidget(sheets, 1);
        layout->addWidget(buttons);
    }
};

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
    if (QPageSetupDialog(printer.get(), window).exec() == QDialog::Accepted)
        paper = printer->pageLayout();
}

void printView(QWebEngineView& view, const QString& title, const std::function<void(bool)>& done)
{
    const std::shared_ptr<QPrinter> printer = makePrinter(title);
    const QPointer<QWebEngineView> guard = &view;
    const bool isChosen = QPrintDialog(printer.get(), QApplication::activeWindow()).exec() == QDialog::Accepted;
    if (!guard)
        return;
    const auto finish = [done](const PrintedPage& page, bool isPrinted) {
        if (done && page.hasView())
            done(isPrinted);
    };
    if (!isChosen || PrintedPage::isPrinted(view)) {
        if (done)
            done(false);
    } else if (printer->outputFormat() == QPrinter::PdfFormat) {
        // The engine's own files hold text, not pictures of it.
        QObject::connect(
            view.page(), &QWebEnginePage::pdfPrintingFinished, view.page(),
            [finish, page = std::make_shared<PrintedPage>(view)](const QString&, bool isWritten) {
                finish(*page, isWritten);
            },
            Qt::SingleShotConnection);
        view.printToPdf(printer->outputFileName(), printer->pageLayout(), printer->pageRanges());
    } else {
        // Without its view nobody hears when the page is printed, so that it stays until the program ends.
        auto* const page = new PrintedPage(view, printer);
        QObject::connect(
            &view, &QWebEngineView::printFinished, &view,
            [finish, page](bool isPrinted) {
                finish(*page, isPrinted);
                delete page;
            },
            Qt::SingleShotConnection);
        view.print(printer.get());
    }
}

bool finishPrinting()
{
    const QDeadlineTimer deadline(longestPrinting);
    while (PrintedPage::areThereAny() && !deadline.hasExpired())
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents, 50);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    return !PrintedPage::areThereAny();
}

void printPdfFile(const QString& path, const std::function<void(bool)>& done)
{
    QPrinter printer;
    if (QPrintDialog(&printer, QApplication::activeWindow()).exec() != QDialog::Accepted)
        return;
    if (printer.outputFormat() == QPrinter::PdfFormat) {
        // The dialog has asked whether the file there may go.
        const QString copy = printer.outputFileName();
        return done(copy == path || ((!QFile::exists(copy) || QFile::remove(copy)) && QFile::copy(path, copy)));
    }
    QStringList arguments{"-d", printer.printerName(), "-n", QString::number(printer.copyCount())};
    if (!printer.pageRanges().isEmpty())
        arguments << "-P" << printer.pageRanges().toString();
    auto* const queue = new QProcess(qApp);
    QObject::connect(queue, &QProcess::finished, queue, [queue, done](int code, QProcess::ExitStatus status) {
        queue->deleteLater();
        done(code == 0 && status == QProcess::NormalExit);
    });
    QObject::connect(queue, &QProcess::errorOccurred, queue, [queue, done](QProcess::ProcessError error) {
        if (error != QProcess::FailedToStart) // else it has finished, too
            return;
        queue->deleteLater();
        done(false);
    });
    queue->start("lp", arguments << "--" << path);
}

void previewView(QWebEngineView& view, const QString& title)
{
    if (PrintedPage::isPrinted(view))
        return;
    const auto printed = std::make_shared<PrintedPage>(view);
    const auto showSheets = [page = QPointer(&view), title, printed](const QByteArray& pdf) {
        const auto folder = std::make_shared<QTemporaryDir>();
        QFile file(folder->filePath(QObject::tr("Print Preview") + ".pdf"));
        if (!page || pdf.isEmpty() || !file.open(QIODevice::WriteOnly) || file.write(pdf) != pdf.size())
            return;
        file.close();
        auto* const window = new PreviewWindow(*page, title, file.fileName());
        QObject::connect(window, &QObject::destroyed, [folder] {});
        window->show();
    };
    view.printToPdf(showSheets, makePrinter()->pageLayout());
}

} // namespace lm
