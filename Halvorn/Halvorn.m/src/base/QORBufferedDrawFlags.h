#pragma once

#include "System/QORExport.h"

// Whether a host draws its dialog layer, its 3D dialogs, or both through a buffer: non-zero, unless a
// recorded session is from before that and the environment says otherwise. Each is decided when it is first
// asked.
QOR_EXPORT int GetVIDBufferedDrawFlag();
QOR_EXPORT int GetV3DBufferedDrawFlag();
QOR_EXPORT int GetFullBufferedDrawFlag();
