/*
 * Downloads a list of files one at a time and shows how far it has come. The constructor makes one
 * result for each request, so m_current, the index of the running request, fits both lists. When a
 * download ends, OnFinish writes its result, moves the index on and calls StartNext, until the
 * index reaches the end and the dialog accepts itself. Cancel goes through reject, which marks the
 * running request as canceled and leaves the later ones as notStarted.
 */
#include "libraryui/downloads/DownloadDialog.h"

#include <QFormLayout>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>

namespace
{

/// A book with maps and pictures may take hours on a slow line, as long as something comes.
constexpr DownloadLimits limits{
    .bytes = qint64(4) << 30, .silence = std::chrono::seconds(30), .whole = std::chrono::hours(12)};

} // namespace

CLMMultiDownloadDlg::CLMMultiDownloadDlg(QWidget* parent, const QString& title,
                                         std::vector<CLMDownloadRequest> requests)
    : CLMVistaDialog(parent)
    , m_requests(std::move(requests))
    , m_download(limits)
    , m_currentBar(new QProgressBar(this))
    , m_totalBar(new QProgressBar(this))
{
    for (const CLMDownloadRequest& request : m_requests)
        m_results.push_back({.name = request.name});
    setWindowTitle(title);
    SetMainIcon(QStringLiteral("download"));
    m_currentBar->setMinimumWidth(320);
    AddBar(tr("Current: %1%"), m_currentBar);
    m_totalBar->setVisible(m_requests.size() > 1);
    if (m_requests.size() > 1)
        AddBar(tr("Total: %1%"), m_totalBar);
    addButton(tr("Cancel"), Rejected)->setDefault(true);

    connect(&m_download, &CLMDownload::progress, this, &CLMMultiDownloadDlg::OnProgress);
    // The next one starts when this one has cleared its things away.
    connect(
        &m_download, &CLMDownload::finished, this,
        [this](const QByteArray&, const QString& problem) { OnFinish(problem); }, Qt::QueuedConnection);
    // This can start before exec() runs: the finish is queued, so OnFinish waits for the event
    // loop.
    StartNext();
}

void CLMMultiDownloadDlg::AddBar(const QString& text, QProgressBar* bar)
{
    // The text for 100 is the widest, so the width fixed below is enough for each smaller
    // percentage.
    auto* const label = new QLabel(text.arg(100));
    label->setMinimumWidth(label->sizeHint().width()); // it stays where it is
    const auto update = [label, text](int percentage) { label->setText(text.arg(percentage)); };
    connect(bar, &QProgressBar::valueChanged, label, update);
    update(0);
    bar->setTextVisible(false);
    form()->addRow(label, bar);
}

void CLMMultiDownloadDlg::StartNext()
{
    if (m_current == m_requests.size())
        return accept();
    const CLMDownloadRequest& request = m_requests[m_current];
    SetMainInstruction(tr("Downloading %1").arg(request.name));
    OnProgress(0);
    m_download.Start(request.url, request.file);
}

void CLMMultiDownloadDlg::OnProgress(float percentage)
{
    m_currentBar->setValue(int(percentage));
    // Each file counts as 100, whatever its size. With the second of four files half done this is
    // (100 * 1 + 50) / 4 = 37.5, shown as 37.
    m_totalBar->setValue(int((100.F * float(m_current) + percentage) / float(m_requests.size())));
}

void CLMMultiDownloadDlg::OnFinish(const QString& problem)
{
    // A finish that is still queued when the user cancels arrives after reject. It must neither
    // replace the canceled state nor start the next file.
    if (m_results[m_current].state == CLMDownloadResult::canceled)
        return;
    CLMDownloadResult& result = m_results[m_current];
    result.state = problem.isEmpty() ? CLMDownloadResult::completed : CLMDownloadResult::failed;
    result.problem = problem;
    if (problem.isEmpty())
        result.file = m_requests[m_current].file;
    ++m_current;
    StartNext();
}

void CLMMultiDownloadDlg::reject()
{
    m_download.Abort();
    // Once the last file has ended the index equals the size, and there is nothing left to mark.
    if (m_current < m_results.size())
        m_results[m_current].state = CLMDownloadResult::canceled;
    CLMVistaDialog::reject();
}

std::vector<CLMDownloadResult> DownloadFiles(QWidget* parent, const QString& title,
                                             std::vector<CLMDownloadRequest> requests)
{
    // With no requests the constructor would accept the dialog at once, and the exec() after it
    // would wait for an end that has already been.
    if (requests.empty())
        return {};
    CLMMultiDownloadDlg dialog(parent, title, std::move(requests));
    dialog.exec();
    return dialog.GetResults();
}
