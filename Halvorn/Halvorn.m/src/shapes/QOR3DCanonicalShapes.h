#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "shapes/QOR3DCanonicalRep.h"

class QORMathAxis;
namespace QOR3DCanonical {
struct SweepDescription;
struct SphereDescription;
}  // namespace QOR3DCanonical

// The eight canonical shapes. Their creation answers null for parameters that describe no such shape or
// aren't finite; without parameters it gives a rep that a stream can fill. Angles are in radians.

// What is made by moving a circle along a line.
class QOR_EXPORT QOR3DCanonicalSweptRep : public QOR3DCanonicalRep {
 public:
  virtual HRESULT Describe(QOR3DCanonical::SweepDescription& sweep) const = 0;
  // Around the rings.
  HRESULT GetBoundingBox(QORMathPoint& min, QORMathPoint& max) const override;

 protected:
  HRESULT BuildMesh(QOR3DCanonical::Mesh::Arrays& arrays) override;
};

// A box.
class QOR_EXPORT QOR3DCanonicalCuboidRep : public QOR3DCanonicalRep {
  QORDeclareClass;

  static QOR3DCanonicalCuboidRep* CreateRep();
  // The edges must be orthogonal. The third lies on the side of u ^ v, wherever it points.
  static QOR3DCanonicalCuboidRep* CreateRep(const QORMathPoint& corner, const QORMathVector& u,
                                            const QORMathVector& v, const QORMathVector& w);

  virtual HRESULT GetCornerPoint(QORMathPoint& corner) const;
  // E_FAIL for an edge without a length.
  virtual HRESULT GetAxisSystem(QORMathVector& u, QORMathVector& v, QORMathVector& w) const;
  QOR3DCanonicalRepType GetCanonicalType() const override { return QOR3DCanonicalCuboid; }
  HRESULT GetBoundingBox(QORMathPoint& min, QORMathPoint& max) const override;
  void DrawShading(QORRender& render, int inside) override;

 protected:
  virtual HRESULT Modify(const QORMathPoint& corner, const QORMathVector& u, const QORMathVector& v,
                         const QORMathVector& w);
  HRESULT BuildMesh(QOR3DCanonical::Mesh::Arrays& arrays) override;
  Layout GetLayout() override { return MakeLayout(_shape, sizeof *this); }

 private:
  friend class QOR3DCanonicalRep;
  QOR3DCanonicalCuboidRep() = default;

  struct {
    QORMathPointf corner;
    QORMathVectorf u, v;
    float height;
  } _shape{};
};

// A whole sphere.
class QOR_EXPORT QOR3DCanonicalSphereRep : public QOR3DCanonicalRep {
  QORDeclareClass;

  static QOR3DCanonicalSphereRep* CreateRep();
  static QOR3DCanonicalSphereRep* CreateRep(const QORMathPoint& center, double radius);

  virtual HRESULT GetCenter(QORMathPoint& center) const;
  virtual HRESULT GetRadius(double& radius) const;
  QOR3DCanonicalRepType GetCanonicalType() const override { return QOR3DCanonicalSphere; }
  HRESULT GetBoundingBox(QORMathPoint& min, QORMathPoint& max) const override;
  void DrawShading(QORRender& render, int inside) override;

 protected:
  virtual HRESULT Modify(const QORMathPoint& center, double radius);
  HRESULT BuildMesh(QOR3DCanonical::Mesh::Arrays& arrays) override;
  Layout GetLayout() override { return MakeLayout(_shape, sizeof *this); }
  double EstimateVertexCount(double sag) const override {
    return std::pow(CountSteps(_shape.radius, sag), 2);
  }

 private:
  friend class QOR3DCanonicalRep;
  QOR3DCanonicalSphereRep() = default;

  struct {
    QORMathPointf center;
    float radius;
  } _shape{};
};

// The skin of a sphere between two longitudes and two latitudes.
class QOR_EXPORT QOR3DCanonicalPartialSphereRep : public QOR3DCanonicalRep {
  QORDeclareClass;

  static QOR3DCanonicalPartialSphereRep* CreateRep();
  // Longitudes lie from 0 to a turn, latitudes within a quarter turn of 0. A whole sphere is refused.
  static QOR3DCanonicalPartialSphereRep* CreateRep(const QORMathAxis& axis, double radius,
                                                   double longitudeStart, double longitudeEnd,
                                                   double latitudeStart, double latitudeEnd);

  virtual HRESULT GetCenter(QORMathPoint& center) const;
  virtual HRESULT GetRadius(double& radius) const;
  // Always right-handed.
  virtual HRESULT GetAxisSystem(QORMathDirection& x, QORMathDirection& y, QORMathDirection& z) const;
  virtual HRESULT GetAngles(double& longitudeStart, double& longitudeEnd, double& latitudeStart,
                            double& latitudeEnd) const;
  QOR3DCanonicalRepType GetCanonicalType() const override { return QOR3DCanonicalPartialSphere; }
  void DrawShading(QORRender& render, int inside) override;

