/*
 * Tests the copying and mailing of passages against a small library, with the table of global
 * services filled by hand. initTestCase() lends or creates the services, starts serving the
 * internal pages and then makes the main window; cleanupTestCase() undoes this in the opposite
 * order. Copied text is read from the clipboard and counted, and a letter is caught by a script
 * that takes the place of the mail program. Dialogs are answered by timers set before the call
 * that opens them.
 */
#include "SmallLibrary.h"

#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "locations/Versification.h"
#include "pages/PageStore.h"
#include "pages/ProtocolHandler.h"
#include "shell/HistoryManager.h"
#include "shell/MainWindow.h"
#include "userdata/AnnotationStore.h"
#include "views/MapiMail.h"
#include "views/Passages.h"
#include "web/OfflineDocument.h"
#include "web/WebScheme.h"

#include <QClipboard>
#include <QTest>

using Action = CLMPassagePages::Action;

/// Passages on their way from the library to the clipboard and into letters.
class PassagesTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void cleanupTestCase();
    void copiesFromTheChosenBibles_data();
    void copiesFromTheChosenBibles();
    void mailsWithinATemplate();

private:
    // Genesis 1:2 alone, as a range that starts and ends with the same verse.
    const std::vector<BCVRange> m_verse{{{1, 1, 2}, {1, 1, 2}}};
    QTemporaryDir m_folder;
    SmallLibrary m_books;
    CLMMemBufMap m_store;
    // Made from the books and the store, so it has to be declared after both.
    CLMProtocolHandler m_handler{m_books.books, m_store};
    CLMSyncObject m_sync;
    std::unique_ptr<lm::MainWindow> m_window;
};

void PassagesTest::initTestCase()
{
    // The library outlives the table.
    const auto borrowed = [](auto& service) {
        // The deleter does nothing, because the object belongs to the test. Without it the table
        // would delete a member of this class when it is released.
        return std::shared_ptr<std::decay_t<decltype(service)>>(&service, [](auto*) {});
    };
    LM::CLMGlobalObjects& objects = LM::CLMGlobalObjects::Instance();
    objects.m_library = borrowed(m_books.library);
    objects.m_bookCache = borrowed(m_books.books);
    objects.m_bookMap = std::make_shared<CLMBookMap>();
    objects.m_bookMap->Open(objects.m_paths.GetBookMapFile());
    objects.m_annotations = std::make_shared<CLMAnnotationStore>();
    objects.m_htmlQueue = std::make_shared<CLMMSHtmlQueue>();
    objects.m_history = std::make_shared<CLMHistoryManager>();
    // Pages must be available before there is a window that might ask for them.
    lm::serveWebPages(m_handler, m_store);
    m_window = std::make_unique<lm::MainWindow>(m_sync);
}

void PassagesTest::cleanupTestCase()
{
    // The window goes first, while the services and the handler that it may use still exist.
    m_window.reset();
    lm::stopServingWebPages();
    LM::CLMGlobalObjects::Release();
}

// The number says how many Bibles should appear in the copied text; 0 means that copying is
// refused.
void PassagesTest::copiesFromTheChosenBibles_data()
{
    QTest::addColumn<PassageSource>("source");
    QTest::addColumn<int>("bibles");
    QTest::newRow("no open book: the default Bible") << PassageSource::currentBook << 1;
    QTest::newRow("all that have the verse") << PassageSource::allBibles << 2;
    QTest::newRow("no open Bibles") << PassageSource::allOpenBibles << 0;
    QTest::newRow("the user's list") << PassageSource::bibleList << 1;
}

