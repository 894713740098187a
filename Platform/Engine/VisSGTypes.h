#pragma once

#include <cstdint>

// Codes that travel between the scene graph and the render engine: types of values, vertex components,
// attributes, ways to draw, kinds of buffers. Their numbers are part of every interface that carries them.

// Codes 0 to 31 are 8 × (components − 1) + scalar kind. Components lie one after the other without padding.
enum _VisDataType : int {
  VisDataType_UInt8,
  VisDataType_UInt16,
  VisDataType_UInt32,
  VisDataType_Int8,
  VisDataType_Int16,
  VisDataType_Int32,
  VisDataType_Float,
  VisDataType_Double,
  VisDataType_UInt8x2,
  VisDataType_UInt16x2,
  VisDataType_UInt32x2,
  VisDataType_Int8x2,
  VisDataType_Int16x2,
  VisDataType_Int32x2,
  VisDataType_Floatx2,
  VisDataType_Doublex2,
  VisDataType_UInt8x3,
  VisDataType_UInt16x3,
  VisDataType_UInt32x3,
  VisDataType_Int8x3,
  VisDataType_Int16x3,
  VisDataType_Int32x3,
  VisDataType_Floatx3,
  VisDataType_Doublex3,
  VisDataType_UInt8x4,
  VisDataType_UInt16x4,
  VisDataType_UInt32x4,
  VisDataType_Int8x4,
  VisDataType_Int16x4,
  VisDataType_Int32x4,
  VisDataType_Floatx4,
  VisDataType_Doublex4,
  VisDataType_Float3x3,
  VisDataType_Double3x3,
  VisDataType_Matrix3x3Object,  // one QOR3x3Matrix
  VisDataType_Float4x4,
  VisDataType_Double4x4,
  VisDataType_Matrix4x4Object,  // one QOR4x4Matrix
  VisDataType_Pointer           // to a counted object
};

// 0 for the matrix objects, whose size is that of their class, and for every code that is none.
constexpr int32_t VisDataTypeComponentCount(_VisDataType type) {
  const auto code = static_cast<uint32_t>(type);
  if (code < 32) return static_cast<int32_t>(code / 8 + 1);
  switch (type) {
    case VisDataType_Float3x3:
    case VisDataType_Double3x3:
      return 9;
    case VisDataType_Float4x4:
    case VisDataType_Double4x4:
      return 16;
    case VisDataType_Pointer:
      return 1;
    default:
      return 0;
  }
}

// The code of one component, 0 to 7; a pointer answers its own code.
constexpr int32_t VisDataTypeScalarKind(_VisDataType type) {
  const auto code = static_cast<uint32_t>(type);
  if (code < 32) return static_cast<int32_t>(code % 8);
  switch (type) {
    case VisDataType_Float3x3:
    case VisDataType_Float4x4:
      return VisDataType_Float;
    case VisDataType_Double3x3:
    case VisDataType_Double4x4:
      return VisDataType_Double;
    case VisDataType_Pointer:
      return VisDataType_Pointer;
    default:
      return 0;
  }
}

constexpr int32_t VisDataTypeSizeInBytes(_VisDataType type) {
  if (type == VisDataType_Pointer) return 8;
  constexpr int32_t bytes[8] = {1, 2, 4, 1, 2, 4, 4, 8};
  return VisDataTypeComponentCount(type) * bytes[VisDataTypeScalarKind(type)];
}

// The code of so many components of a scalar kind; the kind itself where there is no such code.
constexpr _VisDataType VisDataTypeFromScalarKind(int32_t kind, int32_t componentCount) {
  if (kind >= 0 && kind < 8 && componentCount >= 2 && componentCount <= 4)
    return static_cast<_VisDataType>(kind + 8 * (componentCount - 1));
  if (kind == VisDataType_Float && componentCount == 9) return VisDataType_Float3x3;
  if (kind == VisDataType_Float && componentCount == 16) return VisDataType_Float4x4;
  if (kind == VisDataType_Double && componentCount == 9) return VisDataType_Double3x3;
  if (kind == VisDataType_Double && componentCount == 16) return VisDataType_Double4x4;
  return static_cast<_VisDataType>(kind);
}

