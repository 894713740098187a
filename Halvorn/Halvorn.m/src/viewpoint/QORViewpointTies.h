#pragma once

#include "System/QOROMModule.h"

// The interfaces by which the application side sees viewpoints, for the dictionary.
QOR_EXPORT QORBaseUnknown* CreateTIEQORIVisViewQOR3DViewpoint(QORBaseUnknown* viewpoint);
QOR_EXPORT QORBaseUnknown* CreateTIEQORIVisRootNodeQOR3DViewpoint(QORBaseUnknown* viewpoint);
QOR_EXPORT QORBaseUnknown* CreateTIEQORIVisViewQOR2DViewpoint(QORBaseUnknown* viewpoint);
QOR_EXPORT QORBaseUnknown* CreateTIEQORIVisRootNodeQOR2DViewpoint(QORBaseUnknown* viewpoint);
