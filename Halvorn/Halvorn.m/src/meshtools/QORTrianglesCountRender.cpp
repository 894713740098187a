/*
 * Gathers statistics about a scene while it is drawn into this render, without putting anything on
 * screen itself. Control enters by two paths: DrawRepresentation looks at what a rep holds, and
 * the Draw overrides measure the geometry that is drawn, most of them through Add. Both write into
 * _counts, and both use _buffers to keep the vertices of one buffer from being added repeatedly.
 * Nothing here resets the tallies, so a second traversal adds to the first. The getters are
 * therefore meant to be called after drawing.
 */
#include "meshtools/QORTrianglesCountRender.h"

#include <algorithm>
#include <cstdlib>

#include "drawinfo/QORVisGPUStorageManager.h"
#include "mesh/QORVizVertexBuffer.h"
#include "meshtools/QORMeshSize.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

using Render = QORTrianglesCountRender;

constexpr unsigned FacesSpace = 0;

// Bits of a storage's value.
enum IndexWidth : uint16_t { TwoBytes = 1, FourBytes = 2 };

}  // namespace

// Zero is a value like any other here and pulls the minimum down to 0. Callers that want only reps
// with something to count must test for that first, as AddBody does for wires and points.
void Render::Range::Add(unsigned value) {
  min = std::min(min, value);
  max = std::max(max, value);
  sum += value;
  ++reps;
}

// Keeps one entry per distinct length, in order of first appearance: runs of 5, 3 and 5 triangles
// give {5, 2} and {3, 1}. A new entry can move the array, which ends the life of pointers handed
// out earlier.
void Render::AddInformations(Lengths& lengths, uint32_t triangles) {
  const auto length = static_cast<int32_t>(triangles);
  const auto known = std::ranges::find(lengths, length, &TrianglesInformations::triangles);
  if (known != lengths.end()) {
    ++known->count;
  } else {
    lengths.push_back({length, 1});
  }
}

// What reps hold.

int Render::DrawRepresentation(QORRep& rep, int mode, void*& data) {
  if (const auto* const bag = QORSysDynamicCast<QOR3DBagRep>(&rep)) {
    const QOR4x4Matrix* const matrix = bag->GetMatrix();
    ++_counts.bags;
    // Each bag falls into exactly one of the three cases, so they add up to the number of bags.
    // The null test must come first, since the next one dereferences the matrix.
    ++(!matrix                ? _counts.bagsWithoutMatrix
       : matrix->IsIdentity() ? _counts.bagsWithIdentity
                              : _counts.movedBags);
  } else if (const auto* const body = QORSysDynamicCast<QOR3DGeomRep>(&rep)) {
    AddBody(*body);
  }
  // The body has to be entered before this call: faces drawn within it then find their buffer in
  // _buffers, and Add leaves out the vertices that AddBody has counted.
  QORCountingRender::DrawRepresentation(rep, mode, data);
  return 1;
}

void Render::AddBody(const QOR3DGeomRep& body) {
  // Sums over an inclusive range of types, so the result depends on the order of the values in
  // QORGeomType.
  const auto count = [&body](QORGeomType first, QORGeomType last) {
    unsigned sum = 0;
    for (int type = first; type <= last; ++type) sum += body.GeomNumberOfElt(static_cast<QORGeomType>(type));
    return sum;
  };
  // These two totals are taken before the test for emptiness, so empty reps are part of them and
  // of the averages divided by surfacicReps.
  const bool isSurfacic = body.IsSurfacic(), isMonoWire = body.IsMonoWire();
  _counts.surfacicReps += isSurfacic;
  _counts.monoWires += isMonoWire;
  const unsigned faces = body.GeomNumberOfFaces(), plainEdges = body.GeomNumberOfEdges();
  const unsigned edges = plainEdges + count(QORBoundaryEdge, QORInternalSmoothEdge);
  const unsigned points = count(QORBoundaryPoint, QORFreePoint), wires = count(QORWireEdge, QORWireEdge);
  // Added for every body, even an empty one, so a body without edges makes the minimum 0. Faces
  // and plain edges enter their ranges only further down, for filled bodies.
  _counts.edges.Add(edges);
  _counts.surfacicRepsWithEdges += edges != 0 && isSurfacic && !isMonoWire;
  // The flag serves as index: 0 for other bodies, 1 for mono-wire reps. Zeros stay out, so minimum
  // and average speak only of reps that have wires.
  if (wires != 0) _counts.wires[isMonoWire].Add(wires);
  if (points != 0) _counts.points[isMonoWire].Add(points);
  if (faces + plainEdges + count(QORBoundaryEdge, QOROtherElement) + body.GeomNumberOfIsos() == 0) {
    ++_counts.emptyBodies;
    return;
  }
  ++_counts.filledBodies;
  _counts.bodiesWithFaces += faces != 0;
  _counts.faces.Add(faces);
  _counts.plainEdges.Add(plainEdges);
  if (const auto* const surfacic = QORSysDynamicCast<QORSurfacicRep>(&body)) {
    _counts.facesOfSurfacic += faces;
    AddLevels(*surfacic);
  }
  if (const QORVizVertexBuffer* const buffer = body.GetVertexBuffer()) {
    // It comes again for each parent.
    const unsigned instances = std::max(body.GetNbParents(), 1);
    // Whether the buffer was new does not matter here, because the division below already spreads
    // its size over the visits. The entry is for Add.
    _buffers.insert(buffer);
    // With 100 vertices and 3 parents each visit adds 300 / 3 = 100 floats, or 400 bytes, and
    // three visits give the full 1200. The division rounds down, so a few floats can be lost. The
    // lower bound of 1 keeps a root without parents from dividing by zero.
    _counts.vertexBytes += sizeof(float) * (3 * buffer->GetNumberOfVertices() / instances);
    _counts.normalBytes += sizeof(float) * (3 * buffer->GetNumberOfNormals() / instances);
  }
}

