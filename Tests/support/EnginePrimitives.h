/*
 * Turns plain vectors of numbers into objects of the render engine and returns them in holders.
 * MakeVisPrimitive is the usual way in: it wraps the positions in a raw buffer and a vertices
 * description, then has AddIndexSet store the indices with their draw type. AddIndexSet can also
 * be called on its own for a primitive that exists already.
 */
#pragma once

#include <vector>

#include "Engine/VisCore.h"
#include "graph/VisAttribute.h"
#include "primitives/VisPrimitive.h"
#include "support/Held.h"

// Buffers and primitives of the render engine, made through its core factory.

inline VisCoreFactory& CoreFactory() {
  // The factory comes back through the reference, and is used without a check for null.
  VisCoreFactory* factory = nullptr;
  VisCoreFactory::GetCoreFactory(factory);
  return *factory;
}

template <class T>
Held<VisRawBuffer> MakeRawBuffer(const std::vector<T>& values,
                                 _VisRawBufferContentHint hint = VisRawBufferContent_Any) {
  VisRawBuffer* buffer = nullptr;
  // The size is in bytes: six 16-bit indices make 12.
  CoreFactory().CreateCPUGPURawBuffer(static_cast<unsigned>(values.size() * sizeof(T)),
                                      VisRawBufferAllocation_Default, hint, values.data(), &buffer);
  return Held<VisRawBuffer>(buffer);
}

// Three floats a vertex.
inline Held<VisVerticesDescription> MakePositions(const std::vector<float>& positions) {
  VisVerticesDescription* vertices = nullptr;
  CoreFactory().CreateVerticesDescription(&vertices);
  // The count is in vertices, so nine floats give 3; floats left over after the last full three
  // aren't counted. The raw buffer's holder ends with this statement.
  vertices->SetComponent(VisVertexComponent_Position, MakeRawBuffer(positions).get(),
                         static_cast<unsigned>(positions.size() / 3), 3, VisDataType_Float, 0,
                         VisVerticesDescriptionCardinality_PerVertex, 0);
  return Held<VisVerticesDescription>(vertices);
}

// Without indices the vertices follow one another.
inline void AddIndexSet(VisPrimitive& primitive, unsigned drawType,
                        const std::vector<uint16_t>& indices = {}) {
  VisIndicesDescription* description = nullptr;
  // With no indices the description stays null, and that null is stored with the draw type, so
  // there is still an entry to draw.
  if (!indices.empty()) {
    CoreFactory().CreateIndicesDescription(&description);
    description->SetIndices(MakeRawBuffer(indices).get(), static_cast<unsigned>(indices.size()),
                            VisDataType_UInt16, 0);
  }
  primitive.StoreIndicesDescription(Held<VisIndicesDescription>(description).get(), drawType);
}

inline Held<VisPrimitive> MakeVisPrimitive(const std::vector<float>& positions, unsigned drawType,
                                           const std::vector<uint16_t>& indices = {}) {
  // The holder has the primitive from the start, so it is released if a later step throws.
  Held<VisPrimitive> primitive(new VisPrimitive);
  primitive->SetVerticesDescription(MakePositions(positions).get());
  AddIndexSet(*primitive, drawType, indices);
  return primitive;
}

inline Held<VisAttribute> MakeAttribute(const QORGraphicAttributeSet& look) {
  Held<VisAttribute> attribute(new VisAttribute);
  attribute->SetGAS(look);
  return attribute;
}
