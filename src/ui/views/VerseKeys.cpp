/*
 * Turns the arrow, Home, End and paging keys pressed over a Bible page into steps of whole verses.
 * eventFilter() sees the keys before the view and its children do, and take() either hands a count
 * to the callback or leaves the key to the page. findVerse() does the counting: from a section and
 * a count it finds a verse in the same page, so a caller may ask for more steps than the page has.
 */
#include "views/VerseKeys.h"

#include "kit/TypedAhead.h"
#include "views/View.h"

#include <QKeyEvent>

namespace lm
{

VerseKeys::VerseKeys(CLMView& view, GoBy goBy)
    : QObject(&view)
    , m_view(view)
    , m_goBy(std::move(goBy))
{
    view.installEventFilter(this);
    for (QObject* const part : view.children())
        part->installEventFilter(this);
}

bool VerseKeys::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::ChildAdded) { // the engine makes a new widget for the keys whenever it likes
        QObject* const part = static_cast<QChildEvent*>(event)->child();
        const auto* const widget = qobject_cast<QWidget*>(part);
        if (!widget || !widget->isWindow()) // or it's a dialog over the page
            part->installEventFilter(this);
    }
    if (event->type() != QEvent::KeyPress || !m_view.ShowsBible())
        return false;
    const bool isHeard = !m_view.accessibleName().isEmpty(); // see CLMHtmlView::DescribePage()
    return isHeard && take(*static_cast<QKeyEvent*>(event));
}

bool VerseKeys::take(const QKeyEvent& key)
{
    constexpr int all = 1000; // of a chapter
    // Keys of the number pad carry KeypadModifier, which must not make them look like shortcuts.
    const Qt::KeyboardModifiers with = key.modifiers() & ~Qt::KeypadModifier;
    const bool isArrow = key.key() == Qt::Key_Down || key.key() == Qt::Key_Up;
    const bool isEnd = key.key() == Qt::Key_Home || key.key() == Qt::Key_End;
    if (with != Qt::NoModifier && !(isEnd && with == Qt::ControlModifier))
        return false;
    if (!isArrow && m_view.GetVerseRange(m_view.GetSection()).IsEmpty()) // a preface is scrolled
        return false;
    switch (key.key()) {
    case Qt::Key_Down:
    case Qt::Key_Up:
        m_goBy(key.key() == Qt::Key_Down ? 1 : -1);
        return true;
    case Qt::Key_Home:
    case Qt::Key_End:
        m_goBy(key.key() == Qt::Key_End ? all : -all);
        return true;
    case Qt::Key_PageDown:
    case Qt::Key_PageUp: {
        const int step = key.key() == Qt::Key_PageDown ? 1 : -1;
        // The page counts what it shows, once it's there. The next step waits for that.
        TypedAhead::hold(this);
        // An answer of 0, or one that is no number, still moves by one verse.
        m_view.AfterKeys([this, step] {
            m_view.CallPageScript("countVersesOfPage", {step}, [this, step](const QVariant& count) {
                m_goBy(step * std::max(1, count.toInt()));
                TypedAhead::release(this);
            });
        });
        return true;
    }
    default:
        return false;
    }
}

std::int32_t findVerse(const CLMBookStructure& structure, std::int32_t section, int count)
{
    const auto [first, last] = structure.GetPageRange(section);
    const auto isInPage = [&](std::int32_t key) { return first <= key && key <= last; };
    const auto passHeadings = [&](std::int32_t key, int by) {
        while (isInPage(key) && structure.IsHeading(key))
            key += by;
        return key;
    };
    // With the heading 10 and the verses 11 to 15, a count of 1 from 10 starts at 11 and gives 12.
    // From 14, 1000 stops at 15. From 11, -1 passes the heading, leaves the page and so stays at
    // 11. A count of 0 gives the verse to start from.
    const int step = count < 0 ? -1 : 1;
    std::int32_t verse = passHeadings(section, 1);
    for (int left = std::abs(count); left > 0; --left) {
        const std::int32_t next = passHeadings(verse + step, step);
        if (!isInPage(next))
            break;
        verse = next;
    }
    return verse;
}

} // namespace lm
