/*
 * Merges the primitives of a set that look alike into one primitive for each look, with a vertex
 * buffer of its own. FindGroups sorts the primitives by attributes and material, and calls off the
 * whole grouping when one of them can't be merged. An Accumulator then takes in the members of a
 * group one after another, collecting source vertices and new indices, and at the end writes the
 * merged buffer. Until then it only points at the source buffers and normals, which must stay
 * unchanged while a group is built. Face vertices are shared where all their data agree; edge
 * points are not.
 */
#include "surfacic/QORVizVBOGroupBuilder.h"

#include <algorithm>
#include <array>
#include <map>
#include <new>

#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORViz3DFaceVertexBufferGPUTessellation.h"
#include "mesh/QORVizFaceVertices.h"
#include "mesh/QORVizPrimitiveSet.h"
#include "mesh/l_QORVizVertexBufferEditHelper.h"
#include "primitives/QORPrimitiveStream.h"
#include "surfacic/QORVizUVShapePrimitives.h"

namespace {

using Triple = std::array<float, 3>;
// Describes the elements of `_indices` to both merged primitives, so it has to change together
// with their type.
constexpr unsigned WideIndices = 2;

// The primitive's own buffer comes first. The result can be null, which the tests given to
// FindGroups reject before it is dereferenced.
QORVizVertexBuffer* GetBuffer(const auto& primitive, QORVizVertexBuffer* ofRep) {
  return primitive.GetVertexBuffer() ? primitive.GetVertexBuffer() : ofRep;
}

// Zero where there is none.
Triple GetTangent(const std::vector<float>& tangents, size_t i) {
  // The vectors hold three floats for each point, so testing the first of them is enough.
  return 3 * i < tangents.size() ? Triple{tangents[3 * i], tangents[3 * i + 1], tangents[3 * i + 2]}
                                 : Triple();
}

// Where a texture lies by the parameters of the surface.
void CopyUV(const QORVizVertexBuffer& buffer, unsigned vertex, float* uv) {
  using Set = QORVisTextureCoordinateSet;
  static const uint32_t key = QORUnicodeString(Set::s_LegacyUVSet).ComputeHashKey();
  const Set* const set = Set::FindShown(buffer, key);
  // A set may cover fewer vertices than the buffer has, and the rest then lie Nowhere.
  const bool isPlaced = set && vertex < set->GetNumberOfVertices();
  const size_t width = isPlaced ? set->GetDimension() : 2;
  // The stride is the dimension of the set, but no more than two floats are taken: with dimension
  // 3, vertex 4 gives floats 12 and 13.
  std::copy_n(isPlaced ? set->GetCoordinates() + width * vertex : Set::Nowhere, std::min<size_t>(width, 2),
              uv);
}

// The vertices and indices of one group. The table is by source vertex, and is never cleared: entries of
// other groups, of other buffers and of flat faces just don't match.
class Accumulator {
 public:
  explicit Accumulator(std::vector<unsigned>& latest) : _latest(latest) {}

  void AccumulateFace(QORViz3DFace& face, QORVizVertexBuffer& buffer);
  void AccumulateEdge(QORVizUV3DEdge& edge, QORVizVertexBuffer& buffer);
  QORVizPrimitive* MakeFace() const {
    // A group without a single triangle has no primitive at all, and GetFaceGroupPrimitive answers
    // null for it.
    if (_indices.empty()) return nullptr;
    return new QORVizUV3DFaceVBO(_indices.data(), GetIndexCount() / 3, nullptr, 0, nullptr, nullptr, 0,
                                 nullptr, WideIndices, nullptr, 1, 1, MakeBuffer(true).get());
  }
  QORVizPrimitive* MakeEdge() const {
    if (_indices.empty()) return nullptr;
    // The temporary holder lets go of the buffer at the end of this statement; the new edge has
    // taken its own reference by then.
    return new QORVizUV3DStdEdgeVBO(GetIndexCount(), _indices.data(), MakeBuffer(false).get(), WideIndices,
                                    1);
  }

