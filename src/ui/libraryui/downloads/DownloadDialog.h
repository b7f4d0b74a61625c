#pragma once

#include "kit/VistaDialog.h"
#include "userdata/Download.h"

class QProgressBar;

struct CLMDownloadRequest {
    QUrl url;
    QString file; ///< takes the bytes once all are there
    QString name; ///< as the user knows it
};

struct CLMDownloadResult {
    enum State { completed, canceled, failed, notStarted };

    State state = notStarted;
    QString file = {}; ///< empty unless it is completed
    QString name;
    QString problem = {}; ///< a sentence for the user about why it failed
};

/// Fetches files one after the other. It closes when the last one has ended, or with Cancel, which leaves no part of
/// the current file behind.
class CLMMultiDownloadDlg : public CLMVistaDialog
{
    Q_OBJECT

public:
    CLMMultiDownloadDlg(QWidget* parent, const QString& title, std::vector<CLMDownloadRequest> requests);

    /// One for each request, in their order.
    const std::vector<CLMDownloadResult>& GetResults() const { return m_results; }

    void reject() override;

private:
    void AddBar(const QString& text, QProgressBar* bar);
    void StartNext();
    void OnProgress(float percentage);
    void OnFinish(const QString& problem);

    const std::vector<CLMDownloadRequest> m_requests;
    std::vector<CLMDownloadResult> m_results;
    std::size_t m_current = 0;
    CLMDownload m_download;
    QProgressBar* m_currentBar;
    QProgressBar* m_totalBar;
};

/// Shows the window until all have ended.
std::vector<CLMDownloadResult> DownloadFiles(QWidget* parent, const QString& title,
                                             std::vector<CLMDownloadRequest> requests);
