/*
 * Reads and writes what is noted about a user book in the ini header KD4.dsc of its folder, and
 * finds the database KD4.udf beside it. The getters of noted values go through read() and the
 * setters through write(); both load the header anew on each call, so nothing is kept in between.
 * Failures come out as userbook_error, except in the getters for the origin and the original
 * names, state and number, which give an empty value or 0 instead.
 */
#include "books/user/SummaryInfo.h"

#include "base/BookPath.h"
#include "base/Ini.h"
#include "base/SafeFile.h"
#include "locations/BibleChapters.h"
#include "locations/Versification.h"

#include <initializer_list>

namespace LMUserBook
{

namespace
{

// The key is what stands in the header; the meaning is used only in error messages.
struct Entry {
    const char* key;
    const char* meaning;
};

constexpr Entry type = {"eUserBookType", "type"};
constexpr Entry name = {"BookName", "name"};
constexpr Entry id = {"BookId", "id"};
constexpr Entry numbering = {"Translation", "numbering"};
constexpr Entry lastVerses = {"LastVerses", "chapters"};
constexpr Entry origin = {"Origin", "origin"};
constexpr Entry originalState = {"OriginalState", "original state"};
constexpr Entry originalNumber = {"OriginalId", "original id"};
constexpr Entry originalNames = {"OriginalNames", "original names"};

// Sits above the low 16 bits, which hold the book's own number.
constexpr std::int32_t userBookTag = 0xFF0000;

/// The file as it is spelled in the folder, or as it would be.
QString fileIn(const QString& folder, const QString& fileName)
{
    // When nothing is found, the plain path is returned, so callers get a usable name in either
    // case.
    const QString found = lm::findBookFile(folder, fileName);
    return found.isEmpty() ? QDir(folder).filePath(fileName) : found;
}

QString headerIn(const QString& folder)
{
    return fileIn(folder, QStringLiteral("KD4.dsc"));
}

QString section()
{
    return QStringLiteral("KD4Data");
}

QString read(const QString& folder, const Entry& entry, const QString& whenMissing)
{
    std::string problem = std::string("Cannot get user book ") + entry.meaning;
    try {
        const auto header = lm::IniFile::load(headerIn(folder));
        const QString value = header.text(section(), QLatin1String(entry.key), whenMissing);
        // An entry that is there but empty counts as a failure, like an unreadable file. For this
        // reason callers pass "0" or "-" as the value for a missing entry, not an empty string.
        if (!value.isEmpty())
            return value;
    } catch (const lm::FileError& error) {
        problem += std::string(": ") + error.what();
    }
    throw CSummaryInfo::userbook_error(problem);
}

/// All of them at once, or none.
void write(const QString& folder, std::initializer_list<std::pair<Entry, QString>> values)
try {
    // The whole header is loaded and saved once, after all values are set, so entries not named
    // here are kept.
    auto header = lm::IniFile::load(headerIn(folder));
    for (const auto& [entry, value] : values)
        header.setText(section(), QLatin1String(entry.key), value);
    header.save(headerIn(folder));
} catch (const lm::FileError& error) {
    // The cause stays nested inside. The message names only the first entry, so in a group the one
    // that describes it best goes first.
    std::throw_with_nested(
        CSummaryInfo::userbook_error(std::string("Cannot set user book ") + values.begin()->first.meaning));
}

} // namespace

QString CSummaryInfo::GetDatabasePath() const
{
    return fileIn(m_folder, QStringLiteral("KD4.udf"));
}

bool CSummaryInfo::IsLost() const
{
    try {
        // Lost means that the header can be loaded but has no section of ours.
        return !lm::IniFile::load(headerIn(m_folder)).hasSection(section());
    } catch (const lm::FileError&) {
        return false; // it may be readable another time
    }
}

Organisation CSummaryInfo::GetUserBookType() const
{
    return static_cast<Organisation>(read(m_folder, type, QStringLiteral("0")).toInt());
}

void CSummaryInfo::SetUserBookType(Organisation organisation)
{
    write(m_folder, {{type, QString::number(static_cast<int>(organisation))}});
}

QString CSummaryInfo::GetBookName() const
{
    return read(m_folder, name, QDir(m_folder).dirName());
}

void CSummaryInfo::SetBookName(const QString& bookName)
{
    write(m_folder, {{name, bookName}});
}

lm::BookId CSummaryInfo::GetBookId() const
{
    // Text that is no number gives 0 as well, and so leads to the folder's name.
    int number = read(m_folder, id, QStringLiteral("0")).toInt();
    // Notes find the book by its number. The folder has its name from it, should the header be lost.
    if (number == 0)
        number = QDir(m_folder).dirName().section(u'_', 0, 0).toInt(nullptr, 16);
    // Keeps the low 16 bits and sets the tag. A folder "1A2B_x" gives 0x1A2B and so 0xFF1A2B; a
    // number stored with its tag comes out unchanged.
    return lm::BookId((number & 0xFFFF) | userBookTag);
}

void CSummaryInfo::SetBookId(lm::BookId bookId)
{
    write(m_folder, {{id, QString::number(std::int32_t{bookId})}});
}

std::string CSummaryInfo::GetNumbering() const
{
    return read(m_folder, numbering, QLatin1String(CLMBookMap::usualNumbering)).toStdString();
}

void CSummaryInfo::SetNumbering(const std::string& translation)
{
    write(m_folder, {{numbering, QString::fromStdString(translation)}});
}

std::vector<BCV> CSummaryInfo::GetLastVerses() const
{
    // The dash is for a missing entry, because read() refuses an empty value.
    return lm::readLastVerses(read(m_folder, lastVerses, QStringLiteral("-")).toStdString());
}

void CSummaryInfo::SetLastVerses(const std::vector<BCV>& ends)
{
    write(m_folder, {{lastVerses, QString::fromStdString(lm::writeLastVerses(ends))}});
}

static QString readIfNoted(const QString& folder, const Entry& entry)
try {
    // A marker that read() accepts. If it comes back, nothing was noted, and the caller gets an
    // empty string.
    const QString none = QStringLiteral("-");
    const QString value = read(folder, entry, none);
    return value == none ? QString() : value;
} catch (const CSummaryInfo::userbook_error&) { // nobody can tell
    return {};
}

QString CSummaryInfo::GetOrigin() const
{
    return readIfNoted(m_folder, origin);
}

QStringList CSummaryInfo::GetOriginalNames() const
{
    // Skipping empty parts turns an empty value into an empty list instead of a list with one
    // empty name.
    return readIfNoted(m_folder, originalNames).split(u'\t', Qt::SkipEmptyParts);
}

void CSummaryInfo::SetOriginalNames(const QStringList& names)
{
    // An empty list is written as an empty value. read() rejects that, and readIfNoted() makes it
    // an empty list again.
    write(m_folder, {{originalNames, names.join(u'\t')}});
}

QString CSummaryInfo::GetOriginalState() const
try {
    // Without a state of its own the origin's fingerprint serves. If that is missing too, read()
    // throws on the empty value and the result is empty.
    return read(m_folder, originalState, GetOrigin());
} catch (const userbook_error&) {
    return {};
}

std::int32_t CSummaryInfo::GetOriginalNumber() const
try {
    return read(m_folder, originalNumber, QStringLiteral("0")).toInt();
} catch (const userbook_error&) {
    return 0;
}

void CSummaryInfo::SetOrigin(const QString& fingerprint, const QString& state, std::int32_t number)
{
    // All three are saved together, so they always describe the same original. With no state
    // given, the fingerprint takes its place, which GetRunsSince() reads as a state with 0
    // changes.
    write(m_folder, {{origin, fingerprint},
                     {originalState, state.isEmpty() ? fingerprint : state},
                     {originalNumber, QString::number(number)}});
}

} // namespace LMUserBook
