#pragma once

#include "System/QORHolder.h"
#include "base/QORVizMetaClass.h"
#include "iterators/QORVizMeasurableIterator.h"
#include "primitives/QORGraphicPrimitive.h"

// Null unless the primitive, graphic or packed, is of this kind.
template <class Class, class Primitive>
Class* AsKind(Primitive* primitive, const QORVizMetaClass& kind) {
  return primitive && primitive->IsAKindOf(kind) ? static_cast<Class*>(primitive) : nullptr;
}

// What an iterator gains on a graphic primitive: it holds it, and has its identifier and its exact shape.
template <class Base>
class IteratorOnGP : public Base {
 public:
  template <class... Arguments>
  explicit IteratorOnGP(QORGraphicPrimitive& gp, Arguments&&... arguments)
      : Base(std::forward<Arguments>(arguments)...), _gp(QORHold(&gp)) {}

  unsigned GetID() override { return _gp->GetZRWId(); }
  QORVizMeasurableIterator* GetMeasurableIterator() override {
    if (!_measurable) _measurable.reset(QORVizCreateGPMeasurableIterator(_gp.get()));
    return QORHold(_measurable.get()).release();
  }

 protected:
  const QORHolder<QORGraphicPrimitive> _gp;

 private:
  QORHolder<QORVizMeasurableIterator> _measurable;
};
