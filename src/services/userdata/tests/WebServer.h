#pragma once

#include <QTcpServer>
#include <QTcpSocket>
#include <QUrl>

/// A small web server on this computer. A path without an answer is never answered.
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
    void page(const QString& path, const QByteArray& text)
    {
        raw(path, "HTTP/1.1 200 OK\r\nConnection: close\r\n\r\n" + text);
    }
    void raw(const QString& path, const QByteArray& answer) { m_answers["/" + path.toUtf8()] = answer; }

private:
    void answer(QTcpSocket* client)
    {
        const QByteArray path = client->readAll().split(' ').value(1);
        if (!m_answers.contains(path))
            return;
        client->write(m_answers.value(path));
        client->disconnectFromHost();
    }

    QHash<QByteArray, QByteArray> m_answers;
};
