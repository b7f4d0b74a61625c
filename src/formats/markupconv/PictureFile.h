#pragma once

#include "markupconv/RichPage.h"

#include <QDeadlineTimer>

namespace lm
{

/// The data of a picture in rich text as a file. Without a type when it is of a kind that can't be shown.
Picture pictureFile(QByteArray data, QSize wanted = {});

/// How long a page waits for all its drawings together, in milliseconds.
constexpr int longestDrawing = 3000;

/// As browsers show it: drawings of older systems become SVG. Without a type when they are damaged, or time is up.
Picture shownPicture(const Picture& picture, const QDeadlineTimer& time);

} // namespace lm
