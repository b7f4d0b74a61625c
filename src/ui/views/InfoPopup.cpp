/*
 * Shows a page in a small frame by the pointer, first at a fixed size, then fits its height and
 * place to the page once that has loaded.
 */
#include "views/InfoPopup.h"

#include "web/HtmlCtrl.h"

#include <QScreen>
#include <QVBoxLayout>

InfoPopup::InfoPopup(QWidget* parent)
    : QFrame(parent, Qt::Popup)
    , m_page(new CLMHtmlCtrl)
{
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(1, 1, 1, 1);
    layout->addWidget(m_page);
    setFrameShape(QFrame::StyledPanel);
    resize(440, 120);
    connect(m_page, &CLMHtmlView::linkClicked, this, &InfoPopup::linkClicked);
    connect(m_page, &CLMHtmlView::loadFinished, this, &InfoPopup::fitToPage);
}

void InfoPopup::fitToPage()
{
    m_page->page()->runJavaScript("document.body.offsetHeight", [this](const QVariant& text) {
        // What the frame and margins take, plus the page's height within bounds: a body of 30 gets
        // 60, one of 200 gets 201, one of 900 gets 320.
        resize(width(), height() - m_page->height() + qBound(60, text.toInt() + 1, 320));
        placeOnScreen();
    });
}

void InfoPopup::Show(const QPoint& globalPosition, const std::string& url)
{
    // Kept because fitToPage places the popup once more at its new height.
    m_pointer = globalPosition;
    m_page->Navigate(url);
    placeOnScreen();
    show();
}

/// Below the pointer, or above it where there is no room.
void InfoPopup::placeOnScreen()
{
    const QRect free = screen()->availableGeometry();
    const int below = m_pointer.y() + 16;
    move(qMin(m_pointer.x() + 12, free.right() - width()),
         below + height() <= free.bottom() ? below : m_pointer.y() - 16 - height());
}
