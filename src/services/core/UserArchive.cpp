/*
 * Reads and changes the user archive, a ZIP file of named entries. A UserArchive holds archiveLock
 * for its whole life and opens the newest bytes, those still on their way to the disk or else the
 * file. The first change begins a copy in memory, write() and remove() work on that, and save()
 * stores it whole, at once or through the writer thread. What is damaged goes through rescue(),
 * which carries the readable entries into a new archive. Once save() has stored something, the
 * object takes no more changes, so each task makes a new one.
 */
#include "core/UserArchive.h"

#include "base/Bytes.h"
#include "base/SafeFile.h"
#include "core/AppPaths.h"

#include <QFileInfo>
#include <QThreadPool>

#include <fnmatch.h>
#include <zip.h>
#include <zlib.h>

namespace
{

// Recursive because isWholeNow() opens a second archive on a thread that already has one open.
std::recursive_mutex archiveLock;

/// Aligned like what the linker mold puts behind it. Else it may stand at the end of a page that isn't loaded, and such
/// a program can't be started.
alignas(8) thread_local bool isStoredSoon = false;

/// An archive on its way to the disk. Whoever reads gets it already.
struct Coming {
    QString path;
    QByteArray bytes;
};
// The writer thread takes only this lock. save() waits for that thread while it holds archiveLock,
// so a writer that needed archiveLock, too, would block both for good.
std::mutex comingLock;
Coming coming;

/// Empty when none is on its way there.
QByteArray comingTo(const QString& path)
{
    const std::lock_guard lock(comingLock);
    return coming.path == path ? coming.bytes : QByteArray();
}

/// At the end of the program it is waited for.
QThreadPool& writer()
{
    static QThreadPool pool;
    pool.setMaxThreadCount(1);
    return pool;
}

void writeSoon(const QString& path, const QByteArray& bytes)
{
    {
        const std::lock_guard lock(comingLock);
        coming = {path, bytes};
    }
    // The job takes what is newest when it runs, not what it was started for. If two archives are
    // stored quickly, the first job may write the second one, and the second job then finds
    // nothing left.
    writer().start([] {
        const auto [path, bytes] = [] {
            const std::lock_guard lock(comingLock);
            return coming;
        }();
        if (bytes.isEmpty()) // the one before has written the newest
            return;
        try {
            lm::writeFile(path, bytes);
        } catch (const lm::FileError&) { // whoever stores it at the end tells of that
        }
        const std::lock_guard lock(comingLock);
        // A newer archive may have come while this one was written. It stays, for its own job to
        // write.
        if (coming.path == path && coming.bytes == bytes)
            coming = {};
    });
}

/// Holds the name of a damaged archive until the user knows of it.
const std::string keptEntry = "settings\\damaged";

/// In the archive "/" separates, as other programs expect of a ZIP file.
std::string withSlashes(std::string name)
{
    std::replace(name.begin(), name.end(), '\\', '/');
    return name;
}

std::string withBackslashes(std::string name)
{
    std::replace(name.begin(), name.end(), '/', '\\');
    return name;
}

/// Nothing when the bytes are damaged.
std::optional<QByteArray> unpack(QByteArray packed, quint16 method, quint32 size, quint32 sum)
{
    constexpr quint32 bestRatio = 1032;
    // Deflate packs at most about 1032 to 1, so a larger size comes from a damaged header, and no
    // memory is taken for it. Ten packed bytes can't give 20000, for 20000 / 1032 = 19.
    if (size / bestRatio > quint32(packed.size()))
        return {};
    QByteArray bytes(size, 0);
    if (method == ZIP_CM_STORE) {
        bytes = packed;
    } else {
        z_stream stream{};
        stream.next_in = reinterpret_cast<Bytef*>(packed.data());
        stream.avail_in = uInt(packed.size());
        stream.next_out = reinterpret_cast<Bytef*>(bytes.data());
        stream.avail_out = size;
        // The minus sign means bare deflate data without the header of zlib, as ZIP files have it.
        inflateInit2(&stream, -MAX_WBITS);
        inflate(&stream, Z_FINISH);
        inflateEnd(&stream);
    }
    const bool isWhole = crc32(0, reinterpret_cast<const Bytef*>(bytes.constData()), uInt(bytes.size())) == sum;
    return isWhole ? std::optional(bytes) : std::nullopt;
}

/// An archive that was cut off lacks the directory at its end. Each entry has its name and sizes before it, too.
std::vector<std::pair<std::string, QByteArray>> findEntries(const QByteArray& archive)
{
    std::vector<std::pair<std::string, QByteArray>> found;
    const QByteArray mark = "PK\3\4";
    // The search goes on right behind each mark, not behind the entry, whose sizes may be damaged.
    // A mark that stands in packed data by chance fails at the check sum.
    for (qsizetype at = archive.indexOf(mark); at >= 0; at = archive.indexOf(mark, at + mark.size())) {
        quint16 method = 0, nameSize = 0, moreSize = 0;
        quint32 sum = 0, packedSize = 0, size = 0;
        lm::ByteReader header(QByteArrayView(archive).sliced(at));
        // Mark, version and flags are skipped, then time and date. With the fields that are read
        // this makes 8 + 2 + 4 + 12 + 4 = 30 bytes, the headerSize below.
        header.skip(8);
        header(method);
        header.skip(4);
        header(sum, packedSize, size, nameSize, moreSize);
        constexpr int headerSize = 30;
        const QByteArray name = archive.mid(at + headerSize, nameSize);
        const QByteArray packed = archive.mid(at + headerSize + nameSize + moreSize, packedSize);
        if (const std::optional<QByteArray> bytes = unpack(packed, method, size, sum); bytes && !name.isEmpty())
            found.emplace_back(name.toStdString(), *bytes);
    }
    return found;
}

/// The result of work with the archive, or an empty one when that fails.
template <class Work>
auto tryArchive(Work work) -> decltype(work(std::declval<lm::UserArchive&>()))
{
    try {
        // The archive stays open, and locked, only while the work runs. Failure looks like nothing
        // found: null, false or an empty list.
        lm::UserArchive archive;
        return work(archive);
    } catch (const lm::FileError&) {
        return {};
    }
}

} // namespace

