/*
 * Builds one triangle mesh from the faces of a motif and repeats it over a sorted list of grid
 * cells. Creation and reading from a file both fill the matrix, mesh and cells first and then end
 * in CreateMotifs, which derives the primitives and bounding spheres from them. Drawing takes the
 * instanced primitive where the render allows it; otherwise it goes cell by cell and leaves out
 * those that lie too deep to be seen. Writing and reading a file must keep the same order of
 * fields, and both put the data through the same check.
 */
#include "clouds/QOR3DUniformLatticeRep.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <limits>

#include "Math/QORMathTransformation.h"
#include "System/QORNewOrThrow.h"
#include "System/QORString.h"
#include "base/QORSizeInBytes.h"
#include "bounds/QORExtent.h"
#include "graph/QORSupportTypes.h"
#include "materials/QORGraphicMaterial.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORVizVertexBuffer.h"
#include "picking/QORPickingRender.h"
#include "primitives/QOR3DBoundingGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QORMeshArrays.h"
#include "render/QORRender.h"
#include "render/QORShowMaterials.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DLeafRep.h"
#include "reps/QOR3DRepStream.h"
#include "reps/QORRepGeometry.h"
#include "reps/VisPrimitiveGroupBuilder.h"
#include "stream/QORStreamer.h"
#include "stream/QmvCharges.h"
#include "surfacic/QORSurfacicRep.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QOR3DUniformLatticeRep, QOR3DRep);

namespace {

// The motifs with their materials and primitives, which a few bytes of a file may ask for.
constexpr uint64_t ChargeOfMotifs =
    2 * QmvCharges::Rep + 2 * QmvCharges::Primitive + 8 * QmvCharges::PieceOfPrimitive;
// Three coordinates of four bytes and at least one byte for the depth: 3 * 4 + 1 = 13.
constexpr unsigned SmallestCell = 13;  // bytes in a file
// A LatticeCell takes 16 bytes, and its place in the instance buffer, four floats, another 16.
constexpr uint64_t CellInMemory = 32;
// First versions with the part of all 3D reps, and with lattices that aren't instanced.
constexpr int SettingsVersion = 210042540;
constexpr int InstancingVersion = 210042550;

// In which the effect shows its instances.
constexpr uint8_t Color[] = {102, 102, 128};

void SetLook(QOR3DRep& motif, QORGraphicMaterial* material) {
  motif.SetGraphicMaterial(material);
  motif.SetMaterialInheritance(1);
  // This is a copy, so the changed set has to be given back to the motif below.
  QORGraphicAttributeSet look = motif.GetRepGAS();
  look.SetType(QORTypeSkin);
  motif.SetGraphicAttributeSet(look);
}

QORHolder<QORGraphicMaterial> MakeRed() {
  QORHolder<QORGraphicMaterial> material(QORNewOrThrow<QORGraphicMaterial>());
  material->SetColor(QORDiffuseColor, 1, 0, 0);
  return material;
}

QORHolder<QORGraphicMaterial> MakeInstancing(const QOR4x4Matrix& matrix) {
  QORHolder<QORGraphicMaterial> material(QORNewOrThrow<QORGraphicMaterial>());
  material->setShaderFileName(QORString("LatticeInstancingV1"), nullptr);
  float orientation[16];
  matrix.GetMatrixInFloat(orientation);
  // The material gets the matrix as it is now, so the matrix of the lattice must be final before
  // the motifs are created.
  material->setParameterMatrix(material->getParameter("orientation"), orientation);
  // The same colour as Color, in fractions: 0.4 * 255 = 102 and 0.5 * 255 = 127.5, rounded to 128.
  material->setParameterColor(material->getParameter("color"), 0.4f, 0.4f, 0.5f, 1);
  return material;
}

template <class T>
void WriteArray(QORStreamer& streamer, const std::vector<T>& values, void (QORStreamer::*write)(T)) {
  streamer.WriteUInt(static_cast<unsigned>(values.size()));
  for (const T value : values) (streamer.*write)(value);
}

template <class T>
void ReadArray(QORStreamer& streamer, std::vector<T>& values, void (QORStreamer::*read)(T&)) {
  unsigned count;
  streamer.ReadUInt(count);
  // A count that the streamer refuses leaves the array empty, and the loop then reads nothing.
  values.resize(streamer.CheckCount(count, sizeof(T)) ? count : 0);
  for (T& value : values) (streamer.*read)(value);
}

}  // namespace

