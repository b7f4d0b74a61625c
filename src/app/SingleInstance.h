#pragma once

#include <QLocalServer>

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

    /// True when this is the running program now. False when there is one already, which has taken the arguments then.
    /// `data` is the user's data folder. Needs no event loop and no display.
    bool Create(const QString& data, const QStringList& arguments);
    /// Takes what other starts hand over, from the next turn of the event loop on. Until then they wait.
    void Listen();

signals:
    void secondInstance(const QStringList& arguments);

private:
    void receive();

    QString m_socket;
    std::unique_ptr<lm::FolderLock> m_lock;
    QLocalServer m_server;
};
