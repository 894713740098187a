/*
 * Leads a visitor through a node of the scene graph: the node itself, its content, its children,
 * and last the closing call. Children are visited by a second visitor that comes from
 * PushReference, and a stop in there is carried back to the outer one. The methods at the end are
 * defaults for a node that knows nothing of itself.
 */
#include "iterators/QORVizSceneGraphIterator.h"

#include "base/QORVizMetaClass.h"
#include "iterators/QORVizBodyIterator.h"
#include "iterators/QORVizIteratorVisitor.h"

QORVizImplementIterator(QORVizSceneGraphIterator, QORVizIterator, QORVizMetaIteratorSceneGraph);

void QORVizSceneGraphIterator::Accept(QORVizIteratorVisitor& visitor, void* data) {
  void* level = nullptr;
  // Any other answer skips the content, the children and EndVisitSceneGraph. `level` is the
  // visitor's own, filled in here and handed back at the end.
  if (visitor.VisitSceneGraph(*this, level) != QORVizIteratorContinue) return;
  if (visitor.VisitLeafs() && !visitor.IsStopped()) AcceptContent(visitor, data);
  // The default -1 of IsLeaf counts as a leaf, so a node must answer 0 for its children to be
  // visited.
  if (!visitor.IsStopped() && !IsLeaf()) AcceptChildren(visitor, data);
  visitor.EndVisitSceneGraph(*this, level);
}

void QORVizSceneGraphIterator::AcceptContent(QORVizIteratorVisitor& visitor, void* data) {
  float sag = visitor.GetNeededBodySag();
  QORHolder<QORVizCollectionIterator> content(GetBodyIterator(sag));
  // A body goes first; the plain collection is asked for only when there is none.
  if (!content) content.reset(GetCollectionIterator());
  if (content) content->Accept(visitor, data);
}

void QORVizSceneGraphIterator::AcceptChildren(QORVizIteratorVisitor& visitor, void* data) {
  QORVizIteratorVisitor* const inner = visitor.PushReference();
  // Without an inner visitor the children are passed over, and the visit itself goes on.
  if (!inner) return;
  // An earlier visit may have stopped it.
  inner->Set(QORVizIteratorVisitor::Stopped, 0);
  for (unsigned i = 0, count = GetNbChildren(); i < count && !inner->IsStopped() && !visitor.IsStopped();
       ++i) {
    if (const QORHolder<QORVizSceneGraphIterator> child{GetChild(i)}) child->Accept(*inner, data);
  }
  // Has to come before PopReference, which takes the inner visitor back.
  if (inner->IsStopped()) visitor.StopIteration();
  visitor.PopReference(inner);
}

int QORVizSceneGraphIterator::Is3D() {
  return -1;
}
int QORVizSceneGraphIterator::IsLeaf() {
  return -1;
}
HRESULT QORVizSceneGraphIterator::GetMatrix(QOR4x4Matrix&) const {
  return E_NOTIMPL;
}
HRESULT QORVizSceneGraphIterator::GetBoundingSphere(QOR3DBoundingSphere&) {
  return E_NOTIMPL;
}
HRESULT QORVizSceneGraphIterator::IsOnPlaneSupport(const QORMathPointf&, const QORMathVectorf&) {
  return E_NOTIMPL;
}
unsigned QORVizSceneGraphIterator::GetNbChildren() {
  return 0;
}
QORVizSceneGraphIterator* QORVizSceneGraphIterator::GetChild(unsigned) {
  return nullptr;
}
unsigned QORVizSceneGraphIterator::GetNbParents() {
  return 0;
}
QORVizSceneGraphIterator* QORVizSceneGraphIterator::GetParent(unsigned) {
  return nullptr;
}
QORVizBodyIterator* QORVizSceneGraphIterator::GetBodyIterator(float&) {
  return nullptr;
}
QORVizCollectionIterator* QORVizSceneGraphIterator::GetCollectionIterator() {
  return nullptr;
}
