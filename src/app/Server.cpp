/*
 * Takes D-Bus calls in a thread of its own and answers them one at a time in the window's thread.
 * The door puts each call into a queue under a mutex; a timer without delay takes out one per
 * round of the event loop, makes its caller a client and passes the call to the object at its
 * path. Objects are either shared by path or belong to one client, together with at most one
 * dialog. A client goes when it calls Release or leaves the bus, and its objects and dialog go
 * with it. Only the queue is shared between the threads; clients and objects belong to the
 * window's thread.
 */
#include "app/Server.h"

#include "app/Lanternist12.h"
#include "app/RemoteInterfaces.h"
#include "base/Version.h"
#include "frame/AboutDlg.h"

#include <QApplication>
#include <QDBusConnectionInterface>
#include <QDBusMetaType>
#include <QDBusVirtualObject>
#include <QWindow>

using namespace lm;

namespace
{

/// More than any program needs at once.
constexpr int maximumCalls = 50;
// For each client; give() drops its oldest object to make room for another.
constexpr std::size_t maximumObjects = 50;

constexpr char introspection[] = "org.freedesktop.DBus.Introspectable";
constexpr char propertyAccess[] = "org.freedesktop.DBus.Properties";

/// The object "/LMServer".
class ServerObject : public RemoteObject
{
public:
    explicit ServerObject(CLMServer& server)
        : RemoteObject(QStringLiteral("lanternist.ILMServer"))
    {
        addMethod(QStringLiteral("About"), [this](const RemoteCall&) {
            showAbout();
            return QVariantList();
        });
        addMethod(QStringLiteral("Version"),
                  [](const RemoteCall&) { return QVariantList{CLMVersion::GetVersionString()}; });
        addMethod(QStringLiteral("Application"), [](const RemoteCall&) {
            return QVariantList{QVariant::fromValue(QDBusObjectPath(QLatin1String(applicationPath)))};
        });
        addMethod(QStringLiteral("RunApplication"), [&server](const RemoteCall&) {
            emit server.runRequested();
            return QVariantList();
        });
        // Answers before it lets the caller go, because release() may emit released() when this
        // was the last client.
        addLateMethod(QStringLiteral("Release"), [&server](const RemoteCall& call) {
            call.answer();
            server.release(call.caller());
        });
    }

private:
    void showAbout()
    {
        // Closing deletes the dialog and clears the pointer. A second call while it is open brings
        // no second dialog.
        if (!m_about) {
            m_about = new CLMAboutDlg(QApplication::activeWindow());
            m_about->setAttribute(Qt::WA_DeleteOnClose);
        }
        // Returns at once, so the caller gets its answer while the dialog is still open.
        m_about->open();
    }

    QPointer<CLMAboutDlg> m_about;
};

/// Takes every call to the program's objects.
class Door : public QDBusVirtualObject
{
public:
    explicit Door(CLMServer& server)
        : m_server(server)
    {
    }

