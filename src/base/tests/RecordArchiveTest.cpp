/*
 * Checks that a record written as XML text reads back equal, that the layout of earlier programs
 * is still accepted, and that damage costs no more than what it touched. The damage cases write
 * the constant desk, alter the text and read it into a fresh Desk, so a field that was lost shows
 * its default. The state returned by readRecord is checked along with the values: complete,
 * damaged or unreadable.
 */
#include "base/RecordArchive.h"

#include <QTest>

namespace
{

enum class Colour { red, green };

struct Window {
    QString title;
    std::pair<std::int32_t, bool> place{-1, true};
    LM_RECORD(title, place)
    bool operator==(const Window&) const = default;
};

struct Desk {
    std::int32_t id = 1;
    Colour colour = Colour::red;
    std::vector<Window> windows;
    std::string note = "none";
    double share = 0.5;
    bool open = false;
    LM_RECORD(id, colour, windows, note, share, open)
    bool operator==(const Desk&) const = default;
};

// Each field of the desk differs from its default, so one that was not read can't pass unnoticed.
// The second title needs escaping and holds a line end, a tab and a letter outside ASCII; 1.0 / 3
// comes back equal only if enough digits are written.
const Desk desk{-16711933, Colour::green, {{"a", {1, false}}, {" <b> & \"c\"\r\n\tλ", {2, true}}},
                "it's",    1.0 / 3,       true};

} // namespace

class RecordArchiveTest : public QObject
{
    Q_OBJECT

private slots:
    void whatIsWrittenComesBack()
    {
        Desk read;
        QCOMPARE(lm::readRecord(lm::writeRecord("Desk", desk), "Desk", read), lm::RecordState::complete);
        QVERIFY(read == desk);
    }

    /// As earlier programs stored it: attributes, item versions, and no last line.
    void olderTextsAreRead()
    {
        // note, share and open are missing here, yet the state is complete and they keep their
        // defaults. A zero byte follows the text and must not count as damage.
        const QByteArray text = R"(<?xml version="1.0" encoding="UTF-8" standalone="yes" ?>
<!DOCTYPE boost_serialization>
<boost_serialization signature="serialization::archive" version="3">
<Desk class_id="0" tracking_level="0" version="0">
	<id>7</id>
	<colour>1</colour>
	<windows class_id="1" tracking_level="0" version="0">
		<count>1</count>
		<item_version>0</item_version>
		<item class_id="2" tracking_level="0" version="0">
			<title>x &lt; y</title>
			<place class_id="3" tracking_level="0" version="0">
				<first>4</first>
				<second>0</second>
			</place>
		</item>
	</windows>
</Desk>
)" + QByteArray(1, '\0');
        Desk read;
        QCOMPARE(lm::readRecord(text, "Desk", read), lm::RecordState::complete);
        QVERIFY(read == (Desk{7, Colour::green, {{"x < y", {4, false}}}}));
    }

    void damageCostsWhatWasDamaged_data()
    {
        QTest::addColumn<QByteArray>("old");
        QTest::addColumn<QByteArray>("damage");
        QTest::newRow("number") << QByteArray("<colour>1") << QByteArray("<colour>x");
        QTest::newRow("number too large") << QByteArray("<colour>1") << QByteArray("<colour>99999999999");
        QTest::newRow("opening tag") << QByteArray("<colour>") << QByteArray("<col~ur>");
        QTest::newRow("start of a tag") << QByteArray("<colour>") << QByteArray("#colour>");
        QTest::newRow("closing tag") << QByteArray("1</colour>") << QByteArray("x#/colour>");
        // The size is given because the bytes would otherwise end at the first zero. It matches
        // the 11 characters replaced, so the rest of the text keeps its position.
        QTest::newRow("zero bytes") << QByteArray("<colour>1</") << QByteArray("\0\0\0\0\0\0\0\0\0\0\0", 11);
        QTest::newRow("no text") << QByteArray("<colour>1") << QByteArray("<colour>\xFF\xFE");
    }

    void damageCostsWhatWasDamaged()
    {
        QFETCH(QByteArray, old);
        QFETCH(QByteArray, damage);
        QByteArray text = lm::writeRecord("Desk", desk);
        // Without a match, replace() would change nothing and the row would test an undamaged
        // text.
        QVERIFY(text.contains(old));
        Desk read;
        QCOMPARE(lm::readRecord(text.replace(old, damage), "Desk", read), lm::RecordState::damaged);
        // Only the colour may be lost. Once it is set right, the comparison covers the other
        // fields, including those that follow the damage.
        read.colour = desk.colour;
        QVERIFY(read == desk);
    }

    void aDamagedItemIsLeftOut()
    {
        Desk read;
        // Only the first window has 1 there, the second has 2. The whole item goes, rather than
        // staying with a default place.
        const QByteArray text = lm::writeRecord("Desk", desk).replace("<first>1", "<first>?");
        QCOMPARE(lm::readRecord(text, "Desk", read), lm::RecordState::damaged);
        QCOMPARE(read.windows.size(), 1U);
        QVERIFY(read.windows.front() == desk.windows.back());
    }

    void aTextThatEndsEarlyGivesWhatItHolds()
    {
        const QByteArray text = lm::writeRecord("Desk", desk);
        Desk read;
        // The cut leaves "<sh", so share and open keep their defaults while the four fields before
        // them are kept.
        QCOMPARE(lm::readRecord(text.left(text.indexOf("<share>") + 3), "Desk", read), lm::RecordState::damaged);
        QVERIFY(read == (Desk{desk.id, desk.colour, desk.windows, desk.note}));
    }

    void otherTextsAreNoRecord_data()
    {
        QTest::addColumn<QByteArray>("text");
        QTest::newRow("nothing") << QByteArray();
        QTest::newRow("zero byte") << QByteArray(1, '\0');
        // The content is that of a desk, but the name of the record decides.
        QTest::newRow("another record") << lm::writeRecord("Window", desk);
    }

    void otherTextsAreNoRecord()
    {
        QFETCH(QByteArray, text);
        Desk read;
        QCOMPARE(lm::readRecord(text, "Desk", read), lm::RecordState::unreadable);
        QVERIFY(read == Desk());
    }
};

QTEST_GUILESS_MAIN(RecordArchiveTest)
#include "RecordArchiveTest.moc"
