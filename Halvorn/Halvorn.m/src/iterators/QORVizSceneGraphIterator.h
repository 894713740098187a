#pragma once

#include "iterators/QORVizIterator.h"

class QOR3DBoundingSphere;
class QOR4x4Matrix;
class QORMathPointf;
class QORMathVectorf;
class QORRep;
class QORVizBodyIterator;
class QORVizCollectionIterator;

// One node of the graph. Its content is a body, sorted by what things are in it, or a plain collection.
class QOR_EXPORT QORVizSceneGraphIterator : public QORVizIterator {
  QORVizDeclareIterator(QORVizSceneGraphIterator, "{859F7FFC-58BC-4340-9E6E-BCCFC630D04E}");

  void Accept(QORVizIteratorVisitor& visitor, void* data) override;

  // -1 when it is not known.
  virtual int Is3D();
  virtual int IsLeaf();
  // What places the children. It fails for a node that leaves them where it is.
  virtual HRESULT GetMatrix(QOR4x4Matrix& matrix) const;
  // In the frame of the parents.
  virtual HRESULT GetBoundingSphere(QOR3DBoundingSphere& sphere);
  // S_OK when it lies in the plane, S_FALSE when not, E_NOTIMPL when only its content can tell.
  virtual HRESULT IsOnPlaneSupport(const QORMathPointf& point, const QORMathVectorf& normal);

  // Null beyond the count, and for a rep that has no iterator.
  virtual unsigned GetNbChildren();
  virtual QORVizSceneGraphIterator* GetChild(unsigned index);
  virtual unsigned GetNbParents();
  virtual QORVizSceneGraphIterator* GetParent(unsigned index);

  // The sag goes in as the one that is wanted and comes back as the body's own.
  virtual QORVizBodyIterator* GetBodyIterator(float& sag);
  virtual QORVizCollectionIterator* GetCollectionIterator();

 private:
  void AcceptContent(QORVizIteratorVisitor& visitor, void* data);
  void AcceptChildren(QORVizIteratorVisitor& visitor, void* data);
};

// A class that has no factory, nor any class above it, shows what it lists as its geometry, or its children.
// Null for a 2D rep without one: see QORVizIteratorFactory.h.
QOR_EXPORT QORVizSceneGraphIterator* CreateSceneGraphIterator(QORRep& rep);
// Null for a rep that is no body. Only one that refines itself looks at the sag.
QOR_EXPORT QORVizBodyIterator* CreateBodyIterator(QORRep& rep, float& sag);
