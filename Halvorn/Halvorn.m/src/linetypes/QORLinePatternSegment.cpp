/*
 * Copies, compares, hashes and saves one segment of a line pattern: a length, a matrix, an upright
 * flag and an optional shape. Shapes are copied on the way in and out, so a segment never shares
 * one with its caller. There are two saved forms, one with the shape and a plain one without, and
 * IsPlain tells which one fits.
 */
#include "linetypes/QORLinePatternSegment.h"

#include <algorithm>

#include "json/QORJSONObject.h"
#include "json/QORJSONParser.h"
#include "linetypes/QORHashNumbers.h"

namespace {

// Finds the concrete class by casting, as the copy needs its constructor. The result is new and
// belongs to the caller; a shape of neither kind gives null.
QORLineShape* Copy(const QORLineShape& shape) {
  if (const auto* const triangles = shape.SafeCastToQORLineShapeTriangles())
    return new QORLineShapeTriangles(*triangles);
  const auto* const polylines = shape.SafeCastToQORLineShapePolylines();
  return polylines ? new QORLineShapePolylines(*polylines) : nullptr;
}

bool AreEqual(const QORLineShape* a, const QORLineShape* b) {
  // Two absent shapes are equal; an absent and a present one are not.
  if (!a || !b) return a == b;
  // Both casts must succeed, so triangles never equal polylines.
  const auto areEqual = [](const auto* x, const auto* y) { return x && y && x->IsEqual(*y); };
  return areEqual(a->SafeCastToQORLineShapeTriangles(), b->SafeCastToQORLineShapeTriangles()) ||
         areEqual(a->SafeCastToQORLineShapePolylines(), b->SafeCastToQORLineShapePolylines());
}

}  // namespace

void QORLinePatternSegment::GetLineShape(QORLineShape*& shape) const {
  shape = _shape ? Copy(*_shape) : nullptr;
}

// Replaces the pointer and not the shape behind it, so copies of this segment keep the earlier
// shape.
void QORLinePatternSegment::SetLineShape(const QORLineShape& shape) {
  _shape.reset(Copy(shape));
}

bool QORLinePatternSegment::IsEqual(const QORLinePatternSegment& other) const {
  return _length == other._length && _isUpRight == other._isUpRight &&
         std::equal(_matrix.GetMatrix(), _matrix.GetMatrix() + 16, other._matrix.GetMatrix()) &&
         AreEqual(_shape.get(), other._shape.get());
}

size_t QORLinePatternSegment::GetHash() const {
  size_t hash = QORHashNumbers(_shape ? _shape->GetHash() : 0, _length, _isUpRight);
  // Covers the same 16 numbers that IsEqual compares, so equal segments get equal hashes.
  for (int i = 0; i < 16; ++i) hash = QORHashNumbers(hash, _matrix.GetMatrix()[i]);
  return hash;
}

HRESULT QORLinePatternSegment::Stream(QORJSONObject& parent, float version) const {
  if (!_shape) return E_FAIL;
  QORJSONObject& object = parent.AddNewChild(MemberName);
  object.AddFloat("Length", _length);
  // The shape must stay the second child, directly after the length, because UnStream looks for it
  // there.
  _shape->Stream(object, version);
  object.AddMatrix("3x3Matrix", _matrix).AddBool("UpRight", _isUpRight);
  return S_OK;
}

HRESULT QORLinePatternSegment::UnStream(const QORJSONParser& parser, uint32_t token, float version) {
  // If a child is missing this becomes None, which has no name, so no shape is made and the read
  // fails.
  const uint32_t second = parser.GetNext(parser.GetFirstChild(token));
  std::shared_ptr<QORLineShape> shape;
  if (parser.HasName(second, QORLineShapeTriangles::MemberName))
    shape = std::make_shared<QORLineShapeTriangles>();
  if (parser.HasName(second, QORLineShapePolylines::MemberName))
    shape = std::make_shared<QORLineShapePolylines>();
  // Filled apart from this segment, which therefore stays unchanged on failure.
  QORLinePatternSegment read;
  if (!shape || FAILED(shape->UnStream(parser, second, version)) || FAILED(read.UnStreamPlain(parser, token)))
    return E_FAIL;
  // Set only now, because UnStreamPlain replaces the whole segment and would drop a shape set
  // earlier.
  read._shape = std::move(shape);
  *this = read;
  return S_OK;
}

// An empty shape counts as plain too and is not saved, so the segment has no shape when read back.
bool QORLinePatternSegment::IsPlain() const {
  const auto* const triangles = _shape ? _shape->SafeCastToQORLineShapeTriangles() : nullptr;
  const auto* const polylines = _shape ? _shape->SafeCastToQORLineShapePolylines() : nullptr;
  return (!triangles || triangles->IsEmpty()) && (!polylines || polylines->IsEmpty());
}

void QORLinePatternSegment::StreamPlain(QORJSONObject& parent) const {
  parent.AddNewChild(PlainMemberName)
      .AddFloat("Length", _length)
      .AddMatrix("3x3Matrix", _matrix)
      .AddBool("UpRight", _isUpRight);
}

// Finds its members by name, so UnStream can use it although a shape stands between them. On
// success any shape this segment had is gone; on failure nothing changes.
HRESULT QORLinePatternSegment::UnStreamPlain(const QORJSONParser& parser, uint32_t token) {
  QORLinePatternSegment read;
  if (FAILED(parser.GetFloat(token, "Length", read._length)) ||
      FAILED(parser.GetMatrix(token, "3x3Matrix", read._matrix)) ||
      FAILED(parser.GetBool(token, "UpRight", read._isUpRight)))
    return E_FAIL;
  *this = read;
  return S_OK;
}
