#pragma once

#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QTimer>

#include <chrono>
#include <memory>

namespace lm
{

struct DownloadLimits {
    qint64 bytes = 16 << 20;
    std::chrono::milliseconds silence = std::chrono::seconds(20); ///< without a single byte
    std::chrono::milliseconds whole = std::chrono::minutes(2);
};

/// Fetches one text of the web at a time, within bounds of size and time.
class FeedDownload : public QObject
{
    Q_OBJECT

public:
    explicit FeedDownload(DownloadLimits limits = {});

    /// Forgets a download that is still running.
    void start(const QUrl& url);

signals:
    /// Either the whole text, or a sentence for the user about what went wrong.
    void finished(const QByteArray& text, const QString& problem);

private:
    struct Stop {
        void operator()(QNetworkReply* reply) const;
    };

    static QString tooSlow();
    void receive();
    void finish();
    void end(const QString& problem);

    const DownloadLimits m_limits;
    QNetworkAccessManager m_network;
    std::unique_ptr<QNetworkReply, Stop> m_reply;
    QTimer m_clock;
    QByteArray m_text;
};

} // namespace lm
