#pragma once

#include <QByteArray>
#include <QString>

namespace lm
{

/// Text of older books, whatever the user's locale is. A letter that the code page lacks becomes "?".
QString fromWindows1252(QByteArrayView text);
QByteArray toWindows1252(QStringView text);

} // namespace lm
