#include "app/SingleInstance.h"

#include "base/SafeFile.h"
#include "volinstall/BookWorkshop.h"

#include <QCryptographicHash>
#include <QDataStream>
#include <QDeadlineTimer>
#include <QStandardPaths>
#include <QSysInfo>
#include <QThread>
#include <QTimer>

#include <cerrno>

#include <unistd.h>

namespace
{

// A program that takes no arguments for so long hangs.
constexpr int patience = 20'000;
/// One that is starting removes within this time what a killed one left.
constexpr int removal = 500;
constexpr int nextTry = 10;
/// Within this time a program hears that its window was closed before it was started again.
constexpr int moment = 50;
constexpr auto format = QDataStream::Qt_6_0;

/// The data may lie on a disk that holds no sockets, such as a memory stick.
QString socketFolder(const QString& data)
{
    const QByteArray name = QCryptographicHash::hash(QDir(data).canonicalPath().toUtf8(), QCryptographicHash::Md5);
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + QStringLiteral("/lanternist-") +
           QString::fromLatin1(name.toHex().first(12));
}

const QString socketName = QStringLiteral("/socket");

/// Who works on his computer from afar has another one than at home. Empty for a start that needs none.
QByteArray findScreen()
{
    QByteArray screen = qgetenv("DISPLAY");
    if (screen.endsWith(".0"))
        screen.chop(2); // it means the same
    return screen;
}

/// Where the running program listens; empty until it does.
struct Address {
    QString socket;
    QByteArray computer; ///< since it was switched on
    QByteArray screen;

    explicit Address(const QString& file)
    {
        try {
            const QList<QByteArray> lines = lm::readFile(file).split('\n');
            socket = QString::fromUtf8(lines.front());
            computer = lines.value(1);
            screen = lines.value(2);
        } catch (const lm::FileError&) {
            // Nobody listens, or the disk was too full for the file. Then the place is the usual one.
            socket = socketFolder(QFileInfo(file).path()) + socketName;
            computer = QSysInfo::bootUniqueId();
        }
    }

    /// On another computer, on a screen that the user doesn't see from here, or another user's.
    bool isOutOfReach() const
    {
        const QByteArray here = findScreen();
        return !socket.isEmpty() &&
               (computer != QSysInfo::bootUniqueId() || (!screen.isEmpty() && !here.isEmpty() && screen != here) ||
                (::access(QFile::encodeName(socket), F_OK) != 0 && errno == EACCES));
    }
};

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

CSingleInstance::~CSingleInstance()
{
    if (m_place)
        QFile::remove(m_address);
}

bool CSingleInstance::Create(const QString& data, const QStringList& arguments)
{
    m_address = data + QStringLiteral("/running");
    const QDeadlineTimer deadline(patience);
    while (!deadline.hasExpired()) {
        m_lock = std::make_unique<lm::FolderLock>(data, lm::FolderLock::Patience::giveUp);
        if (!m_lock->isTaken()) {
            QFile::remove(m_address); // of a program that was killed
            return true;
        }
        const Address running(m_address);
        if (!running.isOutOfReach() && handOver(running.socket, arguments, deadline))
            return false;
        if (running.isOutOfReach() && deadline.remainingTime() < patience - removal)
            break;
        // The other one is still starting, or ending.
        QThread::msleep(nextTry);
    }
    m_problem =
        QStringLiteral("Lanternist has your notes open already, perhaps on another computer or another screen, and "
                       "doesn't answer. End it there, then start it again.\n\n%1")
            .arg(QDir::toNativeSeparators(data));
    return true;
}

void CSingleInstance::Listen(std::function<bool()> isReady)
{
    m_isReady = std::move(isReady);
    if (!m_lock || !m_lock->isHeld() || m_server.isListening())
        return;
    const QString folder = socketFolder(QFileInfo(m_address).path());
    QDir().mkpath(folder);
    m_place = std::make_unique<lm::FolderLock>(folder, lm::FolderLock::Patience::giveUp);
    // The system takes 107 letters for the name of a socket, however deep its folder lies. All programs of the user
    // know this name, whatever folder is theirs.
    const QString socket =
        QStringLiteral("/proc/%1/fd/%2").arg(QCoreApplication::applicationPid()).arg(m_place->handle()) + socketName;
    // One that was killed leaves its socket behind.
    QLocalServer::removeServer(socket);
    try {
        if (m_server.listen(socket))
            lm::writeFile(m_address, socket.toUtf8() + '\n' + QSysInfo::bootUniqueId() + '\n' + findScreen());
    } catch (const lm::FileError&) {
        // Later starts look in the usual place.
    }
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
            // Whoever hears of it may ask the user something, and the socket doesn't live as long as that takes.
            QTimer::singleShot(moment, this, [this, it = QPointer(socket), arguments] { take(it, arguments); });
        });
    }
}

void CSingleInstance::take(const QPointer<QLocalSocket>& socket, const QStringList& arguments)
{
    if (!socket)
        return; // the other one has given up
    if (!m_isReady()) {
        QTimer::singleShot(nextTry, this, [=, this] { take(socket, arguments); });
        return;
    }
    socket->write("!");
    socket->flush();
    emit secondInstance(arguments);
}
