/*
 * Takes the preferences through saving, restarting and damage, and checks what is left of them and
 * what the user is told. Every test has a data folder of its own, where SaveSettings writes an
 * entry of the user archive. Between saving and restarting, the tests change that entry or the
 * whole archive file. LoadSettings and SaveSettings return a message for the user, which is empty
 * when all went well.
 */
#include "core/Settings.h"
#include "base/SafeFile.h"
#include "core/AppPaths.h"
#include "core/SettingsFile.h"
#include "core/UserArchive.h"

#include <QRegularExpression>
#include <QTemporaryDir>
#include <QTest>

namespace
{

const std::string stored = "settings\\lanternist.settings.xml";

QByteArray storedText()
{
    // A missing entry and an empty one look the same to the caller.
    return QByteArray::fromStdString(ReadUserArchiveText(stored).value_or(""));
}

/// The record without the lines around it.
QByteArray record(const QByteArray& text)
{
    // Both tags must be in the text, as sliced doesn't accept the -1 of a failed search. The slice
    // ends before the closing tag, which is therefore added again.
    const qsizetype begin = text.indexOf("<Settings>");
    return text.sliced(begin, text.indexOf("</Settings>") - begin) + "</Settings>\n";
}

/// Another value for every preference.
QByteArray changeAll(const QByteArray& text)
{
    QString changed;
    for (const QString& line : QString::fromUtf8(text).split(u'\n')) {
        // Matches only a line that holds a whole element: the opening tag with its indent, the
        // value, and the closing tag. Lines that merely open or close a group pass unchanged.
        static const QRegularExpression leaf("^(\\s*<(\\w+)>)([^<]*)(</.*)$");
        const QRegularExpressionMatch match = leaf.match(line);
        const QString value = match.captured(3);
        bool isNumber = false;
        const int number = value.toInt(&isNumber);
        // 0 becomes 1 and 1 becomes 0, so a switch stays a valid switch; 3 becomes 4. Text gets a
        // letter beyond ASCII and an escaped "<" to test the encoding both ways.
        const QString other = isNumber ? QString::number(number == 1 ? 0 : number + 1) : value + " λ &lt;";
        // A changed count would no longer fit the number of items behind it.
        const bool isPreference = match.hasMatch() && match.captured(2) != "count";
        changed += (isPreference ? match.captured(1) + other + match.captured(4) : line) + u'\n';
    }
    // Each piece got a line break, which is one more than the text had.
    changed.chop(1);
    return changed.toUtf8();
}

} // namespace

class SettingsTest : public QObject
{
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> m_folder;

    /// As a new start of the program finds it.
    static QString restart()
    {
        // Without the instance in memory, LoadSettings has to go by what is on disk.
        CLMSettings::Reset(nullptr);
        return LoadSettings();
    }

    QStringList damagedFiles() const { return QDir(m_folder->path()).entryList({QStringLiteral("user.db.damaged-*")}); }

private slots:
    void init()
    {
        // Replacing the pointer also deletes the folder of the test before. The settings are reset
        // too, or that test's values would carry over.
        m_folder = std::make_unique<QTemporaryDir>();
        qputenv("LANTERNIST_DATA", m_folder->path().toUtf8());
        CLMSettings::Reset(nullptr);
    }

    void aNewUserHasTheDefaults()
    {
        QCOMPARE(LoadSettings(), QString());
        QVERIFY(CLMSettings::Instance()->m_layoutfile.m_modified);
        QCOMPARE(SaveSettings(), QString());
        // The expected file holds the record alone. Comparing lists of lines lets a failure name
        // the first line that differs.
        const QByteArray expected = lm::readFile(QStringLiteral(TEST_DATA "/new-user.settings.xml"));
        QCOMPARE(record(storedText()).split('\n'), expected.split('\n'));
    }

    void everyPreferenceSurvivesARestart()
    {
        // Puts the defaults into the archive, so that there is a text to change.
        SaveSettings();
        const QByteArray changed = changeAll(storedText());
        QVERIFY(WriteUserArchiveEntry(stored, changed.toStdString()));
        QCOMPARE(restart(), QString());
        QCOMPARE(CLMSettings::Instance()->m_tocfontface.m_value, "Arial λ <");
        QVERIFY(CLMSettings::Instance()->m_ribbonmode.m_value);
        QCOMPARE(SaveSettings(), QString());
        QCOMPARE(storedText().split('\n'), changed.split('\n'));
    }

