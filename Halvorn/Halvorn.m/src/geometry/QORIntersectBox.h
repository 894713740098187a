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

// The axis-aligned box around it: least and greatest x, then y, then z.
QOR_EXPORT void QORComputeBoxBounds(const float* center, const float* axes, const float* halfSizes,
                                    float* bounds);
// The half sizes of a rectangular box, from the last of its eight corners. The spread and the answer are 0.
QOR_EXPORT int QORComputeBoxExtents(const float* corners, const float* center, const float* axes,
                                    float* halfSizes, float& spread);
// u * (v ^ w)
QOR_EXPORT float QORTripleProduct(const float* u, const float* v, const float* w);
// 0 when all the vertices lie beyond one side of such bounds.
QOR_EXPORT int QORVerticesOverlapBounds(const float* vertices, int count, const void* indices, int indexType,
                                        const float* bounds, float tolerance);

// What a triangle of a fan or strip leaves to the next one: their two common vertices in the frame of the
// box.
struct QORTriangleBoxState {
  int isValid = 0;
  int isStrip = 0;
  float shared[2][3] = {};
};

QOR_EXPORT int QORIntersectTriangleBoxCached(const float* center, const float* axes, const float* halfSizes,
                                             const float* triangle, const QOR4x4Matrix* matrix,
                                             float tolerance, QORTriangleBoxState* state);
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
