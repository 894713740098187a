#include "surfacic/QORUVGeometry.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "Engine/VisSGTypes.h"

namespace {

template <class Shape>
Shape* WithReference(Shape* shape) {
  shape->AddRef();
  return shape;
}

HRESULT StoreUnit(const QORMathVector& vector, float* unit) {
  const double length = vector.Norm();
  if (!(length > 0 && std::isfinite(length))) return E_FAIL;
  for (int k = 0; k < 3; ++k) unit[k] = static_cast<float>(vector[k] / length);
  return S_OK;
}

HRESULT ComputeEach(const QORUVGeometry& shape, HRESULT (QORUVGeometry::*compute)(const float*, float*) const,
                    const float* points, size_t count, float* results) {
  HRESULT result = S_OK;
  for (size_t i = 0; i < count && SUCCEEDED(result); ++i)
    result = (shape.*compute)(points + 3 * i, results + 3 * i);
  return result;
}

HRESULT ComputeFrame(const QORMathVector& axis, QORMathDirection& u, QORMathDirection& v,
                     QORMathDirection& w) {
  if (!(axis.SquareNorm() > 0)) return E_FAIL;
  w = QORMathDirection(axis);
  ComputeAxisSystem(w, u, v);
  return S_OK;
}

}  // namespace

void ComputeAxisSystem(const QORMathDirection& w, QORMathDirection& u, QORMathDirection& v) {
  int least = 0;
  for (int k = 1; k < 3; ++k) {
    if (std::abs(w[k]) < std::abs(w[least])) least = k;
  }
  QORMathVector across;
  across[least] = 1;
  u = QORMathDirection(w ^ across);
  v = QORMathDirection(w ^ u);
}

QORUVGeometry::~QORUVGeometry() = default;

void* QORUVGeometry::operator new(size_t size) noexcept {
  return std::malloc(size);
}
void QORUVGeometry::operator delete(void* shape) {
  std::free(shape);
}

unsigned QORUVGeometry::Release() {
  const unsigned left = _references.fetch_sub(1, std::memory_order_acq_rel) - 1;
  if (left == 0) delete this;
  return left;
}

HRESULT QORUVGeometry::ComputeNormal(const float*, float*) const {
  return E_NOTIMPL;
}
HRESULT QORUVGeometry::ComputeTangent(const float*, float*) const {
  return E_NOTIMPL;
}
HRESULT QORUVGeometry::GetAxisSystem(QORMathPoint&, QORMathDirection&, QORMathDirection&,
                                     QORMathDirection&) const {
  return E_NOTIMPL;
}

HRESULT QORUVGeometry::ComputeNormals(const float* points, unsigned count, float* normals) const {
  return ComputeEach(*this, &QORUVGeometry::ComputeNormal, points, count, normals);
}
HRESULT QORUVGeometry::ComputeTangents(const float* points, unsigned count, float* tangents) const {
  return ComputeEach(*this, &QORUVGeometry::ComputeTangent, points, count, tangents);
}

HRESULT QORUVGeometry::ComputeTangents(unsigned indexType, unsigned char packed, const void* indices,
                                       const float* vertices, unsigned count, float* tangents) const {
  if (!indices || !vertices || indexType > VisDataType_UInt32) return E_INVALIDARG;
  std::vector<float> points(3 * size_t{count});
  for (size_t i = 0; i < count; ++i) {
    const size_t index = indexType == VisDataType_UInt8    ? static_cast<const uint8_t*>(indices)[i]
                         : indexType == VisDataType_UInt16 ? static_cast<const uint16_t*>(indices)[i]
                                                           : static_cast<const uint32_t*>(indices)[i];
    std::copy_n(vertices + (packed ? 3 * index : index), 3, &points[3 * i]);
  }
  return ComputeTangents(points.data(), count, tangents);
}

QORUVCircle* QORUVGeometry::GetCircle() {
  return nullptr;
}
QORUVLine* QORUVGeometry::GetLine() {
  return nullptr;
}
QORUVCylinder* QORUVGeometry::GetCylinder() {
  return nullptr;
}
QORUVCone* QORUVGeometry::GetCone() {
  return nullptr;
}
QORUVPlane* QORUVGeometry::GetPlane() {
  return nullptr;
}
QORUVSphere* QORUVGeometry::GetSphere() {
  return nullptr;
}
QORUVTore* QORUVGeometry::GetTore() {
  return nullptr;
}

