#pragma once

#include "dodiwriter/DodiWriter.h"

#include <QStringList>

namespace lm
{

/// Draws the maps of these tables, and makes the book that names their places: where each lies, what the Bible says of
/// it, and a link that shows it on its map.
DodiWriter makeAtlas(const DodiWriter::About& about, const QStringList& tables);

/// The pictures of the atlas in that folder that show a place, by its name.
std::multimap<QString, QString> findMapsOfPlaces(const QStringList& tables, const QString& folder);

} // namespace lm
