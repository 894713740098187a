#pragma once

#include <atomic>

#include "System/QORExport.h"

// For hosts: 1 while a rep draws primitives that it has made for this frame alone.
QOR_EXPORT inline constinit std::atomic<int> sVolatilGP{0};
