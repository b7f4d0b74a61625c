/*
 * Runs the whole program with CLMApp::Run() in a temporary home and plays its user from a timer,
 * because Run() returns only when the program has ended. settle() prepares folders, settings and a
 * small book beforehand, and useProgram() hands the main window to a test once and then closes it.
 * Further starts of the program are played by emitting secondInstance on the object that Run() was
 * given. The tests check that such a start gets a window while the old one closes, and that it
 * doesn't take the place or the keys from somebody who is writing.
 */
#include "app/Application.h"
#include "app/SingleInstance.h"
#include "base/tests/FullDisk.h"
#include "books/user/UserBook.h"
#include "books/user/UserBookManager.h"
#include "books/user/UserBookStructure.h"
#include "core/AppPaths.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "core/SettingsFile.h"
#include "frame/MainFrame.h"
#include "kit/TaskDialog.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "shell/CommandIds.h"
#include "shell/OpenDocument.h"
#include "userdata/AnnotationStore.h"
#include "views/UserBookDoc.h"
#include "web/WebScheme.h"
#include "zidwriter/ZidWriter.h"

#include <QApplication>
#include <QDialog>
#include <QLineEdit>
#include <QtTest>

/// The program from its start to its end, within the test.
class ApplicationTest : public QObject
{
    Q_OBJECT

private slots:
    void whoStartsItWhileItsWindowClosesHasOne();
    void whoWritesKeepsTheKeys();
    void whoWritesInHisBookStaysThere();
};

namespace
{

void writeBook(int id, const QString& file)
{
    lm::ZidWriter writer({.id = id,
                          .kind = lm::ZidWriter::Kind::Verses,
                          .title = "Small",
                          .abbreviation = "KJV",
                          .category = "Bibles",
                          .syncType = "verse"});
    // A node's level has to fit the one before it: the chapter lies in Genesis, and its two verses
    // lie in the chapter.
    writer.beginNode({.level = 0, .title = "Small", .startsPage = true});
    writer.beginNode({.level = 1, .title = "Genesis", .sync = {1}, .startsPage = true});
    writer.beginNode({.level = 2, .sync = {1, 1}});
    for (const std::uint8_t verse : {1, 2}) {
        writer.beginNode({.level = 3, .sync = {1, 1, verse}});
        writer.text("In the beginning");
    }
    writer.write(file);
}

/// A new home with a small book in its library.
void settle(const QTemporaryDir& home)
{
    // Has to come before anything asks CLMAppPaths for a folder, as the next lines do.
    qputenv("LANTERNIST_SHARED", home.filePath("shared").toUtf8());
    qputenv("LANTERNIST_DATA", home.filePath("data").toUtf8());
    // The tests run in one process, so the settings of the last one would otherwise still be
    // there.
    CLMSettings::Reset(std::make_unique<CLMSettings>());
    CLMSettings::Instance()->m_firstrun = false;
    CLMSettings::Instance()->m_defaultbooksasked = true;
    QVERIFY(QDir().mkpath(CLMAppPaths().GetBooksFolder()) && QDir().mkpath(home.filePath("data")));
    QCOMPARE(SaveSettings(), QString());
    writeBook(4711, CLMAppPaths().GetBooksFolder() + "/small.zid");
}

/// Once its window is there. Then that closes.
void useProgram(CSingleInstance& instance, const std::function<void(CMainFrame*)>& use)
{
    QTimer user;
    bool isOver = false;
    QObject::connect(&user, &QTimer::timeout, &user, [&] {
        CMainFrame* const frame = qobject_cast<CMainFrame*>(lm::MainWindow::get());
        // A window that isn't to be shown on the screen counts as visible for Qt, too, hence the
        // last condition.
        if (isOver || !frame || !frame->isVisible() || frame->testAttribute(Qt::WA_DontShowOnScreen))
            return;
        // The timer goes on while the window closes, and its later calls have to do nothing. A
        // check that fails in use() leaves only that function, so the window is closed all the
        // same and Run() can return.
        isOver = true;
        use(frame);
        QMetaObject::invokeMethod(frame, &QWidget::close, Qt::QueuedConnection);
    });
    user.start(100);
    QCOMPARE(CLMApp::Run(instance, {}, CLMApp::Mode::window), EXIT_SUCCESS);
    // Fails when the program ended before it had a window.
    QVERIFY(isOver);
}

} // namespace

