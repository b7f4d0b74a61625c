#pragma once

#include <QByteArray>
#include <QString>

namespace lm
{

// Drawings as older systems kept them: a word in a box of 2000 to 1000 units, and an ellipse beside it.

/// As it stands in rich text, without the size of the whole. The word is in the code page of the character set.
QByteArray smallWmf(const QByteArray& word, quint8 characterSet = 0);

/// 200 to 100 pixels.
QByteArray smallEmf(const QString& word);

} // namespace lm