    void listsSurviveARestart()
    {
        // A negative number and an unsorted list: sign, flags and order must all come back.
        CLMSettings::Instance()->m_booksettings.m_passagebibles = {{-16711933, true}, {7, false}};
        CLMSettings::Instance()->m_parallel.m_TranslationList = {3, 1, 2};
        // A list the user emptied must stay empty.
        CLMSettings::Instance()->m_webdefine.m_searchengines.clear();
        SaveSettings();
        restart();
        const std::shared_ptr<CLMSettings> settings = CLMSettings::Instance();
        QCOMPARE(settings->m_booksettings.m_passagebibles, (LMBookSelect::BookList{{-16711933, true}, {7, false}}));
        QCOMPARE(settings->m_parallel.m_TranslationList, (std::vector<std::int32_t>{3, 1, 2}));
        QVERIFY(settings->m_webdefine.m_searchengines.empty());
    }

    /// Whatever comes into the archive while the program is open, what the user chooses here holds.
    void choicesOfTwoComputersAreJoined()
    {
        // The first state, kept in "before", has 5 for both. The second, kept in "later", has
        // theme 6 and font size 20 and stands for the other computer's choices.
        CLMSettings::Instance()->m_masterBible = 5;
        CLMSettings::Instance()->m_theme = 5;
        SaveSettings();
        const QString path = CLMAppPaths().GetUserArchiveFile();
        const QByteArray before = lm::readFile(path);
        restart();
        CLMSettings::Instance()->m_theme = 6;
        CLMSettings::Instance()->m_tocfontsize = 20;
        SaveSettings();
        const QByteArray later = lm::readFile(path);

        // The program starts from the first state again and knows nothing of the second.
        lm::writeFile(path, before);
        restart();
        const std::shared_ptr<CLMSettings> settings = CLMSettings::Instance();
        settings->m_masterBible = 7;
        settings->m_theme = 9;
        SaveSettings();
        // The file is exchanged while the program runs, so the next save meets values it never
        // loaded.
        lm::writeFile(path, later);
        settings->m_theme = 5; // as at the start
        SaveSettings();
        restart();
        // 7 was chosen here and beats the file's 5. Theme 5 was chosen here too and beats the
        // file's 6, although it equals the value at the start. The font size wasn't touched here,
        // so the file's 20 stays.
        QCOMPARE(CLMSettings::Instance()->m_masterBible.m_value, 7);
        QCOMPARE(CLMSettings::Instance()->m_theme.m_value, 5);
        QCOMPARE(CLMSettings::Instance()->m_tocfontsize.m_value, 20);

        CLMSettings::Instance()->m_masterBible = 8;
        SaveSettings();
        lm::writeFile(path, before); // an older copy
        // Nothing was changed since the last save, yet this one has to put the 8 back over the 5
        // of the older copy.
        SaveSettings();
        restart();
        QCOMPARE(CLMSettings::Instance()->m_masterBible.m_value, 8);
    }

    void damageIsReportedAndKeptAside()
    {
        CLMSettings::Instance()->m_theme = 2;
        CLMSettings::Instance()->m_panetheme = 3;
        CLMSettings::Instance()->m_quickinfodelay = 900;
        SaveSettings();
        // Breaks the tag around the 3 of m_panetheme. The values before and after it, 2 and 900,
        // must still be read, while the broken one comes back as 10.
        const QByteArray broken = storedText().replace("<m_value>3</m_value>", "<m_va##~");
        QVERIFY(WriteUserArchiveEntry(stored, broken.toStdString()));

        const QByteArray file = lm::readFile(CLMAppPaths().GetUserArchiveFile());
        // The damaged file is put back after the first round, so the second must keep another copy
        // and leave the first as it was.
        for (const int time : {1, 2}) {
            const QString told = restart();
            QCOMPARE(CLMSettings::Instance()->m_theme.m_value, 2);
            QCOMPARE(CLMSettings::Instance()->m_panetheme.m_value, 10);
            QCOMPARE(CLMSettings::Instance()->m_quickinfodelay.m_value, 900);
            const QStringList kept = damagedFiles();
            QCOMPARE(kept.size(), time);
            QVERIFY2(std::ranges::any_of(kept, [&](const QString& name) { return told.contains(name + u'.'); }),
                     qPrintable(told));
            for (const QString& name : kept)
                QCOMPARE(lm::readFile(m_folder->filePath(name)), file);
            // The restart before has put a sound archive in place, so there is nothing more to
            // tell.
            QCOMPARE(restart(), QString());
            lm::writeFile(CLMAppPaths().GetUserArchiveFile(), file);
        }
    }

