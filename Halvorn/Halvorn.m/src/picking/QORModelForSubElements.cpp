/*
 * Keeps a list of primitives of either kind, each with its number, in the order in which they were
 * added, and compares such lists.
 */
#include "picking/QORModelForSubElements.h"

#include <algorithm>

#include "System/QORHolder.h"

QORImplementClass(QORModelForSubElements, QORBaseUnknown);

void QORModelForSubElements::AddGraphicalObject(unsigned index, QORGraphicPrimitive* gp) {
  if (gp) _elements.push_back({index, gp, nullptr});
}

void QORModelForSubElements::AddPrimitive(unsigned index, QORVizPrimitive* primitive) {
  if (primitive) _elements.push_back({index, nullptr, primitive});
}

QORGraphicPrimitive* QORModelForSubElements::GetGraphicalObject(unsigned i) const {
  // The temporary holder takes a reference and release() hands it to the caller, while the list
  // keeps its own.
  return i < _elements.size() ? QORHold<QORGraphicPrimitive>(_elements[i].gp).release() : nullptr;
}

QORVizPrimitive* QORModelForSubElements::GetPrimitive(unsigned i) const {
  return i < _elements.size() ? QORHold<QORVizPrimitive>(_elements[i].primitive).release() : nullptr;
}

int QORModelForSubElements::IsEqual(const QORBaseUnknown* other) const {
  const auto* const model = QORSysDynamicCast<QORModelForSubElements>(other);
  // The numbers aren't compared, and two empty lists are equal.
  return model && std::ranges::equal(_elements, model->_elements, [](const Element& a, const Element& b) {
           return a.gp == b.gp && a.primitive == b.primitive;
         });
}
