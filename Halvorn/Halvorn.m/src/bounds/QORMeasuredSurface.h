#pragma once

#include <vector>

#include "System/QORExport.h"
#include "bounds/QORExtent.h"
#include "mesh/QORViz3DFace.h"

class QOR3DCanonicalRep;
class QOR3DCurvedPipeGP;
class QOR3DCylinderGP;
class QOR3DFaceGP;
class QOR4x4Matrix;

// The surface of any kind of primitive, as the renders that measure read it. Faces are read in place and not
// rewritten, so several threads may measure one scene. Indices that name no vertex are passed over.
class QOR_EXPORT QORMeasuredSurface {
 public:
  // Either may be null.
  QORMeasuredSurface(const QORViz3DFace* face, const QORVizVertexBuffer* buffer);
  explicit QORMeasuredSurface(const QOR3DFaceGP& face);
  explicit QORMeasuredSurface(QOR3DCylinderGP& cylinder);
  explicit QORMeasuredSurface(QOR3DCurvedPipeGP& pipe);
  explicit QORMeasuredSurface(QOR3DCanonicalRep& shape);
  QORMeasuredSurface(const QORMeasuredSurface&) = delete;

  // How many vertices there are to read, and the box of the finite ones under a matrix.
  size_t GetSize() const { return _hasAllVertices ? _vertexCount : _view.GetIndexCount(); }
  QORExtent GetExtent(const QOR4x4Matrix& matrix) const;

  // The same as arrays, which live as long as this does.
  const float* GetVertices() const { return _vertices; }
  size_t GetVertexCount() const { return _vertexCount; }
  const QORViz3DFaceView& GetView() const { return _view; }

  // Points are three floats. Vertices of a shared buffer come once for each index that names them.
  template <class F>
  void ForEachVertex(F f) const {
    if (_hasAllVertices) {
      for (size_t i = 0; i < _vertexCount; ++i) f(_vertices + 3 * i);
      return;
    }
    for (const auto section : {_view.Triangles, _view.Strips, _view.Fans}) {
      for (unsigned i = 0, count = _view.GetIndexCount(section); i < count; ++i) {
        if (const size_t vertex = _view.At(section, i); vertex < _vertexCount) f(_vertices + 3 * vertex);
      }
    }
  }
  template <class F>
  void ForEachTriangle(F f) const {
    _view.ForEachTriangle([&](size_t a, size_t b, size_t c) {
      if (a < _vertexCount && b < _vertexCount && c < _vertexCount)
        f(_vertices + 3 * a, _vertices + 3 * b, _vertices + 3 * c);
    });
  }

 private:
  void SetFace(const QORViz3DFace* face, const QORVizVertexBuffer* buffer);
  void SetTube(const float* rings, int ringCount, int pointsPerRing);
  void ViewOwnStrips();

  const float* _vertices = nullptr;
  size_t _vertexCount = 0;
  bool _hasAllVertices = false;
  QORViz3DFaceView _view;
  // Of the kinds that hold no face.
  std::vector<float> _ownVertices;
  std::vector<unsigned> _ownStrips, _ownStripLengths;
};

// The view mode in which a render measures: what shows as edges, outlines or hidden lines has the extent of
// its faces.
int QORGetMeasuredViewMode(int viewMode);
