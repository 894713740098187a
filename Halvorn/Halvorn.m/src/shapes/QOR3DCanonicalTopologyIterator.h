#pragma once

#include <vector>

#include "composites/QORCompVizPrimitiveCache.h"
#include "mesh/QORVizVertexBuffer.h"
#include "render/VizPrimitiveCacheBehavior.h"
#include "shapes/QOR3DCanonicalRep.h"

class QORRender;
class QORViz3DEdge;
class QORViz3DFace;

// The mesh of a canonical rep as numbered faces and edges: six and twelve of a box; the side, two caps and
// two circles of what is swept; one face and its borders otherwise. Sub-elements count the edges first.
// Primitives and buffers come with a reference for the caller. A rep without a mesh has neither faces nor
// edges.
class QOR_EXPORT QOR3DCanonicalTopologyIterator {
 public:
  QOR3DCanonicalTopologyIterator(QOR3DCanonicalRep& rep, VizPrimitiveCacheBehavior behavior);
  QOR3DCanonicalTopologyIterator(const QOR3DCanonicalTopologyIterator& source);
  ~QOR3DCanonicalTopologyIterator();

  // For a pick, which looks at primitives and keeps none: from now on vertices stay in the mesh, and faces
  // have only those of their strips that may be hit. The others are empty, so that numbers stay. False when
  // none may.
  bool KeepNear(QORRender& pick);

  int GetNbFaces() const { return _faceCount; }
  int GetNbEdges() const { return _edgeCount; }

  // As vertex numbers within the mesh.
  HRESULT GetFace(int index, const int*& triangles, int& triangleCount, const int*& strips, int& stripCount,
                  const int*& stripLengths, const int*& fans, int& fanCount, const int*& fanLengths,
                  bool* isPlanar) const;
  HRESULT GetEdge(int index, int& count, const int*& indices) const;
  HRESULT GetVertexBuffer(const float*& vertices, int& vertexFloats) const;
  HRESULT GetVertexBuffer(const float*& vertices, int& vertexFloats, const float*& normals,
                          int& normalFloats) const;
  HRESULT GetFacesOfEdge(int edge, int& face1, int& face2) const;

  // Asking whether it is planar brings a face of the cache to float offsets of 32 bits.
  QORViz3DFace* GetFace(int index, bool* isPlanar) const;
  QORViz3DFace* GetCombinedFace() const;
  QORViz3DEdge* GetEdge(int index) const;
  QORVizVertexBuffer* GetVertexBuffer() const;
  // Without a reference, which several threads could not count at once; null without a cache.
  QORVizPrimitive* GetCachedSubElement(int number) const;

  // Of a path that ends at a canonical rep; the first takes one with exactly one sub-element.
  HRESULT GetSubElementFromQORRepPath(QORRepPath& path, QORViz3DFace*& face, QORViz3DEdge*& edge) const;
  HRESULT GetSubElementsFromQORRepPath(QORRepPath& path, std::vector<QORViz3DFace*>& faces,
                                       std::vector<QORViz3DEdge*>& edges) const;

 private:
  bool HasCaps() const;
  void CountElements();
  void UseCache();
  QORViz3DFace* MakeFace(const int* strips, int stripCount, const int* stripLengths, bool isPlanar) const;

  QOR3DCanonicalRep& _rep;
  const QOR3DCanonicalRepType _type;
  const VizPrimitiveCacheBehavior _behavior;
  QORCompositeTPtr<QORCompVizPrimitiveCache> _cache;
  QORHolder<QOR3DCanonical::Mesh> _mesh;
  mutable QORHolder<QORVizVertexBuffer> _buffer;  // made when it is first needed
  std::vector<bool> _isNear;                      // for each strip; empty when all are
  int _faceCount = 0;
  int _edgeCount = 0;
};
