/*
 * Shows a map of a book with a list of its places, and on request the same spot on a web map.
 * OnSync takes links to maps: it opens the map, then looks for the place that the link names.
 * OpenMap loads m_map, which m_view draws, and refills the list; a choice in the list goes to
 * LocatePlace, which highlights the place and moves the web map if that is in front. KeepPlace
 * stores map and place, and OpenFirstMap reads them at the next start. A text in m_status is the
 * sign that a map was asked for.
 */
#include "views/panes/MapView.h"

#include "books/DefaultBooks.h"
#include "core/AppPaths.h"
#include "core/GlobalObjects.h"
#include "core/UserArchive.h"
#include "kit/Icons.h"
#include "kit/Tree.h"
#include "locations/BookLookup.h"
#include "locations/InternalUrl.h"
#include "locations/MediaLocation.h"
#include "pages/PictureExtractor.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "views/panes/BitmapView.h"
#include "views/panes/PaneButtons.h"
#include "web/HtmlView.h"

#include <QLabel>
#include <QSplitter>
#include <QStackedWidget>
#include <QTimer>
#include <QToolBar>
#include <QVBoxLayout>

#include <ranges>

namespace
{

constexpr int placesWidth = 150;
/// In a narrower pane the places stand below the map.
constexpr int narrow = 520;
constexpr int webZoom = 7;

/// A line that is cut rather than widening the pane.
QLabel* makeStatusLabel()
{
    auto* const label = new QLabel;
    label->setTextFormat(Qt::PlainText);
    label->setMargin(4);
    return label;
}

/// Of the user archive: the address of the map and the place that he had before him.
std::string placeEntry()
{
    return MakeUserArchiveName(CLMAppPaths::GetSettingsFolder(), QStringLiteral("map.place"));
}

} // namespace

CLMMapView::CLMMapView(lm::MainWindow& window)
    : m_view(new CLM9BitmapView(m_map))
    , m_toolBar(new QToolBar)
    , m_places(new lm::Tree)
    , m_maps(new QStackedWidget)
    , m_splitter(new QSplitter)
    , m_status(makeStatusLabel())
    , m_distance(makeStatusLabel())
{
    m_maps->addWidget(m_view);
    m_splitter->addWidget(m_places);
    m_splitter->addWidget(m_maps);
    m_splitter->setStretchFactor(1, 1);
    m_splitter->setSizes({placesWidth, 3 * placesWidth});
    m_status->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Minimum);

    auto* const status = new QHBoxLayout;
    status->addWidget(m_status, 1);
    status->addWidget(m_distance);
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(m_toolBar);
    layout->addWidget(m_splitter, 1);
    layout->addLayout(status);
    FillToolBar(window);

    m_places->setRootIsDecorated(false);
    connect(m_places, &lm::Tree::itemChosen, this,
            [this](const QTreeWidgetItem* item) { LocatePlace(lm::Tree::dataOf(item).toInt()); });
    connect(m_view, &CLM9BitmapView::measured, this, [this](const CLMCoordinates& from, const CLMCoordinates& to) {
        m_distance->setText(tr("%1 – %2   %3 mi")
                                .arg(FormatCoordinates(from), FormatCoordinates(to))
                                .arg(int(GetMapDistance(from, to))));
        m_status->hide(); // there is no room for both
    });
    connect(m_view, &CLM9BitmapView::measureDropped, this, [this] {
        m_distance->clear();
        m_status->show();
    });
    LM::services().m_syncObject->Register(this);
    // Whoever opened the pane for a map of his own shows it first.
    QTimer::singleShot(0, this, &CLMMapView::OpenFirstMap);
}

CLMMapView::~CLMMapView()
{
    LM::services().m_syncObject->Unregister(this);
}

