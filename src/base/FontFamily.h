#pragma once

#include <QByteArray>
#include <QString>

namespace lm
{

/// How a page names a face, in an attribute: few systems have those that books and readers choose, so others of its
/// kind follow, and those for Greek and Hebrew.
QByteArray fontFamily(const QString& face);

} // namespace lm
