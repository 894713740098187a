/*
 * Packs a shape into a QORVisDecoration and stores its bytes on the primitive, or reads them back.
 * The setters differ only in how they fill the shape and all end in Set; the getters for single
 * kinds go through Get, which reads the header, then the values, and lets QORVisCompleteShape add
 * what is lacking. The field size holds a radius, the angle of a cone or the major radius of a
 * torus.
 */
#include "sections/QORVisMeasurableGP.h"

#include <cstdlib>
#include <utility>

#include "Math/QORMathPlane.h"
#include "primitives/QORGraphicPrimitive.h"
#include "sections/QORSGDecorationOptions.h"
#include "sections/QORVisDecoration.h"
#include "sections/QORVisFacetPoints.h"
#include "sections/QORVisShapeFitting.h"

namespace {

// The primitive hands out a copy that is freed here. True with empty bytes means that there was
// nothing to copy; false, that there is no primitive or that it gave an error.
bool GetBytes(const QORGraphicPrimitive* primitive, std::string& bytes) {
  char* copy = nullptr;
  int length = 0;
  if (!primitive || FAILED(primitive->GetDecoration(copy, length))) return false;
  if (copy) bytes.assign(copy, length);
  std::free(copy);
  return true;
}

}  // namespace

QORVisMeasurableGP::QORVisMeasurableGP(QORGraphicPrimitive* primitive) : _primitive(primitive) {
  if (_primitive) _primitive->AddRef();
}

// The copy takes its reference before the old one is released, so a primitive held only by this
// object survives self-assignment.
QORVisMeasurableGP& QORVisMeasurableGP::operator=(const QORVisMeasurableGP& other) {
  QORVisMeasurableGP copy(other);
  std::swap(_primitive, copy._primitive);
  return *this;
}

QORVisMeasurableGP::~QORVisMeasurableGP() {
  if (_primitive) _primitive->Release();
}

// While decorations are deactivated, a known shape is replaced by the unknown one and the answer
// is still S_OK; an older shape doesn't stay behind.
HRESULT QORVisMeasurableGP::Set(const QORVisDecoration& shape) {
  const int version = QORSGDecorationOptions::GetDecorationVersion();
  const bool isKnown =
      shape.type != QORVisMeasurableUnknown && !QORSGDecorationOptions::AreDecorationsDeactivated();
  const std::string bytes = (isKnown ? shape : QORVisDecoration()).Write(version);
  // Checked before the primitive is touched, so a shape that can't be written changes nothing.
  if (!_primitive || bytes.empty()) return E_FAIL;
  // Only the binary version stores an unknown shape as bytes. The others set the common unknown
  // decoration with length 0.
  if (isKnown || version == QORSGDecorationOptions::BinaryHeader)
    _primitive->SetDecoration(bytes.data(), static_cast<int>(bytes.size()));
  else
    _primitive->SetDecoration(QORGraphicPrimitive::GetUnknownDecoration(), 0);
  return S_OK;
}

HRESULT QORVisMeasurableGP::SetLine(const QORMathPoint& first, const QORMathPoint& second) {
  // The axis carries the second end itself, not a direction: a line from (1, 0, 0) to (4, 0, 0)
  // stores (4, 0, 0), and GetLine reads it back as a point.
  return Set({QORVisMeasurableLine, first, QORMathVector(second)});
}

HRESULT QORVisMeasurableGP::SetPlane(const QORMathPlane& plane) {
  QORMathPoint corner;
  QORMathVector facing;
  // A facet normal (0, 0, -2) against a plane normal (0, 0, 1) gives -2, so (0, 0, -1) is stored.
  // Without a first triangle the normal stays as given.
  const bool isReversed = SUCCEEDED(QORVisFacetPoints::GetFirstVertexPlane(_primitive, corner, facing)) &&
                          facing * plane.GetNormal() < 0;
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
  // An empty decoration has no header to read and counts as the default shape. On failure the type
  // is left alone.
  if (!GetBytes(_primitive, bytes) || (!bytes.empty() && !shape.ReadHeader(bytes))) return E_FAIL;
  type = shape.type;
  return S_OK;
}

HRESULT QORVisMeasurableGP::Get(QORVisMeasurableType type, QORMathPoint& point, QORMathVector& axis,
                                double& size, double& minorRadius) const {
  std::string bytes;
  // Starts from the caller's values, so whatever is neither read nor found goes back unchanged.
  QORVisDecoration shape{type, point, axis, size, minorRadius};
  if (!GetBytes(_primitive, bytes) || !shape.ReadHeader(bytes)) return E_FAIL;
  if (shape.type != type) return S_OK;
  if (!shape.ReadValues(bytes)) return E_FAIL;
  const HRESULT result = QORVisCompleteShape(*_primitive, shape);
  // Done even if completing failed: the caller gets the values that were read, along with the
  // error.
  point = shape.point, axis = shape.axis, size = shape.size, minorRadius = shape.minorRadius;
  return result;
}

HRESULT QORVisMeasurableGP::GetLine(QORMathPoint& first, QORMathPoint& second) const {
  // Starts from the caller's point, which therefore survives a failure or a shape of another kind.
  QORMathVector end(second);
  double none = 0;
  const HRESULT result = Get(QORVisMeasurableLine, first, end, none, none);
  second = QORMathPoint(end);
  return result;
}

HRESULT QORVisMeasurableGP::GetPlane(QORMathPlane& plane) const {
  QORMathPoint origin;
  QORMathVector normal;
  double none = 0;
  const HRESULT result = Get(QORVisMeasurablePlane, origin, normal, none, none);
  // Get answers S_OK for other kinds, too, and then origin and normal hold nothing that was read.
  // Only a stored plane may go on to change the output.
  if (QORVisMeasurableType type; FAILED(result) || FAILED(GetType(type)) || type != QORVisMeasurablePlane)
    return result;
  // Written as a negation so that a normal with NaN is refused like one of zero length.
  if (!(normal.SquareNorm() > 0)) return E_FAIL;
  plane = QORMathPlane(origin, normal);
  return S_OK;
}

HRESULT QORVisMeasurableGP::GetCircle(QORMathPoint& centre, QORMathVector& normal, double& radius) const {
  double none = 0;
  return Get(QORVisMeasurableCircle, centre, normal, radius, none);
}

HRESULT QORVisMeasurableGP::GetSphere(QORMathPoint& centre, double& radius) const {
  QORMathVector noAxis;
  double none = 0;
  return Get(QORVisMeasurableSphere, centre, noAxis, radius, none);
}

HRESULT QORVisMeasurableGP::GetCylinder(QORMathPoint& point, QORMathVector& axis, double& radius) const {
  double none = 0;
  return Get(QORVisMeasurableCylinder, point, axis, radius, none);
}

HRESULT QORVisMeasurableGP::GetCone(QORMathPoint& apex, QORMathVector& axis, double& angle) const {
  double none = 0;
  return Get(QORVisMeasurableCone, apex, axis, angle, none);
}

HRESULT QORVisMeasurableGP::GetTorus(QORMathPoint& centre, QORMathVector& axis, double& majorRadius,
                                     double& minorRadius) const {
  // The one kind that uses both numbers; the other getters pass a dummy for the minor radius.
  return Get(QORVisMeasurableTorus, centre, axis, majorRadius, minorRadius);
}
