/*
 * Tests of the panes that show pictures and maps, run against real files that a Desk writes into
 * its temporary folder. A test first makes a Desk, which sets up the shared services, then a
 * window or a bare map view, and hands it locations through OnSync or Open. What came of it is
 * read from captions, pixels, the place list, the zoom and the sync object. The desk has to be
 * declared first, because windows and followers use its services until they are destroyed.
 */
#include "ReadingDesk.h"

#include "base/SafeFile.h"
#include "base/Sqlite.h"
#include "core/GlobalObjects.h"
#include "kit/TaskDialog.h"
#include "kit/Tree.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "mapwriter/MapWriter.h"
#include "shell/CommandIds.h"
#include "views/LinkDialogs.h"
#include "views/panes/BitmapView.h"
#include "views/panes/ImagePane.h"
#include "views/panes/MapView.h"
#include "zidwriter/ZidWriter.h"

#include <QApplication>
#include <QBuffer>
#include <QClipboard>
#include <QLabel>
#include <QLineEdit>
#include <QScrollBar>
#include <QtTest>

namespace
{

// The desk's folder() gives the same directory whatever book is asked for, so this id has to agree
// only between the files written here, the library entry and the links made by linkTo().
constexpr lm::BookId illustrations(0x0128018B);

QByteArray makePicture(QSize size, QColor color)
{
    QImage picture(size, QImage::Format_RGB32);
    picture.fill(color);
    // Without an array of its own to write to, the buffer keeps the bytes inside, and data() hands
    // them out after the picture was encoded in memory.
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    picture.save(&file, "PNG");
    return file.data();
}

/// Remembers what others are asked to show.
struct Follower : CLMSyncable {
    // It is registered for just as long as it lives. Declared after the desk, it is destroyed
    // before it, while the sync object is still there to unregister from.
    Follower() { LM::services().m_syncObject->Register(this); }
    ~Follower() override { LM::services().m_syncObject->Unregister(this); }
    void OnSync(const CLMLocationPtr& location, bool) override { last = location; }
    CLMLocationPtr last;
};

struct Desk : ReadingDesk {
    QString path(const QString& name) const { return folder(illustrations) + u'/' + name; }

    /// A picture for John 3, and a link to one that is missing for John 4.
    void addIllustrations() const
    {
        // The book and its media share a base name, pictures.zid and pictures.db3, and lie in one
        // folder. Both links are written alike; that the second picture can't be found comes only
        // from the table below.
        lm::ZidWriter book({.id = illustrations,
                            .title = "Illustrations",
                            .abbreviation = "",
                            .category = "Commentaries/Study Bibles",
                            .syncType = "verse"});
        book.beginNode({.level = 0, .title = "Illustrations", .startsPage = true});
        book.text("Illustrations");
        for (const auto& [chapter, name] : {std::pair(3, "night.png"), std::pair(4, "well.png")}) {
            book.beginNode({.level = 1, .sync = {61, std::uint8_t(chapter), 1}, .startsPage = true});
            // For chapter 3 the data of the link become "[night.png], [A drawing]": the file
            // first, then the words that the pane shows behind the passage.
            book.beginLink(lm::ZidWriter::Link::Media, QByteArray("[") + name + "], [A drawing]");
            book.text("See");
            book.endLink();
        }
        book.write(path("pictures.zid"));
        sqlite3x::sqlite3_connection pictures(path("pictures.db3"));
        pictures.execute("CREATE TABLE Media(File TEXT, Data BLOB)");
        // No row is added for well.png, so John 4 has a link and a caption but no picture.
        sqlite3x::sqlite3_statement add(pictures, "INSERT INTO Media VALUES('night.png', ?)");
        add.bind_blob(1, makePicture({60, 40}, Qt::blue));
        add.execute();

        LMLibrary::_sBook entry;
        entry.BOOKID = illustrations;
        entry.CATEGORY = ebcCommentaries;
        entry.PARENTID = LM::services().m_library->CategoryFolder(ebcCommentaries);
        entry.TITLE = "Illustrations";
        entry.LOCATION = path("pictures.zid");
        LM::services().m_library->AddBook(entry);
    }
    void addMap(const QString& name) const
    {
        // The places are in map pixels, with the rectangle of each name around its point: 1580 and
        // a width of 41 have their middle at 1600, where Jericho is. The two places lie 1000
        // pixels and one degree of longitude apart, which the test of distances relies on.
        lm::writeFile(path(name + ".png"), makePicture({2000, 1500}, Qt::yellow));
        lm::writeFile(path(name + ".map"), lm::writeMap({{"Jericho", 31.86, 35.46, {1600, 700}, {1580, 680, 41, 41}},
                                                         {"Gaza", 31.5, 34.46, {600, 1060}, {580, 1040, 41, 41}}}));
    }
};

CLMLocationPtr verse(std::uint32_t chapter)
{
    // John is book 43 in a BCV, but 61 in the sync data of the book written above. The pane has to
    // bring both countings together to find the link.
    return std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(BCV(43, chapter, 1)));
}

