/*
 * Turns the vertex and index streams of assemblies into faces and lines, which go to the geometry
 * at once or wait in the draw queue. The buffer factory makes the streams and assemblies; a stream
 * converts its bytes into a vertex buffer, indices, colours and perhaps a box when its content is
 * first asked for. SetAssembly has to come before Draw, GetIndices or GetPoint, as it picks the
 * content that these read through plain pointers. What was made for one frame, or may be replaced
 * while it draws, is kept in _held, so those pointers last as long as the SoftStreams object.
 */
#include "SoftStreams.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <mutex>
#include <numeric>

#include "SoftCaps.h"
#include "SoftDrawQueue.h"
#include "SoftGeometry.h"
#include "SoftShading.h"
#include "SoftTriangleRun.h"
#include "System/QORNewOrThrow.h"
#include "System/QORUnicodeString.h"
#include "base/QORVizBaseCodeExtensionID.h"
#include "drawinfo/QORIBufferFactory.h"
#include "drawinfo/vIDrawInfoStreamBaseAdaptor.h"
#include "drawinfo/vIVertexAssembly.h"
#include "drawinfo/vRawBufferDataStrategy.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "primitives/QORGPTypes.h"

using Stream = vIDrawInfoStream;
using NamedStreams = std::vector<std::pair<QORUnicodeString, Stream*>>;
using Content = std::shared_ptr<const SoftStreamContent>;

namespace {

// As bytes or floats; null for none.
std::unique_ptr<SoftStreamContent::Colors> ReadColors(Stream& stream) {
  const Stream::VBDesc all = stream.GetVBDesc();
  const Stream::AttributeDesc* const own = all.Find(Stream::eColor);
  if (!own || own->count == 0 || (own->type != Stream::eFloat && own->type != Stream::eUChar)) return nullptr;
  // The copy is asked for in a layout of the colour alone, so the values come out without gaps:
  // four bytes a vertex for four of eUChar, sixteen for four floats. The stride of the run relies
  // on that.
  Stream::VBDesc layout;
  layout.AddAttrib({Stream::eColor, own->type, own->count});
  layout.ComputeOffsetsAndStrides();
  auto colors = std::make_unique<SoftStreamContent::Colors>();
  std::vector<uint8_t>& bytes = colors->bytes;
  bytes.resize(size_t{all.vertexCount} * own->GetSize());
  if (!stream.CopyBufferData(bytes.data(), 0, bytes.size(), 0, &layout)) return nullptr;
  // The run points into the vector beside it. Both lie in one object on the heap, so moving the
  // content moves only the pointer to them, and the run stays right.
  colors->run.bytes = bytes.data();
  colors->run.count = all.vertexCount, colors->run.stride = own->GetSize();
  colors->run.dimension = own->count;
  colors->run.kind = own->type == Stream::eFloat ? VisDataType_Float : VisDataType_UInt8;
  return colors;
}

// Those of the rep, where they are just the same. Streams of other factories may change what they copy.
QORHolder<QORVizVertexBuffer> ShareVertices(const Stream& stream) {
  // Without a strategy, or with a buffer of another class, the result is null, and Read copies the
  // columns instead.
  const vIDrawInfoDataStrategy* const strategy = stream.GetDataStrategy();
  const auto* const buffer = dynamic_cast<const QORViz3DFaceMutableVertexBuffer*>(
      strategy ? strategy->FindVertices(stream) : nullptr);
  return buffer ? buffer->ShareVectors() : nullptr;
}

// Builds a buffer from copied columns. Without positions there is none, and the content then has
// no vertices. Of the named sets the legacy one becomes the separate uv with two components, the
// default one takes the place of the stream's own coordinates, and the others are attached under
// their names.
QORHolder<QORVizVertexBuffer> ReadVertices(Stream& stream, const NamedStreams& sets) {
  const unsigned count = stream.GetCount();
  std::vector<float> positions = SoftStreams::ReadColumn(stream, Stream::ePosition, 3, count),
                     normals = SoftStreams::ReadColumn(stream, Stream::eNormal, 3, count),
                     textures = SoftStreams::ReadColumn(stream, Stream::eUV, 3, count), uv;
  if (positions.empty()) return {};
  using Set = QORVisTextureCoordinateSet;
  std::vector<std::unique_ptr<Set>> others;
  for (const auto& [name, set] : sets) {
    if (name == Set::s_LegacyUVSet) {
      uv = SoftStreams::ReadColumn(*set, Stream::eUV, 2, count);
      continue;
    }
    std::vector<float> coordinates = SoftStreams::ReadColumn(*set, Stream::eUV, 3, count);
    if (name == Set::s_DefaultTCSet) {
      textures = std::move(coordinates);
    } else if (!coordinates.empty()) {
      others.emplace_back(QOROrThrow(Set::Build(count, 3, coordinates.data())))->SetIdentifier(name);
    }
  }
  const auto orNull = [](std::vector<float>& values) { return values.empty() ? nullptr : values.data(); };
  QORHolder<QORVizVertexBuffer> vertices(QORNewOrThrow<QORViz3DFaceMutableVertexBuffer>(
      count, normals.empty() ? 0 : count, positions.data(), orNull(normals), orNull(textures),
      textures.empty() ? 0 : 3, orNull(uv), nullptr, QORCopyArrays));
  if (others.empty()) return vertices;
  QORVizVertexBufferEditHelper edit;
  edit.Reset(vertices.get(), nullptr);
  // A set that was added belongs to the buffer from then on, so the pointer lets go of it. One
  // that was refused is deleted with the vector.
  for (std::unique_ptr<Set>& set : others)
    if (SUCCEEDED(edit.AddTextureCoordinateSet(set.get()))) set.release();
  return vertices;
}

// Null for few, which are looked at where it is needed.
std::unique_ptr<const SoftBox> FindBoxAroundMany(const QORVizVertexBuffer* vertices) {
  const size_t count = vertices ? vertices->GetNumberOfVertices() : 0;
  // Null means that no box is known, not that it is empty: AreBeside then answers no.
  if (count <= SoftCaps::MostPoints) return nullptr;
  return std::make_unique<SoftBox>(vertices->GetVerticesReadOnly(), count);
}

QORHolder<QORVizVertexBuffer> MakeBuffer(std::vector<float> points) {
  return QORHolder<QORVizVertexBuffer>(QORNewOrThrow<QORViz3DFaceMutableVertexBuffer>(
      static_cast<unsigned>(points.size() / 3), 0, points.data(), nullptr, nullptr, 0, nullptr, nullptr,
      QORCopyArrays));
}

// Has two ways to keep its content. Without raw buffers it is filled once, under the flag, and
// never replaced. With them it lies in the extras under a mutex and is replaced when the revision
// changes, while frames hold on to the one they began with.
class SoftStream final : public vIDrawInfoStreamBaseAdaptor {
 public:
  // What only few of them have: scenes have millions of streams.
  struct Extras {
    // Gives back the references that AddAssemblyVertexBuffer took.
    ~Extras() {
      for (const auto& set : sets) set.second->ReleaseStream();
    }

