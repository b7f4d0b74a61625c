#pragma once

#include <QHash>
#include <QStringList>

#include <cstdint>

namespace lm
{

/// Settings as Windows programs keep them in profile files: "[section]" and "key=value" lines. Letter case and blanks
/// around names don't count, nor does one pair of quotes around a value. Of two equal names the first holds.
class IniFile
{
public:
    IniFile() = default;
    explicit IniFile(QByteArrayView bytes);
    /// An absent file reads as an empty one; throws FileError when it is there and can't be read.
    static IniFile load(const QString& path);
    /// Comments and foreign lines stay as they were.
    void save(const QString& path) const;

    /// False for a section without keys.
    bool hasSection(const QString& section) const;
    /// A key that is there without a value gives an empty text, not the fallback.
    QString text(const QString& section, const QString& key, const QString& fallback = {}) const;
    /// The number that the value begins with.
    std::int32_t number(const QString& section, const QString& key, std::int32_t fallback = 0) const;
    void setText(const QString& section, const QString& key, const QString& value);

private:
    void findSections();
    qsizetype endOfSection(const QString& section) const;
    qsizetype lineOf(const QString& section, const QString& key) const;

    QStringList m_lines;
    /// Name in lower case, and the line behind its heading.
    QHash<QString, qsizetype> m_sections;
};

} // namespace lm
