#pragma once

#include "System/QORExport.h"

class QOR4x4Matrix;

// Tests of primitives against a box of any orientation: its centre, three unit axes (9 floats, right-handed)
// and three half sizes. They answer 1 when the primitive touches the box, within the tolerance.
//
// Vertices are 3 floats each. Indices are float offsets, times the stride where there is one; their types 0,
// 1 and 2 are 8, 16 and 32 bits, and without indices the vertices follow one another. A matrix is applied to
// the vertices first.

// The box between six planes, each given by a point and a normal (18 floats each). 0 when they don't make a
// rectangular box; the outputs are useless then.
QOR_EXPORT int QORIntersectParallelepipedBox(const float* points, const float* normals, int unitNormals,
                                             float* center, float* axes, float* halfSizes);

QOR_EXPORT int QORIntersectTriangleBox(const float* center, const float* axes, const float* halfSizes,
                                       const float* triangle, const QOR4x4Matrix* matrix, float tolerance);
QOR_EXPORT int QORIntersectTriangleFanBox(const float* center, const float* axes, const float* halfSizes,
                                          const float* vertices, int count, const void* indices,
                                          int indexType, const QOR4x4Matrix* matrix, float tolerance);
QOR_EXPORT int QORIntersectTriangleStripBox(const float* center, const float* axes, const float* halfSizes,
                                            const float* vertices, int count, const void* indices,
                                            int indexType, const QOR4x4Matrix* matrix, float tolerance);
// `segmentsLeftOut` is 1 for an open polyline and 0 for a closed one.
QOR_EXPORT int QORIntersectPolylineBox(const float* center, const float* axes, const float* halfSizes,
                                       const float* vertices, int count, int segmentsLeftOut,
                                       const void* indices, int indexType, int stride,
                                       const QOR4x4Matrix* matrix, float tolerance);