 private:
  static constexpr unsigned None = ~0u;
  struct Vertex {
    const QORVizVertexBuffer* buffer;
    unsigned number;
    // Compared by address, so two flat faces share no vertices unless they use the very same
    // normal array.
    const float* flatNormal;
    Triple bars[2];          // the tangents towards the corner before it, and the one after it
    unsigned former = None;  // the last one that was made of the same source
  };

  unsigned GetIndexCount() const { return static_cast<unsigned>(_indices.size()); }
  unsigned FindOrAdd(Vertex vertex);
  QORHolder<QORVizVertexBuffer> MakeBuffer(bool ofFaces) const;

  std::vector<Vertex> _vertices;
  std::vector<unsigned> _indices;
  std::vector<unsigned>& _latest;
};

// One source vertex can need several copies that differ in their bars, chained from the newest to
// the oldest by `former`. Say source 7 is added with bars A as vertex 0, then with bars B as
// vertex 1, whose `former` is 0. When A comes again, the search starts at 1, goes on to 0 and
// returns 0.
unsigned Accumulator::FindOrAdd(Vertex vertex) {
  // `number` must lie within its buffer, or the table stays too short. New entries are 0, which is
  // a valid index and no mark for an empty place; the comparison below sorts them out.
  if (vertex.number >= _latest.size()) _latest.resize(vertex.buffer->GetNumberOfVertices());
  unsigned& latest = _latest[vertex.number];
  const Vertex* const known = latest < _vertices.size() ? &_vertices[latest] : nullptr;
  // This is what makes a table that is never cleared usable: an entry left by another group or
  // buffer fails here, and the vertex starts a new chain.
  if (known && known->buffer == vertex.buffer && known->number == vertex.number &&
      known->flatNormal == vertex.flatNormal)
    vertex.former = latest;
  for (unsigned i = vertex.former; i != None; i = _vertices[i].former) {
    if (std::ranges::equal(_vertices[i].bars, vertex.bars)) return i;
  }
  _vertices.push_back(vertex);
  return latest = static_cast<unsigned>(_vertices.size() - 1);
}

void Accumulator::AccumulateFace(QORViz3DFace& face, QORVizVertexBuffer& buffer) {
  QORViz3DFaceView view;
  if (!face.GetView(view)) return;
  // The tangent at one end of a step of the border.
  std::map<std::pair<unsigned, unsigned>, Triple> bars;
  if (auto* const bordered = dynamic_cast<QORVizUV3DFace*>(&face)) {
    for (QORVizUV3DEdge* const edge : *bordered->GetEdges()) {
      const std::vector<unsigned> points = edge->GetVerticesInFace(bordered);
      // Such an edge is left out as a whole, and the triangles along it get zero bars.
      if (points.empty() || std::ranges::max(points) >= buffer.GetNumberOfVertices()) continue;
      const std::vector<float> tangents = QORVizGetTangents(*edge, &buffer, bordered);
      for (size_t i = 1; i < points.size(); ++i) {
        // The key is read as from and to, and the value is the tangent at the first of them.
        // Points 4, 9, 6 give {4, 9} tangent 0, {9, 4} and {9, 6} tangent 1, and {6, 9} tangent 2.
        // The direction isn't turned round for the way back.
        bars[{points[i - 1], points[i]}] = GetTangent(tangents, i - 1);
        bars[{points[i], points[i - 1]}] = GetTangent(tangents, i);
      }
    }
  }
  // A triangle side that is no step of the border has a zero bar.
  const auto getBar = [&](unsigned from, unsigned to) {
    const auto found = bars.find({from, to});
    return found == bars.end() ? Triple() : found->second;
  };
  const auto add = [&](unsigned before, unsigned corner, unsigned after) {
    _indices.push_back(
        FindOrAdd({&buffer, corner, view.normal, {getBar(corner, before), getBar(corner, after)}}));
  };
  // The middle argument is the corner being added, so the indices come out as a, b, c and the
  // winding is kept.
  view.ForEachTriangle([&](unsigned a, unsigned b, unsigned c) { add(c, a, b), add(a, b, c), add(b, c, a); });
}

void Accumulator::AccumulateEdge(QORVizUV3DEdge& edge, QORVizVertexBuffer& buffer) {
  if (edge.IsSeam()) return;
  const std::vector<float> tangents = QORVizGetTangents(edge, &buffer, edge.GetFace1());
  // Each point becomes a vertex of its own, and each one after the first closes a segment with its
  // predecessor. Four points starting at vertex 10 give the index pairs 10-11, 11-12 and 12-13. A
  // single point adds a vertex but no segment.
  for (size_t i = 0; const unsigned point : edge.GetVerticesInFace(nullptr)) {
    const auto number = static_cast<unsigned>(_vertices.size());
    if (i != 0) _indices.insert(_indices.end(), {number - 1, number});
    _vertices.push_back({&buffer, point, nullptr, {GetTangent(tangents, i++)}});
  }
}

QORHolder<QORVizVertexBuffer> Accumulator::MakeBuffer(bool ofFaces) const {
  // One source buffer with the attribute is enough for the merged one to have it, since all
  // vertices share a layout. Edges get none of these.
  const auto any = [&](int (QORVizVertexBuffer::*has)() const) {
    return ofFaces &&
           std::ranges::any_of(_vertices, [&](const Vertex& v) { return (v.buffer->*has)() != 0; });
  };
  const auto count = static_cast<unsigned>(_vertices.size());
  const bool withTextures = any(&QORVizVertexBuffer::HasTextures), withUV = any(&QORVizVertexBuffer::HasUV);
  QORHolder<QORVizVertexBuffer> merged(new QORViz3DFaceMutableVertexBufferGPUTessellation);
  if (!merged) throw std::bad_alloc();
  l_QORVizVertexBufferEditHelper edit(merged.get());
  if (FAILED(edit.Allocate(count, ofFaces ? count : 0, withTextures, withTextures ? 3 : 0, withUV,
                           any(&QORVizVertexBuffer::HasTangents), 1)))
    throw std::bad_alloc();
  for (size_t i = 0; i < count; ++i) {
    const auto& [buffer, number, flatNormal, bars, former] = _vertices[i];
    // `floats` is the stride of the source only; the target always advances by three. With two
    // texture coordinates, vertex 5 is read from float 10 and written at 3 * i. An attribute
    // missing on either side is skipped.
    const auto copy = [i](const float* from, size_t place, float* to, size_t floats = 3) {
      if (from && to) std::copy_n(from + floats * place, floats, to + 3 * i);
    };
    copy(buffer->GetVerticesReadOnly(), number, edit.GetVertices());
    if (ofFaces)
      copy(flatNormal ? flatNormal : buffer->GetNormalsReadOnly(), flatNormal ? 0 : number,
           edit.GetNormals());
    if (buffer->HasTextures())
      copy(buffer->GetTexturesReadOnly(), number, edit.GetTextures(),
           buffer->GetNumberOfTextureCoordinates());
    else
      copy(QORVisTextureCoordinateSet::Nowhere, 0, edit.GetTextures());
    if (withUV) CopyUV(*buffer, number, edit.GetUV() + 2 * i);
    copy(buffer->GetTangentsReadOnly(), number, edit.GetTangents());
    copy(buffer->GetBinormalsReadOnly(), number, edit.GetBinormals());
    copy(bars[0].data(), 0, edit.GetBarTangent1());
    copy(bars[1].data(), 0, edit.GetBarTangent2());
  }
  merged->SetStorageID(0);
  return merged;
}

}  // namespace

