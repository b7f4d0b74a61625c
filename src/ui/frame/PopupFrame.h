#pragma once

#include "locations/Ids.h"

#include <QWidget>

class CLMBookReference;
class CLMHtmlCtrl;

/// A small window with a passage, an article or a picture, which another program shows beside its own. It stays on top
/// and never takes the keyboard. It deletes itself when it is closed.
class CLMSTFrame : public QWidget
{
    Q_OBJECT

public:
    CLMSTFrame();

    /// On a screen, and no larger than that, whatever the numbers say.
    void moveTo(const QRect& place);
    /// An empty page when the book has nothing about it.
    void ShowReference(lm::BookId book, const CLMBookReference& reference);
    void ShowHtml(const QString& page);

signals:
    void linkClicked(const std::string& url);
    void wordCommandChosen(int command, const QString& word);

private:
    CLMHtmlCtrl* m_page;
    lm::BookId m_book;
};
