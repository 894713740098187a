/*
 * Joins vertices of one or more buffers that have the same position and agreeing attributes, and
 * builds a new buffer from what remains. AddSource gives the vertices of each buffer consecutive
 * numbers, Use notes what is needed of single vertices, and Weld does the work. It fills gaps in
 * the texture sets, groups vertices by position, welds within each group, orders the result and
 * copies it. Sources keep pointers into their buffers, which must therefore stay unchanged until
 * Weld has returned. `_numbers` finally leads from each source vertex to its place in the new
 * buffer.
 */
#include "mesh/QORVizVertexWelder.h"

#include <algorithm>
#include <array>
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

// Numbers positions in the order in which they first appear.
class PositionTable {
 public:
  // A capacity of 100 gives 256 places and a shift of 56, which leaves the upper 8 bits of the
  // hash as an index. The table stays less than half full as long as no more than `capacity`
  // positions are added, so each search meets a free place.
  explicit PositionTable(size_t capacity)
      : _places(std::bit_ceil(2 * capacity + 1), None), _shift(64 - std::bit_width(_places.size() - 1)) {}

  // Positions match only if they are the same bit for bit; there is no tolerance.
  unsigned GetNumber(const float* point) {
    // Adding 0 takes the sign off a zero.
    const Position position = {std::bit_cast<uint32_t>(point[0] + 0.f),
                               std::bit_cast<uint32_t>(point[1] + 0.f),
                               std::bit_cast<uint32_t>(point[2] + 0.f)};
    size_t place = Hash(position) >> _shift;
    // On a collision the next place is tried, going round at the end. The mask works because the
    // size is a power of two.
    while (_places[place] != None && _positions[_places[place]] != position)
      place = (place + 1) & (_places.size() - 1);
    if (_places[place] == None) {
      _places[place] = static_cast<unsigned>(_positions.size());
      _positions.push_back(position);
    }
    return _places[place];
  }
  size_t GetCount() const { return _positions.size(); }

 private:
  using Position = std::array<uint32_t, 3>;
  static constexpr unsigned None = ~0u;

  // Its upper bits are the best.
  static uint64_t Hash(const Position& position) {
    const uint64_t first = (uint64_t{position[0]} << 32 | position[1]) * 0x9E3779B97F4A7C15;
    return (first ^ first >> 32 ^ position[2]) * 0xD6E8FEB86659FD93;
  }

  // Must be declared before `_shift`, whose initial value is computed from its size.
  std::vector<unsigned> _places;
  const int _shift;
  std::vector<Position> _positions;
};

}  // namespace

// Returns the number of the buffer's first vertex: after a source of 100 vertices, vertex 5 of the
// next one is 105 for Use.
unsigned QORVizVertexWelder::AddSource(const QORVizVertexBuffer& buffer) {
  const unsigned first = static_cast<unsigned>(_vertices.size()), count = buffer.GetNumberOfVertices();
  const bool hasFrame = buffer.HasTangents() && buffer.HasBinormals();
  // The order must be that of the attribute constants by which Get, AreEqual and Build pick them.
  // Normals have their own count, as there may be fewer of them than vertices.
  std::vector<Floats> attributes = {{buffer.GetVerticesReadOnly(), 3, count},
                                    {buffer.GetNormalsReadOnly(), 3, buffer.GetNumberOfNormals()},
                                    {buffer.HasTextures() ? buffer.GetTexturesReadOnly() : nullptr,
                                     buffer.GetNumberOfTextureCoordinates(), count},
                                    {buffer.GetUVReadOnly(), 2, count},
                                    {hasFrame ? buffer.GetTangentsReadOnly() : nullptr, 3, count},
                                    {hasFrame ? buffer.GetBinormalsReadOnly() : nullptr, 3, count}};
  for (unsigned i = 0; i < buffer.GetNumberOfExtraTextureCoordinateSets(); ++i) {
    const QORVisTextureCoordinateSet& set = *buffer.GetExtraTextureCoordinateSetConst(i);
    // A name not found yields the size of the list, which is the place the new name then gets. By
    // place, a set takes the name given by the first source that had one there.
    const size_t place =
        _rules.matchesSetsByPlace ? i : std::ranges::find(_setNames, set.GetIdentifier()) - _setNames.begin();
    if (place == _setNames.size()) _setNames.push_back(set.GetIdentifier());
    attributes.resize(FirstExtraSet + _setNames.size());
    attributes[FirstExtraSet + place] = {set.GetCoordinates(), set.GetDimension(), set.GetNumberOfVertices()};
  }
  _dimensions.resize(FirstExtraSet + _setNames.size());
  for (size_t i = 0; i < attributes.size(); ++i) {
    // The widest source decides how many components the new buffer has.
    if (attributes[i].values) _dimensions[i] = std::max(_dimensions[i], attributes[i].dimension);
  }
  // Each vertex refers to its source by index, so this must come before the source is added.
  _vertices.insert(_vertices.end(), count, Vertex{static_cast<uint32_t>(_sources.size())});
  _sources.push_back({first, std::move(attributes)});
  return first;
}

