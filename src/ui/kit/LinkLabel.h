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
