// How renders draw and pick the primitives of a group.
#include "Engine/VisCore.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "bounds/QORExtent.h"
#include "drawinfo/vDrawInformation.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORBackgroundLook.h"
#include "graph/QORRepPath.h"
#include "graph/QORVizElementType.h"
#include "mesh/QORBodyLook.h"
#include "picking/QORPickingInsidePolygonRender.h"
#include "primitives/VisInstanceRun.h"
#include "primitives/VisPrimitiveRuns.h"
#include "reps/VisPickingAlgorithm.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "settings/QORVisualizationSettings.h"

namespace {

using QORBodyLook::AnyElement;
constexpr auto RaytracingFilterOfGroups = static_cast<QORRepRender::ERaytracingFilterMode>(2);

// Also makes the attributes current.
bool IsDrawable(QORRender& render, VisAttribute& attribute, int index) {
  // The render is asked first, so that the attributes become current even if the show space then
  // leaves the entry out.
  return render.IsDrawable(attribute, index) && !(render.IsShowSpace() && attribute.GetGAS()->GetShowMode());
}

// The host's polite highlight may leave surfaces out.
bool IsLeftOutByHost(QORRender& render, const VisPrimitive& primitive, QORGraphicAttributeSet& attributes) {
  using Host = HalvornToVisuFConnectTool;
  constexpr int ShownInAnyCase = 2;
  QORMetaClass* polite = nullptr;
  // The class comes from the host. Without it, or with a render of another class, nothing is left
  // out.
  if (!Host::MetaObject_QORPolitnessHighlightCullingRender(polite) ||
      !render.GetMetaObject()->IsAKindOf(polite))
    return false;
  unsigned drawType = 0;
  VisIndicesDescription* indices = nullptr;
  // The first indices decide for the whole primitive. The call hands out a reference, hence the
  // holder.
  primitive.RetrieveIndicesDescription(0, indices, drawType);
  const QORHolder<VisIndicesDescription> held(indices);
  // Both start at 0, so a host that leaves them alone has the surface left out.
  int alpha = 0, faceMode = 0;
  Host::ComputePoliteAlpha(&render, &attributes, 0, alpha);
  Host::GetPoliteFaceMode(&render, faceMode);
  // Lines stay in any case. A surface is dropped only if it would be fully transparent and its
  // face mode doesn't demand it.
  return !(drawType & VisDrawTypeMask_Lines) && alpha == 0 && faceMode != ShownInAnyCase;
}

// All that is drawn of one entry.
void PushRanges(QORRender& render, const vDrawInformation& info, int entry) {
  const auto number = static_cast<uint32_t>(entry);
  const vIndexBufferRange *ranges = nullptr, *second = nullptr;
  const unsigned count = info.GetGPMap(number, ranges, second);
  // The look is found under the number of the entry. With 2 looks in the pool, entry 2 has none
  // and isn't drawn.
  if (number >= info.GetPoolSize(DrawRecord::SGXaPool)) return;
  vImplDrawableUtils::Look look;
  look.extras = info.GetSGXaAttrib(number);
  for (unsigned i = 0; i < count; ++i) {
    // A range without a vertex assembly has nothing to draw from.
    if (info.GetVertexAssembly(ranges[i].assembly))
      vImplDrawableUtils::PushDraw(render, info, {ranges[i], 0, 0, 0}, look);
  }
  // Keeps the assembly of this entry from being current for whatever is drawn next.
  render.SetVertexAssembly(nullptr);
}

// The sphere around the box of the points, not the smallest one. For points from (0, 0, 0) to (2,
// 4, 4), half the diagonal is (1, 2, 2): the centre lies there and the radius is 3.
QOR3DBoundingSphere GetSphere(const VisPrimitive& primitive) {
  QORExtent extent;
  ForEachRun(primitive, VisDrawTypeMask_All, [&](unsigned, const float* points, int count) {
    // The size_t keeps the product from overflowing an int: 800 million points are 2.4 billion
    // floats. A point with NaN in its first coordinate is skipped, as it has no place in the
    // extent.
    for (const float* end = points + size_t{3} * count; points < end; points += 3)
      if (!std::isnan(points[0])) extent.Add(QORMathPoint(points));
  });
  const QORMathVector half = (extent.max - extent.min) / 2;
  return {QORMathPointf(extent.min + half), static_cast<float>(half.Norm())};
}

// A driver places the instances by itself; renders that make no frames meet them one by one.
void DrawEntry(QORRender& render, VisPrimitive& primitive, VisAttribute& attribute, int index) {
  VisInstanceRun instances;
  if (render.IsACullingRender() ||
      !instances.ReadFrom([&](auto... arguments) { return attribute.GetValue(arguments...); }))
    return primitive.Draw(render);

  // Measured once in the primitive's own space, then moved to each instance.
  const QOR3DBoundingSphere sphere = GetSphere(primitive);
  for (unsigned i = 0; i < instances.count; ++i) {
    QOR4x4Matrix placement;
    if (!instances.Place(i, placement)) continue;
    // A copy, because the multiplication changes the sphere in place.
    QOR3DBoundingSphere placed = sphere;
    placed *= placement;
    // Lets the render refuse a single instance by its own sphere. All instances go under the index
    // of the entry.
    if (!render.IsDrawable(*attribute.GetGAS(), &placed.GetCenter().x, placed.GetRadius(), index)) continue;
    // The result may be another render than the one asked, so both the drawing and PopMatrix have
    // to use it. With null nothing was pushed, so nothing is popped.
    QORRender* const target = render.PushMatrix(placement);
    if (!target) continue;
    primitive.Draw(*target);
    render.PopMatrix(target);
  }
}

}  // namespace

