#pragma once

#include <span>
#include <vector>

#include "System/QORExport.h"

class QOR3DEdgeGP;
class QOR3DFaceGP;
class QORViz3DEdge;
class QORViz3DFace;
class QORVizVertexBuffer;
class QORVizVertexBufferEditHelper;

// Moves faces and edges from one vertex buffer to another. It is for services that work on many primitives at
// once: they ask CanChange for all before they change one, and nothing here refuses.
class QOR_EXPORT QORVizRenumbering {
 public:
  // Null for a primitive without indices.
  static QORViz3DFace* GetIndices(const QOR3DFaceGP& face);
  static QORViz3DEdge* GetIndices(const QOR3DEdgeGP& edge);

  // Not in edition, in one rep at most, and with indices that lie in the buffer.
  static bool CanChange(const QOR3DFaceGP* face, const QORViz3DFace& indices,
                        const QORVizVertexBuffer& buffer);
  static bool CanChange(const QOR3DEdgeGP& edge, const QORVizVertexBuffer& buffer);

  // Append the number of each vertex, as often as it is named.
  static void CollectVertices(const QORViz3DFace& face, std::vector<unsigned>& vertices);
  static void CollectVertices(const QOR3DEdgeGP& edge, std::vector<unsigned>& vertices);

  // Vertex i becomes numbers[i]. Indices get wider where they must.
  static void Renumber(QORViz3DFace& face, const unsigned* numbers);
  static void Renumber(QOR3DEdgeGP& edge, const unsigned* numbers);
  // `isOwn`: the buffer holds this face and no other.
  static void SetVertexBuffer(QOR3DFaceGP& face, QORVizVertexBuffer& buffer, bool isOwn);

  // Copies what the source has for these vertices, but no normals, as far as the buffer in edition has room;
  // named sets are added to it.
  static void CopyAllButNormals(const QORVizVertexBuffer& source, std::span<const unsigned> vertices,
                                QORVizVertexBufferEditHelper& edit);
  // A new mutable buffer with all that the source has for these vertices, but normals only for the first
  // `normalCount`. Null without memory.
  static QORVizVertexBuffer* CopyVertices(const QORVizVertexBuffer& source,
                                          std::span<const unsigned> vertices, unsigned normalCount);
};