// The mesh of the motif.

// Indices are float offsets into the points. A single normal holds for all of them.
void QOR3DUniformLatticeRep::Mesh::Add(const float* points, int pointFloats, const float* pointNormals,
                                       int normalFloats, const int* indices, int triangleCount,
                                       const int* strips, int stripCount, const int* stripLengths,
                                       const int* fans, int fanCount, const int* fanLengths) {
  const auto lengths = [](const int* list) { return reinterpret_cast<const unsigned*>(list); };
  const QORViz3DFaceView lists{{indices, strips, fans},
                               {static_cast<unsigned>(triangleCount), static_cast<unsigned>(stripCount),
                                static_cast<unsigned>(fanCount)},
                               {nullptr, lengths(stripLengths), lengths(fanLengths)}};
  // Taken before the new points are appended, since the triangles of this call are shifted by it.
  // With 4 vertices already there, vertex 2 of the new points becomes 6.
  const size_t first = vertices.size() / 3, count = static_cast<size_t>(pointFloats) / 3;
  lists.ForEachTriangle([&](size_t a, size_t b, size_t c) {
    // A triangle that names a point beyond the given ones is dropped whole: 12 floats make 4
    // points, so vertex 4 is already too far.
    if (std::max({a, b, c}) >= count) return;
    for (const size_t vertex : {a, b, c}) triangles.push_back(static_cast<uint32_t>(first + vertex));
  });
  vertices.insert(vertices.end(), points, points + pointFloats);
  if (normalFloats == 3) {
    // The one normal is repeated for each point, so that normals and vertices grow by the same
    // number of floats. If an earlier call brought no normals, the gap stays, and DoCreateRep then
    // drops them all.
    for (int i = 0; i < pointFloats; ++i) normals.push_back(pointNormals[i % 3]);
  } else if (normalFloats != 0 && normals.size() == 3 * first) {
    // Vertices that only other faces name may have none.
    normals.insert(normals.end(), pointNormals, pointNormals + std::min(normalFloats, pointFloats));
    // Points without a normal get zeros: 4 points with 9 floats of normals are filled up to 12.
    normals.resize(vertices.size());
  }
}

// Creation.

QOR3DUniformLatticeRep::QOR3DUniformLatticeRep() = default;
QOR3DUniformLatticeRep::~QOR3DUniformLatticeRep() = default;

QOR3DUniformLatticeRep* QOR3DUniformLatticeRep::CreateRep() {
  return new QOR3DUniformLatticeRep;
}

QOR3DUniformLatticeRep* QOR3DUniformLatticeRep::CreateRep(QORSurfacicRep* motif,
                                                          const QORMathTransformation* transformation,
                                                          unsigned cellCount, const int* cells,
                                                          bool instancing) {
  if (!motif) return nullptr;
  // All arrays start as null because GroupFaces may leave some of them unset, and free accepts
  // null.
  float *points = nullptr, *normals = nullptr;
  int *triangles = nullptr, *strips = nullptr, *stripLengths = nullptr, *fans = nullptr,
      *fanLengths = nullptr;
  int pointFloats = 0, normalFloats = 0, triangleCount = 0, stripCount = 0, fanCount = 0;
  motif->GroupFaces(points, pointFloats, normals, normalFloats, triangles, triangleCount, strips, stripCount,
                    stripLengths, fans, fanCount, fanLengths);
  Mesh mesh;
  mesh.Add(points, pointFloats, normals, normalFloats, triangles, triangleCount, strips, stripCount,
           stripLengths, fans, fanCount, fanLengths);
  // The arrays belong to this method once GroupFaces has returned. The mesh holds copies by now,
  // so they can go before the lattice is made.
  for (void* const array :
       std::initializer_list<void*>{points, normals, triangles, strips, stripLengths, fans, fanLengths})
    std::free(array);
  return DoCreateRep(std::move(mesh), transformation, cellCount, cells, instancing);
}

