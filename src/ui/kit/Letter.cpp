/*
 * Hands a letter with its attachment to the user's mail program without blocking the caller. Each
 * letter is an object of its own, which listens for the portal's answer, sends the call, and turns
 * to xdg-email when the bus, the file or the portal fails. It deletes itself at whichever end it
 * reaches, and the caller hears only of a failure of that second way.
 */
#include "kit/Letter.h"

#include <QApplication>
#include <QFile>
#include <QProcess>
#include <QtDBus/QDBusConnection>
#include <QtDBus/QDBusMessage>
#include <QtDBus/QDBusMetaType>
#include <QtDBus/QDBusPendingCallWatcher>
#include <QtDBus/QDBusUnixFileDescriptor>

namespace lm
{

namespace
{

const QString desktopPortal = QStringLiteral("org.freedesktop.portal.Desktop");
const QString portalPath = QStringLiteral("/org/freedesktop/portal/desktop");

/// One letter on its way, first to the desktop's portal, then to the program that serves where there is none.
class Letter : public QObject
{
    Q_OBJECT

public:
    // The application owns it, so one that still waits at exit is deleted, too.
    Letter(QString subject, QString file, std::function<void()> onFailure)
        : QObject(qApp)
        , m_subject(std::move(subject))
        , m_file(std::move(file))
        , m_onFailure(std::move(onFailure))
    {
    }

    void AskDesktop();

private slots:
    void OnResponse(uint response, const QVariantMap&)
    {
        // Anything above 1 is neither, and the program gets its try. After a cancel it doesn't, or
        // the letter just refused would come up again.
        enum { opened, cancelled };
        if (response <= cancelled)
            deleteLater();
        else
            StartProgram();
    }

private:
    void StartProgram();
    void Fail();

    const QString m_subject;
    const QString m_file;
    // Must hold a function, as calling an empty one throws.
    const std::function<void()> m_onFailure;
};

void Letter::AskDesktop()
{
    QDBusConnection bus = QDBusConnection::sessionBus();
    QFile file(m_file);
    if (!bus.isConnected() || !file.open(QIODevice::ReadOnly)) {
        StartProgram();
        return;
    }
    static int number = 0;
    const QString token = QStringLiteral("letter%1").arg(++number);
    // The request's path is made of this name and the token, so it is known before the call:
    // ":1.42" becomes "1_42", and the first letter listens at ".../request/1_42/letter1".
    // Connecting first means that no early answer is missed.
    const QString sender = bus.baseService().mid(1).replace(u'.', u'_');
    bus.connect(desktopPortal, portalPath + "/request/" + sender + '/' + token, "org.freedesktop.portal.Request",
                "Response", this, SLOT(OnResponse(uint, QVariantMap)));

    // Without this, the list inside the variant couldn't be written to the bus.
    qDBusRegisterMetaType<QList<QDBusUnixFileDescriptor>>();
    // The wrapper duplicates the descriptor, so `file` may close at the end of this method.
    const QList<QDBusUnixFileDescriptor> attachments{QDBusUnixFileDescriptor(file.handle())};
    QDBusMessage call =
        QDBusMessage::createMethodCall(desktopPortal, portalPath, "org.freedesktop.portal.Email", "ComposeEmail");
    call << QString() // no parent window
         << QVariantMap{
                {"handle_token", token}, {"subject", m_subject}, {"attachment_fds", QVariant::fromValue(attachments)}};
    auto* const answer = new QDBusPendingCallWatcher(bus.asyncCall(call), this);
    // A good reply says only that the request was taken; how it ended comes to OnResponse().
    connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
        if (answer->isError())
            StartProgram();
    });
}

void Letter::StartProgram()
{
    auto* const program = new QProcess(this);
    // A failed start comes only to this handler, a crash to both, so Fail() runs once for either.
    connect(program, &QProcess::errorOccurred, this, [this](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart) // else it has finished, too
            Fail();
    });
    connect(program, &QProcess::finished, this, [this](int code, QProcess::ExitStatus status) {
        if (code != 0 || status != QProcess::NormalExit)
            Fail();
        else
            deleteLater();
    });
    program->start("xdg-email", {"--utf8", "--subject", m_subject, "--attach", m_file});
}

void Letter::Fail()
{
    // Deletion waits for the event loop, so the function is still there while it runs.
    deleteLater();
    m_onFailure();
}

} // namespace

void openLetter(const QString& subject, const QString& file, std::function<void()> onFailure)
{
    (new Letter(subject, file, std::move(onFailure)))->AskDesktop();
}

} // namespace lm

#include "Letter.moc"
