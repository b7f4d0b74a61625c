/*
 * Works out how two copies of a reader's book stand to each other. An OwnBook is a snapshot of one
 * file: its fingerprint, the state in which it came and its runs of changes. isKnownState and
 * isLaterState compare two snapshots, first by their runs and, where these don't settle it, by the
 * items in the files, which are opened again for that.
 */
#include "migration/OwnBookState.h"

#include "base/DatabaseCopy.h"
#include "base/SafeFile.h"
#include "books/user/UserBookManager.h"

#include <QDateTime>

#include <algorithm>
#include <iterator>
#include <map>
#include <mutex>

namespace lm
{

/// Another one after each change, also one that isn't finished.
static QString markOf(const QString& file)
{
    // The side files count, as a change may stand there before it reaches the book. With 4
    // changes, 8192 bytes, time 1000 and no side files the mark is "4 8192 1000 - -".
    QString mark = QString::number(LMUserBook::CountChanges(file));
    for (const char* const part : {"", "-journal", "-wal"}) {
        const QFileInfo info(followLinks(file) + QLatin1String(part));
        mark += info.exists() ? QStringLiteral(" %1 %2").arg(info.size()).arg(info.lastModified().toMSecsSinceEpoch())
                              : QStringLiteral(" -");
    }
    return mark;
}

static QString writerOf(const OwnBook& book)
{
    const auto last =
        std::find_if(book.runs.rbegin(), book.runs.rend(), [](const LMUserBook::Run& run) { return run.changes > 0; });
    return last == book.runs.rend() ? QString() : last->writer();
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
        // A failed reading keeps no mark, so the next call tries again instead of giving the empty
        // text for good.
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
        runs = LMUserBook::GetRuns(file);
    } catch (const std::exception&) {
        // Its words may tell.
    }
    // Counted before the runs are cut below, or a book that was only read could seem to have no
    // history.
    hasHistory = runs.size() > 1;
    // The first word of the origin names a run. With the runs a, b, c and the origin "b 7", a and
    // b stay.
    const auto last = std::ranges::find(runs, origin.section(u' ', 0, 0), &LMUserBook::Run::name);
    if (isOnlyRead && last != runs.end())
        runs.erase(last + 1, runs.end());
}

bool OwnBook::isPartOf(const OwnBook& later) const
{
    try {
        return LMUserBook::IsEarlierState(file, later.file);
    } catch (const std::exception&) {
        return false;
    }
}

/// What was written there and not here.
static std::vector<LMUserBook::Run> findNews(const OwnBook& there, const OwnBook& here)
{
    // A run that was carried on is news, too: with a at 3 and b at 2 there, and a at 5 and b at 1
    // here, b is the answer.
    std::vector<LMUserBook::Run> news;
    std::ranges::copy_if(there.runs, std::back_inserter(news), [&](const LMUserBook::Run& run) {
        return std::ranges::none_of(here.runs, [&](const LMUserBook::Run& known) {
            return known.name == run.name && known.changes >= run.changes;
        });
    });
    return news;
}

bool OwnBook::isBefore(const OwnBook& later) const
{
    // Without runs nothing is known, but all_of would say yes to an empty list.
    return !runs.empty() && std::ranges::all_of(findNews(*this, later), &LMUserBook::Run::isArrival);
}

bool isKnownState(const OwnBook& there, const OwnBook& here)
{
    // Of a backup, he may want back what he has taken out since.
    if (there.isBefore(here))
        return there.isPartOf(here) || there.isOnlyRead || here.isOnlyRead || there.origin != here.origin;
    const bool isTold = (there.hasHistory && here.hasHistory) || here.isBefore(there);
    return !isTold && there.isPartOf(here);
}

bool isLaterState(const OwnBook& there, const OwnBook& here)
{
    if (!there.hasHistory)
        return here.isOnlyRead && here.isPartOf(there);
    // Two equal states are each before the other, so neither is the later one.
    if (!here.isBefore(there) || there.isBefore(here))
        return false;
    const std::vector<LMUserBook::Run> news = findNews(there, here);
    const auto isAllOf = [&news](const QString& writer) {
        return !writer.isEmpty() && std::ranges::all_of(news, [&](const LMUserBook::Run& run) {
            return run.isArrival() || run.writer() == writer;
        });
    };
    const bool isFromThere = here.isOnlyRead && std::ranges::none_of(news, &LMUserBook::Run::isArrival);
    return isFromThere || isAllOf(LMUserBook::GetSignOfUser()) || isAllOf(writerOf(here));
}

} // namespace lm
