/*
 * Turns VisPrimitives into vertex and index streams, assemblies and draw records. Add takes one
 * primitive at a time: it pools the look, makes one vertex stream, then an assembly and a range
 * for each index set, and files the ranges under the group that the attribute type selects. List
 * then puts a group under a view mode key. A primitive or index set that gives nothing to draw is
 * passed over with true, while a refused stream stops the primitive with false.
 */
#include "drawables/vPrimitiveGroupBuild.h"

#include <cstring>
#include <numeric>

#include "graph/VisAttribute.h"
#include "primitives/VisBufferRuns.h"
#include "primitives/VisPrimitive.h"
#include "strategies/vStreamWriters.h"

using Build = vPrimitiveGroupBuild;
using Stream = vIDrawInfoStream;

namespace {

// By the component that it tells.
struct {
  // AddVertices uses the vertex component as index into this table, so the rows must keep the
  // order of that enumeration, up to VisVertexComponent_TexCoord7.
  Stream::AttributeRole role;
  // The eight sets of texture coordinates share one role, so only the name tells them apart.
  const char* name;
} constexpr shaderInputs[] = {
    {Stream::ePosition, "_SBPosition"}, {Stream::eNormal, "_SBNormal"}, {Stream::eColor, "_SBColor"},
    {Stream::eUV, "_SBTexCoord0"},      {Stream::eUV, "_SBTexCoord1"},  {Stream::eUV, "_SBTexCoord2"},
    {Stream::eUV, "_SBTexCoord3"},      {Stream::eUV, "_SBTexCoord4"},  {Stream::eUV, "_SBTexCoord5"},
    {Stream::eUV, "_SBTexCoord6"},      {Stream::eUV, "_SBTexCoord7"}};

// By scalar kind.
constexpr Stream::AttributeType attributeTypes[] = {Stream::eUChar, Stream::eUShort, Stream::eUInt,
                                                    Stream::eChar,  Stream::eShort,  Stream::eInt,
                                                    Stream::eFloat, Stream::eDouble};

// False for values that no device reads: they must fill whole words.
bool VisDataTypeToAttributeType(_VisDataType type, unsigned multiplicity, Stream::AttributeDesc& attribute) {
  const unsigned count = static_cast<unsigned>(VisDataTypeComponentCount(type)) * multiplicity;
  const int kind = VisDataTypeScalarKind(type);
  // The count is stored in eight bits, and the kind must have a row in attributeTypes.
  if (count == 0 || count > UINT8_MAX || kind >= static_cast<int>(std::size(attributeTypes))) return false;
  attribute.type = attributeTypes[kind];
  attribute.count = static_cast<uint8_t>(count);
  // Three floats fill 12 bytes and pass; three unsigned chars fill 3 and are refused, four pass
  // again.
  return attribute.GetSize() % sizeof(uint32_t) == 0;
}

// Loops and fans count as plain lines and triangles because AddIndexSet has expanded them by then.
// Strips with restart have topologies of their own, and an unknown type is drawn as points.
vPrimitiveTopology GetTopology(unsigned drawType) {
  switch (drawType) {
    case VisDrawType_Lines:
    case VisDrawType_LineLoop:
    case VisDrawType_LineLoopRestart:
      return vTopology_Lines;
    case VisDrawType_LineStrip:
      return vTopology_LineStrip;
    case VisDrawType_LineStripRestart:
      return vTopology_LineStrips;
    case VisDrawType_Triangles:
    case VisDrawType_TriangleFan:
    case VisDrawType_TriangleFanRestart:
      return vTopology_Triangles;
    case VisDrawType_TriangleStrip:
      return vTopology_TriangleStrip;
    case VisDrawType_TriangleStripRestart:
      return vTopology_TriangleStrips;
    default:
      return vTopology_Points;
  }
}

bool IsLoopOrFan(unsigned drawType) {
  return drawType & (VisDrawType_LineLoop | VisDrawType_LineLoopRestart | VisDrawType_TriangleFan |
                     VisDrawType_TriangleFanRestart);
}

// The segments or triangles of loops or fans.
std::vector<uint32_t> Expand(const VisIndexRun& indices, unsigned drawType) {
  const bool isFan = drawType & VisDrawTypeMask_Triangles;
  std::vector<uint32_t> list;
  indices.ForEachStrip(drawType, [&](unsigned first, unsigned length) {
    // A fan of 5 gives (0,1,2), (0,2,3) and (0,3,4). Testing i + 1 < length, rather than
    // subtracting from the unsigned length, lets fans of fewer than 3 give nothing.
    for (unsigned i = 1; isFan && i + 1 < length; ++i)
      list.insert(list.end(), {indices[first], indices[first + i], indices[first + i + 1]});
    // The remainder closes the loop: a length of 4 gives 0-1, 1-2, 2-3 and 3-0. A single vertex
    // gives no segment.
    for (unsigned i = 0; !isFan && length > 1 && i < length; ++i)
      list.insert(list.end(), {indices[first + i], indices[first + (i + 1) % length]});
  });
  return list;
}

}  // namespace