CLMLocationPtr linkTo(const char* file, const char* caption = "")
{
    return CreateLocationFromUrl(MakeMediaUrl(illustrations, file, caption, {}));
}

void drag(QWidget* widget, QPoint from, QPoint to)
{
    // The pointer moves in one step and the button is released at the same point, so the whole way
    // counts as one drag from the first point to the last.
    QTest::mousePress(widget, Qt::LeftButton, {}, from);
    QTest::mouseMove(widget, to);
    QTest::mouseRelease(widget, Qt::LeftButton, {}, to);
}

} // namespace

class PicturePanesTest : public QObject
{
    Q_OBJECT

private slots:
    void picturesFollowThePassage()
    {
        const Desk desk;
        desk.addIllustrations();
        Program program;
        lm::addPicturePane(program);
        program.showPane(lm::picturePane);
        auto* const pane = static_cast<CLMImagePane*>(program.pane(lm::picturePane)->widget());
        const auto* const caption = pane->findChild<QLabel*>("pictureCaption");
        // The pictures are of one colour, so the pixel in the middle tells which one is shown,
        // whatever size it was scaled to.
        const auto middle = [pane] {
            const QImage seen = pane->findChild<lm::PictureArea*>()->viewport()->grab().toImage();
            return seen.pixelColor(seen.rect().center());
        };
        pane->OnSync(verse(3), false);
        QCOMPARE(caption->text(), "John 3:1 - A drawing");
        QCOMPARE(middle(), QColor(Qt::blue));

        // What can't be shown is named, and the next one is shown.
        pane->OnSync(verse(4), false);
        // The caption comes from the link and is there although the picture isn't; the colour
        // shows that the picture of John 3 went away.
        QCOMPARE(caption->text(), "John 4:1 - A drawing");
        QVERIFY(middle() != QColor(Qt::blue));
        pane->OnSync(verse(2), false);
        QCOMPARE(caption->text(), "Not Available");
        pane->OnSync(linkTo("night.png", "At night"), false);
        QCOMPARE(caption->text(), "At night");
        QCOMPARE(middle(), QColor(Qt::blue));

        // A photo that was changed meanwhile is seen as it is now.
        for (const Qt::GlobalColor color : {Qt::red, Qt::green}) {
            // This name isn't in the Media table. The file lies loose in the folder and is
            // overwritten under the same name, so a picture kept from the first round would still
            // be red in the second.
            lm::writeFile(desk.path("photo.png"), makePicture({60, 40}, color));
            pane->OnSync(linkTo("photo.png"), false);
            QCOMPARE(middle(), QColor(color));
            QTest::qWait(20); // files know their time by some milliseconds
        }
    }

