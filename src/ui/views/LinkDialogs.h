#pragma once

#include "books/Book.h"
#include "kit/VistaDialog.h"
#include "web/External.h"

class CLMHtmlView;
class QComboBox;
class QDoubleSpinBox;
class QLineEdit;
class QPushButton;

// What the reader can link his own text to. Each dialog answers with an address of the program or of the web.

/// A verse of the Bible, as a link of a text in that book. Empty when the reader chose none. The choice begins at that
/// place, or else where he is.
std::string PickVerseLink(QWidget* parent, lm::BookId bible, const BCV& place);

/// A link of any kind: the reader chooses what it leads to, and then the place itself.
class CLMCreateLinkDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    /// Topics are those of the book; without one, of the default dictionary. The words for the link may name a verse
    /// or a place.
    CLMCreateLinkDialog(CLMBookPtr book, QWidget* parent = nullptr, const BCV& named = {}, QString words = {});

    const std::string& GetLinkUrl() const { return m_url; }

    void accept() override;

private:
    enum Kind { web, verse, topic, media, map };

    Kind kind() const;
    void addKind(Kind kind, const QString& text);
    void showKind();
    void choose();

    CLMBookPtr m_book;
    const BCV m_named;
    const QString m_words;
    QComboBox* m_kind;
    QLineEdit* m_target;
    QPushButton* m_choose;
    std::string m_url;
};

/// A picture, a sound or another file of this computer.
class CLMMediaLinkDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    explicit CLMMediaLinkDialog(QWidget* parent = nullptr);

    const std::string& GetLinkUrl() const { return m_url; }
    QString GetFileName() const;

    void accept() override;

private:
    void browse();

    QLineEdit* m_file;
    std::string m_url;
};

/// A place of the world. The map and the numbers follow each other.
class CLMMapLinkDialog : public CLMVistaDialog, private CLMMapListener
{
    Q_OBJECT

public:
    /// Begins at the place that the words for the link name, if the maps of the library have it.
    explicit CLMMapLinkDialog(QWidget* parent = nullptr, const QString& words = {});

    std::string GetMapUrl() const;
    QString GetPlace() const;

    void accept() override;

private:
    void OnMoveEnd(double latitude, double longitude) override;
    void OnZoomEnd(double zoom) override { m_zoom = int(zoom); }
    void OnGeoLookup(double latitude, double longitude) override { OnMoveEnd(latitude, longitude); }
    bool findOnMaps();
    void findPlace();
    void moveMap();
    std::pair<double, double> position() const;

    CLMHtmlView* m_map;
    QLineEdit* m_place;
    QDoubleSpinBox* m_latitude;
    QDoubleSpinBox* m_longitude;
    int m_zoom = 7;
    QString m_found;                     ///< the name that was looked up last
    std::pair<double, double> m_foundAt; ///< or where the map began
};
