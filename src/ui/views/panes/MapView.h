#pragma once

#include "books/maps/MapContainer.h"
#include "shell/SyncObject.h"

#include <QWidget>

class CLM9BitmapView;
class CLMHtmlView;
class QAction;
class QLabel;
class QSplitter;
class QStackedWidget;
class QToolBar;
namespace lm
{
class MainWindow;
class Tree;
} // namespace lm

/// A map of a book with the list of its places, after a start the last one. It opens the maps that links lead to. The
/// chosen place can be seen on the map of the web, too.
class CLMMapView : public QWidget, public CLMSyncable
{
    Q_OBJECT

public:
    explicit CLMMapView(lm::MainWindow& window);
    ~CLMMapView() override;

    void OnSync(const CLMLocationPtr& location, bool force) override;
    /// What can't be read is told below the map, which shows all the rest.
    void OpenMap(lm::BookId book, const std::string& path);
    /// Shows a place of the map; -1 is none.
    void LocatePlace(int place);

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void OpenFirstMap();
    void KeepPlace() const;
    void FillToolBar(lm::MainWindow& window);
    void Fill();
    void SelectPlace(const QString& name);
    void ShowWebMap(bool isShown);

    CLM9MapContainer m_map;
    std::pair<lm::BookId, std::string> m_opened;
    CLM9BitmapView* m_view;
    CLMHtmlView* m_webMap = nullptr; ///< once it was asked for
    QToolBar* m_toolBar;
    QAction* m_webMapShown = nullptr;
    lm::Tree* m_places; ///< each with its number in the map
    QStackedWidget* m_maps;
    QSplitter* m_splitter;
    QLabel* m_status;
    QLabel* m_distance;
};

namespace lm
{

void addMapPane(MainWindow& window);

} // namespace lm