 protected:
  virtual HRESULT Modify(const QORMathAxis& axis, double radius, double longitudeStart, double longitudeEnd,
                         double latitudeStart, double latitudeEnd);
  HRESULT BuildMesh(QOR3DCanonical::Mesh::Arrays& arrays) override;
  Layout GetLayout() override { return MakeLayout(_shape, sizeof *this); }
  double EstimateVertexCount(double sag) const override {
    return std::pow(CountSteps(_shape.x.Norm(), sag), 2);
  }
  void UnStreamShape(QORStreamer& streamer) override;

 private:
  friend class QOR3DCanonicalRep;
  QOR3DCanonicalPartialSphereRep();

  HRESULT Describe(QOR3DCanonical::SphereDescription& sphere) const;

  struct {
    QORMathPointf center;
    QORMathVectorf x, y;  // as long as the radius
    float longitudes[2], latitudes[2];
  } _shape{};
};

// A closed cylinder between the centres of its ends.
class QOR_EXPORT QOR3DCanonicalCylinderRep : public QOR3DCanonicalSweptRep {
  QORDeclareClass;

  static QOR3DCanonicalCylinderRep* CreateRep();
  static QOR3DCanonicalCylinderRep* CreateRep(const QORMathPoint& first, const QORMathPoint& second,
                                              double radius);

  virtual HRESULT GetPoints(QORMathPoint& first, QORMathPoint& second) const;
  virtual HRESULT GetRadius(double& radius) const;
  QOR3DCanonicalRepType GetCanonicalType() const override { return QOR3DCanonicalCylinder; }
  HRESULT Describe(QOR3DCanonical::SweepDescription& sweep) const override;
  void DrawShading(QORRender& render, int inside) override;

 protected:
  virtual HRESULT Modify(const QORMathPoint& first, const QORMathPoint& second, double radius);
  Layout GetLayout() override { return MakeLayout(_shape, sizeof *this); }
  double EstimateVertexCount(double sag) const override { return 4 * CountSteps(_shape.radius, sag); }

 private:
  friend class QOR3DCanonicalRep;
  QOR3DCanonicalCylinderRep() = default;

  struct {
    QORMathPointf first, second;
    float radius;
  } _shape{};
};

// A closed cone, which is pointed when a radius is 0.
class QOR_EXPORT QOR3DCanonicalConeRep : public QOR3DCanonicalSweptRep {
  QORDeclareClass;

  static QOR3DCanonicalConeRep* CreateRep();
  // The radii must differ. The wider end becomes the first.
  static QOR3DCanonicalConeRep* CreateRep(const QORMathPoint& first, const QORMathPoint& second,
                                          double firstRadius, double secondRadius);

  virtual HRESULT GetPoints(QORMathPoint& first, QORMathPoint& second) const;
  virtual HRESULT GetRadii(double& first, double& second) const;
  QOR3DCanonicalRepType GetCanonicalType() const override { return QOR3DCanonicalCone; }
  HRESULT Describe(QOR3DCanonical::SweepDescription& sweep) const override;
  void DrawShading(QORRender& render, int inside) override;

 protected:
  virtual HRESULT Modify(const QORMathPoint& first, const QORMathPoint& second, double firstRadius,
                         double secondRadius);
  Layout GetLayout() override { return MakeLayout(_shape, sizeof *this); }
  double EstimateVertexCount(double sag) const override {
    return 4 * CountSteps(std::max(_shape.firstRadius, _shape.secondRadius), sag);
  }

 private:
  friend class QOR3DCanonicalRep;
  QOR3DCanonicalConeRep() = default;

  struct {
    QORMathPointf first, second;
    float firstRadius, secondRadius;
  } _shape{};
};

// A whole torus.
class QOR_EXPORT QOR3DCanonicalTorusRep : public QOR3DCanonicalSweptRep {
  QORDeclareClass;

  static QOR3DCanonicalTorusRep* CreateRep();
  // The minor radius may be as large as the major one.
  static QOR3DCanonicalTorusRep* CreateRep(const QORMathPoint& center, const QORMathDirection& normal,
                                           double minorRadius, double majorRadius);

  virtual HRESULT GetTorusPlane(QORMathPoint& center, QORMathDirection& normal) const;
  virtual HRESULT GetRadii(double& minor, double& major) const;
  QOR3DCanonicalRepType GetCanonicalType() const override { return QOR3DCanonicalTorus; }
  HRESULT Describe(QOR3DCanonical::SweepDescription& sweep) const override;
  HRESULT GetBoundingBox(QORMathPoint& min, QORMathPoint& max) const override;
  void DrawShading(QORRender& render, int inside) override;

