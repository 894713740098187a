#include "SoftBlockParts.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "SoftDrawQueue.h"
#include "SoftStreams.h"
#include "culling/QORDisplayListRecord.h"
#include "drawinfo/vIndexBufferRange.h"
#include "mesh/QORVizVertexBuffer.h"

namespace {

constexpr size_t LeastParts = 8;      // that are worth it
constexpr uint32_t PartsPerRun = 16;  // few, for an order from near to far
constexpr uint32_t None = 0xFFFFFFFF;

bool IsAffine(const SoftMatrix& model) {
  const auto& m = model.m;
  return m[0][3] == 0 && m[1][3] == 0 && m[2][3] == 0 && m[3][3] == 1;
}

}  // namespace

class SoftBlockParts::Reader {
 public:
  explicit Reader(SoftBlockParts& block) : _block(block) {}

  void Push(const void* matrix) { _levels.push_back({static_cast<const QOR4x4Matrix*>(matrix), None}); }
  void Pop() { _levels.pop_back(); }
  size_t GetDepth() const { return _levels.size() - 1; }
  void SetAssembly(const void* assembly) {
    _hasAssembly = assembly;
    _streams = assembly ? SoftStreams::FindLasting(*static_cast<const vIVertexAssembly*>(assembly))
                        : SoftStreams::Lasting();
  }
  bool HasAssembly() const { return _hasAssembly; }

  // False for what is no plain face.
  bool Add(const vIndexBufferRange& range, const QORGraphicAttributeSet& attributes) {
    const QORVizVertexBuffer* const vertices = _streams.vertices;
    if (!vertices || range.primitive < vTopology_Triangles || range.primitive > vTopology_TriangleStrips)
      return false;
    const size_t first = std::min<size_t>(range.first, _streams.indices.size()),
                 count = std::min<size_t>(range.count, _streams.indices.size() - first);
    const size_t vertexCount = vertices->GetNumberOfVertices();
    if (count == 0 || vertexCount == 0) return true;
    if (std::exchange(_boxed, vertices) != vertices)
      _box.emplace(vertices->GetVerticesReadOnly(), vertexCount);
    Part part{*_box,
              vertices,
              {_streams.indices.subspan(first, count), range.primitive != vTopology_Triangles},
              _levels.back().matrix,
              GetModel(std::max<size_t>(_levels.size(), 2) - 2),
              attributes};
    const SoftMatrix model = _block.GetModel(part);
    part.box = part.box.GetMoved(model);
    _block._parts.push_back(part);
    return IsAffine(model);
  }

 private:
  struct Level {
    const QOR4x4Matrix* matrix;
    uint32_t model;  // none until it is asked for
  };

  uint32_t GetModel(size_t level) {
    if (_levels[level].model == None) {
      const SoftMatrix outer = _block._models[GetModel(level - 1)];
      _block._models.push_back(SoftMatrix(*_levels[level].matrix) * outer);
      _levels[level].model = static_cast<uint32_t>(_block._models.size() - 1);
    }
    return _levels[level].model;
  }

  SoftBlockParts& _block;
  std::vector<Level> _levels{{nullptr, 0}};
  SoftStreams::Lasting _streams;
  bool _hasAssembly = false;
  // Around the last vertices: a body may have thousands of faces over the same ones.
  const QORVizVertexBuffer* _boxed = nullptr;
  std::optional<SoftBox> _box;
};

SoftBlockParts::SoftBlockParts(const int* opcodes, void* const* values, int count, const SoftMatrix& model,
                               const QORGraphicAttributeSet& attributes)
    : _models{model} {
  Reader reader(*this);
  QORGraphicAttributeSet current = attributes;
  size_t partCount = 0;
  const auto read = [&](int i) {
    switch (opcodes[i]) {
      case QORDLOpcode::PushMatrix:
        reader.Push(values[i]);
        return true;
      case QORDLOpcode::PopMatrix:
        if (reader.GetDepth() == 0) return false;
        reader.Pop();
        return true;
      case QORDLOpcode::AttributeColor:
      case QORDLOpcode::ShaderOption:
      case QORDLOpcode::Inside:
      case QORDLOpcode::GeomIndex:
        return true;
      case QORDLOpcode::Attribute:
        if (opcodes[i - 1] != QORDLOpcode::AttributeColor) return false;
        current = {QORDLValue::ToUnsigned(values[i]), QORDLValue::ToUnsigned(values[i - 1])};
        return !SoftRecords::IsHighlighted(current);
      case QORDLOpcode::VertexAssembly:
        reader.SetAssembly(values[i]);
        return true;
      case QORDLOpcode::SimpleDraw:
        return reader.Add(*static_cast<const vIndexBufferRange*>(values[i]), current);
      default:
        return false;
    }
  };
  for (int i = 0; i < count && read(i); ++i) {
    // The replay, which has begun a matrix, goes on with the last record.
    if (opcodes[i] != QORDLOpcode::PopMatrix || reader.GetDepth() != 0 || reader.HasAssembly()) continue;
    _recordCount = i + 1;
    _lastAttributes = current;
    partCount = _parts.size();
  }
  if (partCount < LeastParts) partCount = _recordCount = 0;
  _parts.erase(_parts.begin() + static_cast<ptrdiff_t>(partCount), _parts.end());
  _parts.shrink_to_fit();
}

void SoftBlockParts::Show(const SoftPartLook& look, SoftDrawQueue& queue) {
  _look = look;
  for (uint32_t run = 0; run * PartsPerRun < _parts.size(); ++run)
    queue.AddParts(*this, run, GetRun(run).size());
}

auto SoftBlockParts::GetRun(uint32_t run) const -> std::span<const Part> {
  const std::span rest = std::span(_parts).subspan(size_t{run} * PartsPerRun);
  return rest.first(std::min<size_t>(rest.size(), PartsPerRun));
}

float SoftBlockParts::GetDistance(uint32_t run, const SoftGeometry& geometry) const {
  const double* const center = GetRun(run)[0].box.center;
  const float point[] = {static_cast<float>(center[0]), static_cast<float>(center[1]),
                         static_cast<float>(center[2])};
  return geometry.GetDistance(SoftMatrix(), point);
}

void SoftBlockParts::Draw(uint32_t run, SoftGeometry& geometry) const {
  const Part* seen[PartsPerRun];
  size_t seenCount = 0;
  geometry.SetLook(_look->geometryLook);
  geometry.SetModel(SoftMatrix());
  for (const Part& part : GetRun(run)) {
    if (!geometry.IsHidden(part.box, false)) seen[seenCount++] = &part;
  }
  const Part* last = nullptr;
  for (const Part* const part : std::span(seen, seenCount)) {
    if (!last || part->matrix != last->matrix || part->outerModel != last->outerModel)
      geometry.SetModel(GetModel(*part));
    last = part;
    if (geometry.IsHidden(*part->vertices, false)) continue;
    _look->Set(part->attributes, _look->imposed, geometry);
    geometry.DrawFace(*part->vertices, part->triangles);
  }
}
