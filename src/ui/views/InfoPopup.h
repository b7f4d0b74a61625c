#pragma once

#include "locations/Location.h"

#include <QFrame>

class CLMHtmlCtrl;

/// A small page beside the pointer: a footnote, or the entry of a dictionary. A click anywhere else closes it.
class InfoPopup : public QFrame
{
    Q_OBJECT

public:
    explicit InfoPopup(QWidget* parent);

    void Show(const QPoint& globalPosition, const std::string& url);

signals:
    void linkClicked(const QString& address);

private:
    void fitToPage();
    void placeOnScreen();

    CLMHtmlCtrl* m_page;
    QPoint m_pointer;
};
