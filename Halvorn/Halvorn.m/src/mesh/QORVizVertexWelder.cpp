#include "mesh/QORVizVertexWelder.h"

#include <algorithm>
#include <bit>
#include <memory>
#include <numeric>
#include <utility>

#include "System/QORHolder.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizOptimizedVertexBuffer.h"
#include "mesh/QORVizVertexBufferEditHelper.h"

namespace {

// Rises with the value, is the same for both zeros, and has a place for NaN too.
uint32_t SortKey(float value) {
  const uint32_t bits = std::bit_cast<uint32_t>(value + 0.f), sign = 1u << 31;
  return bits & sign ? ~bits : bits | sign;
}

// The position travels with the vertex, so that sorting looks nothing up.
struct SortedVertex {
  bool HasPositionOf(const SortedVertex& other) const { return xy == other.xy && z == other.z; }

  uint64_t xy;
  uint32_t z, vertex;
};

// By the bytes of the keys, from the lowest on; equal positions keep their order.
void SortByPosition(std::vector<SortedVertex>& vertices) {
  constexpr int Bytes = 12;
  const auto byteOf = [](const SortedVertex& v, int byte) -> uint8_t {
    return static_cast<uint8_t>(byte < 4 ? v.z >> 8 * byte : v.xy >> 8 * (byte - 4));
  };
  uint32_t counts[Bytes][256] = {};
  for (const SortedVertex& vertex : vertices) {
    for (int byte = 0; byte < Bytes; ++byte) ++counts[byte][byteOf(vertex, byte)];
  }
  std::vector<SortedVertex> other(vertices.size());
  for (int byte = 0; byte < Bytes && !vertices.empty(); ++byte) {
    uint32_t* const places = counts[byte];
    if (places[byteOf(vertices[0], byte)] == vertices.size()) continue;
    for (uint32_t value = 0, place = 0; value < 256; ++value) {
      const uint32_t count = std::exchange(places[value], place);
      place += count;
    }
    for (const SortedVertex& vertex : vertices) other[places[byteOf(vertex, byte)]++] = vertex;
    vertices.swap(other);
  }
}

}  // namespace

unsigned QORVizVertexWelder::AddSource(const QORVizVertexBuffer& buffer) {
  const unsigned first = static_cast<unsigned>(_vertices.size()), count = buffer.GetNumberOfVertices();
  const bool hasFrame = buffer.HasTangents() && buffer.HasBinormals();
  std::vector<Floats> attributes = {{buffer.GetVerticesReadOnly(), 3, count},
                                    {buffer.GetNormalsReadOnly(), 3, buffer.GetNumberOfNormals()},
                                    {buffer.HasTextures() ? buffer.GetTexturesReadOnly() : nullptr,
                                     buffer.GetNumberOfTextureCoordinates(), count},
                                    {buffer.GetUVReadOnly(), 2, count},
                                    {hasFrame ? buffer.GetTangentsReadOnly() : nullptr, 3, count},
                                    {hasFrame ? buffer.GetBinormalsReadOnly() : nullptr, 3, count}};
  for (unsigned i = 0; i < buffer.GetNumberOfExtraTextureCoordinateSets(); ++i) {
    const QORVisTextureCoordinateSet& set = *buffer.GetExtraTextureCoordinateSetConst(i);
    const size_t place =
        _rules.matchesSetsByPlace ? i : std::ranges::find(_setNames, set.GetIdentifier()) - _setNames.begin();
    if (place == _setNames.size()) _setNames.push_back(set.GetIdentifier());
    attributes.resize(FirstExtraSet + _setNames.size());
    attributes[FirstExtraSet + place] = {set.GetCoordinates(), set.GetDimension(), set.GetNumberOfVertices()};
  }
  _dimensions.resize(FirstExtraSet + _setNames.size());
  for (size_t i = 0; i < attributes.size(); ++i) {
    if (attributes[i].values) _dimensions[i] = std::max(_dimensions[i], attributes[i].dimension);
  }
  _vertices.insert(_vertices.end(), count, Vertex{static_cast<uint32_t>(_sources.size())});
  _sources.push_back({first, std::move(attributes)});
  return first;
}

