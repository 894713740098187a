/*
 * Keeps the list of reps in step with a depth while a scene is walked, and carries the data of the
 * hit along when paths are copied. CopyHit serves both ways of copying, which treat the hidden
 * state and the rare record differently. Global answers go through the sheet matrix if that does
 * something while the frame does nothing, and through the frame otherwise.
 */
#include "picking/QORPickPath.h"

#include <algorithm>

#include "graph/QORRep.h"
#include "graph/QORRepWeakRef.h"

// Unlike assignment, this takes over the hidden state and the cloud frustum; the transient mark
// starts at 0.
QORPickPath::QORPickPath(const QORPickPath& other)
    : QORRepPath(other),
      _isHiddenKnown(other._isHiddenKnown),
      _isHidden(other._isHidden),
      _hiddenMode(other._hiddenMode),
      _rare(other._rare ? std::make_unique<Rare>(*other._rare) : nullptr) {
  CopyHit(other);
}

QORPickPath& QORPickPath::operator=(const QORPickPath& other) {
  if (this == &other) return *this;
  QORRepPath::operator=(other);
  CopyHit(other);
  if (!_rare && !other._rare) return *this;
  // A source without a record hands over the defaults, which clears what the target had.
  std::vector<float> frustum = std::move(MakeRare().cloudFrustum);  // stays
  *_rare = other.GetRare();
  _rare->cloudFrustum = std::move(frustum);
  return *this;
}

// A new field of the hit belongs here too, or both ways of copying lose it.
void QORPickPath::CopyHit(const QORPickPath& other) {
  _zBuffer = other._zBuffer;
  _isOnSkin = other._isOnSkin;
  _isOnTop = other._isOnTop;
  _depth = other._depth;
  _dimension = other._dimension;
  _deep = other._deep;
  _distance = other._distance;
  _id = other._id;
  _priority = other._priority;
  _intersection = other._intersection;
  _tangent = other._tangent;
  _normal = other._normal;
  _frame = other._frame;
}

const QORPickPath::Rare& QORPickPath::GetRare() const {
  // Never destroyed, so paths can still read it while the program ends.
  static const auto& none = *new Rare;
  return _rare ? *_rare : none;
}

QORPickPath::Rare& QORPickPath::MakeRare() {
  if (!_rare) _rare = std::make_unique<Rare>();
  return *_rare;
}

void QORPickPath::Pop() {
  if (_depth < 0) return;
  _elements.RemoveAt(_depth--);
}

// With the reps A and B and depth 1, loading C leaves A and C; after a Push, loading D gives A, C
// and D.
void QORPickPath::Load(const QORRep* rep) {
  if (!rep) return;
  if (_depth == -1)
    _depth = 0;
  else if (_depth == Size() - 1 && (*this)[_depth] == rep)
    return;  // reps are asked more than once
  else
    _elements.RemoveAt(_depth);
  if (HasSubElement()) Load(-1);  // they were those of another rep
  const int size = Size();
  AddRep(const_cast<QORRep&>(*rep), 0);
  // If nothing was added, the depth steps back to a rep that is there.
  if (Size() == size) --_depth;
}

// A list of one is overwritten in place, which spares a new list for each element visited.
void QORPickPath::Load(int subElement) {
  if (subElement == -1) {
    if (_subElements) SetSubElementList({});
  } else if (_subElements && _subElements->Size() == 1) {
    *(*_subElements)[0] = subElement;
  } else {
    list<int> one;
    one.AppendItem(&subElement);
    SetSubElementList(one);
  }
}

// The point, directions, dimension and priority keep their old values, so the next hit has to set
// them.
void QORPickPath::ForgetHit() {
  _deep = 1;
  _distance = 0;
  _id = 0;
  SetFrontSide(1);
  if (!_rare) return;
  _rare->primitiveItem = -1;
  _rare->primitiveKind = 0;
  _rare->cloudFrustum.clear();
}

void QORPickPath::SetPrimitiveItem(int index, unsigned kind) {
  if (index < 0) return;
  MakeRare().primitiveItem = index;
  _rare->primitiveKind = kind;
}

void QORPickPath::GetPrimitiveItem(int& index, unsigned& kind) const {
  index = GetRare().primitiveItem;
  kind = GetRare().primitiveKind;
}

void QORPickPath::SetMatrix(const QOR3x3Matrix& matrix) {
  // An identity needs no record, but must replace the matrix in one that exists.
  if (_rare || !matrix.IsIdentity()) MakeRare().sheetMatrix = matrix;
}

QORMathPoint QORPickPath::GetGlobalIntersectionPoint() const {
  if (!IsMovedOnSheet()) return _frame * _intersection;
  QORMathVector2Df a, b;
  QORMathPoint2Df origin;
  _rare->sheetMatrix.GetComponents(a, b, origin);
  // With a = (0, 1), b = (-1, 0) and origin (10, 0), the point (2, 3) goes to (7, 2).
  return QORMathPoint(_intersection.x * a.x + _intersection.y * b.x + origin.x,
                      _intersection.x * a.y + _intersection.y * b.y + origin.y, 0);
}

QORMathDirectionf QORPickPath::GetGlobalNormalVector() const {
  return IsMovedOnSheet() ? ToRootOnSheet(_normal) : _frame.MoveNormal(_normal);
}

QORMathDirectionf QORPickPath::GetGlobalTangentVector() const {
  return IsMovedOnSheet() ? ToRootOnSheet(_tangent) : _frame * _tangent;
}

// Only for paths that are moved on a sheet, since it reads the record unchecked.
QORMathDirectionf QORPickPath::ToRootOnSheet(const QORMathDirectionf& direction) const {
  const QORMathDirection2Df moved = _rare->sheetMatrix * QORMathDirection2Df(direction.x, direction.y);
  return QORMathDirectionf(moved.x, moved.y, 0);
}

void QORPickPath::SetAsHidden(unsigned char hidden, QORVizPickPathHiddenMode mode) {
  _isHiddenKnown = 1;
  _isHidden = hidden;
  _hiddenMode = mode;
}

// A 0 may also mean that SetAsHidden was never called.
unsigned char QORPickPath::IsHidden(QORVizPickPathHiddenMode& mode) const {
  mode = _hiddenMode;
  return _isHidden;
}

unsigned char QORPickPath::IsHidden(QORVizPickPathHiddenMode& mode, unsigned char& known) const {
  known = _isHiddenKnown;
  return IsHidden(mode);
}

void QORPickPath::SetOOCPCHLfrustum(const float (&planes)[6][4]) {
  MakeRare().cloudFrustum.assign(planes[0], planes[0] + 24);
}

void QORPickPath::GetOOCPCHLfrustum(float (&planes)[6][4]) const {
  // The stored list is empty or 24 long; when it is empty, the zeros remain.
  std::fill_n(planes[0], 24, 0.f);
  std::ranges::copy(GetRare().cloudFrustum, planes[0]);
}