    void aLinkToTheMapBeginsAtThePlaceThatItsWordsName()
    {
        const Desk desk;
        desk.addMap("land");
        LMLibrary::_sBook atlas;
        atlas.BOOKID = lm::BookId(0x01280188);
        atlas.CATEGORY = ebcDictionaries;
        QVERIFY(LM::services().m_library->AddBook(atlas));
        const auto linkOf = [](const char* words) {
            CLMMapLinkDialog dialog(nullptr, words);
            dialog.accept();
            return QString::fromStdString(dialog.GetMapUrl());
        };
        // Small letters and a blank at the end must not matter: "gaza " gives Gaza's 31.5 and
        // 34.46 from the map file. Words that name no place give a fixed point instead.
        QVERIFY2(linkOf("gaza ").contains("/31.5/34.46/"), qPrintable(linkOf("gaza ")));
        QVERIFY2(linkOf("there").contains("/31.7767/35.2345/"), qPrintable(linkOf("there")));

        // A name that the maps don't have may be meant for the place that was found, or for another.
        for (const int meant : {lm::idNo, lm::idYes}) {
            CLMMapLinkDialog dialog(nullptr, "gaza");
            for (QLineEdit* const field : dialog.findChildren<QLineEdit*>())
                if (field->text() == "gaza")
                    field->setText("Gergesa");
            // The answer is queued before accept(), which doesn't return while its question is
            // open. With No the link dialog stays unaccepted, with Yes the unknown name is taken.
            answerDialog([meant](QDialog& question) { question.done(meant); });
            dialog.accept();
            QCOMPARE(dialog.result() == QDialog::Accepted, meant == lm::idYes);
        }
    }

    void aMapKnowsItsPlacesAndDistances()
    {
        const Desk desk;
        desk.addMap("land");
        Program program;
        lm::addMapPane(program);
        program.showPane(lm::mapPane);
        auto* const pane = static_cast<CLMMapView*>(program.pane(lm::mapPane)->widget());
        auto* const map = pane->findChild<CLM9BitmapView*>();
        auto* const places = pane->findChild<lm::Tree*>();
        const auto says = [pane](const QString& text) {
            return std::ranges::any_of(pane->findChildren<QLabel*>(),
                                       [&](const QLabel* label) { return label->text().contains(text); });
        };
        // A link whose text is a place of the map leads to it.
        pane->OnSync(linkTo("land.png", "Gaza"), false);
        QCOMPARE(places->topLevelItemCount(), 2);
        QCOMPARE(places->currentItem()->text(0), "Gaza");
        QCOMPARE(map->zoom(), 1.0);

        const Follower follower;
        // The link has brought Gaza to the middle of the view at full size, so a click there hits
        // the place and sends its name to the other windows.
        const QPoint gaza = map->viewport()->rect().center();
        QTest::mouseClick(map->viewport(), Qt::LeftButton, {}, gaza);
        const auto place = std::dynamic_pointer_cast<CLMBookLocation>(follower.last);
        QVERIFY(place);
        QCOMPARE(place->GetReference()->GetWord(), "Gaza");
        // One degree is 1000 pixels wide here, so 50 pixels to the right are 0.05 degrees: 34.46
        // becomes 34.51, which is written as 34°30' east.
        drag(map->viewport(), gaza, gaza + QPoint(50, 0));
        QVERIFY(says("N 34°30'E   2 mi"));

        map->copyMap->trigger();
        // The whole map is copied, not the part that the window shows.
        QCOMPARE(QGuiApplication::clipboard()->image().size(), QSize(2000, 1500));

        // Another map has other places. Who passes by them with the Tab key hasn't chosen one.
        desk.addMap("other");
        pane->OnSync(linkTo("other.png"), false);
        places->setFocus(Qt::TabFocusReason);
        QCOMPARE(map->GetHighlightedPlace(), -1);
        QTest::keyClick(places, Qt::Key_Down);
        QVERIFY(map->GetHighlightedPlace() >= 0);
        // Only the picture goes; land.map stays. Even so no places may be listed, the missing file
        // is named, and there is nothing to enlarge.
        QFile::remove(desk.path("land.png"));
        pane->OnSync(linkTo("land.png"), false);
        QCOMPARE(places->topLevelItemCount(), 0);
        QVERIFY(says("land.png"));
        QVERIFY(!map->zoomIn->isEnabled());
        pane->OnSync(linkTo("other.png", "Gaza"), false);
        QCOMPARE(places->topLevelItemCount(), 2);

        // This view gets no link at all. It has to come up with the map and the place that were
        // shown last, "Gaza" of the other map.
        const CLMMapView next(program); // after a start
        QTRY_VERIFY(next.findChild<lm::Tree*>()->currentItem());
        QCOMPARE(next.findChild<lm::Tree*>()->currentItem()->text(0), "Gaza");
    }

