#pragma once

#include <QLocalServer>
#include <QLocalSocket>
#include <QPointer>

#include <functional>
#include <memory>

namespace lm
{
class FolderLock;
}

/// There is one running program for the user's data. Whoever starts it again hands over what was asked for, and ends.
class CSingleInstance : public QObject
{
    Q_OBJECT

public:
    CSingleInstance();
    ~CSingleInstance() override;

    /// True when this is the running program now, or GetProblem() tells why it can't be. False when there is one
    /// already, which has taken the arguments then. `data` is the user's data folder. Needs no event loop and no
    /// display.
    bool Create(const QString& data, const QStringList& arguments);
    /// The user's data is open in a program that can't be reached. Two would overwrite each other's notes.
    const QString& GetProblem() const { return m_problem; }
    /// Takes what other starts hand over, from the next turn of the event loop on. Until then they wait, and whenever
    /// `isReady` says no. If the program ends meanwhile, one of them is the running one.
    void Listen(std::function<bool()> isReady);

signals:
    void secondInstance(const QStringList& arguments);

private:
    void receive();
    void take(const QPointer<QLocalSocket>& socket, const QStringList& arguments);

    QString m_problem;
    QString m_address; ///< the file in the user's data that tells where the running program listens
    std::unique_ptr<lm::FolderLock> m_lock;
    std::unique_ptr<lm::FolderLock> m_place; ///< where its socket lies
    QLocalServer m_server;
    std::function<bool()> m_isReady;
};
