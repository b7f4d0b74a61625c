#pragma once

#include <string>

namespace lm
{

/// The size in HTML in which a note was begun, as the reader had chosen it then. Whoever writes all of one larger than
/// he reads means it so.
int begunSize(const std::string& note);

/// A note among other texts: what has the size in which it was begun is as large as what stands around it, and all else
/// as much larger or smaller as it was written.
std::string fitLetters(const std::string& note);
/// The same for a part of one that was begun in this size.
std::string fitLetters(const std::string& part, int begunSize);

} // namespace lm
