#pragma once

#include <array>
#include <cstdint>

#include "Engine/VKLMath.h"

// Clipping volumes as shaders read them. The layouts are fixed.

// A unit vector as a point of the square from -1 to 1.
QOR_EXPORT std::array<float, 2> EncodeNormalOctahedral(const VKL::vTVec3<float>& normal);
// Two values from -1 to 1 in 16 bits each, the first in the lower half.
QOR_EXPORT uint32_t PackSnorm16x2(const std::array<float, 2>& values);

struct QORVisClippingVolumeData {
  QORVisClippingVolumeData(const VKL::vTMatrix44<float>& toUnitBox, uint32_t firstNode, uint32_t depth)
      : toUnitBox(toUnitBox), firstNode(firstNode), depth(depth) {}

  VKL::vTMatrix44<float> toUnitBox;
  uint32_t firstNode;
  uint32_t depth;
  uint32_t reserved[2] = {};
};

// An inner node has the distance to its first child, in records, and its child flags. A leaf has its eight
// corner values, or where its triangle indices begin and end.
struct QORVisOctreeNodeData {
  QORVisOctreeNodeData(uint32_t first, uint32_t second) : first(first), second(second) {}

  uint32_t first, second;
};

struct QOR_EXPORT QORVisTriangleData {
  using Vector = VKL::vTVec3<float>;

  QORVisTriangleData(const Vector& face, const Vector& edge01, const Vector& edge12, const Vector& edge02,
                     uint32_t i0, uint32_t i1, uint32_t i2, float inverseGram);

  uint32_t indices[3];
  float inverseGram;
  uint32_t faceNormal, edgeNormal01, edgeNormal12, edgeNormal02;  // packed
};

struct QORVisVertexData {
  QORVisVertexData(const VKL::vTPoint3<float>& position, const VKL::vTVec3<float>& normal)
      : position(position), normal(normal) {}

  VKL::vTPoint3<float> position;
  uint32_t reserved0 = 0;
  VKL::vTVec3<float> normal;
  uint32_t reserved1 = 0;
};

static_assert(sizeof(QORVisClippingVolumeData) == 80 && sizeof(QORVisOctreeNodeData) == 8 &&
              sizeof(QORVisTriangleData) == 32 && sizeof(QORVisVertexData) == 32);
