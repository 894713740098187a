#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "Engine/VisEngineForward.h"
#include "Math/QORMathPoint.h"

// What an engine of points and the renders that show them say to each other about records of points.
namespace oocpc::visu {

constexpr Type TypeNative{0}, TypeFloat{6};

// One element that an effect asks for. The engine tells where it lies in its records, and where it goes in
// the vertices. Positions have three floats, or else three doubles.
struct MetaData {
  uint32_t sourceOffset = 0, destinationOffset = 0, size = 0;
  std::string name;
  Layout layout = LayoutPosition;
  Type type = TypeNative;
};

// The points of a block or node. Null when the engine hasn't loaded them.
struct BlockData {
  const void* points = nullptr;
  uint32_t count = 0, stride = 0;
};

// The vertices of these points, or of all, with positions relative to the origin. What lies between the
// elements is not set. Null without memory.
std::shared_ptr<uint8_t[]> ConvertPoints(const BlockData& block, const std::vector<MetaData>& layout,
                                         uint32_t vertexSize, const QORMathPoint& origin,
                                         const std::vector<uint32_t>* chosen = nullptr);

}  // namespace oocpc::visu
