#include "reps/QOROldRep.h"

#include "System/QORHolder.h"
#include "geometry/QOR3DBoundingSphere.h"

QORImplementClass(QOROldBoundingElement, QORBaseUnknown);
QORImplementClass(QOROld3DBoundingSphere, QOROldBoundingElement);
QORImplementClass(QOROldRep, QORBaseUnknown);
QORImplementClass(QOROld3DRep, QOROldRep);
QORImplementClass(QOROldGraphicPrimitive, QORBaseUnknown);
QORImplementClass(QOROldDynamicGP, QOROldGraphicPrimitive);

QOROld3DBoundingSphere::QOROld3DBoundingSphere() : _sphere(new QOR3DBoundingSphere, QORReleaser()) {
  _element = _sphere.get();
}

// The copy knows the same parents, but isn't entered among their children.
QOROldRep& QOROldRep::operator=(const QOROldRep& source) {
  _parents = source._parents;
  _rep = source._rep;
  return *this;
}

// Parents are asked for their children here, so they must still exist.
QOROldRep::~QOROldRep() {
  for (QOROldRep* const parent : _parents) {
    if (list<QOROldRep>* const children = parent ? parent->GetChildren() : nullptr)
      children->RemoveItem(this);
  }
}

// Null, the rep itself and a known parent are passed over.
void QOROldRep::AddParent(QOROldRep* parent) {
  if (parent && parent != this && _parents.Find(parent) < 0) _parents.AppendItem(parent);
}
