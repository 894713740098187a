#include "SoftStreams.h"

#include <algorithm>
#include <cstring>
#include <mutex>
#include <numeric>

#include "SoftCaps.h"
#include "SoftGeometry.h"
#include "SoftShading.h"
#include "SoftVertexColors.h"
#include "System/QORUnicodeString.h"
#include "base/QORVizBaseCodeExtensionID.h"
#include "drawinfo/QORIBufferFactory.h"
#include "drawinfo/vIDrawInfoStreamBaseAdaptor.h"
#include "drawinfo/vIVertexAssembly.h"
#include "drawinfo/vRawBufferDataStrategy.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "primitives/QORGPTypes.h"

using Stream = vIDrawInfoStream;
using NamedStreams = std::vector<std::pair<QORUnicodeString, Stream*>>;

namespace {

constexpr uint32_t Restart = 0xFFFFFFFF;

// As bytes or floats.
SoftStreams::Colors ReadColors(Stream& stream) {
  const Stream::VBDesc all = stream.GetVBDesc();
  const Stream::AttributeDesc* const own = all.Find(Stream::eColor);
  if (!own || own->count == 0 || (own->type != Stream::eFloat && own->type != Stream::eUChar)) return {};
  Stream::VBDesc layout;
  layout.AddAttrib({Stream::eColor, own->type, own->count});
  layout.ComputeOffsetsAndStrides();
  SoftStreams::Colors colors{std::vector<uint8_t>(size_t{all.vertexCount} * own->GetSize()), {}};
  if (!stream.CopyBufferData(colors.bytes.data(), 0, colors.bytes.size(), 0, &layout)) return {};
  colors.run.bytes = colors.bytes.data();
  colors.run.count = all.vertexCount, colors.run.stride = own->GetSize();
  colors.run.dimension = own->count;
  colors.run.kind = own->type == Stream::eFloat ? VisDataType_Float : VisDataType_UInt8;
  return colors;
}

QORHolder<QORVizVertexBuffer> ReadVertices(Stream& stream, const NamedStreams& sets) {
  const unsigned count = stream.GetCount();
  std::vector<float> positions = SoftStreams::ReadColumn(stream, Stream::ePosition, 3, count),
                     normals = SoftStreams::ReadColumn(stream, Stream::eNormal, 3, count),
                     textures = SoftStreams::ReadColumn(stream, Stream::eUV, 3, count), uv;
  if (positions.empty()) return {};
  for (const auto& [name, set] : sets) {
    if (name == QORVisTextureCoordinateSet::s_DefaultTCSet)
      textures = SoftStreams::ReadColumn(*set, Stream::eUV, 3, count);
    if (name == QORVisTextureCoordinateSet::s_LegacyUVSet)
      uv = SoftStreams::ReadColumn(*set, Stream::eUV, 2, count);
  }
  const auto orNull = [](std::vector<float>& values) { return values.empty() ? nullptr : values.data(); };
  return QORHolder<QORVizVertexBuffer>(new QORViz3DFaceMutableVertexBuffer(
      count, normals.empty() ? 0 : count, positions.data(), orNull(normals), orNull(textures),
      textures.empty() ? 0 : 3, orNull(uv), nullptr, QORCopyArrays));
}

// Each corner tells the centre of its symbol, and the length of the symbol in millimetres.
QORHolder<QORVizVertexBuffer> ReadSymbols(Stream& stream, const SoftStreams::Measure& measure) {
  const unsigned count = stream.GetCount();
  std::vector<float> corners = SoftStreams::ReadColumn(stream, Stream::ePosition, 3, count);
  const std::vector<float> centers =
      SoftStreams::ReadColumn(stream, Stream::eFixedSizeOriginAndLengthInMM, 4, count);
  if (corners.empty() || centers.empty()) return {};
  for (size_t i = 0; i < count; ++i) {
    const float* const center = &centers[4 * i];
    const auto half = static_cast<float>(measure(center) * center[3] / 2);
    for (int k = 0; k < 3; ++k) corners[3 * i + k] = center[k] + (corners[3 * i + k] - center[k]) * half;
  }
  return QORHolder<QORVizVertexBuffer>(new QORViz3DFaceMutableVertexBuffer(
      count, 0, corners.data(), nullptr, nullptr, 0, nullptr, nullptr, QORCopyArrays));
}

class SoftStream final : public vIDrawInfoStreamBaseAdaptor {
 public:
  SoftStream(unsigned size, const VBDesc& layout)
      : vIDrawInfoStreamBaseAdaptor(size, layout.attributes.size(), layout.attributes.data()) {}
  ~SoftStream() override {
    for (const auto& set : sets) set.second->ReleaseStream();
  }

