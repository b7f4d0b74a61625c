#pragma once

#include <QMap>
#include <QString>

namespace lm
{

/// An interface that other programs call.
struct RemoteInterface {
    QString description;                 ///< its XML element, as callers get to see it
    QMap<QString, QString> methods = {}; ///< with the types that they take
    QMap<QString, QString> properties = {};
};

/// Those that "lanternist.lmserver.xml" describes, by their names. Calls are checked against them.
const QMap<QString, RemoteInterface>& remoteInterfaces();

} // namespace lm
