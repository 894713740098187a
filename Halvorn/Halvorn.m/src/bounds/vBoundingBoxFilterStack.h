#pragma once

#include <vector>

#include "System/QORHolder.h"
#include "bounds/QORExtent.h"
#include "filters/l_QORVisFilter.h"
#include "geometry/QOR4x4Matrix.h"
#include "geometry/VisPrimitiveContainer.h"

// Private copies of clipping planes and scissors, placed in the frame of a box. The letters of a traversal
// move as it goes on; these never do, so any number of workers may ask them at once.
class QOR_EXPORT vBoundingBoxFilterStack {
 public:
  // With copies of its own.
  void Initialize(const vBoundingBoxFilterStack& source);
  // Nothing for null and for a scissor without points. Other kinds than the two get an entry without a
  // letter.
  void Push(l_QORVisFilter* filter, const QOR4x4Matrix& matrix);
  int Pop();
  void Clear() { std::vector<Entry>().swap(_entries); }
  size_t GetSize() const { return _entries.size(); }
  // Whether it cuts all that the originals do.
  bool IsComplete() const;

  // The memory that cuts work in, for one thread.
  struct WorkSpace {
    VisPrimitiveContainer pieces, kept, in, out;
  };
  bool IsPointFiltered(const QORMathPoint& point) const;
  // Of what is kept.
  QORExtent ClipTriangle(const QORMathPoint* corners, WorkSpace& space) const;

 private:
  struct Entry {
    QORHolder<l_QORVisFilter> filter;
    QOR4x4Matrix matrix;
    bool leavesTriangles = false;  // of a triangle that it cuts, else one polygon
  };

  std::vector<Entry> _entries;
};
