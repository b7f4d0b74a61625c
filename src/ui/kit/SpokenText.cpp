/*
 * Answers screen readers in place of Qt for line edits, for pages of the web engine, and for
 * pieces of text in general. correctSpokenTexts() installs a factory that gives line edits a
 * SpokenField. A page gets a SpokenPage between two blank parts, made on first need by
 * getTextOfPage() and found again by its object name. The caret's line and whether one can write
 * are kept as properties of the page widget, where SpokenPage and textAtOffset() read them at each
 * question. Readers' cursor moves go back to the caller through the follow function.
 */
#include "kit/SpokenText.h"

#include "kit/ScreenReader.h"

#include <QAccessibleWidget>
#include <QApplication>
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
        // Each base lies at its own address within the object, so the cast to it has to come
        // before the pointer turns into void*.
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
        // Every echo mode but Normal counts as a password, also the one that shows letters while
        // they are typed.
        state.passwordEdit = m_field.echoMode() != QLineEdit::Normal;
        state.selectableText = true;
        state.supportsAutoCompletion = m_field.completer() != nullptr;
        return state;
    }

    QString text(QAccessible::Text which) const override
    {
        // The value is what the field displays, so a password comes out as its mask and not as its
        // letters.
        const QString known = which == QAccessible::Value ? m_field.displayText() : QAccessibleWidget::text(which);
        // The placeholder serves as description only while the field is empty and has no
        // description of its own.
        const bool isHintSeen = which == QAccessible::Description && known.isEmpty() && m_field.text().isEmpty();
        return isHintSeen ? m_field.placeholderText() : known;
    }
    void setText(QAccessible::Text which, const QString& text) override
    {
        // Goes through replaceText() with the whole range, so a read-only field keeps its text.
        if (which == QAccessible::Value)
            replaceText(0, characterCount(), text);
        else
            QAccessibleWidget::setText(which, text);
    }

    // The end is exclusive: 2 and 5 give the three letters 2, 3 and 4. A range that runs past the
    // end is cut there.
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
        // A line edit has one selection at most, so any index but 0 gets the empty range 0 to 0.
        const bool isThere = index == 0 && m_field.hasSelectedText();
        *start = isThere ? m_field.selectionStart() : 0;
        *end = isThere ? m_field.selectionEnd() : 0;
    }
    void setSelection(int, int start, int end) override { m_field.setSelection(start, end - start); }
    // With room for one selection only, adding one replaces the one before.
    void addSelection(int start, int end) override { setSelection(0, start, end); }
    void removeSelection(int) override { m_field.deselect(); }

    QRect characterRect(int place) const override
    {
        // A letter's place comes from measuring the text before it: letter 2 begins at the width
        // of two letters and is as wide as three letters less two. Measuring the beginnings, not
        // single letters, takes kerning into account.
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
        // The field scrolls to keep its caret in sight. The start comes last, so it is what stays
        // visible when the range is wider than the field, and the caret is left there.
        setCursorPosition(end);
        setCursorPosition(start);
    }

    // Inserting replaces an empty range, and deleting puts in an empty text, so both keep to the
    // check in replaceText().
    void insertText(int place, const QString& text) override { replaceText(place, place, text); }
    void deleteText(int start, int end) override { replaceText(start, end, {}); }
    void replaceText(int start, int end, const QString& text) override
    {
        // QLineEdit::setText() also changes read-only fields, hence the check. It moves the caret
        // to the end and clears selection and undo history.
        if (!m_field.isReadOnly())
            m_field.setText(m_field.text().replace(start, end - start, text));
    }

private:
    QLineEdit& m_field;
};

QAccessibleInterface* makeField(const QString& type, QObject* object)
{
    // Qt asks with the class name of the object and then with those of its base classes, so
    // classes derived from QLineEdit come here too. The field within a spin box is told by its
    // object name and left to Qt. A null answer lets Qt ask on.
    const bool isField =
        type == QLatin1String("QLineEdit") && object->objectName() != QLatin1String("qt_spinbox_lineedit");
    return isField ? new SpokenField(static_cast<QLineEdit*>(object)) : nullptr;
}

// The first is the object name by which getTextOfPage() finds the text again; the two below are
// dynamic properties of the page widget.
constexpr const char* nameOfText = "textOfPage";
constexpr const char* nameOfLine = "lineOfCaret";
constexpr const char* isWritten = "isWritten";

