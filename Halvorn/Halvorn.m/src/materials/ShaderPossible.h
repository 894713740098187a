#pragma once

#include "System/QORExport.h"

// 0 when programmable shaders can't be used; decided once for the process.
QOR_EXPORT int ShaderPossible();
