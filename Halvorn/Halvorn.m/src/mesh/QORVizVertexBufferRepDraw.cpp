// How renders draw the sets of a vertex-buffer rep.
#include <algorithm>
#include <mutex>
#include <utility>

#include "graph/QORRepPath.h"
#include "mesh/QORBodyLook.h"
#include "mesh/QORBodyOutline.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORVizVertexBuffer.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "picking/QORNearElements.h"
#include "render/QORViewModeScope.h"
#include "reps/QOR3DLeafRep.h"
#include "reps/QORMapOnce.h"
#include "settings/QORVisualizationSettings.h"
#include "silhouettes/QOROutlineCullingRender.h"

using namespace QORBodyLook;

namespace {

// Draws a rep for a render, either as a whole through DrawShading or highlighted along a path
// through DrawPath. Both go through the faces or one level of detail, then edges, wires, points
// and other primitives. A running `index` numbers the primitives, and the methods that take it
// count a set even when the view hides it. A picking render receives these numbers, and
// DrawSubElement searches the sets in the same order to find a primitive again, so the two orders
// must change together. Where PrepareGroups agrees, merged primitives are drawn in place of a
// set's own.
const QORGraphicAttributeSet& GetAttributes(QORVizPrimitiveSet& set, unsigned index) {
  static constexpr QORGraphicAttributeSet defaults;
  const QORGraphicAttributeSet* attributes = set.GetGraphicAttributeSet(index);
  if (!attributes) attributes = set.GetGraphicAttributeSet();
  return attributes ? *attributes : defaults;
}

// Falls back from the group to the set but, unlike GetAttributes, has no default after that, so
// callers must cope with null.
const QORGraphicAttributeSet* GetGroupAttributes(QORVizPrimitiveSet& set, unsigned index) {
  const QORGraphicAttributeSet* const attributes = set.GetVBOGraphicAttributeSet(index);
  return attributes ? attributes : set.GetGraphicAttributeSet();
}

// Answers the questions of the outline code about the rep. It holds a plain reference and must not
// outlive the rep; DrawOutlines uses it as a temporary.
class Elements : public QORBodyElements {
 public:
  explicit Elements(QORVizVertexBufferRep& rep) : _rep(rep) {}

  bool HasElements(QORVizGeomType type) const override {
    const QORVizPrimitiveSet* const set = _rep.GetSet(type);
    // An empty set counts as missing.
    return set && set->GetNumberOfPrimitives() != 0;
  }
  // The first primitive's own attributes stand for the whole set. HasElements comes first, so
  // index 0 is asked for only where there is a primitive.
  const Attributes* FindLook(QORVizGeomType type) const override {
    return HasElements(type) ? _rep.GetSet(type)->GetGraphicAttributeSet(0) : nullptr;
  }
  const Attributes* FindDominantLook() const override { return _rep.DominantAttribute(); }