    bool handleMessage(const QDBusMessage& message, const QDBusConnection& connection) override
    {
        // Left to the D-Bus library: a mere ping takes no place in the queue and makes nobody a
        // client.
        if (message.interface() == QLatin1String("org.freedesktop.DBus.Peer"))
            return false;
        const RemoteCall call(message, connection);
        if (!m_server.enqueue(call))
            call.refuse({QDBusError::LimitsExceeded, "Wait for the answers to your earlier calls."});
        // Refused calls count as handled too, since they have had their reply. For the others it
        // comes later, from answerNext().
        return true;
    }
    /// That is a call like any other.
    QString introspect(const QString&) const override { return {}; }

private:
    CLMServer& m_server;
};

/// A message box on top of it must end first: it lives on the stack of whoever shows it.
void endDialog(const QPointer<QDialog>& dialog)
{
    if (!dialog)
        return;
    // Includes boxes within boxes, as the search goes through all descendants.
    const QList<QDialog*> inner = dialog->findChildren<QDialog*>();
    if (inner.empty()) {
        dialog->reject();
        return;
    }
    for (QDialog* const box : inner)
        box->reject();
    // A rejected box only leaves the stack once its own event loop has returned, so the dialog is
    // looked at again later. The copied pointer is null if it has gone by then.
    QTimer::singleShot(100, qApp, [dialog] { endDialog(dialog); });
}

/// So that the desktop keeps the dialog on top of the caller's window.
void attach(QDialog& dialog, WId window)
{
    if (!window || QGuiApplication::platformName() != QLatin1String("xcb"))
        return;
    // Creates the native window; before that, windowHandle() may be null.
    dialog.winId();
    // The wrapper for the foreign window has no other owner here, so it goes when the dialog is
    // destroyed.
    if (QWindow* const owner = QWindow::fromWinId(window)) {
        dialog.windowHandle()->setTransientParent(owner);
        QObject::connect(&dialog, &QObject::destroyed, owner, &QObject::deleteLater);
    }
}

/// The types that the method takes; null when the object has no such method.
QString typesOf(const RemoteObject& object, const QDBusMessage& message)
{
    // D-Bus lets a caller leave out the interface; then the object's own one is meant.
    if (!message.interface().isEmpty() && message.interface() != object.interfaceName)
        return {};
    return remoteInterfaces()[object.interfaceName].methods.value(message.member());
}

// Without an object, the text still lists the children of the path, so that tools can walk down
// through it.
QString describe(const QString& path, const RemoteObject* object)
{
    QString text = QStringLiteral("<!DOCTYPE node PUBLIC \"-//freedesktop//DTD D-BUS Object Introspection 1.0//EN\"\n"
                                  "\"http://www.freedesktop.org/standards/dbus/1.0/introspect.dtd\">\n<node>\n");
    if (object)
        text += QStringLiteral("  ") + remoteInterfaces()[object->interfaceName].description + u'\n';
    for (const QString& child : remoteChildren(path))
        text += QStringLiteral("  <node name=\"%1\"/>\n").arg(child);
    return text + QStringLiteral("</node>\n");
}

} // namespace

CLMServer::CLMServer()
{
    m_watcher.setWatchMode(QDBusServiceWatcher::WatchForUnregistration);
    connect(&m_watcher, &QDBusServiceWatcher::serviceUnregistered, this, &CLMServer::release);
    // One shot without delay gives one call per round of the event loop. answerNext() starts it
    // again while calls are waiting.
    m_turn.setSingleShot(true);
    m_turn.setInterval(0);
    connect(&m_turn, &QTimer::timeout, this, &CLMServer::answerNext);
}

CLMServer::~CLMServer()
{
    // The thread must have ended before the members go: a running QThread can't be destroyed, and
    // the door lives in it.
    m_thread.quit();
    m_thread.wait();
}

bool CLMServer::Register(QDBusConnection bus)
{
    if (!bus.isConnected())
        return false;
    m_watcher.setConnection(bus);
    // Once there is a door, a further call only asks for the name again.
    if (!m_door) {
        m_objects[QLatin1String(serverPath)] = std::make_unique<ServerObject>(*this);
        auto door = std::make_unique<Door>(*this);
        // SubPath covers everything below these paths, so what give() hands out needs no
        // registration of its own.
        for (const char* const path : {serverPath, applicationPath})
            bus.registerVirtualObject(QLatin1String(path), door.get(), QDBusConnection::SubPath);
        door->moveToThread(&m_thread);
        m_door = std::move(door);
        m_thread.start();
    }
    // Callers find the objects as soon as the name is there. Another program that has the name keeps it until it ends.
    return bus.interface()->registerService(QLatin1String(serviceName), QDBusConnectionInterface::QueueService);
}

void CLMServer::Unregister()
{
    // Only the name goes. The door stays, and clients can still reach their objects.
    if (m_watcher.connection().isConnected())
        m_watcher.connection().interface()->unregisterService(QLatin1String(serviceName));
}

bool CLMServer::HasClients() const
{
    const std::lock_guard lock(m_callsMutex);
    // A waiting call counts as well, because its caller becomes a client only when its turn comes.
    return !m_clients.empty() || !m_calls.empty();
}

