/*
 * Draws its children under an optional matrix and a list of filters, and culls them by a bounding
 * sphere. Draw and DrawPath both end in VisitInside, which tests visibility, pushes matrix and
 * filters, lets the caller draw and then undoes it all. Bounds are gathered in the children's
 * frame and then moved by the matrix. How the bag ends decides over its children: after Destroy,
 * or outside a graph, they are cleared, otherwise only unlinked.
 */
#include "reps/QORVid3DBagRep.h"

#include <algorithm>
#include <ranges>
#include <utility>

#include "base/QORSizeInBytes.h"
#include "filters/QORVisFilter.h"
#include "geometry/QOR4x4Matrix.h"
#include "geometry/QORPlace.h"
#include "graph/QORBagChildren.h"
#include "graph/QORDrawOnPath.h"
#include "graph/QORInsideHidden.h"
#include "graph/QORLastLink.h"
#include "graph/QORRepChange.h"

QORImplementClass(QORVid3DBagRep, QOR3DRep);

QORVid3DBagRep* QORVid3DBagRep::CreateRep() {
  return new QORVid3DBagRep;
}

QORVid3DBagRep::QORVid3DBagRep() = default;

QORVid3DBagRep::QORVid3DBagRep(const QORVid3DBagRep& source) : QOR3DRep(source) {
  // Each bag releases its own matrix, so the copy needs a separate one; the filters are shared and
  // only held once more.
  if (source._matrix) _matrix = new QOR4x4Matrix(*source._matrix);
  for (const auto& filter : source._filters) AddFilter(filter.get());
}

QORVid3DBagRep& QORVid3DBagRep::operator=(const QORVid3DBagRep& source) {
  // Without this test, EmptyFilters would clear the very list that the loop after it reads.
  if (this == &source) return *this;
  QOR3DRep::operator=(source);
  source._matrix ? SetMatrix(*source._matrix) : ResetMatrix();
  EmptyFilters();
  for (const auto& filter : source._filters) AddFilter(filter.get());
  SetInvalid();
  return *this;
}

QORVid3DBagRep::~QORVid3DBagRep() {
  const bool isDeleted = _isDestroyed || !BelongsToGraph();  // maybe while others held it
  isDeleted ? ClearChildren() : QORBagChildren::Empty(*this, _children);
  QORBagChildren::ReleaseMatrix(_matrix);
}

void QORVid3DBagRep::Destroy() {
  // Set before anything else, because the destructor reads it and may run much later, when the
  // last holder lets go.
  _isDestroyed = true;
  if (QOREndContent(*this, [this] { ClearChildren(); })) QORRep::Destroy();
}

unsigned QORVid3DBagRep::GetSizeInBytes(int mode) {
  return QORSizeInBytes(mode, sizeof *this, 0, _matrix ? sizeof *_matrix : 0,
                        [this](int m) { return QOR3DRep::GetSizeInBytes(m); });
}

// Children.

HRESULT QORVid3DBagRep::AddChild(QORRep& child) {
  const HRESULT result = AddChildren(child);
  if (SUCCEEDED(result)) SetInvalid();
  return QORBagChildren::Tell(result, *this, &child);
}

HRESULT QORVid3DBagRep::AddChild(QORRep* child) {
  return child ? AddChild(*child) : E_FAIL;
}

HRESULT QORVid3DBagRep::AddChildren(QORRep& child) {
  // The test for 3D reps is also what allows ComputeBoundingElement to cast children without
  // asking. IsBelow keeps out ancestors, which would close a cycle.
  if (&child == this || !child.IsA3DRep() || child.GetRefCount() < 1 || QORBagChildren::IsBelow(*this, child))
    return E_FAIL;
  // Linking comes first, so a child that is refused never reaches the list.
  if (!QORBagChildren::Link(*this, child)) return E_FAIL;
  QORBagChildren::Append(*this, _children, child);
  return S_OK;
}

void QORVid3DBagRep::RemoveChild(QORRep& child) {
  RemoveChild(&child);
}

HRESULT QORVid3DBagRep::RemoveChild(QORRep* child) {
  if (!_children.HasUnique(child)) return E_FAIL;
  RemoveChildren(*child);
  SetInvalid();
  return S_OK;
}

void QORVid3DBagRep::RemoveChildren(QORRep& child) {
  // The parent link is given back only if the child really was in the list.
  if (_children.RemoveUnique(&child)) child.RemoveParent(*this);
}

void QORVid3DBagRep::Empty() {
  QORBagChildren::Empty(*this, _children);
  SetInvalid();
}

void QORVid3DBagRep::ClearChildren() {
  QORBagChildren::Clear(*this, _children);
}

// Matrix and filters.

void QORVid3DBagRep::SetMatrix(const QOR4x4Matrix& matrix) {
  // An existing matrix is overwritten in place, so pointers from GetMatrix stay valid and see the
  // new values.
  if (_matrix) {
    *_matrix = matrix;
  } else {
    _matrix = new QOR4x4Matrix(matrix);
  }
  QORCheckPlacement(*_matrix);
  NotifyMatrixChange(true);
}

void QORVid3DBagRep::ResetMatrix() {
  if (!_matrix) return;
  // The member is null before the old matrix is released and before anyone is told, so listeners
  // find the bag already without it.
  QORBagChildren::ReleaseMatrix(std::exchange(_matrix, nullptr));
  NotifyMatrixChange(true);
}