// Three windows follow each other. The first can't store its things on a full disk and asks, and
// during the question the program is started again. The second appears once the disk has room, and
// the program is started again when it is destroyed. The third closes without a further start,
// which ends the program.
void ApplicationTest::whoStartsItWhileItsWindowClosesHasOne()
{
    const QTemporaryDir home;
    settle(home);

    CSingleInstance instance;
    const auto startAgain = [&instance] { emit instance.secondInstance({}); };
    // Turns null when the window is destroyed, so a new one at the same address isn't taken for
    // the old one.
    QPointer<CMainFrame> last;
    int windows = 0;
    // Doesn't keep the library alive, but tells whether anybody else still does.
    std::weak_ptr<LMLibrary::CLibrary> library;
    std::optional<FullDisk> fullDisk;
    bool isAsked = false;
    QTimer user;
    connect(&user, &QTimer::timeout, &user, [&] {
        if (auto* const question = qobject_cast<QDialog*>(QApplication::activeModalWidget())) {
            // The first call leaves the question open and only starts the program again. The next
            // one makes room on the disk and then answers, so that the second attempt succeeds.
            if (!std::exchange(isAsked, true))
                return startAgain();
            fullDisk.reset();
            return question->done(lm::idRetry);
        }
        for (QWidget* const window : QApplication::topLevelWidgets()) {
            auto* const frame = qobject_cast<CMainFrame*>(window);
            if (!frame || frame == last || !frame->isVisible() || frame->testAttribute(Qt::WA_DontShowOnScreen))
                continue;
            last = frame;
            if (++windows == 1) { // the program asks something before it closes this one
                // From here on nothing can be written, which is what makes the closing window ask.
                fullDisk.emplace(0);
                library = LM::services().m_library;
            } else if (windows == 2) {
                QVERIFY(library.expired()); // its file may have been replaced
                // Queued, so that the start arrives when the window is gone completely and not in
                // the middle of its destruction.
                connect(frame, &QObject::destroyed, &instance, startAgain, Qt::QueuedConnection);
            }
            // A timer is silent until its last call has returned.
            QMetaObject::invokeMethod(frame, &QWidget::close, Qt::QueuedConnection);
            return;
        }
    });
    user.start(100);
    QCOMPARE(CLMApp::Run(instance, {}, CLMApp::Mode::window), EXIT_SUCCESS);
    QVERIFY(isAsked);
    // The one at the beginning and one for each of the two further starts.
    QCOMPARE(windows, 3);
}