void PassagesTest::copiesFromTheChosenBibles()
{
    QFETCH(PassageSource, source);
    // The flag is the tick: of the two listed Bibles only the second counts, which gives the 1 in
    // the row for the user's list.
    CLMSettings::Instance()->m_booksettings.m_passagebibles = {{SmallLibrary::kjv, false}, {SmallLibrary::web, true}};
    QGuiApplication::clipboard()->setText("before");
    QFETCH(int, bibles);
    if (!bibles) { // the user is told, and keeps what he copied before
        // The call below doesn't return while its dialog is open. The timer fires in the dialog's
        // own event loop and closes it, so it must be set beforehand.
        QTimer::singleShot(0, [] { qobject_cast<QDialog*>(QApplication::activeModalWidget())->accept(); });
        QVERIFY(!CopySelectedPassages(m_verse, Action::StandardCopy, source));
        QCOMPARE(QGuiApplication::clipboard()->text(), "before");
        return;
    }
    QVERIFY(CopySelectedPassages(m_verse, Action::StandardCopy, source));
    // Success is reported before the text is in the clipboard, hence the wait.
    QTRY_VERIFY(QGuiApplication::clipboard()->text() != "before");
    const QString text = QGuiApplication::clipboard()->text();
    // Each Bible contributes the passage once as a heading and once as a verse, so both counts
    // equal the number of Bibles.
    QTEST(int(text.count("Genesis 1:2")), "bibles");
    QTEST(int(text.count("verse 2")), "bibles");
}

void PassagesTest::mailsWithinATemplate()
{
    // The owner may also run the file, which the script below needs. The file is closed when the
    // lambda returns, so its content is complete before it is used.
    const auto write = [](const QString& path, const QByteArray& text) {
        QFile file(path);
        return file.open(QIODevice::WriteOnly) && file.write(text) && file.setPermissions(QFile::Permissions(0x7700));
    };
    const QString letter = m_folder.filePath("letter");
    // The script copies the file named by its fifth argument to a place where the test can read
    // it. It calls /bin/cp by its full path because the search path is about to hold nothing but
    // this folder.
    QVERIFY(write(m_folder.filePath("xdg-email"), "#!/bin/sh\n/bin/cp \"$5\" '" + letter.toUtf8() + "'\n"));
    qputenv("PATH", m_folder.path().toUtf8());
    // Together with the changed search path this leaves the script as the way for the letter to
    // go.
    qputenv("DBUS_SESSION_BUS_ADDRESS", "none");
    const QString own = CLMAppPaths().GetMailTemplateFolder();
    QVERIFY(QDir().mkpath(own));
    // The passages take the place of the variable, so the greeting must stand before them in the
    // letter.
    QVERIFY(write(own + "/Greeting.tmpl", "Dear friend, <TMPL_var CONTENT>"));

    // Has to be called before each sending, as it answers only the next dialog. It also checks
    // that the user's own template is the one selected.
    const auto choose = [](QDialog::DialogCode answer) {
        QTimer::singleShot(0, [answer] {
            auto* const dialog = qobject_cast<CLMSelectMailTemplateDlg*>(QApplication::activeModalWidget());
            QVERIFY(dialog);
            QVERIFY(dialog->GetTemplatePath().endsWith("/Greeting.tmpl"));
            dialog->done(answer);
        });
    };
    choose(QDialog::Rejected);
    // Dismissing the choice of a template cancels the letter, which the caller learns from the
    // result.
    QVERIFY(!SendSelectedPassages(m_verse, Action::StandardCopy, PassageSource::allBibles));
    choose(QDialog::Accepted);
    QVERIFY(SendSelectedPassages(m_verse, Action::StandardCopy, PassageSource::allBibles));
    QFile sent(letter);
    // The script runs in a process of its own and may finish after the call has returned.
    QTRY_VERIFY(sent.size() > 0);
    QVERIFY(sent.open(QIODevice::ReadOnly));
    const QByteArray text = sent.readAll();
    QVERIFY(text.startsWith("Dear friend, "));
    QVERIFY(text.contains("Genesis 1:2"));
}

int main(int argc, char** argv)
{
    // The web engine accepts a scheme of one's own only before the application object exists.
    lm::registerWebScheme();
    const QApplication application(argc, argv);
    // Declared after the application, so the test with its members is destroyed before it.
    PassagesTest test;
    return QTest::qExec(&test, argc, argv);
}
#include "PassagesTest.moc"