 protected:
  virtual HRESULT Modify(const QORMathPoint& center, const QORMathDirection& normal, double minorRadius,
                         double majorRadius);
  Layout GetLayout() override { return MakeLayout(_shape, sizeof *this); }
  double EstimateVertexCount(double sag) const override {
    return CountSteps(_shape.minorRadius, sag) * CountSteps(_shape.minorRadius + _shape.normal.Norm(), sag);
  }

 private:
  friend class QOR3DCanonicalRep;
  QOR3DCanonicalTorusRep() = default;

  struct {
    QORMathPointf center;
    QORMathVectorf normal;  // as long as the major radius
    float minorRadius;
  } _shape{};
};

// A closed bend, from the first direction of an axis system towards the second.
class QOR_EXPORT QOR3DCanonicalPartialTorusRep : public QOR3DCanonicalSweptRep {
  QORDeclareClass;

  static QOR3DCanonicalPartialTorusRep* CreateRep();
  // By less than a turn.
  static QOR3DCanonicalPartialTorusRep* CreateRep(const QORMathAxis& axis, double minorRadius,
                                                  double majorRadius, double majorAngle);

  virtual HRESULT GetAxisSystem(QORMathAxis& axis) const;
  virtual HRESULT GetRadii(double& minor, double& major) const;
  virtual HRESULT GetMajorAngle(double& angle) const;
  QOR3DCanonicalRepType GetCanonicalType() const override { return QOR3DCanonicalPartialTorus; }
  HRESULT Describe(QOR3DCanonical::SweepDescription& sweep) const override;
  HRESULT GetBoundingBox(QORMathPoint& min, QORMathPoint& max) const override;
  void DrawShading(QORRender& render, int inside) override;

 protected:
  virtual HRESULT Modify(const QORMathAxis& axis, double minorRadius, double majorRadius, double majorAngle);
  Layout GetLayout() override { return MakeLayout(_shape, sizeof *this); }
  double EstimateVertexCount(double sag) const override {
    return CountSteps(_shape.minorRadius, sag) * CountSteps(_shape.minorRadius + _shape.x.Norm(), sag);
  }
  void UnStreamShape(QORStreamer& streamer) override;

 private:
  friend class QOR3DCanonicalRep;
  QOR3DCanonicalPartialTorusRep() = default;

  struct {
    QORMathPointf center;
    QORMathVectorf x, y;  // as long as the major radius
    float minorRadius, angle;
  } _shape{};
};

// A closed pipe along a polyline. It has its radius where the line is round: a sharp bend makes it thinner,
// by a tenth at 50 degrees, by a third at 90, and twists it where the next one lies in another plane. Round
// such bends in steps, or take VisStreamlineHelper, whose tubes keep their width.
class QOR_EXPORT QOR3DCanonicalCurvedPipeRep : public QOR3DCanonicalSweptRep {
  QORDeclareClass;

  static QOR3DCanonicalCurvedPipeRep* CreateRep();
  // Through at least three points, of which those within a straight stretch are dropped. The normals are
  // those of the caps, and point outwards.
  static QOR3DCanonicalCurvedPipeRep* CreateRep(const std::vector<QORMathPoint>& curve, double radius,
                                                const QORMathDirection& startNormal,
                                                const QORMathDirection& endNormal);

  virtual HRESULT GetPipeCurve(std::vector<QORMathPoint>& points) const;
  virtual HRESULT GetRadius(double& radius) const;
  virtual HRESULT GetNormals(QORMathDirection& start, QORMathDirection& end) const;
  QOR3DCanonicalRepType GetCanonicalType() const override { return QOR3DCanonicalCurvedPipe; }
  HRESULT Describe(QOR3DCanonical::SweepDescription& sweep) const override;
  unsigned GetSizeInBytes(int mode) override;
  void DrawShading(QORRender& render, int inside) override;

 protected:
  virtual HRESULT Modify(const std::vector<QORMathPoint>& curve, double radius,
                         const QORMathDirection& startNormal, const QORMathDirection& endNormal);
  Layout GetLayout() override { return MakeLayout(_shape, sizeof *this); }
  double EstimateVertexCount(double sag) const override {
    return static_cast<double>(_points.size() + 2) * CountSteps(_shape.radius, sag);
  }
  void StreamShape(QORStreamer& streamer) override;
  void UnStreamShape(QORStreamer& streamer) override;

 private:
  friend class QOR3DCanonicalRep;
  QOR3DCanonicalCurvedPipeRep() = default;

  std::vector<QORMathPointf> _points;
  struct {
    QORMathVectorf startNormal, endNormal;
    float radius;
  } _shape{};
};