void QORVizVertexWelder::Use(unsigned vertex, bool needsNormal, unsigned priority) {
  _vertices[vertex].needsNormal |= needsNormal;
  _vertices[vertex].priority = std::max(_vertices[vertex].priority, priority);
}

// No components where the vertex has none.
inline QORVizVertexWelder::Floats QORVizVertexWelder::Get(unsigned vertex, size_t attribute) const {
  const Source& source = _sources[_vertices[vertex].source];
  if (attribute >= source.attributes.size() || (attribute == Normal && !_vertices[vertex].needsNormal))
    return {};
  const Floats& all = source.attributes[attribute];
  const size_t index = vertex - source.first;
  return all.values && index < all.count ? Floats{all.values + index * all.dimension, all.dimension, 1}
                                         : Floats{};
}

// Who has more comes first, and so stands for the others.
int QORVizVertexWelder::CompareAttributes(unsigned a, unsigned b) const {
  for (size_t attribute = Normal; attribute < _dimensions.size(); ++attribute) {
    if (_dimensions[attribute] == 0) continue;
    const Floats left = Get(a, attribute), right = Get(b, attribute);
    if (left.dimension != right.dimension) return left.dimension > right.dimension ? -1 : 1;
    if (!_rules.comparesTangents && (attribute == Tangent || attribute == Binormal)) continue;
    for (unsigned i = 0; i < left.dimension; ++i) {
      const uint32_t leftKey = SortKey(left.values[i]), rightKey = SortKey(right.values[i]);
      if (leftKey != rightKey) return leftKey < rightKey ? -1 : 1;
    }
  }
  return 0;
}

bool QORVizVertexWelder::AreEqual(unsigned a, unsigned b) const {
  for (size_t attribute = Position; attribute < _dimensions.size(); ++attribute) {
    const bool isFrame = attribute == Tangent || attribute == Binormal;
    if (_dimensions[attribute] == 0 || (isFrame && !_rules.comparesTangents)) continue;
    const Floats left = Get(a, attribute), right = Get(b, attribute);
    const bool mayBeMissing = attribute == Normal || attribute == UV || isFrame;
    if (mayBeMissing && (!left.values || !right.values)) continue;
    if (!std::equal(left.values, left.values + left.dimension, right.values, right.values + right.dimension))
      return false;
  }
  return true;
}

std::vector<QORVizVertexWelder::Welded> QORVizVertexWelder::FindEqualVertices() {
  std::vector<SortedVertex> sorted(_vertices.size());
  for (unsigned i = 0; i < sorted.size(); ++i) {
    const float* const p = Get(i, Position).values;
    sorted[i] = {uint64_t{SortKey(p[0])} << 32 | SortKey(p[1]), SortKey(p[2]), i};
  }
  SortByPosition(sorted);

  std::vector<Welded> welded;
  std::vector<unsigned> run;
  _numbers.resize(sorted.size());
  for (size_t i = 0; i < sorted.size(); ++i) {
    constexpr size_t Ahead = 16;
    if (i + 2 * Ahead < sorted.size()) {
      __builtin_prefetch(&_vertices[sorted[i + 2 * Ahead].vertex]);
      const unsigned next = sorted[i + Ahead].vertex;
      __builtin_prefetch(Get(next, Position).values);
      __builtin_prefetch(Get(next, Normal).values);
      __builtin_prefetch(&_numbers[next]);
    }
    run.push_back(sorted[i].vertex);
    if (i + 1 < sorted.size() && sorted[i + 1].HasPositionOf(sorted[i])) continue;
    WeldAtOnePosition(run, welded);
    run.clear();
  }
  return welded;
}

