/*
 * Makes the scene of the assembly benchmark: meshes, either computed rings or parts read from a
 * glTF file, become shared reps, and a tree of bags places them 8^levels times. GetMeshes(),
 * GetPlace() and GetSize() are static and need no scene, so another renderer can build the same
 * tree from them. Each mesh has to lie around the origin within AssemblyMesh::Radius, because its
 * rep gets a bounding sphere of that size without a check. The constructor makes the parts before
 * the tree, whose leaves pick them by child number.
 */
#pragma once

#include <array>
#include <cmath>
#include <cstring>
#include <fstream>
#include <iterator>
#include <nlohmann/json.hpp>
#include <random>
#include <utility>
#include <vector>

#include "System/QORHolder.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR4x4Matrix.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialPrivateFactory.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"

// One face of a part: a toothed ring. Real files keep no useful order of triangles, and neither do half of
// the parts.
struct AssemblyMesh {
  // Computed rings reach 0.36 + 0.14 + 0.02 = 0.52 from the centre; parts from a file are scaled
  // to this radius.
  static constexpr float Radius = 0.55f;  // of a sphere around it

  AssemblyMesh() = default;
  // Vertex i * across + j lies at step i around the ring and step j around its tube. That gives
  // around * across vertices and twice as many triangles: 25 and 10 make 250 and 500.
  AssemblyMesh(int around, int across, bool isShuffled) {
    constexpr int Rings = 4, Teeth = 12;
    // Edges run through existing vertices. Four go round the ring, for across = 10 at j = 0, 2, 5
    // and 7, and twelve round the tube. The remainder repeats the first vertex at the end, which
    // closes each loop.
    for (int ring = 0; ring < Rings; ++ring)
      for (int i = 0; i <= around; ++i) edges[ring].push_back(i % around * across + ring * across / Rings);
    for (int tooth = 0; tooth < Teeth; ++tooth)
      for (int j = 0; j <= across; ++j)
        edges[Rings + tooth].push_back(tooth * around / Teeth * across + j % across);
    for (int i = 0; i < around; ++i) {
      for (int j = 0; j < across; ++j) {
        const double a = 2 * M_PI * i / around, b = 2 * M_PI * j / across;
        const double out = 0.36 + (0.14 + 0.02 * std::cos(12 * a)) * std::cos(b);
        for (const double value : {out * std::cos(a), out * std::sin(a), 0.14 * std::sin(b)})
          points.push_back(static_cast<float>(value));
        for (const double value : {std::cos(b) * std::cos(a), std::cos(b) * std::sin(a), std::sin(b)})
          normals.push_back(static_cast<float>(value));
        // Wraps in both directions, so that the last row joins the first: of 25 by 10, at(1, 1)
        // for i = 24 and j = 9 is vertex 0.
        const auto at = [&](int k, int l) { return (i + k) % around * across + (j + l) % across; };
        triangles.push_back({at(0, 0), at(1, 0), at(1, 1)});
        triangles.push_back({at(0, 0), at(1, 1), at(0, 1)});
      }
    }
    // With its default seed and a plain remainder this gives the same order in every run and with
    // every standard library, which std::shuffle would not promise.
    std::mt19937 random;
    for (size_t i = triangles.size(); isShuffled && i > 1; --i)
      std::swap(triangles[i - 1], triangles[random() % i]);
  }

  std::vector<float> points, normals;
  std::vector<std::array<int, 3>> triangles;  // vertex numbers
  std::array<std::vector<int>, 16> edges;
};

