#pragma once

#include <QDBusConnection>
#include <QDBusContext>
#include <QDBusObjectPath>
#include <QDBusServiceWatcher>

class CLanternist12;

/// The running program, as other programs of the desktop session reach it: the object "/LMServer" of the service
/// "lanternist.LMServer". Whoever calls it holds it, until it releases it or leaves the bus.
class CLMServer : public QObject, protected QDBusContext
{
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "lanternist.ILMServer")

public:
    static constexpr char serviceName[] = "lanternist.LMServer";

    CLMServer();

    /// False without a session bus; the program then runs on its own.
    bool Register(QDBusConnection bus);
    bool HasClients() const { return !m_clients.watchedServices().isEmpty(); }

public slots:
    /// Shows the about box. The answer doesn't wait for its end.
    Q_SCRIPTABLE void About();
    Q_SCRIPTABLE QString Version();
    /// The automation root, a "lanternist.ILanternist12"; always the same one.
    Q_SCRIPTABLE QDBusObjectPath Application();
    /// Shows the main window.
    Q_SCRIPTABLE void RunApplication();
    Q_SCRIPTABLE void Release();

signals:
    void runRequested();
    /// The last one has gone.
    void released();

private:
    void holdCaller();
    void release(const QString& client);

    QDBusServiceWatcher m_clients;
    CLanternist12* m_root = nullptr;
};

namespace lm
{

/// Has the session bus start this program when another one calls the server and it isn't running; or no longer.
/// Throws lm::FileError.
void registerServer();
void unregisterServer();

} // namespace lm
