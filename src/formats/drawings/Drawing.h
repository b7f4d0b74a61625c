#pragma once

#include <QByteArray>
#include <QDeadlineTimer>
#include <QSize>

namespace lm
{

/// A file of the form "wmf" or "emf", which browsers can't show.
bool isDrawing(QByteArrayView file);

/// As SVG, in the size that the text around it wants, in twips, else in its own. Empty when it is damaged, too large,
/// or not ready in time. Answers any thread.
QByteArray drawingToSvg(const QByteArray& drawing, QSize wanted, const QDeadlineTimer& time);

} // namespace lm
