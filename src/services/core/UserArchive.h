#pragma once

#include "base/MemBuf.h"

#include <cstdint>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

typedef struct zip zip_t;
typedef struct zip_error zip_error_t;
typedef struct zip_source zip_source_t;

/// The user's small files (preferences, window places, study views) are entries of one ZIP archive, "user.db". Their
/// names are UTF-8 with "\" between folder and file. All of this may be called from any thread.

std::string MakeUserArchiveName(const QString& folder, const QString& file);

/// Replaces an entry, and makes the archive with its first one. Text is stored with a zero byte behind it.
bool WriteUserArchiveEntry(const std::string& name, const std::shared_ptr<const CLMMemBuf>& bytes);
bool WriteUserArchiveEntry(const std::string& name, const std::string& text);

/// Why the archive can't be written and what to do about it, as a sentence for the user.
QString ExplainUserArchive();

/// Null when there is no such entry, or a damaged one.
CLMMemBufPtr ReadUserArchiveEntry(const std::string& name);
/// Without the zero byte.
std::optional<std::string> ReadUserArchiveText(const std::string& name);

/// True when there is no such entry afterwards; false without an archive.
bool RemoveUserArchiveEntry(const std::string& name);

/// Names that match a pattern with "*" and "?", such as "studyview\*.studyview"; "\\" stands for "\" too.
std::vector<std::string> FindUserArchiveEntries(const std::string& pattern);
bool FindUserArchiveEntry(const std::string& name);

struct UserArchiveEntryInfo {
    std::int64_t time; ///< of the last change, in seconds since 1970
    std::uint64_t size;
};
std::optional<UserArchiveEntryInfo> GetUserArchiveEntryInfo(const std::string& name);

namespace lm
{

/// As long as it lives, what this thread stores in the archive reaches the disk a little later, and nobody waits for
/// that. Whoever reads gets it at once. A disk that doesn't take it is told of by whoever stores without this.
class StoredSoon
{
public:
    StoredSoon();
    ~StoredSoon();
    StoredSoon(const StoredSoon&) = delete;
    StoredSoon& operator=(const StoredSoon&) = delete;

private:
    const bool m_before;
};

/// The archive itself, for whoever changes several entries at once or tells the user what went wrong: everything throws
/// FileError. Other threads wait while one of these exists.
class UserArchive
{
public:
    struct Entry {
        QByteArray bytes;
        bool isWhole; ///< else the bytes end where the damage begins
    };

    UserArchive();
    /// Another installation's, to read it.
    explicit UserArchive(const QString& path);
    ~UserArchive();
    UserArchive(const UserArchive&) = delete;
    UserArchive& operator=(const UserArchive&) = delete;

    /// The file is no archive; it reads as an empty one.
    bool isDamaged() const { return m_isDamaged; }
    /// Whether everything in it can be read.
    bool isWhole() const;
    std::vector<std::string> names() const;
    std::optional<Entry> read(const std::string& name) const;
    std::optional<UserArchiveEntryInfo> info(const std::string& name) const;

    void write(const std::string& name, const QByteArray& bytes);
    void remove(const std::string& name);
    /// One damaged entry keeps the archive from being written. A new one takes up what can be read, and the changes.
    void rescue();
    /// The last call: nothing is changed on disk before it, and then all at once. A damaged file is kept beside the new
    /// one, and takeKeptName() tells where.
    void save();

    /// The name of a damaged file that the user hasn't heard of; empty when there is none. It is told once.
    static QString takeKeptName();

private:
    struct Change {
        std::string name;
        std::optional<QByteArray> bytes; ///< nothing for a removed entry
    };

    bool open(zip_source_t* source, zip_error_t* error);
    bool openCopy(const QByteArray& bytes);
    void close();
    void beginChange();
    [[noreturn]] void fail(const char* reason) const;
    std::int64_t find(const std::string& name) const;

    std::unique_lock<std::recursive_mutex> m_lock;
    QString m_path;
    QByteArray m_stored;
    /// Their bytes are read when the archive is saved.
    std::vector<Change> m_changes;
    bool m_isDamaged = false;
    QString m_kept;
    bool m_isChanging = false;
    zip_source_t* m_source = nullptr;
    zip_t* m_zip = nullptr;
};

} // namespace lm
