/*
 * Chooses and makes iterators over single primitives, and answers whether an arrow or a plane lies
 * on a given plane. QORVizCreatePrimitiveIterator tests the kind of a primitive and passes it to
 * the function for that kind; for other kinds it asks a registered factory. The factories for
 * arrows and planes are registered when the library is loaded. Point iterators give out pointers
 * into the marker's points or the vertex buffer, without copying.
 */
#include "iterators/PrimitiveIterators.h"

#include "geometry/QORIntersections.h"
#include "geometry/QORPredicates.h"
#include "iterators/IteratorFactory.h"
#include "iterators/IteratorOnGP.h"
#include "mesh/QORViz3DMarker.h"
#include "mesh/QORVizIndexed3DMarker.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DFixedArrowGP.h"
#include "primitives/QOR3DFixedPlanGP.h"
#include "primitives/QOR3DMarkerGP.h"

namespace {

// Shared by both kinds of support, so that arrows and planes are judged with the same tolerances.
constexpr float PlaneDistance = 0.005f, PlaneCosine = 0.001f;

class QORViz3DMarkerIterator : public QORVizPointIterator {
 public:
  // Null points or a negative count become 0 points, so GetVertex then refuses every index. The
  // points aren't copied and have to outlive the iterator.
  QORViz3DMarkerIterator(const float* points, int count)
      : _points(points), _count(points && count > 0 ? count : 0) {}

  unsigned GetNbPoints() override { return _count; }
  const float* GetVertex(unsigned index) override {
    return index < _count ? _points + 3 * size_t{index} : nullptr;
  }

 private:
  const float* const _points;
  const unsigned _count;
};

using QOR3DMarkerGPIterator = IteratorOnGP<QORViz3DMarkerIterator>;

class QOR3DFixedArrowGPIterator final : public IteratorOnGP<QORVizPrimitiveIterator> {
 public:
  explicit QOR3DFixedArrowGPIterator(QOR3DFixedArrowGP& arrow) : IteratorOnGP(arrow) {}

  HRESULT IsOnPlaneSupport(const QORMathPointf& point, const QORMathVectorf& normal) override {
    QORMathPointf anchor;
    QORMathDirectionf direction, across(normal);
    QORMathVectorf unused;
    static_cast<QOR3DFixedArrowGP&>(*_gp).Get(anchor, direction, unused);
    // The anchor has to be on the plane and the direction at right angles to its normal. For a
    // plane through 0 0 0 with normal 0 0 1, an arrow along x from 5 2 0 is on it, and one from 5
    // 2 1 isn't.
    const bool isOn = IsPointOnPlane(anchor, point, across, PlaneDistance) &&
                      AreDirectionsOrthogonal(across, direction, PlaneCosine);
    // S_FALSE counts as success for SUCCEEDED, so a caller has to compare with S_OK.
    return isOn ? S_OK : S_FALSE;
  }
};

class QOR3DFixedPlanGPIterator final : public IteratorOnGP<QORVizPrimitiveIterator> {
 public:
  explicit QOR3DFixedPlanGPIterator(QOR3DFixedPlanGP& plane) : IteratorOnGP(plane) {}

  HRESULT IsOnPlaneSupport(const QORMathPointf& point, const QORMathVectorf& normal) override {
    QORMathPointf origin;
    QORMathDirectionf u, v;
    static_cast<QOR3DFixedPlanGP&>(*_gp).Get(origin, u, v);
    return IsPlaneOnPlane(origin, u, v, point, normal);
  }
};

template <class GP, class Iterator>
using Factory = IteratorFactory<QORVizPrimitiveIteratorFactory, GP, Iterator>;

[[gnu::constructor]] void RegisterFactories() {
  Factory<QOR3DFixedArrowGP, QOR3DFixedArrowGPIterator>::Register("QOR3DFixedArrowGPIteratorFactory");
  Factory<QOR3DFixedPlanGP, QOR3DFixedPlanGPIterator>::Register("QOR3DFixedPlanGPIteratorFactory");
}

}  // namespace