/// In the page that has the keys.
QString lineOfCaret()
{
    const QWidget* page = QApplication::focusWidget();
    // The nearest widget upwards that has the property wins. An empty line that was offered is
    // still a valid property, so the search ends there as well.
    while (page && !page->property(nameOfLine).isValid())
        page = page->parentWidget();
    return page ? page->property(nameOfLine).toString() : QString();
}

/// In pages the look of a letter ends where it begins.
bool isInPage(const QAccessibleTextInterface& text, int place)
{
    // Both begin at 0, so a text that sets neither counts as in a page, too. SpokenField and
    // PartOfPage report 0 to their length, which is equal only for an empty text, and
    // textAtOffset() returns before asking about that.
    int look = 0;
    int lookEnd = 0;
    text.attributes(place, &look, &lookEnd);
    return look == lookEnd;
}

/// The end of the text for an empty line: he would hear the first one, or read on there. -1 for one of another text.
int findLine(const QString& line, const QString& all)
{
    if (line == u"\n")
        return static_cast<int>(all.size());
    return line.isEmpty() ? -1 : static_cast<int>(QString(all).replace(QChar::Nbsp, u' ').indexOf(line));
}

/// Goes with its view. The engine's own parts, which are mere objects, stay as long as the page.
class PartOfView : public QObject
{
public:
    using QObject::QObject;
};

/// Readers take a part for dead that its parent doesn't know, and the engine's view knows its document only.
class PageAround : public QAccessibleObject
{
public:
    using QAccessibleObject::QAccessibleObject;
    QAccessibleInterface* parent() const override { return QAccessible::queryAccessibleInterface(object()->parent()); }
    QAccessibleInterface* child(int index) const override
    {
        // value() gives a null pointer for an index out of range, where at() would assert. The
        // index follows the order in which the parts were created.
        return QAccessible::queryAccessibleInterface(object()->children().value(index));
    }
    int childCount() const override { return static_cast<int>(object()->children().size()); }
    int indexOfChild(const QAccessibleInterface* part) const override
    {
        return static_cast<int>(object()->children().indexOf(part->object()));
    }
    QString text(QAccessible::Text) const override { return {}; }
    QAccessible::Role role() const override { return QAccessible::Client; }
    QAccessible::State state() const override { return {}; }
};

/// Text in which nothing is selected.
class PartOfPage : public QAccessibleObject, public QAccessibleTextInterface
{
public:
    using QAccessibleObject::QAccessibleObject;

    void* interface_cast(QAccessible::InterfaceType type) override
    {
        // Any other interface is refused, so readers find text here and nothing to edit or press.
        return type == QAccessible::TextInterface ? static_cast<QAccessibleTextInterface*>(this) : nullptr;
    }
    QAccessibleInterface* parent() const override { return QAccessible::queryAccessibleInterface(object()->parent()); }
    QAccessibleInterface* child(int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(const QAccessibleInterface*) const override { return -1; }
    QAccessible::Role role() const override { return QAccessible::Whitespace; }
    QAccessible::State state() const override
    {
        QAccessible::State state;
        state.invisible = true;
        return state;
    }
    QString text(QAccessible::Text) const override { return {}; }

    QString text(int start, int end) const override { return m_text.mid(start, end - start); }
    int characterCount() const override { return static_cast<int>(m_text.size()); }
    QString attributes(int, int* start, int* end) const override
    {
        *start = 0;
        *end = characterCount();
        return {};
    }
    int cursorPosition() const override { return 0; }
    void setCursorPosition(int) override {}
    int selectionCount() const override { return 0; }
    void selection(int, int* start, int* end) const override { *start = *end = 0; }
    void setSelection(int, int, int) override {}
    void addSelection(int, int) override {}
    void removeSelection(int) override {}
    QRect characterRect(int) const override { return rect(); }
    int offsetAtPoint(const QPoint&) const override { return 0; }
    void scrollToSubstring(int, int) override {}

protected:
    // One blank, not an empty text, for which textAtOffset() would leave both ends at -1.
    // SpokenPage puts its own text here.
    QString m_text = QStringLiteral(" ");
};

/// When the keys come to it, readers look for what may be selected in the texts before and behind it, up to the first
/// in which nothing is. So there is one on each side: else they'd go through the whole program, and where a pane has
/// begun to float meanwhile, round and round.
class SpokenPage : public PartOfPage
{
public:
    explicit SpokenPage(QWidget& page)
        : PartOfPage(makePart(page))
        , m_page(page)
    {
        object()->setObjectName(nameOfText);
        // makePart() has already run for the base class and made the blank part before and the
        // object of this one. This third part comes last among the children, which puts it behind
        // the text. Qt owns registered interfaces and drops them with their objects.
        QAccessible::registerAccessibleInterface(new PartOfPage(new PartOfView(object()->parent())));
    }

