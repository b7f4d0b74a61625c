#include "books/sounds/Pronunciation.h"

#include <QBuffer>
#include <QCoreApplication>
#include <QPointer>
#include <QtMultimedia/QAudioDevice>
#include <QtMultimedia/QAudioOutput>
#include <QtMultimedia/QMediaDevices>
#include <QtMultimedia/QMediaPlayer>

namespace
{

/// Qt's other way to play sounds ends the program where the system lacks parts of it. Chosen before there are threads.
[[maybe_unused]] const bool isBackendChosen =
    qEnvironmentVariableIsSet("QT_MEDIA_BACKEND") || qputenv("QT_MEDIA_BACKEND", "ffmpeg");

} // namespace

void PlayPronunciation(const CLMMemBufPtr& recording, std::function<void(const QString&)> failed)
{
    const auto fail = [failed = std::move(failed)](const QString& reason) {
        if (failed)
            failed(QStringLiteral("The word can't be spoken: %1").arg(reason));
    };
    // A player without an output is silent and content.
    if (QMediaDevices::defaultAudioOutput().isNull())
        return fail(QStringLiteral("no loudspeaker or headphones were found."));

    static QPointer<QMediaPlayer> player;
    delete player;
    player = new QMediaPlayer(qApp);
    auto* const sound = new QBuffer(player);
    sound->setData(recording->bytes());
    sound->open(QIODevice::ReadOnly);
    QObject::connect(player, &QMediaPlayer::errorOccurred, player,
                     [fail](QMediaPlayer::Error, const QString& reason) { fail(reason); });
    player->setAudioOutput(new QAudioOutput(player));
    player->setSourceDevice(sound);
    player->play();
}
