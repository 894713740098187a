/*
 * Passes three queries about the vertices and indices of a primitive on to the adapted object and
 * returns its results as they come. Output arguments are filled by that object alone; nothing is
 * checked, kept or converted on the way.
 */
#pragma once

#include "adapters/VisSGAdapter.h"

// Adapter of a VisPrimitive, for IVisSGCustomPrimitive and the interface below it.
template <class Interface, class Primitive>
class VisSGCustomPrimitiveAdapter : public VisSGPrimitiveAdapter<Interface, Primitive> {
 public:
  HRESULT GetVerticesDescription(VisVerticesDescription*& vertices) override {
    return this->Adapted()->GetVerticesDescription(vertices);
  }
  HRESULT GetNumberOfIndicesDescription(unsigned& count) override {
    return this->Adapted()->GetNumberOfIndicesDescription(count);
  }
  HRESULT RetrieveIndicesDescription(unsigned index, VisIndicesDescription*& indices,
                                     unsigned& drawType) override {
    return this->Adapted()->RetrieveIndicesDescription(index, indices, drawType);
  }
};
