/*
 * Stores the exact shape behind a primitive as one byte for its kind and then as many floats as
 * that kind has, and builds the shape again from them. Writing flattens a shape with Describe, and
 * reading hands the same array to Make. The two must agree on the layout of the floats, and
 * FloatCounts on their number, since the stream holds no length.
 */
#include "UVShapeRecord.h"

#include <algorithm>
#include <cmath>

#include "stream/QORStreamer.h"

namespace {

// The numbers go into the stream as they are, so a new kind belongs just before KindCount, with
// its entry in FloatCounts; reordering would change the meaning of stored records.
enum Kind : unsigned char { None, Line, Plane, Circle, Cylinder, Cone, Sphere, Torus, KindCount };
constexpr int FloatCounts[KindCount] = {0, 6, 4, 7, 7, 7, 7, 8};
constexpr int MostFloats = 8;

Kind Describe(QORUVGeometry* shape, float* values) {
  const auto put = [&](const auto& triple) {
    *values++ = triple.x, *values++ = triple.y, *values++ = triple.z;
  };
  if (const auto* const line = dynamic_cast<QORUVLine*>(shape))
    return put(line->GetFirstPoint()), put(line->GetSecondPoint()), Line;
  if (const auto* const plane = dynamic_cast<QORUVPlane*>(shape)) return plane->GetEquation(values), Plane;
  // Round shapes share the first six floats. The lambda moves the pointer on, so the radii below
  // land at index 6 and 7 of the caller's array.
  if (const auto* const round = dynamic_cast<QORUVRoundGeometry*>(shape))
    put(round->GetCenter()), put(round->GetAxis());
  if (const auto* const sphere = dynamic_cast<QORUVSphere*>(shape))
    return *values = sphere->GetRadius(), Sphere;
  if (const auto* const torus = dynamic_cast<QORUVTore*>(shape))
    return values[0] = torus->GetMinorRadius(), values[1] = torus->GetMajorRadius(), Torus;
  const auto* const circle = dynamic_cast<QORUVCircle*>(shape);
  if (!circle) return None;
  *values = circle->GetRadius();
  // Cylinders and cones are circles too for the cast above, so they have to be told apart before
  // Circle is settled on.
  return dynamic_cast<QORUVCylinder*>(shape) ? Cylinder : dynamic_cast<QORUVCone*>(shape) ? Cone : Circle;
}

QORUVGeometry* Make(Kind kind, const float* values) {
  const QORMathPointf point(values);
  const QORMathDirectionf axis(values[3], values[4], values[5]);
  switch (kind) {
    case Line:
      return new QORUVLine(point, QORMathPointf(values + 3));
    case Plane:
      return new QORUVPlane(values[0], values[1], values[2], values[3]);
    case Circle:
      return new QORUVCircle(point, axis, values[6]);
    case Cylinder:
      return new QORUVCylinder(point, axis, values[6]);
    case Cone:
      return new QORUVCone(point, axis, values[6]);
    case Sphere:
      return new QORUVSphere(point, axis, values[6]);
    case Torus:
      return new QORUVTore(point, axis, values[6], values[7]);
    default:
      return nullptr;
  }
}

bool AreNumbers(const float (&values)[MostFloats]) {
  return std::ranges::all_of(values, [](float v) { return std::isfinite(v); });
}

}  // namespace

void WriteShape(QORStreamer& streamer, QORUVGeometry* shape) {
  float values[MostFloats] = {};
  Kind kind = Describe(shape, values);
  // An infinite or NaN measure turns the shape into None, which writes the byte and no floats. A
  // null shape does the same without a loss being reported.
  if (!AreNumbers(values)) kind = None;
  if (shape && kind == None)
    streamer.ReportLoss("Files can't hold an exact shape of this kind or size", "QORUVGeometry");
  streamer.WriteUChar(kind);
  streamer.WriteFloat(values, FloatCounts[kind]);
}

QORHolder<QORUVGeometry> ReadShape(QORStreamer& streamer) {
  unsigned char kind;
  streamer.ReadUChar(kind);
  float values[MostFloats] = {};
  if (kind < KindCount) streamer.ReadFloat(values, FloatCounts[kind]);
  // The length of an unknown kind can't be known, so reading can't go on behind it. Measures that
  // aren't finite give null instead, with the stream still in step.
  if (kind >= KindCount) return streamer.SetCorrupted(), nullptr;
  // Older files hold shapes without measures.
  return QORHolder<QORUVGeometry>(AreNumbers(values) ? Make(static_cast<Kind>(kind), values) : nullptr);
}