    QORUnicodeString name;
    NamedStreams sets;  // that any assembly has beside these vertices
    // Also set when just one of the sets lies in raw buffers, as the content joins them all.
    bool isRaw = false;

    // Of what lies in raw buffers.
    std::mutex mutex;
    Content content;
    // 0 stands for nobody, since the ids of held streams begin at 1.
    uint64_t holder = 0;  // the last one
    std::optional<uint64_t> revision;
  };

  static void* operator new(size_t size) { return QORVizAllocator::PermanentNew(size); }
  static void operator delete(void* stream) { QORVizAllocator::PermanentDeallocate(stream); }

  SoftStream(unsigned size, const VBDesc& layout)
      : vIDrawInfoStreamBaseAdaptor(size, layout.attributes.size(), layout.attributes.data()) {}

  vDrawInformation* GetDrawInfo(QORRep*) const override { return _info; }
  void SetDrawInfo(vDrawInformation* info) override { _info = info; }
  // Also for destructors. What finds no memory isn't drawn.
  bool PreserveGeometry() override try {
    // May end with this call, because the stream itself keeps the content, too.
    SoftHeldStreams held;
    GetContent(held);
    return true;
  } catch (const std::bad_alloc&) {
    // A call that throws leaves the flag unset. Setting it here makes later calls of GetContent
    // return the empty content instead of trying to read again.
    std::call_once(_filled, [] {});
    return false;
  }

