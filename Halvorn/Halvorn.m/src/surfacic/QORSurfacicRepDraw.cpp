// How renders draw a surfacic rep.
#include <algorithm>
#include <mutex>

#include "composites/QORSGDrawOverride.h"
#include "culling/QORCullingDelegateRender.h"
#include "culling/QORLightSourceRender.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORRepPath.h"
#include "mesh/QORBodyLook.h"
#include "mesh/QORBodyOutline.h"
#include "mesh/QORBodyReplay.h"
#include "mesh/QORVizVertexBuffer.h"
#include "picking/QORNearElements.h"
#include "primitives/QOR3DFaceGP.h"
#include "render/QORViewModeScope.h"
#include "reps/QOR3DLeafRep.h"
#include "settings/QORVisualizationSettings.h"
#include "strategies/vBodySemantic.h"
#include "surfacic/QORSurfacicRepExtras.h"

using namespace QORBodyLook;

// One visit of a render. Each primitive is announced with its number, by which picks and paths know it.
class QORSurfacicRep::Painter : private QORBodyElements {
 public:
  Painter(QORSurfacicRep& rep, QORRender& render);
  // A copy would clear the vertex assembly of the render in its destructor while the first painter
  // may still be drawing.
  Painter(const Painter&) = delete;
  ~Painter();

  bool IsClippedAway() const;
  void DrawAll() const;
  void DrawWholeOnPath(bool furtive) const;
  void DrawOneOnPath(int number, bool furtive) const;

 private:
  // A list of primitives, and the number of its first one.
  struct Numbered {
    QORGeomGPSet& set;
    QORVizGeomType type;
    int first;
  };

  // Edges and typed elements, as far as they are not empty.
  void ForEachSet(auto&& action) const {
    // The faces come first in the numbering, so the first list after them starts at their count.
    // With 6 faces and 4 edges the edges start at 6 and the next list at 10.
    int first = _rep._faces->GetSize();
    for (QORGeomGPSet* set = _rep._edges.get(); set; first += set->GetSize(), set = _rep.GetSetAfter(*set)) {
      // Empty lists and those from volumes on are passed over, but the loop header still adds
      // their size. The lists after them keep the numbers that Locate and paths use.
      if (set->GetSize() == 0 || set->GetType() >= QORVolumeElement) continue;
      action(Numbered{
          *set, set == _rep._edges.get() ? QORVizEdge : static_cast<QORVizGeomType>(set->GetType()), first});
    }
  }
  bool HasEdges() const;
  // Null unless the render takes it in place of the primitives.
  const vDrawInformation* FindDrawInformation() const;

  // What this primitive of a list is drawn into.
  QORRender& GetTarget(QORVizGeomType type, int index, bool isLevel = false) const;

  // Merged forms stand for many primitives at once and carry no single numbers, so a pick must go
  // through the originals.
  bool TakesMerged() const {
    return _rep._extras && _render.IsACullingRender() && !_render.IsAPickingRender();
  }
  int FindLevel() const;
  void DrawFaces() const;
  void DrawFullFaces() const;
  void DrawWithMaterial(QOR3DFaceGP& face, int index) const;
  void DrawSet(const Numbered& list, auto&& getLook) const;
  EdgeLook GetLookOfEdge(const Attributes* attributes, QORVizGeomType type) const;
  void DrawLines(const Numbered& list) const;
  void DrawEdges(bool withHidden) const;
  void DrawWireEdges() const;
  void DrawIsos() const;
  void DrawPlain(const Numbered& list) const;
  void DrawPoints() const;
  void DrawOther() const;
  // Callers test this twice: to draw the outlines, and then to switch the outline mode off for
  // what follows.
  bool DrawsOutlines() const {
    return _render.ViewMode(QORViewOutlines) && _render.IsAOutlineCullingRender();
  }
  void DrawOutlines() const;

