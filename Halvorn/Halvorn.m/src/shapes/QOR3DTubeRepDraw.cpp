// How renders draw cylinders and pipes.
#include "System/QORHolder.h"
#include "composites/QORSGDrawOverride.h"
#include "culling/QORCullingDelegateRender.h"
#include "culling/QORCullingRender.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORRepPath.h"
#include "graph/sVolatilGP.h"
#include "mesh/QORBodyLook.h"
#include "picking/QORPickingContactRender.h"
#include "picking/QORPickingNeighbourhoodRender.h"
#include "primitives/QOR3DLineGP.h"
#include "render/QORViewModeScope.h"
#include "reps/QOR3DLeafRep.h"
#include "settings/QORVisualizationSettings.h"
#include "shapes/QOR3DTubeRep.h"
#include "shapes/QORShapeDrawing.h"
#include "silhouettes/QOROutlineBuilder.h"

using namespace QORShapeDrawing;
using QORBodyLook::ElementType;
using Attributes = QORGraphicAttributeSet;
using Utils = vImplDrawableUtils;

namespace {

// The attributes come by value, so the look that the caller holds keeps its own type.
Attributes WithType(Attributes attributes, QORAttributeType type) {
  attributes.SetType(type);
  return attributes;
}

}  // namespace

// One visit of a render. With draw information and a place on the GPU the render gets lists of draws; with
// draw information alone its delegate finds the ranges of each primitive; else it gets the primitives.
class QOR3DTubeRep::Painter {
 public:
  Painter(QOR3DTubeRep& rep, QORRender& render);
  Painter(const Painter&) = delete;
  // The delegate is borrowed from the culling render. Its vertex assembly is taken away here, in
  // the destructor, so that this happens however the visit ends, also after an early return.
  ~Painter() {
    if (_delegate) _delegate->SetVertexAssembly(nullptr);
  }

  bool PushesLists() const { return _info && _render.GetGPUStorageManager(); }
  void PushShadedLists() const;
  bool IsClippedAway() const;
  void DrawShading() const;
  void DrawPath(bool furtive) const;

 private:
  bool Shows(int viewMode) const { return _render.ViewMode(viewMode) != 0; }
  // Whether lines stand for the faces, and take their colour.
  bool ShowsOnlyLines() const {
    return Shows(QORViewHiddenLines | QORViewMonochromeFaces) || !Shows(QORViewFaces);
  }
  bool HighlightsFaces(bool furtive) const {
    return QORBodyLook::HighlightedFaces(_render, true).areShown && !Shows(QORViewHiddenLines) && !furtive;
  }
  Attributes GetLineLook() const;
  int FindLevel() const;
  bool IsClickedAsLine() const;
  bool IsSnappedToAsPipe() const;
  bool IsCenterLine(int level) const { return level == _rep._levelCount - 1; }

  void DrawRange(QORGraphicPrimitive& gp, unsigned index, bool isLevel) const;
  void DrawEndCircles(const Attributes& look, bool withHidden) const;
  // Runs the action in the look, and once more for what faces hide.
  void DrawSeenAndHidden(const Attributes& look, bool withHidden, auto&& action) const;
  void DrawOutlines(const Attributes& look, bool withHidden, bool withInstance) const;
  void DrawSilhouette(const Attributes& look, bool furtive) const;
  void DrawLevel(int level, const Attributes& look) const;
  void FilterRayTracing(QORRepRender::ERaytracingFilterMode mode) const {
    if (_repRender) _repRender->ActivateRayTracingFilter(mode);
  }

  QOR3DTubeRep& _rep;
  QORRender& _render;
  QORRepRender* const _repRender;
  const Attributes _look;  // of its elements
  vDrawInformation* _info = nullptr;
  // Null whenever the draw information is. Calls on it choose the range before the primitive is
  // drawn.
  QORCullingDelegateRender* _delegate = nullptr;
};

