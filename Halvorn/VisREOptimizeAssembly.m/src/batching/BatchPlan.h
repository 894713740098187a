#pragma once

#include <array>
#include <deque>
#include <map>
#include <set>

#include "Engine/VKLMath.h"
#include "batching/vImplDrawable_BatchStrategy.h"
#include "composites/QORCompDrawInformations.h"
#include "drawinfo/vIDrawable.h"
#include "graph/QORImposedLook.h"
#include "materials/QORMaterialsByLook.h"
#include "strategies/vAttributePools.h"
#include "strategies/vVertexArrays.h"

class vAssemblyBuilder;
class vIVertexAssembly;

// One part of an assembly.
struct BatchPart {
  std::shared_ptr<vDrawInformation> info;  // parts may share it
  QOR4x4Matrix placement;                  // in its batch; its streams write vertices that are placed already
  QOR3DBoundingSphere sphere;              // before that

  QORGraphicAttributeSet own;             // for draws without a look of theirs
  QORImposedLook imposed;                 // on the looks of its draws
  bool isHidden = false, isFree = false;  // of spaces
  VisMaterialApplication* material = nullptr;
};

// Merges the draw information of many parts. Parts with the same layout of vertices share buffers, in which
// what looks alike in every view mode lies side by side, and so becomes one draw. First all parts are added,
// then the batches are arranged, then each is built.
class BatchPlan {
 public:
  using BatchingParameters = QORCompDrawInformations::BatchingParameters;

  explicit BatchPlan(const BatchingParameters& parameters) : _parameters(parameters) {}
  // False for what shaders place or repeat, such as symbols that keep their size.
  static bool CanMerge(const vDrawInformation& info);
  // Where its batch lies. A batch is full when one of its buffers is.
  void Add(BatchPart part, const QOR4x4Matrix& matrix);
  void Arrange();

  unsigned GetBatchCount() const { return static_cast<unsigned>(_batches.size()); }
  const QOR4x4Matrix& GetMatrix(unsigned batch) const { return _batches[batch].matrix; }
  const QOR3DBoundingSphere& GetSphere(unsigned batch) const { return _batches[batch].sphere; }
  // Once for each batch; null when the factory refuses something.
  vDrawInformation* BuildBatchDrawInfo(unsigned batch, vIDrawable::BufferFactory& factory);

 private:
  using InfoPtr = std::shared_ptr<vDrawInformation>;
  using StreamPtr = std::shared_ptr<vIDrawInfoStream>;

  struct Layout {
    vIDrawInfoStream::VBDesc vertex;
    std::set<vTextureSet> textureSets;
    bool operator==(const Layout& other) const;
  };
  // That no draw takes apart.
  struct MappedRange : BatchRun {
    uint32_t place;
    std::vector<uint32_t> users;  // among the draws
  };
  // The indices of one vertex assembly of a part.
  struct Place {
    InfoPtr info;
    const vIVertexAssembly* assembly;
    uint32_t firstVertex;
    bool bringsVertices;  // an earlier place may have brought them
  };
  struct Buffer {
    Layout layout;
    uint32_t vertexCount = 0, indexCount = 0;
    std::vector<Place> places;
    std::vector<MappedRange> runs;
    // Made for the first batch that needs them.
    StreamPtr vertices, indices;
    std::vector<StreamPtr> textureSets;
  };
  // Where the assemblies of a part lie, each with its runs.
  struct Source {
    struct Assembly {
      Buffer* buffer;
      uint32_t firstRun, runCount;
    };
    std::vector<Assembly> assemblies;
    unsigned generation;
  };
  struct DrawKey {
    uint32_t batch = 0, list = 0, level = 0, assembly = 0;
    vPrimitiveTopology topology{};
    uint8_t kind = 0, flags = 0;
    uint32_t attribute = 0;
    auto operator<=>(const DrawKey&) const = default;
  };
  struct Draw {
    DrawKey key;
    uint32_t useCount = 0;
    std::vector<vIndexBufferRange> ranges;
  };
  struct Batch {
    QOR4x4Matrix matrix;
    QOR3DBoundingSphere sphere;
    VKL::vBoxVolume box;
    vAttributePools pools;
    std::vector<ViewModeKey> lists;
    std::vector<std::pair<Buffer*, uint16_t>> assemblies;  // with their shader options
    std::vector<uint32_t> draws;
  };

  const Source& Enter(const InfoPtr& info);
  Buffer& FindBuffer(const Layout& layout);
  bool IsFull(const Buffer& buffer) const;

  void ClusterLODs();
  uint32_t ComputeAttributeKey(vAttributePools& pools, const BatchPart& part, const DrawRecord& draw,
                               uint32_t viewMode, uint8_t& flags);
  void ListDraws(const BatchPart& part, uint32_t batch);
  void ListDraw(const BatchPart& part, const DrawRecord& draw, ViewModeKey viewModes, DrawKey key);
  void Use(const Source::Assembly& assembly, const vIndexBufferRange& range, const DrawKey& key);
  void NumberDrawsByUse();
  void OrderRanges(Buffer& buffer);

  static bool CreateStreams(Buffer& buffer, vAssemblyBuilder& builder);
  vDrawDesc MakeDrawDesc(const Batch& batch) const;

  const BatchingParameters _parameters;
  std::vector<std::pair<BatchPart, uint32_t>> _parts;  // with their batches, until these are arranged
  std::map<const vDrawInformation*, Source> _sources;
  std::deque<Buffer> _buffers;
  unsigned _generation = 0;  // grows when buffers are full
  size_t _firstBuffer = 0;   // of this generation
  std::deque<Batch> _batches;
  std::map<std::pair<unsigned, std::array<double, 16>>, uint32_t> _batchOfGroup;
  std::vector<float> _levels;     // their thresholds
  QORMaterialsByLook _materials;  // those that look the same share draws
  std::map<DrawKey, uint32_t> _drawOfKey;
  std::vector<Draw> _draws;
};
