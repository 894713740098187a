#pragma once

#include <vector>

#include "System/QORBaseUnknown.h"
#include "System/QORHandler.h"
#include "mesh/QORVizPrimitive.h"
#include "primitives/QORGraphicPrimitive.h"

// The application object that stands for several primitives of a rep, each with its number there.
class QOR_EXPORT QORModelForSubElements : public QORBaseUnknown {
  QORDeclareClass;

  // Null changes nothing.
  void AddGraphicalObject(unsigned index, QORGraphicPrimitive* gp);
  void AddPrimitive(unsigned index, QORVizPrimitive* primitive);

  unsigned GetNumberOfPrimitives() const { return static_cast<unsigned>(_elements.size()); }
  // With a reference for the caller; null for the other kind, and outside.
  QORGraphicPrimitive* GetGraphicalObject(unsigned i) const;
  QORVizPrimitive* GetPrimitive(unsigned i) const;
  unsigned GetIndex(unsigned i) const { return i < _elements.size() ? _elements[i].index : 0; }

  // Of the same primitives in the same order.
  int IsEqual(const QORBaseUnknown* other) const override;

 private:
  struct Element {
    unsigned index;
    QORHandler<QORGraphicPrimitive> gp;
    QORHandler<QORVizPrimitive> primitive;
  };

  std::vector<Element> _elements;
};
