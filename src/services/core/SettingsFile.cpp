/*
 * Carries the preferences between CLMSettings::Instance() and their entry in the user archive.
 * LoadSettings() reads them, repairs a damaged archive and notes in known() what it began with.
 * SaveSettings() reads the stored entry again, puts the changes made here into it and writes only
 * if the result differs. So LoadSettings() has to come first: its notes decide what counts as a
 * change.
 */
#include "core/SettingsFile.h"

#include "base/RecordChanges.h"
#include "base/SafeFile.h"
#include "core/AppPaths.h"
#include "core/Settings.h"
#include "core/UserArchive.h"

namespace
{

constexpr char recordName[] = "Settings";

std::string entryName(const char* file)
{
    return MakeUserArchiveName(CLMAppPaths::GetSettingsFolder(), QLatin1String(file));
}

const std::string storedEntry = entryName("lanternist.settings.xml");

struct Known {
    CLMSettings atStart;
    CLMSettings whenStored;
};

Known& known()
{
    static Known states;
    return states;
}

QByteArray makeRecord(const CLMSettings& settings)
{
    // The zero byte at the end is stored, too, and so counts when SaveSettings() compares the
    // bytes.
    return lm::writeRecord(recordName, settings) + '\0';
}

/// Another computer's preferences may have come into the archive since it was read. Those that the user has changed
/// here since then take their place, and no other.
std::optional<CLMSettings> joinWithStored(const lm::UserArchive::Entry& entry)
{
    CLMSettings settings;
    // Nothing comes back for a damaged entry, and the caller then stores the preferences of this
    // program alone.
    if (!entry.isWhole || lm::readRecord(entry.bytes, recordName, settings) != lm::RecordState::complete)
        return {};
    lm::takeChanges(settings, known().atStart, *CLMSettings::Instance());
    // Say a value was 1 at the start, was stored as 2 and is set to 1 again: against the start it
    // looks unchanged, against the last storing it doesn't.
    lm::takeChanges(settings, known().whenStored, *CLMSettings::Instance()); // what was changed back, too
    return settings;
}

} // namespace

bool ReadSettings(const QByteArray& record)
{
    return lm::readRecord(record, recordName, *CLMSettings::Instance()) == lm::RecordState::complete;
}

QString LoadSettings()
{
    const QString file = QDir::toNativeSeparators(CLMAppPaths().GetUserArchiveFile());
    try {
        // This archive has to be closed before the next one is opened, which then reads what the
        // rescue has stored.
        if (lm::UserArchive archive; archive.isDamaged()) {
            archive.rescue();
            archive.save();
        }
        {
            lm::UserArchive archive;
            const std::optional<lm::UserArchive::Entry> entry = archive.read(storedEntry);
            // A missing entry is no damage: the defaults stay.
            const bool isRead = !entry || ReadSettings(entry->bytes);
            if (!isRead || !archive.isWhole()) {
                archive.rescue();
                archive.write(storedEntry, makeRecord(*CLMSettings::Instance()));
                archive.save();
            }
        }
        known() = {*CLMSettings::Instance(), *CLMSettings::Instance()};
        const QString kept = lm::UserArchive::takeKeptName();
        return kept.isEmpty()
                   ? kept
                   : QStringLiteral(
                         "%1, which holds your preferences, study views and answers in workbooks, was damaged. It "
                         "is kept as %2. What could be read is carried over; please look through your "
                         "preferences and answers. If something is missing, take the file from a backup.")
                         .arg(file, kept);
    } catch (const lm::FileError& error) {
        return QStringLiteral("Not all of your preferences could be read. %1\n\nThey are kept. See to it that you may "
                              "read and write that file, then start the program again.")
            .arg(QString::fromUtf8(error.what()));
    }
}

QString SaveSettings()
{
    try {
        lm::UserArchive archive;
        const std::optional<lm::UserArchive::Entry> stored = archive.read(storedEntry);
        const std::optional<CLMSettings> joined = stored ? joinWithStored(*stored) : std::nullopt;
        const QByteArray record = makeRecord(joined.value_or(*CLMSettings::Instance()));
        if (!joined || stored->bytes != record) {
            // The entry can't be read, so rescue() lets save() put the old file aside before a new
            // one takes its place.
            if (stored && !joined)
                archive.rescue();
            archive.write(storedEntry, record);
            archive.save();
        }
        // Notes what this program holds, not the joined state. Otherwise values from another
        // computer would look like changes made here, and the next storing would undo them.
        known().whenStored = *CLMSettings::Instance();
        return {};
    } catch (const lm::FileError& error) {
        const QString folders = CLMAppPaths().GetProblem();
        const QString advice =
            QStringLiteral("%1. Try again when the file can be written.").arg(QString::fromUtf8(error.what()));
        return QStringLiteral("Your preferences could not be saved. ") + (folders.isEmpty() ? advice : folders);
    }
}
