#pragma once

#include "iterators/QORVizCollectionIterator.h"

enum QORVizBodyType : int { QORVizBodyWithFaces = 0, QORVizBodyWithoutFaces = 1, QORVizBodyUnknown = 3 };

// The lists of a body. From the third on they follow QORGeomType.
enum QORVizBodyList : int {
  QORVizBodyFaces,
  QORVizBodyEdges,
  QORVizBodyBoundaryEdges,
  QORVizBodyInternalSharpEdges,
  QORVizBodyInternalSmoothEdges,
  QORVizBodyBoundaryPoints,
  QORVizBodyInternalSharpPoints,
  QORVizBodyInternalSmoothPoints,
  QORVizBodySurfacicPoints,
  QORVizBodyFreePoints,
  QORVizBodyWireEdges,
  QORVizBodyListCount
};

// The content of a modelled body, by what each primitive is in it. As a collection it gives one list after
// the other.
class QOR_EXPORT QORVizBodyIterator : public QORVizIndexedCollectionIterator {
  QORVizDeclareIterator(QORVizBodyIterator, "{4238908A-8C75-4E5C-ABB0-5CEBA89D1A1C}");

  void Accept(QORVizIteratorVisitor& visitor, void* data) override;
  // How far the tessellation is from the shape.
  virtual float GetSag() const;
  virtual QORVizBodyType GetType() const;

  // The first list holds face iterators and the second edge iterators; the others hold curve or point
  // iterators, as they are named. Null beyond a list, and for what doesn't belong in it.
  virtual unsigned GetNbElements(QORVizBodyList list) const;
  virtual QORVizPrimitiveIterator* GetElementIterator(QORVizBodyList list, unsigned index);
  virtual QORVizGraphicPropertiesIterator* GetElementGraphicProperties(QORVizBodyList list, unsigned index);

  unsigned GetNbFaces() const { return GetNbElements(QORVizBodyFaces); }
  QORVizFaceIterator* GetFaceIterator(unsigned index) {
    return static_cast<QORVizFaceIterator*>(GetElementIterator(QORVizBodyFaces, index));
  }
  unsigned GetNbEdges() const { return GetNbElements(QORVizBodyEdges); }
  QORVizEdgeIterator* GetEdgeIterator(unsigned index) {
    return static_cast<QORVizEdgeIterator*>(GetElementIterator(QORVizBodyEdges, index));
  }

 private:
  // The list of an item; its index becomes that within the list.
  QORVizBodyList Locate(unsigned& index) const;
  bool HasItem(unsigned index) override;
  QORVizPrimitiveIterator* CreatePrimitive(unsigned index) override;
  QORVizGraphicPropertiesIterator* CreateGraphicProperties(unsigned index) override;
};
