// How renders draw the primitives of a custom rep.
#include <vector>

#include "base/QORShuffle.h"
#include "composites/QORSGDrawOverride.h"
#include "culling/QORCullingDelegateRender.h"
#include "culling/QORCullingRender.h"
#include "drawables/vCustomRepGPKindVisitor.h"
#include "drawinfo/vDrawInformation.h"
#include "drawinfo/vDrawableData.h"
#include "drawinfo/vGPSetSupportVisitor.h"
#include "drawinfo/vIVertexAssembly.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORRepPath.h"
#include "mesh/QORBodyLook.h"
#include "picking/QORNearElements.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "render/QORRepRender.h"
#include "render/QORViewModeScope.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DLeafRep.h"
#include "settings/QORVisualizationSettings.h"

namespace {

using QORBodyLook::AnyElement;
using QORBodyLook::Polygons;

// The others only hide something.
constexpr int ShowingBits =
    QORViewAnyBits & ~(QORViewRepModes | QORViewWithoutWires | QORViewWithoutAxes | QORViewWithoutPoints);

QORRepRender* AsRepRender(QORRender& render) {
  return render.GetMetaObject()->IsAKindOf(QORRepRender::MetaObject()) ? static_cast<QORRepRender*>(&render)
                                                                       : nullptr;
}

// Keeps the filter on for the life of the object, so the early return of DrawShading switches it
// off as well. The end always sets it to off, not to what it was before: a second one inside the
// scope of a first would end both. Renders of another kind are left alone.
class RayTracingFilter {
 public:
  explicit RayTracingFilter(QORRender& render) : _render(AsRepRender(render)) {
    if (_render) _render->ActivateRayTracingFilter(QORRepRender::RaytracingFilterOn);
  }
  RayTracingFilter(const RayTracingFilter&) = delete;
  RayTracingFilter& operator=(const RayTracingFilter&) = delete;
  ~RayTracingFilter() {
    if (_render) _render->ActivateRayTracingFilter(QORRepRender::RaytracingFilterOff);
  }

