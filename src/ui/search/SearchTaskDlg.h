#pragma once

#include "kit/VistaDialog.h"

class QCheckBox;
class QComboBox;
class QLineEdit;

/// The quick search of the task panel: it looks in the book of the active window at once.
class CLMSearchTaskDlg : public CLMDialogPanel
{
    Q_OBJECT

public:
    explicit CLMSearchTaskDlg(QWidget* parent = nullptr);

private:
    void Search();

    QLineEdit* m_query;
    QComboBox* m_type;
    QCheckBox* m_matchCase;
};