bool QORVizVBOGroupBuilder::FindGroups(QORVizPrimitiveSet& set, auto&& canBeMerged) {
  ResetGroups();
  std::map<std::tuple<uint32_t, uint32_t, QORGraphicMaterial*>, size_t> places;
  for (unsigned i = 0; i < set.GetNumberOfPrimitives(); ++i) {
    QORVizPrimitive* const primitive = set.GetPrimitive(i);
    if (!primitive) continue;
    // One unfit primitive ends the grouping of the whole set. The callers don't look at the
    // result, but go by the groups that are left.
    if (!canBeMerged(*primitive)) return ResetGroups(), false;
    const QORGraphicAttributeSet* const own = set.WithGAS() ? set.GetGraphicAttributeSet(i) : nullptr;
    const QORGraphicAttributeSet look = own ? *own : QORGraphicAttributeSet();
    QORGraphicMaterial* const material = set.GetGraphicMaterial(i);
    // A new key gets the index of the group that is about to be appended, a known one keeps its
    // own. Looks A, B, A give groups 0 and 1, and the third primitive joins group 0.
    const auto [place, isNew] =
        places.try_emplace({look.GetFirstWord(), look.GetSecondWord(), material}, _groups.size());
    if (isNew) _groups.push_back({look, material});
    _groups[place->second].members.push_back(primitive);
  }
  return true;
}