 private:
  QORRepRender* const _render;
};

// Also makes the attributes current.
bool IsDrawable(QORRender& render, const QORGraphicAttributeSet& attributes, int index) {
  // The render is asked first, so the attributes become current even when the show mode then
  // refuses the primitive. In show space only slots without a show mode pass.
  return render.IsDrawable(attributes, index) && !(render.IsShowSpace() && attributes.GetShowMode());
}

using Kind = vCustomRepGPKindVisitor::Kind;

// The answer comes from a visit of the primitive, through a fresh visitor at each call.
Kind GetKind(const QORGraphicPrimitive& gp) {
  vCustomRepGPKindVisitor visitor;
  gp.Visit(visitor);
  return visitor.GetKind();
}
bool IsSurface(const QORGraphicPrimitive& gp) {
  return GetKind(gp) == Kind::Faces;
}

// For a primitive of another kind, such as an application's own, which may hold surfaces: the render looks
// for their outlines meanwhile. Drawn once more for that, texts would get bolder.
void DrawWithOutlines(QORRender& render, QORGraphicPrimitive& gp, bool showsSurfaces) {
  // Both modes must be set before the primitive draws, as it gets no other sign of what is wanted.
  // They hold for this one draw.
  const QORViewModeScope outlines(render, QORViewOutlines, true), faces(render, QORViewFaces, showsSurfaces);
  gp.Draw(render);
}

// Lines and surfaces, which DrawByKind leaves to the instance of the rep where it can. Whatever
// else there is gets drawn one by one.
bool HasOwnPass(const QORGraphicPrimitive& gp) {
  return gp.GetMetaObject()->IsAKindOf(QOR3DLineGP::MetaObject()) || IsSurface(gp);
}

// A highlighted primitive on a path: faces and their edges as polygons of lines, unless they are drawn over
// everything anyway. False when a furtive path leaves it out.
bool BeginOnPath(QORRender& render, unsigned type, bool furtive, bool asPolygon, bool hasPriority) {
  // Of a furtive path, skins and volumes are refused before anything is set in the render. An
  // overlay gets 2 with priority and 1 without; the remaining types are drawn as furtive edges
  // with 1.
  if (furtive) {
    if (type == QORTypeSkin || type == QORTypeVolume) return false;
    render.InheritElementType(type == QORTypeOverlay ? AnyElement : QORVizFurtiveEdges,
                              type == QORTypeOverlay && hasPriority ? 2 : 1);
    return true;
  }
  // Nothing here is undone after the primitive: each call replaces the type of the one before, and
  // DrawPath ends the last one.
  if (type == QORTypeOverlay) {
    render.InheritElementType(AnyElement, 1);
  } else if (type == QORTypeEdge || asPolygon) {
    render.InheritElementType(QORVizEdges, 1);
  } else {
    render.InheritElementType(type == QORTypeVolume ? QORVizVolumes : QORVizSkins, 1);
  }
  return true;
}

// Surrounds what is drawn with attributes of this type. A call for each primitive would cost a tenth of
// culling.
[[gnu::always_inline]] inline void DrawWithType(QORRender& render, unsigned type, bool hasPriority,
                                                bool facesAsEdges, const auto& draw) {
  // A type can't be an overlay and a skin or volume at once, so at most one of the two flags
  // holds, and a single reset at the end undoes either.
  const bool byPriority = hasPriority && type == QORTypeOverlay,
             asPolygon = facesAsEdges && (type == QORTypeSkin || type == QORTypeVolume);
  if (byPriority) render.InheritElementType(AnyElement, 2);
  if (asPolygon) render.InheritElementType(QORVizEdges, 1);
  {
    // The block ends the polygon mode before the element type is reset. With neither flag set, the
    // draw runs with no call to InheritElementType at all.
    const Polygons polygons(render, asPolygon);
    draw();
  }
  if (asPolygon || byPriority) render.InheritElementType(AnyElement, 0);
}

}  // namespace

// How the primitives get into a render during one visit: as they are, as the draws of the rep's draw
// information where the render has a storage manager, or else one by one as ranges of it.
class QOR3DCustomRep::Road {
 public:
  // Without a composite ring or a forced mode nothing is chosen: there is no draw information and
  // no priority, and Draw hands each primitive straight to the render.
  Road(QOR3DCustomRep& rep, QORRender& render) : _rep(rep), _render(render) {
    if (rep.GetCompositeRing() || Utils::IsDrawInformationForced() || Utils::IsCompiledPathForced(render))
      Choose(rep);
  }
  Road(const Road&) = delete;
  // Undoes only what Choose did. The cast holds because a priority other than 0 is kept only for a
  // render that passed the dynamic_cast there. A copy would undo it all twice, hence the deleted
  // constructor.
  ~Road() {
    if (_info) _render.SetVertexAssembly(nullptr);
    if (_priority != 0) static_cast<QORCullingRender&>(_render).SetDrawPriority(0);
  }

