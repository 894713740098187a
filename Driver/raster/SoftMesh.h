#pragma once

#include <cstddef>

#include "mesh/QORViz3DFace.h"

// A face that lies in no vertex buffer. Its arrays have three floats a vertex.
struct SoftMesh {
  const float* points = nullptr;
  size_t pointCount = 0;
  const float* normals = nullptr;
  size_t normalCount = 0;
  QORViz3DFaceView face;
  bool isBorrowed = false;  // from others, who may change what the arrays hold
};
