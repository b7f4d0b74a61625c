/*
 * Converts between Windows-1252 and UTF-16 one unit for one, so a result is as long as its input;
 * both directions share the table, one by index and the other by search.
 */
#include "base/CodePages.h"

#include <algorithm>
#include <iterator>

namespace
{

// Bytes 0x80 to 0x9F; the rest is Latin-1.
constexpr char16_t windows1252[] = {0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                    0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F,
                                    0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                    0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

} // namespace

namespace lm
{

QString fromWindows1252(QByteArrayView text)
{
    QString result(text.size(), Qt::Uninitialized);
    std::transform(text.begin(), text.end(), result.begin(), [](char c) {
        const auto byte = static_cast<unsigned char>(c);
        // Byte 0x80 takes entry 0, which is 0x20AC. From 0xA0 on, a byte equals its code point.
        return QChar(byte >= 0x80 && byte < 0xA0 ? windows1252[byte - 0x80] : char16_t(byte));
    });
    return result;
}

QByteArray toWindows1252(QStringView text)
{
    QByteArray result(text.size(), Qt::Uninitialized);
    std::transform(text.begin(), text.end(), result.begin(), [](QChar c) {
        const char16_t unit = c.unicode();
        if (unit < 0x80 || (unit >= 0xA0 && unit <= 0xFF))
            return static_cast<char>(unit);
        const auto* found = std::find(std::begin(windows1252), std::end(windows1252), unit);
        return found == std::end(windows1252) ? '?' : static_cast<char>(0x80 + (found - windows1252));
    });
    return result;
}

} // namespace lm
