/*
 * Shows a body of wire edges and boundary points, where each edge has its own attributes and the
 * points share one optional set. Elements enter through AddGeomElt, and one numbering, points
 * first and then edges, serves lookup, bounds, drawing and the sub-elements of paths. DrawShading
 * decides whether to draw at all, tries the compiled draw information and otherwise draws the
 * primitives one by one. DrawPath draws the chosen sub-elements or, without any, the whole wire.
 */
#include "surfacic/QORMonoWireRep.h"

#include <algorithm>
#include <cstdlib>

#include "System/QORGetEnv.h"
#include "base/QORSizeInBytes.h"
#include "composites/QORSGDrawOverride.h"
#include "drawinfo/vDrawInformation.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORRepCallbackManager.h"
#include "graph/QORRepChange.h"
#include "graph/QORRepPath.h"
#include "mesh/QORBodyLook.h"
#include "occurrence/VisSGObservableStatus.h"
#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DLeafRep.h"
#include "reps/QORRepGeometry.h"
#include "surfacic/QORPrimitiveBounds.h"

QORImplementClass(QORMonoWireRep, QOR3DGeomRep);

using namespace QORBodyLook;

QORMonoWireRep::QORMonoWireRep() = default;

QORMonoWireRep::~QORMonoWireRep() {
  // The members are destroyed after this body, so the callbacks still find the points and edges in
  // place.
  QORRepCallbackManager::GetQORRepCallbackManager()->DispatchQORRepCallbacks(RepEvent::QORMonoWireRepDeleted,
                                                                             this);
}

QORMonoWireRep* QORMonoWireRep::CreateRep() {
  auto* const rep = new QORMonoWireRep;
  // The class's operator new is noexcept, so a failed allocation gives null here instead of
  // throwing.
  if (rep) VisSGObservableStatus::SetObservable(*rep, 1);
  return rep;
}

// Elements.

const QORMonoWireRep::GPs* QORMonoWireRep::FindList(QORGeomType type) const {
  // Other types have no list, which makes the methods below refuse them or count 0.
  return type == QORBoundaryPoint ? &_points : type == QORWireEdge ? &_edges : nullptr;
}

HRESULT QORMonoWireRep::AddGeomElt(QORGeomType type, QORGraphicPrimitive* gp, Attributes* attributes) {
  if (!gp || !attributes || !FindList(type)) return Refuse(gp, attributes);
  (type == QORWireEdge ? _edges : _points).emplace_back(gp);
  // Edges and their attributes grow together, so one index serves both arrays. The set that comes
  // with a point is only freed, since the points share the one that SetGeomEltAttribut stores.
  if (type == QORWireEdge) _edgeAttributes.push_back(*attributes);
  std::free(attributes);
  QORTellChange(*this, QORChange::Primitives);
  return S_OK;
}

HRESULT QORMonoWireRep::ReplaceGeomElt(QORGeomType type, QORGraphicPrimitive* gp, int index) {
  // Nothing is released on failure, unlike in AddGeomElt. On success the attributes at this index
  // stay as they were.
  if (!gp || !GeomElt(type, index)) return E_FAIL;
  (type == QORWireEdge ? _edges : _points)[index].reset(gp);
  QORTellChange(*this, QORChange::Primitives);
  return S_OK;
}

int QORMonoWireRep::GeomNumberOfElt(QORGeomType type) const {
  return FindList(type) ? static_cast<int>(FindList(type)->size()) : 0;
}

QORGraphicPrimitive* QORMonoWireRep::GeomElt(QORGeomType type, int index) const {
  return index >= 0 && index < GeomNumberOfElt(type) ? (*FindList(type))[index].get() : nullptr;
}

HRESULT QORMonoWireRep::GetGeomEltAttribut(QORGeomType type, int index, Attributes& attributes) const {
  // A negative index succeeds and leaves the output untouched. For points the index has no further
  // meaning, and the call fails until a common set has been stored.
  if (index < 0) return S_OK;
  if (type == QORBoundaryPoint ? !_pointAttributes : !GeomElt(type, index)) return E_FAIL;
  attributes = type == QORBoundaryPoint ? *_pointAttributes : _edgeAttributes[index];
  return S_OK;
}

HRESULT QORMonoWireRep::SetGeomEltAttribut(QORGeomType type, int index, const Attributes& attributes) {
  if (index < 0) return S_OK;
  if (type == QORBoundaryPoint) {
    // This works even before there is a point; points added later use the set too.
    _pointAttributes = attributes;
  } else if (GeomElt(type, index)) {
    _edgeAttributes[index] = attributes;
  } else {
    return E_FAIL;
  }
  QORTellChange(*this, QORChange::PrimitiveLooks);
  return S_OK;
}

