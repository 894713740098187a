#pragma once

#include "graph/QORVizElementType.h"

class SoftGeometry;
struct SoftLook;

// The stage that decides which colours the pixels of faces get. Where these depend on nothing but the angle
// to the light, it is enough to give the geometry a surface.
class SoftShading {
 public:
  explicit SoftShading(SoftGeometry& geometry) : _geometry(geometry) {}

  void SetLook(const SoftLook& look, QORVizElementType type, bool isTypeLit);

 private:
  SoftGeometry& _geometry;
};
