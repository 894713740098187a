/*
 * Keeps a list of 2D children under one optional matrix and draws, measures and streams them. New
 * children pass through Link, which tests them and ties both ends, and every use of the matrix
 * leaves the children's own data alone. Drawing follows one pattern: test whether the bag is to be
 * drawn, push the matrix if it moves anything, draw the children into the render which that gave,
 * then pop it. Bounds are measured per content from the placed boxes of the children. A
 * QORBagNesting on the stack ends the recursion when bags lie too deep in one another.
 */
#include "twod/QOR2DBagRep.h"

#include <utility>

#include "System/QORNewOrThrow.h"
#include "adapters/VisSG2DNodeAdapter.h"
#include "adapters/VisSGNodeGroupAdapter.h"
#include "base/QORSizeInBytes.h"
#include "base/QORVisBaseEnv.h"
#include "geometry/QOR3x3Matrix.h"
#include "graph/QORBagChildren.h"
#include "graph/QORBagNesting.h"
#include "graph/QORDrawOnPath.h"
#include "graph/QORInsideHidden.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR2DBagRep, QOR2DRep);

namespace {

using GroupAdapter = VisSGNodeGroupAdapter<VisSG2DNodeAdapter<IVisSG2DNodeGroup>>;

// The cast is unchecked and holds because Link refuses 3D reps before they enter the list.
QOR2DRep& As2D(QORRep* child) {
  return *static_cast<QOR2DRep*>(child);
}

}  // namespace

QOR2DBagRep::QOR2DBagRep(QORModelIdentificator& identificator, void* unused)
    : QOR2DRep(identificator, unused) {}

// The matrix is duplicated, since each bag releases its own in the destructor.
QOR2DBagRep::QOR2DBagRep(const QOR2DBagRep& source) : QOR2DRep(source) {
  if (source._matrix) _matrix = new QOR3x3Matrix(*source._matrix);
}

// The test for the bag itself has to come first: its matrix would otherwise be released before it
// is copied.
QOR2DBagRep& QOR2DBagRep::operator=(const QOR2DBagRep& source) {
  if (this == &source) return *this;
  QOR2DRep::operator=(source);
  if (_matrix) _matrix->Release();
  _matrix = source._matrix ? new QOR3x3Matrix(*source._matrix) : nullptr;
  // Without children it keeps the bounds of the source, as copies do.
  if (_children.Size() != 0) NotifyMatrixChange(true);
  return *this;
}

QOR2DBagRep::~QOR2DBagRep() {
  if (QORVisBaseEnv::IsQORRepAddRefReleaseMode()) {
    QORBagChildren::Destroy(*this, _children);
  } else {
    QORBagChildren::Empty(*this, _children);
  }
  if (_matrix) _matrix->Release();
}

QOR2DBagRep* QOR2DBagRep::CreateRep() {
  return new QOR2DBagRep;
}

void* QOR2DBagRep::operator new(size_t size) noexcept {
  return VisSGAllocate<GroupAdapter>(size);
}
void QOR2DBagRep::operator delete(void* rep) {
  VisSGFree(rep);
}

// A request for the group interface goes to the base as one for the node; other ids pass
// unchanged. GetIVisSG2DNodeGroup likewise casts the one interface that the rep has.
HRESULT QOR2DBagRep::QueryInterface(const IID& iid, void** out) {
  return QOR2DRep::QueryInterface(iid == IID_IVisSG2DNodeGroup ? IID_IVisSGNode : iid, out);
}

IVisSG2DNodeGroup* QOR2DBagRep::GetIVisSG2DNodeGroup() const {
  return static_cast<IVisSG2DNodeGroup*>(GetInterface());
}

void QOR2DBagRep::Destroy() {
  if (!QORBagChildren::IsHeld(*this)) QORBagChildren::Destroy(*this, _children);
  QORRep::Destroy();
}

unsigned QOR2DBagRep::GetSizeInBytes(int mode) {
  // One pointer per child and the matrix if there is one: three children without a matrix make 24
  // bytes where pointers have 8. The children's own sizes aren't in it.
  const size_t owned = _children.Size() * sizeof(void*) + (_matrix ? sizeof *_matrix : 0);
  return QORSizeInBytes(mode, sizeof(QOR2DBagRep), owned, 0,
                        [this](int m) { return QOR2DRep::GetSizeInBytes(m); });
}

// Children.

