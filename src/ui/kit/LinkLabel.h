#pragma once

#include <QFocusEvent>
#include <QLabel>

namespace lm
{

/// Who comes by Tab is at its first link at once.
class LinkLabel : public QLabel
{
public:
    using QLabel::QLabel;

protected:
    void focusInEvent(QFocusEvent* event) override
    {
        QLabel::focusInEvent(event);
        if (event->reason() == Qt::TabFocusReason || event->reason() == Qt::BacktabFocusReason)
            focusNextPrevChild(event->reason() == Qt::TabFocusReason);
    }

    /// Backwards, the toolkit finds a link with which the text begins again and again.
    bool focusNextPrevChild(bool next) override
    {
        const int link = selectionStart();
        const bool isDone = QLabel::focusNextPrevChild(next);
        const bool isSame = !next && link >= 0 && hasFocus() && selectionStart() == link;
        return isSame ? QFrame::focusNextPrevChild(next) : isDone;
    }

    /// Links take the colour of the theme with the text.
    void changeEvent(QEvent* event) override
    {
        QLabel::changeEvent(event);
        if (event->type() != QEvent::PaletteChange)
            return;
        const QString shown = text();
        clear();
        setText(shown);
    }
};

} // namespace lm
