/*
 * Draws the end of a path a second time by replaying the path, under the attributes of this rep.
 * The stored bounds are made infinite so that holders don't cull it, while DrawShading works out
 * the true box at each draw and culls by that.
 */
#include "twod/QORVizBasePathElement2DRep.h"

#include <ranges>

#include "graph/QORDrawOnPath.h"
#include "graph/QORVizElementType.h"
#include "render/QORRender.h"
#include "twod/QOR2DBagRep.h"

QORImplementClass(QORVizBasePathElement2DRep, QOR2DRep);

namespace {

constexpr int AnyElement = QORVizElementTypeCount;

QOR2DBoundingBox GetBoxOf(const QORRepPath& path) {
  QOR2DBoundingBox box;
  // Stays infinite when the path ends in something other than a 2D rep, so that it isn't culled by
  // mistake.
  box.SetInfinite();
  auto* const leaf = QORSysDynamicCast<QOR2DRep>(path[path.Size() - 1]);
  if (leaf) box = leaf->GetBoundsOf(QORContent::Whole);
  if (!leaf) return box;
  // Goes from the leaf outwards, since the matrix of the innermost bag acts first.
  for (QORRep* const parent : QORListBagsOnPath(path) | std::views::reverse) {
    const auto* const bag = QORSysDynamicCast<QOR2DBagRep>(parent);
    if (bag && bag->GetMatrix()) box *= *bag->GetMatrix();
  }
  return box;
}

}  // namespace

QORVizBasePathElement2DRep::QORVizBasePathElement2DRep(QORRepPath* path) : _path(path) {
  if (!path) return;
  UpdateBoundingElement();
  QORRep::SetPickMode(1);
}

QORVizBasePathElement2DRep::QORVizBasePathElement2DRep(const QORVizBasePathElement2DRep& source)
    : QOR2DRep(), _path(source._path) {
  // The copy starts from a default rep: it takes over the path, the bounds and the manipulator,
  // but not the graphic attributes.
  QOR2DRep::SetBoundingElement(source.GetBoundingElement());
  QORRep::SetPickMode(1);
  SetManipulator(source.GetManipulator());
}

QORVizBasePathElement2DRep::~QORVizBasePathElement2DRep() = default;

QORVizBasePathElement2DRep* QORVizBasePathElement2DRep::MarkRest(int first, QORRep* bag) const {
  // The new rep takes its own reference on the remaining path before the temporary holder lets go.
  auto* const mark = new QORVizBasePathElement2DRep(_path.GetRest(first, bag).get());
  mark->SetGraphicAttributeSet(GetRepGAS());
  mark->SetInheritanceMode(GetInheritanceMode());
  return mark;
}

// What the path leads to moves without a word to the rep, so nothing may cull the bags that hold it.
void QORVizBasePathElement2DRep::UpdateBoundingElement() {
  if (!_path.Get()) return;
  QOR2DBoundingBox box = GetBoxOf(*_path.Get()), infinite;
  infinite.SetInfinite();
  QOR2DRep::SetBoundingElement(box += infinite);
}

void QORVizBasePathElement2DRep::Draw(QORRender& render, int inside) {
  render.DrawRepresentation(*this);
  QORReplayedPath::DrawInheriting(*this, render, inside, QORReplayedPath::GetInheritance(*this), GetRepGAS());
}

void QORVizBasePathElement2DRep::DrawShading(QORRender& render, int) {
  if (!_path.IsDrawn()) return;
  // Computed afresh, because the stored box is infinite and the leaf may have moved since.
  const QOR2DBoundingBox box = GetBoxOf(*_path.Get());
  if (!render.IsDrawable(GetRepGAS(), box, *this) || render.IsToSmall(box)) return;
  // Held until the function returns, so it covers the whole replay.
  const auto lock = QORReplayedPath::Lock();
  render.InheritElementType(AnyElement, 1);
  _path.Replay(render);
  render.InheritElementType(AnyElement, 0);
}