void QORVizVertexWelder::WeldAtOnePosition(std::vector<unsigned>& vertices, std::vector<Welded>& welded) {
  const auto isBefore = [this](unsigned a, unsigned b) {
    const int order = CompareAttributes(a, b);
    return order != 0 ? order < 0 : a < b;
  };
  if (!std::ranges::is_sorted(vertices, isBefore)) std::ranges::sort(vertices, isBefore);
  for (const unsigned vertex : vertices) {
    if (vertex == vertices.front() || !AreEqual(welded.back().vertex, vertex))
      welded.push_back({vertex, 0, false});
    welded.back().priority = std::max(welded.back().priority, _vertices[vertex].priority);
    welded.back().needsNormal |= _vertices[vertex].needsNormal;
    _numbers[vertex] = static_cast<unsigned>(welded.size() - 1);
  }
}

unsigned QORVizVertexWelder::PutInOrder(std::vector<Welded>& welded) {
  std::vector<unsigned> order(welded.size()), places(welded.size());
  std::iota(order.begin(), order.end(), 0);
  const auto plain =
      std::stable_partition(order.begin(), order.end(), [&](unsigned i) { return welded[i].priority != 0; });
  std::stable_sort(order.begin(), plain,
                   [&](unsigned a, unsigned b) { return welded[a].priority > welded[b].priority; });
  const auto flat =
      std::stable_partition(plain, order.end(), [&](unsigned i) { return welded[i].needsNormal; });

  std::vector<Welded> ordered(welded.size());
  for (unsigned place = 0; place < order.size(); ++place) {
    ordered[place] = welded[order[place]];
    places[order[place]] = place;
  }
  for (unsigned& number : _numbers) number = places[number];
  welded = std::move(ordered);
  return static_cast<unsigned>(flat - order.begin());
}

void QORVizVertexWelder::Copy(const std::vector<Welded>& welded, size_t attribute, float* target,
                              size_t dimension, size_t count) const {
  for (size_t i = 0; target && i < count; ++i) {
    const Floats floats = Get(welded[i].vertex, attribute);
    std::copy_n(floats.values, floats.dimension, target + dimension * i);
  }
}

QORVizVertexBuffer* QORVizVertexWelder::Build(const std::vector<Welded>& welded, unsigned normalCount) const {
  const unsigned count = static_cast<unsigned>(welded.size());
  QORHolder<QORVizVertexBuffer> buffer(new QORVizOptimizedMutableVertexBuffer);
  QORVizVertexBufferEditHelper edit;
  edit.Reset(buffer.get(), nullptr);
  if (FAILED(edit.Allocate(count, _dimensions[Normal] ? normalCount : 0, _dimensions[Texture] != 0,
                           static_cast<int>(_dimensions[Texture]), _dimensions[UV] != 0,
                           _dimensions[Tangent] != 0, 1)))
    return nullptr;
  Copy(welded, Position, edit.GetVertices(), 3, count);
  Copy(welded, Normal, edit.GetNormals(), 3, normalCount);
  Copy(welded, Texture, edit.GetTextures(), 3, count);
  Copy(welded, UV, edit.GetUV(), 2, count);
  Copy(welded, Tangent, edit.GetTangents(), 3, count);
  Copy(welded, Binormal, edit.GetBinormals(), 3, count);
  for (size_t attribute = FirstExtraSet; attribute < _dimensions.size(); ++attribute) {
    std::unique_ptr<QORVisTextureCoordinateSet> set(
        QORVisTextureCoordinateSet::Build(count, _dimensions[attribute], nullptr));
    if (!set) continue;
    set->SetIdentifier(_setNames[attribute - FirstExtraSet]);
    Copy(welded, attribute, set->GetCoordinates(), _dimensions[attribute], count);
    if (SUCCEEDED(edit.AddTextureCoordinateSet(set.get()))) set.release();
  }
  return buffer.release();
}

QORVizVertexBuffer* QORVizVertexWelder::Weld() {
  std::vector<Welded> welded = FindEqualVertices();
  const unsigned normalCount = PutInOrder(welded);
  return Build(welded, normalCount);
}
