#include "userdata/FeedDownload.h"

namespace lm
{

FeedDownload::FeedDownload(DownloadLimits limits)
    : m_limits(limits)
{
    m_network.setTransferTimeout(int(limits.silence.count()));
    m_clock.setSingleShot(true);
    connect(&m_clock, &QTimer::timeout, this, [this] { end(tooSlow()); });
}

QString FeedDownload::tooSlow()
{
    return tr("The server takes too long to answer.");
}

void FeedDownload::Stop::operator()(QNetworkReply* reply) const
{
    reply->disconnect();
    reply->abort();
    reply->deleteLater();
}

void FeedDownload::start(const QUrl& url)
{
    m_text.clear();
    m_reply.reset();
    if (!url.isValid() || (url.scheme() != QLatin1String("http") && url.scheme() != QLatin1String("https"))) {
        end(tr("%1 is no address of the web.").arg(url.toDisplayString()));
        return;
    }
    m_clock.start(m_limits.whole);
    m_reply.reset(m_network.get(QNetworkRequest(url)));
    connect(m_reply.get(), &QNetworkReply::readyRead, this, &FeedDownload::receive);
    connect(m_reply.get(), &QNetworkReply::finished, this, &FeedDownload::finish);
}

void FeedDownload::finish()
{
    receive();
    if (!m_reply) // it was too long
        return;
    switch (m_reply->error()) {
    case QNetworkReply::NoError:
        return end({});
    case QNetworkReply::OperationCanceledError:
        return end(tooSlow());
    default:
        return end(m_reply->errorString());
    }
}

void FeedDownload::receive()
{
    m_text += m_reply->readAll();
    if (m_text.size() > m_limits.bytes)
        end(tr("The answer is too long for a feed."));
}

void FeedDownload::end(const QString& problem)
{
    m_clock.stop();
    m_reply.reset();
    const QByteArray text = problem.isEmpty() ? std::exchange(m_text, {}) : QByteArray();
    emit finished(text, problem);
}

} // namespace lm