QOR3DUniformLatticeRep* QOR3DUniformLatticeRep::CreateRep(QOR3DCustomRep* motif,
                                                          const QORMathTransformation* transformation,
                                                          unsigned cellCount, const int* cells,
                                                          bool instancing) {
  if (!motif) return nullptr;
  Mesh mesh;
  for (int i = 0; i < motif->GetGPSize(); ++i) {
    const auto* const gp = dynamic_cast<const QOR3DBoundingGP*>(motif->GetGP(i));
    // Primitives of other kinds add nothing. The rest end up in one mesh, each with its indices
    // shifted behind the points of those before it.
    if (!gp) continue;
    const QORMeshOfPrimitive own(*gp);
    if (own.triangleCount + own.stripCount + own.fanCount > 0)
      mesh.Add(own.vertices, own.vertexFloats, own.normals, own.normalFloats, own.triangles,
               own.triangleCount, own.strips, own.stripCount, own.stripLengths, own.fans, own.fanCount,
               own.fanLengths);
  }
  return DoCreateRep(std::move(mesh), transformation, cellCount, cells, instancing);
}

QOR3DUniformLatticeRep* QOR3DUniformLatticeRep::DoCreateRep(Mesh&& mesh,
                                                            const QORMathTransformation* transformation,
                                                            unsigned cellCount, const int* cells,
                                                            bool instancing) {
  // The arrays of the mesh are checked before anything is allocated, so a null result leaves
  // nothing to clean up.
  if (mesh.triangles.empty() || cellCount == 0 || !cells) return nullptr;
  // Half of the normals would be of no use.
  if (mesh.normals.size() != mesh.vertices.size()) mesh.normals.clear();
  auto* const lattice = new QOR3DUniformLatticeRep;
  if (transformation) {
    // Nine coefficients for the three axes, then three for the origin. Without a transformation
    // the matrix stays as it was constructed.
    double c[12];
    transformation->GetCoefficients(c);
    lattice->_matrix.SetComponents(QORMathVector(c), QORMathVector(c + 3), QORMathVector(c + 6),
                                   QORMathPoint(c + 9));
  }
  lattice->_mesh = std::move(mesh);
  lattice->SetGridData(cellCount, cells);
  // Has to come last: the spheres need the cells and the matrix, the primitives also the mesh.
  lattice->CreateMotifs(instancing);
  return lattice;
}

// Cells.

// A cell that is given twice counts once.
void QOR3DUniformLatticeRep::SetGridData(unsigned count, const int* coordinates) {
  _cells.resize(count);
  for (LatticeCell& cell : _cells) {
    cell = {static_cast<float>(coordinates[0]), static_cast<float>(coordinates[1]),
            static_cast<float>(coordinates[2]), UnknownDepth};
    coordinates += 3;
  }
  // The order is by x, then y, then z; the depth takes no part in it. Cells (1,0,0), (0,2,0),
  // (0,0,5), (1,0,0) become (0,0,5), (0,2,0), (1,0,0) once the duplicate is gone. ComputeDepths
  // relies on both the order and the uniqueness.
  if (!std::ranges::is_sorted(_cells)) std::ranges::sort(_cells);
  _cells.erase(std::ranges::unique(_cells).begin(), _cells.end());
  ComputeDepths();
}

