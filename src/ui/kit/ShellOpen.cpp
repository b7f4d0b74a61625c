#include "kit/ShellOpen.h"

#include <QDeadlineTimer>
#include <QDesktopServices>
#include <QFileInfo>
#include <QMimeDatabase>
#include <QProcess>
#include <QStandardPaths>
#include <QUrl>

#include <algorithm>
#include <optional>

#include <unistd.h>

namespace
{

constexpr const char* outsideSchemes[] = {"http", "https", "ftp", "mailto"};

/// Kinds of files that run, and so do those derived from them (scripts of all languages among them).
constexpr const char* runningTypes[] = {
    "application/x-executable",
    "application/x-sharedlib",
    "application/x-desktop",
    "application/vnd.appimage",
    // Compatibility layers and run-time systems start these.
    "application/x-ms-dos-executable",
    "application/x-msdownload",
    "application/vnd.microsoft.portable-executable",
    "application/x-msi",
    "application/x-bat",
    "application/x-java-archive",
    "application/java-archive",
};

bool isProgram(const QMimeType& type)
{
    return std::any_of(std::begin(runningTypes), std::end(runningTypes),
                       [&](const char* running) { return type.inherits(QLatin1String(running)); });
}

bool isSafeDocument(const QFileInfo& file)
{
    // What a file claims by its name and what it is by its content can both be what the desktop goes by.
    const QMimeDatabase types;
    const QMimeType type = types.mimeTypeForFile(file);
    if (isProgram(type) || isProgram(types.mimeTypeForFile(file, QMimeDatabase::MatchContent)))
        return false;
    // On some drives every file may run, so documents of a known kind still open.
    const bool isPlain = type.isDefault() || type.inherits(QStringLiteral("text/plain"));
    return !(file.isExecutable() && isPlain);
}

/// Qt starts the same program of the desktop's, but doesn't hear its answer.
bool open(const QUrl& url, std::function<void()> refused)
{
    constexpr int moment = 10000; // later, it is the opened program that has failed
    const QString opener = refused ? QStandardPaths::findExecutable(QStringLiteral("xdg-open")) : QString();
    if (opener.isEmpty())
        return QDesktopServices::openUrl(url);
    auto* const process = new QProcess; // what it opens stays when this program ends
    process->setChildProcessModifier([] { ::setsid(); });
    process->setStandardInputFile(QProcess::nullDevice());
    process->setStandardOutputFile(QProcess::nullDevice());
    process->setStandardErrorFile(QProcess::nullDevice());
    QObject::connect(process, &QProcess::finished, process,
                     [process, refused = std::move(refused), soon = QDeadlineTimer(moment)](int problem) {
                         process->deleteLater();
                         if (problem && !soon.hasExpired())
                             refused();
                     });
    process->start(opener, {url.toString(QUrl::FullyEncoded)});
    return process->waitForStarted();
}

} // namespace

bool ShellOpen(const QString& pathOrUrl, std::function<void()> refused)
{
    QUrl url(pathOrUrl);
    if (std::find(std::begin(outsideSchemes), std::end(outsideSchemes), url.scheme()) != std::end(outsideSchemes))
        return open(url, std::move(refused));

    const QFileInfo link(url.isLocalFile() ? url.toLocalFile() : pathOrUrl);
    // The name decides too, so it is the file behind the link that is checked and opened.
    const QFileInfo file(link.canonicalFilePath());
    if (!file.exists() || (!file.isDir() && !(file.isFile() && isSafeDocument(file))))
        return false;
    return open(QUrl::fromLocalFile(file.filePath()), std::move(refused));
}

bool HasWebBrowser()
{
    if (qEnvironmentVariableIsSet("BROWSER") ||
        !QStandardPaths::findExecutable(QStringLiteral("x-www-browser")).isEmpty())
        return true;
    // Asked until it is known: those who install one start the program again.
    static std::optional<bool> answer;
    if (!answer) {
        QProcess settings;
        settings.start(QStringLiteral("xdg-settings"), {"get", "default-web-browser"});
        if (!settings.waitForFinished(1000) && settings.state() != QProcess::NotRunning)
            return false; // A busy computer: the program can show the page itself.
        // A desktop that can't be asked has its own ways.
        answer = settings.error() == QProcess::FailedToStart || !settings.readAllStandardOutput().trimmed().isEmpty();
    }
    return *answer;
}
