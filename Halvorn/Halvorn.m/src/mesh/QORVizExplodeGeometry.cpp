/*
 * Splits a vertex buffer that several faces use into one for each face, or welds the buffers of
 * several faces into one. Both ways check first that the indices may change, then build the new
 * buffers, and only then renumber faces and edges in place, so a failure before that leaves the
 * indices as they were. VertexPicker numbers the vertices for a split; it runs once to copy them
 * and again to renumber, and must find the same indices both times. A merge splits shared buffers
 * first and welds the pieces.
 */
#include "mesh/QORVizExplodeGeometry.h"

#include <algorithm>
#include <span>
#include <unordered_map>
#include <vector>

#include "System/QORCheck.h"
#include "System/QORHolder.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "base/QORVisualizationScheduler.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORVizRenumbering.h"
#include "mesh/QORVizVertexBuffer.h"
#include "mesh/QORVizVertexWelder.h"

// Running totals: CopyVertices adds to the input counts and QORVizMergeVertexBuffers to the output
// counts. Nothing here sets them back.
constinit std::atomic<int32_t> QORInputNbVertices{0}, QORInputNbNormals{0};
constinit std::atomic<int32_t> QOROutputNbVertices{0}, QOROutputNbNormals{0};

namespace {

using Entry = QORVizEditModeList_;
using Entries = std::span<Entry* const>;
using Buffers = std::vector<QORHolder<QORVizVertexBuffer>>;

// Indices that stand twice would be renumbered twice.
bool CanChange(Entries entries) {
  std::vector<const void*> indices;
  for (const Entry* const entry : entries) {
    if (!QORVizRenumbering::CanChange(entry->faceGP, *entry->vizFace, *entry->vertexBuffer)) return false;
    indices.push_back(entry->vizFace);
    for (const QOR3DEdgeGP* const edge : entry->edges) {
      if (!QORVizRenumbering::CanChange(*edge, *entry->vertexBuffer)) return false;
      // Nulls are left out, as two of them would look like a list that stands twice.
      if (const void* const own = QORVizRenumbering::GetIndices(*edge)) indices.push_back(own);
    }
  }
  std::ranges::sort(indices);
  return std::ranges::adjacent_find(indices) == indices.end();
}

void Renumber(const Entry& entry, const unsigned* numbers) {
  QORVizRenumbering::Renumber(*entry.vizFace, numbers);
  for (QOR3DEdgeGP* const edge : entry.edges) QORVizRenumbering::Renumber(*edge, numbers);
}

void Redraw() {
  if (!QORVisualizationScheduler::GetInstance()) return;
  QORFrameManager* manager = QORVisualizationScheduler::GetFrameManager();
  HalvornToVisuFConnectTool::ResetAndRedraw(manager);
}

// The vertices of an entry in the order of their first use. The table is as long as the buffer, and costs
// nothing for each face but what the face touches.
class VertexPicker {
 public:
  explicit VertexPicker(const QORVizVertexBuffer& buffer) : _numbers(buffer.GetNumberOfVertices(), None) {}

  std::span<const unsigned> Pick(const Entry& entry) {
    for (const unsigned vertex : _picked) _numbers[vertex] = None;
    _picked.clear();
    _named.clear();
    QORVizRenumbering::CollectVertices(*entry.vizFace, _named);
    for (const QOR3DEdgeGP* const edge : entry.edges) QORVizRenumbering::CollectVertices(*edge, _named);
    // Vertices named as 7, 3, 7, 9 are picked as 7, 3, 9 and numbered 0, 1, 2; the second 7
    // already has its number.
    for (const unsigned vertex : _named) {
      if (_numbers[vertex] != None) continue;
      _numbers[vertex] = static_cast<unsigned>(_picked.size());
      _picked.push_back(vertex);
    }
    // The span points into _picked, so it holds only until the next Pick.
    return _picked;
  }
  const unsigned* GetNumbers() const { return _numbers.data(); }

