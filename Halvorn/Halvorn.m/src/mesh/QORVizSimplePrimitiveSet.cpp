/*
 * Keeps one attribute set for a whole set of primitives and adds it to what the base class streams
 * and measures. The attributes come from the caller or are derived from the geometry type.
 */
#include "mesh/QORVizSimplePrimitiveSet.h"

#include "stream/QORStreamer.h"

static constexpr unsigned char Tag = 1;

QORGraphicAttributeSet QORVizSimplePrimitiveSet::ComputeAttribute(QORVizGeomType type) {
  const bool isBorderPoint = type >= QORVizBoundaryPoint && type <= QORVizInternalSmoothPoint;
  return {isBorderPoint ? 0xF9042400 : 0xF9042410, 255};
}

QORVizSimplePrimitiveSet::QORVizSimplePrimitiveSet(unsigned count, QORVizPrimitive** primitives,
                                                   const QORGraphicAttributeSet* attributes,
                                                   QORVizGeomType type, unsigned char arrayPool)
    : QORVizPrimitiveSet(count, primitives, type, arrayPool),
      _attributes(attributes ? *attributes : ComputeAttribute(type)) {}

// The base part goes first and the attributes follow, the order in which UnStream reads them.
void QORVizSimplePrimitiveSet::Stream(QORStreamer& streamer, int withTag) {
  if (withTag) streamer.WriteUChar(Tag);
  QORVizPrimitiveSet::Stream(streamer, 0);
  streamer.WriteAttribute(_attributes);
}

void QORVizSimplePrimitiveSet::UnStream(QORStreamer& streamer) {
  QORVizPrimitiveSet::UnStream(streamer);
  streamer.ReadAttribute(_attributes);
}

unsigned QORVizSimplePrimitiveSet::GetSizeInBytes(int mode) {
  if (mode == 3) return sizeof *this;
  // Mode 0 leaves the object itself out; modes other than 0 and 3 add it to the base's figure.
  return QORVizPrimitiveSet::GetSizeInBytes(0) + (mode ? sizeof *this : 0);
}
