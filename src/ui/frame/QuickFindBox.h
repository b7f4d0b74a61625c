#pragma once

#include "kit/HistoryBox.h"
#include "words/SearchParams.h"

namespace lm
{

class Commands;

/// Where the user types what to go to: a passage, a word or a day, whichever the active window is about; or what to
/// search for in the book that it shows. The list keeps what was found.
class QuickFindBox : public HistoryBox
{
    Q_OBJECT

public:
    /// Enters the commands that bring the keys here, and the options of searches.
    explicit QuickFindBox(Commands& commands);

    void find();

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;

private:
    enum Purpose { goTo, searchBook };

    void addCommands(Commands& commands);
    void setPurpose(Purpose purpose);
    void startTyping(Purpose purpose);
    CLMSearchParams makeRequest() const;
    bool search(const QString& text) const;
    bool isPassageInBible(const QString& text) const;
    /// Tells below the box how the search would read its words.
    void showReading();

    QAction* m_purposeButton;
    bool m_isEntering = false; ///< by the mouse
    quint64 m_enteredAt = 0;
    bool m_isClickedTwice = false;
    Purpose m_purpose = goTo;
    bool m_isCaseSensitive = false;
    bool m_isByJesus = false;
};

} // namespace lm
