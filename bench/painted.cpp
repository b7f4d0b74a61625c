// Starts a program on the current X display, waits until its page is painted, and says how long that took.
//
//   painted [--save PICTURE] [--runs N] PROGRAM [ARGUMENTS]
//
// The page counts as painted from the first of two equal pictures that show text below the middle of the screen, where
// the page lies and no splash. Exits with 1 when that doesn't happen within a minute.

#include <QCommandLineParser>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QImage>
#include <QPixmap>
#include <QProcess>
#include <QScreen>

#include <cstdio>
#include <cstdlib>

namespace
{

constexpr int patience = 60'000;

QImage takePicture(const QRect& place)
{
    return QGuiApplication::primaryScreen()
        ->grabWindow(0, place.x(), place.y(), place.width(), place.height())
        .toImage();
}

/// A part of the page. To take pictures of all of it would keep the screen from the program that is measured.
QImage takePage()
{
    const QSize screen = QGuiApplication::primaryScreen()->size();
    return takePicture({screen.width() / 3, screen.height() * 2 / 3, screen.width() / 3, screen.height() / 6});
}

/// Letters are many small steps from light to dark; frames, empty panes and the ground behind a window have few.
bool showsText(const QImage& page)
{
    int steps = 0;
    for (int y = 0; y < page.height(); y += 2) {
        int before = qGray(page.pixel(0, y));
        for (int x = 1; x < page.width(); ++x) {
            const int gray = qGray(page.pixel(x, y));
            steps += std::abs(gray - before) > 60;
            before = gray;
        }
    }
    return steps > 400;
}

/// Milliseconds until the page stood, or -1.
qint64 waitForPage(QProcess& program, const QElapsedTimer& clock)
{
    qint64 painted = -1;
    QImage before;
    while (clock.elapsed() < patience) {
        const qint64 now = clock.elapsed();
        const QImage page = takePage();
        if (!showsText(page))
            painted = -1;
        else if (painted >= 0 && page == before)
            return painted;
        else
            painted = now;
        before = page;
        if (program.waitForFinished(painted < 0 ? 2 : 60))
            return -1;
    }
    return -1;
}

/// Long pages are painted in parts: the picture of the screen to keep is the one that nothing changes any more.
QImage waitForRest(QProcess& program)
{
    constexpr int rest = 500;
    QImage picture;
    QElapsedTimer clock;
    clock.start();
    for (int unchanged = 0; unchanged < rest && clock.elapsed() < patience; unchanged += 100) {
        program.waitForFinished(100);
        const QImage screen = takePicture(QGuiApplication::primaryScreen()->geometry());
        if (screen != picture)
            unchanged = 0;
        picture = screen;
    }
    return picture;
}

} // namespace

int main(int argc, char* argv[])
{
    QGuiApplication application(argc, argv);
    QCommandLineParser parser;
    parser.setOptionsAfterPositionalArgumentsMode(QCommandLineParser::ParseAsPositionalArguments);
    parser.addOptions(
        {{QStringLiteral("save"), QStringLiteral("Where to leave the picture."), QStringLiteral("file")},
         {QStringLiteral("runs"), QStringLiteral("How often."), QStringLiteral("count"), QStringLiteral("1")}});
    parser.addPositionalArgument(QStringLiteral("program"), QStringLiteral("What to start, with its arguments."));
    parser.process(application);
    const QStringList command = parser.positionalArguments();
    if (command.isEmpty())
        parser.showHelp(2);

    for (int run = parser.value(QStringLiteral("runs")).toInt(); run > 0; --run) {
        QProcess program;
        program.setProcessChannelMode(QProcess::ForwardedChannels);
        QElapsedTimer clock;
        clock.start();
        program.start(command.first(), command.mid(1));
        const qint64 painted = waitForPage(program, clock);
        const QString file = parser.value(QStringLiteral("save"));
        if (!file.isEmpty() && !waitForRest(program).save(file))
            std::fprintf(stderr, "The picture could not be written: %s\n", qPrintable(file));
        program.terminate();
        if (!program.waitForFinished(10'000))
            program.kill();
        program.waitForFinished();
        if (painted < 0) {
            std::fprintf(stderr, "No page was painted.\n");
            return 1;
        }
        std::printf("painted after %lld ms\n", static_cast<long long>(painted));
    }
    return 0;
}
