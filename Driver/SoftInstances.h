#pragma once

#include <optional>

#include "SoftBuiltInEffects.h"
#include "SoftCloudColors.h"
#include "SoftMatrix.h"
#include "primitives/VisBufferRuns.h"
#include "textures/IVisTexture.h"

// Where the instances of a primitive stand, which a buffer says. How it does, the effect of their material
// knows. Without one there is a matrix for each, of 16 floats with the translation last, or else a record
// that begins with a point; what a buffer without such records counts is left out.
class SoftInstances {
 public:
  struct Instance {
    SoftMatrix placement;
    std::optional<uint32_t> color;  // its own
  };

  // Null ends the instances. The buffer outlives the frame.
  void SetCount(unsigned count) { _count = count; }
  void SetBuffer(VisRawBuffer* buffer) { _buffer = buffer; }
  bool IsOn() const { return _buffer != nullptr; }

  // The effect may be null.
  void Begin(const SoftEffect* effect);
  unsigned GetCount() const { return _records.count; }
  // False for one that isn't shown.
  bool Get(unsigned index, Instance& instance) const;

 private:
  static constexpr unsigned MatrixSize = 16 * sizeof(float), PointSize = 3 * sizeof(float),
                            HomogeneousSize = 4 * sizeof(float);

  void FindRecords(size_t leastSize);
  void BeginBoxes(const SoftEffect& effect);
  bool GetBox(unsigned index, SoftMatrix& placement) const;
  bool GetBlock(unsigned index, Instance& instance) const;

  unsigned _count = 0;
  VisRawBuffer* _buffer = nullptr;

  SoftBuiltIn _kind = SoftBuiltIn::None;
  VisBufferRun _records;
  SoftMatrix _orientation;
  std::array<float, 3> _size = {};         // of blocks
  std::optional<SoftCloudColors> _colors;  // of blocks
  IVisTextureData _boxes;
};
