/*
 * Adds up what a scene holds: bags, bodies with their elements, triangles and bytes. One
 * Statistics object lasts for the whole walk, and its Add tries a rep against each kind in turn,
 * since several may apply to the same rep. Reps come once each, but primitives and buffers may be
 * shared between them, so _known keeps the addresses already met. Figures go straight into the
 * caller's QORREPSTATS on top of what it holds, so it has to be in its starting state for a fresh
 * count.
 */
#include "meshtools/QORSceneGraphStatHelper.h"

#include <algorithm>
#include <limits>
#include <unordered_set>

#include "System/QORHolder.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORSceneWalk.h"
#include "mesh/QORVizVertexBuffer.h"
#include "meshtools/QORMeshSize.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "primitives/VisPrimitive.h"
#include "reps/QOR3DBagRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "shapes/QOR3DCanonicalRep.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

void AddBytes(uint32_t& total, uint64_t bytes) {
  // The sum is worked out in 64 bits and stops at 4294967295, where a plain 32-bit sum would wrap
  // round to a small number.
  total = static_cast<uint32_t>(std::min<uint64_t>(total + bytes, std::numeric_limits<uint32_t>::max()));
}

// The count must already include the rep being added, because the average is worked out anew each
// time: after 2, 4 and 6 it is 12 / 3 = 4.
void Add(QORREPSTATS::PerRep& values, uint32_t value, uint32_t repCount) {
  values.sum += value;
  values.min = std::min(values.min, value);
  values.max = std::max(values.max, value);
  values.average = static_cast<float>(values.sum) / static_cast<float>(repCount);
}

class Statistics {
 public:
  explicit Statistics(QORREPSTATS& stats) : _stats(stats) {}

  bool Add(QORRep& rep);

 private:
  struct Counts {
    uint32_t faces, edges, typedEdges, wireEdges, points;
    bool isEmpty;
  };

  void AddBag(const QOR3DBagRep& bag);
  void AddBody(const QOR3DGeomRep& body);
  Counts Count(const QOR3DGeomRep& body);
  void AddSurfacic(const QOR3DGeomRep& body, const Counts& counts);
  bool AddGroup(const VisPrimitiveGroupRep& group);
  void AddCanonical(const QOR3DCanonicalRep& shape);
  void AddPrimitive(const QOR3DBoundingGP& gp);
  void AddTriangles(const QORMeshSize& size);
  // Asking also marks: the second question about the same address gets false. Ask once for each
  // object and keep the answer if it is needed again.
  bool IsNew(const void* object) { return _known.insert(object).second; }

  QORREPSTATS& _stats;
  std::unordered_set<const void*> _known;  // primitives and buffers
};

bool Statistics::Add(QORRep& rep) {
  constexpr int Everything = 1;
  AddBytes(_stats.repBytes, rep.GetSizeInBytes(Everything));
  // These tests are no alternatives. A rep that passes several is counted under each of them.
  if (const auto* const bag = QORSysDynamicCast<QOR3DBagRep>(&rep)) AddBag(*bag);
  if (const auto* const body = QORSysDynamicCast<QOR3DGeomRep>(&rep)) AddBody(*body);
  if (const auto* const shape = QORSysDynamicCast<QOR3DCanonicalRep>(&rep)) AddCanonical(*shape);
  const auto* const group = QORSysDynamicCast<VisPrimitiveGroupRep>(&rep);
  // One group that can't be read ends the walk, and the caller gets E_FAIL.
  if (group && !AddGroup(*group)) return false;
  // The elements end at the first null one. Primitives that aren't bounding ones are passed over.
  for (int i = 0; const QORGraphicPrimitive* const gp = rep.GetGeomElement(i); ++i) {
    if (const auto* const mesh = QORSysDynamicCast<QOR3DBoundingGP>(gp)) AddPrimitive(*mesh);
  }
  return true;
}

void Statistics::AddBag(const QOR3DBagRep& bag) {
  const QOR4x4Matrix* const matrix = bag.GetMatrix();
  ++_stats.bags;
  // The conditional chooses the counter itself, which is then raised, so a bag goes into one of
  // the three besides the total.
  ++(!matrix ? _stats.bagsWithoutMatrix : matrix->IsIdentity() ? _stats.bagsWithIdentity : _stats.movedBags);
}

