/*
 * Joins faces that look alike into one face with one vertex buffer. QORVizBuildFaceVBO groups the
 * faces by attributes and checks that they can be merged; QORVizFillFaceVBO then passes each face
 * of a group to a Merger. Its Add only notes which vertices to take and builds the indices, and
 * Make allocates the buffer and copies the vertices in the noted order. Filling relies on the
 * checks of the first step, so it must be given groups that came out of it.
 */
#include "surfacic/QORVizMergedFaces.h"

#include <algorithm>
#include <unordered_map>

#include "System/QORHolder.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizFaceVertices.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QORPrimitiveStream.h"
#include "surfacic/QORGeomGPSet.h"

void QORVizMergedFaceVertexBuffer::EmptyVBO(unsigned& released) {
  // Reports a release in any case, whether or not anything had been uploaded.
  released = 1;
  DropUploadedArrays();
}

namespace {

using View = QORViz3DFaceView;

QORViz3DFace* GetIndices(const QOR3DFaceGP& face) {
  int isNew;
  return face.GetVizPrimitive(isNew);
}

bool CanBeMerged(const QOR3DFaceGP& face) {
  const QORVizVertexBuffer* const buffer = face.GetVertexBuffer();
  const QORViz3DFace* const indices = GetIndices(face);
  View view;
  // A face that gives no view needs no normals, since Add passes over it.
  return !(face.GetAllocMode() & QORVizNeverMerged) && indices && buffer && buffer->HasVertices() &&
         QORPrimitiveStream::Fits(*indices, buffer) &&
         (!indices->GetView(view) || QORVizFaceVertices(view, buffer).HasNormals());
}

// Add comes first for all faces, then Make. In between there are only pointers to the source
// buffers and flat normals, which must stay alive until Make has copied them.
class Merger {
 public:
  void Add(const QOR3DFaceGP& face);
  QOR3DFaceGP* Make(const QORVizFaceGroup& group) const;

 private:
  // Vertices of a source that follow one another in the merged buffer.
  struct Run {
    const QORVizVertexBuffer* buffer;
    size_t first, count;
    // Null when the normals of the source are to be copied.
    const float* flatNormal;
  };

  // Answers the number of its first vertex.
  unsigned AddRun(const Run& run) {
    _runs.push_back(run);
    // Answers the count from before the run. Make places the runs by adding up the same counts, so
    // their order must not change.
    return std::exchange(_vertexCount, _vertexCount + static_cast<unsigned>(run.count));
  }
  void AddStrip(const std::vector<int>& corners);
  void AddFan(const std::vector<int>& corners);
  void AddNamedSets(QORVizVertexBufferEditHelper& edit) const;
  static void Copy(const Run& run, size_t place, QORVizVertexBufferEditHelper& edit);