  // `surround` gets the attributes of each draw, and what pushes it. Planes and arrows size themselves by the
  // view, and are left to do so.
  void DrawItems(auto surround) const {
    if (!HasItems()) return;
    // The draws come from the draw information, not from the slots, so no index of a primitive is
    // known here. The caller decides by the attributes alone whether to push.
    Utils::ForEachDraw(_render, *_info, 0, [&](const DrawRecord& draw, const Utils::Look& look) {
      const vIVertexAssembly& assembly = *_info->GetVertexAssembly(draw.range.assembly);
      if (assembly.HasShaderOption(vShader_FixedSize) || assembly.HasShaderOption(vShader_Arrow)) return;
      // The looks of lines come without it. Its setter would make a solid colour clear.
      QORGraphicAttributeSet attributes = look.attributes;
      if (draw.flags & DrawRecord::Transparent)
        attributes = {attributes.GetFirstWord() | QORGraphicAttributeSet::Transparent,
                      attributes.GetSecondWord()};
      surround(attributes, [&] { Utils::PushDraw(_render, *_info, draw, look); });
    });
  }
  // Tells the loop over the slots what DrawItems has taken care of, so that it isn't drawn twice.
  // A slot with a show mode doesn't count as an item and is left to the loop, which can check it
  // by its index.
  bool IsAmongItems(const QORGPSlot& slot) const {
    return HasItems() && !slot.attributes.GetShowMode() && GetKind(*slot.gp) > 0;
  }
  void Draw(QORGraphicPrimitive& gp, int index) const {
    // Without draw information the kind isn't even asked for. The delegate is used only if it
    // accepts the kind; otherwise the primitive draws into the render as usual.
    const int kind = _info ? GetKind(gp) : 0;
    if (kind <= 0 || !_delegate->SelectGPMap(kind, _rep._count, 0)) return gp.Draw(_render);
    _delegate->SetLODFlag(0);
    // The delegate learns the index before the draw, since the primitive itself doesn't know its
    // place in the rep.
    _delegate->SetGPIndex(index);
    gp.Draw(*_delegate);
  }

  bool hasPriority = false;  // whether that of the attributes holds for what is painted over everything

 private:
  using Utils = vImplDrawableUtils;

  // Out of line: most reps go into the render as they are.
  [[gnu::noinline]] void Choose(QOR3DCustomRep& rep) {
    const auto* const data = rep.GetCompositeRing() ? QOR3DCustomRepDrawableData::Retrieve(rep) : nullptr;
    hasPriority = data && data->GetGASPrioUsageForNoneType();
    // The dynamic_cast is what makes the static casts to QORCullingRender valid, on the next line
    // and in the destructor.
    _priority = data && dynamic_cast<QORCullingRender*>(&_render) ? data->GetRepPriority() : 0;
    // Set ahead of the early returns: the priority also holds for primitives that go into the
    // render as they are.
    if (_priority != 0) static_cast<QORCullingRender&>(_render).SetDrawPriority(_priority);
    QORCullingRender* const recorder = Utils::AsRecorder(_render);
    if (!recorder || (data && !data->IsCompilable())) return;
    if (!_render.ViewMode(QORViewFaces | QORViewEdges)) return;  // it has draws for these only
    const bool isWanted = (data && data->IsCompilationForcedMode()) || Utils::IsDrawInformationForced() ||
                          Utils::IsCompiledPathForced(_render);
    // Draw information is asked for last, once all other conditions hold. If there is none, the
    // delegate stays null too, and Draw looks at the information before it touches the delegate.
    if (isWanted && Utils::DriverDrawsRanges(_render) && (_info = rep.GetDrawInformation()))
      (_delegate = recorder->GetVDrawInfoRender())->SetDrawInformation(_info);
  }
  bool HasItems() const { return _info && _render.GetGPUStorageManager(); }
  // A primitive that isn't supported counts as Nothing, whatever its kind. The qualified call is
  // needed because this method hides the free function of that name.
  static int GetKind(const QORGraphicPrimitive& gp) {
    return vGPSetSupportVisitor::Supports(gp) ? ::GetKind(gp) : Kind::Nothing;
  }

  const QOR3DCustomRep& _rep;
  QORRender& _render;
  const vDrawInformation* _info = nullptr;
  QORCullingDelegateRender* _delegate = nullptr;
  unsigned _priority = 0;
};

