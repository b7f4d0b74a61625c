#pragma once

#include <QByteArray>
#include <QString>

/// Greek as older books write it: text of an 8-bit font, where "lo/gos" reads λόγος. Accents and breathings follow
/// their letter.

/// The accents stay signs of their own behind the letter.
QString ConvertGreekFontToUnicode(QByteArrayView text);

/// A character that the font lacks becomes a space.
QByteArray ConvertUnicodeToGreekFont(const QString& text);

/// UTF-8 text in which "<Greek:" begins a part in the Greek font, and "<English:" an ordinary one.
QString SplitGreekEnglishText(QByteArrayView text);