// From the surface inwards.
void QOR3DUniformLatticeRep::ComputeDepths() {
  // A breadth-first search from the surface: first each cell learns its six neighbours, then those
  // with a free side get depth 0, and from there each step inwards adds one. In a full cube of 5 *
  // 5 * 5 cells, 98 get depth 0, 26 get depth 1 and the one in the middle gets 2.
  constexpr uint32_t None = ~uint32_t{0};
  constexpr int NeighborCount = 6;
  const auto count = static_cast<uint32_t>(_cells.size());
  // Two slots an axis: the even one for the neighbour a step down, the odd one for that a step up.
  // So 0 and 1 belong to x, 2 and 3 to y, 4 and 5 to z.
  std::vector<std::array<uint32_t, NeighborCount>> neighbors(
      count, std::array<uint32_t, NeighborCount>{None, None, None, None, None, None});
  for (int axis = 0; axis < 3; ++axis) {
    // The cells that lie one step on have the same order as those where the steps begin.
    for (uint32_t from = 0, to = 0; from < count; ++from) {
      // Both indices only move forward, so an axis takes linear time. With cells at x = 0, 1 and
      // 3, the first looks for 1 and finds it; the second looks for 2 and stops at 3, which is no
      // match; the third looks for 4 and reaches the end.
      LatticeCell next = _cells[from];
      (axis == 0 ? next.x : axis == 1 ? next.y : next.z) += 1;
      while (to < count && _cells[to] < next) ++to;
      // Later cells look for even greater ones, so none of them has a neighbour in this direction.
      if (to == count) break;
      if (_cells[to] != next) continue;
      // One match serves both cells, which is why only steps upwards are searched.
      neighbors[from][2 * axis + 1] = to;
      neighbors[to][2 * axis] = from;
    }
  }
  std::vector<uint32_t> reached;
  reached.reserve(count);
  for (uint32_t cell = 0; cell < count; ++cell) {
    // No free slot means a neighbour on all six sides; such a cell waits for the search below.
    if (std::ranges::find(neighbors[cell], None) == neighbors[cell].end()) continue;
    _cells[cell].depth = 0;
    reached.push_back(cell);
  }
  // The list is also the queue and grows during the loop, hence the index instead of iterators.
  // Cells come out in order of depth, so the first visit to a cell already has the smallest number
  // of steps.
  for (size_t i = 0; i < reached.size(); ++i) {
    for (const uint32_t neighbor : neighbors[reached[i]]) {
      // A cell with a depth has been queued before. Without this test neighbours would queue each
      // other forever.
      if (neighbor == None || _cells[neighbor].depth != UnknownDepth) continue;
      _cells[neighbor].depth = _cells[reached[i]].depth + 1;
      reached.push_back(neighbor);
    }
  }
}

QORMathPoint QOR3DUniformLatticeRep::GetPlace(const LatticeCell& cell) const {
  return _matrix * QORMathPoint(cell.x, cell.y, cell.z);
}

QOR3DBoundingSphere QOR3DUniformLatticeRep::GetLatticeSphere() const {
  // Without a motif there is no radius to add, and without cells no extent.
  if (!_motif || _cells.empty()) return {};
  const QOR3DBoundingSphere& motif = static_cast<const QOR3DRep&>(*_motif).GetBoundingElement();
  QORExtent extent;
  for (const LatticeCell& cell : _cells) extent.Add(GetPlace(cell));
  const QORMathPoint center = extent.min + (extent.max - extent.min) / 2;
  // Half the diagonal of the box around the places, widened by a whole motif. Places from (0,0,0)
  // to (10,0,0) and a motif of radius 1 around (0,0,2) give radius 5 + 1 = 6 around (5,0,2).
  const double radius = extent.min.DistanceTo(extent.max) / 2 + motif.GetRadius();
  // The centre of the motif is added without being turned by the matrix, because the motifs aren't
  // turned either.
  return {QORMathPointf(center + QORMathVector(QORMathVectorf(motif.GetCenter()))),
          static_cast<float>(radius)};
}

// Motifs.

void QOR3DUniformLatticeRep::CreateMotifs(bool instancing) {
  // The plain motif and its sphere come first, since GetLatticeSphere reads them.
  _motif.reset(CreateMotifRep(false));
  if (_motif) {
    QORExtent extent;
    for (size_t i = 0; i < _mesh.vertices.size(); i += 3) extent.Add(QORMathPoint(&_mesh.vertices[i]));
    _motif->SetBoundingElement({QORMathPointf(extent.min + (extent.max - extent.min) / 2),
                                static_cast<float>(extent.min.DistanceTo(extent.max) / 2)});
  }
  const QOR3DBoundingSphere sphere = GetLatticeSphere();
  _instancedMotif.reset(instancing ? CreateMotifRep(true) : nullptr);
  // This primitive covers all cells, so it needs the sphere of the lattice and not that of a
  // single motif.
  if (_instancedMotif) _instancedMotif->SetBoundingElement(sphere);
  SetBoundingElement(sphere);
}

