#pragma once

#include <array>
#include <cmath>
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
  static constexpr float Radius = 0.55f;  // of a sphere around it

  AssemblyMesh(int around, int across, bool isShuffled) {
    constexpr int Rings = 4, Teeth = 12;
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
        const auto at = [&](int k, int l) { return (i + k) % around * across + (j + l) % across; };
        triangles.push_back({at(0, 0), at(1, 0), at(1, 1)});
        triangles.push_back({at(0, 0), at(1, 1), at(0, 1)});
      }
    }
    std::mt19937 random;
    for (size_t i = triangles.size(); isShuffled && i > 1; --i)
      std::swap(triangles[i - 1], triangles[random() % i]);
  }

  std::vector<float> points, normals;
  std::vector<std::array<int, 3>> triangles;  // vertex numbers
  std::array<std::vector<int>, 16> edges;
};

// What the parts have beside shaded faces.
struct AssemblyLook {
  bool hasEdges = false, hasMaterials = false;
  bool isPartlyClear = false;  // every tenth part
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
  static QOR4x4Matrix GetPlace(int level, int child) {
    const float step = std::ldexp(0.5f, level);
    const auto along = [&](int axis) { return child >> axis & 1 ? step : -step; };
    const auto angle = static_cast<float>(child + level);
    return {QORMathVectorf(along(0), along(1), along(2)), QORMathVectorf(0.3f, 0.5f, 0.8f) * angle,
            QORMathPointf()};
  }

  explicit AssemblyScene(int levels, const AssemblyLook& look = {}) {
    for (const AssemblyMesh& mesh : GetMeshes()) {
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
      QOR3DBagRep* const place = QOR3DBagRep::CreateRep();
      place->SetMatrix(GetPlace(level, child));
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