std::string MakeUserArchiveName(const QString& folder, const QString& file)
{
    return (folder + u'\\' + file).toStdString();
}

bool WriteUserArchiveEntry(const std::string& name, const std::shared_ptr<const CLMMemBuf>& bytes)
{
    if (!bytes)
        return false;
    try {
        lm::UserArchive archive;
        archive.write(name, bytes->bytes());
        archive.save();
        return true;
    } catch (const lm::FileError&) {
        return false;
    }
}

bool WriteUserArchiveEntry(const std::string& name, const std::string& text)
{
    const auto buffer = std::make_shared<CLMMemBuf>();
    return buffer->WriteString(text) && WriteUserArchiveEntry(name, buffer);
}

QString ExplainUserArchive()
{
    const QString folders = CLMAppPaths().GetProblem();
    return folders.isEmpty() ? QObject::tr("The folder of your data takes nothing more. Make room on the disk, or make "
                                           "the folder writable, and try again.")
                             : folders;
}

CLMMemBufPtr ReadUserArchiveEntry(const std::string& name)
{
    return tryArchive([&](lm::UserArchive& archive) -> CLMMemBufPtr {
        const std::optional<lm::UserArchive::Entry> entry = archive.read(name);
        return entry && entry->isWhole ? std::make_shared<CLMMemBuf>(entry->bytes) : nullptr;
    });
}

std::optional<std::string> ReadUserArchiveText(const std::string& name)
{
    const CLMMemBufPtr buffer = ReadUserArchiveEntry(name);
    if (!buffer)
        return std::nullopt;
    std::string text = buffer->ToString();
    if (text.ends_with('\0'))
        text.pop_back();
    return text;
}