// Only reps in naming context 2 lose anything here. Markers are known by their meta object, planes
// and arrows by the name of their class.
bool QOR3DCustomRep::IsLeftOut(const QORRender& render, const QORGraphicPrimitive& gp) const {
  if (const_cast<QOR3DCustomRep*>(this)->GetNamingContext() != 2) return false;
  if (render.ViewMode(QORViewWithoutPoints) && gp.GetMetaObject()->IsAKindOf(QOR3DMarkerGP::MetaObject()))
    return true;
  return render.ViewMode(QORViewWithoutAxes) &&
         (gp.IsAKindOf("QOR3DFixedPlanGP") || gp.IsAKindOf("QOR3DFixedArrowGP"));
}

// Whether a clipping box takes away every primitive.
bool QOR3DCustomRep::IsClippedAway(QORRender& render) const {
  // One drawable primitive that reaches the box is enough to keep the rep. Those that aren't
  // drawable don't count, so with a box an empty rep, or one with nothing drawable, is clipped
  // away. The test also changes the current attributes.
  if (!QORHasClippingBox(render)) return false;
  for (int i = 0; i < _count; ++i) {
    const QORGPSlot& slot = Slots()[i];
    if (IsDrawable(render, slot.attributes, i) && QORReachesClippingBox(render, *slot.gp)) return false;
  }
  return true;
}

void QOR3DCustomRep::FetchContent() const {
  // An empty rep has no first slot to read. The prefetches are hints for the first 128 bytes of
  // the first primitive and change nothing.
  if (_count == 0) return;
  const char* const gp = reinterpret_cast<const char*>(Slots()[0].gp);
  __builtin_prefetch(gp);
  __builtin_prefetch(gp + 64);
}

// A wire frame has a pass of its own.
void QOR3DCustomRep::DrawShading(QORRender& render, int inside) {
  // Stays at -1 when the override has no opinion, and only then does OkToDraw decide. An override
  // that returns true has dealt with the rep; one that sets 0 stops it, and another value lets it
  // through without OkToDraw.
  int decision = -1;
  if (QORSGDrawShadingOverride(this, &render, inside, &decision)) return;
  if (decision == -1) decision = OkToDraw(render, &inside);
  if (!decision) return;
  if (!inside && IsClippedAway(render)) return;
  // Left before the road is made, which could ask for draw information that nobody would use.
  if (!render.ViewMode(ShowingBits)) return;
  // The first mode that is on wins: faces with edges give Shown, edges with outlines AsEdges,
  // outlines alone LeftOut. With none of the three, say for points only, surfaces are Shown and it
  // is up to them what they draw.
  const Surfaces surfaces = render.ViewMode(QORViewFaces)      ? Surfaces::Shown
                            : render.ViewMode(QORViewEdges)    ? Surfaces::AsEdges
                            : render.ViewMode(QORViewOutlines) ? Surfaces::LeftOut
                                                               : Surfaces::Shown;
  const Road road(*this, render);
  const RayTracingFilter filter(render);
  // Outlines go before hidden lines and are followed by the normal drawing, whereas hidden lines
  // replace it.
  if (render.ViewMode(QORViewOutlines)) {
    LookForOutlines(render);
  } else if (render.ViewMode(QORViewHiddenLines) && render.IsDrawable(QORGraphicAttributeSet())) {
    DrawByKind(render, road);
    return;
  }
  DrawGPs(render, road, surfaces);
}

// Without QORViewFaces the render only looks at the faces.
void QOR3DCustomRep::LookForOutlines(QORRender& render) {
  {
    // The block brings the faces back before the instance is added, and before DrawGPs draws what
    // is to be seen.
    const QORViewModeScope surfaces(render, QORViewFaces, false);
    for (int i = 0; i < _count; ++i) {
      // A copy, because a reference into the slots would dangle if the draw edited the rep.
      const QORGPSlot slot = Slots()[i];
      if (IsSurface(*slot.gp) && IsDrawable(render, slot.attributes, i)) slot.gp->Draw(render);
    }
  }
  if (render.IsDrawable(GetRepGAS())) render.AddInstance(this);
}

