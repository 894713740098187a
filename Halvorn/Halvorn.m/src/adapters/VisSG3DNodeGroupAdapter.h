#pragma once

#include "adapters/VisSG3DNodeAdapter.h"
#include "adapters/VisSGNodeGroupAdapter.h"

// Adapter of a 3D bag, for IVisSG3DNodeGroup and the interfaces below it.
template <class Interface>
using VisSG3DGroupAdapter = VisSGNodeGroupAdapter<VisSG3DNodeAdapter<Interface>>;
using VisSG3DNodeGroupAdapter = VisSG3DGroupAdapter<IVisSG3DNodeGroup>;