// May be called repeatedly for a vertex and in any order: the need for a normal stays once set,
// and the highest priority counts.
void QORVizVertexWelder::Use(unsigned vertex, bool needsNormal, unsigned priority) {
  _vertices[vertex].needsNormal |= needsNormal;
  _vertices[vertex].priority = std::max(_vertices[vertex].priority, priority);
}

// As where textures are laid, the default coordinates stand in for a named set that a source lacks.
void QORVizVertexWelder::FillMissingSets() {
  for (Source& source : _sources) {
    // Sources added early do not know the sets that later ones brought. Get relies on each source
    // having an entry for every dimension, so this must run before vertices are compared.
    source.attributes.resize(_dimensions.size());
    for (size_t set = FirstExtraSet; set < _dimensions.size(); ++set) {
      if (_dimensions[set] == 0 || source.attributes[set].values) continue;
      source.attributes[set] = source.attributes[Texture];
      _dimensions[set] = std::max(_dimensions[set], source.attributes[set].dimension);
    }
  }
}

// No components where the vertex has none.
inline QORVizVertexWelder::Floats QORVizVertexWelder::Get(unsigned vertex, size_t attribute) const {
  const Source& source = _sources[_vertices[vertex].source];
  // A normal that nobody needs counts as missing, so it does not keep vertices apart.
  if (attribute == Normal && !_vertices[vertex].needsNormal) return {};
  const Floats& all = source.attributes[attribute];
  const size_t index = vertex - source.first;
  if (!all.values || index >= all.count) return {};
  const float* const values = all.values + index * all.dimension;
  return IsPlaceInTexture(attribute) && QORVisTextureCoordinateSet::IsNowhere(*values)
             ? Floats()
             : Floats{values, all.dimension, 1};
}

// Who has more comes first, and so stands for the others.
int QORVizVertexWelder::CompareAttributes(unsigned a, unsigned b) const {
  for (size_t attribute = Normal; attribute < _dimensions.size(); ++attribute) {
    if (_dimensions[attribute] == 0) continue;
    const Floats left = Get(a, attribute), right = Get(b, attribute);
    if (left.dimension != right.dimension) return left.dimension > right.dimension ? -1 : 1;
    // The presence of tangents has been compared above even if their values do not matter, so that
    // a vertex with tangents still comes first.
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
    // A missing normal, UV or tangent agrees with any value. Texture coordinates do not: a vertex
    // without them matches only others without them.
    const bool mayBeMissing = attribute == Normal || attribute == UV || isFrame;
    if (mayBeMissing && (!left.values || !right.values)) continue;
    // Compares as floats, so both zeros are equal and NaN equals nothing, itself included.
    if (!std::equal(left.values, left.values + left.dimension, right.values, right.values + right.dimension))
      return false;
  }
  return true;
}

