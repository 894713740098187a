#pragma once

#include <memory>

#include "System/QORBaseUnknown.h"
#include "System/list.h"

class QORBoundingElement;
class QORGraphicPrimitive;
class QORRep;

// Stand-ins for bounds, reps and primitives, for programs that derive from the classes of older interfaces.
// Each names the object that it stands for, without owning it; a copy names the same one.

class QOR_EXPORT QOROldBoundingElement : public QORBaseUnknown {
  QORDeclareClass;

  QOROldBoundingElement() = default;
  QOROldBoundingElement(const QOROldBoundingElement& source) : QORBaseUnknown(), _element(source._element) {}
  QOROldBoundingElement& operator=(const QOROldBoundingElement& source) {
    _element = source._element;
    return *this;
  }

  virtual QORBoundingElement* GetBoundingElement() const { return _element; }

 protected:
  QORBoundingElement* _element = nullptr;
};

// It starts with a new sphere, which ends with the last copy.
class QOR_EXPORT QOROld3DBoundingSphere : public QOROldBoundingElement {
  QORDeclareClass;

  QOROld3DBoundingSphere();

 private:
  std::shared_ptr<QORBoundingElement> _sphere;
};

// It leaves the children of its parents when it ends.
class QOR_EXPORT QOROldRep : public QORBaseUnknown {
  QORDeclareClass;

  QOROldRep() = default;
  QOROldRep(const QOROldRep& source) : QORBaseUnknown(), _parents(source._parents), _rep(source._rep) {}
  QOROldRep& operator=(const QOROldRep& source);
  ~QOROldRep() override;

  virtual QORRep* GetRep() const { return _rep; }
  virtual list<QOROldRep>* GetChildren() { return nullptr; }
  virtual list<QOROldRep>* GetParents() { return &_parents; }
  // Each stands once.
  virtual void AddParent(QOROldRep* parent);
  virtual void RemoveParent(QOROldRep* parent) { _parents.RemoveItem(parent); }

 protected:
  list<QOROldRep> _parents;
  QORRep* _rep = nullptr;
};

class QOR_EXPORT QOROld3DRep : public QOROldRep {
  QORDeclareClass;

 protected:
  QOROld3DBoundingSphere _boundingElement;
};

class QOR_EXPORT QOROldGraphicPrimitive : public QORBaseUnknown {
  QORDeclareClass;

  QOROldGraphicPrimitive() = default;
  QOROldGraphicPrimitive(const QOROldGraphicPrimitive& source) : QORBaseUnknown(), _gp(source._gp) {}
  QOROldGraphicPrimitive& operator=(const QOROldGraphicPrimitive& source) {
    _gp = source._gp;
    return *this;
  }

  virtual QORGraphicPrimitive* GetGraphicPrimitive() const { return _gp; }

 protected:
  QORGraphicPrimitive* _gp = nullptr;
};

class QOR_EXPORT QOROldDynamicGP : public QOROldGraphicPrimitive {
  QORDeclareClass;
};
