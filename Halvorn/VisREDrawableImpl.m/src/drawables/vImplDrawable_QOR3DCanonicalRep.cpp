/*
 * Builds draw information from a shape's mesh: one vertex stream, shared by an index stream of
 * triangle strips and one of line strips. ComputeDrawInfoWithFactory fetches the mesh and feeds
 * both index lists to a ShapeBuild, which makes an assembly for each list that isn't empty. Finish
 * then lists these assemblies under view mode keys, so that switching the mode picks other draws
 * and needs no new geometry. Adding must be over before Finish, which looks at what was added.
 */
#include "drawables/vImplDrawable_QOR3DCanonicalRep.h"

#include <algorithm>
#include <ranges>
#include <utility>

#include "System/QORCheck.h"
#include "drawables/vAssemblyBuilder.h"
#include "graph/QORSupportTypes.h"
#include "shapes/QOR3DCanonicalRep.h"
#include "shapes/QOR3DCanonicalTopologyIterator.h"
#include "strategies/vAttributePools.h"
#include "strategies/vStreamWriters.h"

using QOR3DCanonical::Mesh;
using Stream = vIDrawInfoStream;
using enum vDrawableSemantic::Type;

namespace {

constexpr uint32_t Faces = QORViewFaces, Edges = QORViewEdges, Mono = QORViewMonochromeFaces,
                   Hidden = QORViewHiddenEdges;

// Shaded faces have edges in one colour, else they are the rep's.
constexpr struct {
  // Mask and value: the mode's bits under the first must equal the second. Faces with edges fits
  // the second row, which gives the default colour. With hidden edges added, that row still fits
  // and the fourth one joins it, so dashed lines come on top of the solid ones.
  ViewModeKey key;
  uint32_t changes;
  uint8_t flags;
} edgeLists[] = {
    {{Faces | Edges, Edges}, 0, 0},
    {{Faces | Edges | Mono, Faces | Edges}, DrawRecord::DefaultColor, 0},
    {{Edges | Mono, Edges | Mono}, 0, 0},
    {{Faces | Edges | Mono | Hidden, Faces | Edges | Hidden},
     DrawRecord::DefaultColor | DrawRecord::Dashed,
     DrawRecord::HiddenEdges},
    {{Faces | Edges | Mono | Hidden, Edges | Hidden}, DrawRecord::Dashed, DrawRecord::HiddenEdges},
    {{Edges | Mono | Hidden, Edges | Mono | Hidden}, DrawRecord::Dashed, DrawRecord::HiddenEdges},
};

// The restart index also follows the last strip, so lists can be appended without a special case.
// Strips 0 1 2 3 and 4 5 6 become 0 1 2 3 R 4 5 6 R, with R for the restart.
void AddStrip(std::vector<uint32_t>& strips, const int* indices, int count) {
  strips.insert(strips.end(), indices, indices + count);
  strips.push_back(vRestartIndex);
}

std::vector<uint32_t> GetFaces(const Mesh::Arrays& mesh) {
  std::vector<uint32_t> strips;
  strips.reserve(mesh.strips.size() + mesh.stripLengths.size());
  // The strips lie end to end in one array, and exchange yields the start of this one while moving
  // next to the following. Lengths 4 and 3 are read at offsets 0 and 4. The lengths must not add
  // up to more than the array holds.
  for (auto next = mesh.strips.data(); const int length : mesh.stripLengths)
    AddStrip(strips, std::exchange(next, next + length), length);
  return strips;
}

// One by one, as they are picked: the dashes of each begin anew.
std::vector<uint32_t> GetEdges(QOR3DCanonicalRep& rep) {
  const QOR3DCanonicalTopologyIterator shape(rep, VizPrimitiveCacheNone);
  std::vector<uint32_t> strips;
  int count = 0;
  // An edge that can't be fetched is left out and the rest are kept. The indices are copied before
  // the next call, and they must count the same vertices as the mesh, since both lists share its
  // vertex stream.
  for (const int* indices = nullptr; const int edge : std::views::iota(0, shape.GetNbEdges()))
    if (SUCCEEDED(shape.GetEdge(edge, count, indices))) AddStrip(strips, indices, count);
  return strips;
}

class ShapeBuild {
 public:
  ShapeBuild(const Mesh::Arrays& mesh, vIDrawable::BufferFactory& factory) : _assemblies(factory) {
    using enum Stream::AttributeRole;
    const auto vertices = vAssemblyBuilder::MakeRawBuffer(mesh.vertices, VisRawBufferContent_Vertices),
               normals = vAssemblyBuilder::MakeRawBuffer(mesh.normals, VisRawBufferContent_Vertices);
    Stream::VBDesc layout;
    layout.vertexCount = static_cast<uint32_t>(mesh.vertices.size() / 3);
    constexpr uint32_t stride = 3 * sizeof(float);
    layout.AddAttrib({ePosition, Stream::eFloat, 3, 0, stride, vertices.get()});
    if (!mesh.normals.empty()) layout.AddAttrib({eNormal, Stream::eFloat, 3, 0, stride, normals.get()});
    // A constructor can't return a failure, so it is kept as a null stream, on which the next Add
    // with indices returns false.
    _vertices = vertices ? _assemblies.AddRawVertexStream(layout, "pVertexStream") : nullptr;
  }

