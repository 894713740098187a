#pragma once

#include <cstdint>

class SoftGeometry;

// Many faces that the queue need not know one by one: runs of them, each of which one processor draws at a
// time, with the models and looks that it finds for them.
class SoftParts {
 public:
  // How far from the eye a run begins.
  virtual float GetDistance(uint32_t run, const SoftGeometry& geometry) const = 0;
  // Leaves other models and looks behind.
  virtual void Draw(uint32_t run, SoftGeometry& geometry) const = 0;

 protected:
  ~SoftParts() = default;
};
