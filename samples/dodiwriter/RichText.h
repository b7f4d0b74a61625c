#pragma once

#include "markupconv/RichPage.h"

namespace lm
{

/// Writes text in the rich text of DODI books, and keeps the fonts and colours that it needs.
class RichText
{
public:
    QByteArray write(const QString& text, const Run& style);
    /// What stands before the text of all pages.
    QByteArray header() const;

private:
    QByteArray styleWords(const Run& style, quint16 language);

    std::vector<QString> m_fonts{QStringLiteral("Times New Roman"), QStringLiteral("LM GreekTimes Ancient"),
                                 QStringLiteral("LM HebrewKestrin")};
    std::vector<quint32> m_colours; ///< counted from 1
};

/// Where a paragraph stands, in the words of rich text; nothing for an ordinary one.
QByteArray placeWords(const Placement& place);

/// Text in which no sign means anything but itself.
QByteArray escapedRichText(const QString& text);

} // namespace lm
