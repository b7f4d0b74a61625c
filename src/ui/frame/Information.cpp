// How the main window shows what a word or link is about, in a small window beside the pointer.

#include "frame/MainFrame.h"
#include "kit/ScreenReader.h"
#include "kit/TaskDialog.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"
#include "locations/MediaLocation.h"
#include "shell/CommandIds.h"
#include "views/information/InfoPane.h"
#include "views/panes/ImagePane.h"
#include "views/panes/MapView.h"
#include "views/panes/PictureArea.h"
#include "web/HtmlView.h"

#include <QApplication>
#include <QScreen>

using namespace lm;

namespace
{

/// It comes beside the text, where the keys stay.
void sayPicture(const QDockWidget& pane)
{
    say(pane.windowTitle() + ": " + pane.findChild<PictureArea*>()->accessibleName());
}

constexpr QSize popupSize{350, 250};
constexpr int distance = 10;
/// How long the window outlives the pointer's leaving, in milliseconds.
constexpr int leaveTime = 3000;

/// At the lower right of the point, or the other way where the screen ends.
QRect placeBeside(const QPoint& point, const QRect& screen)
{
    QRect place(point + QPoint(distance, distance), popupSize);
    if (place.right() > screen.right())
        place.moveRight(point.x() - distance);
    place.setLeft(std::max(place.left(), screen.left())); // large letters leave few pixels
    if (place.bottom() > screen.bottom())
        place.moveBottom(point.y() - distance);
    place.moveTop(std::max(place.top(), screen.top() + distance));
    return place;
}

/// Windows of their own may be on another screen than the main one.
const QScreen& screenAt(const QPoint& point)
{
    const QScreen* const screen = QGuiApplication::screenAt(point);
    return *(screen ? screen : QGuiApplication::primaryScreen());
}

/// Who asks by keys may have left the pointer elsewhere, even on another screen.
QPoint placeOfReader(const QPoint& pointer)
{
    const QWidget* const reader = QApplication::focusWidget();
    const bool isHere = !reader || reader->window()->frameGeometry().contains(pointer);
    return isHere ? pointer : reader->mapToGlobal(reader->rect().center());
}

} // namespace

bool CMainFrame::isInformationPopup() const
{
    return pane(informationPane)->allowedAreas() == Qt::NoDockWidgetArea;
}

bool CMainFrame::showInformation(const QPoint& point, const std::string& url)
{
    QDockWidget* const dock = pane(informationPane);
    const bool wasHidden = dock->isHidden();
    // Where the user docked it, it stays.
    if (wasHidden || isInformationPopup())
        floatPane(informationPane, placeBeside(point, screenAt(point).availableGeometry()));
    else
        showPane(informationPane);
    if (static_cast<CLMInfoPane*>(dock->widget())->ShowLocationUrl(url)) {
        if (isInSight(*pane(picturePane)))
            static_cast<CLMImagePane*>(pane(picturePane)->widget())->Sync(url, false);
        showTitle(); // the window of the link may have come forward just now
        m_explainedAt = windowTitle();
        return true;
    }
    dock->setHidden(wasHidden);
    return false;
}

void CMainFrame::ShowHoverInfo(const QPoint& point, const std::string& url)
{
    const bool isMedia = dynamic_cast<const CLMMediaLocation*>(CreateLocationFromUrl(url).get());
    if (!isMedia && showInformation(point, url) && isInformationPopup())
        m_leaveTimer.start(leaveTime);
}

/// What the reader asked for, not what his pointer rests on.
bool CMainFrame::explain(const QPoint& point, const std::string& url)
{
    m_leaveTimer.stop();
    if (!showInformation(placeOfReader(point), url))
        return false;
    static_cast<CLMInfoPane*>(pane(informationPane)->widget())->ReadAloud();
    return true;
}

void CMainFrame::ShowGlossary(const QPoint& point, const std::string& url)
{
    explain(point, url);
}

void CMainFrame::ShowMorphology(const QPoint& point, const std::string& url)
{
    explain(point, url);
}

void CMainFrame::ShowQuickDefine(const QPoint& point, const std::string& url)
{
    if (explain(point, url))
        return;
    const CLMLocationPtr location = CreateLocationFromUrl(url);
    const auto* const place = dynamic_cast<const CLMQuickDefineLocation*>(location.get());
    const QString word = place ? QString::fromStdString(place->GetWord()) : QString();
    ShowAppTaskDialogWithContent(this, QStringLiteral("QuickDefineNotFound"),
                                 tr("Quick Definition for \"%1\" was not found in the Default dictionary. \n"
                                    "Use preferences dialog to change Default dictionary")
                                     .arg(word));
}

void CMainFrame::ShowImageUrl(const std::string& url)
{
    showPane(picturePane);
    static_cast<CLMImagePane*>(pane(picturePane)->widget())->Sync(url, false);
    sayPicture(*pane(picturePane));
}

void CMainFrame::ShowMediaUrl(const std::string& url)
{
    showPane(mapPane);
    static_cast<CLMMapView*>(pane(mapPane)->widget())->Sync(url, false);
    sayPicture(*pane(mapPane));
}

/// Once the pointer is neither on the link nor on what it showed.
void CMainFrame::hideLeftInformation()
{
    const bool isOnLink = std::ranges::any_of(findChildren<CLMHtmlView*>(), [](const CLMHtmlView* page) {
        return page->underMouse() && page->GetHitInfo().m_bOverLink;
    });
    if (!isOnLink && !pane(informationPane)->frameGeometry().contains(QCursor::pos()))
        hideInformationPopup();
}

/// Not before a menu is answered: that of this window would hang in the air, and hear no Escape.
void CMainFrame::hideInformationPopup()
{
    if (QApplication::activePopupWidget())
        return;
    m_leaveTimer.stop();
    if (isInformationPopup())
        pane(informationPane)->hide();
}