// For a render that selects by window.
void VisPrimitiveGroupRep::PlaceByAlgorithm(QORPickingSelectionRender& render) {
  using Render = QORPickingSelectionRender;
  QOR3DViewpoint* const viewpoint = render.Get3DViewpoint();
  // Tested first because a lasso is a selection render too, and would otherwise be asked about a
  // window. Its answer is inside or outside, without a border.
  if (auto* const lasso = dynamic_cast<QORPickingInsidePolygonRender*>(&render)) {
    const std::span<const float> polygon = lasso->GetPolygon();
    // The polygon is a row of x and y: 8 floats are 4 corners.
    const int count = static_cast<int>(polygon.size() / 2);
    const bool isInside = _pickingAlgorithm->IsInsidePolygon(this, viewpoint, count, polygon.data()) == 1;
    return render.SetRepPlaces(isInside ? Render::Inside : Render::Outside);
  }
  const auto position = _pickingAlgorithm->GetViewpointRelativePosition(this, viewpoint);
  // On the border the group has a part on either side, so both places are set.
  render.SetRepPlaces(position == VisPickingAlgorithm::InsideWindow    ? Render::Inside
                      : position == VisPickingAlgorithm::OutsideWindow ? Render::Outside
                                                                       : Render::Inside | Render::Outside);
}

void VisPrimitiveGroupRep::PickByAlgorithm(QORRender& render) {
  if (auto* const selection = dynamic_cast<QORPickingSelectionRender*>(&render))
    return PlaceByAlgorithm(*selection);
  // Holds because DrawShading comes here only with a picking render.
  auto& picking = static_cast<QORPickingRender&>(render);
  float x, y, dx, dy, width, height, depth = 0;
  picking.GetPickCoordinates(&x, &y, &dx, &dy);
  render.GetWidthAndHeight(width, height);
  QORMathPoint point;
  // A direction of length 1, so that a strategy that leaves the normal alone still yields a usable
  // one below.
  QORMathVectorf normal(1, 0, 0);
  int dimension = 0, id = 0;
  // The type of the point selects the form of Pick that passes on to the one in single precision.
  if (_pickingAlgorithm->Pick(this, render.Get3DViewpoint(), x, y, width, height, render.GetMMInSupportUnit(),
                              render.GetPixelRatioWH(), point, normal, depth, dimension, id) != 1)
    return;
  // Describes the hit, which AddPickPath then records, so the order matters.
  picking.SetPickPath(point, QORMathDirectionf(normal), depth, static_cast<float>(dimension), id);
  picking.AddPickPath();
}

void VisPrimitiveGroupRep::DrawShading(QORRender& render, int inside) {
  if (!OkToDraw(render, &inside)) return;
  // With a strategy the geometry isn't tested at all, not even after a miss.
  if (_pickingAlgorithm && render.GetMetaObject()->IsAKindOf(QORPickingRender::MetaObject()))
    return PickByAlgorithm(render);
  auto* const repRender = dynamic_cast<QORRepRender*>(&render);
  // Both early returns stand before this, so a filter that is switched on is also switched off at
  // the end.
  if (repRender) repRender->ActivateRayTracingFilter(RaytracingFilterOfGroups);
  // Picks go entry by entry even where there is GPU storage, because they need the index that
  // DrawEntries hands to the render.
  if (render.GetGPUStorageManager() && !render.IsAPickingRender())
    DrawCompiled(render);
  else
    DrawEntries(render);
  if (repRender) repRender->ActivateRayTracingFilter(QORRepRender::RaytracingFilterOff);
}

void VisPrimitiveGroupRep::DrawCompiled(QORRender& render) {
  for (const Entry& entry : _entries) entry.primitive->AddToGPGPU(render);
  const vDrawInformation* const info = GetDrawInformation();
  if (!info) return;
  vImplDrawableUtils::ForEachDraw(
      render, *info, 0, [&](const DrawRecord& draw, const vImplDrawableUtils::Look& look) {
        // Where faces aren't shown, skins and volumes appear as the sides of their polygons.
        const bool asPolygon = look.attributes.GetType() >= QORTypeSkin && !render.ViewMode(QORViewFaces);
        // This object and the next change the render for as long as they live. They need names,
        // and have to come before IsDrawable and PushDraw, which depend on what they set.
        const QORBodyLook::ElementType asEdges(render, QORVizEdges, asPolygon, AnyElement);
        const QORBodyLook::Polygons polygons(render, asPolygon);
        const bool isHidden = render.IsShowSpace() && look.attributes.GetShowMode();
        if (render.IsDrawable(look.attributes) && !isHidden)
          vImplDrawableUtils::PushDraw(render, *info, draw, look);
      });
}

