#pragma once

#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QSaveFile>
#include <QTimer>

#include <chrono>
#include <memory>

struct DownloadLimits {
    qint64 bytes = 16 << 20;
    std::chrono::milliseconds silence = std::chrono::seconds(20); ///< without a single byte
    std::chrono::milliseconds whole = std::chrono::minutes(2);
};

/// Fetches one thing of the web at a time, within bounds of size and time. Nobody waits for it.
class CLMDownload : public QObject
{
    Q_OBJECT

public:
    explicit CLMDownload(DownloadLimits limits = {});

    /// Whether it is an address of the web.
    static bool CanStart(const QUrl& url);
    /// Forgets a download that is still running. With a file, the bytes go there and not to finished(): once all have
    /// come, they replace what it held; until then, and after any failure, it is as it was.
    void Start(const QUrl& url, const QString& file = {});
    /// It ends without a word.
    void Abort();

signals:
    /// The percentage is 0 while the server doesn't say how much there will be.
    void progress(float percentage);
    /// Either everything, or a sentence for the user about what went wrong.
    void finished(const QByteArray& bytes, const QString& problem);

private:
    struct Stop {
        void operator()(QNetworkReply* reply) const;
    };

    void receive();
    void finish();
    void end(const QString& problem);

    const DownloadLimits m_limits;
    QNetworkAccessManager m_network;
    std::unique_ptr<QNetworkReply, Stop> m_reply;
    QTimer m_clock;
    QByteArray m_bytes;
    std::unique_ptr<QSaveFile> m_file;
    qint64 m_received = 0;
};
