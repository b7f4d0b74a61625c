#pragma once

#include "volumectl/DiriDocument.h"

class QXmlStreamWriter;

/// The contents of a book as XML, for other programs: sections stand in each other as they do in the book. They are
/// kept in the book's folder as "vsections.xml", where that can be written, and made anew for a newer book.
QByteArray DocumentStructure(const DIRIDocument& book);

namespace lm
{

/// Begins the element that says which book the sections in it are of.
void startBook(QXmlStreamWriter& xml, const DIRISummaryInfo& about, const QString& location);

} // namespace lm
