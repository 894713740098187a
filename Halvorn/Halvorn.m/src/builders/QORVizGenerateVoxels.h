#pragma once

#include "System/QORExport.h"

class QORRep;
class QORVizVoxelRep;

// A tree of cubes for all triangles of a rep and of what lies below it: those of the last level are the ones
// that a triangle meets. Their edges are as long as the value at most, unless that would take too many. Null
// without triangles.
//
// It comes from the entry "QORVizGenerateVoxelsImpl" of the library "QORVisVoxels.dll", which an application
// can register anew.
QOR_EXPORT QORVizVoxelRep* QORVizGenerateVoxels(QORRep* rep, float value);
