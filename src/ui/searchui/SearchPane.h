#pragma once

#include "kit/ReportTable.h"
#include "locations/Ids.h"

namespace lm
{
struct SearchServices;
}

/// The searches that the user has saved. From here they are opened again, or deleted.
class CLMSearchPane : public lm::ReportTable
{
    Q_OBJECT

public:
    explicit CLMSearchPane(const lm::SearchServices& services);

    /// Goes to the window that shows it, if there is one.
    void OpenSavedSearch(lm::RunKey run);
    /// Asks first.
    void DeleteSavedSearch(lm::RunKey run);

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Refill();
    std::optional<lm::RunKey> GetCurrentRun() const;

    const lm::SearchServices& m_services;
};