  // Faces and plain edges lie outside the typed elements and need branches of their own. For the
  // rest the two enumerations are converted by value, so their values must agree there.
  QORGeomGPSet* FindSet(QORVizGeomType type) const {
    return type == QORVizFace   ? _rep._faces.get()
           : type == QORVizEdge ? _rep._edges.get()
                                : _rep.FindSet(static_cast<QORGeomType>(type));
  }
  bool HasElements(QORVizGeomType type) const override {
    const QORGeomGPSet* const set = FindSet(type);
    return set && set->GetSize() != 0;
  }
  // Place has index 0 here, so a list with separate attributes is represented by its first
  // primitive. The test for elements comes first because an empty list has no such primitive.
  const Attributes* FindLook(QORVizGeomType type) const override {
    return HasElements(type) ? Place{FindSet(type)}.FindAttributes() : nullptr;
  }
  const Attributes* FindDominantLook() const override { return _rep.DominantAttribute(); }

  // The end of the last list that ForEachSet visits, or the face count when it visits none. With 6
  // faces, 4 edges and 2 points the answer goes from 6 to 10 to 12.
  int CountElements() const {
    int count = _rep._faces->GetSize();
    ForEachSet([&](const Numbered& list) { count = list.first + list.set.GetSize(); });
    return count;
  }

  // The order of these members matters: _near is built with CountElements, which already reads the
  // rep through this reference.
  QORSurfacicRep& _rep;
  QORRender& _render;
  const QORNearElements _near;
  // Makes ranges of primitives, where the rep has draw information and the render no storage manager.
  QORCullingDelegateRender* _delegate = nullptr;
};

namespace {

QORGraphicAttributeSet OrDefault(const QORGraphicAttributeSet* attributes) {
  return attributes ? *attributes : QORGraphicAttributeSet();
}

// Attributes change only in the debug mode of the light scene graph, where the mark also tells
// whether the face has normals. Otherwise the primitive is not even asked for.
QORGraphicAttributeSet MarkFace(const QORGraphicAttributeSet& attributes, const QOR3DFaceGP& face) {
  int owned;
  const QORViz3DFace* const indices =
      QORVisBaseEnv::IsDebugLightSceneGraph() ? face.GetVizPrimitive(owned) : nullptr;
  return indices ? Mark(attributes, QORVizFace, indices->GetNormalReadOnly() != nullptr) : attributes;
}

}  // namespace

bool QORSurfacicRep::Painter::HasEdges() const {
  bool hasEdges = false;
  ForEachSet([&](const Numbered& list) { hasEdges |= IsEdgeType(list.type); });
  return hasEdges;
}

// Whether a clipping box takes away every primitive.
bool QORSurfacicRep::Painter::IsClippedAway() const {
  if (!QORHasClippingBox(_render)) return false;
  // A missing list counts as empty and a null entry is passed over. The first primitive that
  // reaches into the box settles the answer.
  const auto reachesIn = [this](const QORGeomGPSet* set) {
    for (int i = set ? set->GetSize() : 0; i-- > 0;) {
      if (set->GetGP(i) && QORReachesClippingBox(_render, *set->GetGP(i))) return true;
    }
    return false;
  };
  // This walks the lists through GetSetAfter and not ForEachSet, so volumes count here as well.
  for (const QORGeomGPSet* set = _rep._faces.get(); set; set = _rep.GetSetAfter(*set)) {
    if (reachesIn(set)) return false;
  }
  // Levels are consulted only when there are no faces, since otherwise the faces have already
  // answered for the shape. A rep with neither, and with no other primitive in the box, counts as
  // clipped away.
  return _rep.GeomNumberOfFaces() != 0 || !reachesIn(_rep.FindLevels());
}

const vDrawInformation* QORSurfacicRep::Painter::FindDrawInformation() const {
  return QORBodyReplay::IsWanted(_render) ? _rep.GetDrawInformation() : nullptr;
}

// Only a pick counts the elements for _near; other renders pass 0. The callback turns a number
// back into its primitive through Locate, and answers an empty element where there is none.
QORSurfacicRep::Painter::Painter(QORSurfacicRep& rep, QORRender& render)
    : _rep(rep),
      _render(render),
      _near(render, static_cast<QORRep*>(&rep), render.IsAPickingRender() ? CountElements() : 0, [&](int i) {
        const QORGraphicPrimitive* const gp = rep.Locate(i).GetGP();
        return gp ? QORNearElements::Element(*gp) : QORNearElements::Element();
      }) {
  QORCullingRender* const recorder = rep.GetCompositeRing() && !render.GetGPUStorageManager()
                                         ? vImplDrawableUtils::AsRecorder(render)
                                         : nullptr;
  // The delegate is set only when there is draw information to give it. While it stays null,
  // GetTarget answers the render itself.
  if (const vDrawInformation* const info =
          recorder ? vImplDrawableUtils::GetRepDrawInformation(rep, 0) : nullptr)
    (_delegate = recorder->GetVDrawInfoRender())->SetDrawInformation(info);
}