    /// When the keys come to a page, they say the line that the caret is in. What he hears there, the program tells.
    void setText(const QString& text, std::function<void(int letter)> follow)
    {
        // The break in front makes an empty first line, which is what a reader gets for place 0.
        // It shifts all places by one: "Hello" has 6 letters here, and its H is at 1.
        m_text = u'\n' + text;
        m_follow = std::move(follow);
        m_place = 0;
    }

    /// Where he writes, the line of his caret counts.
    int cursorPosition() const override { return m_page.property(isWritten).toBool() ? 0 : m_place; }
    /// So they tell how far they have read.
    void setCursorPosition(int place) override
    {
        // Takes the leading break off again: place 3 in "\nHello" reports letter 2. The end, place
        // 6, reports 5, one behind the last letter, so follow has to accept the length of the
        // text. Place 0 is the break and reports nothing.
        m_place = std::clamp(place, 0, characterCount());
        if (m_place > 0 && m_follow)
            m_follow(m_place - 1);
    }

    // The part is no widget and has no place of its own, so it takes that of the page.
    QRect rect() const override { return QAccessible::queryAccessibleInterface(&m_page)->rect(); }
    QAccessible::Role role() const override
    {
        return m_page.property(isWritten).toBool() ? QAccessible::EditableText : QAccessible::WebDocument;
    }
    QAccessible::State state() const override
    {
        QAccessible::State state;
        state.editable = m_page.property(isWritten).toBool();
        state.focusable = true;
        state.focused = m_page.isAncestorOf(QApplication::focusWidget());
        return state;
    }
    QString text(QAccessible::Text which) const override
    {
        return which == QAccessible::Name ? m_page.accessibleName() : QString();
    }

    // Text, length and attributes change over to the engine's field together, so that places
    // always belong to the text they are used on. The cursor doesn't follow: it stays 0 while one
    // writes, and for that place textAtOffset() looks up the line of the caret.
    QString text(int start, int end) const override
    {
        const QAccessibleTextInterface* const field = findField();
        return field ? field->text(start, end) : PartOfPage::text(start, end);
    }
    int characterCount() const override
    {
        const QAccessibleTextInterface* const field = findField();
        return field ? field->characterCount() : PartOfPage::characterCount();
    }
    QString attributes(int place, int* start, int* end) const override
    {
        const QAccessibleTextInterface* const field = findField();
        return field ? field->attributes(place, start, end) : PartOfPage::attributes(place, start, end);
    }

private:
    /// Who has come to an empty text stays here, while the engine tells of a field as soon as there are letters.
    QAccessibleTextInterface* findField() const
    {
        // In a page for reading only, the offered text counts, even if a field in it has the
        // focus.
        if (!m_page.property(isWritten).toBool())
            return nullptr;
        QAccessibleInterface* const part = QAccessible::queryAccessibleInterface(&m_page)->focusChild();
        return part && part->role() == QAccessible::EditableText ? part->textInterface() : nullptr;
    }

    // Static, as it runs before the members exist. The order sets the children's order: first the
    // blank part, then the object for the text, whose interface getTextOfPage() registers. All
    // hang below the page and go with it.
    static QObject* makePart(QWidget& page)
    {
        auto* const around = new PartOfView(&page);
        QAccessible::registerAccessibleInterface(new PageAround(around));
        QAccessible::registerAccessibleInterface(new PartOfPage(new PartOfView(around)));
        return new PartOfView(around);
    }

    QWidget& m_page;
    std::function<void(int letter)> m_follow;
    int m_place = 0;
};

} // namespace

void lm::correctSpokenTexts()
{
    // The factory installed last is asked first, so it comes before Qt's own. Interfaces that Qt
    // has already made stay as they are.
    QAccessible::installFactory(makeField);
}

void lm::offerTextOfPage(QWidget& page, const QString& text, std::function<void(int letter)> follow)
{
    // The cast holds because the name is given only to the object of a SpokenPage.
    static_cast<SpokenPage*>(getTextOfPage(page))->setText(text, std::move(follow));
}

