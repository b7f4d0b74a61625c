#pragma once

#include "base/XmlData.h"
#include "kit/VistaDialog.h"
#include "searchui/Transliteration.h"

class CLMKeyboardInput;
class QComboBox;
class QLineEdit;
namespace lm
{
class KeyButton;
class ProblemLine;
} // namespace lm

/// Greek and Hebrew letters for a field, by clicking their keys or by typing Latin letters that stand for them. The
/// keys leave the focus where it is.
class CLMKeyboardDialog_ : public CLMDialogPanel
{
    Q_OBJECT

public:
    explicit CLMKeyboardDialog_(CLMKeyboardInput& input, QWidget* parent = nullptr);

    /// For now, whatever the reader chose last.
    void SetScript(lm::Script script);

private:
    lm::Script GetScript() const;
    QWidget* MakeKeys();
    QWidget* MakeBottomRow();
    void ShowStates();
    void ShowKeys();
    void Type(const QString& text);
    void BeginWord();

    CLMKeyboardInput& m_input;
    CLMXMLData m_file;
    QComboBox* m_layout;
    QComboBox* m_state;
    lm::ProblemLine* m_problem;
    std::vector<lm::KeyButton*> m_keys;
    QLineEdit* m_latin;
    QString m_typed; ///< what has been sent of it
};
