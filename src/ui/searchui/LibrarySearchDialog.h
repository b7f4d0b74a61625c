#pragma once

#include "kit/VistaDialog.h"
#include "library/Library.h"

class CLMLibMan;
class QCheckBox;
class QComboBox;
namespace lm
{
class ProblemLine;
class ReportTable;
} // namespace lm

/// Finds books by their titles, opens them or shows them in the library pane.
class CLMSearchLibraryDlg : public CLMVistaDialog
{
    Q_OBJECT

public:
    CLMSearchLibraryDlg(QWidget* parent, CLMLibMan& library);

    /// Searches; the dialog stays.
    void accept() override;
    void done(int result) override;

private:
    QWidget* MakeOptions();
    void Restore();
    void Save() const;
    void ShowFound();
    void OfferSearch();
    LMLibrary::BookPtr GetSelectedBook() const;

    CLMLibMan& m_library;
    std::vector<LMLibrary::BookPtr> m_found;

    QComboBox* m_title;
    lm::ProblemLine* m_problem;
    QComboBox* m_category;
    QCheckBox* m_matchCase;
    QCheckBox* m_wholeWord;
    lm::ReportTable* m_results;
    QPushButton* m_search;
    QPushButton* m_open;
    QPushButton* m_goTo;
};