void ApplicationTest::whoWritesKeepsTheKeys()
{
    const QTemporaryDir home;
    settle(home);
    const QString others[] = {home.filePath("1.zid"), home.filePath("2.zid"), home.filePath("3.zid")};
    // The position in the array makes the ids differ: 4712, 4713 and 4714. These books lie outside
    // the library's folder.
    for (const QString& other : others)
        writeBook(4712 + int(&other - others), other);

    CSingleInstance instance;
    useProgram(instance, [&](CMainFrame* frame) {
        const lm::Documents& documents = frame->documents();
        OpenBookById(lm::BookId(4711));
        CLMDocBase* const read = documents.active();
        QVERIFY(read);
        // Types a letter and at once starts the program with another book. That book has to open,
        // but behind the one being read, and the focus has to stay in the field.
        const auto write = [&](QWidget* text, const QString& other) {
            const std::size_t count = documents.all().size();
            text->window()->activateWindow();
            text->setFocus();
            QTRY_VERIFY(text->hasFocus());
            // Given to the window and not to the field, so the key takes the way of a real one to
            // whatever has the focus.
            QTest::keyClick(text->window()->windowHandle(), 'J');
            emit instance.secondInstance({other});
            QCOMPARE(documents.all().size(), count + 1);
            QCOMPARE(documents.active(), read);
            QVERIFY(text->hasFocus());
        };
        // First in a field of the main window itself, then in a dialog in front of it.
        write(frame->findChild<QLineEdit*>(), others[0]);
        {
            CLMVistaDialog form(frame); // what he does there is for the book before it
            auto* const field = new QLineEdit;
            form.body()->addWidget(field);
            form.open();
            write(field, others[1]);
        }
        frame->activateWindow();
        read->GetMainView()->setFocus();
        QTRY_VERIFY(read->GetMainView()->isAncestorOf(QApplication::focusWidget()));
        // The parent of the widget with the focus stands for the whole text of the book. F4 has
        // moved on to the notes once the focus is no longer within it.
        const QWidget& text = *QApplication::focusWidget()->parentWidget();
        QTest::keyClick(frame->windowHandle(), Qt::Key_F4);
        QTRY_VERIFY(!text.isAncestorOf(QApplication::focusWidget()));
        const auto notes = [] { return LM::services().m_annotations->GetNotesInRange(lm::BookId(4711)); };
        const auto writeOn = [frame] { QTest::keyClick(frame->windowHandle(), 'J'); };
        const QString place = read->GetTitle();
        writeOn();
        // Notes are stored with a delay, so this waits for the first one.
        QTRY_COMPARE(notes().size(), 1U);
        writeOn();
        // Comes right after a key, so the book has to stay where it is. The same address is
        // followed after the pause below.
        emit instance.secondInstance({"lm://bcv/default/7/1/1/2/1/1/2/KJV/UserBook"});
        QCOMPARE(read->GetTitle(), place);
        QTest::qWait(1'600); // a pause: he has asked for it elsewhere
        emit instance.secondInstance({"lm://bcv/default/7/1/1/2/1/1/2/KJV/UserBook"});
        QTRY_VERIFY(read->GetTitle() != place);
        writeOn();
        QTest::qWait(500);
        // The key typed after the move has begun no second note at the new place. The wait before
        // gives one the time to be stored.
        QCOMPARE(notes().size(), 1U);
        emit instance.secondInstance({others[2]});
        // The first book and the three others. The last one now comes to the front, while those
        // that came during the writing stayed behind.
        QCOMPARE(documents.all().size(), 4U);
        QCOMPARE(documents.active(), documents.all().back());
    });
}

// The same for a book that the user writes himself: an address that leads to another section of it
// may not take him away from the one he is editing.
void ApplicationTest::whoWritesInHisBookStaysThere()
{
    const QTemporaryDir home;
    settle(home);
    const lm::BookId mine(0xFF0001);
    const QString folder = CLMAppPaths().GetBooksFolder() + "/mine";
    QVERIFY(QDir().mkpath(folder));
    LMUserBook::CSummaryInfo header(folder);
    header.SetBookId(mine);
    header.SetBookName("Mine");
    header.SetUserBookType(LMUserBook::Organisation::Verses);
    LMUserBook::CreateUserBook(header);

    CSingleInstance instance;
    useProgram(instance, [&](CMainFrame* frame) {
        auto* const document = dynamic_cast<CLMUserBookDoc*>(OpenBookById(mine));
        QVERIFY(document);
        const auto book = std::dynamic_pointer_cast<CLMUserBook>(document->GetBook());
        const auto structure = book->GetUserBookStructure();
        // Both items lie in the same chapter. The first is edited, and the second is where the
        // address leads.
        const std::int32_t chapter = *structure->FindKey(CLMBookReference(BCV(43, 3, 0)), true);
        const std::int32_t first = structure->AddItem(chapter, "John 3:16", CLMBookReference(BCV(43, 3, 16)));
        const std::int32_t second = structure->AddItem(chapter, "John 3:17", CLMBookReference(BCV(43, 3, 17)));
        document->GoToSection(first);
        frame->activateWindow();
        document->GetMainView()->setFocus();
        document->GetCommands().at(lm::editItemCommand).run();
        // Read from the book and not from the editor, so a letter is found only when it has been
        // stored.
        const auto text = [&] { return book->GetContent(CLMBookLocation(mine, first), {})->bytes(); };
        const auto write = [&] {
            QTest::keyClick(frame->windowHandle(), 'J');
            return QByteArray(text()).contains('J');
        };
        // Each attempt types another letter, since the editor may not take keys at once. When this
        // succeeds the last key is only just typed, which the next lines need.
        QTRY_VERIFY_WITH_TIMEOUT(write(), 10'000);
        emit instance.secondInstance({QString::fromStdString(MakeBookUrl(mine, second, {}))});
        QCOMPARE(document->GetLocation()->GetSection(), first);
    });
}

int main(int argc, char** argv)
{
    // Before the application, as the engine takes schemes of its own only until it is set up.
    lm::registerWebScheme();
    QApplication application(argc, argv);
    // The program itself decides when it ends. Otherwise Qt would quit as soon as the last window
    // closes, and a start that comes at that moment would get none.
    QApplication::setQuitOnLastWindowClosed(false);
    ApplicationTest test;
    return QTest::qExec(&test, argc, argv);
}

#include "ApplicationTest.moc"