QORSurfacicRep::Painter::~Painter() {
  // Only a painter that used the delegate resets the vertex assembly, so that nothing drawn after
  // this visit uses what the delegate left on the render.
  if (_delegate) _render.SetVertexAssembly(nullptr);
}

// The delegate is shared by all primitives of the visit and is set anew for each one. The
// primitive must therefore be drawn into the result before the next call.
QORRender& QORSurfacicRep::Painter::GetTarget(QORVizGeomType type, int index, bool isLevel) const {
  if (!_delegate || type == QORVizOtherGeom) return _render;
  // The maps are asked for by count, not by index. Index 4 needs 5 entries: a face passes 5 and 0,
  // a level passes 1 and 5.
  const unsigned needed = index + 1;
  _delegate->PrepareGPMaps(SurfacicSemanticToDrawSemantic(VBRepGeomTypeToSemantic(type)),
                           isLevel ? 1 : needed, isLevel ? needed : 0);
  _delegate->SetLODFlag(isLevel);
  _delegate->SetGPIndex(index);
  return *_delegate;
}

void QORSurfacicRep::Painter::DrawAll() const {
  if (!_render.ViewMode(QORViewAnyBits)) return;
  // Outlines come before the replay of draw information, because the replay ends the method.
  if (DrawsOutlines()) DrawOutlines();
  if (const vDrawInformation* const info = FindDrawInformation())
    return QORBodyReplay(_render, _rep, *info).Draw();
  // Outlines that have just been drawn are switched off for the rest. If the mode is on but this
  // render does not cull outlines, it stays on, and DrawFaces still passes the faces to it.
  const QORViewModeScope rest(_render, QORViewOutlines,
                              !DrawsOutlines() && _render.ViewMode(QORViewOutlines));
  DrawFaces();
  DrawEdges(true);
  // A pick gets the points before the wires and no isos, which have no number to report. Other
  // renders get the points last, after the lines.
  if (_render.IsAPickingRender()) {
    DrawPoints();
    DrawWireEdges();
  } else {
    DrawWireEdges();
    DrawIsos();
    DrawPoints();
  }
  DrawOther();
}

// Faces.

// 0 for the faces themselves, which a pick always gets: a level has no number.
int QORSurfacicRep::Painter::FindLevel() const {
  // Without faces the finest shape is level 1, since 0 would mean an empty list of faces. A pick
  // then gets a level as well.
  const int count = _rep.NumberOfLODs(), finest = _rep.GeomNumberOfFaces() != 0 ? 0 : 1;
  if (count == 0 || (_render.IsAPickingRender() && finest == 0)) return 0;
  // One buffer per thread avoids an allocation for each body and keeps renders on several threads
  // apart.
  thread_local std::vector<float> sags;
  // The sag of the faces goes first, so that the position in the list equals the level number. Two
  // levels give three sags and answers from 0 to 2.
  sags.assign(1, _rep.GeomSag());
  sags.insert(sags.end(), _rep._extras->sags.begin(), _rep._extras->sags.end());
  // The clamp keeps the answer among the shapes that exist. With two levels and no faces, an
  // answer of 0 becomes 1.
  return std::clamp(_render.Get3DLODNumber(_rep.GetBoundingElement(), count + 1, sags.data()), finest, count);
}