 private:
  static constexpr unsigned None = 0xFFFFFFFF;
  std::vector<unsigned> _numbers, _named, _picked;
};

// Adds a buffer for each entry, and changes none of them.
bool CopyVertices(Entries entries, const QORVizVertexBuffer& source, Buffers& copies) {
  QORInputNbVertices += static_cast<int32_t>(source.GetNumberOfVertices());
  QORInputNbNormals += static_cast<int32_t>(source.GetNumberOfNormals());
  VertexPicker picker(source);
  for (const Entry* const entry : entries) {
    const std::span<const unsigned> vertices = picker.Pick(*entry);
    // A face with normals of its own needs none from the buffer, so its copy gets none.
    const size_t normalCount = entry->vizFace->GetNormalReadOnly() ? 0 : vertices.size();
    if (!copies.emplace_back(
            QORVizRenumbering::CopyVertices(source, vertices, static_cast<unsigned>(normalCount))))
      return false;
  }
  return true;
}

void MoveToCopies(Entries entries, const QORVizVertexBuffer& source) {
  VertexPicker picker(source);
  for (const Entry* const entry : entries) {
    // This gives the same numbers as in CopyVertices because the indices are still the old ones.
    // Renumber then overwrites them, so a second run would pick from the wrong numbers.
    picker.Pick(*entry);
    Renumber(*entry, picker.GetNumbers());
  }
}

// The entries of each buffer, in the order in which the buffers appear.
std::vector<std::vector<Entry*>> GroupByBuffer(Entries entries) {
  std::vector<std::vector<Entry*>> groups;
  std::unordered_map<const QORVizVertexBuffer*, size_t> places;
  for (Entry* const entry : entries) {
    // For a known buffer emplace adds nothing and answers the old place. Entries with the buffers
    // A, B, A give the groups {first, third} and {second}.
    const auto [place, isNew] = places.emplace(entry->vertexBuffer, groups.size());
    (isNew ? groups.emplace_back() : groups[place->second]).push_back(entry);
  }
  return groups;
}

// Entries that share a buffer are exploded on the way.
HRESULT QORVizMergeVertexBuffers(Entries entries, QORVizVertexBuffer*& buffer) {
  if (!CanChange(entries)) return E_FAIL;
  const std::vector<std::vector<Entry*>> groups = GroupByBuffer(entries);
  QORVizVertexWelder welder({.comparesTangents = false, .matchesSetsByPlace = false});
  Buffers copies;
  std::vector<unsigned> firsts;
  for (const std::vector<Entry*>& group : groups) {
    // copies grows over all groups, so this marks where the parts of the present group begin.
    const size_t firstCopy = copies.size();
    if (group.size() > 1 && !CopyVertices(group, *group[0]->vertexBuffer, copies)) {
      CheckFailure__("An intermediate explode failed.", __FILE__, __LINE__);
      return E_FAIL;
    }
    for (size_t i = 0; i < group.size(); ++i) {
      const QORVizVertexBuffer& own = group.size() > 1 ? *copies[firstCopy + i] : *group[i]->vertexBuffer;
      // firsts gets one number for each entry, group by group; the renumbering below walks through
      // it in the same order.
      const unsigned first = firsts.emplace_back(welder.AddSource(own));
      const bool needsNormals = !group[i]->vizFace->GetNormalReadOnly();
      for (unsigned k = own.GetNumberOfVertices(); k-- > 0;)
        welder.Use(first + k, needsNormals, static_cast<unsigned>(std::max(group[i]->level, 0)));
    }
  }
  // This is the last exit before indices change.
  if (!(buffer = welder.Weld())) return E_OUTOFMEMORY;

  auto first = firsts.begin();
  for (const std::vector<Entry*>& group : groups) {
    // The indices of a split group change twice: vertex 7 of the shared buffer may become 0 in the
    // entry's copy, and then whatever the welder made of that 0. The order matters, as the welder
    // knows only the numbers of the copies.
    if (group.size() > 1) MoveToCopies(group, *group[0]->vertexBuffer);
    for (const Entry* const entry : group) Renumber(*entry, welder.GetNumbers(*first++));
  }
  // The entries still name their old buffers, while their indices already fit the new one.
  QOROutputNbVertices += static_cast<int32_t>(buffer->GetNumberOfVertices());
  QOROutputNbNormals += static_cast<int32_t>(buffer->GetNumberOfNormals());
  return S_OK;
}

}  // namespace