// Eight parts of an engine as a CAD system wrote them, of 96 to 11,000 triangles. There are none without the
// test models that scripts/setup.sh installs.
inline std::vector<AssemblyMesh> ReadEngineParts() {
  std::ifstream file("/usr/share/assimp/models/glTF2/2CylinderEngine-glTF-Binary/2CylinderEngine.glb",
                     std::ios::binary);
  const std::vector<char> bytes{std::istreambuf_iterator(file), {}};
  // Behind both headers, of the file and of its text.
  constexpr size_t TextStart = 20, ChunkHeader = 8;
  // A file that can't be opened gives no bytes and ends here, too.
  if (bytes.size() < TextStart) return {};
  uint32_t textLength;
  std::memcpy(&textLength, &bytes[TextStart - ChunkHeader], sizeof textLength);
  const char* const text = &bytes[TextStart];
  const auto json = nlohmann::json::parse(text, text + textLength);
  // Copies the items as they stand: values must have the component type of the file, and the items
  // must follow each other without gaps. The binary chunk starts behind the text and a header of
  // its own; an absent offset means zero.
  const auto read = [&](const nlohmann::json& number, auto& values, size_t perItem) {
    const auto& accessor = json["accessors"][number.get<size_t>()];
    const auto& view = json["bufferViews"][accessor["bufferView"].get<size_t>()];
    values.resize(perItem * accessor["count"].get<size_t>());
    std::memcpy(
        values.data(),
        text + textLength + ChunkHeader + view.value("byteOffset", 0) + accessor.value("byteOffset", 0),
        values.size() * sizeof values[0]);
  };
  std::vector<AssemblyMesh> meshes;
  for (size_t part = 0; part < json["meshes"].size(); part += 4) {
    AssemblyMesh& mesh = meshes.emplace_back();
    const auto& primitive = json["meshes"][part]["primitives"][0];
    read(primitive["attributes"]["POSITION"], mesh.points, 3);
    read(primitive["attributes"]["NORMAL"], mesh.normals, 3);
    std::vector<uint16_t> corners;
    read(primitive["indices"], corners, 1);
    for (size_t i = 0; i < corners.size(); i += 3)
      mesh.triangles.push_back({corners[i], corners[i + 1], corners[i + 2]});
    const auto& bounds = json["accessors"][primitive["attributes"]["POSITION"].get<size_t>()];
    const QORMathPointf low(bounds["min"][0], bounds["min"][1], bounds["min"][2]),
        high(bounds["max"][0], bounds["max"][1], bounds["max"][2]);
    // Brings the diagonal of the box to 1.1 and its middle to the origin. A box from (0, 0, 0) to
    // (3, 4, 0) gets the scale 0.22, and its far corner ends at (0.33, 0.44, 0), 0.55 away. One
    // scale for all axes keeps the normals valid.
    const float scale = 2 * AssemblyMesh::Radius / (high - low).Norm();
    for (size_t i = 0; i < mesh.points.size(); ++i) {
      const int axis = static_cast<int>(i % 3);
      mesh.points[i] = (mesh.points[i] - (low[axis] + high[axis]) / 2) * scale;
    }
  }
  return meshes;
}

// What the parts have beside shaded faces.
struct AssemblyLook {
  bool hasEdges = false, hasMaterials = false;
  bool isPartlyClear = false;  // every tenth part
  // The tree ignores this; whoever shows it has to do the cutting.
  bool isCut = false;
};

// A tree with eight children at each level, each turned and moved by a matrix of its own. The leaves share
// eight parts.
class AssemblyScene {
 public:
  static constexpr int Children = 8;

  static const std::vector<AssemblyMesh>& GetMeshes() {
    static const auto& meshes =
        *new std::vector<AssemblyMesh>{{25, 10, false},  {50, 20, true},  {100, 25, false}, {100, 40, true},
                                       {120, 50, false}, {160, 50, true}, {230, 50, false}, {270, 50, true}};
    return meshes;
  }
  // Half the side of a cube that holds it.
  static float GetSize(int levels) { return std::ldexp(1.0f, levels); }
  // The bits of child choose the side on each axis: 5 is 101 in binary, which gives +x, -y and +z.
  static QOR4x4Matrix GetPlace(int level, int child) {
    // Steps double with the level. Even if those of three levels, 0.5, 1 and 2, all pointed the
    // same way, a part would end 3.5 * sqrt(3) + 0.55 = 6.6 from the centre, within GetSize(3) =
    // 8.
    const float step = std::ldexp(0.5f, level);
    const auto along = [&](int axis) { return child >> axis & 1 ? step : -step; };
    const auto angle = static_cast<float>(child + level);
    return {QORMathVectorf(along(0), along(1), along(2)), QORMathVectorf(0.3f, 0.5f, 0.8f) * angle,
            QORMathPointf()};
  }