bool RemoveUserArchiveEntry(const std::string& name)
{
    // False without a file on the disk, so that none is made just to remove something. An entry
    // that isn't there counts as removed, and nothing is stored.
    return QFileInfo::exists(CLMAppPaths().GetUserArchiveFile()) && tryArchive([&](lm::UserArchive& archive) {
               if (archive.info(name)) {
                   archive.remove(name);
                   archive.save();
               }
               return true;
           });
}

std::vector<std::string> FindUserArchiveEntries(const std::string& pattern)
{
    std::string steps = withSlashes(pattern);
    for (std::size_t at = steps.find("//"); at != std::string::npos; at = steps.find("//"))
        steps.erase(at, 1);
    std::vector<std::string> names = tryArchive([](lm::UserArchive& archive) { return archive.names(); });
    std::erase_if(names, [&](const std::string& name) {
        return fnmatch(steps.c_str(), withSlashes(name).c_str(), FNM_NOESCAPE) != 0;
    });
    return names;
}

bool FindUserArchiveEntry(const std::string& name)
{
    return GetUserArchiveEntryInfo(name).has_value();
}

std::optional<UserArchiveEntryInfo> GetUserArchiveEntryInfo(const std::string& name)
{
    return tryArchive([&](lm::UserArchive& archive) { return archive.info(name); });
}

