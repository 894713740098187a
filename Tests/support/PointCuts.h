#pragma once

#include <vector>

#include "filters/QORVisFilter.h"
#include "support/Held.h"

// A filter of each kind that can only be asked about points: sections, volumes, spheres and curves. In the
// frame of its bag it keeps what lies below z = 0, up to some units from the origin.
std::vector<Held<QORVisFilter>> MakePointCuts();
