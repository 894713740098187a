#pragma once

#include "materials/VisMaterialHolder.h"
#include "materials/VisMaterialMapping.h"

// Reads the record of a physical material as a specular-glossiness material. To all others it is an ordinary
// holder.
class QOR_EXPORT VisMaterialPhysMaterialHolder : public VisMaterialHolder {
 public:
  using VisMaterialHolder::VisMaterialHolder;

  void UnStream(QORStreamer& streamer) override;
  // That of the physical material, for the applications of this one.
  const VisMappingOperatorInfo& GetMapping() const { return _mapping; }

 protected:
  ~VisMaterialPhysMaterialHolder() override = default;

 private:
  VisMappingOperatorInfo _mapping;
};