 private:
  QORVizVertexBufferRep& _rep;
};

// Merging moves the arrays of a set: while that may happen, one render at a time draws such reps.
std::unique_lock<std::mutex> LockGroups(bool mayChange) {
  // Static, so all reps share one mutex, not one per rep.
  static constinit std::mutex mutex;
  // When `mayChange` is false the returned lock owns nothing, and such reps draw without waiting.
  // The caller has to keep the result alive for as long as it draws.
  return mayChange ? std::unique_lock(mutex) : std::unique_lock<std::mutex>();
}

// Hands out the numbers of its places, which a set also has while it isn't shown.
int TakeNumbers(const QORVizPrimitiveSet* set, unsigned& index) {
  // With `index` at 5 and a set of 3 primitives, the answer is 5 and `index` becomes 8. A null set
  // takes no numbers.
  return static_cast<int>(std::exchange(index, index + (set ? set->GetNumberOfPrimitives() : 0)));
}

// Draws a set as a whole, or primitive by primitive where they differ or get picked. `getLook` answers the
// attributes and whether they shine through, for the attributes of the set or of a primitive.
void DrawSet(QORRender& render, QORVizPrimitiveSet& set, int first, auto&& getLook) {
  // A uniform set can go out in one call, but a picking render has to be told the number of each
  // primitive and so takes the loop.
  if (!set.WithGAS() && !render.IsAPickingRender()) {
    const auto look = getLook(set.GetGraphicAttributeSet());
    const ElementType scope(render, QORVizSmoothEdges, look.isTransparent);
    if (render.IsDrawable(look.attributes)) render.DrawPrimitiveSet(&set);
    return;
  }
  const int count = static_cast<int>(set.GetNumberOfPrimitives());
  const QORNearElements near(render, &set, count, [&](int i) {
    return QORNearElements::Element(set.GetPrimitive(static_cast<unsigned>(i)),
                                    render.GetCurrentVertexBuffer());
  });
  // The next place comes from `near`, so the loop need not visit them all. The number stays `first
  // + i`, whatever was skipped in between.
  for (int i = near.From(0); i < count; i = near.From(i + 1)) {
    QORVizPrimitive* const primitive = set.GetPrimitive(static_cast<unsigned>(i));
    if (!primitive) continue;
    const auto look = getLook(set.GetGraphicAttributeSet(static_cast<unsigned>(i)));
    const ElementType scope(render, QORVizSmoothEdges, look.isTransparent);
    if (render.IsDrawable(look.attributes, first + i, 0)) primitive->Draw(render);
  }
}

// Whether the primitive of this index is one of the set; if not, the index counts from its end.
bool DrawOnPath(QORRender& render, QORVizPrimitiveSet& set, unsigned& index, auto&& getLook) {
  const unsigned count = set.GetNumberOfPrimitives();
  // With 4 primitives, index 3 is drawn here, while index 6 becomes 2 and is looked up in the next
  // set.
  if (index >= count) {
    index -= count;
    return false;
  }
  QORVizPrimitive* const primitive = set.GetPrimitive(index);
  if (primitive && render.IsDrawable(getLook(index))) primitive->Draw(render);
  // The place belongs to this set even if its primitive is null or not drawable, so the search
  // must end here.
  return true;
}

}  // namespace

// Goes by the type of the sets alone: an edge set without primitives counts too.
bool QORVizVertexBufferRep::HasEdges() const {
  return std::any_of(_sets, _sets + _setCount,
                     [](const QORVizPrimitiveSet* set) { return set && IsEdgeType(set->GetGeomType()); });
}

// Can answer true only under a clipping box and without refinement. It leaves the rep's buffer as
// the current one of the render.
bool QORVizVertexBufferRep::IsClippedAway(QORRender& render) const {
  // Refined faces reach beyond their vertices.
  if (!QORHasClippingBox(render) || render.GetRefinement() != 0) return false;
  render.SetCurrentVertexBuffer(_buffer);
  // One primitive that passes DetailCulling settles the matter, so the search stops there.
  for (unsigned i = _setCount; i-- > 0;) {
    for (unsigned k = _sets[i] ? _sets[i]->GetNumberOfPrimitives() : 0; k-- > 0;) {
      QORVizPrimitive* const primitive = _sets[i]->GetPrimitive(k);
      const auto* const edge = dynamic_cast<const QORViz3DEdge*>(primitive);
      // A seam edge can't keep the rep visible by itself.
      const bool isShown = primitive && !(edge && edge->IsSeam());
      if (isShown && primitive->DetailCulling(&render)) return false;
    }
  }
  return true;
}

