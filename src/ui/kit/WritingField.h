#pragma once

#include <QKeyEvent>
#include <QMouseEvent>
#include <QTextCursor>
#include <QTextDocument>

namespace lm
{

/// A QTextEdit or QPlainTextEdit in which "Undo" takes back some words, and not all that was written in one go: the
/// first letter typed after it would make that final.
template <class Edit>
class WritingField : public Edit
{
public:
    using Edit::Edit;

protected:
    void keyPressEvent(QKeyEvent* event) override
    {
        if (event->keyCombination() == (Qt::CTRL | Qt::Key_Y)) // as in notes, whatever the desktop's key is
            return this->redo();
        constexpr int lettersToUndo = 40;
        m_typed += int(event->text().size());
        const bool isNewText = m_last != this->document() && !event->text().isEmpty();
        if (!isNewText && (m_typed < lettersToUndo || event->text() != u" "))
            return Edit::keyPressEvent(event);
        m_last = this->document();
        m_typed = 0;
        QTextCursor step = this->textCursor();
        step.beginEditBlock();
        Edit::keyPressEvent(event);
        step.endEditBlock();
    }

    /// Who clicks below his words writes on at their end, and may draw upwards from there.
    void mousePressEvent(QMouseEvent* event) override
    {
        Edit::mousePressEvent(event);
        if (isBelowWords(*event))
            this->moveCursor(QTextCursor::End);
    }

    /// However often he clicks there: the second click would mark a word, and the third one the last paragraph.
    void mouseDoubleClickEvent(QMouseEvent* event) override
    {
        if (!isBelowWords(*event))
            Edit::mouseDoubleClickEvent(event);
    }

private:
    bool isBelowWords(const QMouseEvent& event)
    {
        QTextCursor end(this->document());
        end.movePosition(QTextCursor::End);
        return event.button() == Qt::LeftButton && !(event.modifiers() & Qt::ShiftModifier) &&
               event.position().y() > this->cursorRect(end).bottom();
    }

    int m_typed = 0;
    const QTextDocument* m_last = nullptr; ///< in which one wrote; what is typed into another is a step of its own
};

} // namespace lm
