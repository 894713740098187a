#pragma once

#include "drawables/vAssemblyBuilder.h"
#include "strategies/vImplDrawable_EdgeGPStrategy.h"
#include "strategies/vImplDrawable_FaceGPStrategy.h"
#include "strategies/vImplDrawable_LineGPStrategy.h"
#include "strategies/vImplDrawable_MarkerGPStrategy.h"

// One build of the draw information of a body or a tube. The strategies count and lay out, the streams are
// declared by their sizes alone, and the draws of the faces are listed; all other draws are the drawable's.
// The steps come in the order in which they stand here.
class vBodyBuild {
 public:
  vBodyBuild(QORRep& rep, vIDrawable::BufferFactory& factory);

  // False when the factory refuses something.
  bool CreateAssemblies();
  const vBodyView& GetBody() const { return _body; }
  TemporaryDrawInfo& GetDrawInfo() { return _build; }
  void CreateFaceCommands();
  // Null without memory.
  vDrawInformation* Finish();

 private:
  using Factory = vIDrawable::BufferFactory;
  using Type = vDrawableSemantic::Type;
  // In VBDesc::secondCount.
  enum StreamKind : uint32_t { FaceStream = 1, LineStream, PointStream };

  struct FaceStreams {
    vIDrawInfoStream* vertices = nullptr;
    std::vector<vIDrawInfoStream*> textures;
  };

  bool Has(Factory::FactoryPropertyOption option) const {
    return _assemblies.factory.GetFactoryOption(option);
  }
  bool CreateFaceBuffers();
  bool CreateLineAndPointBuffers();
  bool CreateFaceStreams(bool ofLODs, FaceStreams& streams);
  vIDrawInfoStream* AddPositions(Type semantic, uint32_t count, bool isLOD, const char* name);
  vIDrawInfoStream* AddIndices(Type semantic, uint32_t count, size_t lodStart, size_t lodCount,
                               const char* name);
  vIDrawInfoStream* PrepareVertices(vIDrawInfoStream* stream, Type semantic, bool isLOD,
                                    TextureSetup texture = TextureSetup::None, uint32_t uvKey = 0);
  bool Declare(unsigned slot, const FaceStreams& streams, vIDrawInfoStream* indices,
               std::optional<vShaderOption> option);

  QORRep& _rep;
  const vBodyView _body;
  vAssemblyBuilder _assemblies;
  const bool _restart;
  const UnitVectorSetup _unitVectors;

  vAttributePools _pools;
  vDrawDesc _draws;
  std::vector<GPIdxMap> _maps;
  TemporaryDrawInfo _build;

  PrimitivesInfoData _faces;
  PrimitivesInfo _edges, _lines;
  UniqueGASMap _wireGroups;
  vImplDrawable_LineGPStrategy::Groups _lineGroups;
  vImplDrawable_MarkerGPStrategy::Groups _pointGroups;
  uint32_t _lineVertexCount, _pointCount;
};
