#include "sections/QORVisMeasurableGP.h"

#include <cstdlib>
#include <utility>

#include "Math/QORMathPlane.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DFaceGP.h"
#include "sections/QORSGDecorationOptions.h"
#include "sections/QORVisDecoration.h"

namespace {

bool GetBytes(const QORGraphicPrimitive* primitive, std::string& bytes) {
  char* copy = nullptr;
  int length = 0;
  if (!primitive || FAILED(primitive->GetDecoration(copy, length))) return false;
  if (copy) bytes.assign(copy, length);
  std::free(copy);
  return true;
}

// Position and normal of the first corner of the first triangle of a face.
HRESULT GetFirstVertexPlane(const QORGraphicPrimitive* primitive, QORMathPoint& origin,
                            QORMathVector& normal) {
  if (!primitive) return E_INVALIDARG;
  if (!primitive->GetMetaObject()->IsAKindOf(QOR3DFaceGP::MetaObject())) return E_FAIL;
  const auto& face = static_cast<const QOR3DFaceGP&>(*primitive);
  int isOwned;
  const QORViz3DFace* const indices = face.GetVizPrimitive(isOwned);
  const QORVizVertexBuffer* const buffer = face.GetVertexBuffer();
  QORViz3DFaceView view;
  if (!indices || !buffer || !buffer->GetVerticesReadOnly() || !indices->GetView(view)) return E_FAIL;
  for (const auto section : {view.Triangles, view.Strips, view.Fans}) {
    if (view.GetIndexCount(section) == 0) continue;
    const size_t vertex = view.At(section, 0), normalAt = buffer->GetNumberOfNormals() == 1 ? 0 : vertex;
    const bool hasNormal = buffer->GetNormalsReadOnly() && normalAt < buffer->GetNumberOfNormals();
    if (vertex >= buffer->GetNumberOfVertices() || (!view.normal && !hasNormal)) break;
    origin = QORMathPoint(buffer->GetVerticesReadOnly() + 3 * vertex);
    normal = QORMathVector(view.normal ? view.normal : buffer->GetNormalsReadOnly() + 3 * normalAt);
    return S_OK;
  }
  return E_FAIL;
}

// Finds in the facets what the decoration doesn't hold.
HRESULT Complete(const QORGraphicPrimitive* primitive, QORVisDecoration& shape) {
  if (shape.isWhole) return S_OK;
  if (shape.type == QORVisMeasurablePlane) return GetFirstVertexPlane(primitive, shape.point, shape.axis);
  return E_FAIL;
}

}  // namespace

QORVisMeasurableGP::QORVisMeasurableGP(QORGraphicPrimitive* primitive) : _primitive(primitive) {
  if (_primitive) _primitive->AddRef();
}

QORVisMeasurableGP& QORVisMeasurableGP::operator=(const QORVisMeasurableGP& other) {
  QORVisMeasurableGP copy(other);
  std::swap(_primitive, copy._primitive);
  return *this;
}

QORVisMeasurableGP::~QORVisMeasurableGP() {
  if (_primitive) _primitive->Release();
}

HRESULT QORVisMeasurableGP::Set(const QORVisDecoration& shape) {
  const int version = QORSGDecorationOptions::GetDecorationVersion();
  const bool isKnown =
      shape.type != QORVisMeasurableUnknown && !QORSGDecorationOptions::AreDecorationsDeactivated();
  const std::string bytes = (isKnown ? shape : QORVisDecoration()).Write(version);
  if (!_primitive || bytes.empty()) return E_FAIL;
  if (isKnown || version == QORSGDecorationOptions::BinaryHeader)
    _primitive->SetDecoration(bytes.data(), static_cast<int>(bytes.size()));
  else
    _primitive->SetDecoration(QORGraphicPrimitive::GetUnknownDecoration(), 0);
  return S_OK;
}

HRESULT QORVisMeasurableGP::SetLine(const QORMathPoint& first, const QORMathPoint& second) {
  return Set({QORVisMeasurableLine, first, QORMathVector(second)});
}