HRESULT QOR2DBagRep::Link(QORRep* child) {
  // The last test keeps ancestors out, since drawing and measuring would run in circles with one
  // among the children. AddParent comes before Append, so a refusal leaves the list as it was.
  if (!child || child == this || child->IsA3DRep() || QORBagChildren::IsBelow(*this, *child)) return E_FAIL;
  if (FAILED(child->AddParent(this))) return E_FAIL;
  QORBagChildren::Append(*this, _children, *child);
  return S_OK;
}

HRESULT QOR2DBagRep::AddChild(QORRep* child) {
  const HRESULT result = Link(child);
  if (SUCCEEDED(result)) SetInvalid();
  return result;
}

HRESULT QOR2DBagRep::AddChild(QORRep& child) {
  return AddChild(&child);
}

HRESULT QOR2DBagRep::AddChildren(QORRep& child) {
  return Link(&child);
}

void QOR2DBagRep::RemoveChildren(QORRep& child) {
  // RemoveParent is called only if the list held the child, so that a stranger keeps its parents.
  if (_children.RemoveUnique(&child)) child.RemoveParent(*this);
}

void QOR2DBagRep::RemoveChild(QORRep& child) {
  RemoveChildren(child);
  SetInvalid();
}

HRESULT QOR2DBagRep::RemoveChild(QORRep* child) {
  // Unlike the version with a reference, this one fails for a child that isn't here, and then
  // leaves the bounds valid.
  if (!child || !_children.HasUnique(child)) return E_FAIL;
  RemoveChild(*child);
  return S_OK;
}

void QOR2DBagRep::Empty() {
  QORBagChildren::Empty(*this, _children);
  SetInvalid();
}

list<QORRep>* QOR2DBagRep::GetChildren() {
  return &_children;
}

HRESULT QOR2DBagRep::StartIterationOnChildren(void*& iterator) {
  return QORBagChildren::StartIteration(_children, iterator);
}
HRESULT QOR2DBagRep::GetNextChild(void*& iterator, QORRep*& child) {
  return QORBagChildren::GetNext(_children, iterator, child);
}
HRESULT QOR2DBagRep::EndIterationOnChildren(void*& iterator) {
  return QORBagChildren::EndIteration(iterator);
}

// Placement and bounds.

bool QOR2DBagRep::IsMoved() const {
  // An identity matrix counts as no move, which spares the render a push and a pop.
  return _matrix && !_matrix->IsIdentity();
}

void QOR2DBagRep::SetMatrix(const QOR3x3Matrix& matrix) {
  // An existing matrix is overwritten in place, so a pointer from GetMatrix shows the new
  // placement. ResetMatrix and UnStream give that object up instead.
  if (_matrix) {
    *_matrix = matrix;
  } else {
    _matrix = new QOR3x3Matrix(matrix);
  }
  NotifyMatrixChange(true);
}

void QOR2DBagRep::ResetMatrix() {
  if (QOR3x3Matrix* const matrix = std::exchange(_matrix, nullptr)) matrix->Release();
  NotifyMatrixChange(true);
}

void QOR2DBagRep::ComputeBoundingElement(int show) {
  // The flag is turned round: `show` 0 asks the helper to count hidden children too.
  ComputeForEachContent(GetBox(), !show, [this](QORContent content) { return MeasureContent(content); });
}

bool QOR2DBagRep::MeasureContent(QORContent content) {
  // Each content starts from a fresh box, or the bounds of the one measured before would leak in.
  GetBox() = QOR2DBoundingBox();
  const QORBagNesting nesting;
  bool hasHidden = false;
  // Ends at the null past the last child, or at once when the bags are nested too deep.
  for (int i = 0; QORRep* const child = nesting.IsTooDeep() ? nullptr : _children[i]; ++i)
    hasHidden |= As2D(child).HandBounds(content, [this](QOR2DBoundingBox box) {
      if (_matrix) box *= *_matrix;
      AddBoundingElement(box);
    });
  // Reached without children as well, so an empty bag doesn't stay invalid.
  GetBox().SetValid();
  return hasHidden;
}

// Drawing.

int QOR2DBagRep::IsOkToDraw(QORRender& render, int inside) {
  return OkToDraw(render, inside);
}

// When nothing moves, the caller gets its own render back and has nothing to pop. When PushMatrix
// returns null, `pushed` is still true, so callers must test the render before they heed the flag.
QORRender* QOR2DBagRep::PushPlacement(QORRender& render, bool& pushed) {
  pushed = IsMoved();
  return pushed ? render.PushMatrix(*_matrix) : &render;
}

void QOR2DBagRep::Draw(QORRender& render, int inside) {
  DrawBag(render, inside);
}