// Each step needs the one before: ranges need the render engine and a driver that can draw them,
// the recorder then gives the delegate, and the delegate must know the draw information before
// ranges are asked of it. For a render that is no such recorder both pointers stay null, and the
// visit draws plain primitives.
QOR3DTubeRep::Painter::Painter(QOR3DTubeRep& rep, QORRender& render)
    : _rep(rep),
      _render(render),
      _repRender(render.GetMetaObject()->IsAKindOf(QORRepRender::MetaObject())
                     ? static_cast<QORRepRender*>(&render)
                     : nullptr),
      _look(QORBodyLook::WithoutHighlights(rep.GetRepGAS())) {
  const bool drawsRanges = UsesRenderEngine() && Utils::DriverDrawsRanges(render);
  const QORCullingRender* const culling = drawsRanges ? Utils::AsRecorder(render) : nullptr;
  if (!culling) return;
  _info = rep.GetDrawInformation();
  _delegate = _info ? culling->GetVDrawInfoRender() : nullptr;
  if (_delegate) _delegate->SetDrawInformation(_info);
}

// Three cases: a view where lines stand for the faces keeps the rep's own look with the edge type;
// one with faces and also edges or outlines gets the plain outline look; one with faces alone gets
// default attributes, as it asks for no lines.
Attributes QOR3DTubeRep::Painter::GetLineLook() const {
  if (ShowsOnlyLines()) return WithType(_look, QORTypeEdge);
  return Shows(QORViewEdges | QORViewOutlines) ? QORBodyLook::AsPlainOutline({}) : Attributes();
}

// Picks meet the finest level, which may be thinner than a pixel where frames show the line. Whatever a ball
// touches is the same in each view.
bool QOR3DTubeRep::Painter::IsClickedAsLine() const {
  if (!_render.IsAPickingRender() || _rep._levelCount == 1 ||
      _render.IsAKindOf(QORPickingContactRender::ClassName()))
    return false;
  // The call names the base class to get past an override in the picking render: wanted is the
  // level that the general rule gives, not the one that picks use.
  return IsCenterLine(
      _render.QORRender::Get3DLODNumber(_rep.GetBoundingElement(), _rep._levelCount, _rep._sags));
}

// A cursor that snaps finds thin pipes by their distance. It would prefer a line to pipes that are nearer.
bool QOR3DTubeRep::Painter::IsSnappedToAsPipe() const {
  // IsClickedAsLine is false for a single level, and it is tested first, so the index is not below
  // 0. With five levels it is 3, the coarsest that still has sides.
  return IsClickedAsLine() && _rep._levels[_rep._levelCount - 2] &&
         _render.IsAKindOf(QORPickingNeighbourhoodRender::ClassName());
}

int QOR3DTubeRep::Painter::FindLevel() const {
  if (IsSnappedToAsPipe()) return _rep._levelCount - 2;
  const int level = _render.Get3DLODNumber(_rep.GetBoundingElement(), _rep._levelCount, _rep._sags);
  // At least one level must exist: with none the upper bound would be -1, and std::clamp needs its
  // bounds in order.
  return std::clamp(level, 0, _rep._levelCount - 1);
}

// The index counts within the map that the caller selected on the delegate just before. Without a
// delegate index and flag are ignored, and the primitive goes to the render.
void QOR3DTubeRep::Painter::DrawRange(QORGraphicPrimitive& gp, unsigned index, bool isLevel) const {
  if (!_delegate) return gp.Draw(_render);
  _delegate->SetGPIndex(index);
  _delegate->SetLODFlag(isLevel);
  gp.Draw(*_delegate);
}

void QOR3DTubeRep::Painter::DrawSeenAndHidden(const Attributes& look, bool withHidden, auto&& action) const {
  if (!_render.IsDrawable(look)) return;
  action();
  if (!withHidden || !Shows(QORViewHiddenEdges)) return;
  const ElementType hidden(_render, QORVizHiddenEdges);
  _render.SetCurrentAttribute(QORBodyLook::AsHidden({look}).attributes);
  action();
}

