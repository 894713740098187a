#include "SoftRecords.h"

#include <utility>

#include "SoftDrawQueue.h"
#include "SoftShading.h"
#include "culling/QORDisplayListRecord.h"
#include "drawing/QORDrawRender.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DFaceGP.h"

namespace {

constexpr int LeastParts = 8;    // that are worth a run
constexpr int PartsPerRun = 16;  // few enough for the caches, and for an order from near to far
constexpr uint32_t None = 0xFFFFFFFF;

void Fetch(const void* value, int size) {
  constexpr int CacheLine = 64;
  for (int i = 0; i < size; i += CacheLine) __builtin_prefetch(static_cast<const char*>(value) + i);
}

const QOR3DFaceGP& ToFace(const void* value) {
  return *static_cast<const QOR3DFaceGP*>(value);
}

}  // namespace

void SoftPartLook::Set(const QORGraphicAttributeSet& attributes, SoftGeometry& geometry) const {
  SoftLook own = look;
  render->GetOwnColor(attributes, own.color);
  own.color[3] *= own.alphaFactor;
  SoftShading::SetPlainSurface(own, type, geometry);
}

// Follows the matrices of a run.
class SoftRecords::Reader {
 public:
  Reader(const SoftRecords& records, uint32_t model) : _records(records), _outer(model) {}

  void Push(const void* matrix) {
    _inner.push_back(SoftMatrix(*static_cast<const QOR4x4Matrix*>(matrix)) * GetModel());
  }
  void Pop() {
    if (_inner.empty())
      _outer = _records._models[_outer].outer;
    else
      _inner.pop_back();
  }
  const SoftMatrix& GetModel() const {
    return _inner.empty() ? _records._models[_outer].matrix : _inner.back();
  }

 private:
  const SoftRecords& _records;
  uint32_t _outer;
  std::vector<SoftMatrix> _inner;
};

// Up to where as many matrices were popped as pushed.
int SoftRecords::Measure(const int* opcodes, void* const* values, int count) {
  const bool isBelowMatrix = opcodes[0] == QORDLOpcode::PushMatrix;
  int depth = 0, partCount = 0, end = 0;
  for (int i = 0; i < count; ++i) {
    switch (opcodes[i]) {
      case QORDLOpcode::PushMatrix:
        ++depth;
        continue;
      case QORDLOpcode::PopMatrix:
        if (--depth > 0) continue;
        if (depth < 0) break;
        if (isBelowMatrix) end = i + 1;
        continue;
      case QORDLOpcode::Face3D:
        if (!isBelowMatrix && depth == 0) end = i;
        ++partCount;
        continue;
      case QORDLOpcode::Attribute:
        if (opcodes[i - 1] == QORDLOpcode::AttributeColor &&
            !IsHighlighted({QORDLValue::ToUnsigned(values[i]), 0}))
          continue;
        break;
      case QORDLOpcode::AttributeColor:
      case QORDLOpcode::VertexBuffer:
      case QORDLOpcode::Inside:
        continue;
    }
    break;
  }
  return partCount < LeastParts ? 0 : end;
}

// The model of the level of matrices that is open.
uint32_t SoftRecords::GetModel() {
  size_t known = _levels.size() - 1;
  while (_levels[known].model == None) --known;
  for (; known + 1 != _levels.size(); ++known) {
    const uint32_t outer = _levels[known].model;
    _models.push_back({SoftMatrix(*_levels[known + 1].matrix) * _models[outer].matrix, outer});
    _levels[known + 1].model = static_cast<uint32_t>(_models.size() - 1);
  }
  return _levels.back().model;
}

