#pragma once

#include <vector>

#include "graph/QORGraphicAttributeSet.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"

class QOR3DFaceGP;
class QORGeomGPSet;

// The many faces of a body as a few that the GPU keeps: one for each set of attributes, with one list of
// triangles and one strip.

// Its arrays go once they are uploaded.
class QOR_EXPORT QORVizMergedFaceVertexBuffer : public QORViz3DFaceMutableVertexBuffer {
 public:
  void EmptyVBO(unsigned& released) override;
};

struct QORVizFaceGroup {
  QORGraphicAttributeSet attributes;
  std::vector<QOR3DFaceGP*> faces = {};
  // What the merged buffer has beside positions, normals and named sets of coordinates.
  bool withTextures = false, withUV = false, withTangents = false;
};

constexpr unsigned QORVizMaxFaceGroups = 20;
// A bit of the allocation mode of a face that keeps its body from being merged.
constexpr char QORVizNeverMerged = 0x40;

// In the order of their first faces; none when there would be more.
QOR_EXPORT std::vector<QORVizFaceGroup> QORVizGroupFacesByGAS(const QORGeomGPSet& faces, unsigned maxGroups);
// The same, ready to be filled; none unless every face can be merged, for which it needs normals. Only
// `withCapabilities` do they keep what materials need.
QOR_EXPORT std::vector<QORVizFaceGroup> QORVizBuildFaceVBO(const QORGeomGPSet& faces, bool withCapabilities);
// A new face over a QORVizMergedFaceVertexBuffer; null without memory.
QOR_EXPORT QOR3DFaceGP* QORVizFillFaceVBO(const QORVizFaceGroup& group);