HRESULT QORVizExplodeGeometry(const QORVizPtrList<Entry>& entries, QORVizVertexBuffer* buffer, int redraw) {
  if (entries.Size() == 0) return S_OK;
  if (!buffer) return E_FAIL;
  std::vector<Entry*> concerned;
  for (Entry* const entry : entries) {
    if (entry && entry->vizFace && entry->vertexBuffer == buffer) concerned.push_back(entry);
  }
  // There is nothing to copy from an empty buffer. The entries end up with null, which
  // QORVizLeaveSharedBuffers tests for.
  if (buffer->GetNumberOfVertices() == 0) {
    for (Entry* const entry : concerned) entry->vertexBuffer = nullptr;
    return S_OK;
  }
  if (!CanChange(concerned)) return E_FAIL;
  Buffers copies;
  if (!CopyVertices(concerned, *buffer, copies)) return E_OUTOFMEMORY;
  MoveToCopies(concerned, *buffer);
  // The reference passes to the entry, and the caller has to take it over from there, as
  // QORVizLeaveSharedBuffers does with a holder.
  for (size_t i = 0; i < concerned.size(); ++i) concerned[i]->vertexBuffer = copies[i].release();
  if (redraw) Redraw();
  return S_OK;
}

bool QORVizLeaveSharedBuffers(std::vector<Entry>& entries) {
  std::vector<Entry*> faces;
  for (Entry& entry : entries) {
    if (entry.vizFace && entry.vertexBuffer) faces.push_back(&entry);
  }
  bool hasLeft = false;
  for (const std::vector<Entry*>& group : GroupByBuffer(faces)) {
    QORVizVertexBuffer* const shared = group[0]->vertexBuffer;
    // If there are no more shares than entries in the group, the buffer counts as theirs alone and
    // stays.
    if (shared->GetShareCount() <= group.size()) continue;
    QORVizPtrList<Entry> leaving;
    for (Entry* const entry : group) leaving.AppendItem(entry);
    // A group that cannot be split keeps its shared buffer, and the next one still gets its turn.
    if (FAILED(QORVizExplodeGeometry(leaving, shared, 0))) continue;
    for (const Entry* const entry : group) {
      const QORHolder<QORVizVertexBuffer> own(entry->vertexBuffer);
      if (own) QORVizRenumbering::SetVertexBuffer(*entry->faceGP, *own, true);
    }
    hasLeft = true;
  }
  return hasLeft;
}

HRESULT QORVizStripGeometry(const QORVizPtrList<Entry>& entries, QORVizVertexBuffer*& buffer, int redraw) {
  std::vector<Entry*> concerned;
  for (Entry* const entry : entries) {
    if (entry && entry->vertexBuffer) concerned.push_back(entry);
  }
  if (concerned.empty()) return E_FAIL;
  QORVizVertexBuffer* const first = concerned[0]->vertexBuffer;
  if (std::ranges::all_of(concerned, [first](const Entry* entry) { return entry->vertexBuffer == first; })) {
    // The indices already fit this buffer, so nothing is renumbered, and the caller gets a further
    // reference to it.
    buffer = QORHold(first).release();
    return S_OK;
  }
  // Entries without a face or vertices have nothing to weld, but they did count in the comparison
  // of buffers above.
  std::erase_if(concerned,
                [](const Entry* entry) { return !entry->vizFace || !entry->vertexBuffer->HasVertices(); });
  const HRESULT result = QORVizMergeVertexBuffers(concerned, buffer);
  if (SUCCEEDED(result) && redraw) Redraw();
  return result;
}