  Extras& NeedExtras() {
    if (!_extras) _extras = std::make_unique<Extras>();
    return *_extras;
  }
  bool IsRaw() const { return _extras && _extras->isRaw; }
  // As long as it lives.
  bool MayChange() const {
    const auto mayChange = [](const SoftStream& stream) {
      const auto* const raw = dynamic_cast<const vRawBufferDataStrategy*>(stream.GetDataStrategy());
      return raw && raw->MayChange();
    };
    // The cast relies on each set being a stream of this driver, as SoftAssembly::Set does.
    return IsRaw() && (mayChange(*this) || std::ranges::any_of(_extras->sets, [&](const auto& set) {
                         return mayChange(static_cast<const SoftStream&>(*set.second));
                       }));
  }

  // Read once; what lies in raw buffers also after each change. That is held, as another frame may be the
  // next to read it.
  const SoftStreamContent& GetContent(SoftHeldStreams& held) {
    if (!IsRaw()) {
      // Threads that ask at the same time wait here until one of them has read.
      std::call_once(_filled, [this] { _content = Read(); });
      return _content;
    }
    Extras& own = *_extras;
    // Covers the check, the reading and the holder together, so two frames that ask at once read
    // the same known revision only once.
    const std::lock_guard lock(own.mutex);
    const std::optional<uint64_t> revision = GetRevision();
    // Without a revision nothing tells whether the buffers have changed, so each call reads anew.
    if (!revision || revision != own.revision) {
      own.content = std::make_shared<SoftStreamContent>(Read());
      own.revision = revision;
      // The new content is in no frame's list yet. Were the holder kept, a frame that has the old
      // content would skip the push below and could lose this one while it draws.
      own.holder = 0;
    }
    // A frame sets the same streams for each of thousands of parts.
    if (own.holder != held.id) {
      // If the frame with id 7 draws a thousand parts from this stream, the first call pushes the
      // content and the other 999 skip that. Two frames that take turns push more often than
      // needed, but neither goes without.
      held.contents.push_back(own.content);
      own.holder = held.id;
    }
    return *own.content;
  }

 private:
  // Of the raw buffers; none where one doesn't tell of its changes.
  std::optional<uint64_t> GetRevision() const {
    const auto* const raw = dynamic_cast<const vRawBufferDataStrategy*>(GetDataStrategy());
    // A stream without raw buffers counts as 0; a raw one that can't tell its revision makes the
    // whole sum unknown.
    std::optional<uint64_t> sum = raw ? raw->GetRevision() : std::optional<uint64_t>(0);
    if (!_extras) return sum;
    for (const auto& [setName, set] : _extras->sets) {
      const auto more = static_cast<const SoftStream*>(set)->GetRevision();
      // Revisions 3, 0 and 5 give 8; when the last becomes 6, the sum is 9 and GetContent reads
      // again. This needs revisions that only grow, since one that fell could cancel the rise of
      // another.
      sum = sum && more ? std::optional(*sum + *more) : std::nullopt;
    }
    return sum;
  }
  SoftStreamContent Read() {
    // An index attribute in the declaration makes it an index stream, whose content is nothing but
    // indices.
    const bool isIndices = std::ranges::count(GetDeclaration(), eIndex, &AttributeDesc::role) != 0;
    if (isIndices) return {{}, ReadIndices(), {}, {}};
    const NamedStreams sets = _extras ? _extras->sets : NamedStreams();
    // Shared only without named sets, as it is ReadVertices that merges those in.
    QORHolder<QORVizVertexBuffer> vertices = sets.empty() ? ShareVertices(*this) : nullptr;
    if (!vertices) vertices = ReadVertices(*this, sets);
    // Has to be found before the next line moves the vertices away.
    std::unique_ptr<const SoftBox> box = FindBoxAroundMany(vertices.get());
    return {std::move(vertices), {}, ReadColors(*this), std::move(box)};
  }

  vDrawInformation* _info = nullptr;
  // Without raw buffers. Once filled it stays as it is, so plain pointers into it last as long as
  // the stream.
  SoftStreamContent _content;
  std::unique_ptr<Extras> _extras;
  std::once_flag _filled;
};

class SoftAssembly final : public vIVertexAssembly {
 public:
  static void* operator new(size_t size) { return QORVizAllocator::PermanentNew(size); }
  static void operator delete(void* assembly) { QORVizAllocator::PermanentDeallocate(assembly); }

  ~SoftAssembly() override {
    // Set before the streams are let go, so that the marks already tell of the end when pointers
    // into their content may become invalid.
    for (const auto& each : marks)
      if (const SoftStreams::Mark mark = each.lock()) *mark = true;
    Set(vertices, nullptr);
    Set(indices, nullptr);
    for (SoftStream*& set : sets) Set(set, nullptr);
  }