  vDrawInformation* GetDrawInfo(QORRep*) const override { return _info; }
  void SetDrawInfo(vDrawInformation* info) override { _info = info; }
  // Once; what lies in raw buffers also after each change.
  bool PreserveGeometry() override {
    if (!isRaw) {
      std::call_once(_filled, [this] { Fill(); });
      return true;
    }
    const std::optional<uint64_t> revision = GetRevision();
    if (!revision || revision != std::exchange(_revision, revision)) Fill();
    return true;
  }

  bool isRaw = false;
  QORUnicodeString name;
  NamedStreams sets;  // that any assembly has beside these vertices
  QORHolder<QORVizVertexBuffer> vertices;
  SoftStreams::Colors colors;
  std::vector<uint32_t> indices;

 private:
  // Of the raw buffers; none where one doesn't tell of its changes.
  std::optional<uint64_t> GetRevision() const {
    const auto* const raw = dynamic_cast<const vRawBufferDataStrategy*>(GetDataStrategy());
    std::optional<uint64_t> sum = raw ? raw->GetRevision() : std::optional<uint64_t>(0);
    for (const auto& [setName, set] : sets) {
      const auto more = static_cast<const SoftStream*>(set)->GetRevision();
      sum = sum && more ? std::optional(*sum + *more) : std::nullopt;
    }
    return sum;
  }
  void Fill() {
    if (GetVBDesc().Has(eIndex)) {
      indices = ReadIndices();
    } else {
      vertices = ReadVertices(*this, sets);
      colors = ReadColors(*this);
    }
  }

  vDrawInformation* _info = nullptr;
  std::once_flag _filled;
  std::optional<uint64_t> _revision;
};

// Null for one of another factory.
const SoftStream* GetFilled(Stream* stream) {
  auto* const own = dynamic_cast<SoftStream*>(stream);
  return own && own->PreserveGeometry() ? own : nullptr;
}

class SoftAssembly final : public vIVertexAssembly {
 public:
  ~SoftAssembly() override {
    for (const SoftStreams::Mark& mark : marks) *mark = true;
    Set(vertices, nullptr);
    Set(indices, nullptr);
    for (SoftStream*& set : sets) Set(set, nullptr);
  }

  Stream* GetVertexBuffer() const override { return vertices; }
  Stream* GetIndexBuffer() const override { return indices; }
  Stream* GetNamedVertexBuffer(unsigned index, QORUnicodeString& name) const override {
    if (index >= sets.size()) return nullptr;
    name = sets[index]->name;
    return sets[index];
  }
  void PreserveGeometry(vDrawInformation*, unsigned) override { GetFilled(vertices), GetFilled(indices); }

  static void Set(SoftStream*& place, Stream* stream) {
    if (stream) stream->AddRefStream();
    if (SoftStream* const former = std::exchange(place, static_cast<SoftStream*>(stream)))
      former->ReleaseStream();
  }

  SoftStream *vertices = nullptr, *indices = nullptr;
  std::vector<SoftStream*> sets;
  mutable std::vector<SoftStreams::Mark> marks;
};

class SoftBufferFactory final : public vIDrawable::BufferFactory {
 public:
  bool GetFactoryOption(FactoryPropertyOption option) const override { return option == PrimitiveRestart; }
  void AttachMemento(QORRep&, Memento*) override {}
  Memento* GetMemento() const override { return nullptr; }

  vIVertexAssembly* CreateAssembly() override { return new SoftAssembly; }
  SoftStream* CreateVertexBuffer(const VBDesc& description) override {
    const bool isRaw = vRawBufferDataStrategy::HasRawBuffers(description);
    const VBDesc layout = isRaw ? vRawBufferDataStrategy::GetStreamLayout(description) : description;
    return Create(uint64_t{layout.GetStride()} * layout.vertexCount, layout,
                  isRaw ? new vRawBufferDataStrategy(description) : nullptr);
  }
  Stream* CreateNamedVertexBuffer(const VBDesc& description, const QORUnicodeString& name) override {
    SoftStream* const stream = CreateVertexBuffer(description);
    if (stream) stream->name = name;
    return stream;
  }
  Stream* CreateIndexBuffer(unsigned size, Stream::AttributeType format, VisRawBuffer* indices) override {
    if (format < Stream::eUChar || format > Stream::eUInt) return nullptr;
    VBDesc layout;
    layout.AddAttrib({Stream::eIndex, format, 1});
    layout.ComputeOffsetsAndStrides();
    return Create(size, layout, indices ? new vRawBufferDataStrategy(indices, format) : nullptr);
  }

