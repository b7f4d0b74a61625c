#include "web/HtmlCtrl.h"

#include <QMenu>

CLMHtmlCtrl::CLMHtmlCtrl(QWidget* parent)
    : CLMHtmlView(parent)
{
    connect(this, &CLMHtmlView::contextMenuRequested, this, [this](const QPoint& position) {
        auto* menu = new QMenu(this);
        menu->setAttribute(Qt::WA_DeleteOnClose);
        FillWordMenu(*menu);
        menu->popup(position);
    });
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
        to.addAction(text, this, [=, this] { emit wordCommandChosen(command, word); })->setEnabled(isEnabled);
    };
    addWordCommand(menu, caption(tr("Search for")), searchForCommand, !word.isEmpty());
    const bool isSpoken = !word.isEmpty() && !GetPronounceUrl(word.toStdString()).empty();
    addWordCommand(menu, caption(tr("Pronounce")), pronounceCommand, isSpoken);
    addWordCommand(menu, caption(tr("Quick Define")), quickDefineCommand, !word.isEmpty());
    QMenu* webDefine = menu.addMenu(caption(tr("Web Define")));
    webDefine->setEnabled(!word.isEmpty() && !m_webDictionaries.isEmpty());
    for (int i = 0; i < m_webDictionaries.size(); ++i)
        addWordCommand(*webDefine, m_webDictionaries[i], firstWebDefineCommand + i, true);

    menu.addSeparator();
    menu.addAction(tr("Copy"), this, &CLMHtmlView::CopySelection)->setEnabled(HtmlHasTextSelection());
    menu.addAction(tr("Select All"), this, [this] { triggerPageAction(QWebEnginePage::SelectAll); });
}