// `inherited` is the inside state from above; OkToDraw may change the copy `inside`, which then
// holds for this rep. The render gets `inherited` back at the end.
void QORVizVertexBufferRep::DrawShading(QORRender& render, int inherited) {
  int inside = inherited;
  if (!OkToDraw(render, &inside) || !render.ViewMode(QORViewAnyBits)) return;
  // Held until the method returns, because PrepareGroups may rebuild merged primitives in the
  // middle of drawing while another render reads the same sets.
  const auto lock = LockGroups(_isVBODrawable);
  render.SetInside(inside);
  ActivateRefinement(render, inside);
  render.SetCurrentVertexBuffer(_buffer);
  // A nonzero `inherited` skips the clipping test, which walks through the primitives.
  if (inherited || !IsClippedAway(render)) {
    const bool withOutlines = DrawsOutlines(render);
    DrawOutlines(render);
    unsigned index = 0;
    {
      // Once DrawOutlines has drawn the outlines, the mode is switched off for the faces. This
      // also matters for speed: PrepareGroups refuses to merge faces while QORViewOutlines is on.
      const QORViewModeScope outlines(render, QORViewOutlines,
                                      !withOutlines && render.ViewMode(QORViewOutlines));
      DrawFaces(render, index);
    }
    DrawEdges(render, index, true);
    // When picking, points must take their numbers before wires, as DrawSubElement looks them up
    // in that order. Otherwise the wires and isoparametric curves come first and the points last.
    if (render.IsAPickingRender()) {
      DrawPoints(render, index);
      DrawWireEdges(render, index);
    } else {
      DrawWireEdges(render, index);
      DrawIsopars(render);
      DrawPoints(render, index);
    }
    DrawOther(render, index);
    const QORVizPrimitiveSet* const faces = GetSet(QORVizFace);
    if (render.ViewMode(QORViewHiddenLines) && faces && faces->GetNumberOfPrimitives() != 0)
      render.AddInstance(this);
  }
  // The render outlives this rep's turn, so the inside state, the buffer and the refinement are
  // put back for whatever it draws next.
  render.SetInside(inherited);
  render.SetCurrentVertexBuffer(nullptr);
  if (render.GetRefinement() != 0) render.ActivateRefinement(0);
}

// Faces.

// The level to be drawn, 0 for the faces themselves; one more than there are when nothing is loaded.
unsigned QORVizVertexBufferRep::FindLevel(QORRender& render) const {
  // An example with 3 levels, the first available being 1: if level 0 is wanted but the rep has no
  // face set, 1 is clamped to the range 2 to 4, and the answer 2 makes the caller draw LODFace(1).
  const unsigned count = NumberOfLODs();
  const int wanted =
      count ? render.Get3DLODNumber(GetBoundingElement(), static_cast<int>(count + 1), _levels->sags.data())
            : 0;
  // The answer 0 is given only if the face set exists; DrawFaces relies on this when it
  // dereferences the set.
  if (wanted <= 0 && GetSet(QORVizFace)) return 0;
  return std::clamp(static_cast<unsigned>(std::max(wanted, 1)), GetFirstAvailableLOD() + 1, count + 1);
}

// `level` counts from 0 here, one less than the answer of FindLevel. Past the last loaded level
// there is no face, and nothing is drawn. The whole level goes by one `number`, that of the first
// face.
void QORVizVertexBufferRep::DrawLevel(QORRender& render, unsigned level, int number) const {
  QORViz3DFace* const face = LODFace(level);
  if (!face) return;
  const QORGraphicAttributeSet attributes =
      Mark(_levels->attributes[level], QORVizFace, face->GetNormalReadOnly() != nullptr);
  if (render.IsDrawable(attributes, number, 0)) face->Draw(render);
}

