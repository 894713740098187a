#pragma once

#include "mesh/QORVizPrimitiveSet.h"

// A set with attributes for each primitive.
class QOR_EXPORT QORVizExtendedPrimitiveSet : public QORVizPrimitiveSet {
 public:
  QORVizExtendedPrimitiveSet() = default;
  // Takes over both arrays, from malloc; that of the attributes may be null.
  QORVizExtendedPrimitiveSet(unsigned count, QORVizPrimitive** primitives, QORGraphicAttributeSet* attributes,
                             QORVizGeomType type, unsigned char arrayPool);
  ~QORVizExtendedPrimitiveSet() override;

  void Stream(QORStreamer& streamer, int withTag) override;
  void UnStream(QORStreamer& streamer) override;
  const QORGraphicAttributeSet* GetVBOGraphicAttributeSet(unsigned index) override;
  void AllocateVBOPrimitives(unsigned count) override;
  void SetVBOPrimitive(unsigned index, QORVizPrimitive* primitive, const QORGraphicAttributeSet* attributes,
                       QORGraphicMaterial* material) override;
  const QORGraphicAttributeSet* GetGraphicAttributeSet() override { return nullptr; }
  const QORGraphicAttributeSet* GetGraphicAttributeSet(unsigned index) override;
  bool WithGAS() override { return true; }
  unsigned GetSizeInBytes(int mode) override;
  // The array is never larger than it has to be.
  void OptimizeAttributesArray() {}

 private:
  QORGraphicAttributeSet* _attributes = nullptr;  // of the ordinary primitives, then of the merged ones
};