  void SetAssemblyVertexBuffer(vIVertexAssembly* assembly, Stream* stream) override {
    SoftAssembly::Set(static_cast<SoftAssembly*>(assembly)->vertices, stream);
  }
  void SetAssemblyIndexBuffer(vIVertexAssembly* assembly, Stream* stream) override {
    SoftAssembly::Set(static_cast<SoftAssembly*>(assembly)->indices, stream);
  }
  void AddAssemblyVertexBuffer(vIVertexAssembly* assembly, Stream* stream) override {
    auto& own = *static_cast<SoftAssembly*>(assembly);
    if (!stream) return;
    SoftAssembly::Set(own.sets.emplace_back(), stream);
    if (!own.vertices || std::ranges::count(own.vertices->sets, stream, &NamedStreams::value_type::second))
      return;
    own.vertices->isRaw |= own.sets.back()->isRaw;
    own.vertices->sets.emplace_back(own.sets.back()->name, stream).second->AddRefStream();
  }

 private:
  static SoftStream* Create(uint64_t size, const VBDesc& layout, vIDrawInfoDataStrategy* raw) {
    std::unique_ptr<vIDrawInfoDataStrategy> strategy(raw);
    if (size > UINT32_MAX) return nullptr;
    auto* const stream = new SoftStream(static_cast<unsigned>(size), layout);
    stream->isRaw = raw;
    stream->SetDataStrategy(strategy.release());
    return stream;
  }
};

class SoftFactoryMaker final : public QORIBufferFactory {
 public:
  QORVizBaseCodeExtensionID* GetID() const override;
  vIDrawable::BufferFactory* CreateBufferFactory(QORRep&) override { return new SoftBufferFactory; }
};

// It never ends.
auto* const makerID =
    new QORVizBaseCodeExtensionID("SoftBufferFactory", "vIDrawable", QORIBufferFactory::Protocol,
                                  []() -> QORVizBaseCodeExtension* { return new SoftFactoryMaker; });

QORVizBaseCodeExtensionID* SoftFactoryMaker::GetID() const {
  return makerID;
}

// Each run between two restarts.
void ForEachStrip(std::span<const uint32_t> indices, auto draw) {
  while (!indices.empty()) {
    const size_t length = std::ranges::find(indices, Restart) - indices.begin();
    draw(indices.first(length));
    indices = indices.subspan(std::min(length + 1, indices.size()));
  }
}

// Faces without normals have zeros in a stream that others need normals in. They are lit by their sides.
void ForEachRunOfTriangles(std::span<const uint32_t> indices, const QORVizVertexBuffer& vertices, auto draw) {
  const float* const normals = vertices.GetNormalsReadOnly();
  const size_t normalCount = normals ? vertices.GetNumberOfNormals() : 0;
  const auto lacksNormal = [&](size_t vertex) {
    return vertex < normalCount && normals[3 * vertex] == 0 && normals[3 * vertex + 1] == 0 &&
           normals[3 * vertex + 2] == 0;
  };
  while (indices.size() >= 3) {
    const bool isFlat = lacksNormal(indices[0]);
    size_t length = 3;
    while (length + 3 <= indices.size() && lacksNormal(indices[length]) == isFlat) length += 3;
    draw(indices.first(length), isFlat);
    indices = indices.subspan(length);
  }
}

}  // namespace

std::vector<float> SoftStreams::ReadColumn(Stream& stream, Stream::AttributeRole role, uint8_t dimension,
                                           size_t count) {
  const Stream::VBDesc all = stream.GetVBDesc();
  const Stream::AttributeDesc* const own = all.Find(role);
  if (!own || own->type != Stream::eFloat || own->count == 0 || all.vertexCount < count) return {};
  Stream::VBDesc layout;
  layout.AddAttrib({role, Stream::eFloat, own->count});
  layout.ComputeOffsetsAndStrides();
  std::vector<float> values(size_t{all.vertexCount} * own->count);
  stream.CopyBufferData(values.data(), 0, values.size() * sizeof(float), 0, &layout);
  if (own->count == dimension) return values;
  std::vector<float> fitted(count * dimension);
  for (size_t i = 0; i < count; ++i)
    std::copy_n(&values[i * own->count], std::min(own->count, dimension), &fitted[i * dimension]);
  return fitted;
}

void SoftStreams::MarkAtEnd(const vIVertexAssembly& assembly, const Mark& mark) {
  const auto* const own = dynamic_cast<const SoftAssembly*>(&assembly);
  if (!own || std::ranges::count(own->marks, mark)) return;
  std::erase_if(own->marks, [](const Mark& each) { return each.use_count() == 1; });
  own->marks.push_back(mark);
}

