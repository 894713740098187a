#pragma once

#include "Math/QORMathPoint.h"
#include "System/QORExport.h"

class QOR4x4Matrix;
class QORRep;

// Tells the recursive loader which reps to load, with what lies below them. The matrix places the rep in the
// world.
class QOR_EXPORT QORLDHBaseLoadFilter {
 public:
  virtual ~QORLDHBaseLoadFilter() = default;
  virtual bool operator()(QORRep* rep, const QOR4x4Matrix& matrix) const;
};

// With a box along the axes, for filters that ask what it holds.
class QOR_EXPORT QORLDHAABoxLoadFilter : public QORLDHBaseLoadFilter {
 public:
  QORLDHAABoxLoadFilter(const QORMathPoint& min, const QORMathPoint& max) : _min(min), _max(max) {}

 protected:
  virtual bool IsPointInsideAABox(const QORMathPoint& point) const;
  // Touching it is enough.
  virtual bool IsSphereInsideAABox(const QORMathPoint& center, double radius) const;

 private:
  QORMathPoint _min, _max;
};

// The 3D reps whose bounding sphere touches the box.
class QOR_EXPORT QORLDHInsideAABoxLoadFilter : public QORLDHAABoxLoadFilter {
 public:
  using QORLDHAABoxLoadFilter::QORLDHAABoxLoadFilter;
  bool operator()(QORRep* rep, const QOR4x4Matrix& matrix) const override;
};
