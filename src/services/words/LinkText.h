#pragma once

#include <QByteArray>
#include <QString>

/// File names in the addresses of pictures: percent signs, entities and UTF-8.

QString DecodeLinkText(QByteArrayView text);

/// A "%" and the two characters after it are one byte; a character that is no hexadecimal digit counts as 0.
QByteArray PercentDecode(QByteArrayView text);

/// A named entity that isn't one of the six known ones loses its "&" only.
QString DecodeHtmlEntities(QStringView text);

namespace lm
{

struct Entity {
    qsizetype length = 0;   ///< from "&" to ";"; 0 when the text doesn't start with an entity
    char32_t character = 0; ///< 0 when its name is unknown
};

Entity entityAt(QStringView text);

} // namespace lm