vGfxAttribSGXa Build::GetLook(const VisPrimitive& primitive, VisAttribute& attribute) const {
  // An attribute that can't be read yields the given substitute, so a missing value never fails
  // the build.
  const auto read = [&](_VisAttributeID id, uint32_t missing) {
    uint32_t value = 0;
    return SUCCEEDED(attribute.GetValue(id, VisDataType_UInt32, &value)) ? value : missing;
  };
  vGfxAttribSGXa look;
  look.gas = *attribute.GetGAS();
  look.pointType = read(VisAttributeID_PointType, UINT32_MAX);
  look.pointSize = static_cast<float>(read(VisAttributeID_PointSize, 0));
  VisRawBuffer* instances = nullptr;  // without their number it means nothing
  if (SUCCEEDED(attribute.GetValue(VisAttributeID_InstanceCount, VisDataType_UInt32, &look.instanceCount)) &&
      SUCCEEDED(attribute.GetValue(VisAttributeID_InstanceBuffer, VisDataType_Pointer, &instances)))
    look.instanceBuffer = QORHolder<VisRawBuffer>(instances).get();  // the attribute keeps it
  if (const VisDrawIndirectInfo* const indirect = primitive.GetDrawIndirectInfo())
    look.indirectDrawCount = indirect->drawCount, look.indirectDrawBuffer = indirect->buffer;
  // The bones come from the group, so each of its primitives carries the same ones.
  look.boneTransformationBuffer = _skin.transformations, look.bonePositionsBuffer = _skin.positions;
  look.boneCount = _skin.boneCount, look.boneInstanceCount = _skin.instanceCount;
  return look;
}

vIDrawInfoStream* Build::AddVertices(VisVerticesDescription& vertices) {
  Stream::VBDesc layout;
  std::vector<QORHolder<VisRawBuffer>> buffers;
  unsigned count = 0;
  vertices.GetNumberOfComponents(count);
  for (unsigned i = 0; i < count; ++i) {
    _VisVertexComponent component{};
    _VisDataType type{};
    _VisVerticesDescriptionCardinality cardinality;
    unsigned vertexCount = 0, multiplicity = 0;
    Stream::AttributeDesc attribute;
    if (FAILED(vertices.GetComponent(i, component, attribute.data, vertexCount, multiplicity, type,
                                     attribute.offset, cardinality, attribute.stride)) ||
        !attribute.data)
      continue;
    // The layout holds bare pointers, so the references are kept here until the stream has been
    // made. Taking them before the next test also releases the buffers of components that are left
    // out.
    buffers.emplace_back(attribute.data);
    if (component > VisVertexComponent_TexCoord7 ||
        !VisDataTypeToAttributeType(type, multiplicity, attribute))
      continue;
    attribute.role = shaderInputs[component].role, attribute.name = shaderInputs[component].name;
    layout.AddAttrib(attribute);
    // The position decides the number of vertices; until one is found, the latest component does.
    // Normals for 10, positions for 8 and then colours for 12 give 8.
    if (component == VisVertexComponent_Position || !layout.hasPosition()) layout.vertexCount = vertexCount;
  }
  // Plain assignment clears the options of the primitive before; the bone bits are added further
  // down.
  _options = static_cast<uint16_t>(!layout.hasNormal() << vShader_Unlit | layout.Has(Stream::eColor)
                                                                              << vShader_VertexColors);
  const auto addBones = [&](Stream::AttributeType type, VisRawBuffer* buffer, const char* name) {
    layout.AddAttrib({Stream::eCurveParameter, type, 4, 0, 0, buffer});
    layout.attributes[layout.attributes.size() - 1].name = name;
  };
  // Bone numbers and weights are of use only together; with one missing, neither the streams nor
  // the bone options are set, even if the skin has transformations.
  if (_skin.boneIDs && _skin.boneWeights) {
    addBones(Stream::eInt, _skin.boneIDs, "_SBBoneID");
    addBones(Stream::eFloat, _skin.boneWeights, "_SBBoneWeight");
    _options |= static_cast<uint16_t>((_skin.transformations != nullptr) << vShader_Bones |
                                      (_skin.positions != nullptr) << vShader_BoneInstances);
  }
  return _assemblies.AddRawVertexStream(layout, "pVertexStream");
}

