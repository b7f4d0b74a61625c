#pragma once

#include "web/HtmlView.h"

class QMenu;

/// A view inside a pane or a dialog. It shows pages that its owner makes, and has the menu for the word under the
/// pointer; the owner carries out what is chosen there.
class CLMHtmlCtrl : public CLMHtmlView
{
    Q_OBJECT

public:
    enum WordCommand {
        pronounceCommand = 104,
        searchForCommand = 32826,
        quickDefineCommand = 32827,
        firstWebDefineCommand = 10000, ///< one for each web dictionary, in their order
    };

    explicit CLMHtmlCtrl(QWidget* parent = nullptr);

    /// False, and nothing changes, without a page.
    bool ShowLocation(CLMMemBufPtr page);
    void SetWebDictionaries(QStringList titles) { m_webDictionaries = std::move(titles); }
    void FillWordMenu(QMenu& menu);

    bool eventFilter(QObject* widget, QEvent* event) override;

signals:
    void wordCommandChosen(int command, const QString& word);

private:
    QStringList m_webDictionaries;
};
