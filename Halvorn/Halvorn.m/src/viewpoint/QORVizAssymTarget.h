#pragma once

#include "Math/QORMathPoint.h"

class QOR3DViewpoint;

// The point in the middle of the picture at the focus distance: the viewpoint's target, unless it projects in
// another direction than it looks. Left alone when these two are at right angles.
QOR_EXPORT void GetVizAssymTarget(const QOR3DViewpoint& viewpoint, QORMathPointf& target);