QOR3DRep* QOR3DUniformLatticeRep::CreateMotifRep(bool instanced) const {
  // An empty mesh or a lattice without cells has no motif. The drawing methods take a null one for
  // that case.
  if (_mesh.vertices.empty() || _mesh.triangles.empty() || _cells.empty()) return nullptr;
  VisPrimitiveGroupBuilder builder;
  const size_t count = _mesh.vertices.size() / 3;
  builder.AddComponent(VisVertexComponent_Position, builder.MakeBuffer(_mesh.vertices), count, 3,
                       VisDataType_Float);
  // Uses the vertex count for the normals too, so there must be either none or one for each
  // vertex. DoCreateRep and IsSound see to that.
  if (!_mesh.normals.empty())
    builder.AddComponent(VisVertexComponent_Normal, builder.MakeBuffer(_mesh.normals), count, 3,
                         VisDataType_Float);
  builder.SetIndices(_mesh.triangles);
  builder.SetAttribute(VisAttributeID_ElementKind, QORTypeSkin);
  builder.SetAttribute(VisAttributeID_ColorIndex, QORGraphicAttributeSet::RGBAColor);
  builder.SetAttribute(VisAttributeID_Red, Color[0]);
  builder.SetAttribute(VisAttributeID_Green, Color[1]);
  builder.SetAttribute(VisAttributeID_Blue, Color[2]);
  if (instanced) {
    std::vector<std::array<float, 4>> places;
    places.reserve(_cells.size());
    // Grid coordinates and not places: the matrix reaches the effect as a parameter of its own.
    for (const LatticeCell& cell : _cells) places.push_back({cell.x, cell.y, cell.z, 1});
    builder.SetInstances(places.size(), builder.MakeBuffer(places, VisRawBufferContent_Other));
  }
  QOR3DRep* const motif = builder.CreateRep(VisDrawType_Triangles);
  if (motif) SetLook(*motif, (instanced ? MakeInstancing(_matrix) : MakeRed()).get());
  return motif;
}

// Drawing.

void QOR3DUniformLatticeRep::DrawShading(QORRender& render, int inside) {
  int wholeInside = inside;
  // The base class gets a copy of the flag, which it may change for the calls that follow.
  if (!_motif || !OkToDraw(render, &wholeInside)) return;
  wholeInside |= QORHasClippingBox(render);  // which shows whole parts
  // Lines and furtive elements have no material, which would place the instances.
  const bool asWhole = render.IsACullingRender() && !render.IsAPickingRender() &&
                       render.ViewMode(QORViewFaces) && !render.GetFurtive();
  // Cell by cell if the lattice was made without instancing, and for picks, lines, furtive
  // elements and renders that don't cull.
  if (!_instancedMotif || !asWhole) return DrawCells(render, wholeInside);
  const QORShowMaterials shown(render);
  // Also where another material covers the lattice: the effect knows what its instances are.
  render.SetCurrentMaterial(_instancedMotif->GetGraphicMaterial());
  _instancedMotif->Draw(render, wholeInside);
}

// The render has the viewpoint in the frame of the lattice.
bool QOR3DUniformLatticeRep::IsEyeInside(const QORRender& render) const {
  const QOR3DViewpoint* const viewpoint = render.Get3DViewpoint();
  const QOR3DBoundingSphere& sphere = GetBoundingElement();
  // Measured against the bounding sphere, so an eye near a corner counts as inside before it
  // reaches a cell. Without a viewpoint the eye counts as outside.
  return viewpoint &&
         viewpoint->GetEyePosition().DistanceTo(QORMathPoint(sphere.GetCenter())) <= sphere.GetRadius();
}

// From outside the surface hides them.
bool QOR3DUniformLatticeRep::OkToDraw(const LatticeCell& cell, bool eyeInside) {
  constexpr int32_t HiddenDepth = 4;
  // Depths 0 to 3 pass, and so does an unknown depth, which is -1. A full cube of 9 * 9 * 9 cells
  // loses only its middle one, at depth 4.
  return eyeInside || cell.depth < HiddenDepth;
}