// With 2 points and 3 edges, 0 and 1 are the points, 2 to 4 the edges, and 5 gives null. A
// negative index gives null as well.
QORGraphicPrimitive* QORMonoWireRep::GetGeomElement(int index) {
  return index < GetPointCount() ? GeomElt(QORBoundaryPoint, index)
                                 : GeomElt(QORWireEdge, index - GetPointCount());
}

int QORMonoWireRep::GetGeomIndex(const QORGraphicPrimitive* gp) {
  // The walk ends at the first null, which works because AddGeomElt and ReplaceGeomElt refuse null
  // primitives. A primitive that was added twice answers its lowest number.
  for (int i = 0; const QORGraphicPrimitive* const own = GetGeomElement(i); ++i) {
    if (own == gp) return i;
  }
  return -1;
}

void QORMonoWireRep::ListGeometry(QORRepGeometry& geometry) {
  for (const auto& point : _points)
    geometry.Add(QORHold(point.get()), _pointAttributes ? *_pointAttributes : GetRepGAS());
  for (size_t i = 0; i < _edges.size(); ++i) geometry.Add(QORHold(_edges[i].get()), _edgeAttributes[i]);
}

HRESULT QORMonoWireRep::AddGeomIso(QOR3DLineGP** lines, Attributes* attributes, int count) {
  // The lines are given over even though isos aren't supported, so they are destroyed here. The
  // array itself stays the caller's.
  for (int i = 0; lines && i < count; ++i) QORGraphicPrimitive::Destroy(lines[i]);
  return Refuse(nullptr, attributes);
}

QOR3DLineGP** QORMonoWireRep::GeomIso(int, int* count) const {
  if (count) *count = 0;
  return nullptr;
}

unsigned QORMonoWireRep::GetSizeInBytes(int mode) {
  const size_t arrays = (_points.size() + _edges.size()) * sizeof(void*) + _edges.size() * sizeof(Attributes);
  size_t owned = 0;
  // In modes 2 and 3 the primitives aren't asked, and `owned` stays 0.
  for (int i = 0; mode != 2 && mode != 3 && GetGeomElement(i); ++i)
    owned += GetGeomElement(i)->GetSizeInBytes(1);
  return QORSizeInBytes(mode, sizeof(QORMonoWireRep), arrays, owned,
                        [this](int m) { return QOR3DGeomRep::GetSizeInBytes(m); });
}

void QORMonoWireRep::ComputeBoundingElement(int show) {
  // Without the reset, bounds of removed or replaced primitives would stay in the union.
  ResetBoundingElement();
  QORPrimitiveBounds all;
  for (int i = 0; const QORGraphicPrimitive* const gp = GetGeomElement(i); ++i) all.Add(gp);
  AddBoundingElement(all.Get());
  QOR3DRep::ComputeBoundingElement(show);
}

// Drawing.

QORGraphicAttributeSet QORMonoWireRep::GeomDrawingEdgeAttribute(QORRender&, QORGeomType type) const {
  if (type != QORBoundaryPoint || !_pointAttributes) return {};
  // Works on a copy, so the color and the overlay type don't reach the stored set.
  Attributes attributes = *_pointAttributes;
  if (InheritsColor(attributes)) TakeColor(attributes, InheritedLook);
  attributes.SetType(QORTypeOverlay);
  return attributes;
}

bool QORMonoWireRep::IsClippedAway(QORRender& render) const {
  const auto isInSight = [&](const auto& gp) { return gp && QORReachesClippingBox(render, *gp); };
  // One primitive that reaches the box is enough to draw the rep. Without a clipping box nothing
  // is clipped away, but with one an empty rep counts as clipped.
  return QORHasClippingBox(render) && std::ranges::none_of(_edges, isInSight) &&
         std::ranges::none_of(_points, isInSight);
}