void QORSurfacicRep::Painter::DrawFaces() const {
  // When edges are wanted but faces are not, a body without any edges would not show at all. Its
  // faces are then drawn as wires.
  const bool asWires = !_render.ViewMode(QORViewFaces) && _render.ViewMode(QORViewEdges) && !HasEdges();
  if (!_render.ViewMode(QORViewFaces | QORViewOutlines) && !asWires) return;
  const ElementType type(_render, QORVizEdges, asWires, AnyElement);
  const Polygons polygons(_render, asWires);
  const int level = FindLevel();
  if (level == 0) return DrawFullFaces();
  // Level numbers start at 1 but the list of levels at 0, so level 2 is entry 1, for the face as
  // for its attributes.
  QOR3DFaceGP& face = *_rep.LODFace(level - 1);
  if (_render.IsDrawable(MarkFace(OrDefault(_rep.FindLevels()->GetGAS(level - 1)), face)))
    face.Draw(GetTarget(QORVizFace, level - 1, true));
}

void QORSurfacicRep::Painter::DrawFullFaces() const {
  // The cast and the qualified calls below bypass virtual dispatch in this loop over all faces.
  // They hold only as long as _faces is created as a QORGeomGPSetPerGAS.
  const auto& faces = static_cast<const QORGeomGPSetPerGAS&>(*_rep._faces);
  const int count = faces.GetSize();
  const auto getOwnLook = [&](int i) { return OrDefault(faces.QORGeomGPSetPerGAS::GetGAS(i)); };
  SolidFaces solid(_render, _rep.GetRepGAS(), count, getOwnLook);
  // Merged faces replace the whole loop, and are announced without numbers. They are used only
  // when faces are shown and the outline mode is off; otherwise the single faces are visited.
  if (TakesMerged() && !_rep._extras->mergedFaces.empty() && !_render.ViewMode(QORViewOutlines) &&
      _render.ViewMode(QORViewFaces)) {
    for (const auto& [face, attributes] : _rep._extras->mergedFaces) {
      if (_render.IsDrawable(solid.GetLook(attributes))) face->Draw(_render);
    }
    return;
  }
  const bool withMaterials =
      _rep._extras && !_render.IsAPickingRender() && _render.ViewMode(QORViewMaterials);
  const bool showsKinds = QORVisBaseEnv::IsDebugLightSceneGraph();
  // The index of a face is also its number, as faces come first. The next one comes from _near and
  // not from a plain increment.
  for (int i = _near.From(0); i < count; i = _near.From(i + 1)) {
    constexpr int Ahead = 8;
    // Face 0 fetches face 8 ahead, and the last 8 fetch nothing, which keeps the index within the
    // list. The prefetch is only a hint and changes no result.
    if (i + Ahead < count) {
      __builtin_prefetch(faces.GetGP(i + Ahead));
      __builtin_prefetch(faces.QORGeomGPSetPerGAS::GetGAS(i + Ahead));
    }
    auto& face = *static_cast<QOR3DFaceGP*>(faces.GetGP(i));
    const Attributes attributes = solid.GetLook(getOwnLook(i));
    if (!_render.IsDrawable(showsKinds ? MarkFace(attributes, face) : attributes, i, 0)) continue;
    // Without a delegate GetTarget would answer the render anyway, so the call is spared.
    withMaterials ? DrawWithMaterial(face, i) : face.Draw(_delegate ? GetTarget(QORVizFace, i) : _render);
  }
}

void QORSurfacicRep::Painter::DrawWithMaterial(QOR3DFaceGP& face, int index) const {
  const QORVisAppliedMaterial* const own = _rep.FindMaterials(index);
  // A face whose applications give no graphic material is drawn like any other, through the
  // delegate if there is one.
  if (!own || !own->GetGraphicMaterial()) return face.Draw(GetTarget(QORVizFace, index));
  // This must live until the face is drawn. The face goes straight to the render, not into a range
  // of the delegate.
  const OwnMaterial material(_render, own);
  face.Draw(_render);
}

// Lines and points.