void VisPrimitiveGroupRep::DrawEntries(QORRender& render) {
  const bool faces = render.ViewMode(QORViewFaces), edges = render.ViewMode(QORViewEdges);
  // Ends at the first index without an entry.
  for (int i = 0; const Entry* const entry = FindEntry(i); ++i) {
    const unsigned kind = entry->attribute->GetGAS()->GetType();
    // Kinds below edges go on in any view. With only faces shown, edges are skipped; with only
    // edges shown, a skin goes on and is drawn as polygons.
    if ((kind == QORTypeEdge && !edges) || (kind >= QORTypeSkin && !faces && !edges)) continue;
    // Sides of polygons stand for surfaces where only edges are shown.
    const bool asPolygon = kind >= QORTypeSkin && !faces;
    const QORBodyLook::ElementType asEdges(render, QORVizEdges, asPolygon, AnyElement);
    const QORBodyLook::Polygons polygons(render, asPolygon);
    if (IsDrawable(render, *entry->attribute, i)) DrawEntry(render, *entry->primitive, *entry->attribute, i);
  }
}

void VisPrimitiveGroupRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  // The visibility is tested first, so that the filter isn't begun for a rep that isn't shown.
  // Once begun, it has to be closed by EndFilterRepresentation below.
  if (!QORBodyLook::IsShownOnPath(*this, render, IsShowFree() || HighlightsHidden(render)) ||
      render.FilterRepresentation(*this))
    return;
  // Declared in the condition, the background look lasts until the entries are drawn and the
  // attributes are given back.
  if (const QORBackgroundLook background(render, *this); OkToDraw(render, &inside)) {
    const int inheritance = GetPathInheritance();
    render.InheritAttributes(&GetRepGAS(), inheritance);
    DrawEntriesOnPath(render, path);
    // Undoes the element type that the last entry left behind.
    render.InheritElementType(AnyElement, 1);
    // Closes what the first call opened, with the same inheritance. Zero opened nothing that needs
    // an end.
    if (inheritance) render.InheritAttributes(&GetRepGAS(), QOREndInheritance(inheritance));
  }
  render.EndFilterRepresentation(*this);
}

// Surfaces are highlighted by the sides of their polygons, unless they are drawn over everything anyway.
void VisPrimitiveGroupRep::DrawEntriesOnPath(QORRender& render, const QORRepPath& path) {
  // Indexed by kind, so it relies on the QORType values counting from 0 in this order. A further
  // kind needs its own element here.
  constexpr int typeOfKind[] = {AnyElement, QORVizEdges, QORVizSkins, QORVizVolumes};
  const bool furtive = path.GetFurtive();
  const bool outlinesSurfaces = !QORGetNoZBufferSelectionMode() && !render.IsAPickingRender();
  const bool isCompiled = render.GetGPUStorageManager() && !render.IsAPickingRender();
  const vDrawInformation* const info = isCompiled ? GetDrawInformation() : nullptr;
  // A compiled render without draw information draws nothing; it doesn't fall back to DrawEntry.
  if (isCompiled && !info) return;
  const list<int>& listed = path.GetSubElementList();
  // A path may name entries by index: the list 2, 0 draws entry 2 and then entry 0. An empty list
  // stands for the whole group.
  for (int place = 0; place < (listed.Size() ? listed.Size() : GetVisPrimitiveSize()); ++place) {
    const int i = listed.Size() ? *listed[place] : place;
    const Entry* const entry = FindEntry(i);
    // A path can name an index that the group no longer has, so it is skipped.
    if (!entry) continue;
    const unsigned kind = entry->attribute->GetGAS()->GetType();
    // A furtive highlight leaves skins and volumes out.
    if ((furtive && kind >= QORTypeSkin) || !render.IsDrawable(*entry->attribute, i)) continue;
    const bool asPolygon = kind >= QORTypeSkin && outlinesSurfaces;
    // A skin drawn by its outline counts as edges, so a render that draws edges accepts it. While
    // picking it stays QORVizSkins.
    render.InheritElementType(
        furtive && kind == QORTypeEdge ? QORVizFurtiveEdges : typeOfKind[asPolygon ? QORTypeEdge : kind], 1);
    // Lasts until the end of this round, also when the host leaves the entry out.
    const QORBodyLook::Polygons polygons(render, asPolygon);
    if (info) {
      if (IsLeftOutByHost(render, *entry->primitive, *entry->attribute->GetGAS())) continue;
      PushRanges(render, *info, i);
      entry->primitive->AddToGPGPU(render);
    } else {
      // Passes the index in the group, not the place in the path's list, so that a pick names the
      // right entry.
      DrawEntry(render, *entry->primitive, *entry->attribute, i);
    }
  }
}
