#pragma once

#include "System/QORExport.h"

// The width in pixels behind a thickness of an attribute set; 1 for numbers that are none.
QOR_EXPORT int QORGetPixelThickness(int thickness, int ofCurrentViewer);