// `getLook` answers what the attributes of a primitive, which may be null, are drawn as.
void QORSurfacicRep::Painter::DrawSet(const Numbered& list, auto&& getLook) const {
  const bool isAlike = !Place{&list.set}.HasOwnAttributes();
  // When the whole list shares one attribute set, the look is worked out once here and not for
  // each primitive.
  const EdgeLook common = isAlike ? getLook(list.set.GetGAS()) : EdgeLook();
  QORGraphicPrimitive* merged = nullptr;
  // Merged lines are found by the address of their list. Such a list is drawn as one primitive
  // with index 0, so with separate attributes the first set serves for all, which fits because
  // only lines of one look are merged.
  if (TakesMerged() && _rep._extras->mergedLines.contains(&list.set))
    merged = _rep._extras->mergedLines.at(&list.set).get();
  const int end = list.first + (merged ? 1 : list.set.GetSize());
  // _near and the render work with numbers, the list with indices. A list of 4 that starts at 10
  // runs through 10 to 13, with indices 0 to 3.
  for (int number = _near.From(list.first); number < end; number = _near.From(number + 1)) {
    const int i = number - list.first;
    QORGraphicPrimitive* const gp = merged ? merged : list.set.GetGP(i);
    if (!gp) continue;
    const EdgeLook look = isAlike ? common : getLook(list.set.GetGAS(i));
    // The scope covers a single primitive, so a transparent line does not change the element type
    // of the next one.
    const ElementType scope(_render, QORVizSmoothEdges, look.isTransparent);
    if (_render.IsDrawable(look.attributes, number, 0)) gp->Draw(GetTarget(list.type, i));
  }
}

EdgeLook QORSurfacicRep::Painter::GetLookOfEdge(const Attributes* attributes, QORVizGeomType type) const {
  // The colour of the faces is passed on only where surfaces are not shown; otherwise the look is
  // chosen without it.
  const Attributes* const faces = ShowsSurfaces(_render) ? nullptr : _rep.DominantAttribute();
  return GetEdgeLook(attributes, type, _render, _rep._edges->GetGAS(), faces);
}

void QORSurfacicRep::Painter::DrawLines(const Numbered& list) const {
  DrawSet(list, [&](const Attributes* attributes) {
    EdgeLook look = GetLookOfEdge(attributes, list.type);
    look.attributes = Mark(look.attributes, list.type);
    return look;
  });
}

void QORSurfacicRep::Painter::DrawEdges(bool withHidden) const {
  if (!_render.ViewMode(QORViewEdges | QORViewHiddenEdges)) return;
  ForEachSet([&](const Numbered& list) {
    if (!IsEdgeType(list.type)) return;
    if (_render.ViewMode(QORViewEdges)) {
      // This leaves only the callback, so the remaining lists go on. It also skips the hidden pass
      // of this list, but is not asked when only hidden edges are wanted.
      if (IsLeftOut(list.type, _render)) return;
      DrawLines(list);
    }
    if (!withHidden || !_render.ViewMode(QORViewHiddenEdges)) return;
    const ElementType type(_render, QORVizHiddenEdges);
    // The same primitives are announced a second time under the same numbers, now with the hidden
    // look and element type.
    DrawSet(list,
            [&](const Attributes* attributes) { return AsHidden(GetLookOfEdge(attributes, list.type)); });
  });
}

void QORSurfacicRep::Painter::DrawWireEdges() const {
  if (!_rep._elements || _render.ViewMode(QORViewWithoutWires)) return;
  ForEachSet([&](const Numbered& list) {
    if (list.type == QORVizWireEdge) DrawLines(list);
  });
}

void QORSurfacicRep::Painter::DrawIsos() const {
  if (!_rep._extras || !_render.ViewMode(QORViewEdges)) return;
  for (const Extras::Iso& iso : _rep._extras->isos) {
    // The lines of an iso share one attribute set, so one question decides for all of them. They
    // have no number and go straight to the render.
    if (!_render.IsDrawable(Mark(OrDefault(iso.set->GetGAS()), QORVizIsopar))) continue;
    for (int i = 0; i < iso.set->GetSize(); ++i) iso.set->GetGP(i)->Draw(_render);
  }
}

void QORSurfacicRep::Painter::DrawPlain(const Numbered& list) const {
  DrawSet(list,
          [&](const Attributes* attributes) { return EdgeLook{Mark(OrDefault(attributes), list.type)}; });
}

void QORSurfacicRep::Painter::DrawPoints() const {
  if (!_rep._elements) return;
  const bool hasWires = _rep.GeomNumberOfElt(QORWireEdge) != 0;
  ForEachSet([&](const Numbered& list) {
    if (!ShowsPoints(list.type, _render, hasWires)) return;
    DrawSet(list, [&](const Attributes* attributes) {
      // Points without attributes take a look of their own and not the default set that other
      // primitives get.
      return EdgeLook{Mark(attributes ? *attributes : PlainPointLook, list.type)};
    });
  });
}

