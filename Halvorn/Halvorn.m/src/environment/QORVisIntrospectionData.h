#pragma once

#include "Math/QORMathPoint.h"
#include "base/QORVizBaseIUnknown.h"

// What a support has measured of its scene. What wasn't asked for is zero.
class QOR_EXPORT QORVisIntrospectionData : public QORVizBaseIUnknown {
 public:
  // With a reference for the caller.
  static QORVisIntrospectionData* Create() { return new QORVisIntrospectionData; }

  void GetBB(QORMathPoint& min, QORMathPoint& max) const { min = _min, max = _max; }
  void SetBB(const QORMathPoint& min, const QORMathPoint& max) { _min = min, _max = max; }
  // Without lines and markers.
  void GetBBOf3DElements(QORMathPointf& min, QORMathPointf& max) const { min = _min3D, max = _max3D; }
  void SetBBOf3DElements(const QORMathPointf& min, const QORMathPointf& max) { _min3D = min, _max3D = max; }

  // Whether it is that of what is shown, or of the hidden space.
  int IsOfShowSpace() const { return _ofShowSpace; }
  void SetOfShowSpace(int on) { _ofShowSpace = on; }
  // What the view mode left out of the scene isn't in it.
  int GetMeasuredViewMode() const { return _measuredViewMode; }
  void SetMeasuredViewMode(int mode) { _measuredViewMode = mode; }

 private:
  QORVisIntrospectionData() = default;

  QORMathPoint _min, _max;
  QORMathPointf _min3D, _max3D;
  int _ofShowSpace = 1, _measuredViewMode = 0;
};