/// Where he was, else one of the book of maps, so that the pane has something to look at.
void CLMMapView::OpenFirstMap()
{
    // The stored map is taken only if no other was opened since the constructor ran, and if its
    // file is still found. Otherwise the book of maps is tried.
    const CLMLocationPtr last = CreateLocationFromUrl(ReadUserArchiveText(placeEntry()).value_or(""));
    if (const auto* const map = dynamic_cast<const CLMMediaLocation*>(last.get());
        map && m_status->text().isEmpty() && !map->FindFile().isEmpty())
        OnSync(last, false);
    const LM::CLMGlobalObjects& services = LM::services();
    const LMLibrary::BookPtr maps = FindMapBook(*services.m_library);
    constexpr std::int32_t firstSections = 10;
    // Sections 0 to 9 are tried in turn until one has filled m_status. A section without a map
    // changes nothing, as OnSync ignores a null location and one of another kind.
    for (std::int32_t section = 0; maps && m_status->text().isEmpty() && section < firstSections; ++section)
        OnSync(FindPictureOfSection(*services.m_bookCache, maps->BOOKID, section), false);
}

void CLMMapView::KeepPlace() const
{
    // The place is kept by its name, so that OnSync can find it again through SelectPlace; without
    // a highlighted place the name is empty.
    const int place = m_view->GetHighlightedPlace();
    const lm::StoredSoon soon;
    WriteUserArchiveEntry(
        placeEntry(), MakeMediaUrl(m_opened.first, m_opened.second,
                                   place < 0 ? std::string() : m_map.GetPlaceNames()[place].name.toStdString(), {}));
}

void CLMMapView::FillToolBar(lm::MainWindow& window)
{
    m_toolBar->setIconSize({16, 16});
    m_toolBar->addWidget(lm::makeDockButton(window, lm::mapPane));
    QAction* const places = m_toolBar->addAction(lm::icon("toc"), tr("Show place names"));
    places->setCheckable(true);
    places->setChecked(true);
    connect(places, &QAction::toggled, m_places, &QWidget::setVisible);
    m_toolBar->addSeparator();
    m_toolBar->addActions({m_view->copySelection, m_view->copyMap, m_view->print});
    m_toolBar->addSeparator();
    m_toolBar->addActions({m_view->zoomIn, m_view->zoomOut, m_view->normalZoom});
    m_webMapShown = m_toolBar->addAction(lm::icon("globe"), tr("Show Web Map"));
    m_webMapShown->setCheckable(true);
    // The signal comes for setChecked, too, so OnSync can put the web map away by unchecking this
    // action.
    connect(m_webMapShown, &QAction::toggled, this, &CLMMapView::ShowWebMap);
}

/// The places stand beside the map, or below it where it is narrow, and leave it the larger part.
void CLMMapView::resizeEvent(QResizeEvent* event)
{
    QWidget::resizeEvent(event);
    const bool isBelow = width() < narrow;
    const Qt::Orientation orientation = isBelow ? Qt::Vertical : Qt::Horizontal;
    const int length = isBelow ? m_splitter->height() : m_splitter->width();
    // At most 150 pixels and at most a third: a splitter 600 wide gives the places 150 and the map
    // 450. In a pane 400 wide with a splitter 300 high they go below, with 100 for the places and
    // 200 for the map.
    const int places = std::min(placesWidth, length / 3);
    const bool isTurned = m_splitter->orientation() != orientation;
    // The reader's own division stays while the places take no more than a third. If he pulled
    // them to 250 of 600, the next resize brings them back to 150.
    if (!isTurned && m_splitter->sizes().at(isBelow ? 1 : 0) <= length / 3)
        return;
    m_splitter->setOrientation(orientation);
    // Inserting a widget that the splitter already has moves it.
    m_splitter->insertWidget(isBelow ? 1 : 0, m_places);
    m_splitter->setSizes(isBelow ? QList<int>{length - places, places} : QList<int>{places, length - places});
}