  Stream* GetVertexBuffer() const override { return vertices; }
  Stream* GetIndexBuffer() const override { return indices; }
  Stream* GetNamedVertexBuffer(unsigned index, QORUnicodeString& name) const override {
    // Null behind the last set is what ends the loop in SoftStreams::SetAssembly.
    if (index >= sets.size()) return nullptr;
    name = sets[index]->NeedExtras().name;
    return sets[index];
  }
  void PreserveGeometry(vDrawInformation*, unsigned) override {
    // Sets that were noted with the vertices are read along with them.
    for (SoftStream* const stream : {vertices, indices}) {
      if (stream) stream->PreserveGeometry();
    }
  }

  // Takes the new reference before it gives back the former one, so setting the same stream again
  // can't end it in between. Null just clears the place.
  static void Set(SoftStream*& place, Stream* stream) {
    if (stream) stream->AddRefStream();
    if (SoftStream* const former = std::exchange(place, static_cast<SoftStream*>(stream)))
      former->ReleaseStream();
  }

  SoftStream *vertices = nullptr, *indices = nullptr;
  std::vector<SoftStream*> sets;
  mutable QORPermanentVector<SoftStreams::Mark::weak_type> marks;  // whoever holds them may end first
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
    // Multiplied in 64 bits: a stride of 48 bytes and 100 million vertices make 4.8 billion, which
    // 32 bits can't hold. Create turns that down with null instead of making a stream that is too
    // small.
    return Create(uint64_t{layout.GetStride()} * layout.vertexCount, layout,
                  isRaw ? new vRawBufferDataStrategy(description) : nullptr);
  }
  Stream* CreateNamedVertexBuffer(const VBDesc& description, const QORUnicodeString& name) override {
    SoftStream* const stream = CreateVertexBuffer(description);
    if (stream) stream->NeedExtras().name = name;
    return stream;
  }
  Stream* CreateIndexBuffer(unsigned size, Stream::AttributeType format, VisRawBuffer* indices) override {
    // Takes the index types as one range, so this depends on the order of the enum.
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
    // The set reaches the content of the vertices only if those are in the assembly already, so
    // the vertex buffer has to be set first.
    if (!own.vertices) return;
    SoftStream::Extras& all = own.vertices->NeedExtras();
    // Several assemblies may share the vertices and add the same set, which is noted, and
    // referenced, once.
    if (std::ranges::count(all.sets, stream, &NamedStreams::value_type::second)) return;
    const SoftStream::Extras& added = own.sets.back()->NeedExtras();
    // One raw set brings the vertices to the way with revisions. Sets should be added before the
    // first reading: content without raw buffers isn't read again.
    all.isRaw |= added.isRaw;
    all.sets.emplace_back(added.name, stream).second->AddRefStream();
  }

 private:
  static SoftStream* Create(uint64_t size, const VBDesc& layout, vIDrawInfoDataStrategy* raw) {
    // Owns the strategy from the start, so it is deleted when the size is too large or the stream
    // can't be made.
    std::unique_ptr<vIDrawInfoDataStrategy> strategy(raw);
    if (size > UINT32_MAX) return nullptr;
    auto* const stream = new SoftStream(static_cast<unsigned>(size), layout);
    if (raw) stream->NeedExtras().isRaw = true;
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

// Stands down here because it needs makerID, whose lambda in turn needs the complete class.
QORVizBaseCodeExtensionID* SoftFactoryMaker::GetID() const {
  return makerID;
}

}  // namespace

// Copies the attribute of all vertices and then fits it to the dimension. Empty if it is missing,
// isn't of floats or the stream has fewer vertices than count. Where the dimension fits already,
// the result covers the whole stream and may be longer than count asks for.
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
  // Begins with zeros: two components read as three turn (u, v) into (u, v, 0), while of four
  // components the last is dropped.
  std::vector<float> fitted(count * dimension);
  for (size_t i = 0; i < count; ++i)
    std::copy_n(&values[i * own->count], std::min(own->count, dimension), &fitted[i * dimension]);
  return fitted;
}

