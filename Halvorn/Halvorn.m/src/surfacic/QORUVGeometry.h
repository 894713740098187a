#pragma once

#include <atomic>

#include "Math/QORMathPoint.h"
#include "System/QORSysTypes.h"

class QORUVCircle;
class QORUVCone;
class QORUVCylinder;
class QORUVLine;
class QORUVPlane;
class QORUVSphere;
class QORUVTore;

// Two directions that make a right-handed frame with w.
QOR_EXPORT void ComputeAxisSystem(const QORMathDirection& w, QORMathDirection& u, QORMathDirection& v);

// The exact surface or curve that a UV face, edge or line was tessellated from. A shape starts with one
// reference, also as a copy. Once built it is only read, by any number of threads.
class QOR_EXPORT QORUVGeometry {
 public:
  QORUVGeometry() = default;
  QORUVGeometry(const QORUVGeometry&) {}
  QORUVGeometry& operator=(const QORUVGeometry&) { return *this; }
  virtual ~QORUVGeometry();
  // Null when there is no memory.
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* shape);

  unsigned AddRef() { return _references.fetch_add(1, std::memory_order_relaxed) + 1; }
  unsigned Release();

  virtual int GetDimension() const = 0;

  // Unit normals of surfaces and unit tangents of curves, at points of 3 floats. E_NOTIMPL for a shape that
  // has none, E_FAIL at a point that has none.
  virtual HRESULT ComputeNormal(const float* point, float* normal) const;
  virtual HRESULT ComputeNormals(const float* points, unsigned count, float* normals) const;
  virtual HRESULT ComputeTangent(const float* point, float* tangent) const;
  virtual HRESULT ComputeTangents(const float* points, unsigned count, float* tangents) const;
  // At indices of 8, 16 or 32 bits (types 0, 1, 2): vertex numbers when packed, else float offsets.
  virtual HRESULT ComputeTangents(unsigned indexType, unsigned char packed, const void* indices,
                                  const float* vertices, unsigned count, float* tangents) const;
  // w is the axis, or the normal of a plane.
  virtual HRESULT GetAxisSystem(QORMathPoint& origin, QORMathDirection& u, QORMathDirection& v,
                                QORMathDirection& w) const;

  // The object with a new reference when it is of that shape, else null.
  virtual QORUVCircle* GetCircle();
  virtual QORUVLine* GetLine();
  virtual QORUVCylinder* GetCylinder();
  virtual QORUVCone* GetCone();
  virtual QORUVPlane* GetPlane();
  virtual QORUVSphere* GetSphere();
  virtual QORUVTore* GetTore();

 private:
  std::atomic<uint32_t> _references{1};
};

// What the round shapes share: a centre, or a point of the axis, and the axis as it was given.
class QOR_EXPORT QORUVRoundGeometry : public QORUVGeometry {
 public:
  const QORMathPointf& GetCenter() const { return _center; }
  void SetCenter(const QORMathPointf& center) { _center = center; }
  const QORMathDirectionf& GetAxis() const { return _axis; }
  void SetAxis(const QORMathDirectionf& axis) { _axis = axis; }

  HRESULT GetAxisSystem(QORMathPoint& origin, QORMathDirection& u, QORMathDirection& v,
                        QORMathDirection& w) const override;

 protected:
  QORUVRoundGeometry() = default;
  QORUVRoundGeometry(const QORMathPointf& center, const QORMathDirectionf& axis)
      : _center(center), _axis(axis) {}

  QORMathVector FromCenter(const float* point) const;
  QORMathVector FromAxis(const float* point) const;

 private:
  QORMathPointf _center;
  QORMathDirectionf _axis{0, 0, 1};
};

class QOR_EXPORT QORUVCircle : public QORUVRoundGeometry {
 public:
  QORUVCircle() = default;
  QORUVCircle(const QORMathPointf& center, const QORMathDirectionf& axis, float radius)
      : QORUVRoundGeometry(center, axis), _radius(radius) {}

  float GetRadius() const { return _radius; }
  void SetRadius(float radius) { _radius = radius; }