void QORSurfacicRep::Painter::DrawOther() const {
  if (!_rep._elements) return;
  ForEachSet([&](const Numbered& list) {
    if (list.type == QORVizOtherGeom) DrawPlain(list);
  });
}

// Outlines. Without QORViewFaces the render only looks at the faces.

void QORSurfacicRep::Painter::DrawOutlines() const {
  {
    const QORViewModeScope faces(_render, QORViewFaces, false);
    // The level is chosen as in DrawFaces, so that the outlines belong to the shape that is shown.
    const int level = FindLevel();
    if (level != 0) _rep.LODFace(level - 1)->Draw(_render);
    for (int i = 0; level == 0 && i < _rep.GeomNumberOfFaces(); ++i) _rep.GeomFace(i)->Draw(_render);
  }
  // The faces have been passed to the render above, and their mode scope has ended. The painter
  // hands itself over as the source of looks, and the qualified name is needed because this method
  // hides the function.
  QORBodyLook::DrawOutlines(_render, _rep, *this);
}

// Highlighted parts.

void QORSurfacicRep::Painter::DrawWholeOnPath(bool furtive) const {
  const HighlightedFaces faces(_render, HasEdges());
  // The mark is created before any edge is drawn and is handed the faces after the points. It is
  // active only when the highlight is not furtive and the faces are not shown.
  MarkByEdges mark(_render, _rep.GetBoundingElement(), !furtive && !faces.areShown);
  if (DrawsOutlines()) {
    const ElementType type(_render, furtive ? QORVizFurtiveEdges : QORVizHighlightedEdges);
    DrawOutlines();
  }
  const QORViewModeScope rest(_render, QORViewOutlines,
                              !DrawsOutlines() && _render.ViewMode(QORViewOutlines));
  if (!furtive && faces.areShown) {
    const ElementType type(_render, faces.areWires ? QORVizEdges : QORVizSkins);
    const Polygons polygons(_render, faces.areWires);
    DrawFaces();
  }
  _render.InheritElementType(furtive ? QORVizFurtiveEdges : QORVizHighlightedEdges, 1);
  {
    // A highlight shows the edges even if the view mode leaves them out. The scope ends before the
    // faces may stand in below, because DrawFaces reads the same mode.
    const QORViewModeScope shown(_render, QORViewEdges, true);
    DrawEdges(!furtive);
    DrawWireEdges();
    DrawPoints();
  }
  mark.StandIn([this] { DrawFaces(); });
  // The inherited type is reset before the other geometry, which must not be drawn as highlighted
  // or furtive edges.
  _render.InheritElementType(AnyElement, 1);
  DrawOther();
}

void QORSurfacicRep::Painter::DrawOneOnPath(int number, bool furtive) const {
  const Place place = _rep.Locate(number);
  if (!place.GetGP()) return;
  // This call announces the number, and its answer is not used. Whether the primitive is drawn is
  // decided in the lambda by its attributes.
  _render.IsDrawable(number);
  const QORViewModeScope outlines(_render, QORViewOutlines, false);
  const auto draw = [&] {
    const Attributes* const own = place.FindAttributes();
    const auto type =
        place.set == _rep._edges.get() ? QORVizEdge : static_cast<QORVizGeomType>(place.set->GetType());
    // The list of faces is excluded before its type counts for anything. Lines get the same look
    // as in DrawLines, other primitives their own attributes or the default.
    const bool isLine = place.set != _rep._faces.get() && (IsEdgeType(type) || type == QORVizWireEdge);
    if (_render.IsDrawable(isLine ? GetLookOfEdge(own, type).attributes : OrDefault(own)))
      place.GetGP()->Draw(_render);
  };
  const bool picking = _render.IsAPickingRender();
  const int edgeType = furtive ? QORVizFurtiveEdges : QORVizHighlightedEdges;
  if (place.set == _rep._faces.get()) {
    const HighlightedFaces faces(_render, HasEdges());
    const int faceType = faces.areWires ? QORVizEdges : QORVizSkins;
    // Shown faces keep a face type unless the highlight is furtive. Otherwise a pick asks for
    // volumes, and other renders treat the face as a highlighted or furtive edge.
    const ElementType type(_render, !furtive && faces.areShown ? faceType
                                    : picking                  ? QORVizVolumes
                                                               : edgeType);
    const Polygons polygons(_render, faces.areWires);
    return draw();
  }
  const bool isEdge = place.set->GetType() <= QORInternalSmoothEdge;
  _render.InheritElementType(picking ? QORVizEdges : edgeType, 1);
  // An edge is drawn under the type set above, anything else after the next call has changed it.
  // Both calls are made in either case, so the render is left in the same state.
  if (isEdge) draw();
  _render.InheritElementType(AnyElement, !picking);
  if (!isEdge) draw();
}