Statistics::Counts Statistics::Count(const QOR3DGeomRep& body) {
  // Each row ties a type of element to its total by a pointer to member, so a further type needs a
  // row, and the right branch in the sum below.
  const struct {
    QORGeomType type;
    uint32_t QORREPSTATS::*total;
  } rows[] = {{QORBoundaryEdge, &QORREPSTATS::boundaryEdges},
              {QORInternalSharpeEdge, &QORREPSTATS::sharpEdges},
              {QORInternalSmoothEdge, &QORREPSTATS::smoothEdges},
              {QORBoundaryPoint, &QORREPSTATS::boundaryPoints},
              {QORInternalSharpePoint, &QORREPSTATS::sharpPoints},
              {QORInternalSmoothPoint, &QORREPSTATS::smoothPoints},
              {QORSurfacicPoint, &QORREPSTATS::surfacicPoints},
              {QORFreePoint, &QORREPSTATS::freePoints},
              {QORWireEdge, &QORREPSTATS::wireEdges}};
  Counts counts{};
  for (const auto& [type, total] : rows) {
    const uint32_t count = body.GeomNumberOfElt(type);
    // The branch below goes by the order of the enumerators: the three typed edges must not lie
    // above QORInternalSmoothEdge, and the other rows must.
    _stats.*total += count;
    (type <= QORInternalSmoothEdge ? counts.typedEdges
     : type == QORWireEdge         ? counts.wireEdges
                                   : counts.points) += count;
  }
  const uint32_t isos = body.GeomNumberOfIsos();
  counts.faces = body.GeomNumberOfFaces();
  counts.edges = body.GeomNumberOfEdges() + counts.typedEdges + counts.wireEdges;
  // Isos, volumes and other elements keep a body from being empty, though they go into none of the
  // counts handed back. Levels of detail aren't looked at here.
  counts.isEmpty = counts.faces + counts.edges + counts.points + isos +
                       body.GeomNumberOfElt(QOROtherElement) + body.GeomNumberOfElt(QORVolumeElement) ==
                   0;
  _stats.isos += isos;
  _stats.faces += counts.faces;
  _stats.edges += counts.edges;
  _stats.typedEdges += counts.typedEdges;
  _stats.points += counts.points;
  return counts;
}

void Statistics::AddBody(const QOR3DGeomRep& body) {
  const Counts counts = Count(body);
  ++_stats.bodies;
  // Levels of detail alone make a body filled. For mono wires below only the elements matter, so
  // one with levels but no elements is a filled body and an empty mono wire.
  const bool isFilled = !counts.isEmpty || body.NumberOfLODs() > 0;
  ++(isFilled ? _stats.filledBodies : _stats.emptyBodies);
  if (body.IsMonoWire()) {
    // Raised before the two calls, which divide by it. They are written with :: because the member
    // Add would hide the function of that name.
    ++_stats.monoWires;
    ++(counts.isEmpty ? _stats.emptyMonoWires : _stats.filledMonoWires);
    ::Add(_stats.wireEdgesOfMonoWires, counts.wireEdges, _stats.monoWires);
    ::Add(_stats.pointsOfMonoWires, counts.points, _stats.monoWires);
  }
  if (body.IsSurfacic()) AddSurfacic(body, counts);
  const QORVizVertexBuffer* const buffer = body.GetVertexBuffer();
  // Bodies may share a buffer, and so may their faces. Once it is marked here, AddPrimitive adds
  // no vertex bytes for a face that holds it.
  if (!buffer || !IsNew(buffer)) return;
  const QORMeshSize size = QORMeshSize::Of(nullptr, buffer);
  AddBytes(_stats.vertexBytes, size.vertexBytes);
  AddBytes(_stats.normalBytes, size.normalBytes);
}

void Statistics::AddSurfacic(const QOR3DGeomRep& body, const Counts& counts) {
  const uint32_t repCount = ++_stats.surfacicReps;
  ::Add(_stats.facesOfSurfacic, counts.faces, repCount);
  ::Add(_stats.edgesOfSurfacic, counts.edges, repCount);
  ::Add(_stats.typedEdgesOfSurfacic, counts.typedEdges, repCount);
  ::Add(_stats.wireEdgesOfSurfacic, counts.wireEdges, repCount);
  ::Add(_stats.pointsOfSurfacic, counts.points, repCount);
  // IsSurfacic may also hold for other classes. They have taken part in the figures above, but not
  // in those for levels and for filled or empty reps.
  if (!QORSysDynamicCast<QORSurfacicRep>(&body)) return;
  ++(counts.isEmpty && body.NumberOfLODs() == 0 ? _stats.emptySurfacicReps : _stats.filledSurfacicReps);
  ::Add(_stats.levelsOfSurfacic, body.NumberOfLODs(), repCount);
}

