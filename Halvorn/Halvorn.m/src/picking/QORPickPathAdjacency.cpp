/*
 * Tells which hits of a pick touch one another, an edge and a face that it bounds, and spreads
 * this from seeds over candidates. Element reads from a path the primitive that was hit and those
 * that it names, and CheckForContiguity has the last word on each pair. ComputeRepPathesAdjacency
 * narrows the pairs down with hash tables first, so that it needn't compare every candidate with
 * every hit.
 */
#include "picking/QORPickPathAdjacency.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "graph/QORRep.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "picking/QORPickPathList.h"
#include "primitives/QOR3DEdgeGP.h"

namespace {

// What a hit is on, null for nothing, and which others it names: an edge its faces, a packed face its edges.
struct Element {
  explicit Element(QORPickPath& path) {
    QORRep* const leaf = path[path.Size() - 1];
    const int number = path.GetCurrentSubElement();
    if (const auto* const body = QORSysDynamicCast<QORVizVertexBufferRep>(leaf)) {
      QORVizPrimitive* const packed = number < 0 ? nullptr : body->RetrievePrimitiveFromDrawingIndex(number);
      primitive = packed;
      auto* const face = dynamic_cast<QORViz3DFace*>(packed);
      unsigned count = 0;
      QORViz3DEdge** edges = nullptr;
      if (face && SUCCEEDED(face->GetBorderEdges(count, edges)) && edges) named.assign(edges, edges + count);
    } else if (leaf) {
      const QORGraphicPrimitive* const gp = leaf->GetGeomElement(number);
      primitive = gp;
      QOR3DBoundingGP* faces[2] = {};
      if (const auto* const edge = QORSysDynamicCast<QOR3DEdgeGP>(gp))
        edge->GetBoundingGPs(&faces[0], &faces[1]);
      std::ranges::copy_if(faces, std::back_inserter(named), [](const void* face) { return face; });
    }
  }
  bool Names(const Element& other) const { return std::ranges::count(named, other.primitive) != 0; }

  const void* primitive = nullptr;
  std::vector<const void*> named;
};

bool AreOnOneRep(QORPickPath& a, QORPickPath& b) {
  if (a.Size() != b.Size()) return false;
  for (int i = 0; i < a.Size(); ++i) {
    if (a[i] != b[i]) return false;
  }
  return true;
}

}  // namespace

// In a packed body the face knows its edges, elsewhere the edge knows its faces. So the question
// is asked both ways, and the order of a and b makes no difference.
bool CheckForContiguity(QORPickPath* a, QORPickPath* b) {
  if (!a || !b || !AreOnOneRep(*a, *b)) return false;
  const Element first(*a), second(*b);
  return first.primitive && second.primitive && (first.Names(second) || second.Names(first));
}

HRESULT ComputeRepPathesAdjacency(QORPickPathList& paths, const QORRawColl<int>& seeds,
                                  const QORRawColl<int>& candidates, QORRawColl<int>& result) {
  if (candidates.Size() == 0) return S_OK;
  const std::vector<int> waiting(candidates.begin(), candidates.end());
  result = seeds;
  // By now the result holds the seeds, also for a caller that ignores the failure.
  if (paths.GetPathCount() < seeds.Size() + candidates.Size()) return E_FAIL;
  const list<QORPickPath>& hits = paths.GetPickPathList();

  // The places of those that wait, by the primitive they are on and by those they name. One body may be hit
  // in many places of the scene.
  using Places = std::unordered_multimap<size_t, size_t>;
  Places on, naming;
  // The same primitive under the same reps gives the same key. Others may share it by chance, as
  // the sum wraps round; the check of each found place weeds those out.
  const auto getKey = [](QORPickPath& path, const void* primitive) {
    size_t key = reinterpret_cast<size_t>(primitive);
    for (int i = 0; i < path.Size(); ++i) key = key * 31 + reinterpret_cast<size_t>(path[i]);
    return key;
  };
  for (size_t place = 0; place < waiting.size(); ++place) {
    QORPickPath* const path = hits[waiting[place]];
    if (!path) continue;
    const Element element(*path);
    on.emplace(getKey(*path, element.primitive), place);
    for (const void* const other : element.named) naming.emplace(getKey(*path, other), place);
  }

  std::vector<bool> isTaken(waiting.size());
  // The result is also the queue: what is appended gets its own turn later, and so a connection
  // passes on through other candidates. Its indices start at 1, those of the hits at 0.
  for (int i = 1; i <= result.Size(); ++i) {
    QORPickPath* const path = hits[result[i]];
    if (!path) continue;
    std::vector<size_t> found;
    const auto collect = [&](const Places& places, const void* primitive) {
      const auto [first, last] = places.equal_range(getKey(*path, primitive));
      for (auto at = first; at != last; ++at) found.push_back(at->second);
    };
    const Element element(*path);
    collect(naming, element.primitive);
    for (const void* const other : element.named) collect(on, other);
    // A place may turn up twice, and a hash table has no dependable order. Sorting makes what one
    // hit brings in follow the order of the candidates.
    std::ranges::sort(found);
    for (const size_t place : found) {
      if (isTaken[place] || !CheckForContiguity(path, hits[waiting[place]])) continue;
      isTaken[place] = true;
      result.Append(waiting[place]);
    }
  }
  return S_OK;
}
