#pragma once

#include "kit/VistaDialog.h"
#include "userdata/PlanDatabase.h"

class CLMCheckListBox;
class CLMDateBox;
class QCheckBox;
class QComboBox;
class QLineEdit;
namespace LM
{
class CLMGlobalObjects;
}

/// How a reading plan is read: from which day on, in which Bibles, and whether in the morning and in the evening. OK
/// stores it; whoever cancels is asked about what he changed.
class CLMDrpPropertiesDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    CLMDrpPropertiesDialog(QWidget* parent, const LM::CLMGlobalObjects& services, const LMDRP::_sPlan& plan);

    /// Stays open when the plan can't be stored.
    void accept() override;
    void reject() override;

private:
    /// All that can be changed.
    struct Choices {
        QString name;
        QDate firstDay;
        int bible = 0; ///< 0 is the default one
        bool isMorningEvening = false;
        std::vector<std::int32_t> translations = {};

        friend bool operator==(const Choices&, const Choices&) = default;
    };
    Choices GetChoices() const;
    void listBibles();
    bool beginAgain(QDate firstDay);

    const LM::CLMGlobalObjects& m_services;
    LMDRP::_sPlan m_plan;
    QLineEdit* m_name;
    CLMDateBox* m_firstDay;
    QLabel* m_lastDay;
    QComboBox* m_bible;
    QCheckBox* m_isMorningEvening;
    CLMCheckListBox* m_translations;
    Choices m_before;
};