    /// The check sum of the entry no longer holds, and what is behind the damage can't be unpacked.
    void aDamagedArchiveGivesWhatItStillHolds()
    {
        CLMSettings::Instance()->m_masterBible = 5;
        SaveSettings();
        const QString path = CLMAppPaths().GetUserArchiveFile();
        QByteArray bytes = lm::readFile(path);
        // XOR with a value other than zero is certain to change the byte.
        bytes[bytes.size() / 2] ^= 0x55;
        lm::writeFile(path, bytes);
        QVERIFY(!restart().isEmpty());
        QCOMPARE(CLMSettings::Instance()->m_masterBible.m_value, 5);
        QCOMPARE(lm::readFile(m_folder->filePath(damagedFiles().value(0))), bytes);
        QCOMPARE(restart(), QString());
        QCOMPARE(CLMSettings::Instance()->m_masterBible.m_value, 5);
    }

    void anArchiveThatWasCutOffGivesWhatItStillHolds()
    {
        CLMSettings::Instance()->m_masterBible = 5;
        SaveSettings();
        QVERIFY(WriteUserArchiveEntry("studyview\\sermon", std::string("windows")));
        const QString path = CLMAppPaths().GetUserArchiveFile();
        QFile file(path);
        // A ZIP archive ends with its directory and a closing record of at least 22 bytes. Cutting
        // 30 destroys that record, while the entries, which come first, keep their bytes.
        QVERIFY(file.resize(file.size() - 30));
        QVERIFY(restart().contains(damagedFiles().value(0)));
        QCOMPARE(CLMSettings::Instance()->m_masterBible.m_value, 5);
        QCOMPARE(ReadUserArchiveText("studyview\\sermon"), "windows");
        QCOMPARE(restart(), QString());
    }

    void anEmptiedArchiveIsToldOnce()
    {
        // An archive of no bytes counts as damaged, unlike a missing one, which is what a new user
        // has.
        lm::writeFile(CLMAppPaths().GetUserArchiveFile(), {});
        QVERIFY(!restart().isEmpty());
        QCOMPARE(restart(), QString());
        QCOMPARE(damagedFiles().size(), 1);
    }

    void aDamagedStudyViewIsMissedAloud()
    {
        SaveSettings();
        QVERIFY(WriteUserArchiveEntry("studyview\\sermon", std::string("windows") + QString(300, u'w').toStdString()));
        const QString path = CLMAppPaths().GetUserArchiveFile();
        QByteArray bytes = lm::readFile(path);
        // The name stands first in front of the entry's data and again in the directory at the
        // end; indexOf finds the first. It has six letters, so 8 hits the third byte behind it.
        bytes[bytes.indexOf("sermon") + 8] ^= 0x55;
        lm::writeFile(path, bytes);
        QVERIFY(restart().contains("study views"));
        QCOMPARE(damagedFiles().size(), 1);
        QCOMPARE(restart(), QString());
    }

    void whatCannotBeSavedIsSaid_data()
    {
        QTest::addColumn<QString>("home");
        QTest::newRow("no home") << "";
        // This path exists but can't have anything below it.
        QTest::newRow("not a folder") << "/dev/null";
    }

    void whatCannotBeSavedIsSaid()
    {
        QFETCH(QString, home);
        qputenv("LANTERNIST_DATA", home.toUtf8());
        // With these two gone there is no other place to fall back on. They stay unset for later
        // tests, which rely on LANTERNIST_DATA from init.
        qunsetenv("XDG_DATA_HOME");
        qunsetenv("HOME");
        QVERIFY(SaveSettings().startsWith("Your preferences could not be saved."));
    }

    void booksThatBecomeOneAreListedOnce()
    {
        CLMSettings settings;
        settings.m_booksettings.m_refbibles = {{1, false}, {3, false}, {2, true}};
        settings.m_drpsettings.m_alternateTranslations = {2, 1};
        // Book 1 becomes 2 and the others stay, so 2 is now listed twice. One is left at the first
        // place, and it is ticked because one of the two was. The plain list 2, 1 shrinks to a
        // single 2.
        settings.ForEachBook([](std::int32_t& book) { book = std::max(book, 2); });
        QCOMPARE(settings.m_booksettings.m_refbibles, (LMBookSelect::BookList{{2, true}, {3, false}}));
        QCOMPARE(settings.m_drpsettings.m_alternateTranslations, std::vector{2});
    }

    void copyOptionsAreOfferedInOrder()
    {
        LMEcSettings::CLMEcBibleSettings settings;
        const std::vector<LMEcSettings::SettingDesc*> options = settings.GetOptions();
        QCOMPARE(options.size(), 22U);
        QCOMPARE(options[0]->name, "Omit Bible Formatting");
        QCOMPARE(options[5]->name, "Title");
        // The options point into the settings object, so a change through the list must show in
        // the member itself. This also pins the citation option to index 12.
        options[12]->value.second = false;
        QVERIFY(!settings.bIncludeCitation.value.second);
    }
};

QTEST_GUILESS_MAIN(SettingsTest)
#include "SettingsTest.moc"
