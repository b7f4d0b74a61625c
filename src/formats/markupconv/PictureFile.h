#pragma once

#include "markupconv/RichPage.h"

namespace lm
{

/// The data of a picture in rich text as a file for browsers. Without a type when they can't show it, as drawings of
/// older systems.
Picture pictureFile(QByteArray data);

} // namespace lm
