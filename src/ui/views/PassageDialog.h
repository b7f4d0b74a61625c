#pragma once

#include "core/Settings.h"
#include "kit/VistaDialog.h"
#include "locations/Versification.h"
#include "views/Passages.h"

class QComboBox;
class QLineEdit;
class QListWidget;

namespace lm
{

class ProblemLine;

/// Asks which passages to copy, to send or to put into a text, from which Bibles and in which format. It stays open
/// until the references name verses that there are. The Bibles that the user ticks stay in the settings.
class PassageDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    enum class Purpose { copy, send, paste };

    /// References are read as in that translation, or else in any.
    PassageDialog(QWidget* parent, Purpose purpose, const CLMBookMap& map, std::string translation,
                  const QString& references);

    /// What the references name, after OK.
    const std::vector<BCVRange>& passages() const { return m_passages; }
    CLMPassagePages::Action action() const;
    PassageSource source() const;

    void accept() override;

private:
    void listBibles();
    LMBookSelect::BookList tickedBibles() const;
    QString references() const;
    QString findUnreadable() const;
    bool readReferences();

    const CLMBookMap& m_map;
    std::string m_translation;
    std::vector<BCVRange> m_passages;
    QLineEdit* m_references;
    ProblemLine* m_referenceProblem;
    QComboBox* m_source;
    QListWidget* m_bibles;
    ProblemLine* m_bibleProblem;
    QComboBox* m_action;
};

} // namespace lm
