#include "exchange/StrovSceneWriter.h"

#include <cstdio>
#include <unordered_set>

#include "ambiance/QORVisAmbiance.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "exchange/QORStrovSceneGraphBuilder.h"
#include "exchange/StrovGeometryWriter.h"
#include "format/QORQMVRep.h"
#include "geometry/QORPlace.h"
#include "graph/QORBagNesting.h"
#include "graph/QORImposedLook.h"
#include "graph/QORSceneWalk.h"
#include "materials/QORMaterialsByLook.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialMapping.h"
#include "mesh/QORBodyLook.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QOR3DLightSourceRep.h"
#include "reps/QORMapOnce.h"
#include "scenegraph/QORVisActor.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "surfacic/QORSurfacicRep.h"

using namespace strov;

namespace {

constexpr const char* DecalsAreLost = "Decals are left out";

// What the reps above hand down.
struct Inherited {
  auto Tie() const {
    return std::tuple(imposed.attributes.GetFirstWord(), imposed.attributes.GetSecondWord(), imposed.kinds,
                      material, lightMap, batch);
  }

  QORImposedLook imposed;
  const VisMaterialApplication* material = nullptr;  // of equal ones always the same
  const VisMaterialApplication* lightMap = nullptr;
  bool batch = true;
  int depth = 0;
};

bool IsTwoSided(const QORGraphicAttributeSet& attributes) {
  return attributes.GetType() == QORTypeSkin;
}

// What all above make of the look of a drawing group. Some of it may have been merged already.
QORGraphicAttributeSet GetShownLook(const StrovGeometry& geometry, size_t group, QORImposedLook imposed) {
  const StrovLook& look = geometry.looks[group];
  const QORStrovDrawingGroupRecord& record = geometry.record.m_DrawingGroups[group];
  if (look.isOfAssembly) imposed.Add(look.gas, QORInheritASMColor);
  QORGraphicAttributeSet own = look.gas;
  // Renders take the colour of a sharp edge for a true one.
  if (record.m_GeometricType == SharpEdge && !look.isImposed) own.SetColor(QORGraphicAttributeSet::RGBAColor);
  // Clear lines are drawn among the clear faces, and have their colour.
  QORGraphicAttributeSet shown = imposed.Apply(own, record.m_Mode == Lines && !own.GetTransparentMode());
  // What is clear in a colour of the table may have no alpha of its own, and gets the usual one, whatever
  // colour is imposed on it.
  if (own.GetColor() != QORGraphicAttributeSet::RGBAColor && shown.GetTransparentMode())
    shown.SetTransparentMode(1);
  return shown;
}

// What a mesh hands down to its drawing groups, if anything.
using HandedColor = std::optional<QORGraphicAttributeSet>;

// Which colour each drawing group of a piece wants from its mesh. Renders halve the colour of a sharp edge,
// and draw black outlines, unless a rep hands its colour down.
class HandedColors {
 public:
  HandedColors(const StrovPiece& piece, const Inherited& inherited) : _inherited(inherited) {
    std::vector<HandedColor> all;
    const auto add = [](std::vector<HandedColor>& colors, const HandedColor& color) {
      if (std::ranges::find(colors, color) == colors.end()) colors.push_back(color);
    };
    const auto forEach = [&](auto action) {
      for (const StrovGeometry& geometry : piece.geometries)
        for (size_t group = 0; group < geometry.looks.size(); ++group) action(geometry, group);
    };
    forEach([&](const auto& geometry, size_t group) {
      add(meshes, Get(geometry, group));
      if (all.size() < 2) add(all, ColorOf(geometry, group));
    });
    if (all.size() != 1 || meshes.size() != 2) return;
    _isForAll = true;
    meshes = all;
  }

  HandedColor Get(const StrovGeometry& geometry, size_t group) const {
    const bool isSharpEdge = geometry.record.m_DrawingGroups[group].m_GeometricType == SharpEdge,
               isImposed =
                   geometry.looks[group].isImposed || _inherited.imposed.kinds & QORImposedLook::Colors;
    if (!_isForAll && !(isImposed && (isSharpEdge || !_inherited.material))) return {};
    const HandedColor color = ColorOf(geometry, group);
    return _isForAll || !QORBodyLook::InheritsColor(*color) ? color : HandedColor();
  }

