#pragma once

#include "kit/ReportTable.h"

class CLMHistoryManager;
struct CLMHistoryEvent;

/// Where the user has been, to go there again.
class CLMHistoryPane : public lm::ReportTable
{
    Q_OBJECT

public:
    explicit CLMHistoryPane(CLMHistoryManager& history);

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void AddEventRow(const CLMHistoryEvent& event);
    void Refill();
    void OpenEntry();

    CLMHistoryManager& m_history;
};
