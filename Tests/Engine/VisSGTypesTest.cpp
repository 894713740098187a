/*
 * Checks how a type code maps to component count, byte size and scalar kind, then goes the other
 * way and rebuilds codes from kind and count.
 */
#include <gtest/gtest.h>

#include "Engine/VisSGTypes.h"

namespace {

TEST(VisSGTypes, PropertiesOfDataTypes) {
  // Bytes are components times scalar size: code 22 has 3 components in 12 bytes, so 4 each. Codes
  // without a type, -1 among them, give zeros.
  struct {
    int code, components, bytes, kind;
  } const expected[] = {{0, 1, 1, 0},   {7, 1, 8, 7},   {11, 2, 2, 3},   {16, 3, 3, 0},
                        {20, 3, 6, 4},  {22, 3, 12, 6}, {31, 4, 32, 7},  {32, 9, 36, 6},
                        {33, 9, 72, 7}, {34, 0, 0, 0},  {35, 16, 64, 6}, {36, 16, 128, 7},
                        {37, 0, 0, 0},  {38, 1, 8, 38}, {39, 0, 0, 0},   {-1, 0, 0, 0}};
  for (const auto& [code, components, bytes, kind] : expected) {
    const auto type = static_cast<_VisDataType>(code);
    EXPECT_EQ(VisDataTypeComponentCount(type), components) << code;
    EXPECT_EQ(VisDataTypeSizeInBytes(type), bytes) << code;
    EXPECT_EQ(VisDataTypeScalarKind(type), kind) << code;
  }
}

TEST(VisSGTypes, DataTypeFromKindAndCount) {
  for (int code = 0; code < 32; ++code) {
    const auto type = static_cast<_VisDataType>(code);
    EXPECT_EQ(VisDataTypeFromScalarKind(VisDataTypeScalarKind(type), VisDataTypeComponentCount(type)), type);
  }
  EXPECT_EQ(VisDataTypeFromScalarKind(6, 9), VisDataType_Float3x3);
  EXPECT_EQ(VisDataTypeFromScalarKind(7, 16), VisDataType_Double4x4);
  // A count that no type of the kind has falls back to the one-component type.
  EXPECT_EQ(VisDataTypeFromScalarKind(0, 9), VisDataType_UInt8);
  EXPECT_EQ(VisDataTypeFromScalarKind(5, 0), VisDataType_Int32);
}

}  // namespace