void CLMMapView::OnSync(const CLMLocationPtr& location, bool)
{
    const auto* const media = dynamic_cast<const CLMMediaLocation*>(location.get());
    if (!media || media->GetMediaType() != emtMap)
        return;
    // Else the map of the link would open behind the web map.
    m_webMapShown->setChecked(false);
    // The map goes first, as SelectPlace searches the list that Fill makes for it.
    OpenMap(media->GetBookId(), media->GetPath());
    SelectPlace(QString::fromStdString(media->GetCaption()));
}

void CLMMapView::OpenMap(lm::BookId book, const std::string& path)
{
    if (const auto map = std::pair(book, path); std::exchange(m_opened, map) == map)
        return;
    std::string problem;
    const bool isWhole = m_map.Open(book, path, &problem);
    if (!isWhole)
        m_opened = {}; // it may be mended the next time
    // The folder says nothing to the reader.
    const QString folder = lm::BookLookup::current().folder(book) + u'/';
    m_status->setWordWrap(!isWhole);
    m_status->setText(QString::fromStdString(isWhole ? path : problem).remove(folder));
    m_status->setToolTip(m_status->text());
    m_view->setAccessibleName(m_status->text());
    // The items hold numbers into the place names of m_map, so the list must be refilled after
    // each Open, even a failed one.
    Fill();
    m_view->Reset();
    if (isWhole)
        KeepPlace();
}

void CLMMapView::Fill()
{
    m_places->clear();
    const std::vector<CLM9PlaceName>& places = m_map.GetPlaceNames();
    // The stored number, not the row, tells the place: of three places the items are made for 2, 1
    // and 0. The index must be signed, as for a map without places it starts at -1, which ends the
    // loop at once.
    for (int i = int(places.size()) - 1; i >= 0; --i) {
        auto* const item = new QTreeWidgetItem(m_places, {places[i].name});
        item->setToolTip(0, FormatCoordinates(places[i].coordinates));
        item->setData(0, Qt::UserRole, i);
    }
}

/// A link whose text is the name of a place leads to that place.
void CLMMapView::SelectPlace(const QString& name)
{
    // Upper and lower case don't matter to MatchFixedString. Of several places with the name the
    // first found is taken; an unknown name changes nothing.
    const QList<QTreeWidgetItem*> found = m_places->findItems(name, Qt::MatchFixedString);
    if (!found.isEmpty())
        m_places->chooseItem(found.first());
}

void CLMMapView::LocatePlace(int place)
{
    m_view->SetHighlightedPlace(place);
    // After the highlight, because KeepPlace asks the view for it.
    KeepPlace();
    if (m_maps->currentWidget() == m_view)
        return;
    // Without a place the web map goes to the middle of the map, for 800 x 600 pixels the spot of
    // (400, 300). If that has no coordinates, the default ones are used.
    CLMCoordinates where = m_map.ToLatLong({m_map.GetWidth() / 2, m_map.GetHeight() / 2}).value_or(CLMCoordinates());
    QString name;
    if (place >= 0) {
        where = m_map.GetPlaceNames()[place].coordinates;
        name = m_map.GetPlaceNames()[place].name;
    }
    m_webMap->Navigate(MakeMapUrl(where.latitude, where.longitude, webZoom, false, name.toStdString()));
}

void CLMMapView::ShowWebMap(bool isShown)
{
    if (isShown && !m_webMap)
        m_maps->addWidget(m_webMap = new CLMHtmlView);
    // The page must be changed first, as LocatePlace returns early while m_view is in front.
    m_maps->setCurrentWidget(isShown ? static_cast<QWidget*>(m_webMap) : m_view);
    if (isShown)
        LocatePlace(m_view->GetHighlightedPlace());
}

void lm::addMapPane(MainWindow& window)
{
    window.addPane({.id = mapPane,
                    .title = QObject::tr("MAP Image View"),
                    .icon = icon("map"),
                    .create = [&window] { return new CLMMapView(window); },
                    .commands = {mapsBox},
                    .area = Qt::RightDockWidgetArea});
}
