#pragma once

#include "app/RemoteObject.h"

#include <QDBusServiceWatcher>
#include <QPointer>
#include <QThread>
#include <QTimer>

#include <deque>
#include <memory>
#include <mutex>

/// The running program, as other programs of the desktop session reach it: the service "lanternist.LMServer" with the
/// objects of "lanternist.lmserver.xml". Whoever calls one holds the program, until he releases it or leaves the bus.
///
/// Nobody hinders the reader by asking much: calls wait outside of the window's thread, a few of each caller, and are
/// answered one by one. Between two of them the window takes what the reader does.
class CLMServer : public QObject
{
    Q_OBJECT

public:
    static constexpr char serviceName[] = "lanternist.LMServer";

    CLMServer();
    ~CLMServer() override;

    /// False without a session bus; the program then runs on its own.
    bool Register(QDBusConnection bus);
    /// Whoever calls later starts another program.
    void Unregister();
    bool HasClients() const;

    /// An object for this caller alone; the answer is its path. It ends with its caller, or when he has taken many.
    QVariant give(const lm::RemoteCall& call, std::unique_ptr<lm::RemoteObject> object);
    /// The call's first argument is the X11 number of the window that the dialog belongs to. It keeps nobody from
    /// reading on, and closes with its caller. `done` answers the call.
    void show(const lm::RemoteCall& call, std::unique_ptr<QDialog> dialog, std::function<void(int result)> done);

    /// Any thread may call it. False when the caller has too many calls waiting.
    bool enqueue(const lm::RemoteCall& call);
    void release(const QString& caller);
    /// Before the services end that its objects use.
    void End();

signals:
    void runRequested();
    /// The last one has gone.
    void released();

private:
    struct Client {
        std::deque<std::pair<QString, std::unique_ptr<lm::RemoteObject>>> objects = {};
        QPointer<QDialog> dialog = {};
    };

    void hold(const QString& caller);
    void answerNext();
    void answer(const lm::RemoteCall& call);
    void answerProperties(lm::RemoteObject& object, const lm::RemoteCall& call) const;
    lm::RemoteObject* find(const QString& path);

    QDBusServiceWatcher m_watcher;
    std::map<QString, Client> m_clients;
    std::map<QString, std::unique_ptr<lm::RemoteObject>> m_objects; ///< those that everybody shares
    mutable std::mutex m_callsMutex;
    std::deque<lm::RemoteCall> m_calls;
    QTimer m_turn;
    int m_lastNumber = 0;
    std::unique_ptr<QObject> m_door; ///< lives in the thread
    QThread m_thread;
};
