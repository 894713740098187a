#pragma once

#include "occurrence/VisSGPostProcessHandler.h"

// Keeps for each bag the range of its leaves and whether the observer has all of it, and the draw order.
VisSGPostProcessHandler* CreateCompilePostProcess(VisSGOccurrenceObserver& observer);
