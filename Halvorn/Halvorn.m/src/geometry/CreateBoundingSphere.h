#pragma once

#include "System/QORExport.h"

class QOR3DBoundingSphere;
class QORMathBox;

// A small sphere around points of 3 floats each; `count` counts the floats. Points that only rounding, times
// the scale, can have parted get the radius 0.
QOR_EXPORT void CreateBoundingSphere(float centre[3], float& radius, const float* coordinates, int count,
                                     float scale = 1);

// The same, and the box around them as its centre and half extents.
QOR_EXPORT void QORCreateBounds(float centre[3], float& radius, float boxCentre[3], float half[3],
                                const float* coordinates, int count, float scale = 1);

// The same for the bounds of a rep; here `count` counts the points. Empty without any.
QOR_EXPORT QOR3DBoundingSphere QORGetSphereAround(const float* points, int count, float radiusMM = 0);

// The box around points of 3 floats each.
QOR_EXPORT QORMathBox QORGetBoxAround(const float* points, int count);

// Of what lies in a sphere and in a box: the smaller sphere, which knows the box.
QOR_EXPORT QOR3DBoundingSphere QORJoinBounds(const float* centre, float radius, const float* boxCentre,
                                             const float* half, float radiusMM = 0);
