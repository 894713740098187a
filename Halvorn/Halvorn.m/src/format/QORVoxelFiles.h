#pragma once

#include "System/QORExport.h"
#include "System/list.h"

class QOR4x4Matrix;
class QORILockBytes2;
class QORQmvHeader;
class QORRep;
class QORRepPath;
class QORVizVoxelRep;

// Trees of cubes that tessellated-geometry files carry beside their scenes, and tests of overlap with them.
// What is answered belongs to the caller.

// The first tree of a file, or null; and the header, when it is asked for and the file can be opened.
QOR_EXPORT QORVizVoxelRep* QORReadVoxel(const char* path, QORQmvHeader** header);
QOR_EXPORT QORVizVoxelRep* QORReadVoxel(QORILockBytes2* store, QORQmvHeader** header);
QOR_EXPORT QORVizPtrList<QORVizVoxelRep> QORReadVoxels(const char* path);
// The first tree as QORVizOctree::BuildBuffer stores it, made from the scene when the file has none. Null and
// a size of 0 without either.
QOR_EXPORT unsigned char* QORVizExtractVoxelTreeFromQMVFile(const char* path, unsigned& size);

// The paths to all file reps at or below the end of a path.
QOR_EXPORT QORVizPtrList<QORRepPath> GetQMVReps(const QORRepPath& path);
// Whether the tree that stands for the file rep at the end of a path meets a box, where the path puts it; see
// QORVizOctreeIterator for the query. -1 when nothing stands for it.
QOR_EXPORT int Intersect(const QORRepPath& path, const float* query, float tolerance);
QOR_EXPORT int Intersect(const QORVizVoxelRep* a, const QORVizVoxelRep* b, float tolerance,
                         const QOR4x4Matrix* matrixA, const QOR4x4Matrix* matrixB);
QOR_EXPORT int Intersect(const QORVizVoxelRep* rep, const float* query, float tolerance,
                         const QOR4x4Matrix* matrix);
// See QORVizOctree.
QOR_EXPORT void ComputeChildPosition(unsigned child, const float* center, float halfSize, float* childCenter,
                                     float& childHalfSize);