// Nothing for indices that can't be read.
auto Build::Read(VisIndicesDescription* indices, unsigned vertexCount) -> std::optional<Run> {
  Run run;
  run.count = vertexCount;
  VisRawBuffer* buffer = nullptr;
  _VisDataType type{};
  unsigned count = 0, offset = 0;
  // Without an index buffer the run stands for all vertices in their stored order, from 0 to
  // vertexCount - 1.
  if (!indices || FAILED(indices->GetIndices(buffer, count, type, offset)) || !buffer) return run;
  // The run takes the reference before the checks, so a refused buffer is released as well.
  run.buffer.reset(buffer);
  const auto width = static_cast<unsigned>(VisDataTypeSizeInBytes(type));
  // The sum is made in 64 bits so that a large count can't wrap round and pass. With 2-byte
  // indices, offset 12 and count 6 need 24 bytes and start at index 6; offset 13 is refused.
  if ((width != 1 && width != 2 && width != 4) || offset % width != 0 ||
      offset + uint64_t{count} * width > buffer->GetSizeInBytes())
    return {};
  run.first = offset / width, run.count = count;
  run.type = width == 1 ? Stream::eUChar : width == 2 ? Stream::eUShort : Stream::eUInt;
  return run;
}

bool Build::AddIndexSet(vIDrawInfoStream& vertices, VisIndicesDescription* indices, unsigned drawType,
                        std::vector<vIndexBufferRange>& ranges) {
  std::optional<Run> run = Read(indices, vertices.GetCount());
  // True lets the remaining index sets of the primitive go on.
  if (!run) return true;
  if (IsLoopOrFan(drawType)) {
    VisIndexRun stored;
    if (!stored.Read(indices, run->count)) return true;
    const std::vector<uint32_t> all = Expand(stored, drawType);
    if (all.empty()) return true;
    // The expanded list starts at 0 in a new buffer of 32-bit indices, which is the default type
    // of a Run, so the type of the stored indices no longer matters.
    run = Run{vAssemblyBuilder::MakeRawBuffer(all, VisRawBufferContent_Indices), 0,
              static_cast<unsigned>(all.size())};
    if (!run->buffer) return false;
  }
  vIDrawInfoStream* stream = nullptr;
  if (run->buffer) {
    // The size reaches from the start of the buffer to the end of the run, since first counts from
    // there: first 6 and count 6 with 2-byte indices make 24 bytes.
    const unsigned size = (run->first + run->count) * Stream::GetAttributeSize(run->type);
    stream = _assemblies.AddRawIndexStream(run->buffer.get(), run->type, size, "pIndexStream");
    if (!stream) return false;
  }
  vIVertexAssembly* const assembly = _assemblies.AddAssembly(&vertices, stream);
  if (!assembly) return true;
  assembly->SetShaderOptions(_options);
  // The range refers to the assembly by its position, the last one, so it has to be noted before
  // another is added.
  ranges.push_back({run->first, run->count, _assemblies.GetAssemblyCount() - 1, GetTopology(drawType)});
  return true;
}

bool Build::Add(uint32_t number, VisPrimitive& primitive, VisAttribute& attribute) {
  const uint32_t look = _pools.Refer(GetLook(primitive, attribute));
  VisVerticesDescription* described = nullptr;
  if (FAILED(primitive.GetVerticesDescription(described)) || !described) return true;
  // Releases the description on each way out from here.
  const QORHolder<VisVerticesDescription> held(described);
  vIDrawInfoStream* const vertices = AddVertices(*described);
  if (!vertices) return false;

  // The reference stays good during the loop over the index sets because nothing else is added to
  // _maps before the next Add.
  GPIdxMap& map = _maps.emplace_back();
  map.m_GPId = number;
  const auto add = [&](unsigned, VisIndicesDescription* indices, unsigned drawType) {
    return AddIndexSet(*vertices, indices, drawType, map.m_IdxMap);
  };
  if (!VisForEachIndexSet(primitive, add)) return false;
  const unsigned type = attribute.GetGAS()->GetType();
  // The attribute type alone chooses the group, not the topology: triangles with an edge type are
  // filed under Lines.
  const Group group = type == QORTypeOverlay ? Points : type == QORTypeEdge ? Lines : Triangles;
  for (const vIndexBufferRange& range : map.m_IdxMap)
    _groups[group].push_back({range, look, static_cast<uint8_t>(semantics[group]), 0});
  return true;
}

void Build::List(Group group, ViewModeKey key) {
  // Passes on what Add has filed so far, so it belongs after the last Add and before Finish. The
  // group keeps its records and can be listed under further keys.
  _draws.AddDraw(key, _groups[group]);
}