// Has three ways to draw: the set in one call if it is uniform and not picked, the merged groups,
// or face by face with attributes, number, buffer and material of its own.
void QORVizVertexBufferRep::DrawFaceSet(QORRender& render, QORVizPrimitiveSet& set, int first) const {
  const bool isMerged = PrepareGroups(render, set);
  if (!isMerged && !set.WithGAS() && !render.IsAPickingRender()) {
    const QORGraphicAttributeSet* const attributes = set.GetGraphicAttributeSet();
    if (attributes && render.IsDrawable(*attributes)) render.DrawPrimitiveSet(&set);
    return;
  }
  const unsigned count = set.GetNumberOfPrimitives();
  SolidFaces solid(render, GetRepGAS(), static_cast<int>(count),
                   [&](int i) { return GetAttributes(set, static_cast<unsigned>(i)); });
  // Materials are left out when picking, where just the numbers matter.
  const bool withMaterials =
      set.WithGraphicMaterial() && !render.IsAPickingRender() && render.ViewMode(QORViewMaterials);
  for (unsigned i = 0; isMerged && i < set.GetNumberOfVBOPrimitives(); ++i) {
    const QORGraphicAttributeSet* const look = GetGroupAttributes(set, i);
    if (!look || !set.GetVBOPrimitive(i) || !render.IsDrawable(solid.GetLook(*look))) continue;
    // The materials of the groups follow those of the faces: with 10 faces, group 2 has its
    // material at index 12.
    const OwnMaterial material(render, withMaterials ? set.GetVisAppliedMaterial(count + i) : nullptr);
    DrawGroup(render, *set.GetVBOPrimitive(i));
  }
  // The groups contain the faces already, so going on would draw them twice.
  if (isMerged) return;
  const auto getElement = [&](int i) {
    auto* const face = static_cast<QORViz3DFace*>(set.GetPrimitive(static_cast<unsigned>(i)));
    QORVizVertexBuffer* const own = face ? face->GetVertexBuffer() : nullptr;
    return QORNearElements::Element(face, own ? own : _buffer);
  };
  const QORNearElements near(render, &set, static_cast<int>(count), getElement);
  // Numbers are `first + i`, also where `near` skips faces, so that a pick leads back to the right
  // place in the set.
  for (unsigned i = near.From(0); i < count; i = near.From(static_cast<int>(i) + 1)) {
    auto* const face = static_cast<QORViz3DFace*>(set.GetPrimitive(i));
    const QORGraphicAttributeSet look =
        Mark(solid.GetLook(GetAttributes(set, i)), QORVizFace, face && face->GetNormalReadOnly());
    QORVizVertexBuffer* const own = face ? face->GetVertexBuffer() : nullptr;
    // A face may bring its own buffer. The choice is made anew for each face, or the next one
    // would be drawn with the vertices of the last; DrawFaces sets the rep's buffer again
    // afterwards.
    render.SetCurrentVertexBuffer(own ? own : _buffer);
    if (!render.IsDrawable(look, first + static_cast<int>(i), 0) || !face) continue;
    const OwnMaterial material(render, withMaterials ? set.GetVisAppliedMaterial(i) : nullptr);
    face->Draw(render);
  }
}

// Draws the face set or a single level of detail, whichever FindLevel chooses.
void QORVizVertexBufferRep::DrawFaces(QORRender& render, unsigned& index) const {
  QORVizPrimitiveSet* const faces = GetSet(QORVizFace);
  // Comes before the early return, because the edges need the same numbers whether or not faces
  // are shown.
  const int first = TakeNumbers(faces, index);
  // A rep without edge sets would vanish in a view of edges alone, so its faces are drawn as wires
  // instead.
  const bool asWires = !HasEdges() && !render.ViewMode(QORViewFaces) && render.ViewMode(QORViewEdges);
  if (!render.ViewMode(QORViewFaces | QORViewOutlines) && !asWires) return;
  const ElementType type(render, QORVizEdges, asWires, AnyElement);
  const Polygons polygons(render, asWires);
  const unsigned level = FindLevel(render);
  if (level == 0) {
    DrawFaceSet(render, *faces, first);
  } else {
    DrawLevel(render, level - 1, first);
  }
  render.SetCurrentVertexBuffer(_buffer);
}

// Edges.

EdgeLook QORVizVertexBufferRep::GetEdgeLook(const QORGraphicAttributeSet* attributes, QORVizGeomType type,
                                            QORRender& render) {
  // The attributes of the QORVizEdge set go along as a further source for the look. The dominant
  // attribute is passed only where no surfaces are shown.
  QORVizPrimitiveSet* const plain = GetSet(QORVizEdge);
  return QORBodyLook::GetEdgeLook(attributes, type, render, plain ? plain->GetGraphicAttributeSet() : nullptr,
                                  ShowsSurfaces(render) ? nullptr : DominantAttribute());
}

