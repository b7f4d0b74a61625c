#pragma once

#include "locations/BibleReference.h"
#include "locations/Ids.h"

#include <QString>

#include <stdexcept>
#include <vector>

namespace LMUserBook
{

/// What the parts of a user book are about, which is how windows find them. The numbers stand in the header.
enum class Organisation { Words = 0, Verses = 1, None = 2, Dates = 3 };

/// Whether a user book may have the number in the catalogue: 0xFF0000 to 0xFFFFFF.
constexpr bool isUserBookNumber(std::int32_t id)
{
    return id >> 16 == 0xFF;
}

/// The folder of a user book: the header "KD4.dsc", which names the book, and the database "KD4.udf". Every call reads
/// or writes the header; where it is missing, the book has the name of its folder.
class CSummaryInfo
{
public:
    /// The header can't be read or written; what() says what for.
    class userbook_error : public std::runtime_error
    {
        using std::runtime_error::runtime_error;
    };

    explicit CSummaryInfo(QString folder)
        : m_folder(std::move(folder))
    {
    }

    const QString& GetFolder() const { return m_folder; }
    QString GetDatabasePath() const;
    /// Whether nothing is left of the header.
    bool IsLost() const;

    Organisation GetUserBookType() const;
    void SetUserBookType(Organisation type);
    QString GetBookName() const;
    void SetBookName(const QString& name);
    /// Always one of those that user books have.
    lm::BookId GetBookId() const;
    void SetBookId(lm::BookId id);
    /// Whose verses the book counts, if it is made of verses: the name of a translation.
    std::string GetNumbering() const;
    void SetNumbering(const std::string& translation);
    /// The chapters of that translation, where it isn't known to everybody: another library may not have the Bible.
    std::vector<BCV> GetLastVerses() const;
    void SetLastVerses(const std::vector<BCV>& ends);
    /// Of a book that came from another library: what tells it from others, as it was then. Empty for others.
    QString GetOrigin() const;
    /// The state that it had then, by which its later ones are known.
    QString GetOriginalState() const;
    /// Its number there; 0 when nobody has noted it.
    std::int32_t GetOriginalNumber() const;
    void SetOrigin(const QString& fingerprint, const QString& state, std::int32_t number);
    /// What it has been called there, as far as somebody has noted it.
    QStringList GetOriginalNames() const;
    void SetOriginalNames(const QStringList& names);

private:
    QString m_folder;
};

} // namespace LMUserBook