// Attributes of nodes and of the primitives of a group. 0 to 12 live in the graphic attribute set.
enum _VisAttributeID : int {
  VisAttributeID_ColorIndex = 0,
  VisAttributeID_Red = 1,
  VisAttributeID_Green = 2,
  VisAttributeID_Blue = 3,
  VisAttributeID_Alpha = 4,
  VisAttributeID_Color = 5,
  VisAttributeID_LineType = 6,
  VisAttributeID_Thickness = 7,
  VisAttributeID_PickMode = 8,
  VisAttributeID_ElementKind = 9,
  VisAttributeID_Bits8To11 = 10,
  VisAttributeID_NoShow = 11,
  VisAttributeID_Transparent = 12,
  VisAttributeID_RepValue = 13,  // a number that only reps answer
  VisAttributeID_Matrix = 14,    // the node's transformation
  VisAttributeID_TextureMatrix = 15,
  VisAttributeID_RenderingMode = 16,
  VisAttributeID_FixedSize = 17,
  VisAttributeID_PointType = 18,
  VisAttributeID_PointSize = 19,
  VisAttributeID_InstanceCount = 24,
  VisAttributeID_InstanceBuffer = 25
};

enum _VisVertexComponent : int {
  VisVertexComponent_Position = 0,
  VisVertexComponent_Normal = 1,
  VisVertexComponent_Color = 2,
  VisVertexComponent_TexCoord0 = 3,
  VisVertexComponent_TexCoord1 = 4,
  VisVertexComponent_TexCoord2 = 5,
  VisVertexComponent_TexCoord3 = 6,
  VisVertexComponent_TexCoord4 = 7,
  VisVertexComponent_TexCoord5 = 8,
  VisVertexComponent_TexCoord6 = 9,
  VisVertexComponent_TexCoord7 = 10,
  VisVertexComponent_Custom0 = 11,
  VisVertexComponent_Custom1 = 12,
  VisVertexComponent_Custom2 = 13,
  VisVertexComponent_Custom3 = 14
};

enum _VisVerticesDescriptionCardinality : int {
  VisVerticesDescriptionCardinality_PerVertex = 0,
  VisVerticesDescriptionCardinality_Single = 1  // one element holds the value of every vertex
};

// How an index set is drawn. One bit each, so that masks select several; interfaces carry them as `unsigned`.
// With restart, the largest value of the index type begins a new strip, loop or fan.
enum VisDrawType : uint32_t {
  VisDrawType_Points = 1,
  VisDrawType_Lines = 2,
  VisDrawType_LineStrip = 4,
  VisDrawType_LineLoop = 8,
  VisDrawType_Triangles = 16,
  VisDrawType_TriangleStrip = 32,
  VisDrawType_TriangleFan = 64,
  VisDrawType_LineStripRestart = 128,
  VisDrawType_LineLoopRestart = 256,
  VisDrawType_TriangleStripRestart = 512,
  VisDrawType_TriangleFanRestart = 1024,

  VisDrawTypeMask_Points = 1,
  VisDrawTypeMask_Lines = 398,
  VisDrawTypeMask_Triangles = 1648,
  VisDrawTypeMask_All = 2047
};

enum _VisRawBufferAllocationMode : int {
  VisRawBufferAllocation_Default = 0,  // filled once
  VisRawBufferAllocation_Derived = 1,  // made by a vertices description out of its caller's data
  VisRawBufferAllocation_Dynamic = 2   // rewritten again and again
};

enum _VisRawBufferContentHint : int {
  VisRawBufferContent_Any = 0,
  VisRawBufferContent_Vertices = 1,
  VisRawBufferContent_Indices = 2,
  VisRawBufferContent_Other = 3  // neither: no description accepts it
};