  std::vector<Run> _runs;
  unsigned _vertexCount = 0;
  std::unordered_map<const QORVizVertexBuffer*, unsigned> _bases;  // of those that are copied whole
  std::vector<int> _triangles, _strip;                             // float offsets
};

// Triangles without area join it to the others, so that it starts at an even place.
void Merger::AddStrip(const std::vector<int>& corners) {
  // Fewer than three corners make no triangle.
  if (corners.size() < 3) return;
  if (!_strip.empty()) _strip.insert(_strip.end(), {int{_strip.back()}, corners[0]});
  // Every second triangle of a strip is wound the other way, so a start at an odd place would turn
  // the new part round. After 5 corners the two joining ones make 7, and one more brings the start
  // to 8.
  if (_strip.size() % 2 != 0) _strip.push_back(corners[0]);
  _strip.insert(_strip.end(), corners.begin(), corners.end());
}

void Merger::AddFan(const std::vector<int>& corners) {
  // A single triangle goes to the list, where it needs no joining.
  if (corners.size() == 3) _triangles.insert(_triangles.end(), corners.begin(), corners.end());
  if (corners.size() <= 3) return;
  std::vector<int> strip = {corners[1]};
  // Zigzags across the centre of the fan. Corners 0 to 5 become 1 2 0 3 4 4 0 5, which draws 0 1
  // 2, 0 2 3, 0 3 4 and 0 4 5 with their winding kept; the doubled 4 adds only triangles without
  // area.
  for (size_t i = 3; i < corners.size(); i += 2) {
    strip.insert(strip.end(), {corners[i - 1], corners[0], corners[i]});
    if (i + 1 < corners.size()) strip.push_back(corners[i + 1]);
  }
  AddStrip(strip);
}

// Each corner of a flat face gets a vertex of its own.
void Merger::Add(const QOR3DFaceGP& face) {
  View view;
  if (!GetIndices(face)->GetView(view)) return;
  const QORVizVertexBuffer* const buffer = face.GetVertexBuffer();
  // Faces often share a buffer; it is copied once and whole, and later faces only add its base to
  // their indices.
  if (!view.normal && !_bases.contains(buffer))
    _bases[buffer] = AddRun({buffer, 0, buffer->GetNumberOfVertices(), nullptr});
  const unsigned base = view.normal ? 0 : _bases[buffer];
  const auto append = [&](std::vector<int>& offsets, View::Section section, unsigned start, unsigned count) {
    for (unsigned i = start; i < start + count; ++i) {
      const unsigned vertex = view.At(section, i);
      // The primitive wants float offsets, three to a vertex: vertex 7 of a buffer based at 100
      // becomes 321. A corner of a flat face is a run of one vertex, because its normal may differ
      // from that of its neighbours.
      offsets.push_back(
          static_cast<int>(3 * (view.normal ? AddRun({buffer, vertex, 1, view.normal}) : base + vertex)));
    }
  };
  append(_triangles, View::Triangles, 0, 3 * view.count[View::Triangles]);
  std::vector<int> corners;
  for (const View::Section section : {View::Strips, View::Fans}) {
    // The strips or fans lie one after another, so each starts where the lengths before it end.
    for (unsigned i = 0, start = 0; i < view.count[section]; start += view.lengths[section][i++]) {
      corners.clear();
      append(corners, section, start, view.lengths[section][i]);
      section == View::Strips ? AddStrip(corners) : AddFan(corners);
    }
  }
}

// Each as wide as the first of its name.
void Merger::AddNamedSets(QORVizVertexBufferEditHelper& edit) const {
  for (const Run& run : _runs) {
    for (unsigned i = 0; i < run.buffer->GetNumberOfExtraTextureCoordinateSets(); ++i) {
      const QORVisTextureCoordinateSet& source = *run.buffer->GetExtraTextureCoordinateSetConst(i);
      // Once a set of this name is in the new buffer, later sources share it.
      if (!source.HasCoordinates() || edit.GetTextureCoordinateSet(source.GetIdentifier())) continue;
      auto set = std::make_unique<QORVisTextureCoordinateSet>(source.GetIdentifier());
      // The set is released only after the helper has taken it; on a failure it is deleted here
      // and the merge goes on without it.
      if (SUCCEEDED(set->Allocate(_vertexCount, source.GetDimension(), 1)) &&
          SUCCEEDED(edit.AddTextureCoordinateSet(set.get())))
        set.release();
    }
  }
}

void Merger::Copy(const Run& run, size_t place, QORVizVertexBufferEditHelper& edit) {
  const QORVizVertexBuffer& source = *run.buffer;
  // Stops at the end of what the source has, which may be fewer normals than vertices. Of
  // differing widths only the common part is written.
  const auto copy = [&](const float* from, size_t available, size_t width, float* to, size_t toWidth) {
    for (size_t i = 0; from && to && i < run.count && run.first + i < available; ++i)
      std::copy_n(from + width * (run.first + i), std::min(width, toWidth), to + toWidth * (place + i));
  };
  // Vertices whose source has no such coordinates are marked with Nowhere, so that they do not
  // seem to lie at a real place of the texture.
  const auto copyPlaces = [&](const float* from, size_t available, size_t width, float* to, size_t toWidth) {
    copy(from, available, width, to, toWidth);
    for (size_t i = 0; !from && to && i < run.count; ++i)
      std::copy_n(QORVisTextureCoordinateSet::Nowhere, toWidth, to + toWidth * (place + i));
  };
  const size_t count = source.GetNumberOfVertices();
  copy(source.GetVerticesReadOnly(), count, 3, edit.GetVertices(), 3);
  copy(source.GetNormalsReadOnly(), source.GetNumberOfNormals(), 3, edit.GetNormals(), 3);
  // Written after the normals of the source, so that the flat one wins.
  if (run.flatNormal) std::copy_n(run.flatNormal, 3, edit.GetNormals() + 3 * place);
  copyPlaces(source.GetTexturesReadOnly(), count, source.GetNumberOfTextureCoordinates(), edit.GetTextures(),
             3);
  copy(source.GetUVReadOnly(), count, 2, edit.GetUV(), 2);
  copy(source.GetTangentsReadOnly(), count, 3, edit.GetTangents(), 3);
  copy(source.GetBinormalsReadOnly(), count, 3, edit.GetBinormals(), 3);
  for (unsigned i = 0; i < edit.GetNumberOfExtraTextureCoordinateSets(); ++i) {
    QORVisTextureCoordinateSet& to = *edit.GetExtraTextureCoordinateSet(i);
    const QORVisTextureCoordinateSet* const from =
        QORVisTextureCoordinateSet::FindShown(source, to.GetIdentifier().ComputeHashKey());
    copyPlaces(from ? from->GetCoordinates() : nullptr, from ? from->GetNumberOfVertices() : 0,
               from ? from->GetDimension() : 0, to.GetCoordinates(), to.GetDimension());
  }
}

QOR3DFaceGP* Merger::Make(const QORVizFaceGroup& group) const {
  const QORHolder<QORVizVertexBuffer> buffer(new QORVizMergedFaceVertexBuffer);
  {
    // The braces end the edit before the buffer goes into the new face.
    QORVizVertexBufferEditHelper edit;
    if (!buffer || FAILED(edit.Reset(buffer.get(), nullptr)) ||
        FAILED(edit.Allocate(_vertexCount, _vertexCount, group.withTextures, group.withTextures ? 3 : 0,
                             group.withUV, group.withTangents, 1)))
      return nullptr;
    AddNamedSets(edit);
    for (size_t place = 0; const Run& run : _runs) Copy(run, std::exchange(place, place + run.count), edit);
  }
  buffer->SetStorageID(0);
  // All strips have been joined, so the face gets one length, or no strip at all when it is 0.
  const int length = static_cast<int>(_strip.size());
  auto* const face = new QOR3DFaceGP(buffer.get(), _triangles.data(), static_cast<int>(_triangles.size() / 3),
                                     _strip.data(), length != 0, &length, nullptr, 0, nullptr, nullptr);
  constexpr unsigned ShortIndices = 1;
  if (face && GetIndices(*face)) GetIndices(*face)->ConvertIndicesTo(ShortIndices, 1);
  return face;
}

}  // namespace

