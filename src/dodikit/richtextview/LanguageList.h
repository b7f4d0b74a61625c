#pragma once

#include <QComboBox>

#include <optional>
#include <span>

/// Languages by their names, of which one is chosen.
class CLanguageList : public QComboBox
{
    Q_OBJECT
public:
    using QComboBox::QComboBox;
    void LoadList(std::span<const quint16> languages);
    quint16 GetCurSelLanguage() const; ///< 0 when none is selected
    void SetCurSelLanguage(quint16 language);
    bool IsLanguageInList(quint16 language) const { return findData(language) >= 0; }
};

/// Nothing when the user doesn't choose.
std::optional<quint16> SelectLanguage(std::span<const quint16> languages, quint16 selected, QWidget* parent);
