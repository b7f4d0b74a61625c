#include "app/SingleInstance.h"

#include "volinstall/BookWorkshop.h"

#include <QCryptographicHash>
#include <QDataStream>
#include <QDeadlineTimer>
#include <QLocalSocket>
#include <QStandardPaths>
#include <QThread>

namespace
{

// A program that takes no arguments for so long hangs; the user gets a window all the same.
constexpr int patience = 20'000;
constexpr int nextTry = 10;
constexpr auto format = QDataStream::Qt_6_0;

/// Where the programs of one user meet who use the same data.
QString meetingPlace(const QString& data)
{
    const QByteArray name = QCryptographicHash::hash(QDir(data).canonicalPath().toUtf8(), QCryptographicHash::Md5);
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + QStringLiteral("/lanternist-") +
           QString::fromLatin1(name.toHex().first(12));
}

bool handOver(const QString& path, const QStringList& arguments, const QDeadlineTimer& deadline)
{
    QLocalSocket socket;
    socket.connectToServer(path);
    if (!socket.waitForConnected(static_cast<int>(deadline.remainingTime())))
        return false;
    QByteArray message;
    QDataStream stream(&message, QIODevice::WriteOnly);
    stream.setVersion(format);
    stream << arguments;
    socket.write(message);
    // The other one answers once it has everything.
    return socket.waitForReadyRead(static_cast<int>(deadline.remainingTime()));
}

} // namespace

CSingleInstance::CSingleInstance()
{
    connect(&m_server, &QLocalServer::newConnection, this, &CSingleInstance::receive);
}

CSingleInstance::~CSingleInstance() = default;

bool CSingleInstance::Create(const QString& data, const QStringList& arguments)
{
    const QString folder = meetingPlace(data);
    QDir().mkpath(folder);
    const QDeadlineTimer deadline(patience);
    while (!deadline.hasExpired()) {
        m_lock = std::make_unique<lm::FolderLock>(folder, lm::FolderLock::Patience::giveUp);
        const bool isThereAPlaceToMeet = m_lock->handle() >= 0;
        // The system takes 107 letters for the name of a socket, however deep its folder lies.
        m_socket = QStringLiteral("/proc/self/fd/%1/socket").arg(m_lock->handle());
        if (m_lock->isHeld() || !isThereAPlaceToMeet)
            return true;
        if (handOver(m_socket, arguments, deadline))
            return false;
        // The other one is still starting, or ending.
        QThread::msleep(nextTry);
    }
    return true;
}

void CSingleInstance::Listen()
{
    if (!m_lock || !m_lock->isHeld())
        return;
    // One that was killed leaves its socket behind.
    QLocalServer::removeServer(m_socket);
    m_server.listen(m_socket);
}

void CSingleInstance::receive()
{
    while (QLocalSocket* const socket = m_server.nextPendingConnection()) {
        connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
        connect(socket, &QLocalSocket::readyRead, this, [this, socket] {
            QDataStream stream(socket);
            stream.setVersion(format);
            stream.startTransaction();
            QStringList arguments;
            stream >> arguments;
            if (!stream.commitTransaction())
                return;
            socket->write("!");
            socket->flush();
            // Whoever hears of it may ask the user something, and the socket doesn't live as long as that takes.
            QMetaObject::invokeMethod(
                this, [this, arguments] { emit secondInstance(arguments); }, Qt::QueuedConnection);
        });
    }
}
