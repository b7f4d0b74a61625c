/*
 * Checks how KeySet combines, shifts, widens and stores keys, against small sets worked out by
 * hand.
 */
#include "lmfind/KeySet.h"

#include <QtTest>

using lm::KeySet;

class KeySetTest : public QObject
{
    Q_OBJECT

private slots:
    void combines();
    void spreads_data();
    void spreads();
    void storedSetsReadBack();
};

void KeySetTest::combines()
{
    // Out of order and with 1 twice, yet the union below has it once.
    const KeySet a({5, 1, 3, 1});
    const KeySet b({3, 4});
    QCOMPARE(a.combined(KeySet::Operator::And, b), KeySet({3}));
    QCOMPARE(a.combined(KeySet::Operator::Or, b), KeySet({1, 3, 4, 5}));
    QCOMPARE(a.combined(KeySet::Operator::Xor, b), KeySet({1, 4, 5}));
    QCOMPARE(a.combined(KeySet::Operator::AndNot, b), KeySet({1, 5}));
    // 1 would become -2 and drops out.
    QCOMPARE(a.shifted(-3, 20), KeySet({0, 2}));
    // The limit itself is outside: 5 would become 7, past 6.
    QCOMPARE(a.shifted(2, 6), KeySet({3, 5}));
}

void KeySetTest::spreads_data()
{
    QTest::addColumn<std::vector<int>>("keys");
    QTest::addColumn<std::vector<int>>("widened");
    QTest::newRow("close to each other") << std::vector{4, 7} << std::vector{2, 3, 4, 5, 6, 7, 8, 9};
    // 4 reaches 2 to 6 and 10 reaches 8 to 12; 7 stays out, and so does 12, the end.
    QTest::newRow("apart") << std::vector{4, 10} << std::vector{2, 3, 4, 5, 6, 8, 9, 10, 11};
    QTest::newRow("at the start") << std::vector{0} << std::vector{0, 1, 2};
    QTest::newRow("none") << std::vector<int>() << std::vector<int>();
}

void KeySetTest::spreads()
{
    QFETCH(std::vector<int>, keys);
    QFETCH(std::vector<int>, widened);
    QCOMPARE(KeySet(keys).widened(2, 12), KeySet(widened));
}

void KeySetTest::storedSetsReadBack()
{
    const KeySet set({0, 7, 8, 12});
    // Four bytes of count, lowest first, then a bit per key, highest first: 0x88 in the second
    // byte means keys 8 and 12.
    const QByteArray bytes("\x0D\x00\x00\x00\x81\x88", 6);
    QCOMPARE(set.stored(13), bytes);
    QCOMPARE(KeySet::fromStored(bytes), set);
    // A count beyond the bytes yields the keys that are there.
    QCOMPARE(KeySet::fromStored(QByteArray("\xFF\xFF\xFF\xFF\x81", 5)), KeySet({0, 7}));
    QCOMPARE(KeySet::fromStored("\x01"), KeySet());
}

QTEST_GUILESS_MAIN(KeySetTest)
#include "KeySetTest.moc"
