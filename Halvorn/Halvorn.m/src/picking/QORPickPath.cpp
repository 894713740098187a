#include "picking/QORPickPath.h"

#include <algorithm>

#include "graph/QORRep.h"
#include "graph/QORRepWeakRef.h"

QORPickPath::QORPickPath(const QORPickPath& other) : QORRepPath(other), _hidden(other._hidden) {
  CopyHit(other);
  _cloudFrustum = other._cloudFrustum;
}

QORPickPath& QORPickPath::operator=(const QORPickPath& other) {
  if (this == &other) return *this;
  QORRepPath::operator=(other);
  CopyHit(other);
  return *this;
}

void QORPickPath::CopyHit(const QORPickPath& other) {
  _depth = other._depth;
  _matrix = other._matrix;
  _2DMatrix = other._2DMatrix;
  _dimension = other._dimension;
  _deep = other._deep;
  _distance = other._distance;
  _zBuffer = other._zBuffer;
  _isOnSkin = other._isOnSkin;
  _id = other._id;
  _priority = other._priority;
  _intersection = other._intersection;
  _tangent = other._tangent;
  _normal = other._normal;
  _primitiveItem = other._primitiveItem;
  _primitiveKind = other._primitiveKind;
}

void QORPickPath::RemoveCurrent() {
  QORRepWeakRef* const current = _elements[_depth];
  if (!current) return;
  _elements.RemoveAt(_depth);
  current->Release();
}

void QORPickPath::Pop() {
  if (_depth < 0) return;
  RemoveCurrent();
  --_depth;
}

void QORPickPath::Load(const QORRep* rep) {
  if (!rep) return;
  if (_depth == -1)
    _depth = 0;
  else if (_depth == Size() - 1 && (*this)[_depth] == rep)
    return;  // reps are asked more than once
  else
    RemoveCurrent();
  if (HasSubElement()) Load(-1);  // they were those of another rep
  const int size = Size();
  AddRep(const_cast<QORRep&>(*rep), 0);
  if (Size() == size) --_depth;
}

void QORPickPath::Load(int subElement) {
  if (subElement == -1) {
    SetSubElementList({});
  } else if (_subElements.Size() == 1) {
    *_subElements[0] = subElement;
  } else {
    list<int> one;
    one.AppendItem(&subElement);
    SetSubElementList(one);
  }
}

void QORPickPath::ForgetHit() {
  _deep = 1;
  _id = 0;
  _primitiveItem = -1;
  _primitiveKind = 0;
  _cloudFrustum.clear();
  SetFrontSide(1);
}

void QORPickPath::SetPrimitiveItem(int index, unsigned kind) {
  if (index < 0) return;
  _primitiveItem = index;
  _primitiveKind = kind;
}

void QORPickPath::GetPrimitiveItem(int& index, unsigned& kind) const {
  index = _primitiveItem;
  kind = _primitiveKind;
}

const QORMathPointf& QORPickPath::GetIntersection() const {
  return _intersectionf = QORMathPointf(_intersection);
}

QORMathPoint QORPickPath::GetGlobalIntersectionPoint() const {
  if (!IsMovedOnSheet()) return _matrix * _intersection;
  QORMathVector2Df a, b;
  QORMathPoint2Df origin;
  _2DMatrix.GetComponents(a, b, origin);
  return QORMathPoint(_intersection.x * a.x + _intersection.y * b.x + origin.x,
                      _intersection.x * a.y + _intersection.y * b.y + origin.y, 0);
}

QORMathDirectionf QORPickPath::ToRoot(const QORMathDirectionf& direction) const {
  if (!IsMovedOnSheet()) return _matrix * direction;
  const QORMathDirection2Df moved = _2DMatrix * QORMathDirection2Df(direction.x, direction.y);
  return QORMathDirectionf(moved.x, moved.y, 0);
}

void QORPickPath::SetAsHidden(unsigned char hidden, QORVizPickPathHiddenMode mode) {
  _hidden = {1, hidden, mode};
}

unsigned char QORPickPath::IsHidden(QORVizPickPathHiddenMode& mode) const {
  mode = _hidden.mode;
  return _hidden.value;
}

unsigned char QORPickPath::IsHidden(QORVizPickPathHiddenMode& mode, unsigned char& known) const {
  known = _hidden.known;
  return IsHidden(mode);
}

void QORPickPath::SetOOCPCHLfrustum(const float (&planes)[6][4]) {
  _cloudFrustum.assign(planes[0], planes[0] + 24);
}

void QORPickPath::GetOOCPCHLfrustum(float (&planes)[6][4]) const {
  std::fill_n(planes[0], 24, 0.f);
  std::ranges::copy(_cloudFrustum, planes[0]);
}
