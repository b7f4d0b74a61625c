#pragma once

namespace lm
{

/// Has the session bus start this program when another one calls the server and it isn't running, and puts the
/// description of the interfaces where tools look for it; or no longer. Throws lm::FileError.
void registerServer();
void unregisterServer();

} // namespace lm
