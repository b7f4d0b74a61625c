/*
 * Checks how references and addresses that readers type become links. The first tests hand text
 * that ends at the caret to lm::findTypedReference and look at what part it takes, whether a lone
 * number counts, and which address comes out. The others fill in the link dialogs without showing
 * them, accept them and read the result. All share one set of services, made before the first test
 * and released after the last.
 */
#include "locations/InternalUrl.h"
#include "locations/MediaLocation.h"
#include "locations/Versification.h"
#include "shell/tests/SharedServices.h"
#include "views/LinkDialogs.h"
#include "views/TypedReference.h"

#include <QComboBox>
#include <QDoubleSpinBox>
#include <QLineEdit>
#include <QTemporaryDir>
#include <QTest>

/// Links that readers put into their texts.
class WrittenLinksTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { makeServices(); }
    void cleanupTestCase() { LM::CLMGlobalObjects::Release(); }

    void findsTheReferenceBeforeTheCaret_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("found");
        // The text is also the name of its row, so a failure shows it. An empty second value means
        // that nothing may be found.
        const auto row = [](const char* text, const char* found) { QTest::newRow(text) << QString(text) << found; };
        row("John 3:16 ", "John 3:16");
        row("John 3.16 ", "John 3.16");
        row("as in John 3:16-18, ", "John 3:16-18");
        row("as 1 John 4:8.\"", "1 John 4:8");
        row("(1 Cor 13:4ff) ", "1 Cor 13:4ff");
        row("Song of Solomon 2:1)", "Song of Solomon 2:1");
        // A time of day looks like chapter and verse, but has no book before it.
        row("we meet at 3:16 ", "");
        // A longer name that merely begins like a book's is no reference.
        row("Jonathan 3:16 ", "");
        // The chapter has only 36 verses.
        row("John 3:99 ", "");
        row("as 3 John 1:15 ", "3 John 1:15"); // which only the Greek text counts
        row("of 1 John 4:8 - 2 John 1:2,", "1 John 4:8 - 2 John 1:2");
        row("of Sirach 24:1,", "Sirach 24:1");
        row("and Psalm 151:2 ", "Psalm 151:2");
        // The name of a Bible in brackets belongs to the reference, the closing bracket doesn't.
        // Other words in brackets, as in the next row, part the reference from the caret, and
        // nothing is found.
        row("Jonah 2:1 (RV1909)", "Jonah 2:1 (RV1909");
        row("Jonah 2:1 (see below)", "");
        row("his peace (John 14:27a) ", "John 14:27a");
        row("Joh 3,16b, ", "Joh 3,16b");
        row("Isa 53:4b-6 ", "Isa 53:4b-6");
        row("as 1. Jn 4:18 ", "1. Jn 4:18");
        row("1. Rom 8:28 ", "Rom 8:28"); // the first of a list
        // Of a list only the last item is taken, the one before the caret. It has no book of its
        // own and gets it from the items before.
        row("see Ps 23; 24:1 ", "24:1");
        row("John 3:16; 4:2; 5:1-3 ", "5:1-3");
        // Here even the chapter comes from before: the 20 stands for Gal 2:20.
        row("Gal 2,16.20 ", "20");
        row("see Rom 3,21-26.28f. ", "28f");
        row("Ps 23; 24:1.3 ", "3");
        // In German this is a date, though "am" could also be short for Amos.
        row("am 5.1.20 ", "");
        // After verse 16 come a lower number here and one beyond the end of the chapter in the
        // next row; neither is taken as a further verse.
        row("Joh 3,16.5 ", "");
        row("Joh 3,16.2026 ", "");
        row("Ps 23; 24:1 and Romans 8 : 28;", "Romans 8 : 28");
        row("so Ph. 1:7 ", "Ph. 1:7");
        row("Πρ 5:3 ", ""); // Greek for Acts, and the keys of "Pr"
    }

    void findsTheReferenceBeforeTheCaret()
    {
        QFETCH(QString, text);
        // The start and end found are positions in the given text, the end being the one after the
        // last letter. No reference becomes an empty string, which equals the empty value of a
        // row.
        const auto reference = lm::findTypedReference(text, *LM::services().m_bookMap, "KJV", lm::BookId(1));
        QTEST(reference ? text.mid(reference->start, reference->end - reference->start) : QString(), "found");
    }

    void aNumberAloneIsAReferenceWhereItCantBeAnythingElse()
    {
        const auto isVerse = [](const QString& text) {
            const auto reference = lm::findTypedReference(text, *LM::services().m_bookMap, "KJV", lm::BookId(1));
            return reference && reference->isVerse;
        };
        // Books of one chapter, such as Jude, take a lone number as a verse. With others the words
        // around it decide: "see John 3 " is in this list, the bare "John 3 " in the next.
        for (const char* const verse : {"in Jude 3 ",     "3 John 15 ", "Philemon 6. ",  "2 Jn 5-6 ",
                                        "John 3:16 ",     "Joh 3,16 ",  "1 Joh 1,9f ",   "Joh 3, 16f ",
                                        "Am 5.1 ",        "Jn 3.5.",    "of Psalm 23. ", "of Psalm 23\u00A0",
                                        "(Romans 8)",     "1 Cor 13 ",  "Ps 23 ",        "Song of Solomon 2 ",
                                        "Rom 8 ",         "Ps. 23 ",    "Gen 1 ",        "Phil 4 ",
                                        "Luke 15 ",       "(Mark 3 ",   "see John 3 ",   "Matthew 5-7 ",
                                        "Mt 5 ",          "Apg 2 ",     "1. Kor. 13 ",   "5. Mose 29 ",
                                        "Romans 8 : 28 ", "(Ob 15)",    "siehe Hab 3 "})
            QVERIFY2(isVerse(verse), verse);
        // It is enough that isVerse is false, whether or not a reference is found. Some could be
        // ordinary words or decimal numbers, as "am 3,5 "; others go beyond their book, as "Romans
        // 80 " and "Phil 5 ".
        for (const char* const other :
             {"John 3 ",   "Jude 30 ",    "let 3 ",     "am 3,5 ",   "it must be 3 ", "Susanna 3 ", "on page 3 ",
              "1 Joh.4, ", "1. Jn 4:18 ", "Ruth 4, 1 ", "am 5.1. ",  "Mi 3.5.",       "Mark 3 ",    "Acts 2 ",
              "Is 5 ",     "romans 8 ",   "Psalm 23, ", "Psalm 23.", "Romans 80 ",    "Phil 5 ",    "Dan 3 ",
              "Song 5 ",   "No 15 ",      "Hab 3 ",     "Ob 1 "})
            QVERIFY2(!isVerse(other), other);
    }

    /// Another Bible may have that name one day, or with somebody else.
    void aReferenceCountsAsMostBiblesDo()
    {
        const CLMBookMap& map = *LM::services().m_bookMap;
        const auto link = [&map](const QString& text) {
            return QString::fromStdString(lm::findTypedReference(text, map, "RV1909", lm::BookId(1))->url);
        };
        // What RV1909 counts as Jonah 2:1 is 1:17 in the KJV, and the address is written in the
        // KJV's count, first and last verse. Verses 1 to 3 therefore become 1:17 to 2:2 and cross
        // a chapter.
        QVERIFY(link("see Jonah 2:1 ").contains("/32/1/17/32/1/17/KJV/"));
        QVERIFY(link("see Jonah 2:1-3 ").contains("/32/1/17/32/2/2/KJV/"));
    }

    void linksLeadWhereTheReaderSays_data()
    {
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("url");
        QTest::newRow("page") << "www.example.org/a b"
                              << "http://www.example.org/a%20b";
        QTest::newRow("with its scheme") << "https://example.org"
                                         << "https://example.org";
        QTest::newRow("mail") << "paul@example.org"
                              << "mailto:paul@example.org";
    }

    void linksLeadWhereTheReaderSays()
    {
        QFETCH(QString, typed);
        CLMCreateLinkDialog dialog(nullptr);
        auto* const kind = dialog.findChild<QComboBox*>();
        // Found by a word in its label, so the order of the kinds may change, but the label has to
        // keep "web".
        kind->setCurrentIndex(kind->findText("web", Qt::MatchContains));
        dialog.findChild<QLineEdit*>()->setText(typed);
        // The address is read only after accept(), as it would be when the reader confirms the
        // dialog.
        dialog.accept();
        QTEST(QString::fromStdString(dialog.GetLinkUrl()), "url");
    }

    void aFileIsLinkedByItsKind()
    {
        QTemporaryDir folder;
        // The files stay empty, so their kind can only come from their names.
        for (const auto& [name, isMedium] : {std::pair("ark.png", true), std::pair("sermon.odt", false)}) {
            QFile file(folder.filePath(name));
            QVERIFY(file.open(QIODevice::WriteOnly));
            CLMMediaLinkDialog dialog;
            dialog.findChild<QLineEdit*>()->setText(file.fileName());
            dialog.accept();
            const CLMLocationPtr location = CreateLocationFromUrl(dialog.GetLinkUrl());
            const auto* const medium = dynamic_cast<const CLMMediaLocation*>(location.get());
            QCOMPARE(medium != nullptr, isMedium);
            // Only a medium has a path to check; for the other file the comparison holds by
            // itself.
            QCOMPARE(medium ? medium->FindFile() : file.fileName(), file.fileName());
        }
    }

    void degreesAreReadAsMapsWriteThem()
    {
        // Puts the locale back even when a QCOMPARE below leaves the function early.
        const auto back = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
        // Set before the dialog is built, since widgets take the default locale at that time. In
        // German the comma is the decimal sign, yet the point must be read as one too.
        QLocale::setDefault(QLocale("de_DE"));
        const CLMMapLinkDialog dialog;
        auto* const north = dialog.findChild<QDoubleSpinBox*>();
        for (const char* const typed : {"3.5", "3,5"}) {
            // What is typed replaces the number of the round before.
            north->selectAll();
            QTest::keyClicks(north, typed);
            QCOMPARE(north->value(), 3.5);
        }
    }
};

QTEST_MAIN(WrittenLinksTest)
#include "WrittenLinksTest.moc"
