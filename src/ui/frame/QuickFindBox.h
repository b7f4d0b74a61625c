#pragma once

#include <QComboBox>

namespace lm
{

/// Where the user types what to go to: a passage, a word or a day, whichever the active window is about. The list
/// keeps what was found.
class QuickFindBox : public QComboBox
{
    Q_OBJECT

public:
    explicit QuickFindBox(QWidget* parent = nullptr);

    void find();
};

} // namespace lm