HRESULT QORVisMeasurableGP::SetPlane(const QORMathPlane& plane) {
  QORMathPoint corner;
  QORMathVector facing;
  const bool isReversed =
      SUCCEEDED(GetFirstVertexPlane(_primitive, corner, facing)) && facing * plane.GetNormal() < 0;
  return Set({QORVisMeasurablePlane, plane.GetOrigin(), isReversed ? -plane.GetNormal() : plane.GetNormal()});
}

HRESULT QORVisMeasurableGP::SetCircle(const QORMathPoint& centre, const QORMathVector& normal,
                                      double radius) {
  return Set({QORVisMeasurableCircle, centre, normal, radius});
}

HRESULT QORVisMeasurableGP::SetSphere(const QORMathPoint& centre, double radius) {
  return Set({QORVisMeasurableSphere, centre, {}, radius});
}

HRESULT QORVisMeasurableGP::SetCylinder(const QORMathPoint& point, const QORMathVector& axis, double radius) {
  return Set({QORVisMeasurableCylinder, point, axis, radius});
}

HRESULT QORVisMeasurableGP::SetCone(const QORMathPoint& apex, const QORMathVector& axis, double angle) {
  return Set({QORVisMeasurableCone, apex, axis, angle});
}

HRESULT QORVisMeasurableGP::SetTorus(const QORMathPoint& centre, const QORMathVector& axis,
                                     double majorRadius, double minorRadius) {
  return Set({QORVisMeasurableTorus, centre, axis, majorRadius, minorRadius});
}

HRESULT QORVisMeasurableGP::SetUnknown() {
  return Set({});
}

HRESULT QORVisMeasurableGP::GetType(QORVisMeasurableType& type) const {
  std::string bytes;
  QORVisDecoration shape;
  if (!GetBytes(_primitive, bytes) || (!bytes.empty() && !shape.ReadHeader(bytes))) return E_FAIL;
  type = shape.type;
  return S_OK;
}

template <class Take>
HRESULT QORVisMeasurableGP::Get(QORVisMeasurableType type, Take take) const {
  std::string bytes;
  QORVisDecoration shape;
  if (!GetBytes(_primitive, bytes) || !shape.ReadHeader(bytes)) return E_FAIL;
  if (shape.type != type) return S_OK;
  if (!shape.ReadValues(bytes) || FAILED(Complete(_primitive, shape))) return E_FAIL;
  take(shape);
  return S_OK;
}

HRESULT QORVisMeasurableGP::GetLine(QORMathPoint& first, QORMathPoint& second) const {
  return Get(QORVisMeasurableLine, [&](const auto& s) { first = s.point, second = QORMathPoint(s.axis); });
}

HRESULT QORVisMeasurableGP::GetPlane(QORMathPlane& plane) const {
  return Get(QORVisMeasurablePlane, [&](const auto& s) { plane = QORMathPlane(s.point, s.axis); });
}

HRESULT QORVisMeasurableGP::GetCircle(QORMathPoint& centre, QORMathVector& normal, double& radius) const {
  return Get(QORVisMeasurableCircle,
             [&](const auto& s) { centre = s.point, normal = s.axis, radius = s.size; });
}

HRESULT QORVisMeasurableGP::GetSphere(QORMathPoint& centre, double& radius) const {
  return Get(QORVisMeasurableSphere, [&](const auto& s) { centre = s.point, radius = s.size; });
}

HRESULT QORVisMeasurableGP::GetCylinder(QORMathPoint& point, QORMathVector& axis, double& radius) const {
  return Get(QORVisMeasurableCylinder,
             [&](const auto& s) { point = s.point, axis = s.axis, radius = s.size; });
}

HRESULT QORVisMeasurableGP::GetCone(QORMathPoint& apex, QORMathVector& axis, double& angle) const {
  return Get(QORVisMeasurableCone, [&](const auto& s) { apex = s.point, axis = s.axis, angle = s.size; });
}

HRESULT QORVisMeasurableGP::GetTorus(QORMathPoint& centre, QORMathVector& axis, double& majorRadius,
                                     double& minorRadius) const {
  return Get(QORVisMeasurableTorus, [&](const auto& s) {
    centre = s.point, axis = s.axis, majorRadius = s.size, minorRadius = s.minorRadius;
  });
}
