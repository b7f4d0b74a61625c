// How long a letter takes that the reader types at the end of a long note, or behind a photo; and how long the window
// stands still when he types on.

#include "books/BookCache.h"
#include "pages/PageStore.h"
#include "pages/ProtocolHandler.h"
#include "web/HtmlEditing.h"
#include "web/HtmlView.h"
#include "web/WebScheme.h"

#include <QApplication>
#include <QBuffer>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QImage>
#include <QKeyEvent>
#include <QRandomGenerator>
#include <QTimer>

#include <algorithm>
#include <cstdio>
#include <unistd.h>

// Types letters into the note editor by sending key events to a real web view, for texts of
// growing length and for a photo. Scripts run asynchronously, so this function waits for the
// answer in an event loop of its own and returns the milliseconds until then. The time of a letter
// goes from its key events to the answer to a small script sent after them. Meanwhile a fast timer
// in the same thread records the longest time in which the window handled no events.
static double run(CLMHtmlView& view, const QString& script)
{
    QEventLoop loop;
    QElapsedTimer timer;
    timer.start();
    view.page()->runJavaScript(script, [&](const QVariant&) { loop.quit(); });
    loop.exec();
    return double(timer.nsecsElapsed()) / 1e6;
}

static QString photo(int width, int height)
{
    // This format has four bytes for each pixel, which is what lets a scan line be written as an
    // array of QRgb below. The random part in the red keeps PNG from shrinking the smooth picture
    // to very little.
    QImage image(width, height, QImage::Format_RGB32);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            reinterpret_cast<QRgb*>(image.scanLine(y))[x] =
                qRgb(x * 255 / width + QRandomGenerator::global()->bounded(12), y * 255 / height, (x + y) & 63);
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    image.save(&file, "PNG");
    return "<img src=\"data:image/png;base64," + QString::fromLatin1(file.data().toBase64()) + "\">";
}

int main(int argc, char** argv)
{
    // The browser engine refuses to start as root with its sandbox on.
    if (geteuid() == 0)
        qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    // The engine accepts schemes of its own only before the application object exists.
    lm::registerWebScheme();
    const QApplication application(argc, argv);
    CLMBookFactory factory;
    CLMBookCache books(factory, [](lm::BookId) { return std::string(); });
    CLMMemBufMap store;
    CLMProtocolHandler handler(books, store);
    lm::serveWebPages(handler, store);
    {
        // The view lives in this inner block so that it is gone before the serving of pages stops
        // and before the handler and the store are destroyed.
        CLMHtmlView view;
        view.resize(900, 600);
        view.show();
        HtmlEditing editing(view);
        editing.SetDesignMode(true);
        QEventLoop loaded;
        // Connected before the page is requested, so that the signal can't be missed.
        QObject::connect(&view, &CLMHtmlView::loadFinished, &loaded, &QEventLoop::quit);
        view.Navigate("lm://internal/html_editor.htm");
        loaded.exec();
        view.setFocus();
        const QString paragraph =
            "<p>" + QString("In the beginning God created the heaven and the earth. ").repeated(9) + "</p>";
        // Twelve letters a second for two seconds.
        const auto measure = [&](const char* name, const QString& html) {
            editing.ShowText(html);
            while (run(view, "if (getTextElement().innerText.length < 3) throw 1") > 1e9)
                ;
            QEventLoop shown;
            QTimer::singleShot(3000, &shown, &QEventLoop::quit);
            shown.exec();
            // Asking for the height forces the layout to be finished, so that the first letter
            // doesn't pay for it.
            run(view, "document.body.offsetHeight");
            std::vector<double> letters;
            double longest = 0;
            QElapsedTimer sinceTick;
            sinceTick.start();
            QTimer tick;
            // The timer is due each millisecond, and its ticks come through the event loops that
            // run and the pause keep going. If something blocks the thread for 50 ms, the gap
            // between two ticks grows to at least that.
            QObject::connect(&tick, &QTimer::timeout, [&] {
                longest = std::max(longest, double(sinceTick.nsecsElapsed()) / 1e6);
                sinceTick.start();
            });
            tick.start(1);
            for (int letter = 0; letter < 24; ++letter) {
                // A web view passes its input to an inner widget, its focus proxy, so the keys
                // have to go there. It is asked for anew with each letter, as it can change.
                QWidget* const keys = view.focusProxy() ? view.focusProxy() : &view;
                QElapsedTimer timer;
                timer.start();
                for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
                    QKeyEvent key(type, Qt::Key_B, Qt::NoModifier, "b");
                    QCoreApplication::sendEvent(keys, &key);
                }
                run(view, "1");
                letters.push_back(double(timer.nsecsElapsed()) / 1e6);
                QEventLoop pause;
                // 24 pauses of 80 ms make 1.92 seconds, to which the time of the letters is added.
                // The pause itself isn't part of a letter's time.
                QTimer::singleShot(80, &pause, &QEventLoop::quit);
                pause.exec();
            }
            std::ranges::sort(letters);
            std::printf(
                "%-8s %9lld letters: one more takes %7.1f ms (the worst %7.1f), the window stands still for %7.1f ms\n",
                name, (long long)html.size(), letters[letters.size() / 2], letters.back(), longest);
            std::fflush(stdout);
        };
        // A paragraph has 9 × 55 + 7 = 502 characters, so the size counts thousands: 1,004,
        // 100,400 and 1,004,000, tags included.
        for (const int size : {1, 100, 1000})
            measure("text", paragraph.repeated(size * 2));
        measure("photo", "<p>A " + photo(4000, 3000) + " b</p>");
    }
    lm::stopServingWebPages();
}
