#pragma once

#include "base/Progress.h"
#include "locations/Ids.h"
#include "migration/EarlierData.h"
#include "migration/ImportReport.h"

#include <QThread>

namespace lm
{

/// Brings over what another data folder holds, while the program goes on. Made and started on the window thread, where
/// its signals come, too; it deletes itself when all is done.
class Import : public QThread, private ILMProgressHandler
{
    Q_OBJECT

public:
    /// Files that have no name stay behind.
    explicit Import(EarlierData source);
    ~Import() override;

    /// It ends with the book that is being copied.
    void stop() { requestInterruption(); }

signals:
    void progress(int percent, const QString& text);
    /// The windows show what came.
    void done(const lm::ImportReport& report);

private:
    void run() override;
    void finish();
    void leaveOldPlaces();
    void OnStart() override {}
    void OnFinish() override {}
    bool OnProgress(float percentage, const QString& text) override;

    const EarlierData m_source;
    std::map<std::int32_t, std::int32_t> m_numbers; ///< see findBookNumbers()
    std::vector<BookId> m_left;                     ///< see leaveOldPlaces()
    ImportReport m_report;
};

} // namespace lm