std::vector<QORVizVertexWelder::Welded> QORVizVertexWelder::FindEqualVertices() {
  PositionTable table(_vertices.size());
  std::vector<unsigned> positions;
  positions.reserve(_vertices.size());
  for (const Source& source : _sources) {
    const Floats& points = source.attributes[Position];
    for (size_t i = 0; i < points.count; ++i) positions.push_back(table.GetNumber(points.values + 3 * i));
  }
  // The vertices by their positions, where each begins at the end of the one before.
  std::vector<unsigned> ends(table.GetCount() + 1), vertices(positions.size());
  // Positions {0, 1, 0} give ends {0, 2, 3} after summing. Placing the vertices yields {0, 2, 1}
  // and moves the ends to {2, 3, 3}, so position 0 has the first two and position 1 the last.
  for (const unsigned position : positions) ++ends[position + 1];
  std::partial_sum(ends.begin(), ends.end(), ends.begin());
  for (unsigned i = 0; i < positions.size(); ++i) vertices[ends[positions[i]]++] = i;

  std::vector<Welded> welded;
  _numbers.resize(vertices.size());
  for (size_t position = 0, first = 0; position < table.GetCount(); first = ends[position++])
    WeldAtOnePosition({vertices.data() + first, vertices.data() + ends[position]}, welded);
  return welded;
}

void QORVizVertexWelder::WeldAtOnePosition(std::span<unsigned> vertices, std::vector<Welded>& welded) {
  const auto isBefore = [this](unsigned a, unsigned b) {
    const int order = CompareAttributes(a, b);
    // The number decides between equals, so the result does not depend on the sorting method.
    return order != 0 ? order < 0 : a < b;
  };
  if (!std::ranges::is_sorted(vertices, isBefore)) std::ranges::sort(vertices, isBefore);
  for (const unsigned vertex : vertices) {
    // The first vertex always starts a new entry; without that test it would be compared with one
    // at another position, or with none at all. The others are compared with the latest entry
    // only, so the sorting has to bring equal ones together.
    if (vertex == vertices.front() || !AreEqual(welded.back().vertex, vertex))
      welded.push_back({vertex, 0, false});
    // The entry inherits the needs of all vertices it replaces.
    welded.back().priority = std::max(welded.back().priority, _vertices[vertex].priority);
    welded.back().needsNormal |= _vertices[vertex].needsNormal;
    _numbers[vertex] = static_cast<unsigned>(welded.size() - 1);
  }
}

// Puts vertices with priority first, the highest leading, then those that need a normal, then the
// rest. Priorities {0, 2, 0, 1} with normals needed by 1 and 2 give the order {1, 3, 2, 0}. The
// result is 3, the vertices before the rest, as normals can only belong to the first vertices of a
// buffer.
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
  // `places` is the inverse of `order`, so numbers given by WeldAtOnePosition keep pointing to the
  // same entries.
  for (unsigned& number : _numbers) number = places[number];
  welded = std::move(ordered);
  return static_cast<unsigned>(flat - order.begin());
}

// A null target is passed over. Where a vertex has fewer components than the target, or lacks an
// attribute other than texture coordinates, the target keeps what it held.
void QORVizVertexWelder::Copy(const std::vector<Welded>& welded, size_t attribute, float* target,
                              size_t dimension, size_t count) const {
  for (size_t i = 0; target && i < count; ++i) {
    const Floats floats = Get(welded[i].vertex, attribute);
    if (!floats.values && IsPlaceInTexture(attribute))
      std::copy_n(QORVisTextureCoordinateSet::Nowhere, dimension, target + dimension * i);
    else
      std::copy_n(floats.values, floats.dimension, target + dimension * i);
  }
}

// Returns null if there is no room; otherwise the caller takes over the buffer.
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
  // Three floats per vertex whatever the dimension, as the buffer always lays textures out that
  // way.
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
    // An accepted set belongs to the buffer, a refused one is deleted here.
    if (SUCCEEDED(edit.AddTextureCoordinateSet(set.get()))) set.release();
  }
  return buffer.release();
}

QORVizVertexBuffer* QORVizVertexWelder::Weld() {
  FillMissingSets();
  std::vector<Welded> welded = FindEqualVertices();
  // Has to precede Build, which copies normals only for the first `normalCount` entries.
  const unsigned normalCount = PutInOrder(welded);
  return Build(welded, normalCount);
}