namespace lm
{

// The state before is kept so that one such object may live within another; only the outermost
// ends the delay. It counts for this thread alone.
StoredSoon::StoredSoon()
    : m_before(std::exchange(isStoredSoon, true))
{
}

StoredSoon::~StoredSoon()
{
    isStoredSoon = m_before;
}

UserArchive::UserArchive()
    : UserArchive(CLMAppPaths().GetUserArchiveFile())
{
}

UserArchive::UserArchive(const QString& path)
    : m_lock(archiveLock)
    , m_path(path)
{
    if (m_path.isEmpty())
        throw FileError(QStringLiteral("user.db"), CLMAppPaths().GetProblem());
    // A copy still on its way is newer than the file, which would show the reader an old state.
    if (const QByteArray newest = comingTo(m_path); !newest.isEmpty() && openCopy(newest))
        return;
    if (!QFileInfo::exists(m_path))
        return;

    zip_error_t error;
    zip_error_init(&error);
    m_isDamaged = !open(zip_source_file_create(QFile::encodeName(m_path), 0, -1, &error), &error);
    // An error of the system means that the file can't be read now, not that it is damaged. It
    // throws, or else rescue() might put a good file aside.
    const bool isUnreadable = m_isDamaged && zip_error_system_type(&error) == ZIP_ET_SYS;
    const QString reason = QString::fromLocal8Bit(zip_error_strerror(&error));
    zip_error_fini(&error);
    if (isUnreadable)
        throw FileError(m_path, reason);
}

UserArchive::~UserArchive()
{
    close();
}

bool UserArchive::open(zip_source_t* source, zip_error_t* error)
{
    m_zip = source ? zip_open_from_source(source, 0, error) : nullptr;
    // The archive gives up its own hold on the source when it is closed. This second hold lets
    // save() read the result afterwards; close() ends it.
    if (m_zip)
        zip_source_keep(source);
    else
        zip_source_free(source);
    m_source = m_zip ? source : nullptr;
    return m_zip != nullptr;
}

bool UserArchive::openCopy(const QByteArray& bytes)
{
    // libzip frees part of the bytes whether they are its own or not, so it gets a copy.
    void* const copy = bytes.isEmpty() ? nullptr : malloc(bytes.size());
    if (copy)
        memcpy(copy, bytes.constData(), bytes.size());
    return open(zip_source_buffer_create(copy, bytes.size(), 1, nullptr), nullptr);
}

void UserArchive::close()
{
    if (m_zip)
        zip_discard(m_zip);
    zip_source_free(m_source);
    m_zip = nullptr;
    m_source = nullptr;
}

/// On another computer's disk it may have been replaced while it was read here. Then nothing is damaged.
static bool isWholeNow(const QString& path)
{
    return UserArchive(path).isWhole();
}

// A changed archive is made in memory and written as a whole: it is small, and so the disk never holds half of a
// change.
void UserArchive::beginChange()
{
    if (m_isChanging)
        return;
    if (m_isDamaged && !m_zip && isWholeNow(m_path))
        m_isDamaged = false;
    const bool isNoArchive = m_isDamaged && !m_zip;
    close();
    // Changes start from the newest bytes, since another computer may have replaced the file after
    // it was opened here.
    m_stored = comingTo(m_path);
    if (m_stored.isEmpty() && QFileInfo::exists(m_path))
        m_stored = readFile(m_path);
    if (!openCopy(m_isDamaged ? QByteArray() : m_stored))
        fail("It can't be opened");
    // Has to be set before the loop: write() calls beginChange() again and would never come back.
    m_isChanging = true;
    if (isNoArchive)
        for (const auto& [name, bytes] : findEntries(m_stored))
            write(name, bytes);
}

void UserArchive::fail(const char* reason) const
{
    throw FileError(m_path, QString::fromUtf8(reason));
}

std::int64_t UserArchive::find(const std::string& name) const
{
    // Both sides are compared with slashes, so callers may use either separator, and so may the
    // archive.
    const std::string wanted = withSlashes(name);
    for (std::int64_t i = 0; i < zip_get_num_entries(m_zip, 0); ++i) {
        const char* const found = zip_get_name(m_zip, i, 0);
        if (found && withSlashes(found) == wanted)
            return i;
    }
    return -1;
}

bool UserArchive::isWhole() const
{
    // Reads and unpacks the entries to their ends, as only that compares the check sums.
    return !m_isDamaged && std::ranges::all_of(names(), [this](const std::string& name) {
        const std::optional<Entry> entry = read(name);
        return entry && entry->isWhole;
    });
}

std::vector<std::string> UserArchive::names() const
{
    std::vector<std::string> names;
    for (std::int64_t i = 0; i < zip_get_num_entries(m_zip, 0); ++i) {
        // A removed entry keeps its number until save() but has no name any more.
        if (const char* const name = zip_get_name(m_zip, i, 0))
            names.push_back(withBackslashes(name));
    }
    return names;
}

std::optional<UserArchiveEntryInfo> UserArchive::info(const std::string& name) const
{
    zip_stat_t stat;
    const std::int64_t index = find(name);
    if (index < 0 || zip_stat_index(m_zip, index, 0, &stat) != 0)
        return std::nullopt;
    return UserArchiveEntryInfo{stat.mtime, stat.size};
}

std::optional<UserArchive::Entry> UserArchive::read(const std::string& name) const
{
    const std::int64_t index = find(name);
    if (index < 0)
        return std::nullopt;
    const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(zip_fopen_index(m_zip, index, 0), zip_fclose);
    Entry entry{{}, false};
    char block[16384];
    // Read to the end: only there the check sum is compared. Another one's archive may be made to fill the memory.
    constexpr qsizetype most = 256 << 20;
    // Only a count of 0, the true end, makes the entry whole. An error, a file that doesn't open
    // or 256 MiB reached ends the loop with what was read so far and isWhole false.
    for (std::int64_t count = 1; file && count > 0 && entry.bytes.size() < most;) {
        count = zip_fread(file.get(), block, sizeof block);
        entry.bytes.append(block, std::max<std::int64_t>(count, 0));
        entry.isWhole = count == 0;
    }
    return entry;
}

void UserArchive::write(const std::string& name, const QByteArray& bytes)
{
    beginChange();
    // libzip makes no copy and reads the bytes only in zip_close(). This element shares them and
    // so keeps them alive until then; it also lets rescue() repeat the change.
    m_changes.push_back({name, bytes});
    zip_source_t* const source = zip_source_buffer(m_zip, bytes.constData(), bytes.size(), 0);
    const std::int64_t index = find(name);
    const std::int64_t result = index < 0 ? zip_file_add(m_zip, withSlashes(name).c_str(), source, ZIP_FL_ENC_UTF_8)
                                          : zip_file_replace(m_zip, index, source, 0);
    if (result < 0) {
        zip_source_free(source);
        fail(zip_strerror(m_zip));
    }
}

void UserArchive::remove(const std::string& name)
{
    beginChange();
    m_changes.push_back({name, std::nullopt});
    if (const std::int64_t index = find(name); index >= 0 && zip_delete(m_zip, index) != 0)
        fail(zip_strerror(m_zip));
}

void UserArchive::rescue()
{
    if (!m_isChanging && !isWhole() && isWholeNow(m_path)) {
        m_isDamaged = false;
        return beginChange();
    }
    std::vector<Change> entries;
    for (const std::string& name : names()) {
        if (const std::optional<Entry> entry = read(name); entry && entry->isWhole)
            entries.push_back({name, entry->bytes});
    }
    // The changes come after the entries and in their own order, so the newest wins.
    std::ranges::move(std::exchange(m_changes, {}), std::back_inserter(entries));

    // This mark lets beginChange() start from an empty archive and save() keep the old file.
    // Unless m_isChanging is reset as well, beginChange() returns at once.
    m_isDamaged = true;
    m_isChanging = false;
    beginChange();
    for (const auto& [name, bytes] : entries) {
        if (bytes)
            write(name, *bytes);
        else
            remove(name);
    }
}

void UserArchive::save()
{
    if (!m_isChanging)
        return;
    // The name is chosen once and put into the new archive itself, where takeKeptName() finds it
    // even after a restart.
    if (m_isDamaged && m_kept.isEmpty()) {
        m_kept = pathForDamaged(m_path);
        write(keptEntry, QFileInfo(m_kept).fileName().toUtf8());
    }
    const bool isEmpty = names().empty();
    // An entry taken over from the old archive may prove damaged only here. Then a rescue is tried
    // once; a second failure throws, as m_isDamaged is set by then.
    if (zip_close(m_zip) != 0) {
        if (m_isDamaged)
            fail(zip_strerror(m_zip));
        rescue();
        return save();
    }
    m_zip = nullptr;

    // Without entries it is its end alone. A file of no bytes would be damaged.
    QByteArray bytes = QByteArrayLiteral("PK\5\6") + QByteArray(18, 0);
    if (!isEmpty) {
        zip_stat_t stat;
        if (zip_source_stat(m_source, &stat) != 0 || zip_source_open(m_source) != 0)
            fail("It can't be made");
        bytes.resize(stat.size);
        if (zip_source_read(m_source, bytes.data(), stat.size) != std::int64_t(stat.size))
            fail("It can't be made");
        zip_source_close(m_source);
    }
    // A repair is written at once, so that the caller learns of a failure.
    if (isStoredSoon && !m_isDamaged)
        return writeSoon(m_path, bytes);
    writer().waitForDone(); // else an older one would take its place
    // The damaged bytes are kept first. If that fails, the exception leaves the old file where it
    // is.
    if (m_isDamaged)
        writeFile(m_kept, m_stored);
    writeFile(m_path, bytes);
}

QString UserArchive::takeKeptName()
{
    UserArchive archive;
    const std::optional<Entry> name = archive.read(keptEntry);
    if (!name)
        return {};
    // Removed as soon as it is read, so the user is told once.
    archive.remove(keptEntry);
    archive.save();
    return QString::fromUtf8(name->bytes);
}

} // namespace lm
