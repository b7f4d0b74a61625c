#pragma once

#include <QString>
#include <QUrl>

#include <map>
#include <vector>

/// Where the books for download come from.
struct CLMDownloadVersionInfo {
    QString version;
    QString primaryUrl; ///< what file names are appended to
    QString secondaryUrl;
    QString primaryWebUrl;
    QString secondaryWebUrl;
};

struct CLMDownloadBookInfo {
    std::int32_t bookId;
    std::int32_t bookUid;
    std::int32_t diriUid;
    QString title;
    std::int32_t edition;
    QString packageCode;
    QString type;
    std::int32_t publisherId;
    QString publisher;
    QString abstract;
    QString size;
    QString download;
};

/// The books that can be downloaded, as two files in the program's shared folder list them.
class CLMDownloadLibrary
{
public:
    using Books = std::vector<CLMDownloadBookInfo>;

    /// These answer whether the files could be read; what was read before stays otherwise.
    bool LoadVersionFile(const QString& path);
    bool LoadBookList(const QString& path, const QString& versionPath);

    const QString& GetPrimaryUrl() const { return m_version.primaryUrl; }
    QUrl GetBookUrl(const CLMDownloadBookInfo& book) const;
    /// Of the package on this computer, a name without any folder.
    static QString GetBookFileName(const CLMDownloadBookInfo& book);

    const Books& GetBooks() const { return m_books; }
    /// In the order in which they appear first.
    const std::vector<QString>& GetTypes() const { return m_types; }
    /// Indexes of the books of that type.
    std::vector<int> GetBooksOfType(const QString& type) const;

private:
    CLMDownloadVersionInfo m_version;
    Books m_books;
    std::vector<QString> m_types;
};