void QOR3DUniformLatticeRep::DrawCells(QORRender& render, int inside) {
  // Hosts know nothing of the motif.
  auto* const pick = render.IsAPickingRender() ? dynamic_cast<QORPickingRender*>(&render) : nullptr;
  // Set for the whole loop and taken back after it, so nothing in between may return early.
  if (pick) pick->SetPathsEndHere(true);
  // Frames show all instances: between thin motifs, or where a plane cuts, also the deepest.
  const bool isClick = pick && pick->IsClick(),
             showsAll = (isClick && _instancedMotif) || IsEyeInside(render);
  const QOR3DBoundingSphere& bounds = static_cast<const QOR3DRep&>(*_motif).GetBoundingElement();
  render.SetInside(inside);
  for (const LatticeCell& cell : _cells) {
    // A click on a lattice with instances tests all cells, since all of them are shown. Without
    // instances it follows the same rule as the drawing, so it can't hit a cell that was left out.
    if (!OkToDraw(cell, showsAll)) continue;
    const QORMathPoint place = GetPlace(cell);
    const QORMathPointf middle(place + QORMathVector(QORMathVectorf(bounds.GetCenter())));
    // Spares the matrix and the draw for motifs beside the click. If the lattice is known to lie
    // wholly inside, the test could not exclude one.
    if (isClick && !inside && pick->IsOutside3DViewport({middle, bounds.GetRadius()})) continue;
    QOR4x4Matrix placement;
    // Only a translation: the matrix has already gone into the place, and the motif keeps its own
    // orientation and size.
    placement.SetTranslation(place);
    QORRender* const target = render.PushMatrix(placement);
    // Nothing was pushed in this case, so nothing may be popped.
    if (!target) continue;
    if (!pick) target->PushReference();
    _motif->Draw(*target, inside);
    if (!pick) target->PopReference();
    render.PopMatrix(target);
  }
  if (pick) pick->SetPathsEndHere(false);
  render.SetInside(inside);
}

void QOR3DUniformLatticeRep::ListGeometry(QORRepGeometry& geometry) {
  // Reads the cells when it is called, so the lattice and its cells must still be there then.
  const auto place = [this](size_t cell, QOR4x4Matrix& matrix) {
    matrix.SetTranslation(GetPlace(_cells[cell]));
    return true;
  };
  std::vector<int> offsets(_mesh.triangles.begin(), _mesh.triangles.end());
  // Back from vertex numbers to float offsets, the reverse of what Mesh::Add does: vertex 5 begins
  // at float 15.
  for (int& offset : offsets) offset *= 3;
  // The primitive copies the arrays, as the offsets end with this method.
  QORHolder<QORGraphicPrimitive> motif(new QOR3DFaceGP(
      _mesh.vertices.data(), static_cast<int>(_mesh.vertices.size()), _mesh.normals.data(),
      static_cast<int>(_mesh.normals.size()), offsets.data(), static_cast<int>(offsets.size() / 3), nullptr,
      0, nullptr, nullptr, 0, nullptr, nullptr, 3, QORCopyArrays, nullptr, nullptr));
  QORGraphicAttributeSet look = GetRepGAS();
  look.SetColorRGBA(Color[0], Color[1], Color[2], 255);
  geometry.Add(std::move(motif), look, _cells.size(), place);
}

// Files.

unsigned QOR3DUniformLatticeRep::GetSizeInBytes(int mode) {
  const size_t arrays = _cells.size() * sizeof(LatticeCell) +
                        (_mesh.vertices.size() + _mesh.normals.size()) * sizeof(float) +
                        _mesh.triangles.size() * sizeof(uint32_t);
  return QORSizeInBytes(mode, sizeof(QOR3DUniformLatticeRep), arrays, 0,
                        [this](int m) { return QOR3DRep::GetSizeInBytes(m); });
}

