/*
 * Gives an embedded view its own context menu and its own keys for copying, selecting all and
 * printing. Commands about a word leave through wordCommandChosen() for the owner to carry out,
 * while those about the page are done here. The keys arrive through an event filter, which has to
 * follow the focus from widget to widget inside the view.
 */
#include "web/HtmlCtrl.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMenu>

CLMHtmlCtrl::CLMHtmlCtrl(QWidget* parent)
    : CLMHtmlView(parent)
{
    connect(this, &CLMHtmlView::contextMenuRequested, this, [this](const QPoint& position) {
        auto* menu = new QMenu(this);
        // popup() returns at once, so the menu must live on the heap and delete itself when it
        // closes.
        menu->setAttribute(Qt::WA_DeleteOnClose);
        FillWordMenu(*menu);
        menu->popup(position);
    });
    // The engine makes a new widget for the keys whenever it likes.
    connect(qApp, &QApplication::focusChanged, this, [this](const QWidget*, QWidget* now) {
        // When focus leaves the program the widget is null, and isAncestorOf() answers false.
        // Installing the filter again on the same widget doesn't make it run twice.
        if (isAncestorOf(now))
            now->installEventFilter(this);
    });
}

/// The program has these keys for the page in front; here they are for what the reader selected here.
bool CLMHtmlCtrl::eventFilter(QObject* widget, QEvent* event)
{
    if (event->type() != QEvent::ShortcutOverride && event->type() != QEvent::KeyPress)
        return CLMHtmlView::eventFilter(widget, event);
    const auto& key = *static_cast<const QKeyEvent*>(event);
    const bool isCopy = key.matches(QKeySequence::Copy);
    const bool isSelectAll = key.matches(QKeySequence::SelectAll);
    if (!isCopy && !isSelectAll && !key.matches(QKeySequence::Print))
        return CLMHtmlView::eventFilter(widget, event);
    event->accept();
    // Accepting the override keeps the program's shortcut from firing, and Qt then sends the key
    // as a KeyPress. Only that second event acts, or else each command would run twice.
    if (event->type() == QEvent::ShortcutOverride)
        return true;
    if (isCopy)
        CopySelection();
    else if (isSelectAll)
        triggerPageAction(QWebEnginePage::SelectAll);
    else
        Print();
    return true;
}

bool CLMHtmlCtrl::ShowLocation(CLMMemBufPtr page)
{
    if (!page)
        return false;
    ShowPage(std::move(page));
    return true;
}

void CLMHtmlCtrl::FillWordMenu(QMenu& menu)
{
    const QString word = GetHitInfo().m_word;
    const auto caption = [&word](const QString& text) { return word.isEmpty() ? text : text + " \"" + word + '"'; };
    const auto addWordCommand = [&](QMenu& to, const QString& text, int command, bool isEnabled) {
        // The word is copied into the action, since the hit info may change while the menu is
        // open.
        to.addAction(text, this, [=, this] { emit wordCommandChosen(command, word); })->setEnabled(isEnabled);
    };
    addWordCommand(menu, caption(tr("Search for")), searchForCommand, !word.isEmpty());
    const bool isSpoken = !word.isEmpty() && !GetPronounceUrl(word.toStdString()).empty();
    addWordCommand(menu, caption(tr("Pronounce")), pronounceCommand, isSpoken);
    addWordCommand(menu, caption(tr("Quick Define")), quickDefineCommand, !word.isEmpty());
    QMenu* webDefine = menu.addMenu(caption(tr("Web Define")));
    webDefine->setEnabled(!word.isEmpty() && !m_webDictionaries.isEmpty());
    // The command carries the place in the list: the third dictionary sends 10002. The owner must
    // count in the same order as the titles it set.
    for (int i = 0; i < m_webDictionaries.size(); ++i)
        addWordCommand(*webDefine, m_webDictionaries[i], firstWebDefineCommand + i, true);

    menu.addSeparator();
    menu.addAction(tr("Copy"), this, &CLMHtmlView::CopySelection)->setEnabled(HtmlHasTextSelection());
    menu.addAction(tr("Select All"), this, [this] { triggerPageAction(QWebEnginePage::SelectAll); });
    menu.addSeparator();
    menu.addAction(tr("Print"), this, [this] { Print(); });
}