void QOR3DCustomRep::DrawGPs(QORRender& render, const Road& road, Surfaces surfaces) const {
  const bool facesAsEdges = surfaces == Surfaces::AsEdges, withOutlines = render.ViewMode(QORViewOutlines);
  // withOutlines has to be read before this scope switches the outlines off. They stay off for the
  // draws below, except where DrawWithOutlines turns them on again for a mixed primitive.
  const QORViewModeScope elements(render, QORViewOutlines, false);
  road.DrawItems([&](const QORGraphicAttributeSet& attributes, auto push) {
    if (render.IsDrawable(attributes))
      DrawWithType(render, attributes.GetType(), road.hasPriority, facesAsEdges, push);
  });
  static QORShuffle shuffle("VisShuffleCustomRepGPs");
  const auto draw = [&](int i) {
    // The number of visits is fixed at the start, so a list that got shorter meanwhile is caught
    // here.
    if (i >= _count) return;
    constexpr int Ahead = 4;
    // With 8 slots, visit 3 fetches the primitive of slot 7, and from 4 on there is nothing left
    // to fetch.
    if (i + Ahead < _count) __builtin_prefetch(Slots()[i + Ahead].gp);
    const QORGPSlot slot = Slots()[i];
    // IsDrawable comes last as it makes the attributes current: what passes is drawn with its own,
    // and what is skipped for another reason doesn't disturb them.
    if (road.IsAmongItems(slot) || IsLeftOut(render, *slot.gp) ||
        (surfaces == Surfaces::LeftOut && IsSurface(*slot.gp)) || !IsDrawable(render, slot.attributes, i))
      return;
    DrawWithType(render, slot.attributes.GetType(), road.hasPriority, facesAsEdges, [&] {
      if (withOutlines && GetKind(*slot.gp) == Kind::Mixed)
        DrawWithOutlines(render, *slot.gp, surfaces != Surfaces::LeftOut);
      else
        road.Draw(*slot.gp, i);
    });
  };
  if (_count == 1 || !render.IsAPickingRender() || shuffle.IsOn()) return shuffle.Visit(_count, draw);
  // A pick among several primitives visits only the indices that From returns, in rising order,
  // until one reaches the count. A shuffle turns this off, since it sets an order of its own.
  const QORNearElements near(render, static_cast<const QORRep*>(this), _count,
                             [this](int i) { return QORNearElements::Element(*Slots()[i].gp); });
  for (int i = near.From(0); i < _count; i = near.From(i + 1)) draw(i);
}

// For a search of hidden lines: symbols are drawn as they are, shapes go as one instance.
void QOR3DCustomRep::DrawByKind(QORRender& render, const Road& road) {
  // Sorted first and drawn after, because whether plain is needed is known only once all slots
  // have been seen.
  std::vector<int> others, plain;
  bool hasShapes = false;
  for (int i = 0; i < _count; ++i) {
    const QORGPSlot& slot = Slots()[i];
    if (!HasOwnPass(*slot.gp)) {
      if (!IsLeftOut(render, *slot.gp)) others.push_back(i);
    } else if (slot.attributes.GetType() == QORTypeOverlay && !QORGetAllZBufferElementMode()) {
      // Lines and faces painted over everything don't ask for an instance, unless the mode for all
      // elements puts them in the depth buffer too.
      plain.push_back(i);
    } else {
      hasShapes = true;
    }
  }
  const auto draw = [&](const std::vector<int>& indices) {
    for (const int i : indices) {
      const QORGPSlot slot = Slots()[i];
      // In show space the index and the show mode count; elsewhere the render judges by the
      // attributes alone.
      const bool drawable =
          render.IsShowSpace() ? IsDrawable(render, slot.attributes, i) : render.IsDrawable(slot.attributes);
      if (drawable)
        DrawWithType(render, slot.attributes.GetType(), road.hasPriority, false,
                     [&] { road.Draw(*slot.gp, i); });
    }
  };
  draw(others);
  // The instance stands for the whole rep, so a single shape is enough to add it. Only without one
  // are the overlay lines and faces drawn by themselves.
  if (hasShapes) {
    render.AddInstance(this);
  } else {
    draw(plain);
  }
}

