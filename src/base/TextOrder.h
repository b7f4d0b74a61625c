#pragma once

#include <QCollator>

namespace lm
{

/// How lists sort texts: as in the user's language, whatever the letter case, and "Genesis 2" before "Genesis 10".
const QCollator& textOrder();

} // namespace lm
