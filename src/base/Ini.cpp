#include "base/Ini.h"

#include "base/CodePages.h"
#include "base/SafeFile.h"

#include <QStringConverter>

namespace lm
{

namespace
{

/// The byte order mark decides; without one it is UTF-8, or what older programs wrote.
QString decode(QByteArrayView bytes)
{
    QStringDecoder decoder(QStringConverter::encodingForData(bytes).value_or(QStringConverter::Utf8));
    const QString text = decoder(bytes);
    return decoder.hasError() ? fromWindows1252(bytes) : text;
}

/// Other programs read plain bytes in a code page that need not be ours, but know UTF-16 by its mark.
QByteArray encode(const QString& text)
{
    const bool plain = std::all_of(text.begin(), text.end(), [](QChar c) { return c < QChar(0x80); });
    if (plain)
        return text.toLatin1();
    QStringEncoder encoder(QStringConverter::Utf16LE, QStringConverter::Flag::WriteBom);
    return encoder(text);
}

QString withoutQuotes(const QString& value)
{
    const bool quoted =
        value.size() > 1 && value.front() == value.back() && (value.front() == u'"' || value.front() == u'\'');
    return quoted ? value.sliced(1, value.size() - 2) : value;
}

bool isHeading(const QString& line)
{
    return line.trimmed().startsWith(u'[');
}

/// Empty for a comment and for a line that holds no key.
QString keyIn(const QString& line)
{
    const QString key = line.section(u'=', 0, 0).trimmed();
    return line.contains(u'=') && !key.startsWith(u';') ? key : QString();
}

} // namespace

IniFile::IniFile(QByteArrayView bytes)
    : m_lines(decode(bytes).remove(u'\r').split(u'\n'))
{
    if (m_lines.last().isEmpty())
        m_lines.removeLast();
    findSections();
}

IniFile IniFile::load(const QString& path)
{
    return QFile::exists(path) ? IniFile(readFile(path)) : IniFile();
}

void IniFile::save(const QString& path) const
{
    writeFile(path, encode(m_lines.join(QStringLiteral("\r\n")) + QStringLiteral("\r\n")));
}

void IniFile::findSections()
{
    m_sections.clear();
    for (qsizetype i = 0; i < m_lines.size(); ++i) {
        if (!isHeading(m_lines[i]))
            continue;
        const QString name = m_lines[i].trimmed().mid(1).section(u']', 0, 0).trimmed().toLower();
        if (!m_sections.contains(name))
            m_sections.insert(name, i + 1);
    }
}

qsizetype IniFile::endOfSection(const QString& section) const
{
    qsizetype line = m_sections.value(section.toLower(), m_lines.size());
    while (line < m_lines.size() && !isHeading(m_lines[line]))
        ++line;
    return line;
}

qsizetype IniFile::lineOf(const QString& section, const QString& key) const
{
    const qsizetype end = endOfSection(section);
    for (qsizetype line = m_sections.value(section.toLower(), end); line < end; ++line) {
        if (keyIn(m_lines[line]).compare(key, Qt::CaseInsensitive) == 0)
            return line;
    }
    return -1;
}

bool IniFile::hasSection(const QString& section) const
{
    const qsizetype end = endOfSection(section);
    const auto begin = m_lines.begin() + m_sections.value(section.toLower(), end);
    return std::any_of(begin, m_lines.begin() + end, [](const QString& line) { return !keyIn(line).isEmpty(); });
}

QString IniFile::text(const QString& section, const QString& key, const QString& fallback) const
{
    const qsizetype line = lineOf(section, key);
    return line < 0 ? fallback : withoutQuotes(m_lines[line].section(u'=', 1).trimmed());
}

std::int32_t IniFile::number(const QString& section, const QString& key, std::int32_t fallback) const
{
    const QString value = text(section, key);
    qsizetype end = value.startsWith(u'-') || value.startsWith(u'+') ? 1 : 0;
    while (end < value.size() && value[end] >= u'0' && value[end] <= u'9')
        ++end;
    bool ok = false;
    // Ids are written with and without a sign: both forms mean the same 32 bits.
    const qint64 number = value.left(end).toLongLong(&ok);
    return ok ? static_cast<std::int32_t>(number) : fallback;
}

void IniFile::setText(const QString& section, const QString& key, const QString& value)
{
    QString stored = value;
    stored.replace(u'\r', u' ').replace(u'\n', u' ');
    if (withoutQuotes(stored.trimmed()) != stored)
        stored = u'"' + stored + u'"';
    const QString entry = key + u'=' + stored;

    if (const qsizetype line = lineOf(section, key); line >= 0) {
        m_lines[line] = entry;
        return;
    }
    if (!m_sections.contains(section.toLower()))
        m_lines.append(u'[' + section + u']');
    findSections();
    qsizetype end = endOfSection(section);
    while (m_lines[end - 1].trimmed().isEmpty())
        --end;
    m_lines.insert(end, entry);
    findSections();
}

} // namespace lm
