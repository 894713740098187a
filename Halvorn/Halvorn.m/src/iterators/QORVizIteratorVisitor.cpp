/*
 * Keeps the settings of a walk and supplies the defaults for whatever a client doesn't override.
 * Visit starts at the iterator of the root, which accepts the visitor and is handed no data. By
 * default no level is skipped and the elements end in an operation that does nothing.
 */
#include "iterators/QORVizIteratorVisitor.h"

#include "iterators/QORVizSceneGraphIterator.h"

// Shares the current properties under a reference of its own. The Stopped flag is copied with the
// other flags, so a copy of a stopped visitor is stopped too until its own Visit.
QORVizIteratorVisitor& QORVizIteratorVisitor::operator=(const QORVizIteratorVisitor& source) {
  _currentProperties = QORHold(source._currentProperties.get());
  _flags = source._flags;
  _neededSag = source._neededSag;
  _filters = source._filters;
  return *this;
}

QORVizIteratorVisitor::~QORVizIteratorVisitor() = default;

void QORVizIteratorVisitor::Visit(QORRep& rep) {
  Set(Stopped, 0);
  // The holder drops the iterator after the walk; a rep that gets none is passed over without a
  // sign.
  if (const QORHolder<QORVizSceneGraphIterator> root{CreateSceneGraphIterator(rep)})
    root->Accept(*this, nullptr);
}

unsigned QORVizIteratorVisitor::GetIterationFlags() const {
  // Gives 1 | 2 = 3, or 7 with ThreadSafe on. For a collection the same bits ask for primitives
  // and graphic properties.
  return QORVizIterateVertices | QORVizIterateNormals | (ThreadSafe() ? QORVizIterateThreadSafe : 0u);
}

void QORVizIteratorVisitor::SetFilters(unsigned count, const GUID* iids) {
  // A null `iids` makes an empty range whatever the count, and so clears the filters.
  _filters = std::vector<GUID>(iids, iids ? iids + count : iids);
}

// The array stays the visitor's own and is valid only until the filters are next set or assigned.
void QORVizIteratorVisitor::GetFilters(unsigned& count, const GUID*& iids) const {
  count = static_cast<unsigned>(_filters.size());
  iids = _filters.data();
}

QORVizIteratorVisitor* QORVizIteratorVisitor::PushReference() {
  return this;
}
void QORVizIteratorVisitor::PopReference(QORVizIteratorVisitor*) {}

QORVizIteratorRC QORVizIteratorVisitor::VisitSceneGraph(QORVizSceneGraphIterator&, void*&) {
  return QORVizIteratorContinue;
}
void QORVizIteratorVisitor::EndVisitSceneGraph(QORVizSceneGraphIterator&, void*) {}

QORVizIteratorRC QORVizIteratorVisitor::VisitCollection(QORVizCollectionIterator&, void*&) {
  return QORVizIteratorContinue;
}
void QORVizIteratorVisitor::EndVisitCollection(QORVizCollectionIterator&, void*) {}

QORVizIteratorRC QORVizIteratorVisitor::VisitBody(QORVizBodyIterator&, void*&) {
  return QORVizIteratorContinue;
}
void QORVizIteratorVisitor::EndVisitBody(QORVizBodyIterator&, void*) {}

void QORVizIteratorVisitor::VisitFace(QORVizFaceIterator& face) {
  VisitMesh(face);
}
void QORVizIteratorVisitor::VisitMesh(QORVizMeshIterator& mesh) {
  VisitPrimitive(mesh);
}
void QORVizIteratorVisitor::VisitEdge(QORVizEdgeIterator& edge) {
  VisitCurve(edge);
}
void QORVizIteratorVisitor::VisitCurve(QORVizCurveIterator& curve) {
  VisitPrimitive(curve);
}
void QORVizIteratorVisitor::VisitPoint(QORVizPointIterator& point) {
  VisitPrimitive(point);
}
void QORVizIteratorVisitor::VisitPrimitive(QORVizPrimitiveIterator&) {}
void QORVizIteratorVisitor::VisitTriangle(QORVizMeshIterator::QORVizMeshItem&) {}