HRESULT QORVid3DBagRep::AddFilter(QORVisFilter* filter) {
  if (!filter || std::ranges::count(_filters, filter, &QORHolder<QORVisFilter>::get)) return E_FAIL;
  _filters.push_back(QORHold(filter));
  QORTellChange(*this, QORChange::Settings);
  return S_OK;
}

HRESULT QORVid3DBagRep::RemoveFilter(QORVisFilter* filter) {
  // The erased count is 0 for a filter that the bag doesn't have; then nobody is told of a change.
  if (!std::erase_if(_filters, [=](const auto& own) { return own.get() == filter; })) return E_FAIL;
  QORTellChange(*this, QORChange::Settings);
  return S_OK;
}

void QORVid3DBagRep::EmptyFilters() {
  if (_filters.empty()) return;
  _filters.clear();
  QORTellChange(*this, QORChange::Settings);
}

// Drawing.

void QORVid3DBagRep::Draw(QORRender& render, int inside) {
  DrawBag(render, inside);
}

void QORVid3DBagRep::DrawShading(QORRender& render, int inside) {
  VisitInside(render, inside, [this](QORRender& inner, int wholeInside) {
    // The list is read anew at each step and ends at the first null.
    for (int i = 0; QORRep* const child = _children[i]; ++i) child->Draw(inner, wholeInside);
  });
}

void QORVid3DBagRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  if (!render.IsTraverseDrawPath() || !QORIsPathIntact(*this, path)) return;
  QORRep* const next = QORFollowPath(*this, path);
  // No next rep means that the path ends at this bag, so all of it is drawn.
  if (!next) return Draw(render, inside);
  const QORInsideHidden marker(render, IsHidden() && !render.IsShowSpace());
  void* context = nullptr;
  if (render.DrawRepresentation(*this, inside, context))
    VisitInside(render, inside,
                [&](QORRender& inner, int wholeInside) { QORDrawOnPath(*next, inner, wholeInside, path); });
  render.EndDrawRepresentation(*this, context);
}

// Calls `visit` with the render for the children, unless that refuses the bag or its matrix.
void QORVid3DBagRep::VisitInside(QORRender& render, int inside, auto&& visit) {
  int wholeInside = inside;
  if (!OkToDraw(render, &wholeInside)) return;
  render.SetInside(wholeInside);
  // Taken once, so that the pop matches the push even if the member changes during the visit.
  QOR4x4Matrix* const matrix = _matrix;
  // Without a matrix the children use the same render. A null from PushMatrix skips them, but
  // `inside` is still put back at the end.
  if (QORRender* const inner = matrix ? render.PushMatrix(*matrix) : &render) {
    for (const auto& filter : _filters) inner->PushFilter(filter.get());
    inner->PushReference();
    visit(*inner, wholeInside);
    inner->PopReference();
    // Filters leave in the opposite order: pushed as A, B, they are popped as B, A.
    for (const auto& filter : _filters | std::views::reverse) inner->PopFilter(filter.get());
    if (matrix) render.PopMatrix(inner);
  }
  render.SetInside(inside);
}

bool QORVid3DBagRep::IsWanted(QORRender& render, int inside) {
  // Inside a volume already known to be wholly in view, the bounds need no test; only the
  // attributes count.
  return inside ? render.IsDrawable(GetRepGAS(), *this, nullptr)
                : render.IsDrawable(GetRepGAS(), GetBoundsFor(render), *this, nullptr);
}

int QORVid3DBagRep::IsOkToDraw(QORRender& render, int inside) {
  // Other renders get a yes here and are tested in OkToDraw.
  return !render.IsAPickingRender() || IsWanted(render, inside);
}

// Changes `inside` for the children: if it comes in as 0 and the sphere lies wholly in view, it
// leaves as 1, and they skip their own bounds tests.
int QORVid3DBagRep::OkToDraw(QORRender& render, int* inside) {
  // Renders that measure test everything.
  if (*inside == 1 && render.IsA3DBoundingBoxRender()) *inside = 0;
  if (!IsWanted(render, *inside)) return 0;
  if (!*inside && render.IsInside(GetBoundsFor(render))) *inside = 1;
  return 1;
}

// Bounds.

void QORVid3DBagRep::ComputeBoundingElement(int show) {
  ComputeForEachContent(GetSphere(), !show, [this](QORContent content) {
    // The order matters: the children's spheres are joined in their own frame, and the matrix then
    // moves the sum once. An empty bag is marked valid as well.
    ResetBoundingElement();
    QORSphereAroundAll all;
    bool hasHidden = false;
    for (QORRep* const child : _children)
      hasHidden |= AddBoundsOf(*static_cast<QOR3DRep*>(child), content, all);
    AddBoundingElement(all.Get());
    if (_matrix && !_matrix->IsIdentity()) GetSphere() *= *_matrix;
    GetSphere().SetValid();
    return hasHidden;
  });
}

void QORVid3DBagRep::UpdateBoundingElement(const QOR3DBoundingSphere& sphere) {
  QOR3DBoundingSphere moved = sphere;
  // The bag's own bounds lie in its parent's frame, so the sphere is moved before it is added.
  if (_matrix) moved *= *_matrix;
  AddBoundingElement(moved);
  InvalidateHolders();
}