const VisComponentRun SoftStreams::NoColors;

void SoftStreams::SetAssembly(const vIVertexAssembly* assembly, const Measure& measure) {
  _vertices = nullptr, _indices = nullptr, _colors = nullptr;
  Stream* const vertices = assembly ? assembly->GetVertexBuffer() : nullptr;
  if (!vertices) return;
  if (measure) {
    _vertices = _readVertices.emplace_back(ReadSymbols(*vertices, measure)).get();
  } else if (const SoftStream* const filled = GetFilled(vertices)) {
    _vertices = filled->vertices.get();
    _colors = &filled->colors;
    if (filled->isRaw && _vertices) _readVertices.push_back(QORHold(filled->vertices.get()));
  } else {
    NamedStreams sets;
    QORUnicodeString name;
    for (unsigned i = 0; Stream* const set = assembly->GetNamedVertexBuffer(i, name); ++i)
      sets.emplace_back(name, set);
    _vertices = _readVertices.emplace_back(ReadVertices(*vertices, sets)).get();
    _colors = &(_readColors = ReadColors(*vertices));
  }
  if (Stream* const indices = assembly->GetIndexBuffer()) {
    const SoftStream* const filled = GetFilled(indices);
    _indices = filled ? &filled->indices : &(_readIndices = indices->ReadIndices());
  }
}

std::span<const uint32_t> SoftStreams::GetIndices(const vIndexBufferRange& range) {
  const size_t size = !_vertices ? 0 : _indices ? _indices->size() : _vertices->GetNumberOfVertices();
  if (range.first >= size) return {};
  const size_t count = std::min<size_t>(range.count, size - range.first);
  if (_indices) return {_indices->data() + range.first, count};
  _numbers.resize(count);
  std::iota(_numbers.begin(), _numbers.end(), range.first);
  return _numbers;
}

void SoftStreams::Draw(const vIndexBufferRange& range, SoftShading& shading, SoftCaps& caps,
                       const OwnColors* ownColors) {
  const std::span<const uint32_t> indices = GetIndices(range);
  const bool isFaces = range.primitive >= vTopology_Triangles && range.primitive <= vTopology_TriangleStrips;
  if (indices.empty() || range.primitive >= vTopology_Nothing) return;
  const float* const points = _vertices->GetVerticesReadOnly();
  const bool isCapped =
      isFaces && caps.IsGathering() && caps.MayMeet(points, _vertices->GetNumberOfVertices());
  if (!isCapped && _geometry.IsHidden(*_vertices, !isFaces)) return;
  const auto drawLine = [&](std::span<const uint32_t> line) {
    if (ownColors)
      return SoftVertexColors::DrawLine(_geometry, GetColors(), points, _vertices->GetNumberOfVertices(),
                                        line, QORLineOpen, ownColors->hasOpaqueLines);
    _geometry.DrawLine(*_vertices, static_cast<int>(line.size()), [&](int i) { return line[i]; });
  };
  const auto drawFace = [&](QORViz3DFaceView::Section section, std::span<const uint32_t> corners,
                            bool isFlat) {
    const auto length = static_cast<unsigned>(corners.size());
    QORViz3DFaceView face;
    face.packed = true;
    face.indices[section] = corners.data();
    face.count[section] = section == QORViz3DFaceView::Strips ? 1 : length / 3;
    face.lengths[section] = &length;
    if (isCapped) caps.AddFace(points, _vertices->GetNumberOfVertices(), face);
    const SoftShader* const below = shading.GetShader(_vertices);
    const SoftVertexColors colored(GetColors(), below, ownColors ? ownColors->alpha : SoftAlpha::Ignored);
    const SoftShader* const shader = ownColors ? &colored : below;
    if (isFlat)
      _geometry.DrawFace(points, _vertices->GetNumberOfVertices(), nullptr, 0, face, shader);
    else
      _geometry.DrawFace(*_vertices, face, shader);
  };
  if (range.primitive == vTopology_Triangles) {
    ForEachRunOfTriangles(indices, *_vertices,
                          [&](auto run, bool isFlat) { drawFace(QORViz3DFaceView::Triangles, run, isFlat); });
  } else if (isFaces) {
    ForEachStrip(indices, [&](auto strip) { drawFace(QORViz3DFaceView::Strips, strip, false); });
  } else if (range.primitive == vTopology_Lines) {
    for (size_t i = 0; i + 1 < indices.size(); i += 2) drawLine(indices.subspan(i, 2));
  } else {
    ForEachStrip(indices, drawLine);
  }
}
