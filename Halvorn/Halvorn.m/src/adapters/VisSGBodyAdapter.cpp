/*
 * Lets a visitor or caller go through the primitives of a body, wire or vertex-buffer rep, either
 * in sequence or by kind and index. The sequence runs on a Cursor: the base class creates it,
 * clears it before each step and deletes it, while each rep's Advance finds the next element and
 * fills in its attributes. An Advance that leaves the element null ends the sequence. Primitives
 * are handed out with a reference for the caller.
 */
#include "adapters/VisSGBodyAdapter.h"

#include "mesh/QORVizVertexBufferRep.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "surfacic/QORSurfacicRep.h"
#include "surfacic/QORVizMonoWireRep.h"
#include "surfacic/QORVizUV3DRep.h"

// The caller owns the cursor through state and must pass it to EndIteration, which deletes it and
// sets state to null.
HRESULT VisSGBodyAdapter::StartIteration(void*& state) {
  state = new Cursor;
  return S_OK;
}

HRESULT VisSGBodyAdapter::GetNext(void*& state, void*& item) {
  // The item is the cursor itself, not a copy. It describes the current element until the next
  // GetNext and is invalid after EndIteration.
  auto* const cursor = static_cast<Cursor*>(item = state);
  if (!cursor || cursor->isAtEnd) return E_FAIL;
  cursor->element = nullptr;
  cursor->attributes = {};
  Advance(*cursor);
  // Once set, the end stays: further calls fail without another Advance, and attributes are
  // refused as well.
  cursor->isAtEnd = !cursor->element;
  return cursor->isAtEnd ? E_FAIL : S_OK;
}

HRESULT VisSGBodyAdapter::EndIteration(void*& state) {
  delete static_cast<Cursor*>(std::exchange(state, nullptr));
  return S_OK;
}

HRESULT VisSGBodyAdapter::GetPrimitive(void* item, IVisSGPrimitive*& primitive) {
  return VisSGHandOut(item ? static_cast<Cursor*>(item)->element : nullptr, primitive);
}

HRESULT VisSGBodyAdapter::GetPrimitiveAttribute(void* item, _VisAttributeID id, _VisDataType type,
                                                void* value) {
  const auto* const cursor = static_cast<Cursor*>(item);
  return cursor && !cursor->isAtEnd ? cursor->attributes.GetAttribute(id, type, value) : E_FAIL;
}

HRESULT VisSGBodyAdapter::Visit(VisSGVisitor& visitor, bool& goOn) {
  // The function tells the walk which vertex buffer belongs to the current item; Advance has put
  // it in the cursor.
  return VisSGVisit::NodeAndPrimitives(*this, visitor, goOn,
                                       [](void* item) { return static_cast<Cursor*>(item)->vertices; });
}

// Surfacic reps and wires.

namespace {

bool IsLackedByWire(const QOR3DGeomRep& rep, int kind) {
  return rep.IsMonoWire() && kind != QORBoundaryPoint && kind != QORWireEdge;
}

}  // namespace

void VisSGGeomRepAdapter::Advance(Cursor& cursor) {
  auto& rep = static_cast<QOR3DGeomRep&>(*Rep());
  if (auto* const body = dynamic_cast<QORSurfacicRep*>(&rep)) {
    // Here one running index covers the elements, and the first null one ends the sequence.
    const auto index = static_cast<int>(cursor.index++);
    if ((cursor.element = body->GetGeomElement(index))) body->GetGraphicAttribut(index, cursor.attributes);
    return;
  }
  // The loop has no start value because the cursor resumes where the last call stopped. Two points
  // and one edge come as point 0, point 1 and edge 0; then set reaches 2 and the element stays
  // null. A null element on the way is skipped.
  for (; cursor.set < 2; ++cursor.set, cursor.index = 0) {
    const QORGeomType type = cursor.set == 0 ? QORBoundaryPoint : QORWireEdge;
    while (static_cast<int>(cursor.index) < rep.GeomNumberOfElt(type)) {
      const auto index = static_cast<int>(cursor.index++);
      if (!(cursor.element = rep.GeomElt(type, index))) continue;
      // Boundary points share the attributes at index 0, whereas an edge has those of its own
      // index.
      rep.GetGeomEltAttribut(type, type == QORWireEdge ? index : 0, cursor.attributes);
      return;
    }
  }
}

HRESULT VisSGGeomRepAdapter::GetNumberOfElements(int kind, unsigned& count) {
  const auto& rep = static_cast<QOR3DGeomRep&>(*Rep());
  count = 0;
  if (IsLackedByWire(rep, kind)) return E_INVALIDARG;
  if (kind < 0 || kind > EdgeKind) return E_FAIL;
  // Faces and edges have kinds of their own beside the QORGeomType values and are counted by
  // separate functions, so they must be sorted out before the cast.
  count = static_cast<unsigned>(kind == FaceKind   ? rep.GeomNumberOfFaces()
                                : kind == EdgeKind ? rep.GeomNumberOfEdges()
                                                   : rep.GeomNumberOfElt(static_cast<QORGeomType>(kind)));
  return S_OK;
}

