#include "kit/ShellOpen.h"

#include <QDesktopServices>
#include <QFileInfo>
#include <QMimeDatabase>
#include <QProcess>
#include <QStandardPaths>
#include <QUrl>

#include <algorithm>
#include <optional>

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

} // namespace

bool ShellOpen(const QString& pathOrUrl)
{
    QUrl url(pathOrUrl);
    if (std::find(std::begin(outsideSchemes), std::end(outsideSchemes), url.scheme()) != std::end(outsideSchemes))
        return QDesktopServices::openUrl(url);

    const QFileInfo link(url.isLocalFile() ? url.toLocalFile() : pathOrUrl);
    // The name decides too, so it is the file behind the link that is checked and opened.
    const QFileInfo file(link.canonicalFilePath());
    if (!file.exists() || (!file.isDir() && !(file.isFile() && isSafeDocument(file))))
        return false;
    return QDesktopServices::openUrl(QUrl::fromLocalFile(file.filePath()));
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
