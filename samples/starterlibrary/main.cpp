/*
 * Makes the starter books in a folder, each on a thread of its own. main picks the books by the
 * names given with "only", and makeBook writes one and reports its size and time. Failures are
 * gathered in one flag, which is read after all threads have ended. The program returns 0 on
 * success, 1 if a book failed and 2 for wrong arguments or an unknown name.
 */
#include "starterlibrary/StarterLibrary.h"

#include <QCommandLineParser>
#include <QDir>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QtGui/QGuiApplication>

#include <atomic>
#include <cstdio>
#include <mutex>
#include <thread>

namespace
{

// Keeps the lines of different threads apart.
std::mutex output;

void say(const QString& line)
{
    const std::lock_guard lock(output);
    std::puts(qPrintable(line));
    std::fflush(stdout);
}

qint64 sizeOf(const QString& path)
{
    // A book may be a file or a folder. For a folder the files directly in it are added up,
    // without those in subfolders.
    qint64 size = QFileInfo(path).isDir() ? 0 : QFileInfo(path).size();
    for (const QFileInfo& file : QDir(path).entryInfoList(QDir::Files))
        size += file.size();
    return size;
}

bool makeBook(const lm::StarterBook& book, const QString& folder)
{
    if (!book.canBeMade()) {
        say(QString("%1: left out, its text is not here").arg(book.name));
        // A book without its text doesn't count as a failure.
        return true;
    }
    QElapsedTimer timer;
    timer.start();
    try {
        const double megabytes = sizeOf(book.write(folder)) / 1e6;
        say(QString("%1: %2 MB in %3 s")
                .arg(book.name)
                .arg(megabytes, 0, 'f', 1)
                .arg(timer.elapsed() / 1e3, 0, 'f', 1));
        return true;
    } catch (const std::exception& error) {
        // An exception that left the thread would end the whole program.
        say(QString("%1: FAILED, %2").arg(book.name, QString::fromUtf8(error.what())));
        return false;
    }
}

} // namespace

int main(int argc, char** argv)
{
    // Maps have text on them, which takes Qt's fonts, but no screen.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    // Reads the platform when it is constructed, so the variable must be set before.
    const QGuiApplication app(argc, argv);
    QCommandLineParser arguments;
    arguments.setApplicationDescription("Makes the starter library from the texts installed on this machine.");
    arguments.addHelpOption();
    arguments.addOption({"only", "Make this book and no other; may be given several times.", "NAME"});
    arguments.addPositionalArgument("FOLDER", "Where the books go.");
    arguments.process(app);
    if (arguments.positionalArguments().size() != 1)
        arguments.showHelp(2);
    const QString folder = arguments.positionalArguments().first();
    const QStringList only = arguments.values("only");

    std::atomic failed = false;
    std::vector<std::jthread> makers;
    for (const lm::StarterBook& book : lm::starterBooks())
        if (only.isEmpty() || only.contains(book.name))
            makers.emplace_back([&] { failed = failed | !makeBook(book, folder); });
    if (makers.empty()) {
        say(QString("There is no book \"%1\".").arg(only.join(u' ')));
        return 2;
    }
    makers.clear(); // waits for all
    return failed ? 1 : 0;
}
