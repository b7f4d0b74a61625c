#pragma once

#include "kit/VistaDialog.h"
#include "shell/StudyView.h"

#include <optional>

namespace lm
{
class ReportTable;
}

/// The user chooses a workspace to come back to, or removes some.
class CLMStudyOpenDlg : public CLMVistaDialog
{
    Q_OBJECT

public:
    explicit CLMStudyOpenDlg(lm::MainWindow& window);

    /// Nothing without a selection.
    const std::optional<CLMStudyView>& GetStudyView() const { return m_view; }

private:
    void FillStudyViewList();
    void ShowSelection();
    void RemoveSelected();

    lm::MainWindow& m_window;
    lm::ReportTable* m_names;
    lm::ReportTable* m_contents;
    QLabel* m_picture;
    QPushButton* m_remove;
    QPushButton* m_open = nullptr;
    std::optional<CLMStudyView> m_view;
};

namespace lm
{
/// Of all stored workspaces, the names of their entries in the user archive.
std::vector<std::string> studyViewEntries();
/// A name for one more.
std::string newStudyViewEntry();
} // namespace lm
