#pragma once

#include <QStringList>

/// What has happened to the reader's data is told when there is a window, and by then the program may have been killed.
namespace lm
{

/// Keeps the text in the reader's archive until he has read it, and answers with it.
QString keepUntilRead(const QString& text);
QStringList findUnread();
/// He has read all that stands in the text.
void forgetRead(const QString& text);

} // namespace lm
