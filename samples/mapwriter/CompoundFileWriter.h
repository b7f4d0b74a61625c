#pragma once

#include <QByteArray>
#include <QMap>
#include <QString>

/// A small file of folders and streams, as map files are: each stream under its path, "MapOverlays/PlaceNames/…".
QByteArray writeCompoundFile(const QMap<QString, QByteArray>& streams);