  explicit AssemblyScene(int levels, const AssemblyLook& look = {},
                         const std::vector<AssemblyMesh>& meshes = GetMeshes()) {
    for (const AssemblyMesh& mesh : meshes) {
      _parts.push_back(MakePart(mesh, look, false));
      if (look.isPartlyClear) _clearParts.push_back(MakePart(mesh, look, true));
    }
    root = QOR3DBagRep::CreateRep();
    AddChildren(*root, levels - 1);
  }

  QOR3DBagRep* root;

 private:
  static QORMaterialApplication MakeMaterial(bool isClear) {
    const VisMaterialPrivateFactory factory;
    const QORHolder<VisMaterial> material(factory.CreateMaterial(factory.GetKVPBRModel_Latest()));
    constexpr float Color[] = {0.45f, 0.65f, 0.85f};
    material->SetParameterValuesf(material->GetParameterIndex("albedo"), Color, 3);
    material->SetParameterValue1f(material->GetParameterIndex("roughness"), 0.4f);
    material->SetParameterValue1f(material->GetParameterIndex("transparency"), isClear ? 0.7f : 0);
    const QORHolder<QORGraphicMaterial> wrapper(factory.CreateGraphicMaterialWrapper(material.get()));
    return {wrapper.get(), 1, 1};
  }

  static QOR3DRep* MakePart(const AssemblyMesh& mesh, const AssemblyLook& look, bool isClear) {
    // Offsets count floats, not vertices: vertex 7 is 21.
    std::vector<int> offsets;
    for (const auto& triangle : mesh.triangles)
      for (const int vertex : triangle) offsets.push_back(3 * vertex);
    const int floats = static_cast<int>(mesh.points.size());
    auto* const face =
        new QOR3DFaceGP(mesh.points.data(), floats, mesh.normals.data(), floats, offsets.data(),
                        static_cast<int>(mesh.triangles.size()), nullptr, 0, nullptr, nullptr, 0, nullptr,
                        nullptr, 0, QORCopyArrays, nullptr, nullptr);
    auto faceLook = QORGraphicAttributeSet::FromRGBA(isClear ? 0x88AACC60 : 0x8899AAFF, QORTypeVolume);
    faceLook.SetTransparentMode(isClear);
    QOR3DCustomRep* const part = QOR3DCustomRep::CreateRep(face, faceLook);
    // Edges name vertices of the face by the same kind of offset and so bring no points of their
    // own.
    for (const std::vector<int>& edge : mesh.edges) {
      if (!look.hasEdges) break;
      std::vector<int> places;
      for (const int vertex : edge) places.push_back(3 * vertex);
      part->AddGP(new QOR3DEdgeGP(face, nullptr, places.data(), static_cast<int>(places.size())),
                  QORGraphicAttributeSet::FromRGBA(0x000000FF, QORTypeEdge));
    }
    if (look.hasMaterials) part->AddMaterialApplication(MakeMaterial(isClear));
    part->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), AssemblyMesh::Radius));
    return part;
  }

  void AddChildren(QOR3DBagRep& bag, int level) {
    for (int child = 0; child < Children; ++child) {
      // The matrix needs a bag of its own, since the part below is shared by many places.
      QOR3DBagRep* const place = QOR3DBagRep::CreateRep();
      place->SetMatrix(GetPlace(level, child));
      // The count goes up first in the condition, so it includes each leaf, clear or not. Leaf 10
      // is child 1 and takes clear part 1; of 512 leaves 51 are clear.
      if (level == 0)
        place->AddChild(*(++_leafCount % 10 == 0 && !_clearParts.empty() ? _clearParts : _parts)[child]);
      else
        AddChildren(*place, level - 1);
      bag.AddChild(*place);
    }
  }

  std::vector<QOR3DRep*> _parts, _clearParts;
  int _leafCount = 0;
};
