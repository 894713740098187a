#pragma once

#include "System/QORExport.h"
#include "System/QORSysTypes.h"

// The _VisDataType of one component of a value of this type; 0 for what is no type.
QOR_EXPORT int32_t QORVizGetAttributeBaseType(uint32_t format);

// Tangents and binormals for normal-mapped materials: the unit directions in which the first and the second
// texture coordinate grow. Nothing is averaged: a vertex keeps those of the last triangle that uses it.
class QOR_EXPORT QORComputeTangentSpace {
 public:
  struct Attribute {
    void* data = nullptr;
    uint32_t format = 0;  // a _VisDataType of floats, the same for all five attributes
    uint32_t count = 0;   // values of that format for each vertex
    uint32_t stride = 0;  // bytes from one vertex to the next; 0 when nothing lies between them
  };
  struct Geometry {
    const void* indices = nullptr;  // vertex numbers, all within the arrays
    uint32_t indexFormat = 0;       // VisDataType_UInt8, 16 or 32
    uint32_t indexCount = 0;
    uint32_t primitiveKind = 0;  // one VisDrawType of triangles
  };

  // Writes three floats of both outputs for each vertex in use. E_INVALIDARG for an unusable description,
  // E_FAIL for a stride that is no whole number of floats; nothing is written then.
  static HRESULT Compute(const Attribute& positions, const Attribute& normals,
                         const Attribute& textureCoordinates, const Geometry* geometries,
                         uint32_t geometryCount, Attribute& tangents, Attribute& binormals);
};