    void aNameIsSeenWholeBesideItsPlace()
    {
        const Desk desk;
        lm::writeFile(desk.path("land.png"), makePicture({2000, 1500}, Qt::yellow));
        // The name reaches from 490 to 590, left of its point at 600. A window 180 pixels wide has
        // room for both only if it isn't centred on the point alone.
        lm::writeFile(desk.path("land.map"),
                      lm::writeMap({{"Capernaum", 32.9, 35.6, {600, 700}, {490, 690, 101, 21}}}));
        CLM9MapContainer land;
        QVERIFY(land.Open(illustrations, "land.png"));
        CLM9BitmapView map(land);
        map.resize(180, 300);
        map.show();
        map.Reset();
        map.SetHighlightedPlace(0);
        const QSize window = map.viewport()->size();
        // The left and right edges of the window, turned into map pixels, must enclose the name
        // and the point.
        QVERIFY(land.ToBitmap({0, 0}, window).x() < 490);
        QVERIFY(land.ToBitmap({window.width(), 0}, window).x() > 600);
    }

    void theWheelZoomsAtThePointer()
    {
        const Desk desk;
        desk.addMap("land");
        CLM9MapContainer land;
        QVERIFY(land.Open(illustrations, "land.png"));
        CLM9BitmapView map(land);
        map.resize(600, 400);
        map.show();
        map.Reset();
        // The whole map fits: of 600 / 2000 = 0.3 and 400 / 1500 = 0.267 the smaller one counts.
        QCOMPARE(map.zoom(), 400 / 1500.0);
        const auto turn = [&map](QPoint at, int steps) {
            // A step of a usual wheel is reported as 120, so steps can be given as whole numbers
            // here, below zero to make the map smaller.
            QWheelEvent event(at, map.viewport()->mapToGlobal(at), {}, {0, 120 * steps}, {}, {}, Qt::NoScrollPhase,
                              false);
            QApplication::sendEvent(map.viewport(), &event);
        };
        map.setZoom(1);
        const QPoint at(400, 100);
        const QPoint before = land.ToBitmap(at, map.viewport()->size());
        turn(at, 3);
        // Three steps of 0.1 each. The map pixel under the pointer stays there but for rounding,
        // which is why two pixels are allowed.
        QCOMPARE(map.zoom(), 1.3);
        QVERIFY((land.ToBitmap(at, map.viewport()->size()) - before).manhattanLength() <= 2);
        // Many steps end at the limits, and the same way leads back.
        turn(at, 1000);
        // Steps beyond the limit aren't saved up: from 5.0 forty steps back are 4.0 less and give
        // 1.0 at once. At the lower limit the map is no wider than the window, and nothing is left
        // to scroll.
        QCOMPARE(map.zoom(), 5.0);
        turn(at, -40);
        QCOMPARE(map.zoom(), 1.0);
        turn(at, -1000);
        QCOMPARE(map.horizontalScrollBar()->maximum(), 0);
    }
};

int main(int argc, char** argv)
{
    return runTest<PicturePanesTest>(argc, argv);
}
#include "PicturePanesTest.moc"
