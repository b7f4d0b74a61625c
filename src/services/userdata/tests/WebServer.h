#pragma once

#include <QTcpServer>
#include <QTcpSocket>
#include <QUrl>

/// A small web server on this computer, which remembers what it was asked for. A path without an answer is never
/// answered.
class WebServer : public QTcpServer
{
public:
    WebServer()
    {
        listen(QHostAddress::LocalHost);
        connect(this, &QTcpServer::newConnection, this, [this] {
            QTcpSocket* const client = nextPendingConnection();
            connect(client, &QTcpSocket::readyRead, client, [this, client] { answer(client); });
            connect(client, &QTcpSocket::disconnected, client, &QObject::deleteLater);
        });
    }

    QString address(const QString& path) const
    {
        return QStringLiteral("http://127.0.0.1:%1/%2").arg(serverPort()).arg(path);
    }
    void page(const QString& path, const QByteArray& text) { raw(path, ok + text); }
    void raw(const QString& path, const QByteArray& answer) { m_answers["/" + path.toUtf8()] = answer; }
    /// What all other paths answer.
    void anyPage(const QByteArray& text) { m_other = ok + text; }

    QByteArrayList requests; ///< the first line of each

private:
    void answer(QTcpSocket* client)
    {
        requests.append(client->readAll().split('\r').first());
        const QByteArray path = requests.last().split(' ').value(1);
        if (!m_answers.contains(path) && m_other.isEmpty())
            return;
        client->write(m_answers.value(path, m_other));
        client->disconnectFromHost();
    }

    static constexpr char ok[] = "HTTP/1.1 200 OK\r\nConnection: close\r\n\r\n";

    QHash<QByteArray, QByteArray> m_answers;
    QByteArray m_other;
};