  std::vector<HandedColor> meshes;  // one for each colour

 private:
  HandedColor ColorOf(const StrovGeometry& geometry, size_t group) const {
    QORImposedLook handed;
    handed.Add(GetShownLook(geometry, group, _inherited.imposed), QORInheritColor | QORInheritAlpha);
    return handed.Apply({});
  }

  const Inherited& _inherited;
  bool _isForAll = false;  // one mesh will do
};

bool HasLook(std::span<const StrovPiece> pieces, auto isSuch) {
  return std::ranges::any_of(pieces, [&](const StrovPiece& piece) {
    return std::ranges::any_of(piece.geometries, [&](const StrovGeometry& geometry) {
      return std::ranges::any_of(geometry.looks, isSuch);
    });
  });
}

// A bag has the type of one of its parts, and other reps needn't have that of their faces.
bool IsTwoSided(const QOR3DRep& rep, std::span<const StrovPiece> pieces) {
  return IsTwoSided(rep.GetRepGAS()) ||
         HasLook(pieces, [](const StrovLook& look) { return IsTwoSided(look.gas); });
}

void SetSphere(const QOR3DBoundingSphere& sphere, QORStrovNodeRecord& node) {
  if (sphere.IsEmpty() || sphere.IsInfinite() || sphere.IsContain()) return;
  node.m_Center = {sphere.GetCenter().x, sphere.GetCenter().y, sphere.GetCenter().z};
  node.m_Radius = sphere.GetRadius();
  QORMathPoint min, max;
  sphere.GetBox(min, max);
  for (int axis = 0; axis < 3; ++axis) {
    node.m_BoxMin[axis] = static_cast<float>(min[axis]);
    node.m_BoxMax[axis] = static_cast<float>(max[axis]);
  }
}

void SetMatrix(const QOR4x4Matrix& matrix, QORStrovNodeRecord& node) {
  matrix.GetMatrix(node.m_Matrix.data());
  node.m_IsIdentity = matrix.IsIdentity();
}

QORUnicodeString GetLightMapSet(const VisMaterialApplication& lightMap) {
  const QORUnicodeString& name =
      lightMap.GetMapping(lightMap.GetMappingOnUVSlot(VisMaterialEnum::eUVSlot_Lightmap)).m_TCName;
  return name.IsNull() ? QORUnicodeString(QORVisTextureCoordinateSet::s_DefaultTCSet) : name;
}

// The sphere doesn't tell: many reps have geometry and no sphere yet.
bool IsEmptyBody(QOR3DRep& rep) {
  return QORSysDynamicCast<QORSurfacicRep>(&rep) && !rep.GetGeomElement(0);
}

class SceneWriter {
 public:
  explicit SceneWriter(SerializerCtx& context)
      : _context(context), _document(context.m_StrovTemplate), _geometry(context) {}

  // Answers its node, or -1.
  int ExportRep(QORRep& rep, const Inherited& inherited);
  // One for each path. False when there is none below this rep.
  bool ExportLights(QORRep& rep, const QOR4x4Matrix& placement);
  // One line for each class of the leaves that gave no geometry.
  void PrintProblems() const;

 private:
  using RepsByClass = std::map<std::string, std::unordered_set<const QORRep*>>;

  int ExportNode(QOR3DRep& rep, Inherited inherited);
  void Inherit(QOR3DRep& rep, Inherited& inherited);
  const VisMaterialApplication* FindLightMap(const QORVisActor& actor);
  void ExportPieces(QOR3DRep& rep, std::span<StrovPiece> pieces, const Inherited& inherited,
                    QORStrovNodeRecord& node);
  bool HasLightMapPlaces(const StrovPiece& piece) const;
  int WriteMaterial(const VisMaterialApplication& material, bool twoSided, const Inherited& inherited);
  int ExportGeometry(StrovGeometry& geometry, const Inherited& inherited, bool byFace, auto isIn);

