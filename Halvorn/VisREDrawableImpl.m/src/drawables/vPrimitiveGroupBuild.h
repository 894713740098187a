#pragma once

#include <array>
#include <optional>

#include "drawables/vAssemblyBuilder.h"
#include "strategies/vAttributePools.h"

class VisAttribute;
class VisIndicesDescription;
class VisPrimitive;
class VisVerticesDescription;

// One build of the draw information of a group of VisPrimitives. No geometry is copied: the streams are the
// raw buffers of the primitives, and each index set has an assembly of its own.
class vPrimitiveGroupBuild {
 public:
  // What the elements of a primitive are drawn as, by the type of its attributes.
  enum Group : unsigned { Triangles, Lines, Points, GroupCount };
  static constexpr vDrawableSemantic::Type semantics[GroupCount] = {
      vDrawableSemantic::kTriangle, vDrawableSemantic::kLine, vDrawableSemantic::kPoint};

  // The bones of a group and what moves them; borrowed, and null where there is none.
  struct Skin {
    VisRawBuffer *boneIDs = nullptr, *boneWeights = nullptr;
    VisRawBuffer *transformations = nullptr, *positions = nullptr;
    unsigned boneCount = 0, instanceCount = 0;
  };

  vPrimitiveGroupBuild(vIDrawable::BufferFactory& factory, const Skin& skin)
      : _skin(skin), _assemblies(factory) {}

  // False when the factory refuses a stream. What can't be read has no draws.
  bool Add(uint32_t number, VisPrimitive& primitive, VisAttribute& attribute);
  void List(Group group, ViewModeKey key);
  // Null without memory.
  vDrawInformation* Finish() { return _assemblies.Finish(_maps, _pools, _draws); }

 private:
  struct Run {
    QORHolder<VisRawBuffer> buffer;  // null where the vertices follow one another
    unsigned first = 0, count = 0;
    vIDrawInfoStream::AttributeType type = vIDrawInfoStream::eUInt;
  };

  vGfxAttribSGXa GetLook(const VisPrimitive& primitive, VisAttribute& attribute) const;
  vIDrawInfoStream* AddVertices(VisVerticesDescription& vertices);
  bool AddIndexSet(vIDrawInfoStream& vertices, VisIndicesDescription* indices, unsigned drawType,
                   std::vector<vIndexBufferRange>& ranges);
  static std::optional<Run> Read(VisIndicesDescription* indices, unsigned vertexCount);

  const Skin _skin;
  vAssemblyBuilder _assemblies;
  vAttributePools _pools;
  vDrawDesc _draws;
  std::vector<GPIdxMap> _maps;
  std::array<std::vector<DrawRecord>, GroupCount> _groups;
  uint16_t _options = 0;  // of the assemblies of the primitive that is being added
};