unsigned QORVizVBOGroupBuilder::BuildFaceGroups(QORVizPrimitiveSet& set, QORVizVertexBuffer* buffer) {
  // What passes here makes the static_cast and the dereferenced buffer below valid. A face without
  // a view passes too, as it adds no triangles.
  FindGroups(set, [=](QORVizPrimitive& primitive) {
    const auto* const face = dynamic_cast<QORViz3DFace*>(&primitive);
    const QORVizVertexBuffer* const source = face ? GetBuffer(*face, buffer) : nullptr;
    QORViz3DFaceView view;
    // Groups have only the standard sets of texture coordinates.
    return source && source->HasVertices() && source->GetNumberOfExtraTextureCoordinateSets() == 0 &&
           QORPrimitiveStream::Fits(*face, source) &&
           (!face->GetView(view) || QORVizFaceVertices(view, source).HasNormals());
  });
  // Shared by all groups, so the table isn't allocated and filled anew for each of them.
  std::vector<unsigned> latest;
  for (Group& group : _groups) {
    Accumulator all(latest);
    // Faces with one normal go last. In between, their vertices would take over the table entries
    // of the others, and the next smooth face would find no match and make its shared vertices
    // again.
    for (const bool flat : {false, true}) {
      for (QORVizPrimitive* const member : group.members) {
        auto& face = static_cast<QORViz3DFace&>(*member);
        if ((face.GetNormalReadOnly() != nullptr) == flat) all.AccumulateFace(face, *GetBuffer(face, buffer));
      }
    }
    group.merged.reset(all.MakeFace());
  }
  return static_cast<unsigned>(_groups.size());
}

unsigned QORVizVBOGroupBuilder::BuildEdgeGroups(QORVizPrimitiveSet& set, QORVizVertexBuffer* buffer) {
  FindGroups(set, [=](QORVizPrimitive& primitive) {
    const auto* const edge = dynamic_cast<QORVizUV3DEdge*>(&primitive);
    const QORVizVertexBuffer* const source = edge ? GetBuffer(*edge, buffer) : nullptr;
    return source && source->HasVertices() && QORPrimitiveStream::Fits(*edge, source);
  });
  // Only the constructor asks for this; accumulating edges never looks vertices up.
  std::vector<unsigned> latest;
  for (Group& group : _groups) {
    Accumulator all(latest);
    for (QORVizPrimitive* const member : group.members) {
      auto& edge = static_cast<QORVizUV3DEdge&>(*member);
      all.AccumulateEdge(edge, *GetBuffer(edge, buffer));
    }
    group.merged.reset(all.MakeEdge());
  }
  return static_cast<unsigned>(_groups.size());
}

// The group keeps ownership of the primitive. This serves edge groups as well, as both builds fill
// the same list.
QORVizPrimitive* QORVizVBOGroupBuilder::GetFaceGroupPrimitive(unsigned index) const {
  return index < _groups.size() ? _groups[index].merged.get() : nullptr;
}

QORGraphicAttributeSet QORVizVBOGroupBuilder::GetGroupAttribute(unsigned index) const {
  return index < _groups.size() ? _groups[index].attributes : QORGraphicAttributeSet(0, 255);
}

QORGraphicMaterial* QORVizVBOGroupBuilder::GetGroupMaterial(unsigned index) const {
  return index < _groups.size() ? _groups[index].material : nullptr;
}