void QOR3DCustomRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  if (IsFiltered() || QORSGDrawPathOverride(this, &render, inside, path) ||
      !QORBodyLook::IsShownOnPath(*this, render, IsShowFree() || HighlightsHidden(render)))
    return;
  void* context = nullptr;
  // Whatever of these tests fails, the representation has been begun and must be ended with the
  // same context. The returns above come before that and need no end.
  if (render.DrawRepresentation(*this, inside, context) && OkToDraw(render, &inside) &&
      !IsClippedAway(render)) {
    const int inheritance = GetPathInheritance();
    render.InheritAttributes(&GetRepGAS(), inheritance);
    DrawContentOnPath(render, path);
    // Ends the element type that the last primitive on the path left in the render, before the
    // inherited attributes go.
    render.InheritElementType(AnyElement, 1);
    if (inheritance) render.InheritAttributes(&GetRepGAS(), QOREndInheritance(inheritance));
  }
  render.EndDrawRepresentation(*this, context);
}

void QOR3DCustomRep::DrawContentOnPath(QORRender& render, const QORRepPath& path) {
  // The road is a temporary that lives until the call returns, so its priority and vertex assembly
  // are gone before DrawPath ends the inheritance.
  DrawGPsOnPath(render, Road(*this, render), path);
}

void QOR3DCustomRep::DrawGPsOnPath(QORRender& render, const Road& road, const QORRepPath& path) const {
  static QORShuffle shuffle("VisShuffleCustomRepGPs");
  const bool overAll = QORGetNoZBufferSelectionMode(), vetoed = render.GetPolygonMode();
  const bool furtive = path.GetFurtive();
  const list<int>& subElements = path.GetSubElementList();
  const bool listed = subElements.Size() != 0;
  // Surfaces come once for their outlines, and once for their polygons.
  const bool isWireFrame =
      render.ViewMode(QORViewOutlines) && render.ViewMode(QORViewEdges) && !render.ViewMode(QORViewFaces);
  const auto surround = [&](unsigned type, auto draw) {
    // Neither furtive paths nor selection over everything use polygons. Where the render vetoes
    // them, volumes never do, and skins only if the path lists no sub-elements.
    const bool asPolygon =
        !furtive && !overAll &&
        ((type == QORTypeVolume && !vetoed) || (type == QORTypeSkin && !(vetoed && listed)));
    if (!BeginOnPath(render, type, furtive, asPolygon, road.hasPriority)) return;
    const Polygons polygons(render, asPolygon);
    draw();
  };
  shuffle.Visit(listed ? subElements.Size() : _count, [&](int place) {
    // A path without a list means all primitives. Listed numbers come from outside and may lie
    // beyond the slots, in which case they are skipped.
    const int i = listed ? *subElements[place] : place;
    if (i < 0 || i >= _count) return;
    const QORGPSlot slot = Slots()[i];
    // Asks the render itself: unlike in shading, a show mode doesn't keep a primitive off a path
    // in show space.
    if (!render.IsDrawable(slot.attributes, i) || IsLeftOut(render, *slot.gp)) return;
    surround(slot.attributes.GetType(), [&] {
      if (isWireFrame && GetKind(*slot.gp) == Kind::Mixed) return DrawWithOutlines(render, *slot.gp, true);
      road.Draw(*slot.gp, i);
      if (!isWireFrame || !IsSurface(*slot.gp)) return;
      // The first draw was for the outlines. This one, with them off, gives the polygons of the
      // same surface.
      const QORViewModeScope outlines(render, QORViewOutlines, false);
      road.Draw(*slot.gp, i);
    });
  });
}
