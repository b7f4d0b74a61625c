#pragma once

#include "dodiwriter/DodiWriter.h"

/// Books with a little of everything.
lm::DodiWriter smallBible();
lm::DodiWriter smallLexicon();
