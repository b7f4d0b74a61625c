#pragma once

#include "richtext/Document.h"

/// The ways in which a text is kept in files and handed to other programs.
namespace lm::rich
{

struct FORMAT {
    /// With one byte for each, rich text still has all letters, and plain text those that older programs had.
    enum Letters { OneByte, Utf8, Utf16 } letters = OneByte;
    bool isRich = true;
};

/// Any text can be read: rich text tells its letters itself, and all else is plain.
Document readText(QByteArrayView text);
Document readPlainText(const QString& text);

/// The banner is rich text that comes first.
QByteArray writeText(const Document& document, Part part, FORMAT format, const QByteArray& banner = {});
/// Without what is hidden.
QString plainText(const Document& document, Part part);

} // namespace lm::rich
