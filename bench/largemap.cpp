// How long a map of 8,000 x 8,000 pixels takes to open, and each picture while it is zoomed and moved in a large
// window.

#include "books/maps/MapContainer.h"
#include "kit/Theme.h"
#include "views/panes/BitmapView.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QPainter>
#include <QScrollBar>

#include <cstdio>

namespace
{

// Draws a large map in memory, puts it into a bitmap view and times the pictures at several zooms,
// with the median and the worst of 25 runs. Each picture is rendered straight into an image, so it
// is finished when the call returns. The work gets the number of its run and uses it to change the
// view.
constexpr int side = 8000;
constexpr int runs = 25;

QImage makeMap()
{
    QImage map(side, side, QImage::Format_RGB32);
    map.fill(Qt::white);
    QPainter painter(&map);
    // 400 lines from the top edge to the bottom edge, all through the centre at 4000, 4000.
    for (int i = 0; i < side; i += 20)
        painter.drawLine(i, 0, side - i, side);
    return map;
}

template <class Work>
void measure(const char* text, Work work)
{
    std::vector<double> times;
    for (int run = 0; run < runs; ++run) {
        QElapsedTimer timer;
        timer.start();
        work(run);
        times.push_back(double(timer.nsecsElapsed()) / 1e6);
    }
    std::ranges::sort(times);
    std::printf("%7.1f ms, at most %7.1f ms  %s\n", times[runs / 2], times.back(), text);
}

} // namespace

int main(int argc, char** argv)
{
    const QApplication application(argc, argv);
    lm::applyTheme(lm::Theme::blue);
    CLM9MapContainer map;
    map.SetBitmap(makeMap());
    CLM9BitmapView view(map);
    view.resize(1600, 1000);
    view.show();
    QImage screen(view.size(), QImage::Format_RGB32);
    const auto paint = [&](int) { view.render(&screen); };
    view.Reset();
    measure("the whole map", paint);
    view.setZoom(0.4);
    measure("a step of the wheel, with the picture after it", [&](int run) {
        // One step and back again in turn, so that the zoom stays near 0.4 instead of running to
        // one end.
        view.zoomBy(run % 2 ? -1 : 1);
        paint(run);
    });
    for (const double zoom : {0.4, 1.0, 2.5}) {
        view.setZoom(zoom);
        std::printf("at %.1f:", zoom);
        measure("a move", [&](int run) {
            // A new place in each run, 7 pixels across and 5 down from the last, so that no
            // picture repeats the one before.
            view.horizontalScrollBar()->setValue(100 + 7 * run);
            view.verticalScrollBar()->setValue(100 + 5 * run);
            paint(run);
        });
    }
}
