/*
 * Keeps the attributes in one malloc array beside the primitives of the base set, first those of
 * the ordinary primitives, then those of the merged ones. AllocateVBOPrimitives has to make the
 * room before SetVBOPrimitive can fill it, and streams carry only the ordinary part. The array may
 * be null; then lookups answer null and nothing is stored for merged primitives.
 */
#include "mesh/QORVizExtendedPrimitiveSet.h"

#include <algorithm>
#include <cstdlib>
#include <new>
#include <utility>

#include "graph/QORGraphicAttributeSet.h"
#include "stream/QORStreamer.h"

static constexpr unsigned char Tag = 2;

QORVizExtendedPrimitiveSet::QORVizExtendedPrimitiveSet(unsigned count, QORVizPrimitive** primitives,
                                                       QORGraphicAttributeSet* attributes,
                                                       QORVizGeomType type, unsigned char arrayPool)
    : QORVizPrimitiveSet(count, primitives, type, arrayPool), _attributes(attributes) {}

QORVizExtendedPrimitiveSet::~QORVizExtendedPrimitiveSet() {
  std::free(_attributes);
}

const QORGraphicAttributeSet* QORVizExtendedPrimitiveSet::GetGraphicAttributeSet(unsigned index) {
  return _attributes && index < GetNumberOfPrimitives() ? _attributes + index : nullptr;
}

const QORGraphicAttributeSet* QORVizExtendedPrimitiveSet::GetVBOGraphicAttributeSet(unsigned index) {
  return _attributes && index < GetNumberOfVBOPrimitives() ? _attributes + GetNumberOfPrimitives() + index
                                                           : nullptr;
}

void QORVizExtendedPrimitiveSet::AllocateVBOPrimitives(unsigned count) {
  if (_attributes) {
    // Merged entries of an earlier call are reset: with 5 ordinary and 2 merged primitives there
    // are 7 entries, and 5 and 6 are filled anew. The base comes last, so a failed realloc leaves
    // its count as it was.
    const size_t ordinary = GetNumberOfPrimitives(), total = ordinary + count;
    // At least one element, since realloc to size 0 may answer null, which would pass for a lack
    // of memory.
    void* const grown =
        std::realloc(static_cast<void*>(_attributes), std::max<size_t>(total, 1) * sizeof *_attributes);
    if (!grown) throw std::bad_alloc();
    _attributes = static_cast<QORGraphicAttributeSet*>(grown);
    std::fill_n(_attributes + ordinary, count, QORGraphicAttributeSet(0, 0));
  }
  QORVizPrimitiveSet::AllocateVBOPrimitives(count);
}

void QORVizExtendedPrimitiveSet::SetVBOPrimitive(unsigned index, QORVizPrimitive* primitive,
                                                 const QORGraphicAttributeSet* attributes,
                                                 QORGraphicMaterial* material) {
  if (!primitive || index >= GetNumberOfVBOPrimitives()) return;
  if (_attributes && attributes) _attributes[GetNumberOfPrimitives() + index] = *attributes;
  QORVizPrimitiveSet::SetVBOPrimitive(index, primitive, attributes, material);
}

void QORVizExtendedPrimitiveSet::Stream(QORStreamer& streamer, int withTag) {
  if (withTag) streamer.WriteUChar(Tag);
  QORVizPrimitiveSet::Stream(streamer, 0);
  // A fixed attribute is written where there is no array, because UnStream reads one for each
  // primitive.
  for (unsigned i = 0; i < GetNumberOfPrimitives(); ++i)
    streamer.WriteAttribute(_attributes ? _attributes[i] : QORGraphicAttributeSet(0xFD040400, 255));
}

void QORVizExtendedPrimitiveSet::UnStream(QORStreamer& streamer) {
  // Null from here on, so that an empty set or an exception below leaves no pointer to freed
  // memory.
  std::free(std::exchange(_attributes, nullptr));
  QORVizPrimitiveSet::UnStream(streamer);
  const unsigned count = GetNumberOfPrimitives();
  if (count == 0) return;
  _attributes = static_cast<QORGraphicAttributeSet*>(std::malloc(count * sizeof *_attributes));
  if (!_attributes) throw std::bad_alloc();
  for (unsigned i = 0; i < count; ++i) streamer.ReadAttribute(_attributes[i]);
}

unsigned QORVizExtendedPrimitiveSet::GetSizeInBytes(int mode) {
  constexpr unsigned BytesPerPrimitive = 16;
  // Mode 3 counts the object alone, 0 only what it holds, others both.
  if (mode == 3) return sizeof *this;
  return QORVizPrimitiveSet::GetSizeInBytes(0) + BytesPerPrimitive * GetNumberOfPrimitives() +
         (mode ? sizeof *this : 0);
}
