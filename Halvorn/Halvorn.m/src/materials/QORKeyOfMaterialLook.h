#pragma once

#include <string>

#include "System/QORExport.h"

class VisMaterialApplication;

// The same for applications that show the same material in the same way, whatever layer and inheritance they
// have. Light maps and decals are not in it, and mapping operators may be left out.
QOR_EXPORT std::string QORKeyOfMaterialLook(const VisMaterialApplication& application,
                                            bool withProjectors = true);