void Render::AddLevels(const QORSurfacicRep& body) {
  const int count = body.NumberOfLODs();
  _counts.levels.Add(count);
  // The vector only grows. Without the maximum, a rep with one level after a rep with three would
  // cut off what was gathered for the other two.
  _levels.resize(std::max(_levels.size(), static_cast<size_t>(count)));
  for (int i = 0; i < count; ++i) {
    const QOR3DFaceGP* const face = body.LODFace(i);
    // A level without a face is passed over, so the reps of a level are those that really have a
    // face there.
    if (!face) continue;
    const QORMeshSize size = QORMeshSize::Of(*face);
    Level& level = _levels[i];
    ++level.reps;
    // Triangles of levels stay in _levels and do not enter the totals of drawn triangles, which
    // come from Add and the stored faces.
    level.triangles += size.triangles;
    for (const uint32_t strip : size.strips) AddInformations(level.strips, strip);
    for (const uint32_t fan : size.fans) AddInformations(level.fans, fan);
    _counts.indexBytes += 3 * sizeof(uint32_t) * size.triangles;
  }
}

// What is drawn.

void Render::Add(const QORMeshSize& size, const QORVizVertexBuffer* buffer) {
  // Each run is given as its number of triangles. Strips of 4, 6 and 4 add 3 to the count and 14
  // to the triangles, raise the maximum to at least 6, and are noted as two of length 4 and one of
  // length 6.
  const auto addRuns = [](const std::vector<uint32_t>& runs, unsigned& count, unsigned& triangles,
                          unsigned& max, Lengths& lengths) {
    count += static_cast<unsigned>(runs.size());
    for (const uint32_t run : runs) {
      triangles += run;
      max = std::max(max, run);
      AddInformations(lengths, run);
    }
  };
  _counts.singleTriangles += size.triangles;
  addRuns(size.strips, _counts.strips, _counts.stripTriangles, _counts.maxPerStrip, _strips);
  addRuns(size.fans, _counts.fans, _counts.fanTriangles, _counts.maxPerFan, _fans);
  _counts.indexBytes += static_cast<unsigned>(size.indexBytes);
  // Indices are added above for every drawing, vertices only when the buffer is met for the first
  // time. Geometry without a buffer cannot be recognised again, so its vertices count each time.
  if (buffer && !_buffers.insert(buffer).second) return;
  _counts.vertexBytes += static_cast<unsigned>(size.vertexBytes);
  _counts.normalBytes += static_cast<unsigned>(size.normalBytes);
}

void Render::Draw3DEdge(QOR3DEdgeGP& gp) {
  _counts.edgeIndices += gp.GetSize();
  _counts.indexBytes += sizeof(uint32_t) * gp.GetSize();
}

void Render::Draw3DFace(QOR3DFaceGP& gp) {
  Add(QORMeshSize::Of(gp), gp.GetVertexBuffer());
}

void Render::Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) {
  Draw3DFace(gp);
}

void Render::Draw3DCylinder(QOR3DCylinderGP& gp, int) {
  ++_counts.cylinders;
  Add(QORMeshSize::Of(gp), nullptr);
}

