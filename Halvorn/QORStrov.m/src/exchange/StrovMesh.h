#pragma once

#include <cmath>
#include <vector>

#include "exchange/QORStrovTemplate.h"
#include "geometry/QOR3DBoundingSphere.h"

class QORVizVertexBuffer;

// What may still be allocated for a document. Its records can name the same bytes any number of times.
class StrovBudget {
 public:
  explicit StrovBudget(uint64_t packageSize) : _left((uint64_t{64} << 20) + 256 * packageSize) {}

  bool Take(uint64_t bytes) {
    _isSpent |= bytes > _left;
    _left = _isSpent ? 0 : _left - bytes;
    return !_isSpent;
  }
  bool IsSpent() const { return _isSpent; }

 private:
  uint64_t _left;
  bool _isSpent = false;
};

// The vertices of the geometries of a mesh node, decoded. Those with faces share one buffer. Lines copy their
// points, so vertices that only lines have are kept beside it: a package would get larger each time that it
// is opened and written.
class StrovMesh {
 public:
  // A geometric type of StrovWords.h, or -1.
  static int GetType(const QORStrovTemplate& document, const QORStrovDrawingGroupRecord& group);
  // Equal for nodes whose geometries have the same vertices.
  static std::string KeyOf(const QORStrovTemplate& document, const QORStrovNodeRecord& node);

  StrovMesh(const QORStrovTemplate& document, const QORStrovNodeRecord& node, StrovBudget& budget);
  ~StrovMesh();

  bool HasVertices() const { return _buffer || !_linePoints.empty(); }
  // Null without faces.
  QORVizVertexBuffer* GetBuffer() const { return _buffer.get(); }
  // What the offsets of the geometry at this place of the node lead into.
  const float* GetPositions(size_t place) const;
  // The sphere of a record, with its box. That may be wrong, so it holds the vertices in any case.
  QOR3DBoundingSphere GetSphere(const QORStrovBounds& bounds) const;

  // The corners of the triangles or segments in a range of the geometry at this place of the node, as float
  // offsets into its positions. One that lacks a vertex is left out. False when something was.
  bool GetOffsets(size_t place, const QORStrovGeometryRecord& geometry, int64_t start, int64_t count,
                  int corners, std::vector<int>& offsets) const;

 private:
  const QORStrovTemplate& _document;
  StrovBudget& _budget;
  QORHolder<QORVizVertexBuffer> _buffer;
  std::vector<float> _linePoints;
  QORMathPoint _min{INFINITY, INFINITY, INFINITY}, _max{-INFINITY, -INFINITY, -INFINITY};  // of all
  // Geometries that name the same vertices share one.
  struct Range {
    bool hasFaces = false;
    size_t first = 0, count = 0;  // in the buffer, or else in the points of lines
  };
  std::vector<Range> _ranges;
  std::vector<size_t> _rangeOfPlace;
};
