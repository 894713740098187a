/*
 * Keeps clipping planes, spheres and curves in collections and hands them to a visitor. When the
 * matrix of an occurrence is followed down the graph, the collection named by its filter feature
 * is placed anew. Placing starts from the geometry as it was added, so repeated moves don't add
 * up. Until the first placing, planes and spheres are visited as they were given.
 */
#include "occurrence/VisSGClippingStores.h"

#include "System/QORCheck.h"

using Float4 = VisSGClippingVisitor::Float4;

// Point (0, 0, 5) with normal (0, 0, 1) gives (0, 0, 1, -5).
static Float4 Equation(const QORMathPoint& point, const QORMathVector& normal) {
  const double distance = point.x * normal.x + point.y * normal.y + point.z * normal.z;
  return {float(normal.x), float(normal.y), float(normal.z), float(-distance)};
}

void VisSGClippingStore::Follower::DescendBranch(void*, VisSGOccurrenceNode& node, const QOR4x4Matrix& matrix,
                                                 bool) {
  const auto* const feature = node.Own<VisSGFilterFeature>();
  // A negative index means that the feature has no collection of this kind.
  if (feature && feature->GetCollection(kind) >= 0)
    store.TransformCollection(feature->GetCollection(kind), matrix);
}

void VisSGClippingPlane::Place(const QOR4x4Matrix& matrix) {
  // Normals go with the transposed inverse.
  QOR4x4Matrix inverse;
  // With x scaled by 2, the plane x + y = 1 becomes x/2 + y = 1: its normal (1, 1, 0) must turn to
  // (0.5, 1, 0), not (2, 1, 0).
  matrix.GetInvertedMatrix(inverse);
  const auto along = [&](int row) {
    return inverse.GetElement(row, 0) * normal.x + inverse.GetElement(row, 1) * normal.y +
           inverse.GetElement(row, 2) * normal.z;
  };
  // A length of 0 can't be divided by, so the normal then stays as it was added.
  const double x = along(0), y = along(1), z = along(2), length = std::hypot(x, y, z);
  equation =
      Equation(matrix * point, length > 0 ? QORMathVector(x / length, y / length, z / length) : normal);
}

void VisSGClippingPlanes::AddClippingPlane(uint32_t index, const float* point, const float* normal) {
  const QORMathPoint origin(point[0], point[1], point[2]);
  const QORMathVector direction(normal[0], normal[1], normal[2]);
  Add(index, {origin, direction, Equation(origin, direction)});
}

void VisSGClippingPlanes::VisitPlanes(VisSGClippingVisitor& visitor) const {
  ForEach([&](uint32_t id, const VisSGClippingPlane& plane) { visitor.VisitPlane(id, plane.equation); });
}

void VisSGClippingSpheres::VisitSpheres(VisSGClippingVisitor& visitor) const {
  ForEach([&](uint32_t id, const VisSGClippingSphere& sphere) {
    // Lives only during the call, so a visitor that keeps the center must copy it.
    const double center[] = {sphere.placedCenter.x, sphere.placedCenter.y, sphere.placedCenter.z};
    visitor.VisitSphere(id, center, sphere.placedRadius);
  });
}

void VisSGClippingCurves::AddClippingCurve(uint32_t index, uint32_t pointCount, const float* points,
                                           const float* vector, bool isMoved) {
  if (!IsValidCollectionIdx(index) || pointCount < 2 || !points || !vector ||
      !QORCheckTrue(pointCount <= MaxPoints))
    return;
  VisSGClippingCurve curve{{Float4{vector[0], vector[1], vector[2], 0}}, isMoved, {}};
  for (uint32_t i = 0; i < pointCount; ++i, points += 3)
    curve.entries.push_back({points[0], points[1], points[2], 0});
  // Gathers the bits of all collections, before Add brings in an identifier of the general form.
  uint32_t used = 0;
  ForEach([&](uint32_t id, const VisSGClippingCurve&) { used |= id; });
  Add(index, std::move(curve));
  // The lowest clear bit wins: with 1 and 4 taken, used is 5 and the curve gets 2. With all eight
  // taken, 1 << 8 is masked to 0.
  _collections[index].ids.back() = 1u << std::countr_one(used) & ((1u << MaxCurves) - 1);
}

bool VisSGClippingCurves::TransformCollection(uint32_t index, const QOR4x4Matrix& matrix) {
  if (!VisSGClippingCollections::TransformCollection(index, matrix)) return false;
  // Adds to the flag, so a later move of fixed curves alone doesn't hide an earlier one.
  _isTransformDirty |= std::ranges::any_of(_collections[index].elements, &VisSGClippingCurve::isMoved);
  return true;
}

void VisSGClippingCurves::VisitCurves(VisSGClippingVisitor& visitor) const {
  // Removed collections leave their slots behind, so a store emptied later still reports a count
  // of 0.
  if (_collections.empty()) return;
  std::vector<Float4> entries{Float4{0, float(_count), 0, -1}};
  std::map<uint32_t, QOR4x4Matrix> matrices;
  ForEach([&](uint32_t id, const VisSGClippingCurve& curve) {
    // The vector is the first entry of a curve and isn't counted as a point.
    entries.push_back({float(id), float(curve.entries.size() - 1), 0, 0});
    entries.insert(entries.end(), curve.entries.begin(), curve.entries.end());
    if (curve.isMoved) matrices[id] = curve.matrix;
  });
  visitor.VisitCurves(entries, matrices);
}