void Render::Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) {
  ++_counts.pipes;
  Add(QORMeshSize::Of(gp), nullptr);
}

void Render::DrawQORViz3DFace(QORViz3DFace* face) {
  Add(QORMeshSize::Of(face, GetCurrentVertexBuffer()), GetCurrentVertexBuffer());
}

void Render::DrawVisPrimitive(VisPrimitive& primitive) {
  QORMeshSize size;
  QORMeshSize::Of(primitive, size);
  Add(size, nullptr);
}

// Without a storage manager the face is counted but its triangles are not. Otherwise it is
// measured from its storage, or like a plain face when that is absent or empty.
void Render::Draw3DBufferedFace(QOR3DFaceGP& gp, int) {
  ++_counts.bufferedFaces;
  if (!_gpuStorageManager) return;
  const QORVisGPUStorage* const storage = _gpuStorageManager->GetStorage(gp.GetStorageID(), FacesSpace);
  if (!storage || storage->GetSize() == 0) {
    // Draw3DFace returns no number, so the triangles of this face are the growth of the total: 120
    // before and 150 after make 30. They are already part of GetFaceTriangles and must not be
    // added to the overall sum again.
    const unsigned before = GetFaceTriangles();
    Draw3DFace(gp);
    const unsigned triangles = GetFaceTriangles() - before;
    const QORVizVertexBuffer* const buffer = gp.GetVertexBuffer();
    _counts.unbufferedTriangles += triangles;
    if (!gp.StorageIDisValid() || !buffer || !buffer->StorageIDisValid())
      _counts.trianglesWithoutStorage += triangles;
    return;
  }
  // A list of triangles, and one strip behind it.
  ++_counts.storedFaces;
  // The bit for four bytes wins if both are set; with neither, an index takes one byte.
  const unsigned width = storage->GetValue() & FourBytes ? 4 : storage->GetValue() & TwoBytes ? 2 : 1;
  const unsigned indices = storage->GetSize() / width;
  // An offset beyond the end is cut to the number of indices, so the unsigned subtraction in the
  // next line cannot wrap.
  const unsigned inList = std::min(storage->GetIndexOffset(), indices);
  // A strip of n indices makes n - 2 triangles, and raising n to at least 2 first gives 0 for a
  // missing strip. For example, 1400 bytes of two-byte indices are 700; with offset 600 the list
  // has 200 triangles and the strip of 100 has 98, together 298.
  const unsigned inStrip = std::max(indices - inList, 2u) - 2;
  _counts.bufferedSingleTriangles += inList / 3;
  if (inStrip != 0) ++_counts.strips;
  _counts.maxPerStrip = std::max(_counts.maxPerStrip, inStrip);
  _counts.bufferedStripTriangles += inStrip;
  _counts.bufferedTriangles += inList / 3 + inStrip;
  _counts.maxBufferedTriangles = std::max(_counts.maxBufferedTriangles, inList / 3 + inStrip);
}

// The answers.

int Render::GetSceneSize() const {
  // Sizes in four-byte words, turned into bytes at the end. One bag with a matrix adds 16 + 62 =
  // 78 words, which is 312 bytes.
  constexpr unsigned Matrix = 16, Surfacic = 96, MonoWire = 70, Pipe = 40, Cylinder = 34, Bag = 62, Face = 28;
  const unsigned words = Matrix * (_counts.bagsWithIdentity + _counts.movedBags) +
                         Surfacic * _counts.surfacicReps + MonoWire * _counts.monoWires +
                         Pipe * _counts.pipes + Cylinder * _counts.cylinders + Bag * _counts.bags +
                         Face * _counts.facesOfSurfacic;
  return static_cast<int>(_counts.vertexBytes + _counts.normalBytes + _counts.indexBytes + 4 * words);
}

