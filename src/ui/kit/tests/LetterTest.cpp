/*
 * Runs openLetter() against a desktop made for the test: a private session bus, a portal object on
 * it and a shell script named xdg-email. Each row decides which of the two exist and how they
 * answer, then checks who received the letter and how often failure was reported. The bus, the
 * folder and the portal object are shared by the rows, so each row first sets up or clears what it
 * relies on.
 */
#include "kit/Letter.h"

#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <QTest>
#include <QtDBus/QDBusArgument>
#include <QtDBus/QDBusConnection>
#include <QtDBus/QDBusContext>
#include <QtDBus/QDBusMessage>
#include <QtDBus/QDBusUnixFileDescriptor>

static constexpr int crashes = 256; ///< no program's result

/// The desktop's portal, as far as letters go.
class MailPortal : public QObject, protected QDBusContext
{
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.freedesktop.portal.Email")

public:
    uint response = 0;
    QString subject;
    QByteArray attachment;

public slots:
    // Exported as a D-Bus method by its slot name. The attachment is read only if exactly one
    // descriptor came; otherwise it stays empty and the test's wait for it fails.
    QDBusObjectPath ComposeEmail(const QString&, const QVariantMap& options)
    {
        subject = options["subject"].toString();
        const auto files = qdbus_cast<QList<QDBusUnixFileDescriptor>>(options["attachment_fds"]);
        QFile file;
        if (files.size() == 1 && file.open(files[0].fileDescriptor(), QIODevice::ReadOnly))
            attachment = file.readAll();
        // The path is made of the caller's bus name and its token: ":1.42" with token "t" ends in
        // "request/1_42/t".
        const QString path = "/org/freedesktop/portal/desktop/request/" + message().service().mid(1).replace('.', '_') +
                             '/' + options["handle_token"].toString();
        QDBusMessage answer = QDBusMessage::createSignal(path, "org.freedesktop.portal.Request", "Response");
        answer << response << QVariantMap();
        // This leaves before the method returns its path, so a caller that listens only after the
        // reply may miss it.
        connection().send(answer);
        return QDBusObjectPath(path);
    }
};

class LetterTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void cleanupTestCase();
    void takesTheWayThatThereIs_data();
    void takesTheWayThatThereIs();

private:
    QProcess m_bus;
    QTemporaryDir m_folder;
    MailPortal m_portal;
};

void LetterTest::initTestCase()
{
    // The shell prints the address of its new bus, then becomes cat, which keeps the bus alive
    // until cleanupTestCase() closes its input.
    m_bus.start("dbus-run-session", {"--", "sh", "-c", "echo $DBUS_SESSION_BUS_ADDRESS; exec cat"});
    QVERIFY(m_bus.waitForReadyRead());
    const QString address = m_bus.readLine().trimmed();
    qputenv("DBUS_SESSION_BUS_ADDRESS", address.toUtf8());
    // Must come after the bus was started, as dbus-run-session itself is found through PATH.
    qputenv("PATH", m_folder.path().toUtf8()); // whatever mail program the system has stays out of this
    // The tests reach this connection again by its name. The object is registered once, while the
    // service name comes and goes with the rows.
    QDBusConnection desktop = QDBusConnection::connectToBus(address, "desktop");
    QVERIFY(desktop.registerObject("/org/freedesktop/portal/desktop", &m_portal, QDBusConnection::ExportAllSlots));
}

void LetterTest::cleanupTestCase()
{
    QDBusConnection::disconnectFromBus("desktop");
    m_bus.closeWriteChannel();
    m_bus.waitForFinished();
}

void LetterTest::takesTheWayThatThereIs_data()
{
    QTest::addColumn<int>("portal");  // its response; -1 when there is none
    QTest::addColumn<int>("program"); // its result; -1 when there is none
    QTest::addColumn<QString>("taken");
    QTest::newRow("portal") << 0 << 0 << "portal";
    QTest::newRow("user cancels") << 1 << 0 << "portal";
    // Response 2 hands the letter on to the program, whereas 1, a cancelled letter, ends the
    // matter without a failure.
    QTest::newRow("portal without a mail program") << 2 << 0 << "program";
    QTest::newRow("no portal") << -1 << 0 << "program";
    QTest::newRow("program without a mail program") << -1 << 3 << "none";
    QTest::newRow("neither") << -1 << -1 << "none";
    QTest::newRow("program that crashes") << -1 << crashes << "none";
}

void LetterTest::takesTheWayThatThereIs()
{
    QFETCH(int, portal);
    QFETCH(int, program);
    QFETCH(QString, taken);
    const QString file = m_folder.filePath("a letter.html");
    const QString used = m_folder.filePath("used");
    // True only if every step worked. The file closes when the lambda returns, so a script is
    // complete and executable before it is run.
    const auto write = [](const QString& path, const QByteArray& text) {
        QFile file(path);
        return file.open(QIODevice::WriteOnly) && file.write(text) && file.setPermissions(QFile::Permissions(0x7700));
    };
    QVERIFY(write(file, "In the beginning"));
    QFile::remove(used);
    QFile::remove(m_folder.filePath("xdg-email"));
    if (program >= 0) {
        const QByteArray end = program == crashes ? "kill -SEGV $$" : "exit " + QByteArray::number(program);
        // printf repeats its format for each argument, so arguments a and b are written as "a|b|".
        QVERIFY(
            write(m_folder.filePath("xdg-email"), "#!/bin/sh\nprintf '%s|' \"$@\" >'" + used.toUtf8() + "'\n" + end));
    }
    QDBusConnection desktop("desktop");
    if (portal >= 0)
        QVERIFY(desktop.registerService("org.freedesktop.portal.Desktop"));
    else
        desktop.unregisterService("org.freedesktop.portal.Desktop");
    m_portal.response = portal;
    m_portal.attachment.clear();

    int failures = 0;
    lm::openLetter("A greeting", file, [&] { ++failures; });
    if (taken == "none") {
        QTRY_VERIFY(failures > 0);
        // Gives a second report the chance to arrive before they are counted.
        QCoreApplication::processEvents();
        QCOMPARE(failures, 1); // the user is told once
        return;
    }
    if (portal >= 0) {
        QTRY_COMPARE(m_portal.attachment, "In the beginning");
        QCOMPARE(m_portal.subject, "A greeting");
    }
    if (taken == "program")
        QTRY_VERIFY(QFile::exists(used));
    // The shell creates the file before printf fills it, and a late failure may still come.
    QTest::qWait(100);
    QCOMPARE(failures, 0);
    QFile arguments(used);
    // The file can be opened only if the script ran, so this also catches a program started beside
    // the portal.
    QCOMPARE(arguments.open(QIODevice::ReadOnly), taken == "program");
    if (taken == "program")
        QCOMPARE(arguments.readAll(), "--utf8|--subject|A greeting|--attach|" + file.toUtf8() + '|');
}

QTEST_MAIN(LetterTest)
#include "LetterTest.moc"
