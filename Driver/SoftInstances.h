#pragma once

#include <optional>

#include "SoftBuiltInEffects.h"
#include "SoftCloudColors.h"
#include "SoftMatrix.h"
#include "primitives/VisInstanceRun.h"
#include "textures/IVisTexture.h"

// Where the instances of a primitive stand, which a buffer says. How it does, the effect of their material
// knows; without one they are as a VisInstanceRun has them.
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
  void BeginBoxes(const SoftEffect& effect);
  bool GetBox(unsigned index, SoftMatrix& placement) const;
  bool GetBlock(unsigned index, Instance& instance) const;

  unsigned _count = 0;
  VisRawBuffer* _buffer = nullptr;

  SoftBuiltIn _kind = SoftBuiltIn::None;
  VisInstanceRun _records;
  SoftMatrix _orientation;
  std::array<float, 3> _size = {};         // of blocks
  std::optional<SoftCloudColors> _colors;  // of blocks
  IVisTextureData _boxes;
};
