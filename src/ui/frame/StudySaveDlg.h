#pragma once

#include "kit/VistaDialog.h"
#include "shell/StudyView.h"

class QLineEdit;

/// The user gives the open windows a name, by which they come back.
class CLMStudySaveDlg : public CLMVistaDialog
{
    Q_OBJECT

public:
    explicit CLMStudySaveDlg(lm::MainWindow& window);

    /// Captured, but not stored.
    const CLMStudyView& GetStudyView() const { return m_view; }

    void accept() override;

private:
    lm::MainWindow& m_window;
    QLineEdit* m_name;
    CLMStudyView m_view;
};
