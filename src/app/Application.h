#pragma once

namespace lm
{

/// The program, from its start to the end of its last window.
int runApplication(int argc, char** argv);

} // namespace lm
