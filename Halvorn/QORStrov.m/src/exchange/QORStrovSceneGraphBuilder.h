#pragma once

#include <set>
#include <unordered_map>

#include "exchange/StrovMesh.h"

class QOR2DViewpoint;
class QOR3DBagRep;
class QOR3DFaceGP;
class QOR3DLightSourceRep;
class QOR3DRep;
class QOR3DViewpoint;
class QORGraphicPrimitive;
class QORSurfacicRep;
class QORRep;
class QORVisAmbiance;
class QORVisPostEffects;

// Makes reps, lights, viewpoints, materials and an ambiance from a document that was read. One serves one
// call; all that it hands out is the caller's. What it must leave out is printed when it ends.
class QOR_EXPORT QORStrovSceneGraphBuilder {
 public:
  // Of nodes within nodes.
  static constexpr int MaxDepth = 1000;

  explicit QORStrovSceneGraphBuilder(QORStrovTemplate& document);
  ~QORStrovSceneGraphBuilder();

  // What the document doesn't have is left alone. True when it has an ambiance.
  bool BuildScene(QOR3DBagRep*& root, QORVisAmbiance*& ambiance, QOR3DViewpoint*& viewpoint,
                  QORVisPostEffects*& effects);

  // Each appends. A light instance that is no rep gives null.
  bool Build3DViewpoints(std::vector<QOR3DViewpoint*>& viewpoints);
  bool Build2DViewpoints(std::vector<QOR2DViewpoint*>& viewpoints);
  bool BuildLights(std::vector<QOR3DLightSourceRep*>& lights);
  bool BuildMaterialApplications(std::vector<QORMaterialApplication*>& applications);
  bool BuildTextures(std::vector<IVisTexturePtr>& textures);

 private:
  struct BuiltNode {
    QOR3DRep* rep = nullptr;
    int height = 0;            // the levels of nodes in it
    uint32_t occurrences = 1;  // its own and those of nodes in it
    enum : uint8_t { Waiting, Begun, Done } state = Waiting;
    const QOR3DBagRep* lastParent = nullptr;  // that it was put into
  };

  // One that all reps with a geometry of its shape share.
  struct BuiltPrimitive {
    QORHolder<QORGraphicPrimitive> gp;
    size_t group;  // its number in the geometry
    int type;      // a geometric type of StrovWords.h
    bool isWholeGroup;
  };
  using BuiltGeometry = std::vector<BuiltPrimitive>;

  struct MeshReps;

  // Every rep that is made goes through here, so that nothing stays when memory runs out midway.
  template <class Rep>
  Rep* Keep(Rep* made);
  void DestroyAll();

  QOR3DBagRep* BuildRoot();
  // Null for one that is left out.
  BuiltNode* BuildNode(int index, int depth);
  void BuildGroup(const QORStrovNodeRecord& node, QOR3DBagRep& bag, int depth, BuiltNode& built);
  // The record of the mesh is the node, or all that is in it. Each node gets bodies of its own, which share
  // primitives.
  QOR3DRep* BuildMesh(const QORStrovNodeRecord& node, const QORStrovNodeRecord& record);
  // A node holds a material or a colour. What has both is a mesh with the material in a node with the colour.
  const QORStrovNodeRecord* FindMesh(const QORStrovNodeRecord& node) const;
  // One that is handed down from above wins over it.
  void ApplyMaterial(int index, QOR3DRep& rep) const;
  void ApplyLightMap(const QORStrovNodeRecord& node, QORSurfacicRep& rep);

  void AddGeometry(const StrovMesh& mesh, size_t place, int index, MeshReps& reps);
  void BuildGeometry(const StrovMesh& mesh, size_t place, const QORStrovGeometryRecord& geometry,
                     BuiltGeometry& built);
  QOR3DFaceGP* MakeFace(const StrovMesh& mesh, const QORStrovBounds* bounds) const;
  QORGraphicPrimitive* MakeLine(const float* positions);

  // The document's; null for a material that acts through graphic attributes.
  QORMaterialApplication* GetMaterialApplication(int index) const;
  void SetAttributesFromMaterial(QORGraphicAttributeSet& attributes, int index) const;

  // The scale is that of a document unit where the light goes: below the root it is 1.
  QOR3DLightSourceRep* CreateLightRep(const QORStrovLightInstanceRecord& instance, float scale) const;
  QOR3DViewpoint* Build3DViewpoint(int index) const;
  QOR2DViewpoint* Build2DViewpoint(int index) const;
  QORVisPostEffects* BuildPostEffects(int index);
  bool BuildAmbiance(QORVisAmbiance*& ambiance);
  void BuildBackground(const QORStrovAmbianceRecord& record, QORVisAmbiance& ambiance);
  void BuildGround(const QORStrovAmbianceRecord& record, QORVisAmbiance& ambiance);
  void BuildAmbianceLights(const QORStrovAmbianceRecord& record, QORVisAmbiance& ambiance);

  QORStrovTemplate& _document;
  float _unitScale = 1;  // millimetres
  StrovBudget _budget;
  std::vector<QORRep*> _made;
  std::vector<BuiltNode> _nodes;
  QOR3DBagRep* _surplus = nullptr;  // keeps what was left out after all, which other nodes may name
  std::unordered_map<std::string, StrovMesh> _meshes;
  std::unordered_map<std::string, BuiltGeometry> _geometries;  // by shape and place in a mesh
  std::vector<int> _offsets;                                   // of the primitive in hand
  std::set<std::string_view> _problems;
};
