/*
 * Plays the mouse and keyboard over a font size gallery and reads what reaches the shared
 * settings. A look at an item writes its value there at once, leaving puts the earlier value back,
 * and a click or Return makes the new one stay. The items fall from 173 to 168 in cells of 30
 * pixels, so item i holds 173 - i, and the helpers for place and size rest on that.
 */
#include "kit/SettingGallery.h"

#include <QMenu>
#include <QSignalSpy>
#include <QTest>

class SettingGalleryTest : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        // Runs before each test. Fresh settings come before the gallery is built, so no size
        // chosen in an earlier test is taken for the value to go back to.
        CLMSettings::Reset(std::make_unique<CLMSettings>());
        m_gallery = std::make_unique<CLMFontSizeGallery>(
            std::vector<lm::GalleryItem>{{173}, {172}, {171}, {170}, {169}, {168}}, QSize(30, 30), 6);
        m_gallery->resize(m_gallery->sizeHint());
        m_gallery->show();
    }

    void lookingAroundChangesNothing()
    {
        const QSignalSpy previews(m_gallery.get(), &CLMSettingGallery::previewed);
        const int before = size();
        for (const int item : {0, 4, 5}) {
            QTest::mouseMove(m_gallery.get(), middleOf(item));
            QCOMPARE(size(), 173 - item);
        }
        leave();
        QCOMPARE(size(), before);
        // Three looks and the return to the old value on leaving make four signals.
        QCOMPARE(previews.size(), 4);
    }

    void choiceStays()
    {
        QTest::mouseMove(m_gallery.get(), middleOf(1));
        QTest::mouseClick(m_gallery.get(), Qt::LeftButton, {}, middleOf(1));
        leave();
        QCOMPARE(size(), 172);
        QCOMPARE(m_gallery->checked(), 172);
        // What is kept for the next look is the choice.
        QTest::mouseMove(m_gallery.get(), middleOf(4));
        leave();
        QCOMPARE(size(), 172);
    }

    void valueThatHoldsNeedsNoPreview()
    {
        const QSignalSpy previews(m_gallery.get(), &CLMSettingGallery::previewed);
        // Item 2 holds 171, which is already set, so neither the look nor the leaving has anything
        // to tell.
        QTest::mouseMove(m_gallery.get(), middleOf(2));
        leave();
        QCOMPARE(previews.size(), 0);
    }

    void choiceClosesTheMenusThatLedToIt()
    {
        auto* const gallery = new lm::Gallery({{1}, {2}}, {30, 30}, 2);
        QMenu menu;
        menu.addMenu(gallery->makeMenu(&menu))->setText("Colors");
        menu.popup({});
        menu.setActiveAction(menu.actions().front());
        // A submenu may open after a short delay, so the test waits for the gallery before it
        // clicks.
        QTRY_VERIFY(gallery->isVisible());
        QTest::mouseClick(gallery, Qt::LeftButton, {}, {15, 15});
        QVERIFY(!menu.isVisible());
    }

    void leavingWithoutALookWritesNothing()
    {
        // Set behind the gallery's back: if leaving without a look wrote the remembered 171, this
        // 169 would be lost.
        CLMSettings::Instance()->m_bookfontsize.m_value = 169;
        leave();
        QCOMPARE(size(), 169);
    }

    void worksByKeys()
    {
        QTest::keyClick(m_gallery.get(), Qt::Key_Right); // from 171, the third
        QCOMPARE(size(), 170);
        QTest::keyClick(m_gallery.get(), Qt::Key_Return);
        leave();
        QCOMPARE(size(), 170);

        const QSignalSpy chosen(m_gallery.get(), &lm::Gallery::chosen);
        // No arrow key comes first, so Return has to choose the item already marked, 170.
        QTest::keyClick(m_gallery.get(), Qt::Key_Return); // at once
        QCOMPARE(chosen.value(0), QVariantList{170});
    }

private:
    static int size() { return CLMSettings::Instance()->m_bookfontsize.m_value; }
    static QPoint middleOf(int item) { return {item * 30 + 15, 15}; }
    void leave()
    {
        QEvent event(QEvent::Leave);
        QCoreApplication::sendEvent(m_gallery.get(), &event);
    }

    std::unique_ptr<CLMSettingGallery> m_gallery;
};

QTEST_MAIN(SettingGalleryTest)
#include "SettingGalleryTest.moc"