void SoftStreams::MarkAtEnd(const vIVertexAssembly& assembly, const Mark& mark) {
  const auto* const own = dynamic_cast<const SoftAssembly*>(&assembly);
  // Compares owners instead of addresses, which also works for marks that have expired: if neither
  // comes before the other, they are the same.
  const auto isMark = [&](const Mark::weak_type& each) {
    return !each.owner_before(mark) && !mark.owner_before(each);
  };
  if (!own || std::ranges::any_of(own->marks, isMark)) return;
  // Clearing out when a mark is added keeps the list from growing with holders that have ended.
  std::erase_if(own->marks, [](const Mark::weak_type& each) { return each.expired(); });
  own->marks.push_back(mark);
}

auto SoftStreams::FindLasting(const vIVertexAssembly& assembly) -> Lasting {
  const auto* const own = dynamic_cast<const SoftAssembly*>(&assembly);
  if (!own || !own->vertices || own->vertices->MayChange() || !own->indices || own->indices->MayChange() ||
      own->HasShaderOption(vShader_FixedSize) || own->HasShaderOption(vShader_BackColors))
    return {};
  SoftHeldStreams none;  // only raw ones are held
  const SoftStreamContent& content = own->vertices->GetContent(none);
  // Only known after the reading above. The vertices returned below may still be null, for a
  // stream without positions.
  if (content.colors) return {};
  return {content.vertices.get(), own->indices->GetContent(none).indices};
}

// Each corner of a symbol tells the centre, and the length of the symbol in millimetres.
std::vector<float> SoftStreams::ReadPoints(Stream& stream, const Measure& measure) {
  const unsigned count = stream.GetCount();
  std::vector<float> points = ReadColumn(stream, Stream::ePosition, 3, count);
  const std::vector<float> centers =
      measure ? ReadColumn(stream, Stream::eFixedSizeOriginAndLengthInMM, 4, count) : std::vector<float>();
  // Without a measure, or without centres in the stream, the positions stay as they were read.
  if (points.empty() || centers.empty()) return points;
  for (size_t i = 0; i < count; ++i) {
    const float* const center = &centers[4 * i];
    // At 0.5 units a millimetre and a length of 10 mm this is 2.5, so a corner stored one unit
    // beside the centre ends up 2.5 units beside it.
    const auto half = static_cast<float>(measure(center) * center[3] / 2);
    for (int k = 0; k < 3; ++k) points[3 * i + k] = center[k] + (points[3 * i + k] - center[k]) * half;
  }
  return points;
}

const VisComponentRun SoftStreams::NoColors;

// The reference stays valid while the list grows, since only the shared pointers in it move.
const SoftStreamContent& SoftStreams::Hold(SoftStreamContent content) {
  return *_held.contents.emplace_back(std::make_shared<SoftStreamContent>(std::move(content)));
}

const QORPermanentVector<uint32_t>& SoftStreams::HoldIndices(QORPermanentVector<uint32_t> indices) {
  return Hold({{}, std::move(indices), {}, {}}).indices;
}

void SoftStreams::SetAssembly(const vIVertexAssembly* assembly, const Measure& measure) {
  // With no vertices GetIndices returns nothing, so after the early return below Draw draws
  // nothing.
  _vertices = nullptr, _indices = nullptr, _colors = nullptr;
  Stream* const vertices = assembly ? assembly->GetVertexBuffer() : nullptr;
  if (!vertices) return;
  if (measure) {
    // The kept content of the stream has the corners as they are stored, so symbols get one of
    // their own, with positions only.
    SoftStreamContent symbols;
    std::vector<float> points = ReadPoints(*vertices, measure);
    if (!points.empty()) symbols.vertices = MakeBuffer(std::move(points));
    SetVertices(Hold(std::move(symbols)));
  } else if (auto* const own = dynamic_cast<SoftStream*>(vertices)) {
    SetVertices(own->GetContent(_held));
  } else {
    NamedStreams sets;
    QORUnicodeString name;
    for (unsigned i = 0; Stream* const set = assembly->GetNamedVertexBuffer(i, name); ++i)
      sets.emplace_back(name, set);
    SetVertices(Hold({ReadVertices(*vertices, sets), {}, ReadColors(*vertices), {}}));
  }
  if (Stream* const indices = assembly->GetIndexBuffer()) {
    // Judged apart from the vertices, as the two streams may come from different factories.
    auto* const own = dynamic_cast<SoftStream*>(indices);
    _indices = own ? &own->GetContent(_held).indices : &HoldIndices(indices->ReadIndices());
  }
}

