#include "migration/OwnBookState.h"

#include "base/DatabaseCopy.h"
#include "base/SafeFile.h"
#include "books/user/UserBookManager.h"

#include <QDateTime>

#include <map>
#include <mutex>

namespace lm
{

/// Another one after each change, also one that isn't finished.
static QString markOf(const QString& file)
{
    QString mark = QString::number(LMUserBook::CountChanges(file));
    for (const char* const part : {"", "-journal", "-wal"}) {
        const QFileInfo info(followLinks(file) + QLatin1String(part));
        mark += info.exists() ? QStringLiteral(" %1 %2").arg(info.size()).arg(info.lastModified().toMSecsSinceEpoch())
                              : QStringLiteral(" -");
    }
    return mark;
}

QString fingerprintOf(const QString& file)
{
    // Each book that comes is compared with all others, and pictures are long.
    static std::mutex mutex;
    static std::map<QString, std::pair<QString, QString>> known;
    const std::lock_guard lock(mutex);
    auto& [mark, fingerprint] = known[file];
    if (const QString now = markOf(file); now != mark) {
        const QTemporaryDir folder;
        const QString copy = folder.filePath(QStringLiteral("book"));
        try {
            fingerprint = copyDatabase(file, copy) ? LMUserBook::GetFingerprint(copy) : QString();
        } catch (const std::exception&) {
            fingerprint.clear();
        }
        mark = fingerprint.isEmpty() ? QString() : now;
    }
    return fingerprint;
}

OwnBook::OwnBook(const QString& location)
    : file(location)
{
    const LMUserBook::CSummaryInfo header(QFileInfo(file).path());
    text = fingerprintOf(file);
    origin = header.GetOriginalState();
    isOnlyRead = !text.isEmpty() && text == header.GetOrigin();
    try {
        state = LMUserBook::GetState(file);
    } catch (const std::exception&) {
        // Its words may tell.
    }
    hasHistory = !state.isEmpty();
    if (isOnlyRead || !hasHistory)
        state = isOnlyRead ? origin : text;
}

bool OwnBook::isPartOf(const OwnBook& later) const
{
    try {
        return LMUserBook::IsEarlierState(file, later.file);
    } catch (const std::exception&) {
        return false;
    }
}

/// The reader himself has gone on from there to here, on two computers. Of a backup, he may want back what he has taken
/// out since.
static bool isFormerOfOtherComputer(const OwnBook& there, const OwnBook& here)
{
    return there.origin != here.origin && LMUserBook::IsContinuedByUser(here.file, there.state);
}

bool isKnownState(const OwnBook& there, const OwnBook& here)
{
    if (LMUserBook::FindState(here.file, there.state))
        return there.isPartOf(here) || there.isOnlyRead || here.isOnlyRead || isFormerOfOtherComputer(there, here);
    const bool isTold = (there.hasHistory && here.hasHistory) || LMUserBook::FindState(there.file, here.state);
    return !isTold && there.isPartOf(here);
}

bool isLaterState(const OwnBook& there, const OwnBook& here)
{
    if (!here.isOnlyRead)
        return here.hasHistory && there.state != here.state && LMUserBook::IsContinuedByUser(there.file, here.state);
    if (!there.hasHistory)
        return here.isPartOf(there);
    // One that came there from here, or both from somebody else, was in that state before. He may go on with his own
    // where he has it from another computer.
    const auto sent = LMUserBook::FindState(there.file, here.origin);
    if (!sent) // it came by way of others, of whom her own book knows nothing
        return !there.isOnlyRead && here.isPartOf(there) && LMUserBook::HaveCommonRun(there.file, here.file);
    return sent > LMUserBook::FindState(there.file, there.origin) ||
           LMUserBook::IsOfOneWriter(there.file, here.origin, there.state);
}

} // namespace lm
