#pragma once

#include "core/GlobalObjects.h"
#include "locations/BookLookup.h"
#include "locations/Ids.h"
#include "pages/PageStore.h"
#include "pages/ProtocolHandler.h"
#include "shell/MainWindow.h"
#include "web/WebScheme.h"
#include "web/WrittenText.h"

#include <QApplication>
#include <QDialog>
#include <QTemporaryDir>
#include <QTest>

#include <functional>

class CLMBookDoc;

constexpr lm::BookId kingJames(0x03190114), webster(2), henry(355), strongs(0x01280185), easton(5), daily(6);

/// A new table of services with stores for what the reader writes. Its books are ZID books only.
LM::CLMGlobalObjects& makeServices(const QString& userData);

/// The services of the program with a few small books: two Bibles with John 3 and 4, the second one with
/// Tobit 1:1, a commentary with a link to John
/// 4:2, a Strong's dictionary and one of words.
class ReadingDesk : public lm::BookLookup
{
public:
    ReadingDesk();
    ~ReadingDesk() override;

    QString folder(lm::BookId) const override { return m_folder.path(); }
    std::optional<std::string> anchor(lm::BookId, std::int32_t) const override { return {}; }
    std::shared_ptr<CLMBookReference> reference(lm::BookId book, std::int32_t section) const override;
    std::string defaultTranslation() const override { return "KJV"; }

private:
    QTemporaryDir m_folder;
    std::unique_ptr<CLMProtocolHandler> m_pages;
};

/// The main window, which remembers what it was to show beside the pointer.
class Program : public lm::MainWindow
{
public:
    Program();

    CLMBookDoc* open(lm::BookId book);

    void ShowHoverInfo(const QPoint&, const std::string& url) override { shown = "hover " + url; }
    void ShowGlossary(const QPoint&, const std::string& url) override { shown = "glossary " + url; }
    void ShowQuickDefine(const QPoint&, const std::string& url) override { shown = "define " + url; }

    std::string shown;
};

/// Tests at one desk, each with a new main window and with the settings of a new user.
class DeskTest : public QObject
{
    Q_OBJECT

protected slots:
    void initTestCase() { m_desk = std::make_unique<ReadingDesk>(); }
    void cleanupTestCase() { m_desk.reset(); }
    void init();
    void cleanup()
    {
        m_program.reset();
        WrittenText::StoreAll(); // what was left last may still be on its way
        QCoreApplication::sendPostedEvents();
    }

protected:
    std::unique_ptr<ReadingDesk> m_desk;
    std::unique_ptr<Program> m_program;
};

/// What main() of a test with pages does.
template <class Test>
int runTest(int argc, char** argv)
{
    lm::registerWebScheme();
    const QApplication application(argc, argv);
    Test test;
    return QTest::qExec(&test, argc, argv);
}

/// The text of the document's page; empty while there is none.
QString pageText(const CLMBookDoc& document);
/// What an expression is in the page.
QVariant askPage(const CLMBookDoc& document, const QString& script);
/// The next dialog, while the program waits for it.
void answerDialog(const std::function<void(QDialog&)>& answer);
