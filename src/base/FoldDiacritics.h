#pragma once

#include <QString>

/// Drops what a reader may leave out: the accents of Greek, the points of Hebrew, and the stress accents of other
/// letters. Marks that make another letter stay: "é" and "ë" become "e", but "ö" and "ñ" don't change. Letters that
/// French keyboards don't have are taken apart: "œ" is "oe".
QString FoldDiacritics(QString text);
