#pragma once

#include <QString>

/// Who selects all and hits a letter may notice it only after the next start. So what a text was before it lost most of
/// its words stays on the disk until it is stored again then. Any thread may call.
namespace lm
{

bool hasLostMost(const QString& html, const QString& former);
/// The same of any text, however short: another one has taken its place.
bool isOtherText(const QString& html, const QString& former);
/// One for each text, the last one that it lost.
void keepLostText(const QString& name, const QString& former);
/// Empty when there is none.
QString findLostText(const QString& name);
void forgetLostText(const QString& name);

} // namespace lm