// The rep.

void QORSurfacicRep::DrawShading(QORRender& render, int inherited) {
  // A decision of -1 means that the override has left the choice open, and OkToDraw is asked. Any
  // other value takes its place.
  int inside = inherited, decision = -1;
  if (QORSGDrawShadingOverride(this, &render, inside, &decision)) return;
  if (!(decision == -1 ? OkToDraw(render, &inside) : decision)) return;
  render.SetInside(inside);
  const Painter painter(*this, render);
  // The test uses the value that the caller passed, not the one that OkToDraw may have changed. A
  // non-zero value spares the walk over all primitives.
  if (inherited || !painter.IsClippedAway()) {
    painter.DrawAll();
    if (render.ViewMode(QORViewHiddenLines) && GeomNumberOfFaces() != 0) render.AddInstance(this);
  }
  // The value of the caller is put back for whatever is drawn next. The returns above come before
  // the first SetInside and leave nothing to restore.
  render.SetInside(inherited);
}

void QORSurfacicRep::DrawElements(QORRender& render) {
  // There is no override, visibility or clipping test here. The temporary painter lives until
  // DrawAll has returned, and only then resets the render.
  Painter(*this, render).DrawAll();
}

bool QORSurfacicRep::HasOnly(bool (*isWanted)(const QORGraphicPrimitive*)) const {
  if (_extras && !(_extras->isos.empty() && !_extras->levels && _extras->materials.empty() &&
                   _extras->mergedFaces.empty() && _extras->mergedLines.empty()))
    return false;
  // Volumes are asked about too, and null entries are passed to the callback, which must accept
  // them. A rep without primitives answers true.
  for (const QORGeomGPSet* set = _faces.get(); set; set = GetSetAfter(*set)) {
    for (int i = 0; i < set->GetSize(); ++i) {
      if (!isWanted(set->GetGP(i))) return false;
    }
  }
  return true;
}

void QORSurfacicRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  if (QORSGDrawPathOverride(this, &render, inside, path) || !IsShownOnPath(render)) return;
  // With sprites the whole body is drawn, whatever parts the path names.
  if (render.AreSpritesActivated()) return DrawShading(render, inside);
  void* context = nullptr;
  if (render.DrawRepresentation(*this, inside, context)) DrawPath_Legacy(render, inside, path);
  // This is called even when DrawRepresentation answered false, and takes back the context that
  // was passed to it.
  render.EndDrawRepresentation(*this, context);
}

void QORSurfacicRep::DrawPath_Legacy(QORRender& render, int, QORRepPath& path) {
  const Painter painter(*this, render);
  if (painter.IsClippedAway()) return;
  const list<int>& numbers = path.GetSubElementList();
  // A path without numbers means the whole body. Otherwise only the named parts are drawn, from
  // the last to the first.
  if (numbers.Size() == 0) painter.DrawWholeOnPath(path.GetFurtive());
  for (int i = numbers.Size(); i-- > 0;) painter.DrawOneOnPath(*numbers[i], path.GetFurtive());
  // The flag is set for the whole body or when at least one number names a face. This relies on
  // GeomFace answering null for numbers beyond the faces, such as those of edges.
  const auto isFace = [this](const int* number) { return GeomFace(*number) != nullptr; };
  QORLightSourceRender::SetFlag(numbers.Size() == 0 || std::any_of(numbers.begin(), numbers.end(), isFace));
}
