#pragma once

#include "System/QORExport.h"

// The entries of libVisTootle, which reorders lists of triangles. It is loaded by name; nothing links against
// it. A vertex begins with its position, and strides count bytes. An output may be the input, and only
// outputs marked so may be null. Nothing is written when an index names no vertex.
//
// There is one method of each kind, and overdraw is judged along the six axes with front faces turning
// counter-clockwise: the arguments that would choose otherwise are not read.

inline constexpr int VisTootleFailure = 0, VisTootleSuccess = 1;

extern "C" {
QOR_EXPORT int TootleInit();
QOR_EXPORT void TootleCleanup();

// Misses of the cache for each triangle.
QOR_EXPORT int TootleMeasureCacheEfficiency(const unsigned* indices, unsigned faceCount, unsigned cacheSize,
                                            float* misses);
// How often a covered pixel is shaded again; the maximum, which may be null, is the same figure.
QOR_EXPORT int TootleMeasureOverdraw(const void* vertices, const unsigned* indices, unsigned vertexCount,
                                     unsigned faceCount, unsigned stride, const float* viewpoints,
                                     unsigned viewpointCount, int winding, float* average, float* maximum,
                                     int method);

// For the vertex cache. The new number of each face may be null.
QOR_EXPORT int TootleOptimizeVCache(const unsigned* indices, unsigned faceCount, unsigned vertexCount,
                                    unsigned cacheSize, unsigned* reordered, unsigned* faceRemap, int method);
// Both also against overdraw. The count of clusters may be null; the result counts as one. An alpha below 1
// lets the cache suffer more.
QOR_EXPORT int TootleOptimize(const void* vertices, const unsigned* indices, unsigned vertexCount,
                              unsigned faceCount, unsigned stride, unsigned cacheSize,
                              const float* viewpoints, unsigned viewpointCount, int winding,
                              unsigned* reordered, unsigned* clusterCount, int cacheMethod,
                              int overdrawMethod);
QOR_EXPORT int TootleFastOptimize(const void* vertices, const unsigned* indices, unsigned vertexCount,
                                  unsigned faceCount, unsigned stride, unsigned cacheSize, int winding,
                                  unsigned* reordered, unsigned* clusterCount, float alpha);
// Puts the vertices into the order of their first use, unused ones last. The new number of each may be null.
QOR_EXPORT int TootleOptimizeVertexMemory(const void* vertices, const unsigned* indices, unsigned vertexCount,
                                          unsigned faceCount, unsigned stride, void* movedVertices,
                                          unsigned* newIndices, unsigned* remap);
}