  int GetDimension() const override { return 1; }
  HRESULT ComputeTangent(const float* point, float* tangent) const override;
  QORUVCircle* GetCircle() override;

 private:
  float _radius = 0;
};

// It has the fields of a circle, but doesn't answer as one.
class QOR_EXPORT QORUVCylinder : public QORUVCircle {
 public:
  using QORUVCircle::QORUVCircle;

  int GetDimension() const override { return 2; }
  HRESULT ComputeNormal(const float* point, float* normal) const override;
  HRESULT ComputeTangent(const float* point, float* tangent) const override;
  QORUVCircle* GetCircle() override;
  QORUVCylinder* GetCylinder() override;
};

// Only hosts make cones. The library passes their fields on, the radius as the angle, and computes nothing.
class QOR_EXPORT QORUVCone : public QORUVCircle {
 public:
  using QORUVCircle::QORUVCircle;

  int GetDimension() const override { return 2; }
  HRESULT ComputeTangent(const float* point, float* tangent) const override;
  QORUVCircle* GetCircle() override;
  QORUVCone* GetCone() override;
};

class QOR_EXPORT QORUVSphere : public QORUVRoundGeometry {
 public:
  QORUVSphere() = default;
  QORUVSphere(const QORMathPointf& center, const QORMathDirectionf& axis, float radius)
      : QORUVRoundGeometry(center, axis), _radius(radius) {}

  float GetRadius() const { return _radius; }
  void SetRadius(float radius) { _radius = radius; }

  int GetDimension() const override { return 3; }
  HRESULT ComputeNormal(const float* point, float* normal) const override;
  QORUVSphere* GetSphere() override;

 private:
  float _radius = 0;
};

class QOR_EXPORT QORUVTore : public QORUVRoundGeometry {
 public:
  QORUVTore() = default;
  QORUVTore(const QORMathPointf& center, const QORMathDirectionf& axis, float minorRadius, float majorRadius)
      : QORUVRoundGeometry(center, axis), _minorRadius(minorRadius), _majorRadius(majorRadius) {}

  float GetMinorRadius() const { return _minorRadius; }
  void SetMinorRadius(float radius) { _minorRadius = radius; }
  float GetMajorRadius() const { return _majorRadius; }
  void SetMajorRadius(float radius) { _majorRadius = radius; }

  int GetDimension() const override { return 2; }
  HRESULT ComputeNormal(const float* point, float* normal) const override;
  QORUVTore* GetTore() override;

 private:
  float _minorRadius = 0;
  float _majorRadius = 0;
};

// a x + b y + c z + d = 0
class QOR_EXPORT QORUVPlane : public QORUVGeometry {
 public:
  QORUVPlane() = default;
  QORUVPlane(float a, float b, float c, float d) : _equation{a, b, c, d} {}

  const float* GetEquation() const { return _equation; }
  void GetEquation(float& a, float& b, float& c, float& d) const;
  void GetEquation(float equation[4]) const;
  void SetEquation(const float equation[4]);

  int GetDimension() const override { return 2; }
  HRESULT ComputeNormal(const float* point, float* normal) const override;
  // At the point that is nearest to the origin.
  HRESULT GetAxisSystem(QORMathPoint& origin, QORMathDirection& u, QORMathDirection& v,
                        QORMathDirection& w) const override;
  QORUVPlane* GetPlane() override;

 private:
  float _equation[4] = {0, 0, 1, 0};
};

// With two equal points it only says "straight": its tangents run from the first to the last point asked for.
class QOR_EXPORT QORUVLine : public QORUVGeometry {
 public:
  QORUVLine() = default;
  QORUVLine(const QORMathPointf& first, const QORMathPointf& second) : _first(first), _second(second) {}

  const QORMathPointf& GetFirstPoint() const { return _first; }
  const QORMathPointf& GetSecondPoint() const { return _second; }

  int GetDimension() const override { return 1; }
  HRESULT ComputeTangent(const float* point, float* tangent) const override;
  using QORUVGeometry::ComputeTangents;
  HRESULT ComputeTangents(const float* points, unsigned count, float* tangents) const override;
  QORUVLine* GetLine() override;

 private:
  QORMathPointf _first, _second;
};