void QOR2DBagRep::DrawShading(QORRender& render, int inside) {
  // OkToDraw works on a copy, since `inside` is needed unchanged for the last line.
  int wholeInside = inside;
  if (!OkToDraw(render, wholeInside)) return;
  const QORBagNesting nesting;
  if (nesting.IsTooDeep()) return;
  render.SetInside(wholeInside);
  bool moved;
  QORRender* const target = PushPlacement(render, moved);
  if (target) {
    target->PushReference();
    for (int i = 0; QORRep* const child = _children[i]; ++i) child->Draw(*target, wholeInside);
    target->PopReference();
    // Popped from the render that was pushed on, with the target it gave out.
    if (moved) render.PopMatrix(target);
  }
  // Reached also when the matrix was refused, so the render gets the caller's value back either
  // way.
  render.SetInside(inside);
}

void QOR2DBagRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  if (IsFiltered() || !QORIsPathIntact(*this, path)) return;
  const bool hidden = GetRepGAS().GetShowMode(), isHere = QORIsInDrawnSpace(GetRepGAS(), render);
  if (hidden && !isHere && !HighlightsHidden(render)) return;
  const QORInsideHidden marker(render, hidden && isHere);
  // As in a frame, since annotations may show what is hidden from here on. Only scissors have drawn their
  // polygons by themselves: on paths these have no outlines.
  const bool isScissor = IsAScissorRep();
  void* context = nullptr;
  if (isScissor && render.FilterRepresentation(*this)) return;
  int wholeInside = inside;
  if ((isScissor || render.DrawRepresentation(*this, inside, context)) && OkToDraw(render, wholeInside)) {
    const int inheritance = GetPathInheritance();
    render.InheritAttributes(&GetRepGAS(), inheritance);
    // A path that goes on leads to one child; one that ends here stands for the whole bag, so all
    // children are drawn.
    if (QORRep* const next = QORFollowPath(*this, path)) {
      DrawChildOnPath(render, wholeInside, path, *next);
    } else {
      for (int i = 0; QORRep* const child = _children[i]; ++i)
        DrawChildOnPath(render, wholeInside, path, *child);
    }
    // Undoes the inheritance above with the value derived from it; for 0 there is nothing to undo.
    if (inheritance) render.InheritAttributes(&GetRepGAS(), QOREndInheritance(inheritance));
  }
  // The two beginnings have different ends. EndDrawRepresentation also follows a
  // DrawRepresentation that declined, while a filtered scissor has already returned.
  if (isScissor)
    render.EndFilterRepresentation(*this);
  else
    render.EndDrawRepresentation(*this, context);
}

void QOR2DBagRep::DrawChildOnPath(QORRender& render, int inside, QORRepPath& path, QORRep& child) {
  const QORBagNesting nesting;
  if (nesting.IsTooDeep()) return;
  bool moved;
  QORRender* const target = PushPlacement(render, moved);
  if (!target) return;
  target->PushReference();
  QORDrawOnPath(child, *target, inside, path);
  target->PopReference();
  if (moved) render.PopMatrix(target);
}

// The children follow in frames of their own, which the format writes.

void QOR2DBagRep::Stream(QORStreamer& streamer, int) {
  QOR2DRep::Stream(streamer, 0);
  // This byte tells UnStream whether six floats follow: both axes, then the origin. A bag moved by
  // (5, 0) writes 1, then 1 0 0 1 5 0. An identity matrix is written too, since the pointer is
  // tested and not IsMoved.
  streamer.WriteUChar(_matrix != nullptr);
  if (!_matrix) return;
  QORMathVector2Df a, b;
  QORMathPoint2Df origin;
  _matrix->GetComponents(a, b, origin);
  const float components[] = {a.x, a.y, b.x, b.y, origin.x, origin.y};
  streamer.WriteFloat(components, 6);
}

void QOR2DBagRep::UnStream(QORStreamer& streamer) {
  QOR2DRep::UnStream(streamer);
  unsigned char isMoved;
  streamer.ReadUChar(isMoved);
  // Dropped before the flag is heeded, so that a bag read without a matrix doesn't keep its old
  // one.
  if (_matrix) std::exchange(_matrix, nullptr)->Release();
  if (!isMoved) return;
  float m[6];
  streamer.ReadFloat(m, 6);
  // Leaves the box as it was read.
  _matrix = QORNewOrThrow<QOR3x3Matrix>(QORMathVector2Df(m[0], m[1]), QORMathVector2Df(m[2], m[3]),
                                        QORMathPoint2Df(m[4], m[5]));
}
