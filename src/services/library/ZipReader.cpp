/*
 * Opens a ZIP archive for reading through libzip, lists its entries by wildcard and unpacks single
 * ones into memory. ReadZipDirectory has to succeed first; without an archive the list is empty
 * and extraction gives nothing. The index in a listed entry is what ExtractZipEntry takes.
 */
#include "library/ZipReader.h"

#include <QRegularExpression>

#include <zip.h>

constexpr qint64 endRecordSize = 22;
// No deflated data is packed tighter than this.
constexpr std::uint64_t bestRatio = 1032;

void CloseZip::operator()(zip_t* archive) const
{
    // The archive is only read, so there are no changes to commit, and discarding frees it.
    zip_discard(archive);
}

bool CZipReader::ReadZipDirectory(const QString& path)
{
    // Without a comment, the record that ends every archive ends the file.
    QFile file(path);
    const bool isWhole = file.open(QIODevice::ReadOnly) && file.size() >= endRecordSize &&
                         file.seek(file.size() - endRecordSize) && file.read(4) == "PK\5\6";
    // A refused file also closes the archive that was open before.
    m_archive.reset(isWhole ? zip_open(QFile::encodeName(path), ZIP_RDONLY, nullptr) : nullptr);
    return m_archive != nullptr;
}

std::vector<ZipEntryInfo> CZipReader::FindZipEntries(const QString& pattern) const
{
    // Qt's wildcard "*" stops at "/": "*.dat" fits "book.dat" but not "MAPS/book.dat". That is
    // also why "*.*" is handled apart below.
    const auto options = QRegularExpression::UnanchoredWildcardConversion;
    const QRegularExpression expression(
        QRegularExpression::anchoredPattern(QRegularExpression::wildcardToRegularExpression(pattern, options)),
        QRegularExpression::CaseInsensitiveOption);
    std::vector<ZipEntryInfo> found;
    const int count = m_archive ? static_cast<int>(zip_get_num_entries(m_archive.get(), 0)) : 0;
    for (int index = 0; index < count; ++index) {
        zip_stat_t entry;
        zip_stat_index(m_archive.get(), index, 0, &entry);
        const QString name = QString::fromUtf8(entry.name).replace(u'\\', u'/');
        if (pattern == u"*.*" || expression.match(name).hasMatch())
            found.push_back({name, index, entry.comp_size, entry.size, entry.encryption_method != ZIP_EM_NONE,
                             QDateTime::fromSecsSinceEpoch(entry.mtime)});
    }
    return found;
}

std::optional<QByteArray> CZipReader::ExtractZipEntry(int index)
{
    zip_stat_t entry;
    // The claimed size is bounded before memory is taken for it: 10 packed bytes may claim 10320
    // at most.
    if (!m_archive || index < 0 || zip_stat_index(m_archive.get(), index, 0, &entry) != 0 ||
        entry.size > entry.comp_size * bestRatio)
        return {};
    const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(zip_fopen_index(m_archive.get(), index, 0),
                                                                  zip_fclose);
    QByteArray bytes(static_cast<qsizetype>(entry.size), Qt::Uninitialized);
    char behind;
    // The checksum is compared at the end, so that must be reached.
    if (!file || zip_fread(file.get(), bytes.data(), entry.size) != std::int64_t(entry.size) ||
        zip_fread(file.get(), &behind, 1) != 0)
        return {};
    return bytes;
}
