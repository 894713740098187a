/*
 * Shows again what a path leads to, in the look of this rep, for example as a highlight. Draw
 * chooses the attributes, either its own or a palette colour by slot, and DrawShading replays the
 * path after a visibility test. The rep isn't told when the target moves, so its stored bounds are
 * infinite, and the true sphere is worked out from the path at each draw. That sphere starts at
 * the leaf and is carried outwards through the placement of each parent.
 */
#include "reps/QORVizBasePathElementRep.h"

#include <algorithm>
#include <ranges>

#include "ambiance/QORVisHighlightRenderingData.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORDrawOnPath.h"
#include "graph/QORVizElementType.h"
#include "render/QORRepRender.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DProjectionBagRep.h"
#include "reps/Vis3DBillboardRep.h"
#include "reps/Vis3DNodeGroupRep.h"
#include "support/QORSupport.h"
#include "twod/QOR2DBagRep.h"

QORImplementClass(QORVizBasePathElementRep, QOR3DRep);

namespace {

// Infinite for what a scaled world leaves as it is: where that lies depends on the view.
QOR3DBoundingSphere GetSphereOf(QORRep* leaf) {
  // A null leaf gets past both casts and ends up infinite too.
  if (leaf && leaf->IsA3DRep() && leaf->IsWorldScalable())
    return static_cast<QOR3DRep*>(leaf)->GetBoundsOf(QORContent::Whole);
  if (auto* const flat = QORSysDynamicCast<QOR2DRep>(leaf))
    return QOR3DBoundingSphere(flat->GetBoundsOf(QORContent::Whole));
  QOR3DBoundingSphere sphere;
  sphere.SetInfinite();
  return sphere;
}

// False where a rep places its content in a way of its own, which may depend on the view.
bool Place(QOR3DBoundingSphere& sphere, QORRep* parent) {
  if (!parent || !parent->IsWorldScalable()) return false;
  if (const auto* const bag = QORSysDynamicCast<QOR3DBagRep>(parent)) {
    // These are bags as well, so they must be ruled out before the matrix is applied as for a
    // plain bag.
    if (QORSysDynamicCast<Vis3DBillboardRep>(parent) || QORSysDynamicCast<Vis3DNodeGroupRep>(parent) ||
        QORSysDynamicCast<QOR3DProjectionBagRep>(parent))
      return false;
    if (bag->GetMatrix()) sphere *= *bag->GetMatrix();
    return true;
  }
  const auto* const flat = QORSysDynamicCast<QOR2DBagRep>(parent);
  // Other reps with a placement count as placed; those that have none and aren't 2D bags are
  // refused below.
  if (!flat && parent->GetPlacement()) return sphere *= *parent->GetPlacement(), true;
  if (!flat) return false;
  if (flat->GetMatrix()) {
    QORMathVector2Df u, v;
    QORMathPoint2Df origin;
    flat->GetMatrix()->GetComponents(u, v, origin);
    // The 2D axes become the first two of a 3D frame, with depth unchanged. With u = (2, 0), v =
    // (0, 2) and origin (5, 1), the point (1, 1, 0) goes to (7, 3, 0).
    sphere *= QOR4x4Matrix(QORMathVectorf(u.x, u.y, 0), QORMathVectorf(v.x, v.y, 0), QORMathVectorf(0, 0, 1),
                           QORMathVectorf(origin.x, origin.y, 0));
  }
  return true;
}

// Where the end of the path lies now.
QOR3DBoundingSphere GetSphereOf(const QORRepPath& path) {
  QORRep* const leaf = path[path.Size() - 1];
  QOR3DBoundingSphere sphere = GetSphereOf(leaf);
  if (!leaf) return sphere;
  // Goes from the innermost parent outwards, since each placement expects a sphere in the frame of
  // its own content. One that can't be followed makes the result infinite, and those further out
  // no longer matter.
  for (QORRep* const parent : QORListBagsOnPath(path) | std::views::reverse) {
    if (Place(sphere, parent)) continue;
    sphere.SetInfinite();
    break;
  }
  return sphere;
}

}  // namespace

QORVizBasePathElementRep::QORVizBasePathElementRep(QORRepPath* path, int elementTypeFlag)
    : _path(path), _isAmongHighlighted(elementTypeFlag != 0) {
  // Without a path the rep gets neither bounds nor a pick mode.
  if (!path) return;
  UpdateBoundingElement();
  QORRep::SetPickMode(1);
}

QORVizBasePathElementRep::QORVizBasePathElementRep(const QORVizBasePathElementRep& source)
    : QOR3DRep(),
      _path(source._path),
      _slot(source._slot),
      _isMultiColor(source._isMultiColor),
      _isAmongHighlighted(source._isAmongHighlighted) {
  QOR3DRep::SetBoundingElement(source.GetBoundingElement());
  QORRep::SetPickMode(1);
  SetManipulator(source.GetManipulator());
}

