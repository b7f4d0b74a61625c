#pragma once

#include "locations/BibleReference.h"
#include "locations/Ids.h"
#include "web/External.h"

class CLMBookMap;

namespace lm
{

/// The address of a passage that the reader's own texts name. It counts verses as most Bibles do, since his own may be
/// replaced by one that counts otherwise, or mean another one to somebody else.
std::string makeLastingUrl(const CLMBookMap& map, BookId bible, const BCVRange& passage, std::string_view text);

/// The Bible reference that a text ends with, whatever punctuation follows it, and its address in that Bible. Books are
/// called as in the translation. Nothing when there is none.
std::optional<TypedReference> findTypedReference(const QString& text, const CLMBookMap& map,
                                                 const std::string& translation, BookId bible);

} // namespace lm
