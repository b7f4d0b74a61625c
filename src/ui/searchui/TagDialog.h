#pragma once

#include "kit/VistaDialog.h"

class QButtonGroup;
class QStackedWidget;
namespace lm
{
struct MorphFeature;
}

/// Puts the tag of a Greek form together: the kind of word, then its features, as many as the reader cares for.
class CLMTagDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    explicit CLMTagDialog(QWidget* parent);

    /// Such as "VPA" for any aorist participle.
    QString GetTag() const;

private:
    QWidget* MakeClasses();
    QWidget* MakePanel(std::size_t kind);
    QWidget* MakeFeature(const lm::MorphFeature& feature, std::size_t kind);
    void ShowTag();

    QButtonGroup* m_class;
    QStackedWidget* m_panels;
    std::vector<std::vector<QButtonGroup*>> m_features; ///< of each class; a button's id is its letter
};
