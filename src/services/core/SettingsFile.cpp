#include "core/SettingsFile.h"

#include "base/RecordArchive.h"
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
const std::string damagedEntry = entryName("lanternist.settings.damaged.xml");

/// False when something of the entry is lost.
bool readInto(CLMSettings& settings, const lm::UserArchive::Entry& entry)
{
    return lm::readRecord(entry.bytes, recordName, settings) == lm::RecordState::complete && entry.isWhole;
}

} // namespace

QString LoadSettings()
{
    try {
        const lm::UserArchive archive;
        const std::optional<lm::UserArchive::Entry> entry = archive.read(storedEntry);
        if (archive.isDamaged() || (entry && !readInto(*CLMSettings::Instance(), *entry)))
            return QStringLiteral(
                       "Some of your preferences could not be read and are back to what a new user has. Please "
                       "look through them; the damaged ones are kept in the folder %1.")
                .arg(CLMAppPaths().GetDataFolder());
        return {};
    } catch (const lm::FileError& error) {
        return QStringLiteral("Your preferences could not be read. %1").arg(QString::fromUtf8(error.what()));
    }
}

QString SaveSettings()
{
    try {
        lm::UserArchive archive;
        const std::optional<lm::UserArchive::Entry> stored = archive.read(storedEntry);
        const QByteArray record = lm::writeRecord(recordName, *CLMSettings::Instance()) + '\0';
        if (stored && stored->isWhole && stored->bytes == record)
            return {};
        CLMSettings ignored;
        if (stored && !readInto(ignored, *stored))
            archive.write(damagedEntry, stored->bytes);
        archive.write(storedEntry, record);
        archive.save();
        return {};
    } catch (const lm::FileError& error) {
        const QString folders = CLMAppPaths().GetProblem();
        const QString advice = QStringLiteral("%1. Make room on the disk, or make the file writable, and try again.")
                                   .arg(QString::fromUtf8(error.what()));
        return QStringLiteral("Your preferences could not be saved. ") + (folders.isEmpty() ? advice : folders);
    }
}
