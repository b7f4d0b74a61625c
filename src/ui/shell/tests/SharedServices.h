#pragma once

#include "core/GlobalObjects.h"

/// A new table of services, as windows find them in a program without books. LM::CLMGlobalObjects::Release() ends it.
LM::CLMGlobalObjects& makeServices();
