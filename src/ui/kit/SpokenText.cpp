#include "kit/SpokenText.h"

#include <QAccessibleWidget>
#include <QLineEdit>
#include <QTextBoundaryFinder>

#include <algorithm>

namespace
{

/// Like Qt's own, but for attributes().
class SpokenField : public QAccessibleWidget, public QAccessibleTextInterface, public QAccessibleEditableTextInterface
{
public:
    explicit SpokenField(QLineEdit* field)
        : QAccessibleWidget(field, QAccessible::EditableText)
        , m_field(*field)
    {
    }

    void* interface_cast(QAccessible::InterfaceType type) override
    {
        if (type == QAccessible::TextInterface)
            return static_cast<QAccessibleTextInterface*>(this);
        if (type == QAccessible::EditableTextInterface)
            return static_cast<QAccessibleEditableTextInterface*>(this);
        return QAccessibleWidget::interface_cast(type);
    }

    QAccessible::State state() const override
    {
        QAccessible::State state = QAccessibleWidget::state();
        state.editable = !m_field.isReadOnly();
        state.readOnly = m_field.isReadOnly();
        state.passwordEdit = m_field.echoMode() != QLineEdit::Normal;
        state.selectableText = true;
        state.supportsAutoCompletion = m_field.completer() != nullptr;
        return state;
    }

    QString text(QAccessible::Text which) const override
    {
        const QString known = which == QAccessible::Value ? m_field.displayText() : QAccessibleWidget::text(which);
        const bool isHintSeen = which == QAccessible::Description && known.isEmpty() && m_field.text().isEmpty();
        return isHintSeen ? m_field.placeholderText() : known;
    }
    void setText(QAccessible::Text which, const QString& text) override
    {
        if (which == QAccessible::Value)
            replaceText(0, characterCount(), text);
        else
            QAccessibleWidget::setText(which, text);
    }

    QString text(int start, int end) const override { return m_field.displayText().mid(start, end - start); }
    int characterCount() const override { return static_cast<int>(m_field.displayText().size()); }
    /// The whole text has the same ones: none.
    QString attributes(int, int* start, int* end) const override
    {
        *start = 0;
        *end = characterCount();
        return {};
    }

    int cursorPosition() const override { return m_field.cursorPosition(); }
    void setCursorPosition(int place) override { m_field.setCursorPosition(place); }
    int selectionCount() const override { return m_field.hasSelectedText() ? 1 : 0; }
    void selection(int index, int* start, int* end) const override
    {
        const bool isThere = index == 0 && m_field.hasSelectedText();
        *start = isThere ? m_field.selectionStart() : 0;
        *end = isThere ? m_field.selectionEnd() : 0;
    }
    void setSelection(int, int start, int end) override { m_field.setSelection(start, end - start); }
    void addSelection(int start, int end) override { setSelection(0, start, end); }
    void removeSelection(int) override { m_field.deselect(); }

    QRect characterRect(int place) const override
    {
        const auto widthOf = [this](int count) { return m_field.fontMetrics().horizontalAdvance(text(0, count)); };
        const QRect all = rect();
        return {all.left() + widthOf(place), all.top(), widthOf(place + 1) - widthOf(place), all.height()};
    }
    int offsetAtPoint(const QPoint& point) const override
    {
        return m_field.cursorPositionAt(m_field.mapFromGlobal(point));
    }
    void scrollToSubstring(int start, int end) override
    {
        setCursorPosition(end);
        setCursorPosition(start);
    }

    void insertText(int place, const QString& text) override { replaceText(place, place, text); }
    void deleteText(int start, int end) override { replaceText(start, end, {}); }
    void replaceText(int start, int end, const QString& text) override
    {
        if (!m_field.isReadOnly())
            m_field.setText(m_field.text().replace(start, end - start, text));
    }

private:
    QLineEdit& m_field;
};

QAccessibleInterface* makeField(const QString& type, QObject* object)
{
    const bool isField =
        type == QLatin1String("QLineEdit") && object->objectName() != QLatin1String("qt_spinbox_lineedit");
    return isField ? new SpokenField(static_cast<QLineEdit*>(object)) : nullptr;
}

} // namespace

void lm::correctSpokenTexts()
{
    QAccessible::installFactory(makeField);
}

/// Stands in for Qt's own in the whole program, pages included.
QString QAccessibleTextInterface::textAtOffset(int offset, QAccessible::TextBoundaryType type, int* start,
                                               int* end) const
{
    const QString all = text(0, characterCount());
    const int size = static_cast<int>(all.size());
    const int at = offset == -1 ? size : offset;
    *start = *end = -1;
    if (all.isEmpty() || at < 0 || at > size || (at == size && type == QAccessible::CharBoundary))
        return {};
    if (type == QAccessible::NoBoundary) {
        *start = 0;
        *end = size;
    } else if (type == QAccessible::LineBoundary || type == QAccessible::ParagraphBoundary) {
        const qsizetype next = all.indexOf(u'\n', at);
        *start = at ? static_cast<int>(all.lastIndexOf(u'\n', at - 1)) + 1 : 0;
        *end = next < 0 ? size : static_cast<int>(next) + 1;
        // In pages the look of a letter ends where it begins, and readers say a line to the end of the last look.
        int look = 0;
        int lookEnd = 0;
        attributes(*start, &look, &lookEnd);
        if (look == lookEnd)
            return all.mid(*start, (next < 0 ? size : next) - *start) + QLatin1String(next < 0 ? " " : " \n");
    } else {
        using Finder = QTextBoundaryFinder;
        Finder finder(type == QAccessible::WordBoundary       ? Finder::Word
                      : type == QAccessible::SentenceBoundary ? Finder::Sentence
                                                              : Finder::Grapheme,
                      all);
        const auto isEdge = [&finder](int place) {
            finder.setPosition(place);
            return finder.boundaryReasons().testAnyFlags(Finder::StartOfItem | Finder::EndOfItem);
        };
        for (*start = at; *start > 0 && !isEdge(*start);)
            --*start;
        for (*end = std::min(at + 1, size); *end < size && !isEdge(*end);)
            ++*end;
    }
    return all.mid(*start, *end - *start);
}
