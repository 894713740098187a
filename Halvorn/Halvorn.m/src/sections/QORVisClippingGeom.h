#pragma once

#include <algorithm>
#include <atomic>

#include "System/QORHolder.h"
#include "System/QORSysTypes.h"

class QORMathPlane;
class QORMathPoint;
class QORMathVector;
class QORVisPolyhedronVertex;
class QORVisTetrahedron;
struct QORVisSweptWalls;

// What a shape of flat walls, its sections, tells the mesh that it cuts. Envelope and letter answer alike.
class QOR_EXPORT QORVisClippingShape {
 public:
  using Vertex = QORVisPolyhedronVertex;

  QORVisClippingShape(const QORVisClippingShape&) = delete;
  QORVisClippingShape& operator=(const QORVisClippingShape&) = delete;
  void AddRef() { ++_references; }
  void Release();

  virtual HRESULT GetSectionCount(int& count) const = 0;
  // The normal points to the side that is cut away. A section without a plane cuts nothing.
  virtual HRESULT GetSectionPlane(int section, QORMathPlane& plane, QORMathVector& normal) const = 0;
  // Whether the cell may meet the wall; also tells how far its vertices lie along the normal.
  virtual int IsTetrahedronIntersectingSection(int section, const QORVisTetrahedron* cell, double& d0,
                                               double& d1, double& d2, double& d3) const = 0;
  // Whether what lies between these points of its plane may meet the wall. Entries may be null.
  virtual int AreIntersectionPointsInsideSection(int section, const Vertex* const points[4]) const = 0;
  // Whether the face lies on the wall, if only in part; `geom` is the number that vertices know the shape by.
  virtual int IsTriangleInsideSection(int geom, int section, const Vertex* a, const Vertex* b,
                                      const Vertex* c) const = 0;
  // The plane across the end of a wall that the next one meets at a flat angle; E_FAIL for other walls.
  virtual HRESULT GetFlatJoint(int /*section*/, QORMathPlane& /*across*/) const { return E_FAIL; }
  // None for a shape whose walls stand in another way. Many of these are computed much faster.
  virtual QORVisSweptWalls GetSweptWalls() const;
  virtual unsigned GetBiggestCoordinate() const { return 0; }
  // Around the ends of its walls. A shape that doesn't know better reaches as far from the origin on all
  // sides as its biggest coordinate.
  virtual void GetBox(QORMathPoint& low, QORMathPoint& high) const;
  // Grows with every change of the walls.
  virtual unsigned GetRevision() const { return 0; }

  // Whether a cell with these offsets stays clear of the plane.
  static bool AreFarFromPlane(double d0, double d1, double d2, double d3) {
    constexpr double Far = 1;
    return std::min({d0, d1, d2, d3}) > Far || std::max({d0, d1, d2, d3}) < -Far;
  }

 protected:
  QORVisClippingShape() = default;
  virtual ~QORVisClippingShape();

 private:
  std::atomic<int> _references{1};
};

class QOR_EXPORT l_QORVisClippingGeom : public QORVisClippingShape {};

// A shape that a QORVisClippingSectionsFilter cuts with. A new one has one reference.
class QOR_EXPORT QORVisClippingGeom : public QORVisClippingShape {
 public:
  HRESULT GetFlatJoint(int section, QORMathPlane& across) const override;
  QORVisSweptWalls GetSweptWalls() const override;
  unsigned GetBiggestCoordinate() const override;
  void GetBox(QORMathPoint& low, QORMathPoint& high) const override;
  unsigned GetRevision() const override;

 protected:
  l_QORVisClippingGeom* GetLetter() const { return _letter.get(); }
  // Adds a reference of its own.
  void SetLetter(l_QORVisClippingGeom* letter) { _letter = QORHold(letter); }

 private:
  QORHolder<l_QORVisClippingGeom> _letter;
};