  // False when the factory refuses something.
  bool Add(vDrawableSemantic::Type semantic, vPrimitiveTopology topology,
           const std::vector<uint32_t>& indices) {
    // A shape without faces or without edges is no failure. No map is made for the missing kind,
    // and Finish relies on that.
    if (indices.empty()) return true;
    vIDrawInfoStream* const stream = _assemblies.AddRawIndexStream(
        vAssemblyBuilder::MakeRawBuffer(indices, VisRawBufferContent_Indices).get(), Stream::eUInt,
        static_cast<unsigned>(indices.size() * sizeof(uint32_t)), "pIndexStream");
    vIVertexAssembly* const assembly =
        _vertices && stream ? _assemblies.AddAssembly(_vertices, stream) : nullptr;
    if (!assembly) return false;
    if (semantic == kEdge) assembly->SetShaderOption(vShader_Unlit);
    GPIdxMap& map = _maps.emplace_back();
    map.m_GPId = semantic;
    // Each call has an index stream of its own, so the range starts at 0. The assembly's number is
    // the count less one, which is right only after AddAssembly.
    map.m_IdxMap = {{0, static_cast<uint32_t>(indices.size()), _assemblies.GetAssemblyCount() - 1, topology}};
    return true;
  }

  // Draws all that has this meaning, in the look that the rep has at the time.
  void List(vDrawableSemantic::Type semantic, ViewModeKey key, uint32_t changes, uint8_t flags) {
    for (const GPIdxMap& map : _maps) {
      DrawRecord draw{map.m_IdxMap[0], 0, static_cast<uint8_t>(semantic), flags};
      draw.SetAttribute(DrawRecord::NoPool, changes);
      if (map.m_GPId == semantic) _draws.AddDraw(key, std::span(&draw, 1));
    }
  }

  vDrawInformation* Finish() {
    for (const auto& [key, changes, flags] : edgeLists) List(kEdge, key, changes, flags);
    List(kTriangle, {Faces, Faces}, 0, 0);
    // Without edges the mode that shows only edges would be blank, so the faces stand in for them
    // there.
    if (std::ranges::none_of(_maps, [](const GPIdxMap& map) { return map.m_GPId == kEdge; }))
      List(kTriangle, {Faces | Edges, Edges}, 0, DrawRecord::AsEdges);
    return _assemblies.Finish(_maps, _pools, _draws);
  }

 private:
  vAssemblyBuilder _assemblies;
  vIDrawInfoStream* _vertices = nullptr;
  std::vector<GPIdxMap> _maps;
  vAttributePools _pools;
  vDrawDesc _draws;
};

}  // namespace

HRESULT vImplDrawable_QOR3DCanonicalRep::ComputeDrawInfoWithFactory(QORRep& rep, unsigned,
                                                                    vDrawInformation*& info,
                                                                    BufferFactory& factory, DrawInfoLifecycle,
                                                                    vDrawableData*) {
  info = nullptr;
  factory.AttachMemento(rep, nullptr);
  auto* const pCanonicalRep = dynamic_cast<QOR3DCanonicalRep*>(&rep);
  if (!QORCheckPointer(pCanonicalRep)) return E_FAIL;
  Mesh* opMesh = nullptr;
  if (!QORCheckTrue(SUCCEEDED(pCanonicalRep->GetMesh(opMesh))) || !QORCheckPointer(opMesh)) return E_FAIL;
  // Holds the mesh to the end of the method, because the arrays are only referred to and are read
  // until both index lists are made.
  const QORHolder<Mesh> held(opMesh);
  const Mesh::Arrays& mesh = opMesh->GetArrays();
  if (mesh.vertices.empty()) return S_FALSE;
  ShapeBuild build(mesh, factory);
  if (!build.Add(kTriangle, vTopology_TriangleStrips, GetFaces(mesh)) ||
      !build.Add(kEdge, vTopology_LineStrips, GetEdges(*pCanonicalRep)))
    return E_FAIL;
  return (info = build.Finish()) ? S_OK : E_FAIL;
}
