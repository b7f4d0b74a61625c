#pragma once

#include <QDate>
#include <QString>

#include <cstdint>
#include <string>

/// One verse. A 0 stands for what isn't given: verse 0 is the whole chapter, chapter 0 the whole book.
struct BCV {
    BCV() = default;
    BCV(std::uint32_t book, std::uint32_t chapter, std::uint32_t verse, std::string translation = {})
        : b(book)
        , c(chapter)
        , v(verse)
        , translation(std::move(translation))
    {
    }

    bool IsEmpty() const { return b == 0 && c == 0 && v == 0; }
    /// "43,3,16"
    std::string ToString() const;
    friend bool operator==(const BCV&, const BCV&) = default;

    std::uint32_t b = 0; ///< 1 to 66, Matthew is 40
    std::uint32_t c = 0;
    std::uint32_t v = 0;
    std::string translation; ///< whose book names and verse order the numbers follow, such as "KJV"; may be empty
};

/// From one verse to another, both included. An empty end stands for the start alone.
struct BCVRange {
    bool IsEmpty() const { return start.IsEmpty() && end.IsEmpty(); }
    /// Do the two have a verse in common? Translations are not looked at.
    bool Overlaps(const BCVRange& other) const;
    friend bool operator==(const BCVRange&, const BCVRange&) = default;

    BCV start;
    BCV end;
};

/// What a place in a book points at.
class CLMBookReference
{
public:
    enum class Kind { Verses = 0, Word = 1, Path = 2, Date = 3, Strong = 4, None = 6 };
    enum class StrongLanguage { None = 0, Greek = 1, Hebrew = 2 };

    CLMBookReference() = default;
    explicit CLMBookReference(const BCV& verse);
    explicit CLMBookReference(BCVRange range);
    explicit CLMBookReference(QDate date);
    /// A word, or the key of a dictionary entry.
    explicit CLMBookReference(QString word);
    explicit CLMBookReference(const std::string& word);
    /// The two parts of a path.
    CLMBookReference(const std::string& first, const std::string& second);

    /// Turns this into a reference to a Strong's number such as "G25"; its letter names the language.
    void SetStrongReference(const std::string& number, const std::string& display);

    Kind GetKind() const { return m_kind; }
    const BCVRange& GetRange() const { return m_range; }
    /// The word, or the Strong's number.
    const QString& GetWord() const { return m_first; }
    /// The first part of a path, or the text shown for a Strong's number.
    const QString& GetSecondText() const { return m_second; }
    /// The second part of a path.
    const QString& GetThirdText() const { return m_third; }
    StrongLanguage GetStrongLanguage() const { return m_language; }
    /// Invalid unless this is a date.
    QDate GetDate() const { return m_date; }

private:
    Kind m_kind = Kind::None;
    QString m_first;
    QString m_second;
    QString m_third;
    BCVRange m_range;
    StrongLanguage m_language = StrongLanguage::None;
    QDate m_date;
};
