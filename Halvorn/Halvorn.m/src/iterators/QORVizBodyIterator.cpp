/*
 * Takes a visitor through a modelled body list by list, and presents the same lists as one indexed
 * collection. Accept asks the visitor which dimensions it wants and has AcceptList screen and
 * visit the elements. For the collection, Locate turns an index over all lists into a list and an
 * index within it, and the other private methods build on that. A subclass supplies the content;
 * the defaults describe an empty body.
 */
#include "iterators/QORVizBodyIterator.h"

#include "base/QORVizMetaClass.h"
#include "iterators/QORVizIteratorVisitor.h"

QORVizImplementIterator(QORVizBodyIterator, QORVizCollectionIterator, QORVizMetaIteratorBody);

namespace {

using Visitor = QORVizIteratorVisitor;

// Element comes from the parameter of `screen`, so a list has to be paired with the visitor method
// for its kind. An answer other than QORVizIteratorContinue passes over that element, not the rest
// of the list.
template <class Element>
void AcceptList(QORVizBodyIterator& body, QORVizBodyList list, Visitor& visitor,
                QORVizIteratorRC (Visitor::*screen)(Element&), void* data) {
  for (unsigned i = 0, count = body.GetNbElements(list); i < count && !visitor.IsStopped(); ++i) {
    const QORHolder<Element> element(static_cast<Element*>(body.GetElementIterator(list, i)));
    if (element && (visitor.*screen)(*element) == QORVizIteratorContinue && !visitor.IsStopped())
      element->Accept(visitor, data);
  }
}

}  // namespace

void QORVizBodyIterator::Accept(Visitor& visitor, void* data) {
  void* level = nullptr;
  if (visitor.VisitBody(*this, level) != QORVizIteratorContinue) return;
  const auto accept = [&](QORVizBodyList list, auto screen) {
    // Asked anew for each list, so the visitor may turn down the later ones.
    if (visitor.VisitSubElements()) AcceptList(*this, list, visitor, screen, data);
  };
  if (visitor.Visit3D()) accept(QORVizBodyFaces, &Visitor::VisitBodyFace);
  if (visitor.Visit2D()) {
    accept(QORVizBodyEdges, &Visitor::VisitBodyEdge);
    accept(QORVizBodyBoundaryEdges, &Visitor::VisitBodyBoundaryEdge);
    accept(QORVizBodyInternalSharpEdges, &Visitor::VisitBodyInternalSharpEdge);
    accept(QORVizBodyInternalSmoothEdges, &Visitor::VisitBodyInternalSmoothEdge);
    accept(QORVizBodyWireEdges, &Visitor::VisitBodyWireEdge);
  }
  if (visitor.Visit1D()) {
    accept(QORVizBodyBoundaryPoints, &Visitor::VisitBodyBoundaryPoint);
    accept(QORVizBodyInternalSharpPoints, &Visitor::VisitBodyInternalSharpPoint);
    accept(QORVizBodyInternalSmoothPoints, &Visitor::VisitBodyInternalSmoothPoint);
    accept(QORVizBodySurfacicPoints, &Visitor::VisitBodySurfacicPoint);
    accept(QORVizBodyFreePoints, &Visitor::VisitBodyFreePoint);
  }
  visitor.EndVisitBody(*this, level);
}

float QORVizBodyIterator::GetSag() const {
  return 0;
}
QORVizBodyType QORVizBodyIterator::GetType() const {
  return QORVizBodyUnknown;
}
unsigned QORVizBodyIterator::GetNbElements(QORVizBodyList) const {
  return 0;
}
QORVizPrimitiveIterator* QORVizBodyIterator::GetElementIterator(QORVizBodyList, unsigned) {
  return nullptr;
}
QORVizGraphicPropertiesIterator* QORVizBodyIterator::GetElementGraphicProperties(QORVizBodyList, unsigned) {
  return nullptr;
}

// Takes the size of each list off the index until it fits: with 2 faces and 3 edges, 4 becomes
// index 2 of the edges. Beyond the last list the answer is QORVizBodyListCount.
QORVizBodyList QORVizBodyIterator::Locate(unsigned& index) const {
  for (int i = 0; i < QORVizBodyListCount; ++i) {
    const auto list = static_cast<QORVizBodyList>(i);
    const unsigned count = GetNbElements(list);
    if (index < count) return list;
    index -= count;
  }
  return QORVizBodyListCount;
}

bool QORVizBodyIterator::HasItem(unsigned index) {
  return Locate(index) != QORVizBodyListCount;
}

QORVizPrimitiveIterator* QORVizBodyIterator::CreatePrimitive(unsigned index) {
  // Locate changes `index`, so it needs a statement of its own before the call; the arguments of
  // one call have no set order.
  const QORVizBodyList list = Locate(index);
  return GetElementIterator(list, index);
}

QORVizGraphicPropertiesIterator* QORVizBodyIterator::CreateGraphicProperties(unsigned index) {
  const QORVizBodyList list = Locate(index);
  return GetElementGraphicProperties(list, index);
}
