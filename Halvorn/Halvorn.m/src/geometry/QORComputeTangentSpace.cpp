#include "geometry/QORComputeTangentSpace.h"

#include <algorithm>
#include <bit>
#include <limits>
#include <span>

#include "Engine/VisSGTypes.h"
#include "Math/QORMathPoint.h"
#include "System/QORCheck.h"

int32_t QORVizGetAttributeBaseType(uint32_t format) {
  return VisDataTypeScalarKind(static_cast<_VisDataType>(format));
}

namespace {

using Attribute = QORComputeTangentSpace::Attribute;
using Geometry = QORComputeTangentSpace::Geometry;
using DataType = float;

constexpr float Negligible = 1e-6f;

size_t GetStride(const Attribute& attribute) {
  if (attribute.stride) return attribute.stride;
  return size_t{attribute.count} * VisDataTypeSizeInBytes(static_cast<_VisDataType>(attribute.format));
}

class Array {
 public:
  explicit Array(const Attribute& attribute)
      : _data(static_cast<float*>(attribute.data)),
        _stride(GetStride(attribute) / sizeof(float)),
        _scalars(size_t{attribute.count} *
                 VisDataTypeComponentCount(static_cast<_VisDataType>(attribute.format))) {}

  // What the array lacks reads as 0.
  QORMathVectorf Read(size_t vertex, size_t wanted) const {
    float values[3] = {};
    std::copy_n(_data + vertex * _stride, std::min(wanted, _scalars), values);
    return QORMathVectorf(values);
  }
  void Write(size_t vertex, const QORMathVectorf& value) const {
    for (int k = 0; k < 3; ++k) _data[vertex * _stride + k] = value[k];
  }

 private:
  float* _data;
  size_t _stride;
  size_t _scalars;
};

QORMathVectorf ToUnit(const QORMathVectorf& v) {
  const float length = v.Norm();
  return length > Negligible ? v * static_cast<float>(1.0 / length) : v;
}

struct Mesh {
  Array positions, textures, tangents, binormals;

  void ComputeTriangle(size_t a, size_t b, size_t c) const {
    const QORMathVectorf p = positions.Read(a, 3), e1 = positions.Read(b, 3) - p,
                         e2 = positions.Read(c, 3) - p;
    const QORMathVectorf t = textures.Read(a, 2), d1 = textures.Read(b, 2) - t, d2 = textures.Read(c, 2) - t;
    const float area = d1.x * d2.y - d2.x * d1.y, divisor = std::abs(area) > Negligible ? area : 1;
    const QORMathVectorf tangent = ToUnit((e1 * d2.y - e2 * d1.y) / divisor);
    const QORMathVectorf binormal = ToUnit((e2 * d1.x - e1 * d2.x) / divisor);
    for (const size_t vertex : {a, b, c}) {
      tangents.Write(vertex, tangent);
      binormals.Write(vertex, binormal);
    }
  }

  template <class Index>
  void Compute(const Geometry& geometry) const {
    const std::span index(static_cast<const Index*>(geometry.indices), geometry.indexCount);
    const uint32_t kind = geometry.primitiveKind;
    if (kind == VisDrawType_Triangles) {
      for (size_t i = 2; i < index.size(); i += 3) ComputeTriangle(index[i - 2], index[i - 1], index[i]);
      return;
    }
    const bool restarts = kind & (VisDrawType_TriangleStripRestart | VisDrawType_TriangleFanRestart);
    const bool isFan = kind & (VisDrawType_TriangleFan | VisDrawType_TriangleFanRestart);
    for (size_t i = 0, first = 0; i < index.size(); ++i) {
      if (restarts && index[i] == std::numeric_limits<Index>::max())
        first = i + 1;
      else if (i >= first + 2)
        ComputeTriangle(index[isFan ? first : i - 2], index[i - 1], index[i]);
    }
  }
};

bool IsUsable(const Geometry& geometry) {
  return geometry.indices && geometry.indexFormat <= VisDataType_UInt32 &&
         std::has_single_bit(geometry.primitiveKind) && geometry.primitiveKind & VisDrawTypeMask_Triangles;
}

}  // namespace

HRESULT QORComputeTangentSpace::Compute(const Attribute& positions, const Attribute& normals,
                                        const Attribute& textureCoordinates, const Geometry* geometries,
                                        uint32_t geometryCount, Attribute& tangents, Attribute& binormals) {
  const auto has = [&](const Attribute& attribute, uint32_t values) {
    return attribute.data && attribute.count >= values && attribute.format == positions.format;
  };
  if (QORVizGetAttributeBaseType(positions.format) != VisDataType_Float || !has(positions, 1) ||
      !has(normals, 1) || !has(textureCoordinates, 1) || !has(tangents, 3) || !has(binormals, 3) ||
      !geometries || geometryCount == 0 || !std::all_of(geometries, geometries + geometryCount, IsUsable))
    return E_INVALIDARG;

  const size_t stridePos = GetStride(positions), strideNorm = GetStride(normals),
               strideUV = GetStride(textureCoordinates), strideTan = GetStride(tangents),
               strideBinorm = GetStride(binormals);
  if (!QORCheckTrue(stridePos % sizeof(DataType) == 0) || !QORCheckTrue(strideNorm % sizeof(DataType) == 0) ||
      !QORCheckTrue(strideUV % sizeof(DataType) == 0) || !QORCheckTrue(strideTan % sizeof(DataType) == 0) ||
      !QORCheckTrue(strideBinorm % sizeof(DataType) == 0))
    return E_FAIL;

  const Mesh mesh{Array(positions), Array(textureCoordinates), Array(tangents), Array(binormals)};
  for (const Geometry& geometry : std::span(geometries, geometryCount)) {
    if (geometry.indexFormat == VisDataType_UInt8)
      mesh.Compute<uint8_t>(geometry);
    else if (geometry.indexFormat == VisDataType_UInt16)
      mesh.Compute<uint16_t>(geometry);
    else
      mesh.Compute<uint32_t>(geometry);
  }
  return S_OK;
}