std::span<const uint32_t> SoftStreams::GetIndices(const vIndexBufferRange& range) {
  const size_t size = !_vertices ? 0 : _indices ? _indices->size() : _vertices->GetNumberOfVertices();
  if (range.first >= size) return {};
  // Of 100 indices, first 90 and count 30 give the last 10. The check above keeps the subtraction
  // from wrapping round.
  const size_t count = std::min<size_t>(range.count, size - range.first);
  if (!_indices && (!_numbers || _numbers->size() < size)) {
    // Rounded up so that growing sizes need few arrays: 1000 vertices make 1024 numbers, and only
    // the 1025th calls for 2048. Former arrays stay in _held, where spans over them remain valid.
    QORPermanentVector<uint32_t> numbers(std::bit_ceil(size));
    std::iota(numbers.begin(), numbers.end(), 0);
    _numbers = &HoldIndices(std::move(numbers));
  }
  return {(_indices ? _indices : _numbers)->data() + range.first, count};
}

// An engine's block also brings parts that lie beside the view. Of large ones that would cost a look at each
// vertex.
bool SoftStreams::AreBeside(bool asLines) const {
  return _box && _geometry.IsOutside(*_box, asLines);
}

void SoftStreams::Draw(const vIndexBufferRange& range, SoftShading& shading, SoftCaps& caps,
                       const OwnColors* ownColors, bool stays) {
  const std::span<const uint32_t> indices = GetIndices(range);
  // The indices are also empty without vertices, so from here on _vertices can be used unchecked.
  if (indices.empty() || range.primitive >= vTopology_Nothing) return;
  // Relies on the order of the enum: what lies between the two counts as triangles, and all but
  // vTopology_Triangles as strips.
  if (range.primitive >= vTopology_Triangles && range.primitive <= vTopology_TriangleStrips)
    return DrawTriangles({indices, range.primitive != vTopology_Triangles}, shading, caps, ownColors, stays);
  if (AreBeside(true) || _geometry.IsHidden(*_vertices, true)) return;
  if (range.primitive == vTopology_Lines) return DrawLine(indices, QORLineSegments, ownColors);
  SoftTriangleRun::ForEachStrip(indices, [&](auto line) { DrawLine(line, QORLineOpen, ownColors); });
}

// Without own colours the line goes to the queue, and GetPoint gives it null for an index beyond
// the vertices. With them it is drawn at once, as the colours live only in this call.
void SoftStreams::DrawLine(std::span<const uint32_t> line, int kind, const OwnColors* ownColors) {
  if (!ownColors)
    return _queue.AddLine(static_cast<int>(line.size()), kind, [&](int i) { return GetPoint(line[i]); });
  const SoftVertexColors colors(ownColors->colors, nullptr, ownColors->alpha, ownColors->hasOpaqueLines);
  _geometry.DrawLine(
      _vertices->GetVerticesReadOnly(), _vertices->GetNumberOfVertices(), static_cast<int>(line.size()), kind,
      [line](int i) { return line[i]; }, &colors);
}

void SoftStreams::DrawTriangles(const SoftTriangleRun& run, SoftShading& shading, SoftCaps& caps,
                                const OwnColors* ownColors, bool stays) {
  const float* const points = _vertices->GetVerticesReadOnly();
  const size_t pointCount = _vertices->GetNumberOfVertices();
  // Comes before the tests below, so faces beside the view or hidden ones reach the caps, too.
  if (caps.IsGathering() && caps.MayMeet(points, pointCount, _box)) {
    run.ForEachFace({}, [&](const QORViz3DFaceView& face) {
      stays && !run.isStrips ? caps.AddLastingFace(points, pointCount, face, _box)
                             : caps.AddFace(points, pointCount, face);
    });
  }
  // Only faces that are drawn at once are tested for being hidden; those that wait go to the queue
  // without it.
  if (AreBeside(false) || (!stays && _geometry.IsHidden(*_vertices, false))) return;
  SoftShading::Shader shader = shading.GetShader(_vertices);
  if (ownColors)
    shader = std::make_shared<SoftVertexColors>(ownColors->colors, std::move(shader), ownColors->alpha,
                                                ownColors->hasOpaqueLines);
  // The queue gets the shared pointer, while drawing at once needs the shader just for the call.
  if (stays)
    _queue.AddFace(*_vertices, run, shader);
  else
    _geometry.DrawFace(*_vertices, run, shader.get());
}
