#pragma once

#include <QComboBox>

namespace lm
{

/// A field for any text, with a list that offers earlier ones. activated() comes for what the user chooses in the list,
/// never for a text that he types and that happens to be in it.
class HistoryBox : public QComboBox
{
    Q_OBJECT

public:
    explicit HistoryBox(QWidget* parent = nullptr);

protected:
    void keyPressEvent(QKeyEvent* event) override;
    bool eventFilter(QObject* receiver, QEvent* event) override;
};

} // namespace lm
