#pragma once

#include "graph/QORGraphicAttributeSet.h"
#include "mesh/QORVizPrimitiveSet.h"

// A set whose primitives all look alike.
class QOR_EXPORT QORVizSimplePrimitiveSet : public QORVizPrimitiveSet {
 public:
  QORVizSimplePrimitiveSet() = default;
  // Without attributes it gets those that are usual for the type.
  QORVizSimplePrimitiveSet(unsigned count, QORVizPrimitive** primitives,
                           const QORGraphicAttributeSet* attributes, QORVizGeomType type,
                           unsigned char arrayPool);

  void Stream(QORStreamer& streamer, int withTag) override;
  void UnStream(QORStreamer& streamer) override;
  const QORGraphicAttributeSet* GetGraphicAttributeSet() override { return &_attributes; }
  const QORGraphicAttributeSet* GetGraphicAttributeSet(unsigned) override { return &_attributes; }
  bool WithGAS() override { return false; }
  unsigned GetSizeInBytes(int mode) override;

 private:
  // Those that are usual for the type.
  static QORGraphicAttributeSet ComputeAttribute(QORVizGeomType type);

  QORGraphicAttributeSet _attributes{0xFD040400, 255};
};