bool Statistics::AddGroup(const VisPrimitiveGroupRep& group) {
  const int count = group.GetVisPrimitiveSize();
  ++_stats.primitiveGroups;
  ::Add(_stats.primitivesOfGroups, count, _stats.primitiveGroups);
  for (int i = 0; i < count; ++i) {
    const QORHolder<VisPrimitive> primitive(group.GetVisPrimitive(i));
    // A primitive shared with another group still counts in the number per group above, but its
    // bytes and triangles are added only once.
    if (!primitive || !IsNew(primitive.get())) continue;
    QORMeshSize size;
    if (FAILED(QORMeshSize::Of(*primitive, size))) return false;
    AddBytes(_stats.vertexBytes, size.vertexBytes);
    AddBytes(_stats.normalBytes, size.normalBytes);
    AddTriangles(size);
  }
  return true;
}

void Statistics::AddCanonical(const QOR3DCanonicalRep& shape) {
  ++_stats.canonicalReps;
  const int type = shape.GetCanonicalType();
  // The range check guards the array: cuboids go to index 0, the other types follow in the order
  // of their values, and those outside count in the total only.
  if (type >= QOR3DCanonicalCuboid && type <= QOR3DCanonicalCurvedPipe)
    ++_stats.canonicalRepsOfType[type - QOR3DCanonicalCuboid];
}

void Statistics::AddPrimitive(const QOR3DBoundingGP& gp) {
  if (!IsNew(&gp)) return;
  const QORMeshSize size = QORMeshSize::Of(gp);
  const auto* const face = QORSysDynamicCast<QOR3DFaceGP>(&gp);
  int isOwned = 0;
  // A new face may still share its vertex buffer or its triangles with an earlier one, so each is
  // asked about separately. Other primitives have no such parts and are new as a whole.
  const bool hasNewVertices = !face || IsNew(face->GetVertexBuffer());
  // Asked before the conditions below, not within them: a short-circuited || would skip the
  // question, and with it the marking.
  const bool hasNewIndices = !face || IsNew(face->GetVizPrimitive(isOwned));
  if (hasNewVertices) AddBytes(_stats.vertexBytes, size.vertexBytes);
  // Normals go with the vertices, except that a planar face with new triangles adds its own even
  // on a known buffer. Where it has a single normal, that is 12 bytes.
  if (hasNewVertices || (hasNewIndices && QORSysDynamicCast<QOR3DPlanarFaceGP>(&gp)))
    AddBytes(_stats.normalBytes, size.normalBytes);
  if (hasNewIndices) AddTriangles(size);
}

void Statistics::AddTriangles(const QORMeshSize& size) {
  // Count and triangles are running totals for the scene, so the average covers all runs so far: 3
  // and 5 give 8 / 2 = 4. The test for 0 avoids a division by zero before the first run.
  const auto addRuns = [](const std::vector<uint32_t>& runs, uint32_t& count, uint32_t& triangles,
                          uint32_t& min, uint32_t& max, float& average) {
    for (const uint32_t run : runs) {
      triangles += run;
      min = std::min(min, run);
      max = std::max(max, run);
    }
    count += static_cast<uint32_t>(runs.size());
    if (count != 0) average = static_cast<float>(triangles) / static_cast<float>(count);
  };
  AddBytes(_stats.indexBytes, size.indexBytes);
  _stats.singleTriangles += size.triangles;
  addRuns(size.strips, _stats.strips, _stats.trianglesInStrips, _stats.minPerStrip, _stats.maxPerStrip,
          _stats.averagePerStrip);
  addRuns(size.fans, _stats.fans, _stats.trianglesInFans, _stats.minPerFan, _stats.maxPerFan,
          _stats.averagePerFan);
  // Set from the three totals each time and not added to, so earlier triangles aren't counted
  // twice.
  _stats.triangles = _stats.singleTriangles + _stats.trianglesInStrips + _stats.trianglesInFans;
}

}  // namespace

HRESULT QORSceneGraphStatHelper::QORGetSceneGraphRepStats(QORRep* root, QORREPSTATS& stats) {
  if (!root) return E_INVALIDARG;
  Statistics statistics(stats);
  // The visit stops as soon as Add gives false. What was counted until then stays in stats.
  return QORVisitEachRepOnce(root, [&](QORRep& rep) { return statistics.Add(rep); }) ? S_OK : E_FAIL;
}
