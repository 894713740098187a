/*
 * Holds a polygon together with the walls it sweeps along a fixed direction, and answers questions
 * about them for the clipping of cells. Both setters recompute the walls and raise the revision,
 * so whoever keeps results can tell from the number that they are stale.
 */
#pragma once

#include <array>
#include <vector>

#include "Math/QORMathPlane.h"
#include "sections/QORVisClippingGeom.h"

// The polygon of a QORVisClippingProfile, and its walls.
class l_QORVisClippingProfile : public l_QORVisClippingGeom {
 public:
  l_QORVisClippingProfile(const QORMathPointf& origin, const QORMathDirectionf& direction, int orientation)
      : _origin(origin), _direction(direction), _orientation(orientation) {}

  void SetPolygon(int count, const float* points);
  // The polygon remains the profile's own; the pointer must not be used after the next SetPolygon.
  void GetPolygon(int& count, const float*& points) const;
  void SetClippingOrientation(int orientation);
  int GetClippingOrientation() const { return _orientation; }

  // Counts segments, including those without a wall, so GetSectionPlane may fail for a number
  // below the count.
  HRESULT GetSectionCount(int& count) const override;
  HRESULT GetSectionPlane(int section, QORMathPlane& plane, QORMathVector& normal) const override;
  int IsTetrahedronIntersectingSection(int section, const QORVisTetrahedron* cell, double& d0, double& d1,
                                       double& d2, double& d3) const override;
  int AreIntersectionPointsInsideSection(int section, const Vertex* const points[4]) const override;
  int IsTriangleInsideSection(int geom, int section, const Vertex* a, const Vertex* b,
                              const Vertex* c) const override;
  // Looks only at the joint where the wall finishes; the one at its start belongs to the neighbour
  // there.
  HRESULT GetFlatJoint(int section, QORMathPlane& across) const override;
  QORVisSweptWalls GetSweptWalls() const override;
  unsigned GetBiggestCoordinate() const override;
  void GetBox(QORMathPoint& low, QORMathPoint& high) const override;
  unsigned GetRevision() const override { return _revision; }

 private:
  enum End { Start = 0, Finish = 1 };
  static constexpr int None = -1;

  struct Section {
    QORMathPlane plane;  // from its first point; its second direction runs along the profile
    QORMathVector normal;
    double length = 0;             // none for a segment that sweeps no area
    int joined[2] = {None, None};  // the walls at its ends

    // How far the point lies beyond an end.
    double Beyond(End end, const QORMathPoint& point) const;
    bool ReachesBefore(End end, const std::array<const Vertex*, 3>& face) const;
  };

  ~l_QORVisClippingProfile() override;

  bool IsClosed() const;
  void ComputeSections();
  const Section* FindSection(int index) const;

  QORMathPointf _origin;
  QORMathDirectionf _direction;
  // Three floats for each point, from malloc, replaced only along with the count.
  float* _polygon = nullptr;
  int _pointCount = 0;
  int _orientation;
  std::vector<Section> _sections;
  unsigned _revision = 0;
};
