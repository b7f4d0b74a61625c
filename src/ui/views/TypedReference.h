#pragma once

#include "locations/Ids.h"
#include "web/External.h"

class CLMBookMap;

namespace lm
{

/// The Bible reference that a text ends with, whatever punctuation follows it, and its address in that Bible. Books are
/// called as in the translation. Nothing when there is none.
std::optional<TypedReference> findTypedReference(const QString& text, const CLMBookMap& map,
                                                 const std::string& translation, BookId bible);

} // namespace lm
