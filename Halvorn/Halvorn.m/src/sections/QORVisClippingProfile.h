#pragma once

#include "sections/QORVisClippingGeom.h"

class QORMathDirectionf;
class QORMathPointf;
class l_QORVisClippingProfile;

// A polyline swept along a direction: one wall for each segment. The first and the last wall run on without
// end, unless the polyline is closed: its last point is the first one, but for rounding. With orientation 1,
// the side of direction x segment is cut away; with -1 the other; with 0 nothing.
class QOR_EXPORT QORVisClippingProfile : public QORVisClippingGeom {
 public:
  static QORVisClippingProfile* Create(const QORMathPointf& origin, const QORMathDirectionf& direction,
                                       int orientation);

  // Three floats a point, which are copied. Without points the polygon stays.
  void SetPolygon(int count, const float* points);
  // Its own storage.
  void GetPolygon(int& count, const float*& points) const;
  void SetClippingOrientation(int orientation);
  int GetClippingOrientation() const;

  HRESULT GetSectionCount(int& count) const override;
  HRESULT GetSectionPlane(int section, QORMathPlane& plane, QORMathVector& normal) const override;
  int IsTetrahedronIntersectingSection(int section, const QORVisTetrahedron* cell, double& d0, double& d1,
                                       double& d2, double& d3) const override;
  int AreIntersectionPointsInsideSection(int section, const Vertex* const points[4]) const override;
  int IsTriangleInsideSection(int geom, int section, const Vertex* a, const Vertex* b,
                              const Vertex* c) const override;

 protected:
  QORVisClippingProfile(const QORMathPointf& origin, const QORMathDirectionf& direction, int orientation);

 private:
  l_QORVisClippingProfile& GetProfile() const;
};