// Merged edges carry no numbers. PrepareGroups lets them through for culling renders alone.
void QORVizVertexBufferRep::DrawEdgeGroups(QORRender& render, QORVizPrimitiveSet& set) {
  for (unsigned i = 0; i < set.GetNumberOfVBOPrimitives(); ++i) {
    const EdgeLook look = GetEdgeLook(GetGroupAttributes(set, i), set.GetGeomType(), render);
    const ElementType scope(render, QORVizSmoothEdges, look.isTransparent);
    if (set.GetVBOPrimitive(i) && render.IsDrawable(look.attributes))
      DrawGroup(render, *set.GetVBOPrimitive(i));
  }
}

// Goes through the edge sets in the order of `_sets`, which DrawSubElement follows too.
// `withHidden` allows the dashed pass on top of the normal one.
void QORVizVertexBufferRep::DrawEdges(QORRender& render, unsigned& index, bool withHidden) {
  for (unsigned i = 0; i < _setCount; ++i) {
    const QORVizGeomType type = _sets[i] ? _sets[i]->GetGeomType() : QORVizOtherGeom;
    if (!IsEdgeType(type)) continue;
    // Taken before any test of the view, so a set that is left out still shifts the numbers of
    // those after it.
    const int first = TakeNumbers(_sets[i], index);
    if (render.ViewMode(QORViewEdges)) {
      // With edges in view, a type that is left out loses its hidden edges as well, since this
      // skips the rest of the loop.
      if (IsLeftOut(type, render)) continue;
      const auto getLook = [&](const QORGraphicAttributeSet* attributes) {
        EdgeLook look = GetEdgeLook(attributes, type, render);
        look.attributes = Mark(look.attributes, type);
        return look;
      };
      PrepareGroups(render, *_sets[i]) ? DrawEdgeGroups(render, *_sets[i])
                                       : DrawSet(render, *_sets[i], first, getLook);
    }
    if (withHidden && render.ViewMode(QORViewHiddenEdges)) DrawHiddenEdges(render, *_sets[i], first);
  }
}

// Thin dashes, which show where faces hide the edge.
void QORVizVertexBufferRep::DrawHiddenEdges(QORRender& render, QORVizPrimitiveSet& set, int first) {
  const ElementType type(render, QORVizHiddenEdges);
  const auto getLook = [&](const QORGraphicAttributeSet* attributes) {
    return AsHidden(GetEdgeLook(attributes, set.GetGeomType(), render));
  };
  // In a uniform set the look is worked out and given to the render once; after that only the
  // number changes from edge to edge.
  const bool isAlike = !set.WithGAS();
  const EdgeLook common = isAlike ? getLook(set.GetGraphicAttributeSet()) : EdgeLook();
  if (isAlike && !render.IsDrawable(common.attributes)) return;
  for (unsigned i = 0; i < set.GetNumberOfPrimitives(); ++i) {
    QORVizPrimitive* const edge = set.GetPrimitive(i);
    if (!edge) continue;
    const EdgeLook look = isAlike ? common : getLook(set.GetGraphicAttributeSet(i));
    const ElementType scope(render, QORVizSmoothEdges, look.isTransparent);
    const bool isDrawable = isAlike || render.IsDrawable(look.attributes);
    // The number is passed on its own, after the attributes. Both calls have to agree before the
    // edge is drawn.
    if (render.IsDrawable(first + static_cast<int>(i)) && isDrawable) edge->Draw(render);
  }
}

void QORVizVertexBufferRep::DrawWireEdges(QORRender& render, unsigned& index) {
  QORVizPrimitiveSet* const wires = GetSet(QORVizWireEdge);
  // The numbers are used up even if the view is without wires, so later sets keep theirs.
  const int first = TakeNumbers(wires, index);
  if (!wires || render.ViewMode(QORViewWithoutWires)) return;
  DrawSet(render, *wires, first, [&](const QORGraphicAttributeSet* attributes) {
    EdgeLook look = GetEdgeLook(attributes, QORVizWireEdge, render);
    look.attributes = Mark(look.attributes, QORVizWireEdge);
    return look;
  });
}