  SerializerCtx& _context;
  QORStrovTemplate& _document;
  StrovGeometryWriter _geometry;
  // Only reps with several parents, and those below them, can be met again.
  int _sharedAbove = 0;
  std::map<std::pair<const QORRep*, decltype(Inherited().Tie())>, int> _nodes;
  std::map<std::tuple<const QORRep*, bool, std::string, std::string>, std::vector<StrovPiece>> _pieces;
  QORMaterialsByLook _materials;
  std::vector<QORHolder<VisMaterialApplication>> _ofActors;
  std::unordered_map<const VisMaterialApplication*, int> _lightMaps;
  std::unordered_set<const QORRep*> _withoutLights;
  RepsByClass _leftOut, _cut;
  bool _isTooDeep = false;
};

int SceneWriter::ExportRep(QORRep& rep, const Inherited& inherited) {
  if (rep.GetRepGAS().Has(QORGraphicAttributeSet::Hidden) || !rep.IsA3DRep() ||
      QORSysDynamicCast<QOR3DLightSourceRep>(&rep))
    return -1;
  if (rep.GetNbParents() < 2) return ExportNode(static_cast<QOR3DRep&>(rep), inherited);
  const auto [place, isNew] = _nodes.try_emplace({&rep, inherited.Tie()});
  if (isNew) {
    ++_sharedAbove;
    place->second = ExportNode(static_cast<QOR3DRep&>(rep), inherited);
    --_sharedAbove;
  }
  return place->second;
}

void SceneWriter::Inherit(QOR3DRep& rep, Inherited& inherited) {
  constexpr int Stored = QORImposedLook::Colors | QORInheritAlpha | QORInheritThickness;
  inherited.imposed.Add(rep.GetRepGAS(), rep.GetInheritanceMode() & Stored);
  if (const auto* const bag = QORSysDynamicCast<QOR3DFilterBagRep>(&rep); bag && !bag->GetFilters().empty())
    _context.TellLoss("Filters are left out: parts come as they are without them");
  const list<QORMaterialApplication>& applications = rep.GetListOfMaterialApplication();
  for (const QORMaterialApplication* const application : applications)
    if (application->GetVisuImpl()->GetDecalProjector()) _context.TellLoss(DecalsAreLost);
  const VisMaterialApplication* lit = VisMaterialApplication::FindLightMap(applications);
  if (const auto* const actor = QORSysDynamicCast<QORVisActor>(&rep)) lit = FindLightMap(*actor);
  if (lit) inherited.lightMap = lit;  // whatever the layers of those above
  const VisMaterialApplication* const own = VisMaterialApplication::ChooseForRep(applications);
  if (!own) return;
  if (const VisMaterialApplication* const shown = _context.CombineMaterials(own, inherited.material))
    inherited.material = &_materials.Unify(*shown);
}

// Its material says how the map is shown.
const VisMaterialApplication* SceneWriter::FindLightMap(const QORVisActor& actor) {
  const QORMaterialApplication* const material = actor.GetProperties().GetMaterialOverride();
  const IVisTexturePtr map = actor.GetMap(QORVisActor::eLightMap);
  if (!material || !map) return nullptr;
  VisMaterialApplication* const lit =
      _ofActors.emplace_back(new VisMaterialApplication(*material->GetVisuImpl())).get();
  lit->SendNothing();
  lit->SetLightMapTexture(map);
  return lit;
}

int SceneWriter::ExportNode(QOR3DRep& rep, Inherited inherited) {
  const QORBagNesting nesting;
  if (nesting.IsTooDeep()) return -1;
  _isTooDeep |= inherited.depth++ == QORStrovSceneGraphBuilder::MaxDepth;
  if (auto* const file = QORSysDynamicCast<QORQMVRep>(&rep)) {
    file->SafeGetChildren();
    if (file->IsLink() && (*file->GetUrl() || file->GetILockBytes2()))
      _context.TellLoss("Linked files that can't be read, or that the host hasn't named, are left out");
  }
  QORMapBeforeReading(rep);
  Inherit(rep, inherited);
  QORStrovNodeRecord node;
  SetSphere(rep.GetBoundingElement(), node);
  const auto* bag = QORSysDynamicCast<QOR3DBagRep>(&rep);
  if (const QOR4x4Matrix* const placement = rep.GetPlacement()) {
    if (!QORIsPlacement(*placement)) {
      _leftOut[rep.GetMetaObject()->GetMetaName()].insert(&rep);
      return -1;
    }
    SetMatrix(*placement, node);
  }

  const VisMaterialApplication* const lit = inherited.lightMap;
  const bool isLit = lit && lit->GetLightMapMode() == VisMaterialEnum::eLightMapModeOn;
  if (lit && !isLit) _context.TellLoss("Light maps that are off are left out");
  const QORUnicodeString lightMapSet = isLit ? GetLightMapSet(*lit) : QORUnicodeString(),
                         ownSet = SerializerCtx::FindOwnSet(inherited.material, lightMapSet);
  // What is merged has moved, and would get another part of a projected texture.
  const bool isProjected = inherited.material && inherited.material->IsProjected();
  inherited.batch = inherited.batch && !isProjected;
  const bool isOpened = bag && isProjected;  // also where it was written as a whole in another place
  // A batch has the texture coordinates that its parts had when it was made, perhaps before any frame, and
  // parts with an operator of their own are merged only once they are mapped.
  if (bag && !isOpened && QORMappingOperator::IsInUse() && vImplDrawableUtils::GetComposite(rep))
    QORVisitEachRepOnce(&rep, [](QORRep& part) { return QORMapBeforeReading(part), true; });
  std::vector<StrovPiece> once;
  auto& pieces = _sharedAbove && !isOpened
                     ? _pieces[{&rep, inherited.batch, lightMapSet.ConvertToChar(), ownSet.ConvertToChar()}]
                     : once;
  if (pieces.empty() && !isOpened) {
    bool isWhole = true;
    pieces = _geometry.Write(rep, inherited.batch, lightMapSet, inherited.material, isWhole);
    if (!isWhole && !pieces.empty()) _cut[rep.GetMetaObject()->GetMetaName()].insert(&rep);
  }
  if (!pieces.empty()) {
    if (!isLit) inherited.lightMap = nullptr;
    ExportPieces(rep, pieces, inherited, node);
  } else if (list<QORRep>* children = rep.GetChildren()) {
    for (int i = 0; QORRep* child = (*children)[i]; ++i)
      if (const int index = ExportRep(*child, inherited); index >= 0) node.m_Entries.push_back(index);
    SetSphere(rep.GetBoundingElement(), node);  // with the content of files that were read for it
    // Such as the bag of a light, which readers make anew.
    if (node.m_Entries.empty() && children->Size() > 0) return -1;
  } else if (!IsEmptyBody(rep)) {
    _leftOut[rep.GetMetaObject()->GetMetaName()].insert(&rep);
  }
  return _document.AddNode(std::move(node));
}

void SceneWriter::ExportPieces(QOR3DRep& rep, std::span<StrovPiece> pieces, const Inherited& inherited,
                               QORStrovNodeRecord& node) {
  // The groups that lack one then get the inherited material each. On the mesh it would win over the others
  // as soon as somebody merges what was read.
  const bool byFace = HasLook(pieces, &StrovLook::GetMaterial);
  int lightMap = -1;
  if (inherited.lightMap) {
    const auto [place, isNew] = _lightMaps.try_emplace(inherited.lightMap);
    if (isNew) place->second = _context.WriteLightMap(inherited.lightMap->GetLightMapTexture());
    lightMap = place->second;
  }
  const int material = !byFace && inherited.material
                           ? WriteMaterial(*inherited.material, IsTwoSided(rep, pieces), inherited)
                           : -1;
  std::vector<QORStrovNodeRecord> meshes;
  for (StrovPiece& piece : pieces) {
    const HandedColors colors(piece, inherited);
    for (const HandedColor& color : colors.meshes) {
      QORStrovNodeRecord mesh;
      mesh.m_IsMesh = true;
      for (StrovGeometry& geometry : piece.geometries) {
        const auto isIn = [&](size_t group) { return colors.Get(geometry, group) == color; };
        if (const int index = ExportGeometry(geometry, inherited, byFace, isIn); index >= 0)
          mesh.m_Entries.push_back(index);
      }
      if (lightMap >= 0 && HasLightMapPlaces(piece)) mesh.m_Lightmaps.assign(mesh.m_Entries.size(), lightMap);
      const int handed = color ? _context.WriteAttributeMaterial(*color, HandedDown) : -1;
      mesh.m_Material = handed < 0 || material >= 0 ? material : handed;
      if (handed >= 0 && material >= 0) {
        // A node holds one of both; readers make one rep of these two.
        QORStrovNodeRecord colored;
        colored.m_Entries = {_document.AddNode(std::move(mesh))};
        colored.m_Material = handed;
        mesh = std::move(colored);
      }
      if (!piece.instances.empty()) {
        const int shared = _document.AddNode(std::move(mesh));
        for (const QOR4x4Matrix& place : piece.instances) {
          QORStrovNodeRecord instance;
          instance.m_Entries = {shared};
          SetMatrix(place * piece.matrix, instance);
          node.m_Entries.push_back(_document.AddNode(std::move(instance)));
        }
        continue;
      }
      SetSphere(piece.sphere, mesh);
      if (!piece.matrix.IsIdentity()) SetMatrix(piece.matrix, mesh);
      meshes.push_back(std::move(mesh));
    }
  }
  if (meshes.size() == 1 && meshes[0].m_IsIdentity && node.m_Entries.empty() && !rep.GetChildren()) {
    static_cast<QORStrovBounds&>(meshes[0]) = node;
    node = std::move(meshes[0]);
    return;
  }
  for (QORStrovNodeRecord& mesh : meshes) node.m_Entries.push_back(_document.AddNode(std::move(mesh)));
}

// Readers lay a light map by the first set of texture coordinates where a mesh has no second one.
bool SceneWriter::HasLightMapPlaces(const StrovPiece& piece) const {
  int sets = 0;
  for (const StrovGeometry& geometry : piece.geometries)
    for (const int buffer : geometry.record.m_VertexBuffers) sets |= _document.BufferAt(buffer)->m_Format;
  return !(sets & GetFlag(eUV0)) || sets & GetFlag(eUV1);
}

// Beside a light map, which has the second set of texture coordinates, its own one is the first.
int SceneWriter::WriteMaterial(const VisMaterialApplication& material, bool twoSided,
                               const Inherited& inherited) {
  if (!inherited.lightMap ||
      SerializerCtx::FindOwnSet(&material, GetLightMapSet(*inherited.lightMap)).IsNull())
    return _context.WriteMaterialApplication(&material, twoSided);
  return _context.WriteMaterialApplication(
      SerializerCtx::CopyWithSet(material, QORVisTextureCoordinateSet::s_DefaultTCSet).get(), twoSided);
}

// Of the drawing groups that are in the mesh, which may hand them its colour; -1 without any.
int SceneWriter::ExportGeometry(StrovGeometry& geometry, const Inherited& inherited, bool byFace, auto isIn) {
  constexpr int LeftOut = -2;
  std::vector<int> materials;
  for (size_t i = 0; i < geometry.looks.size(); ++i) {
    if (!isIn(i)) {
      materials.insert(materials.end(), 2, LeftOut);
      continue;
    }
    const StrovLook& look = geometry.looks[i];
    if (!look.decals.empty()) _context.TellLoss(DecalsAreLost);
    const VisMaterialApplication* const above = byFace ? inherited.material : nullptr;
    const VisMaterialApplication* const material = look.ChooseMaterial(_context, above);
    const int mode = geometry.record.m_DrawingGroups[i].m_Mode;
    QORGraphicAttributeSet shown = GetShownLook(geometry, i, inherited.imposed);
    // A line that is clear by itself, and not only by what is above it, is drawn among the clear faces.
    if (mode == Lines) shown.SetTransparentMode(look.gas.GetTransparentMode());
    materials.push_back(_context.WriteAttributeMaterial(shown, mode));
    materials.push_back(material ? WriteMaterial(*material, IsTwoSided(look.gas), inherited) : -1);
  }
  const auto [place, isNew] = geometry.written.try_emplace(std::move(materials));
  if (!isNew) return place->second;
  QORStrovGeometryRecord record = geometry.record;
  record.m_DrawingGroups.clear();
  auto next = place->first.begin();
  for (QORStrovDrawingGroupRecord group : geometry.record.m_DrawingGroups) {
    group.m_GraphicAttributes = *next++, group.m_Material = *next++;
    if (group.m_Material != LeftOut) record.m_DrawingGroups.push_back(group);
  }
  return place->second = record.m_DrawingGroups.empty() ? -1 : _document.AddGeometry(std::move(record));
}

bool SceneWriter::ExportLights(QORRep& rep, const QOR4x4Matrix& placement) {
  if (rep.GetRepGAS().Has(QORGraphicAttributeSet::Hidden)) return false;
  list<QORRep>* children = rep.GetChildren();
  if (!children) {
    const auto* const light = QORSysDynamicCast<QOR3DLightSourceRep>(&rep);
    if (!light || light->IsActive()) return _context.WriteLight(&rep, placement);
    return _context.TellLoss("Lights that are off are left out"), false;
  }
  const QORBagNesting nesting;
  if (nesting.IsTooDeep() || _withoutLights.contains(&rep)) return false;
  const QOR4x4Matrix inside = rep.GetPlacement() ? *rep.GetPlacement() * placement : placement;
  bool found = false;
  for (int i = 0; QORRep* child = (*children)[i]; ++i) found |= ExportLights(*child, inside);
  if (!found && rep.GetNbParents() > 1) _withoutLights.insert(&rep);
  return found;
}

void SceneWriter::PrintProblems() const {
  const auto print = [](const char* problem, const RepsByClass& all) {
    for (const auto& [name, reps] : all)
      std::printf("%s: %zu of class %s\n", problem, reps.size(), name.c_str());
  };
  print("Reps whose geometry can't be exported are left out", _leftOut);
  print("Reps lose what is neither a face nor a line", _cut);
  if (_isTooDeep)
    std::printf("Readers leave out what lies within more than %d bags\n",
                QORStrovSceneGraphBuilder::MaxDepth);
}

void WriteSupport(const QORSupport& support, SerializerCtx& context) {
  context.WriteCameras(support);
  const QORHolder<QORVisAmbiance> ambiance(QORVisAmbiance::Create(nullptr));
  support.GetLetter().GetAmbiance(*ambiance, l_QORSupport::FallbackAmbiance::Translated);
  context.WriteAmbiance(*ambiance);
  if (context.GetSettings().exportPreconvolvedIBL) context.WritePreconvolvedIBL(*ambiance);
}

// Readers expect these, also without content.
void CompleteSections(SerializerCtx& context) {
  VisJSONValue& root = context.m_RootJson;
  const auto expect = [&](std::initializer_list<const char*> names) {
    for (const char* const name : names)
      if (root[name].IsNULL()) root[name] = VisJSONValue::listKind;
  };
  expect({"binaries", "images", "textures", "materials"});
  if (HasVertexLayouts(context.GetVersion())) expect({"vertexLayouts"});
  if (!HasLightsAndCameras(context.GetVersion())) return;
  expect({"lights", "lightInstances", "cameras", "renderFrames"});
  if (context.m_StrovTemplate.GetRenderFrameCount() > 0) root["activeRenderFrame"] = 0;
}

}  // namespace

void ExportStrovScene(QORRep* root, QORSupport* support, SerializerCtx& context) {
  QORStrovNodeRecord top;
  if (support) context.TakeColorsOf(*support);
  if (root) {
    SceneWriter writer(context);
    Inherited nothing;
    nothing.batch = context.GetSettings().visuBatch;
    if (const int node = writer.ExportRep(*root, nothing); node >= 0) {
      top.m_Entries.push_back(node);
      static_cast<QORStrovBounds&>(top) = *context.m_StrovTemplate.GetNode(node);
    }
    writer.ExportLights(*root, {});
    writer.PrintProblems();
  }
  context.m_RootJson["root"] = context.m_StrovTemplate.AddNode(top);
  if (support) WriteSupport(*support, context);
  CompleteSections(context);
}
