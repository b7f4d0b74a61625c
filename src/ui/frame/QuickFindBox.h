#pragma once

#include <QComboBox>

namespace lm
{

class Commands;

/// Where the user types what to go to: a passage, a word or a day, whichever the active window is about. The list
/// keeps what was found.
class QuickFindBox : public QComboBox
{
    Q_OBJECT

public:
    /// Enters the command that brings the keys here.
    explicit QuickFindBox(Commands& commands);

    void find();
};

} // namespace lm