QORVizBasePathElementRep::~QORVizBasePathElementRep() = default;

// Unlike the copy constructor, this carries over the graphic attributes and the inheritance mode,
// but no manipulator.
QORVizBasePathElementRep* QORVizBasePathElementRep::MarkRest(int first, QORRep* bag) const {
  auto* const mark = new QORVizBasePathElementRep(_path.GetRest(first, bag).get(), _isAmongHighlighted);
  mark->_slot = _slot;
  mark->_isMultiColor = _isMultiColor;
  mark->SetGraphicAttributeSet(GetRepGAS());
  mark->SetInheritanceMode(GetInheritanceMode());
  return mark;
}

// What the path leads to moves without a word to the rep, so nothing may cull the bags that hold it.
void QORVizBasePathElementRep::UpdateBoundingElement() {
  if (!_path.Get()) return;
  QOR3DBoundingSphere sphere = GetSphereOf(*_path.Get()), infinite;
  infinite.SetInfinite();
  SetBoundingElement(sphere += infinite);
}

HRESULT QORVizBasePathElementRep::UpdateRepPath() {
  UpdateBoundingElement();
  return S_OK;
}

bool QORVizBasePathElementRep::IsInView(QORRender& render) {
  // Worked out anew for each draw, as the stored bounds are infinite and would cull nothing. The
  // path must not be null.
  const QOR3DBoundingSphere sphere = GetSphereOf(*_path.Get());
  return render.IsDrawable(GetRepGAS(), sphere, *this, nullptr) && !render.IsToSmall(sphere);
}

QORGraphicAttributeSet QORVizBasePathElementRep::GetLookOfSlot(const QORRender& render) const {
  const auto& palette = render.GetSupport()->GetHighlightRenderingData().palette;
  // A slot out of range takes the nearest end of the palette.
  const QORVisColor color =
      palette[std::clamp(_slot, QORColorPathElement::FirstSlot, QORColorPathElement::LastSlot)];
  QORGraphicAttributeSet attributes = GetRepGAS();
  // Slot colours are drawn opaque, whatever transparency the rep has.
  attributes.SetTransparentMode(0);
  attributes.SetColorRGBA(color.Red(), color.Green(), color.Blue(), 255);
  return attributes;
}

void QORVizBasePathElementRep::Draw(QORRender& render, int inside) {
  render.DrawRepresentation(*this);
  // A refusal here ends the drawing without the matching end calls.
  if (!render.DrawCompiledRep(*this)) return;
  // A rep that is both highlighted and lowlighted keeps its own attributes, even if it has a slot.
  const bool isBoth = GetRepGAS().GetHighlightMode() && GetRepGAS().GetLowlightMode();
  const bool takesColor = _isMultiColor && render.GetSupport() && !isBoth;
  if (takesColor)
    QORReplayedPath::DrawInheriting(*this, render, inside,
                                    GetInheritanceMode() | QORInheritColor | QORInheritAlpha,
                                    GetLookOfSlot(render));
  else
    QORReplayedPath::DrawInheriting(*this, render, inside, QORReplayedPath::GetInheritance(*this),
                                    GetRepGAS());
  render.EndDrawCompiledRep(*this);
  // Only the base of all renders has heard of the rep; it must not take it for the root of the next ones.
  void* unused = nullptr;
  // Naming the class keeps the call from reaching overrides in derived renders.
  render.QORRender::EndDrawRepresentation(*this, unused);
}

void QORVizBasePathElementRep::DrawShading(QORRender& render, int) {
  // IsInView dereferences the path, so IsDrawn is asked first. The caller's `inside` is ignored:
  // it speaks of the bags around this rep, not of the place that the path leads to.
  if (!_path.IsDrawn() || !IsInView(render)) return;
  const auto lock = QORReplayedPath::Lock();
  if (_isAmongHighlighted) render.InheritElementType(QORVizHighlightedElements, 1);
  const int furtive = render.GetFurtive();
  // A render that is furtive already is left alone; in either case the former value is put back
  // after the replay.
  if (_path.Get()->GetFurtive() && !furtive) render.SetFurtive(1);
  // The class test is what permits the cast below. For such culling and picking renders, compiled
  // reps are not ignored during the replay, and the former setting returns afterwards.
  const bool compiles = (render.IsACullingRender() || render.IsAPickingRender()) &&
                        render.GetMetaObject()->IsAKindOf(QORRepRender::MetaObject());
  const int ignored = compiles ? static_cast<QORRepRender&>(render).IgnoreCompiledRep() : 0;
  if (compiles) render.SetIgnoreCompiledRep(0);

  _path.Replay(render, _isMultiColor ? QOROnPathInOwnColor : QOROnPath);

  if (compiles) render.SetIgnoreCompiledRep(ignored);
  render.SetFurtive(furtive);
  render.InheritElementType(QORVizHighlightedElements, 0);
}