// Points and all else.

void QORVizVertexBufferRep::DrawPoints(QORRender& render, unsigned& index) const {
  const bool hasWires = GetSet(QORVizWireEdge) != nullptr;
  for (unsigned i = 0; i < _setCount; ++i) {
    const QORVizGeomType type = _sets[i] ? _sets[i]->GetGeomType() : QORVizOtherGeom;
    if (!IsPointType(type)) continue;
    const int first = TakeNumbers(_sets[i], index);
    if (!ShowsPoints(type, render, hasWires)) continue;
    DrawSet(render, *_sets[i], first, [&](const QORGraphicAttributeSet* attributes) {
      // Points without attributes in their primitive or set get PlainPointLook.
      return EdgeLook{Mark(attributes ? *attributes : PlainPointLook, type)};
    });
  }
}

// Here `index` moves by one per primitive instead of by TakeNumbers. It moves for null primitives
// too, as IsDrawable is called before the pointer is tested.
void QORVizVertexBufferRep::DrawOther(QORRender& render, unsigned& index) const {
  QORVizPrimitiveSet* const others = GetSet(QORVizOtherGeom);
  for (unsigned i = 0; others && i < others->GetNumberOfPrimitives(); ++i) {
    QORVizPrimitive* const primitive = others->GetPrimitive(i);
    const QORGraphicAttributeSet attributes = Mark(GetAttributes(*others, i), QORVizOtherGeom);
    if (render.IsDrawable(attributes, static_cast<int>(index++), 0) && primitive) primitive->Draw(render);
  }
}

// On entry `attributes` is the basis for a plain outline, used when no edge set has attributes; on
// return it holds the look to draw with.
void QORVizVertexBufferRep::OutlinesAttribute(QORRender& render, QORGraphicAttributeSet& attributes) {
  const QORGraphicAttributeSet* edges = nullptr;
  // The order is a ranking: the first of these sets with attributes of its own wins, and a set
  // without any passes the turn on.
  for (const auto type : {QORVizBoundaryEdge, QORVizInternalSharpEdge, QORVizInternalSmoothEdge}) {
    QORVizPrimitiveSet* const set = edges ? nullptr : GetSet(type);
    if (set) edges = set->GetGraphicAttributeSet();
  }
  attributes = edges ? *edges : AsPlainOutline(attributes);
  // With monochrome or hidden faces the outline takes the colour of the dominant attribute, if
  // there is one.
  const bool followsFaces = render.ViewMode(QORViewMonochromeFaces) || !render.ViewMode(QORViewFaces);
  if (const QORGraphicAttributeSet* const faces = followsFaces ? DominantAttribute() : nullptr)
    TakeColor(attributes, *faces);
}

// The casts to QOROutlineCullingRender in this code rely on this test, so their methods may be
// called only after it.
bool QORVizVertexBufferRep::DrawsOutlines(const QORRender& render) const {
  return render.ViewMode(QORViewOutlines) && render.IsAOutlineCullingRender();
}

// The driver finds the outlines of refined faces, the render those of all others.
void QORVizVertexBufferRep::StartDynamicInstance(QORRender& render) {
  QORGraphicAttributeSet look;
  OutlinesAttribute(render, look);
  static_cast<QOROutlineCullingRender&>(render).StartDynamicInstance(look);
}

// Without QORViewFaces the render only looks at the faces, also at those that the view leaves out.
void QORVizVertexBufferRep::LookForOutlines(QORRender& render) {
  StartDynamicInstance(render);  // whose look depends on whether faces are shown
  const QORViewModeScope shown(render, QORViewFaces, false);
  const auto draw = [&](QORVizPrimitive* face, QORVizVertexBuffer* own) {
    render.SetCurrentVertexBuffer(own ? own : _buffer);
    if (face) face->Draw(render);
  };
  const unsigned level = FindLevel(render);
  QORVizPrimitiveSet* const faces = level == 0 ? GetSet(QORVizFace) : nullptr;
  // A level of detail has no set, so it is drawn here and the loop below does nothing.
  if (level != 0) draw(LODFace(level - 1), nullptr);
  for (unsigned i = 0; faces && i < faces->GetNumberOfPrimitives(); ++i) {
    auto* const face = static_cast<QORViz3DFace*>(faces->GetPrimitive(i));
    draw(face, face ? face->GetVertexBuffer() : nullptr);
  }
  // Faces with their own buffer may have changed the current one.
  render.SetCurrentVertexBuffer(_buffer);
  static_cast<QOROutlineCullingRender&>(render).StopDynamicInstance();
}

