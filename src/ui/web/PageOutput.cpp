#include "web/PageOutput.h"

#include "base/SafeFile.h"
#include "kit/ProgressWnd.h"
#include "kit/ScreenReader.h"
#include "kit/Theme.h"
#include "web/Printer.h"
#include "web/SheetFooters.h"

#include <QApplication>
#include <QBuffer>
#include <QClipboard>
#include <QDeadlineTimer>
#include <QDialogButtonBox>
#include <QLabel>
#include <QMimeData>
#include <QPdfDocument>
#include <QPdfView>
#include <QPointer>
#include <QPrinter>
#include <QPushButton>
#include <QShortcut>
#include <QStackedLayout>
#include <QTemporaryDir>
#include <QTimer>
#include <QVBoxLayout>
#include <QWebEngineView>

#include <set>

namespace lm
{

namespace
{

/// That the end of the program waits for, in milliseconds.
constexpr int longestPrinting = 5000;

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
    PreviewWindow(QWebEngineView& page, const QString& title, const QString& source, const LayOut& layOut)
        : QDialog(page.window())
        , m_page(page.page())
        , m_printed(std::make_shared<PrintedPage>(page))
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
                [&page, title, source, layOut] { printView(page, title, source, layOut); });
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

    /// Null when the page has none.
    static PreviewWindow* find(const QWebEngineView& view)
    {
        for (QObject* const child : view.window()->children())
            if (auto* const window = dynamic_cast<PreviewWindow*>(child);
                window && window->m_page == view.page() && window->isVisible())
                return window;
        return nullptr;
    }

    /// The page is ready. Until then it's free again when this window closes.
    std::shared_ptr<PrintedPage> beginSheets() { return std::move(m_printed); }

    void showSheets(const QByteArray& pdf)
    {
        m_pdf.setData(pdf);
        m_pdf.open(QIODevice::ReadOnly);
        m_document.load(&m_pdf);
        const int count = m_document.pageCount();
        m_sheets->setAccessibleName(count == 1 ? QObject::tr("1 sheet") : QObject::tr("%1 sheets").arg(count));
        m_content->setCurrentWidget(m_sheets);
        m_sheets->setFocus();
        m_print->setEnabled(true);
    }

private:
    const QWebEnginePage* const m_page;
    std::shared_ptr<PrintedPage> m_printed;
    QBuffer m_pdf;
    QPdfDocument m_document;
    QPdfView* const m_sheets;
    QDialogButtonBox* const m_buttons;
    QPushButton* m_print;
    QStackedLayout* m_content;
};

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
            tellUnprinted(QString::fromUtf8(error.what()));
            return nullptr;
        }
    }

    QString path() const { return m_folder.filePath("Sheets.pdf"); }

private:
    const QTemporaryDir m_folder;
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

static QDeadlineTimer& copyToCome()
{
    static QDeadlineTimer patience;
    return patience;
}

void awaitCopy()
{
    constexpr int patience = 5000; // nothing may be chosen there
    static const auto end = QObject::connect(QGuiApplication::clipboard(), &QClipboard::dataChanged,
                                             [] { copyToCome() = QDeadlineTimer(); });
    copyToCome().setRemainingTime(patience);
}

bool isCopyAwaited()
{
    return !copyToCome().hasExpired();
}

void offerSelection(const QString& text)
{
    QGuiApplication::clipboard()->setText(text, QClipboard::Selection);
}

bool offersSelection()
{
    return QGuiApplication::clipboard()->ownsSelection();
}

void printView(QWebEngineView& view, const QString& title, const QString& source, const LayOut& layOut,
               const std::function<void()>& done)
{
    const QPointer<QWebEngineView> guard = &view;
    // The first page of a book has no title of its own.
    const std::shared_ptr<QPrinter> printer = choosePrinter(title.isEmpty() ? source : title);
    if (!guard)
        return;
    const bool isPrinted = PrintedPage::isPrinted(view);
    if (printer && isPrinted)
        tellUnprinted(QObject::tr("It is still being made ready from the last time. Try again in a moment."));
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
        if (guard && guard->isAncestorOf(QApplication::focusWidget()))
            sayTextOfPage(*guard); // the engine didn't tell while it was printing, and they would read another window
        if (const auto file = SheetFile::make(pdf, layout, source))
            printFile(*printer, file->path(), [end, file, page] { end(); });
        else
            end();
    };
    page->showProgress(end);
    layOut([&view, take, layout] { view.printToPdf(take, layout); });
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

void previewView(QWebEngineView& view, const QString& title, const QString& source, const LayOut& layOut)
{
    if (PrintedPage::isPrinted(view))
        return;
    if (PreviewWindow* const old = PreviewWindow::find(view))
        old->close(); // the text may have changed since
    const QPageLayout layout = makePrinter()->pageLayout();
    const QPointer<PreviewWindow> window = new PreviewWindow(view, title, source, layOut);
    window->show();
    layOut([=, &view] {
        if (!window)
            return;
        const auto show = [=, printed = window->beginSheets()](const QByteArray& pdf) {
            if (!window)
                return;
            try {
                window->showSheets(addSheetFooters(pdf, layout, source));
            } catch (const std::exception& error) {
                window->reject();
                tellUnprinted(QString::fromUtf8(error.what()));
            }
        };
        view.printToPdf(show, layout);
    });
}

} // namespace lm
