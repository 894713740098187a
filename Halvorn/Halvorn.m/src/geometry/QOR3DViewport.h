#pragma once

#include "Math/QORMathPoint.h"
#include "geometry/QORViewport.h"

class QOR2DViewport;
class QOR3DBoundingSphere;
class QOR4x4Matrix;

namespace VKL {
template <class T>
class vTMatrix44;
}

// Where a ball lies: beyond a plane, inside all, or between.
enum class QORBallSide : int { Outside, Between, Inside };

// Planes that cut away what a render needn't visit. Normals point outwards: a point is kept where
// a * x + b * y + c * z + d <= 0. When the viewport comes from a viewpoint, the first six are near, far,
// left, right, bottom and top; filters append theirs behind them and take them away again.
class QOR_EXPORT QOR3DViewport : public QORViewport {
  QORDeclareClass;

  static constexpr int MaxPlanes = 18;

  QOR3DViewport() = default;
  QOR3DViewport(const QOR3DViewport& other);
  QOR3DViewport(int count, const float a[], const float b[], const float c[], const float d[]);
  QOR3DViewport(int count, const QORMathPoint points[], const QORMathDirectionf normals[]);
  QOR3DViewport(int count, const QORMathPointf points[], const QORMathDirectionf normals[]);
  // Upright planes along the four sides of the rectangle.
  explicit QOR3DViewport(const QOR2DViewport& rectangle);
  QOR3DViewport& operator=(const QOR3DViewport& other);
  void Set(int count, const QORMathPoint points[], const QORMathDirectionf normals[]);
  // Exactly, as narrow windows of deep scenes need it.
  void Set(int count, const QORMathPoint points[], const QORMathVector normals[]);

  // Appends the planes that fit.
  QOR3DViewport& operator+=(const QOR3DViewport& other);
  // Takes away as many planes from the end as the other has.
  QOR3DViewport& operator-=(const QOR3DViewport& other);
  // Moves the planes with the content; a singular matrix moves nothing.
  QOR3DViewport& operator*=(const QOR4x4Matrix& matrix);
  // The same planes in the coordinates of a frame that the matrix places; all are kept as unit normals.
  void MoveInto(const QOR4x4Matrix& frame);
  // Moves all planes outwards but the near and the far one.
  void WidenSides(double distance);

  int GetNbPlanes() const { return _count; }
  void GetPlanes(float** a, float** b, float** c, float** d);
  // `count` is the room at the call and the number of planes written afterwards.
  void GetPlanesEquation(double* a, double* b, double* c, double* d, int& count) const;

  // Whether a point, a ball or a sphere lies inside all planes.
  int IsInside(const float point[3]) const;
  int IsInside(const float centre[3], float radius) const;
  int IsInside(const QORMathPoint& centre, double radius) const;
  int IsInside(const QOR3DBoundingSphere& sphere, float mmScale) const;
  // Shortens the segment to what lies inside all planes; false when nothing does.
  bool ClipSegment(QORMathPoint& a, QORMathPoint& b) const;
  // Whether one of the first six planes cuts it away whole.
  int IsOutside(const float centre[3], float radius) const;
  int IsOutside(const QORMathPoint& centre, double radius) const {
    for (int i = FrustumPlanes() - 1; i >= 0; --i) {
      if (Distance(i, centre.x, centre.y, centre.z) - radius > 0) return 1;
    }
    return 0;
  }
  int IsOutside(const QOR3DBoundingSphere& sphere, float mmScale) const;
  // What IsOutside and IsInside tell, in one pass.
  QORBallSide FindSide(const QORMathPoint& centre, double radius) const {
    bool isInside = true;
    for (int i = 0; i < _count; ++i) {
      const double distance = Distance(i, centre.x, centre.y, centre.z);
      if (distance > radius && i < 6) return QORBallSide::Outside;
      isInside &= distance <= -radius;
    }
    return isInside ? QORBallSide::Inside : QORBallSide::Between;
  }
  // The same for a ball that is larger by `more` in a frame in which that is round. The matrix leads from
  // there.
  QORBallSide FindSide(const QORMathPoint& centre, double radius, double more,
                       const QOR4x4Matrix& frame) const;
  // 0 when one of the first six planes cuts the triangle away whole, or when there are fewer planes.
  int IsInsideTriangle(const float* p0, const float* p1, const float* p2) const;
  int IsInsideTriangle(const double* p0, const double* p1, const double* p2) const;

  QORViewport* Clone(QORViewport** block) override;
  QORViewport* Clone() override;
  int SizeOf() override;
  int Is3D() const override { return 1; }

  // Inverse of an affine transformation: 1, or 0 and infinite entries when it is singular.
  static int InvertTransformation(const VKL::vTMatrix44<double>& matrix, VKL::vTMatrix44<double>& inverse);

 private:
  void SetPlane(int index, double a, double b, double c, double d);
  template <class Point, class Normal>
  void SetPlanes(int count, const Point points[], const Normal normals[]);
  double Distance(int plane, double x, double y, double z) const {
    return _a[plane] * x + _b[plane] * y + _c[plane] * z + _d[plane];
  }
  int FrustumPlanes() const { return _count < 6 ? _count : 6; }
  template <class T>
  int IsTriangleKept(const T* p0, const T* p1, const T* p2) const;

  int _count = 0;
  float _af[MaxPlanes], _bf[MaxPlanes], _cf[MaxPlanes], _df[MaxPlanes];
  double _a[MaxPlanes], _b[MaxPlanes], _c[MaxPlanes], _d[MaxPlanes];
};
