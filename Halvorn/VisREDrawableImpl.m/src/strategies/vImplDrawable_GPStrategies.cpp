/*
 * Fills index and vertex buffers from a list of primitive parts that was built up beforehand. A
 * fill makes a fresh filler, points it at the destination and has it visit the entries in list
 * order, so an index fill and a vertex fill agree on their parts only if both lists were built
 * alike. The lists and the options outlive a fill; the cursor belongs to its filler.
 */
#include "strategies/vImplDrawable_GPStrategies.h"

#include <algorithm>

#include "strategies/VisGPDrawInfoFillers.h"

using IndexStrategy = vImplDrawable_GPIndexStrategy;
using VertexStrategy = vImplDrawable_GPVertexStrategy;

namespace {

// Gives the filler its buffer before the cursor, which is a position in that buffer. A filler that
// couldn't be created counts as a failed start.
bool Begin(VisGPDrawInfoFiller* filler, void* destination, size_t start, size_t size) {
  if (filler) filler->SetBuffer(destination, size);
  return filler && filler->SetBufferCursor(start);
}

}  // namespace

bool IndexStrategy::AddGraphicPrimitive(const QORGraphicPrimitive& gp, uint32_t baseVertex, uint32_t part) {
  _entries.push_back({QORHold(const_cast<QORGraphicPrimitive*>(&gp)), baseVertex, part});
  return true;
}

unsigned IndexStrategy::RemoveGraphicPrimitive(const QORGraphicPrimitive* gp) {
  std::erase_if(_entries, [&](const Entry& entry) { return entry.gp.get() == gp; });
  return 0;
}

bool IndexStrategy::CopyBufferData(vIDrawInfoStream&, void* destination, size_t start, size_t size,
                                   unsigned baseVertex, const vIDrawInfoStream::VBDesc*) {
  const auto filler = VisGPDrawInfoIBufferFiller::Create(_type, _options);
  if (!Begin(filler.get(), destination, start, size)) return false;
  for (const Entry& entry : _entries) {
    // Two shifts add up: an entry with base vertex 100 in a fill with base vertex 1000 is written
    // with 1100.
    filler->SetBaseVertex(entry.baseVertex + baseVertex);
    filler->SetSubPartIndex(entry.part);
    filler->VisitGraphicPrimitive(*entry.gp);
  }
  return filler->IsBufferEndReached() && filler->GetIgnoredIndexCount() == 0;
}

std::unique_ptr<VertexStrategy> VertexStrategy::Create(AttributesInfo attributes, bool lineStripsAllowed) {
  auto strategy = std::make_unique<VertexStrategy>();
  strategy->_attributes = attributes;
  strategy->_lineStripsAllowed = lineStripsAllowed;
  return strategy;
}

std::unique_ptr<VertexStrategy> VertexStrategy::Create(const QORUnicodeString& set, uint8_t dimension,
                                                       bool lineStripsAllowed) {
  auto strategy = Create(AttributesInfo(), lineStripsAllowed);
  strategy->_attributes.SetTextureDimension(dimension);
  strategy->_set = set;
  return strategy;
}

bool VertexStrategy::AddGraphicPrimitive(const QORGraphicPrimitive& gp, uint32_t part) {
  _entries.push_back({QORHold(const_cast<QORGraphicPrimitive*>(&gp)), part});
  return true;
}

// Takes out one entry per call, so a primitive that was added for three parts needs three calls to
// go.
unsigned VertexStrategy::RemoveGraphicPrimitive(const QORGraphicPrimitive* gp) {
  const auto found = std::ranges::find_if(_entries, [&](const Entry& entry) { return entry.gp.get() == gp; });
  if (found == _entries.end()) return 0;
  _entries.erase(found);
  return 1;
}

bool VertexStrategy::CopyBufferData(vIDrawInfoStream&, void* destination, size_t start, size_t size, unsigned,
                                    const vIDrawInfoStream::VBDesc* layout) {
  using Filler = VisGPDrawInfoVBufferFiller;
  // A named set wins over the layout of the fill, and that layout over the attributes given at
  // creation. The dimension of the set is kept in the attributes.
  const auto filler = _set     ? Filler::Create(*_set, _attributes.GetTextureDimension(), _lineStripsAllowed)
                      : layout ? Filler::Create(*layout, _lineStripsAllowed)
                               : Filler::Create(_attributes, _lineStripsAllowed);
  if (!Begin(filler.get(), destination, start, size)) return false;
  for (const Entry& entry : _entries) {
    filler->SetSubPartIndex(entry.part);
    filler->VisitGraphicPrimitive(*entry.gp);
  }
  return filler->IsBufferEndReached() && filler->GetIgnoredVertexCount() == 0;
}