QORVizPrimitiveIterator* QORVizCreatePrimitiveIterator(QORGraphicPrimitive* gp) {
  if (!gp) return nullptr;
  const QORVizMetaClass& kind = gp->MetaClass();
  // The first kind that fits decides: a face without its buffer gives null here and doesn't go on
  // to the factories.
  if (kind.IsAKindOf(QORVizMetaFace)) return CreateFaceIterator(gp);
  if (kind.IsAKindOf(QORVizMetaBounding)) return CreateMeshIterator(gp);
  if (kind.IsAKindOf(QORVizMetaEdge)) return CreateEdgeIterator(gp, QORVizCurveLooseEdge);
  if (kind.IsAKindOf(QORVizMetaCurve)) return CreateCurveIterator(gp, QORVizCurveWire);
  if (kind.IsAKindOf(QORVizMetaPoint)) return CreatePointIterator(gp);
  const QORHolder<QORVizPrimitiveIteratorFactory> factory(QORVizPrimitiveIteratorFactory::For(*gp));
  return factory ? factory->CreateIterator() : nullptr;
}

QORVizPointIterator* CreatePointIterator(QORGraphicPrimitive* gp) {
  const auto* const marker = AsKind<QOR3DMarkerGP>(gp, QORVizMetaPoint);
  if (!marker) return nullptr;
  const float* points;
  int count;
  QORSymbolType symbol;
  marker->GetReadOnly(&points, &count, &symbol);
  return new QOR3DMarkerGPIterator(*gp, points, count);
}

// The iterator made here holds neither the marker nor the buffer, so the caller has to keep them
// while using it.
QORVizPointIterator* CreatePointIterator(QORVizPrimitive* primitive, QORVizVertexBuffer* buffer) {
  QORSymbolType symbol;
  if (const auto* const marker = dynamic_cast<QORViz3DMarker*>(primitive)) {
    const float* points;
    int count;
    marker->GetReadOnly(&points, &count, &symbol);
    return new QORViz3DMarkerIterator(points, count);
  }
  const auto* const indexed = dynamic_cast<QORVizIndexed3DMarker*>(primitive);
  if (!indexed || !buffer || !buffer->GetVerticesReadOnly()) return nullptr;
  unsigned vertex;
  indexed->Get(vertex, &symbol);
  // Of 4 vertices, number 3 is the last allowed, and its floats start at 9.
  if (vertex >= buffer->GetNumberOfVertices()) return nullptr;
  return new QORViz3DMarkerIterator(buffer->GetVerticesReadOnly() + 3 * vertex, 1);
}

int GetSymbol(const QORGraphicPrimitive* gp) {
  const auto* const marker = AsKind<const QOR3DMarkerGP>(gp, QORVizMetaPoint);
  return marker ? static_cast<int>(marker->GetSymbolType()) : 0;
}

int GetSymbol(const QORVizPrimitive* primitive) {
  if (const auto* const marker = dynamic_cast<const QORViz3DMarker*>(primitive))
    return marker->GetSymbolType();
  const auto* const indexed = dynamic_cast<const QORVizIndexed3DMarker*>(primitive);
  return indexed ? static_cast<int>(indexed->GetSymbolType()) : 0;
}

HRESULT IsPlaneOnPlane(const QORMathPointf& origin, const QORMathVectorf& u, const QORMathVectorf& v,
                       const QORMathPointf& point, const QORMathVectorf& normal) {
  const QORMathDirectionf across(normal);
  // The planes agree when they share a point and their normals are in line; the vector product u ^
  // v is the normal of the first.
  const bool isOn = IsPointOnPlane(origin, point, across, PlaneDistance) &&
                    AreDirectionsColinears(across, QORMathDirectionf(u ^ v), PlaneCosine);
  return isOn ? S_OK : S_FALSE;
}