std::vector<QORVizFaceGroup> QORVizGroupFacesByGAS(const QORGeomGPSet& faces, unsigned maxGroups) {
  std::vector<QORVizFaceGroup> groups;
  for (int i = 0; i < faces.GetSize(); ++i) {
    auto* const face = QORSysDynamicCast<QOR3DFaceGP>(faces.GetGP(i));
    if (!face) continue;
    const QORGraphicAttributeSet look = faces.GetGAS(i) ? *faces.GetGAS(i) : QORGraphicAttributeSet();
    auto group = std::ranges::find(groups, look, &QORVizFaceGroup::attributes);
    if (group == groups.end()) {
      // Too many looks give up the whole grouping with an empty answer, not a partial one. The
      // limit also keeps the linear search short.
      if (groups.size() == maxGroups) return {};
      group = groups.insert(group, {look});
    }
    group->faces.push_back(face);
  }
  return groups;
}

std::vector<QORVizFaceGroup> QORVizBuildFaceVBO(const QORGeomGPSet& faces, bool withCapabilities) {
  std::vector<QORVizFaceGroup> groups = QORVizGroupFacesByGAS(faces, QORVizMaxFaceGroups);
  for (QORVizFaceGroup& group : groups) {
    for (const QOR3DFaceGP* const face : group.faces) {
      // A single face that cannot be merged empties the answer for all of them.
      if (!CanBeMerged(*face)) return {};
      if (!withCapabilities) continue;
      // One face with the data is enough for the group to have room for it.
      group.withTextures |= face->GetVertexBuffer()->HasTextures() != 0;
      group.withUV |= face->GetVertexBuffer()->HasUV() != 0;
      group.withTangents |= face->GetVertexBuffer()->HasTangents() != 0;
    }
  }
  return groups;
}

QOR3DFaceGP* QORVizFillFaceVBO(const QORVizFaceGroup& group) {
  Merger merger;
  for (const QOR3DFaceGP* const face : group.faces) merger.Add(*face);
  return merger.Make(group);
}
