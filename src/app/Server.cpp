#include "app/Server.h"

#include "app/Lanternist12.h"
#include "base/SafeFile.h"
#include "base/Version.h"
#include "frame/AboutDlg.h"

#include <QApplication>
#include <QDBusConnectionInterface>
#include <QDBusMessage>

CLMServer::CLMServer()
{
    m_clients.setWatchMode(QDBusServiceWatcher::WatchForUnregistration);
    connect(&m_clients, &QDBusServiceWatcher::serviceUnregistered, this, &CLMServer::release);
}

bool CLMServer::Register(QDBusConnection bus)
{
    if (!bus.isConnected())
        return false;
    m_clients.setConnection(bus);
    // Callers find the object as soon as the name is there. Another program that has the name keeps it until it ends.
    return bus.registerObject(QStringLiteral("/LMServer"), this, QDBusConnection::ExportScriptableSlots) &&
           bus.interface()->registerService(QLatin1String(serviceName), QDBusConnectionInterface::QueueService);
}

QString CLMServer::Version()
{
    holdCaller();
    return CLMVersion::GetVersionString();
}

QDBusObjectPath CLMServer::Application()
{
    holdCaller();
    const QString path = QStringLiteral("/Lanternist12");
    if (!m_root) {
        m_root = new CLanternist12(this);
        connection().registerObject(path, m_root, QDBusConnection::ExportScriptableProperties);
    }
    return QDBusObjectPath(path);
}

void CLMServer::About()
{
    holdCaller();
    auto* const box = new CLMAboutDlg(QApplication::activeWindow());
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->open();
}

void CLMServer::RunApplication()
{
    holdCaller();
    emit runRequested();
}

void CLMServer::Release()
{
    release(message().service());
}

void CLMServer::holdCaller()
{
    const QString client = message().service();
    if (m_clients.watchedServices().contains(client))
        return;
    m_clients.addWatchedService(client);
    // One that didn't wait for its answer may have gone before it was watched.
    if (!connection().interface()->isServiceRegistered(client))
        release(client);
}

void CLMServer::release(const QString& client)
{
    if (m_clients.removeWatchedService(client) && !HasClients())
        emit released();
}

namespace
{

/// Empty for a user without a home.
QString registrationFile()
{
    const QString chosen = qEnvironmentVariable("XDG_DATA_HOME");
    const QString home = qEnvironmentVariable("HOME");
    const QString data = !chosen.isEmpty() ? chosen : home.isEmpty() ? home : home + QStringLiteral("/.local/share");
    return data.isEmpty() ? data
                          : data + QStringLiteral("/dbus-1/services/") + QLatin1String(CLMServer::serviceName) +
                                QStringLiteral(".service");
}

/// As a shell takes it.
QString quoted(QString text)
{
    return u'\'' + text.replace(u'\'', QStringLiteral("'\\''")) + u'\'';
}

} // namespace

void lm::registerServer()
{
    const QString file = registrationFile();
    const QByteArray text =
        QStringLiteral("[D-BUS Service]\nName=%1\nExec=%2 --automation\n")
            .arg(QLatin1String(CLMServer::serviceName), quoted(QCoreApplication::applicationFilePath()))
            .toUtf8();
    QFile stored(file);
    if (file.isEmpty() || (stored.open(QIODevice::ReadOnly) && stored.readAll() == text))
        return;
    writeFile(file, text);
}

void lm::unregisterServer()
{
    const QString file = registrationFile();
    if (QFile::exists(file) && !QFile::remove(file))
        throw FileError(file, QStringLiteral("it can't be removed"));
}
