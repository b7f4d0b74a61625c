/*
 * Lets the session bus start this program and lets tools find its interfaces, by way of two files
 * in the user's data folder. registerServer() first asks whether the bus already reads a service
 * file installed with the program. If so, the user's own files go; otherwise each is written where
 * it is missing or differs.
 */
#include "app/Registration.h"

#include "app/Server.h"
#include "base/Resources.h"
#include "base/SafeFile.h"

#include <QCoreApplication>
#include <QDir>
#include <QStandardPaths>

namespace lm
{

namespace
{

/// Empty for a user without a home.
QString sessionFile(const char* folder, const char* ending)
{
    // XDG_DATA_HOME wins. With only HOME=/home/u, the service file is
    // /home/u/.local/share/dbus-1/services/lanternist.LMServer.service.
    const QString chosen = qEnvironmentVariable("XDG_DATA_HOME");
    const QString home = qEnvironmentVariable("HOME");
    const QString data = !chosen.isEmpty() ? chosen : home.isEmpty() ? home : home + QStringLiteral("/.local/share");
    return data.isEmpty()
               ? data
               : QStringLiteral("%1/dbus-1/%2/%3.%4")
                     .arg(data, QLatin1String(folder), QLatin1String(CLMServer::serviceName), QLatin1String(ending));
}

QString registrationFile()
{
    return sessionFile("services", "service");
}

QString interfaceFile()
{
    return sessionFile("interfaces", "xml");
}

/// As a shell takes it.
QString quoted(QString text)
{
    // A quote can't stand within quotes, so it closes them, comes escaped and opens them again:
    // it's becomes 'it'\''s'.
    return u'\'' + text.replace(u'\'', QStringLiteral("'\\''")) + u'\'';
}

/// The system starts this program already: the file that was installed with it is among those that the bus reads.
bool isRegisteredBySystem()
{
    const QString name = QStringLiteral("/dbus-1/services/%1.service").arg(QLatin1String(CLMServer::serviceName));
    const QString installed =
        QDir::cleanPath(QCoreApplication::applicationDirPath() + QStringLiteral("/../share") + name);
    // For a program in ~/.local/bin, ../share is the user's own data folder. Without the first
    // test, the file written here would pass for an installed one, and registerServer() would
    // remove it.
    return installed != registrationFile() &&
           QStandardPaths::locateAll(QStandardPaths::GenericDataLocation, name.mid(1)).contains(installed);
}

void provideFile(const QString& file, const QByteArray& text)
{
    QFile stored(file);
    if (!file.isEmpty() && !(stored.open(QIODevice::ReadOnly) && stored.readAll() == text))
        writeFile(file, text);
}

} // namespace

void registerServer()
{
    if (isRegisteredBySystem()) {
        // Those of another place would count for more.
        unregisterServer();
        return;
    }
    provideFile(registrationFile(),
                QStringLiteral("[D-BUS Service]\nName=%1\nExec=%2 --automation\n")
                    .arg(QLatin1String(CLMServer::serviceName), quoted(QCoreApplication::applicationFilePath()))
                    .toUtf8());
    provideFile(interfaceFile(), LoadResourceByName(QStringLiteral("lanternist.lmserver.xml"))->bytes());
}

void unregisterServer()
{
    // An empty path doesn't exist, so a user without a home gets no error.
    for (const QString& file : {registrationFile(), interfaceFile()})
        if (QFile::exists(file) && !QFile::remove(file))
            throw FileError(file, QStringLiteral("it can't be removed"));
}

} // namespace lm