void QORVizVertexBufferRep::DrawOutlines(QORRender& render) {
  if (!DrawsOutlines(render)) return;
  // The faces have to be looked at before the outlines found in them can be drawn.
  LookForOutlines(render);
  QORBodyLook::DrawOutlines(render, *this, Elements(*this));
}

// Highlighted parts.

void QORVizVertexBufferRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  const auto lock = LockGroups(_isVBODrawable);
  ActivateRefinement(render, inside);
  void* context = nullptr;
  if (render.DrawRepresentation(*this, inside, context) && !IsClippedAway(render)) {
    QORMapBeforeReading(*this);
    render.SetCurrentVertexBuffer(_buffer);  // a material may just have changed it
    if (path.HasSubElement()) {
      // Sub-elements are marked one at a time, without outlines of their own.
      const QORViewModeScope outlines(render, QORViewOutlines, false);
      const list<int>& subElements = path.GetSubElementList();
      for (int i = subElements.Size() - 1; i >= 0; --i) {
        render.SetCurrentVertexBuffer(_buffer);
        // Called for the number, not for the answer: DrawSubElement passes attributes alone, so
        // the render must know the number beforehand.
        render.IsDrawable(*subElements[i]);
        DrawSubElement(render, path, static_cast<unsigned>(*subElements[i]));
      }
    } else {
      DrawOnPath(render, path);
    }
  }
  // Runs even if nothing was drawn, to close what DrawRepresentation began with `context`.
  render.EndDrawRepresentation(*this, context);
  render.SetCurrentVertexBuffer(nullptr);
  if (render.GetRefinement() != 0) render.ActivateRefinement(0);
}

// Highlights the whole rep. A furtive path gets neither skins nor hidden edges and uses the
// furtive element type; otherwise the faces are drawn first if they are shown, and the edges
// follow.
void QORVizVertexBufferRep::DrawOnPath(QORRender& render, const QORRepPath& path) {
  const bool furtive = path.GetFurtive();
  const HighlightedFaces faces(render, HasEdges());
  MarkByEdges mark(render, GetBoundingElement(), !furtive && !faces.areShown);
  if (DrawsOutlines(render)) {
    const ElementType type(render, furtive ? QORVizFurtiveEdges : QORVizHighlightedEdges);
    DrawOutlines(render);
  }
  const QORViewModeScope rest(render, QORViewOutlines,
                              !DrawsOutlines(render) && render.ViewMode(QORViewOutlines));
  unsigned index = 0;
  if (!furtive && faces.areShown) {
    const ElementType type(render, faces.areWires ? QORVizEdges : QORVizSkins);
    const Polygons polygons(render, faces.areWires);
    DrawFaces(render, index);
  }
  render.InheritElementType(furtive ? QORVizFurtiveEdges : QORVizHighlightedEdges, 1);
  {
    // The highlight consists of edges, so they are switched on for this block even if the view
    // hides them; otherwise DrawEdges would pass over the visible ones.
    const QORViewModeScope shown(render, QORViewEdges, true);
    DrawEdges(render, index, !furtive);
    DrawWireEdges(render, index);
    DrawPoints(render, index);
  }
  mark.StandIn([&] {
    // A separate counter, so that drawing the faces in place of the mark leaves `index` where
    // DrawOther needs it.
    unsigned first = 0;
    DrawFaces(render, first);
  });
  // Other geometry must not inherit the type of highlighted edges, so this comes before DrawOther.
  render.InheritElementType(AnyElement, 1);
  DrawOther(render, index);
}