HRESULT VisSGGeomRepAdapter::GetElement(int kind, unsigned index, IVisSGPrimitive*& primitive) {
  const auto& rep = static_cast<QOR3DGeomRep&>(*Rep());
  const auto i = static_cast<int>(index);
  if (IsLackedByWire(rep, kind)) return E_FAIL;
  if (kind < 0 || kind > EdgeKind) return E_INVALIDARG;
  if (kind == FaceKind) return VisSGHandOut(rep.GeomFace(i), primitive);
  if (kind == EdgeKind) return VisSGHandOut(rep.GeomEdge(i), primitive);
  return VisSGHandOut(rep.GeomElt(static_cast<QORGeomType>(kind), i), primitive);
}

// Vertex-buffer reps.

void VisSGVertexBufferRepAdapter::Advance(Cursor& cursor) {
  const auto& rep = static_cast<QORVizVertexBufferRep&>(*Rep());
  // Sets and the primitives in them come from last to first. The cursor's index counts those
  // already passed: in a set of four, the first step raises it to 1 and takes primitive 3, the
  // next takes 2.
  for (; cursor.set < rep.GetNbSets(); ++cursor.set, cursor.index = 0) {
    QORVizPrimitiveSet* const set = rep.GetSet(rep.GetNbSets() - 1 - cursor.set);
    while (set && cursor.index < set->GetNumberOfPrimitives()) {
      const unsigned i = set->GetNumberOfPrimitives() - ++cursor.index;
      if (!(cursor.element = set->GetPrimitive(i))) continue;
      // Without an attribute set the element keeps the defaults that GetNext has just put in the
      // cursor.
      if (const QORGraphicAttributeSet* const attributes = set->GetGraphicAttributeSet(i))
        cursor.attributes = *attributes;
      cursor.vertices = set->WithVertexBuffer() ? set->GetVertexBuffer(i) : nullptr;
      // A set's own buffer for the primitive goes before the one of the rep, which serves as
      // fallback.
      if (!cursor.vertices) cursor.vertices = rep.GetVertexBuffer();
      return;
    }
  }
}

HRESULT VisSGVertexBufferRepAdapter::GetNumberOfElements(int kind, unsigned& count) {
  count = 0;
  if (kind < 0 || kind > EdgeKind) return E_INVALIDARG;
  // A kind without a set is a valid question with the answer zero; GetElement fails for it, as
  // there is nothing to hand out.
  if (const auto* const set = static_cast<QORVizVertexBufferRep*>(Rep())->GetSet(QORVizGeomType{kind}))
    count = set->GetNumberOfPrimitives();
  return S_OK;
}

HRESULT VisSGVertexBufferRepAdapter::GetElement(int kind, unsigned index, IVisSGPrimitive*& primitive) {
  if (kind < 0 || kind > EdgeKind) return E_INVALIDARG;
  const auto* const set = static_cast<QORVizVertexBufferRep*>(Rep())->GetSet(QORVizGeomType{kind});
  return VisSGHandOut(set ? set->GetPrimitive(index) : nullptr, primitive);
}

HRESULT VisSGVertexBufferRepAdapter::Visit(VisSGVisitor& visitor, bool& goOn) {
  // This kind of rep is shown by its geometry as a whole instead of by the primitives of its sets.
  auto* const coarse = QORSysDynamicCast<QORVizUV3DRep>(Rep());
  return coarse ? VisSGVisit::NodeAndGeometry(*this, visitor, goOn, *coarse)
                : VisSGBodyAdapter::Visit(visitor, goOn);
}

// Packed wires.

void VisSGVizMonoWireRepAdapter::Advance(Cursor& cursor) {
  const auto& rep = static_cast<QORVizMonoWireRep&>(*Rep());
  const QORVizPrimitive* const elements[] = {rep.GetWireEdge(), rep.GetFirstPoint(), rep.GetLastPoint()};
  // The index moves on even past the element found, so the next call starts behind it. If the
  // first point is null, the calls give the edge, the last point and then the end. Both points
  // share one set of attributes.
  for (; !cursor.element && cursor.index < std::size(elements); ++cursor.index) {
    cursor.element = elements[cursor.index];
    cursor.attributes = cursor.index == 0 ? rep.GetWireEdgeAttributes() : rep.GetWirePointsAttributes();
  }
}

HRESULT VisSGVizMonoWireRepAdapter::GetNumberOfElements(int kind, unsigned& count) {
  // The counts are fixed by kind and don't depend on whether the rep has its points.
  count = kind == QORWireEdge ? 1 : kind == QORBoundaryPoint ? 2 : 0;
  return count == 0 ? E_INVALIDARG : S_OK;
}

HRESULT VisSGVizMonoWireRepAdapter::GetElement(int kind, unsigned index, IVisSGPrimitive*& primitive) {
  const auto& rep = static_cast<QORVizMonoWireRep&>(*Rep());
  const unsigned drawingIndex = index == 0 && kind == QORWireEdge        ? rep.WireEdge
                                : index == 0 && kind == QORBoundaryPoint ? rep.FirstPoint
                                                                         : rep.LastPoint;
  return VisSGHandOut(rep.RetrievePrimitiveFromDrawingIndex(drawingIndex), primitive);
}
