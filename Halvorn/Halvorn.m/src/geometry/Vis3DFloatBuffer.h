#pragma once

#include <vector>

#include "Math/QORMathPoint.h"

class QOR4x4Matrix;

// A list of points in single precision; a triangle is three in a row. Its storage never shrinks, so one
// buffer can serve a whole mesh without allocating again.
class QOR_EXPORT Vis3DFloatBuffer {
 public:
  void AddPoint(const QORMathPointf& point) { _points.push_back(point); }
  void AddPoint(const float* point) { _points.emplace_back(QORMathPointf(point)); }
  void AddPoint(float x, float y, float z) { _points.emplace_back(x, y, z); }
  // Nine floats.
  void AddTriangle(const float* triangle);
  void Append(const Vis3DFloatBuffer& other);
  void Reserve(unsigned floats) { _points.reserve((size_t{floats} + 2) / 3); }
  void Clear() { _points.clear(); }
  void Swap(Vis3DFloatBuffer& other) { _points.swap(other._points); }
  // Moves the points from the given one on.
  void Multiply(const QOR4x4Matrix& matrix, unsigned first = 0);

  unsigned GetNumPoints() const { return static_cast<unsigned>(_points.size()); }
  QORMathPointf& GetPoint(unsigned i) { return _points[i]; }
  const QORMathPointf& GetPoint(unsigned i) const { return _points[i]; }
  auto begin() const { return _points.begin(); }
  auto end() const { return _points.end(); }

  // The same as floats, three a point.
  unsigned GetSize() const { return 3 * GetNumPoints(); }
  const float* GetData() const { return reinterpret_cast<const float*>(_points.data()); }

 private:
  friend class Vis3DOptimizedPolygon;
  std::vector<QORMathPointf> _points;
};