void QOR3DTubeRep::Painter::DrawEndCircles(const Attributes& look, bool withHidden) const {
  const int level = FindLevel();
  // The centre line has no circles, and a cursor that snaps to a pipe by its distance gets none
  // either.
  if (IsCenterLine(level) || IsSnappedToAsPipe() || !_rep._levels[level]) return;
  std::vector<float> points[2];
  _rep.GetEndCircles(*_rep._levels[level], points[0], points[1]);
  if (points[0].empty()) return;
  if (_delegate) _delegate->SelectGPMap(vDrawableSemantic::kLine, 2, 0);
  // Outlines without faces would keep a draw from being seen.
  const QORViewModeScope outlines(_render, QORViewOutlines, Shows(QORViewOutlines) && Shows(QORViewFaces));
  DrawSeenAndHidden(look, withHidden, [&] {
    for (unsigned i = 0; i < 2; ++i) {
      // The points are in a local vector, so the line copies them. Three floats make a point: 48
      // floats give a circle of 16. The index picks the circle's range in the map of two lines.
      const QORHolder<QOR3DLineGP> circle(new QOR3DLineGP(
          points[i].data(), static_cast<int>(points[i].size() / 3), QORCopyPoints, QORLineClosed));
      if (circle) DrawRange(*circle, i, false);
    }
  });
}

// They are found on the finest level.
void QOR3DTubeRep::Painter::DrawOutlines(const Attributes& look, bool withHidden, bool withInstance) const {
  if (!Shows(QORViewOutlines) || !_rep._levels[0]) return;
  // Faces are off while level 0 is drawn, so that this yields outlines and not a second set of
  // faces.
  const QORViewModeScope faces(_render, QORViewFaces, false);
  DrawSeenAndHidden(look, withHidden, [&] {
    _rep._levels[0]->Draw(_render);
    // This may run twice, for what is seen and for what is hidden; QORHLRCullingRender takes the
    // rep just once a visit.
    if (withInstance) _render.AddInstance(&_rep);
  });
}

// Shows a highlighted shape, which has no edges along its side, where outlines don't.
void QOR3DTubeRep::Painter::DrawSilhouette(const Attributes& look, bool furtive) const {
  if (Shows(QORViewOutlines) || !(Shows(QORViewEdges) || furtive || !QORGetNoZBufferSelectionMode())) return;
  const QOR3DViewpoint* const viewpoint = _render.Get3DViewpoint();
  QOROutlineBuilder* const builder = viewpoint ? _rep.GetOutlineBuilder() : nullptr;
  if (!builder || !_render.IsDrawable(look)) return;
  // The builder stays with the rep between visits. So the view is set anew before the outlines are
  // computed, and they are cleared after drawing, as they hold for this view alone.
  builder->SetView(_render, *viewpoint);
  builder->ComputeOutlines();
  builder->DrawOutlines(_render);
  builder->ClearOutlines();
}

void QOR3DTubeRep::Painter::DrawLevel(int level, const Attributes& look) const {
  QORGraphicPrimitive* const gp = _rep._levels[level];
  if (!gp || !_render.IsDrawable(IsCenterLine(level) ? WithType(look, QORTypeEdge) : look)) return;
  if (IsCenterLine(level)) return gp->Draw(_render);
  if (_delegate) _delegate->SelectGPMap(vDrawableSemantic::kFace, 1, _rep._levelCount - 2);
  // With five levels the map has one full primitive and three further levels. Level 0 gives index
  // 0 without the flag, level 1 index 0 with it, and level 3 index 2 with it.
  DrawRange(*gp, std::max(level - 1, 0), level > 0);
}

bool QOR3DTubeRep::Painter::IsClippedAway() const {
  if (!QORHasClippingBox(_render)) return false;
  QORGraphicPrimitive* const gp = _rep._levels[FindLevel()];
  // An empty level counts as clipped away, for there is nothing to draw.
  return !gp || !gp->DetailCulling(&_render);
}

void QOR3DTubeRep::Painter::DrawShading() const {
  FilterRayTracing(QORRepRender::RaytracingFilterOn);
  // The value is 1 for as long as this visit makes circles that live for one draw. Both this and
  // the filter are set back at the end, so a return in between would leave them on.
  sVolatilGP.store(1, std::memory_order_relaxed);
  const Attributes lines = GetLineLook();
  if (Shows(QORViewEdges)) DrawEndCircles(lines, true);
  DrawOutlines(lines, true, false);
  if (Shows(QORViewHiddenLines | QORViewOutlines))
    DrawSeenAndHidden(lines, Shows(QORViewOutlines), [this] { _render.AddInstance(&_rep); });
  if (Shows(QORViewFaces)) {
    const QORViewModeScope outlines(_render, QORViewOutlines, false);
    DrawLevel(FindLevel(), WithType(_look, QORTypeVolume));
    // Where frames show the line, a pick meets the line beside the pipe, except when the cursor
    // snaps to pipes by distance.
    if (IsClickedAsLine() && !IsSnappedToAsPipe()) DrawLevel(_rep._levelCount - 1, _look);
  }
  FilterRayTracing(QORRepRender::RaytracingFilterOff);
  sVolatilGP.store(0, std::memory_order_relaxed);
}