HRESULT QORUVRoundGeometry::GetAxisSystem(QORMathPoint& origin, QORMathDirection& u, QORMathDirection& v,
                                          QORMathDirection& w) const {
  origin = _center;
  return ComputeFrame(QORMathVector(_axis), u, v, w);
}

QORMathVector QORUVRoundGeometry::FromCenter(const float* point) const {
  return QORMathPoint(point) - QORMathPoint(_center);
}

QORMathVector QORUVRoundGeometry::FromAxis(const float* point) const {
  const QORMathVector offset = FromCenter(point), axis(_axis);
  return offset - axis * (offset * axis / axis.SquareNorm());
}

HRESULT QORUVCircle::ComputeTangent(const float* point, float* tangent) const {
  return StoreUnit(QORMathVector(GetAxis()) ^ FromCenter(point), tangent);
}
QORUVCircle* QORUVCircle::GetCircle() {
  return WithReference(this);
}

HRESULT QORUVCylinder::ComputeNormal(const float* point, float* normal) const {
  return StoreUnit(FromAxis(point), normal);
}
HRESULT QORUVCylinder::ComputeTangent(const float*, float*) const {
  return E_NOTIMPL;
}
QORUVCircle* QORUVCylinder::GetCircle() {
  return nullptr;
}
QORUVCylinder* QORUVCylinder::GetCylinder() {
  return WithReference(this);
}

HRESULT QORUVCone::ComputeTangent(const float*, float*) const {
  return E_NOTIMPL;
}
QORUVCircle* QORUVCone::GetCircle() {
  return nullptr;
}
QORUVCone* QORUVCone::GetCone() {
  return WithReference(this);
}

HRESULT QORUVSphere::ComputeNormal(const float* point, float* normal) const {
  return StoreUnit(FromCenter(point), normal);
}
QORUVSphere* QORUVSphere::GetSphere() {
  return WithReference(this);
}

HRESULT QORUVTore::ComputeNormal(const float* point, float* normal) const {
  const QORMathVector outwards = FromAxis(point);
  return StoreUnit(FromCenter(point) - outwards * (_majorRadius / outwards.Norm()), normal);
}
QORUVTore* QORUVTore::GetTore() {
  return WithReference(this);
}

void QORUVPlane::GetEquation(float& a, float& b, float& c, float& d) const {
  a = _equation[0], b = _equation[1], c = _equation[2], d = _equation[3];
}
void QORUVPlane::GetEquation(float equation[4]) const {
  std::copy_n(_equation, 4, equation);
}
void QORUVPlane::SetEquation(const float equation[4]) {
  std::copy_n(equation, 4, _equation);
}

HRESULT QORUVPlane::ComputeNormal(const float*, float* normal) const {
  return StoreUnit(QORMathVector(_equation), normal);
}

HRESULT QORUVPlane::GetAxisSystem(QORMathPoint& origin, QORMathDirection& u, QORMathDirection& v,
                                  QORMathDirection& w) const {
  const QORMathVector normal(_equation);
  const HRESULT result = ComputeFrame(normal, u, v, w);
  if (SUCCEEDED(result)) origin = QORMathPoint(normal * (-_equation[3] / normal.SquareNorm()));
  return result;
}
QORUVPlane* QORUVPlane::GetPlane() {
  return WithReference(this);
}

HRESULT QORUVLine::ComputeTangent(const float*, float* tangent) const {
  return StoreUnit(_second - _first, tangent);
}

HRESULT QORUVLine::ComputeTangents(const float* points, unsigned count, float* tangents) const {
  if (_first != _second || count == 0) return QORUVGeometry::ComputeTangents(points, count, tangents);
  const QORUVLine chord(QORMathPointf(points), QORMathPointf(points + 3 * size_t{count - 1}));
  return chord.QORUVGeometry::ComputeTangents(points, count, tangents);
}
QORUVLine* QORUVLine::GetLine() {
  return WithReference(this);
}
