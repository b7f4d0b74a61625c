#pragma once

#include "kit/VistaDialog.h"
#include "words/SearchParams.h"

class QCheckBox;
class QComboBox;
class QLineEdit;
namespace lm
{
class ReadingLine;
}

/// The quick search of the task panel: it looks in the book of the active window at once.
class CLMSearchTaskDlg : public CLMDialogPanel
{
    Q_OBJECT

public:
    explicit CLMSearchTaskDlg(QWidget* parent = nullptr);

private:
    void Search();
    void ReadQuery();
    CLMSearchParams GetRequest() const;

    QLineEdit* m_query;
    lm::ReadingLine* m_reading;
    QComboBox* m_type;
    QCheckBox* m_matchCase;
};