void QOR3DTubeRep::Painter::DrawPath(bool furtive) const {
  const int type = furtive ? QORVizFurtiveEdges : QORVizEdges;
  Attributes lines = WithType(_look, QORTypeEdge);
  if (Shows(QORViewEdges | QORViewOutlines))
    lines = ShowsOnlyLines() ? _look : QORBodyLook::AsPlainOutline(lines);
  QORBodyLook::MarkByEdges mark(_render, _rep.GetBoundingElement(), !furtive && !HighlightsFaces(furtive),
                                QORVizEdges);
  _render.InheritElementType(type, 1);
  DrawSilhouette(lines, furtive);
  if (Shows(QORViewEdges) || furtive || !QORGetNoZBufferSelectionMode()) DrawEndCircles(lines, !furtive);
  _render.InheritElementType(type, 1);
  DrawOutlines(lines, !furtive, true);
  mark.StandIn([this] {
    const QORViewModeScope outlines(_render, QORViewOutlines, false);
    const int level = FindLevel();
    if (Shows(QORViewFaces) && !IsCenterLine(level)) DrawLevel(level, _look);
  });
  if (HighlightsFaces(furtive)) {
    // Highlighted faces are drawn even in a view without faces, so that mode is switched on for
    // this block.
    const QORViewModeScope outlines(_render, QORViewOutlines, false), faces(_render, QORViewFaces, true);
    const int level = FindLevel();
    if (!IsCenterLine(level)) _render.InheritElementType(QORVizVolumes, 1);
    DrawLevel(level, _look);
  }
}

void QOR3DTubeRep::Painter::PushShadedLists() const {
  // The sag that the render allows here goes to ForEachDraw in place of a call to FindLevel.
  const float sag = _render.Get3DModelSag(_rep.GetBoundingElement());
  Utils::ForEachDraw(_render, *_info, sag, [this](const DrawRecord& draw, const Utils::Look& look) {
    const ElementType hidden(_render, QORVizHiddenEdges, draw.flags & DrawRecord::HiddenEdges);
    if (_render.IsDrawable(look.attributes)) Utils::PushDraw(_render, *_info, draw, look);
  });
  DrawOutlines(GetLineLook(), true, true);
  FilterRayTracing(QORRepRender::RaytracingFilterOn);
}

void QOR3DTubeRep::DrawShading(QORRender& render, int inside) {
  int decision = -1;
  // An override that returns true has done the drawing. One that returns false may still have
  // settled whether to draw: -1 means that it left this open, and then OkToDraw is asked.
  if (UsesRenderEngine() && QORSGDrawShadingOverride(this, &render, inside, &decision)) return;
  if (IsDegenerateFor(render) || !(decision == -1 ? OkToDraw(render, &inside) : decision)) return;
  const Painter painter(*this, render);
  // OkToDraw got the address of this value, so it is read after that call. A shape known to be
  // inside needs no test against the clipping box.
  if (!inside && painter.IsClippedAway()) return;
  painter.PushesLists() ? painter.PushShadedLists() : painter.DrawShading();
}

void QOR3DTubeRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  if (UsesRenderEngine() && QORSGDrawPathOverride(this, &render, inside, path)) return;
  const bool alsoWhenHidden = IsShowFree() || (UsesRenderEngine() && HighlightsHidden(render));
  if (IsDegenerateFor(render) || !QORBodyLook::IsShownOnPath(*this, render, alsoWhenHidden)) return;
  void* context = nullptr;
  if (render.DrawRepresentation(*this, inside, context)) {
    // The painter goes at the end of this block, before EndDrawRepresentation, which gets the same
    // context and runs even when DrawRepresentation refused.
    const Painter painter(*this, render);
    if (!painter.IsClippedAway()) painter.DrawPath(path.GetFurtive());
    // Takes back the element types that the path imposed, so that they don't reach the next rep.
    render.InheritElementType(QORBodyLook::AnyElement, 1);
  }
  render.EndDrawRepresentation(*this, context);
}