int SoftRecords::Take(const int* opcodes, void* const* values, int count, const SoftPartLook& look,
                      const SoftMatrix& model) {
  const int end = Measure(opcodes, values, count);
  if (end == 0) return 0;
  _lastVertexBuffer = nullptr;
  _looks.push_back(look);
  _models.push_back({model, None});
  _levels.assign(1, {nullptr, static_cast<uint32_t>(_models.size() - 1)});
  QORGraphicAttributeSet attributes = look.look.attributes;
  Run run{};
  int partCount = PartsPerRun;
  const auto finish = [&](int last) {
    if (!run.opcodes) return;
    run.count = static_cast<int>(opcodes + last - run.opcodes);
    _runs.push_back(run);
    _queue.AddParts(*this, static_cast<uint32_t>(_runs.size() - 1), partCount);
  };
  const auto beginNextRun = [&](int first) {
    if (partCount < PartsPerRun) return;
    finish(first);
    run = {opcodes + first, values + first, 0, GetModel(), static_cast<uint32_t>(_looks.size() - 1),
           attributes};
    partCount = 0;
  };
  for (int i = 0; i < end; ++i) {
    switch (opcodes[i]) {
      case QORDLOpcode::PushMatrix:
        beginNextRun(i);
        _levels.push_back({static_cast<const QOR4x4Matrix*>(values[i]), None});
        break;
      case QORDLOpcode::PopMatrix:
        _levels.pop_back();
        break;
      case QORDLOpcode::Face3D:
        beginNextRun(i);
        ++partCount;
        break;
      case QORDLOpcode::VertexBuffer:
        _lastVertexBuffer = static_cast<QORVizVertexBuffer*>(values[i]);
        break;
      case QORDLOpcode::Attribute:
        attributes = {QORDLValue::ToUnsigned(values[i]), QORDLValue::ToUnsigned(values[i - 1])};
        break;
    }
  }
  finish(end);
  _lastAttributes = attributes;
  return end;
}

void SoftRecords::Forget() {
  _runs.clear();
  _models.clear();
  _looks.clear();
}

float SoftRecords::GetDistance(uint32_t number, const SoftGeometry& geometry) const {
  const Run& run = _runs[number];
  Reader reader(*this, run.model);
  for (int i = 0; i < run.count; ++i) {
    if (run.opcodes[i] == QORDLOpcode::PushMatrix) reader.Push(run.values[i]);
    if (run.opcodes[i] == QORDLOpcode::PopMatrix) reader.Pop();
    if (run.opcodes[i] != QORDLOpcode::Face3D) continue;
    const QORVizVertexBuffer* const buffer = ToFace(run.values[i]).GetVertexBuffer();
    if (buffer && buffer->GetNumberOfVertices() != 0)
      return geometry.GetDistance(reader.GetModel(), buffer->GetVerticesReadOnly());
  }
  return 0;
}

// Parts lie anywhere in memory: all of a run are asked for before the first one is needed.
void SoftRecords::FetchRun(const Run& run) {
  constexpr int ObjectSize = 128, FirstVertices = 320;
  const auto forEachFace = [&run](auto&& visit) {
    for (int i = 0; i < run.count; ++i)
      if (run.opcodes[i] == QORDLOpcode::Face3D) visit(ToFace(run.values[i]));
  };
  for (int i = 0; i < run.count; ++i) {
    if (run.opcodes[i] == QORDLOpcode::Face3D || run.opcodes[i] == QORDLOpcode::PushMatrix)
      Fetch(run.values[i], ObjectSize);
  }
  forEachFace([](const QOR3DFaceGP& face) { Fetch(face.GetVertexBuffer(), ObjectSize); });
  forEachFace([](const QOR3DFaceGP& face) {
    if (const QORVizVertexBuffer* const buffer = face.GetVertexBuffer())
      Fetch(buffer->GetVerticesReadOnly(), FirstVertices);
  });
}

void SoftRecords::Draw(uint32_t number, SoftGeometry& geometry) const {
  const Run& run = _runs[number];
  FetchRun(run);
  const SoftPartLook& look = _looks[run.look];
  geometry.SetLook(look.geometryLook);
  Reader reader(*this, run.model);
  QORGraphicAttributeSet attributes = run.attributes;
  bool isModelSet = false, isLookSet = false;
  for (int i = 0; i < run.count; ++i) {
    void* const value = run.values[i];
    switch (run.opcodes[i]) {
      case QORDLOpcode::PushMatrix:
        reader.Push(value);
        isModelSet = false;
        break;
      case QORDLOpcode::PopMatrix:
        reader.Pop();
        isModelSet = false;
        break;
      case QORDLOpcode::Attribute:
        attributes = {QORDLValue::ToUnsigned(value), QORDLValue::ToUnsigned(run.values[i - 1])};
        isLookSet = false;
        break;
      case QORDLOpcode::Face3D: {
        const QOR3DFaceGP& gp = ToFace(value);
        const QORVizVertexBuffer* const buffer = gp.GetVertexBuffer();
        if (!buffer) break;
        if (!std::exchange(isModelSet, true)) geometry.SetModel(reader.GetModel());
        if (geometry.IsHidden(*buffer, false)) break;
        if (!std::exchange(isLookSet, true)) look.Set(attributes, geometry);
        int owned = 0;
        QORViz3DFace* const face = gp.GetVizPrimitive(owned);
        if (QORViz3DFaceView view; face && face->GetView(view)) geometry.DrawFace(*buffer, view);
        if (owned) face->Release();
      }
    }
  }
}