void QOR3DUniformLatticeRep::Stream(QORStreamer& streamer, int) {
  if (streamer.GetCurrentVersion() >= SettingsVersion)
    QOR3DRep::Stream(streamer, 0);
  else if (QORHasStreamedSettings(*this))
    streamer.ReportLoss("Only files of newer versions hold lattices with their settings");
  // An empty lattice counts as instanced, so that writing it to an older version reports no loss.
  const bool isInstanced = !_motif || _instancedMotif;
  if (streamer.GetCurrentVersion() >= InstancingVersion)
    streamer.WriteBoolean(isInstanced);
  else if (!isInstanced)
    streamer.ReportLoss("Only files of newer versions hold lattices on which other materials show");
  const bool isSound = IsSound();
  if (!isSound) streamer.ReportLoss("A lattice with places that are no numbers is written without its cells");
  // Unsound data is replaced by empty arrays. The fields stay the same, so the file can still be
  // read in step.
  const std::vector<LatticeCell> none, &cells = isSound ? _cells : none;
  const Mesh noMesh, &mesh = isSound ? _mesh : noMesh;
  streamer.Charge(ChargeOfMotifs + cells.size() * CellInMemory);
  _matrix.Stream(streamer, 0);
  streamer.WriteUInt(static_cast<unsigned>(cells.size()));
  for (const LatticeCell& cell : cells) {
    for (const float coordinate : {cell.x, cell.y, cell.z}) streamer.WriteFloat(coordinate);
    streamer.WriteInt(cell.depth, 0);
  }
  WriteArray(streamer, mesh.vertices, &QORStreamer::WriteFloat);
  WriteArray(streamer, mesh.normals, &QORStreamer::WriteFloat);
  streamer.WriteUInt(static_cast<unsigned>(mesh.triangles.size()));
  // Laid out like the other arrays, a count and then the values, so ReadArray can read it. The
  // cast is there because WriteLong takes a signed number.
  for (const uint32_t index : mesh.triangles) streamer.WriteLong(static_cast<int>(index));
}

void QOR3DUniformLatticeRep::UnStream(QORStreamer& streamer) {
  if (streamer.GetCurrentVersion() >= SettingsVersion) QOR3DRep::UnStream(streamer);
  // Older files have no such field. The comparison comes first so that no byte is read from them,
  // and their lattices count as instanced.
  const bool isInstanced = streamer.GetCurrentVersion() < InstancingVersion || streamer.ReadBoolean() != 0;
  _matrix.UnStream(streamer);
  unsigned count;
  streamer.ReadUInt(count);
  // Both checks come before the memory is taken. The product is computed in 64 bits, so even the
  // greatest count can't overflow it.
  const bool fits =
      streamer.CheckCount(count, SmallestCell) && streamer.Charge(ChargeOfMotifs + count * CellInMemory);
  _cells.resize(fits ? count : 0);
  for (LatticeCell& cell : _cells) {
    for (float* const coordinate : {&cell.x, &cell.y, &cell.z}) streamer.ReadFloat(*coordinate);
    // The depth comes from the file, so ComputeDepths isn't needed here.
    streamer.ReadInt(cell.depth);
  }
  ReadArray(streamer, _mesh.vertices, &QORStreamer::ReadFloat);
  ReadArray(streamer, _mesh.normals, &QORStreamer::ReadFloat);
  ReadArray(streamer, _mesh.triangles, &QORStreamer::ReadULong);
  if (!IsSound()) {
    streamer.SetCorrupted();
    // Without cells CreateMotifRep returns null, so a broken mesh never reaches the primitives or
    // the loop over its vertices.
    _cells.clear();
  }
  CreateMotifs(isInstanced);
}

bool QOR3DUniformLatticeRep::IsSound() const {
  // Points and triangles must be complete, normals either absent or as many as the vertices, and
  // each index below the number of points: 12 floats allow 0 to 3. Infinite coordinates and those
  // that aren't numbers fail. Empty arrays pass, so an empty lattice is sound.
  const auto isFinite = [](float value) { return std::isfinite(value); };
  const size_t vertexFloats = _mesh.vertices.size(), normalFloats = _mesh.normals.size();
  return vertexFloats % 3 == 0 && (normalFloats == 0 || normalFloats == vertexFloats) &&
         _mesh.triangles.size() % 3 == 0 && std::ranges::all_of(_mesh.vertices, isFinite) &&
         std::ranges::all_of(_cells,
                             [&](const LatticeCell& cell) {
                               return isFinite(cell.x) && isFinite(cell.y) && isFinite(cell.z);
                             }) &&
         std::ranges::all_of(_mesh.triangles, [&](uint32_t index) { return index < vertexFloats / 3; });
}