void Render::FillNumbers(int* numbers, int count) const {
  const Counts& c = _counts;
  // The order must match the enum Number, by which callers index the result. The short form copies
  // only the first NumberCount entries, so new numbers belong at the end.
  const unsigned all[ExtendedNumberCount] = {
      c.bufferedTriangles + GetFaceTriangles(),
      c.bufferedSingleTriangles + c.singleTriangles,
      c.strips,
      c.maxPerStrip,
      c.fans,
      c.maxPerFan,
      c.bags,
      c.bagsWithIdentity + c.movedBags,
      c.faces.min,
      c.faces.max,
      c.plainEdges.min,
      c.plainEdges.max,
      c.vertexBytes,
      c.normalBytes,
      c.indexBytes,
      c.levels.min,
      c.levels.max,
      c.monoWires + c.surfacicReps,
      c.bagsWithoutMatrix,
      c.bagsWithIdentity,
      c.movedBags,
      c.emptyBodies,
      c.filledBodies,
      c.edges.min,
      c.edges.max,
      c.edges.sum,
      c.wires[0].min,
      c.wires[0].max,
      c.wires[1].min,
      c.wires[1].max,
      c.wires[0].sum + c.wires[1].sum,
      c.points[0].min,
      c.points[0].max,
      c.points[1].min,
      c.points[1].max,
      c.points[0].sum + c.points[1].sum,
      c.monoWires,
      c.surfacicReps,
      c.bufferedFaces,
      c.bodiesWithFaces,
      c.bufferedTriangles,
      c.unbufferedTriangles,
      c.maxBufferedTriangles,
      c.trianglesWithoutStorage,
      c.storedFaces,
  };
  std::copy_n(all, count, numbers);
}

void Render::FillAverages(float* averages) const {
  const Counts& c = _counts;
  const struct {
    unsigned sum, count;
  } all[AverageCount] = {
      {c.bufferedStripTriangles + c.stripTriangles, c.strips},
      {c.fanTriangles, c.fans},
      {c.facesOfSurfacic, c.surfacicReps},
      {c.edges.sum, c.surfacicRepsWithEdges},
      {c.levels.sum, c.surfacicReps},
      {c.edges.sum, c.surfacicReps},
      {c.wires[0].sum, c.wires[0].reps},
      {c.wires[1].sum, c.wires[1].reps},
      {c.points[0].sum, c.points[0].reps},
      {c.points[1].sum, c.points[1].reps},
  };
  std::ranges::transform(all, averages, [](const auto& average) {
    // A sum of 0 answers 0 at once, which avoids 0 / 0 in a scene without strips, for instance.
    return average.sum == 0 ? 0 : static_cast<float>(average.sum) / static_cast<float>(average.count);
  });
}

void Render::GetSceneSizeData(int* numbers, float* averages) const {
  FillNumbers(numbers, NumberCount);
  FillAverages(averages);
}

void Render::GetSceneSizeDataExtended(int*& numbers, float* averages) const {
  // The caller's pointer must be null or come from malloc, never uninitialised. If the new
  // allocation fails, it is left null and the averages are not written.
  std::free(numbers);
  numbers = static_cast<int*>(std::malloc(ExtendedNumberCount * sizeof(int)));
  if (!numbers) return;
  FillNumbers(numbers, ExtendedNumberCount);
  FillAverages(averages);
}

// The pointer leads into the render's own vector, so it should be read before anything more is
// drawn.
void Render::GetStripTrianglesInformations(TrianglesInformations** lengths, int* count) {
  *lengths = _strips.data();
  *count = static_cast<int>(_strips.size());
}

void Render::GetFanTrianglesInformations(TrianglesInformations** lengths, int* count) {
  *lengths = _fans.data();
  *count = static_cast<int>(_fans.size());
}

void Render::GetLODsInformations(LODsInformations** levels, int* count) {
  // Each call rebuilds the records, which invalidates those handed out before.
  _levelRecords.clear();
  for (uint32_t i = 0; i < _levels.size(); ++i) {
    Level& level = _levels[i];
    // Levels that no rep has are left out, so the position of a record need not be its level: with
    // faces only at levels 0 and 2, the second record carries level 2.
    if (level.reps == 0) continue;
    _levelRecords.push_back({i, level.reps, level.triangles, static_cast<uint32_t>(level.strips.size()),
                             static_cast<uint32_t>(level.fans.size()), level.strips.data(),
                             level.fans.data()});
  }
  *levels = _levelRecords.data();
  *count = static_cast<int>(_levelRecords.size());
}

void Render::GetVBOInformations(unsigned* buffers1, unsigned* buffers0, unsigned* bytes1,
                                unsigned* bytes0) const {
  *buffers1 = *buffers0 = *bytes1 = *bytes0 = 0;
  if (!_gpuStorageManager) return;
  _gpuStorageManager->GetNbVBO(buffers1, 1);
  _gpuStorageManager->GetNbVBO(buffers0, 0);
  _gpuStorageManager->GetMemoryUsed(bytes1, 1);
  _gpuStorageManager->GetMemoryUsed(bytes0, 0);
}

void Render::DestroyAllVBO() {
  // Only the device storages go; the tallies already taken remain.
  if (_gpuStorageManager) _gpuStorageManager->DestroyAllStorages();
}