void lm::offerLineOfCaret(QWidget& page, const QString& line)
{
    page.setProperty(nameOfLine, line);
}

void lm::tellWhetherWritten(QWidget& page, bool isSo)
{
    page.setProperty(isWritten, isSo);
    // The role follows from the property, so readers have to be told to ask again. Without one the
    // property is merely kept, and role() reads it later.
    if (QAccessible::isActive())
        tellProperty(getTextOfPage(page), QStringLiteral("accessible-role"));
}

QAccessibleInterface* lm::getTextOfPage(QWidget& page)
{
    // The search goes through all levels, as the text hangs below the part around it. Registering
    // below is what lets this query find the SpokenPage next time.
    if (QObject* const text = page.findChild<QObject*>(nameOfText))
        return QAccessible::queryAccessibleInterface(text);
    auto* const text = new SpokenPage(page);
    QAccessible::registerAccessibleInterface(text);
    return text;
}

/// Stands in for Qt's own in the whole program, pages included.
QString QAccessibleTextInterface::textAtOffset(int offset, QAccessible::TextBoundaryType type, int* start,
                                               int* end) const
{
    const QString all = text(0, characterCount());
    const int size = static_cast<int>(all.size());
    int at = offset == -1 ? size : offset;
    *start = *end = -1;
    // The place behind the last letter is valid for words, sentences and lines, but no single
    // letter stands there. Refused places leave both ends at -1.
    if (all.isEmpty() || at < 0 || at > size || (at == size && type == QAccessible::CharBoundary))
        return {};
    if (type == QAccessible::NoBoundary) {
        *start = 0;
        *end = size;
    } else if (type == QAccessible::LineBoundary || type == QAccessible::ParagraphBoundary) {
        // A break belongs to the line it ends: in "ab\ncd\n", place 2 gives "ab\n" and place 4
        // gives 3 to 6, "cd\n". Place 0 is handled apart, since lastIndexOf() takes -1 for the
        // last letter and would search the whole text.
        const qsizetype next = all.indexOf(u'\n', at);
        *start = at ? static_cast<int>(all.lastIndexOf(u'\n', at - 1)) + 1 : 0;
        *end = next < 0 ? size : static_cast<int>(next) + 1;
        if (isInPage(*this, *start)) { // there, readers say a line to the end of the last look
            const QString line = at ? QString() : lineOfCaret();
            // With the caret in "cd" of "ab\ncd", the range is 3 to 5 and the answer "cd ". An
            // empty line gives the end for both and a bare break. If the line isn't found, the
            // line at the place asked for is used.
            if (const int place = findLine(line, all); place >= 0) {
                *start = place;
                *end = std::min(place + static_cast<int>(line.size()), size);
                return place < size ? line + u' ' : line;
            }
            // The blank makes the answer one letter longer than its range: "ab\n" at 0 to 3 is
            // returned as "ab \n".
            return all.mid(*start, (next < 0 ? size : next) - *start) + QLatin1String(next < 0 ? " " : " \n");
        }
    } else {
        // A line that isn't found gives -1, which max() turns back into the start.
        if (type == QAccessible::SentenceBoundary && at == 0 && isInPage(*this, 0))
            at = std::max(findLine(lineOfCaret(), all), 0); // from which they read on
        using Finder = QTextBoundaryFinder;
        Finder finder(type == QAccessible::WordBoundary       ? Finder::Word
                      : type == QAccessible::SentenceBoundary ? Finder::Sentence
                                                              : Finder::Grapheme,
                      all);
        // Only starts and ends of items count. A mere opportunity to break is no edge.
        const auto isEdge = [&finder](int place) {
            finder.setPosition(place);
            return finder.boundaryReasons().testAnyFlags(Finder::StartOfItem | Finder::EndOfItem);
        };
        // In "one two", place 5 goes back to 4 and on to 7, "two". Place 3 is the end of a word,
        // so the blank from 3 to 4 is a piece of its own. The end starts one further on, so a
        // piece is empty only at the end of the text, and both loops stop at its bounds.
        for (*start = at; *start > 0 && !isEdge(*start);)
            --*start;
        for (*end = std::min(at + 1, size); *end < size && !isEdge(*end);)
            ++*end;
    }
    return all.mid(*start, *end - *start);
}