void CLMServer::End()
{
    // Deleted at once, as endDialog() may need further rounds of the event loop.
    for (auto& [caller, client] : m_clients)
        delete client.dialog;
    m_clients.clear();
    m_objects.clear();
    // Closed windows hold pages until then.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

// --- calls

bool CLMServer::enqueue(const RemoteCall& call)
{
    const std::lock_guard lock(m_callsMutex);
    // Counts only waiting calls; one whose dialog is open has left the queue. With 50 waiting, the
    // caller's next is refused.
    if (std::ranges::count(m_calls, call.caller(), &RemoteCall::caller) >= maximumCalls)
        return false;
    m_calls.push_back(call);
    // Only the step from no call to one starts the timer; answerNext() sees to the rest. A timer
    // must be started in its own thread, hence the detour.
    if (m_calls.size() == 1)
        QMetaObject::invokeMethod(&m_turn, [this] { m_turn.start(); });
    return true;
}

void CLMServer::answerNext()
{
    std::unique_lock lock(m_callsMutex);
    const RemoteCall call = m_calls.front();
    m_calls.pop_front();
    // Before the answer, which may run a dialog of its own.
    if (!m_calls.empty())
        m_turn.start();
    // Otherwise the door would wait for as long as an answer takes, and HasClients(), if called
    // meanwhile, would lock the same mutex twice.
    lock.unlock();

    hold(call.caller());
    // hold() has found that the caller is gone, so nobody would hear the answer.
    if (!m_clients.contains(call.caller()))
        return;
    // Methods refuse by throwing, which must happen before they answer. A RemoteError keeps its
    // D-Bus type; other exceptions become Failed.
    try {
        answer(call);
    } catch (const RemoteError& error) {
        call.refuse(error);
    } catch (const std::exception& error) {
        call.refuse({QDBusError::Failed, error.what()});
    }
}

void CLMServer::answer(const RemoteCall& call)
{
    const QDBusMessage& message = call.message();
    RemoteObject* const object = find(message.path());
    // Comes before the test for null, because a path without an object can be described too.
    if (message.interface() == QLatin1String(introspection))
        return call.answer({describe(message.path(), object)});
    if (!object)
        throw RemoteError(QDBusError::UnknownObject, "There is no such object, or it has ended with its caller.");
    if (message.interface() == QLatin1String(propertyAccess))
        return answerProperties(*object, call);
    const QString types = typesOf(*object, message);
    if (types.isNull())
        throw RemoteError(QDBusError::UnknownMethod, "The object has no such method.");
    // From here on, the arguments have the number and types that RemoteCall::text() and number()
    // rely on. A method described with "su" takes just that signature.
    if (types != message.signature())
        throw RemoteError(QDBusError::InvalidArgs, "The method takes other types; see \"gdbus introspect\".");
    object->call(message.member(), call);
}

void CLMServer::answerProperties(RemoteObject& object, const RemoteCall& call) const
{
    const QString method = call.message().member();
    // An unknown method gives an empty text and is refused. The signature also makes sure that the
    // arguments read below exist.
    const QString expected = QMap<QString, QString>{{"Get", "ss"}, {"Set", "ssv"}, {"GetAll", "s"}}.value(method);
    if (expected.isEmpty() || expected != call.message().signature())
        throw RemoteError(QDBusError::InvalidArgs, "Properties have the methods Get, Set and GetAll.");
    if (method == QLatin1String("GetAll")) {
        QVariantMap values;
        // Properties that can only be set are left out.
        for (const auto& [name, property] : object.properties)
            if (property.get)
                values[name] = property.get();
        return call.answer({values});
    }

    const bool isRead = method == QLatin1String("Get");
    const auto property = object.properties.find(call.text(1));
    if (property == object.properties.end())
        throw RemoteError(QDBusError::UnknownProperty, "The object has no such property.");
    const auto& [get, set] = property->second;
    if (isRead ? !get : !set)
        throw RemoteError(QDBusError::PropertyReadOnly, "The property can only be read, or only be set.");
    if (isRead)
        return call.answer({QVariant::fromValue(QDBusVariant(get()))});
    const QVariant value = call.message().arguments().at(2).value<QDBusVariant>().variant();
    // The signature "ssv" leaves the type within the variant open, so it is compared here: a "u"
    // for a property of type "i" is refused.
    if (remoteInterfaces()[object.interfaceName].properties.value(property->first) !=
        QLatin1String(QDBusMetaType::typeToSignature(value.metaType())))
        throw RemoteError(QDBusError::InvalidArgs, "The property has another type; see \"gdbus introspect\".");
    set(value);
    call.answer();
}

// --- objects

RemoteObject* CLMServer::find(const QString& path)
{
    for (const auto& [caller, client] : m_clients)
        for (const auto& [name, object] : client.objects)
            if (name == path)
                return object.get();
    // Makes an empty entry for a new path. A shared object is created on its first call and kept
    // for later ones.
    std::unique_ptr<RemoteObject>& shared = m_objects[path];
    if (!shared)
        shared = makeRemoteObject(path, *this);
    if (shared)
        return shared.get();
    // Otherwise every unknown path that somebody calls would leave an entry behind.
    m_objects.erase(path);
    return nullptr;
}

QVariant CLMServer::give(const RemoteCall& call, std::unique_ptr<RemoteObject> object)
{
    // The caller must be a client, or at() throws; answerNext() sees to that before it answers.
    auto& objects = m_clients.at(call.caller()).objects;
    if (objects.size() == maximumObjects)
        objects.pop_front();
    // The number goes up across all callers and isn't used again, so an old path can't lead to a
    // newer object.
    const QString path =
        QStringLiteral("%1/%2/%3").arg(QLatin1String(applicationPath), call.message().member()).arg(++m_lastNumber);
    objects.emplace_back(path, std::move(object));
    return QVariant::fromValue(QDBusObjectPath(path));
}

void CLMServer::show(const RemoteCall& call, std::unique_ptr<QDialog> dialog, std::function<void(int result)> done)
{
    Client& client = m_clients.at(call.caller());
    if (client.dialog)
        throw RemoteError(QDBusError::LimitsExceeded, "The dialog that you asked for before is still open.");
    // It would lie in his way and take no answer.
    if (QApplication::activeModalWidget())
        throw RemoteError(QDBusError::Failed, "The user is answering another question. Try again later.");
    // From here on the dialog is no longer owned by the pointer: the handler below deletes it
    // after `done` has read it, or End() does.
    client.dialog = dialog.release();
    client.dialog->setAttribute(Qt::WA_DeleteOnClose, false);
    // Runs outside of answerNext() and its catch, so `done` has to answer or refuse by itself.
    // When release() ends the dialog, the caller is no longer among the clients.
    connect(client.dialog, &QDialog::finished, this, [shown = client.dialog, done = std::move(done)](int result) {
        done(result);
        shown->deleteLater();
    });
    // Before the dialog is shown, so that the desktop knows its owner from the start.
    attach(*client.dialog, call.message().arguments().at(0).toUInt());
    client.dialog->show();
    client.dialog->raise();
    client.dialog->activateWindow();
}

// --- clients

void CLMServer::hold(const QString& caller)
{
    if (m_clients.contains(caller))
        return;
    // The entry comes first: without it, release() below would return early and not emit
    // released().
    m_clients[caller];
    m_watcher.addWatchedService(caller);
    // One that didn't wait for its answer may have gone before it was watched.
    if (!m_watcher.connection().interface()->isServiceRegistered(caller))
        release(caller);
}

void CLMServer::release(const QString& caller)
{
    m_watcher.removeWatchedService(caller);
    // Taken out before the dialog ends, since that runs `done`. A second release of the same
    // caller finds nothing and stops. The objects live until this method returns.
    const auto client = m_clients.extract(caller);
    if (!client)
        return;
    endDialog(client.mapped().dialog);
    // Calls may still be waiting at this point; HasClients() takes them into account.
    if (m_clients.empty())
        emit released();
}
