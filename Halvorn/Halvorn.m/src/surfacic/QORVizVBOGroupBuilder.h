#pragma once

#include <vector>

#include "System/QORHolder.h"
#include "graph/QORGraphicAttributeSet.h"
#include "mesh/QORVizPrimitive.h"

class QORGraphicMaterial;
class QORVizPrimitiveSet;
class QORVizVertexBuffer;

// Merges the primitives of a set into one for each look, over a buffer of its own: a QORVizUV3DFaceVBO of
// triangles, or a QORVizUV3DStdEdgeVBO of single segments. Vertices bring the tangents of the edges that meet
// in them, for tessellation on the GPU.
class QOR_EXPORT QORVizVBOGroupBuilder {
 public:
  // Both answer the number of groups, and 0 when a primitive can't be merged: anything but faces with
  // normals, or UV edges, within their buffer. The buffer is that of the rep.
  unsigned BuildFaceGroups(QORVizPrimitiveSet& set, QORVizVertexBuffer* buffer);
  unsigned BuildEdgeGroups(QORVizPrimitiveSet& set, QORVizVertexBuffer* buffer);
  void ResetGroups() { _groups.clear(); }

  // Of the last build; the references stay the builder's. Null for a group without vertices.
  QORVizPrimitive* GetFaceGroupPrimitive(unsigned index) const;
  QORVizPrimitive* GetEdgeGroupPrimitive(unsigned index) const { return GetFaceGroupPrimitive(index); }
  QORGraphicAttributeSet GetGroupAttribute(unsigned index) const;
  QORGraphicMaterial* GetGroupMaterial(unsigned index) const;

 private:
  struct Group {
    QORGraphicAttributeSet attributes;
    QORGraphicMaterial* material;
    std::vector<QORVizPrimitive*> members = {};
    QORHolder<QORVizPrimitive> merged = {};
  };

  // False, and no groups, unless all can be merged.
  bool FindGroups(QORVizPrimitiveSet& set, auto&& canBeMerged);

  std::vector<Group> _groups;
};
