#pragma once

#include "sections/QORVisPolyhedronVertex.h"

// A cell of the mesh that sections cut space into. It holds a reference on each of its vertices.
class QOR_EXPORT QORVisPolyhedron : public QORVisCounted<QORVisPolyhedron> {
 public:
  using Vertex = QORVisPolyhedronVertex;

  virtual ~QORVisPolyhedron() = default;

  virtual int GetNumberOfVertices() const = 0;
  virtual double GetVolume() const = 0;
  // 0 for a vertex of another cell; otherwise a code of its place.
  virtual int BelongToPolyhedron(const Vertex* vertex) const = 0;
};