// True means that the index has been dealt with. On false, `index` has been reduced by the number
// of faces, if there is a set, and goes on to the edges.
bool QORVizVertexBufferRep::DrawFaceOnPath(QORRender& render, unsigned& index, bool asBorder) const {
  QORVizPrimitiveSet* const faces = GetSet(QORVizFace);
  // Without a face set the index can't be resolved, so the first available level stands for
  // whatever was asked for.
  if (!faces) {
    QORViz3DFace* const level = LODFace(GetFirstAvailableLOD());
    if (level) level->Draw(render);
    return level != nullptr;
  }
  const unsigned count = faces->GetNumberOfPrimitives();
  if (index >= count) {
    index -= count;
    return false;
  }
  auto* const face = static_cast<QORViz3DFace*>(faces->GetPrimitive(index));
  // The number is that of a face, even if the place is empty; going on would hit an edge by
  // mistake.
  if (!face) return true;
  unsigned edgeCount = 0;
  QORViz3DEdge** edges = nullptr;
  // If the border can't be had or is empty, the face itself is drawn, so the highlight doesn't get
  // lost.
  if (asBorder && SUCCEEDED(face->GetBorderEdges(edgeCount, edges)) && edgeCount != 0) {
    if (render.IsDrawable(QORGraphicAttributeSet(0xFD042410, 255)))
      std::for_each_n(edges, edgeCount, [&](QORViz3DEdge* edge) { edge->Draw(render); });
  } else if (render.IsDrawable(GetAttributes(*faces, index))) {
    face->Draw(render);
  }
  return true;
}

// `index` is the number that picking gave, counted over faces, edges, points, wires and other
// geometry. It shrinks with each set that doesn't contain it.
void QORVizVertexBufferRep::DrawSubElement(QORRender& render, const QORRepPath& path, unsigned index) {
  const bool furtive = path.GetFurtive(), picking = render.IsAPickingRender();
  const int edgeType = furtive ? QORVizFurtiveEdges : QORVizHighlightedEdges;
  {
    const HighlightedFaces faces(render, HasEdges());
    const int faceType = faces.areWires ? QORVizEdges : QORVizSkins;
    const bool asFace = !furtive && faces.areShown;
    const ElementType scope(render, asFace ? faceType : picking ? QORVizVolumes : edgeType);
    const Polygons polygons(render, faces.areWires);
    // The block ends the scopes for faces before edges or points are drawn.
    if (DrawFaceOnPath(render, index, !asFace)) return;
  }
  // Goes through the sets of the wanted types and stops at the one that has the index. With 6
  // faces, edge sets of 4 and 8, and 8 points, number 20 becomes 14 after the faces, then 10 and
  // 2, and so means point 2.
  const auto draw = [&](auto&& isWanted) {
    return std::any_of(_sets, _sets + _setCount, [&](QORVizPrimitiveSet* set) {
      if (!set || !isWanted(set->GetGeomType())) return false;
      const QORVizGeomType type = set->GetGeomType();
      // The leading colons are needed because the member DrawOnPath would otherwise hide the free
      // function.
      return ::DrawOnPath(render, *set, index, [&](unsigned i) {
        if (!IsEdgeType(type) && type != QORVizWireEdge) return GetAttributes(*set, i);
        const QORGraphicAttributeSet* const own = set->GetGraphicAttributeSet(i);
        return GetEdgeLook(own ? own : set->GetGraphicAttributeSet(), type, render).attributes;
      });
    });
  };
  render.InheritElementType(picking ? QORVizEdges : edgeType, 1);
  const bool isEdge = draw(IsEdgeType);
  render.InheritElementType(AnyElement, !picking);
  // The chain stops at the first hit. Its order is that of a picking render in DrawShading, with
  // points before wires.
  isEdge || draw(IsPointType) || draw([](QORVizGeomType type) { return type == QORVizWireEdge; }) ||
      draw([](QORVizGeomType type) { return type == QORVizOtherGeom; });
}
