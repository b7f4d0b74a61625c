#include "web/FirstKey.h"

#include "kit/TextKeys.h"
#include "web/HtmlView.h"

#include <QKeyEvent>
#include <QStyle>

#include <algorithm>
#include <utility>

namespace lm
{

namespace
{

bool changesText(const QKeyEvent& key)
{
    constexpr QKeySequence::StandardKey changes[] = {QKeySequence::InsertParagraphSeparator,
                                                     QKeySequence::InsertLineSeparator, QKeySequence::Delete,
                                                     QKeySequence::DeleteStartOfWord, QKeySequence::DeleteEndOfWord};
    return isTextCommand(key) ||
           (key.key() == Qt::Key_Backspace && !(key.modifiers() & (Qt::AltModifier | Qt::MetaModifier))) ||
           std::ranges::any_of(changes, [&](QKeySequence::StandardKey change) { return key.matches(change); });
}

} // namespace

bool isWriting(const QEvent& event)
{
    switch (event.type()) {
    case QEvent::InputMethod: { // a letter with an accent
        const auto& letter = static_cast<const QInputMethodEvent&>(event);
        return !letter.commitString().isEmpty() || !letter.preeditString().isEmpty();
    }
    case QEvent::ShortcutOverride:
    case QEvent::KeyPress:
    case QEvent::KeyRelease: {
        const auto& key = static_cast<const QKeyEvent&>(event);
        return typesLetter(key) || changesText(key) || key.key() == Qt::Key_Tab;
    }
    default:
        return false;
    }
}

FirstKey::Meaning FirstKey::hear(const QEvent& event)
{
    if (event.type() == QEvent::MouseButtonPress)
        hearClick(event);
    // An accent alone waits for its letter. With it, the page that comes for the writing would be too late.
    if (event.type() == QEvent::InputMethod && !static_cast<const QInputMethodEvent&>(event).commitString().isEmpty())
        return std::exchange(m_isAfterBlank, false) ? writingBehindBlank : writing;
    if (event.type() != QEvent::KeyPress)
        return reading;
    const auto& key = static_cast<const QKeyEvent&>(event);
    if (key.key() == Qt::Key_Tab && m_hasPlace && m_page.GetHitInfo().m_isInCell)
        return writing; // in the next one
    hearStep(key);
    // It turns pages, unless a letter follows, or the backspace of one who meant to write it, which takes it back.
    // Where there is but one page it mustn't delete the line that he has marked to read along.
    const bool isRead = isScrolling() && !m_page.GetHitInfo().m_lacksBlank;
    const bool isBlank = key.key() == Qt::Key_Space && (isRead || !m_hasPlace || m_page.hasSelection());
    const bool isNew = typesLetter(key) || key.matches(QKeySequence::Paste);
    const bool isForBlank = isNew || (key.key() == Qt::Key_Backspace && key.modifiers() == Qt::NoModifier);
    if (isBlank || !(isForBlank || isModifier(key)))
        m_isAfterBlank = isBlank;
    // Without a place he goes on at the end. Return follows links, and means no words that he has only marked.
    const bool isMarking = key.matches(QKeySequence::InsertParagraphSeparator) && m_page.hasSelection();
    if (isBlank || !(isNew || (changesText(key) && (m_hasPlace || !(m_isOnLink || isMarking)))))
        return reading;
    return isForBlank && std::exchange(m_isAfterBlank, false) ? writingBehindBlank : writing;
}

/// A link leads elsewhere, and the bar beside the text only scrolls it.
void FirstKey::hearClick(const QEvent& click)
{
    m_isAfterBlank = false;
    const int words = m_page.width() - (isScrolling() ? m_page.style()->pixelMetric(QStyle::PM_ScrollBarExtent) : 0);
    m_isOnLink = m_page.GetHitInfo().m_bOverLink;
    m_hasPlace = !m_isOnLink && static_cast<const QMouseEvent&>(click).position().x() < words;
}

void FirstKey::hearStep(const QKeyEvent& key)
{
    if (key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab) { // to a link, which other keys then follow
        m_hasPlace = false;
        m_isOnLink = true;
    }
    if (key.key() == Qt::Key_Home || key.key() == Qt::Key_End) // there is the text's beginning or end, and no link
        m_isOnLink = false;
}

bool FirstKey::isScrolling() const
{
    const double height = m_page.page()->contentsSize().height() / m_page.devicePixelRatio();
    return !m_page.IsLoading() && height >= m_page.height() + 1; // not that of the text before
}

} // namespace lm
