#pragma once

#include "kit/VistaDialog.h"
#include "migration/EarlierData.h"
#include "migration/ImportReport.h"

#include <QPointer>

class QCheckBox;
class QComboBox;
class QLabel;
class QProgressBar;
class QPushButton;
namespace lm
{
class Import;
class ProblemLine;
} // namespace lm

/// Chooses another data folder of this program, and what to bring over from it; then shows how far that has come. The
/// program goes on meanwhile.
class CLMImportDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    enum Part { books = 1, notes = 2, answers = 4, settings = 8 };

    /// With these parts ticked, as far as the folder has them.
    CLMImportDialog(QWidget* parent, int parts);

    /// Of earlier installations; the first one is chosen.
    void SetFolders(const std::vector<QString>& folders);

    void accept() override;
    void reject() override;

private:
    void browse(bool forFolder);
    /// What to do while no place is named.
    QString askForPlace() const;
    void look();

    struct Choice {
        QCheckBox* box;
        QString lm::EarlierData::*file;
        bool isWanted;
    };

    const int m_parts;
    lm::EarlierData m_source;
    QWidget* m_form;
    QComboBox* m_place;
    lm::ProblemLine* m_problem;
    std::vector<Choice> m_choices;
    QLabel* m_step;
    QProgressBar* m_bar;
    QPushButton* m_start;
    QPointer<lm::Import> m_import;
};

/// What came of all imports, the last one first.
class CLMImportSummary : public CLMVistaDialog
{
public:
    explicit CLMImportSummary(QWidget* parent, const std::vector<lm::ImportReport>& reports = lm::readImportLog());
};