// In place of the primitives, if the render takes draw information and that has all of them.
bool QORMonoWireRep::DrawCompiled(QORRender& render) {
  using Utils = vImplDrawableUtils;
  // The variable is read once, at the first call, so changing it later has no effect.
  static const bool isForced = QORGetEnv("VisDrawInfoInVolatileMonoWireRep") != nullptr;
  if (!render.GetGPUStorageManager() || !Utils::AsRecorder(render) ||
      !(isForced || Utils::IsCompiledPathForced(render)))
    return false;
  const vDrawInformation* const info = GetDrawInformation();
  // There must be one vertex assembly for each primitive: 2 points and 3 edges need 5. With any
  // other number the caller draws the primitives itself, so that none is missing.
  if (!info || info->GetNumVertexAssembly() != GetPointCount() + _edges.size()) return false;
  Utils::ForEachDraw(render, *info, 0, [&](const DrawRecord& draw, const Utils::Look& look) {
    if (render.IsDrawable(look.attributes)) Utils::PushDraw(render, *info, draw, look);
  });
  // True means that the draws were handled, even if the render found some of them not drawable.
  return true;
}

void QORMonoWireRep::DrawPoints(QORRender& render) const {
  if (render.ViewMode(QORViewWithoutVertices)) return;
  const Attributes attributes = _pointAttributes.value_or(Attributes());
  for (int i = GetPointCount(); i-- > 0;) {
    if (render.IsDrawable(attributes, i, 1)) _points[i]->Draw(render);
  }
}

void QORMonoWireRep::DrawShading(QORRender& render, int inherited) {
  int inside = inherited, decision = -1;
  if (QORSGDrawShadingOverride(this, &render, inside, &decision)) return;
  // A decision of -1 means that the override left the choice to OkToDraw; any other value is used
  // as it is. `inside` may have changed by now, and the clipping test below is skipped if it is
  // set.
  if (!(decision == -1 ? OkToDraw(render, &inside) : decision)) return;
  if ((!inside && IsClippedAway(render)) || render.ViewMode(QORViewWithoutWires) || !render.ViewMode(~0))
    return;
  if (DrawCompiled(render)) return;
  if (render.ViewMode(QORViewEdges | QORViewHiddenLines)) DrawPoints(render);
  for (int i = static_cast<int>(_edges.size()); i-- > 0;) {
    // The number passed is that of GetGeomElement, so edge 0 follows the last point: with 2 points
    // it is 2.
    if (render.IsDrawable(_edgeAttributes[i], GetPointCount() + i, 1)) _edges[i]->Draw(render);
  }
}

void QORMonoWireRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  if (!IsShownOnPath(render)) return;
  void* context = nullptr;
  if (render.DrawRepresentation(*this, inside, context)) DrawPath_Legacy(render, inside, path);
  // This runs even if DrawRepresentation declined the legacy drawing, so the context that it may
  // have filled is always handed back.
  render.EndDrawRepresentation(*this, context);
}

void QORMonoWireRep::DrawPath_Legacy(QORRender& render, int, QORRepPath& path) {
  if (render.ViewMode(QORViewWithoutWires) || IsClippedAway(render)) return;
  render.InheritElementType(AnyElement, 1);
  const list<int>& numbers = path.GetSubElementList();
  for (int i = numbers.Size(); i-- > 0;) DrawSubElement(render, *numbers[i], path.GetFurtive());
  // Starts at 0 if the path names sub-elements, so the edges aren't all drawn on top of them. The
  // test comes before the decrement, which keeps the unsigned index from wrapping.
  for (size_t i = path.HasSubElement() ? 0 : _edges.size(); i-- > 0;) {
    if (render.IsDrawable(_edgeAttributes[i])) _edges[i]->Draw(render);
  }
  // Points of a whole wire are drawn only if it has no edges to show.
  if (!path.HasSubElement() && _edges.empty()) DrawPoints(render);
  // DrawSubElement may leave the highlighted type set, which must not carry over to what is drawn
  // next.
  render.InheritElementType(AnyElement, 1);
}

void QORMonoWireRep::DrawSubElement(QORRender& render, int number, bool furtive) const {
  constexpr unsigned HighlightedPointColor = 239;
  render.InheritElementType(AnyElement, 1);
  render.IsDrawable(number);
  if (QORGraphicPrimitive* const point = GeomElt(QORBoundaryPoint, number)) {
    Attributes attributes = GeomDrawingEdgeAttribute(render, QORBoundaryPoint);
    // A furtive path keeps the point's usual look. Edges below are drawn with their own attributes
    // in both cases.
    if (!furtive) {
      render.InheritElementType(QORVizHighlightedEdges, 1);
      attributes.SetColor(HighlightedPointColor);
    }
    render.SetCurrentAttribute(attributes);
    point->Draw(render);
  } else if (number >= 0 && GeomElt(QORWireEdge, number - GetPointCount())) {
    render.SetCurrentAttribute(_edgeAttributes[number - GetPointCount()]);
    _edges[number - GetPointCount()]->Draw(render);
  }
}
