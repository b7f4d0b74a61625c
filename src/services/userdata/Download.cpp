#include "userdata/Download.h"

namespace
{

QString explain(const QNetworkReply& reply)
{
    switch (reply.error()) {
    case QNetworkReply::OperationCanceledError:
    case QNetworkReply::TimeoutError:
        return CLMDownload::tr("The server takes too long to answer.");
    case QNetworkReply::HostNotFoundError:
        return CLMDownload::tr("There is no such site, or no connection to the internet.");
    case QNetworkReply::ConnectionRefusedError:
        return CLMDownload::tr("The server doesn't accept connections. It may be down for the moment.");
    case QNetworkReply::RemoteHostClosedError:
        return CLMDownload::tr("The connection broke off. Please try again.");
    case QNetworkReply::SslHandshakeFailedError:
        return CLMDownload::tr("The site can't prove that it is the one that it claims to be: its certificate is not "
                               "valid.");
    case QNetworkReply::TooManyRedirectsError:
        return CLMDownload::tr("The site sends visitors round in circles.");
    case QNetworkReply::ContentNotFoundError:
        return CLMDownload::tr("The server has no such file.");
    case QNetworkReply::ProtocolUnknownError:
        return CLMDownload::tr("The site leads to an address that is none of the web.");
    case QNetworkReply::UnknownContentError:
        return CLMDownload::tr("What the server sends is damaged.");
    default:
        return reply.errorString();
    }
}

/// The system's own words for it are none.
QString tooLittleRoom()
{
    return CLMDownload::tr("It can't be stored. The disk may be full.");
}

} // namespace

CLMDownload::CLMDownload(DownloadLimits limits)
    : m_limits(limits)
{
    m_network.setTransferTimeout(int(limits.silence.count()));
    m_clock.setSingleShot(true);
    connect(&m_clock, &QTimer::timeout, this, [this] { end(tr("The server takes too long to answer.")); });
}

void CLMDownload::Stop::operator()(QNetworkReply* reply) const
{
    reply->disconnect();
    reply->abort();
    reply->deleteLater();
}

bool CLMDownload::CanStart(const QUrl& url)
{
    return url.isValid() && (url.scheme() == QLatin1String("http") || url.scheme() == QLatin1String("https"));
}

void CLMDownload::Start(const QUrl& url, const QString& file)
{
    Abort();
    if (!CanStart(url))
        return end(tr("%1 is no address of the web.").arg(url.toDisplayString()));
    if (!file.isEmpty()) {
        m_file = std::make_unique<QSaveFile>(file);
        if (!m_file->open(QIODevice::WriteOnly))
            return end(m_file->errorString());
    }
    m_clock.start(m_limits.whole);
    QNetworkRequest request(url);
    if (m_file) // else the length that the server tells may be that of something smaller
        request.setRawHeader("Accept-Encoding", "identity");
    m_reply.reset(m_network.get(request));
    connect(m_reply.get(), &QNetworkReply::readyRead, this, &CLMDownload::receive);
    connect(m_reply.get(), &QNetworkReply::finished, this, &CLMDownload::finish);
    connect(m_reply.get(), &QNetworkReply::downloadProgress, this, [this](qint64 received, qint64 total) {
        emit progress(total > 0 ? 100.F * float(received) / float(total) : 0.F);
    });
}

void CLMDownload::Abort()
{
    m_clock.stop();
    m_reply.reset();
    m_file.reset();
    m_bytes.clear();
    m_received = 0;
}

void CLMDownload::finish()
{
    receive();
    if (!m_reply) // it was too long, or the disk is full
        return;
    const qint64 length = m_reply->header(QNetworkRequest::ContentLengthHeader).toLongLong();
    if (m_reply->error() != QNetworkReply::NoError)
        end(explain(*m_reply));
    else if (m_file && m_received < length)
        end(tr("The connection broke off. Please try again."));
    else
        end({});
}

void CLMDownload::receive()
{
    const QByteArray bytes = m_reply->isOpen() ? m_reply->readAll() : QByteArray();
    m_received += bytes.size();
    if (m_received > m_limits.bytes)
        end(tr("The server sends more than there should be."));
    else if (!m_file)
        m_bytes += bytes;
    else if (m_file->write(bytes) != bytes.size() || !m_file->flush())
        end(tooLittleRoom());
}

void CLMDownload::end(const QString& problem)
{
    const QByteArray bytes = problem.isEmpty() ? std::exchange(m_bytes, {}) : QByteArray();
    const bool isStored = !m_file || !problem.isEmpty() || m_file->commit();
    const QString reason = isStored ? problem : tooLittleRoom();
    Abort();
    emit finished(bytes, reason);
}
