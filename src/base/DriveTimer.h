#pragma once

#include <QFutureWatcher>
#include <QTimer>

namespace lm
{

/// For what the program does with the user's files by itself: `due` comes once their drives have answered.
class DriveTimer : public QTimer
{
    Q_OBJECT

public:
    explicit DriveTimer(QObject* parent = nullptr);

    /// Asked for beside the folders that are followed.
    void SetFiles(const QStringList& files) { m_files = files; }

signals:
    void due();

private:
    void ask();

    QStringList m_files;
    QFutureWatcher<void> m_answer;
};

} // namespace lm
