/*
 * Turns exchange records into entries of a JSON manifest, each writer filling the entry that its
 * caller hands in. Indices go out as they are, so the order of the sections must stay that of the
 * records. The version decides where the vertex format is told: with layouts, a geometry names its
 * layout and its drawing groups carry the geometric type; without, the buffers carry the
 * attributes and the type.
 */
#include "exchange/QORStrovStructs.h"

#include "System/QORGetEnv.h"
#include "exchange/StrovJSON.h"

using namespace strov;

namespace {

void WriteBox(const Float3& min, const Float3& max, VisJSONValue& entry) {
  VisJSONValue& box = entry["boundingBox"];
  box["min"] = ArrayOf(min);
  box["max"] = ArrayOf(max);
}

void WriteDrawingGroup(const QORStrovDrawingGroupRecord& group, VisJSONValue& entry, float version) {
  entry["start"] = group.m_Start;
  entry["count"] = group.m_Count;
  // A mode without a word is left out instead of being written as a number.
  if (const char* mode = WordOf(drawModeWords, group.m_Mode)) entry["mode"] = mode;
  WriteIndex(entry, "primitives", group.m_Primitives);
  WriteIndex(entry, "graphicAttributes", group.m_GraphicAttributes);
  WriteIndex(entry, "material", group.m_Material);
  if (HasVertexLayouts(version)) WriteGeometricTypeJSON(entry, "geometricType", group.m_GeometricType);
}

}  // namespace

void WriteBinaryJSON(const QORStrovBinaryRecord& binary, VisJSONValue& entry) {
  if (binary.m_ExtUri.empty())
    entry["uri"] = binary.m_Uri;
  else
    entry["extUri"] = binary.m_ExtUri;
  // Bytes of the package must have a length; for an outside binary, -1 means unknown and the key
  // is left out.
  if (binary.m_ExtUri.empty() || binary.m_ByteLength >= 0) entry["byteLength"] = binary.m_ByteLength;
}

void WriteBufferJSON(const QORStrovBufferRecord& buffer, VisJSONValue& entry, float version) {
  entry["binary"] = buffer.m_Binary;
  entry["byteOffset"] = buffer.m_ByteOffset;
  entry["byteLength"] = buffer.m_Size;
  // A format without a word is written as 16 bit indices, so this key is there for every index
  // buffer.
  if (buffer.m_Kind == IndexData)
    entry["format"] = WordOf(indexFormatWords, buffer.m_Format, indexFormatWords[Index16]);
  if (HasVertexLayouts(version)) return;
  if (buffer.m_Kind == VertexData) entry["attributes"] = buffer.m_Format;
  if (buffer.m_Kind == PrimitiveData) WriteGeometricTypeJSON(entry, "geometricType", buffer.m_Format);
}

void WriteGeometryJSON(const QORStrovGeometryRecord& geometry, VisJSONValue& entry, float version) {
  WriteIndex(entry, "indexBuffer", geometry.m_IndexBuffer);
  entry["vertexBuffers"] = ArrayOf(geometry.m_VertexBuffers);
  VisJSONValue& groups = entry["drawingGroups"] = VisJSONValue::listKind;
  for (const auto& group : geometry.m_DrawingGroups) WriteDrawingGroup(group, Append(groups), version);
  // Both compression keys appear together: quantized positions with plain normals give the box,
  // the quantized word and NONE for the normals. The environment variable forces the keys even
  // when both are NONE, but not the box.
  if (geometry.m_PositionQuantized || geometry.m_NormalsOct24 || QORGetEnv("_STROV_QUANTIZATION")) {
    if (geometry.m_PositionQuantized) WriteBox(geometry.m_BoxMin, geometry.m_BoxMax, entry);
    entry["normalCompression"] = geometry.m_NormalsOct24 ? Oct24Word : "NONE";
    entry["positionCompression"] = geometry.m_PositionQuantized ? QuantizedWord : "NONE";
  }
  if (HasVertexLayouts(version)) entry["vertexLayout"] = geometry.m_VertexLayout;
}

void WriteNodeJSON(const QORStrovNodeRecord& node, VisJSONValue& entry) {
  VisJSONValue& sphere = entry["boundingSphere"];
  sphere["radius"] = node.m_Radius;
  sphere["center"] = ArrayOf(node.m_Center);
  WriteBox(node.m_BoxMin, node.m_BoxMax, entry);
  // Only the flag is asked, not the matrix. Whoever sets a matrix must clear the flag, or the
  // placement is lost.
  if (!node.m_IsIdentity) entry["matrix"] = ArrayOf(node.m_Matrix);
  WriteIndex(entry, "material", node.m_Material);
  entry["type"] = node.m_IsMesh ? "Mesh3D" : "Node3D";
  if (!node.m_Entries.empty()) entry[node.m_IsMesh ? "geometries" : "children"] = ArrayOf(node.m_Entries);
  if (!node.m_Lightmaps.empty()) entry["lightmaps"] = ArrayOf(node.m_Lightmaps);
}

void WriteGeometricTypeJSON(VisJSONValue& entry, const char* key, int32_t type) {
  if (const char* word = WordOf(geometricTypeWords, type)) entry[key] = word;
}
