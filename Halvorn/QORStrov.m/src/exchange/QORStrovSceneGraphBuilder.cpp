/*
 * Turns the nodes of a document into a tree of reps, below a root whose matrix scales document
 * units to millimetres. BuildScene starts at the root node and goes down through BuildNode and
 * BuildGroup, which call each other; a mesh goes to BuildMesh and its geometries to AddGeometry.
 * What is made once is reused: a rep by node index in _nodes, vertices in _meshes, primitives by
 * shape in _geometries. _budget limits the work to what suits the size of the package, and _made
 * lists the reps so that a failure can destroy them.
 */
#include "exchange/QORStrovSceneGraphBuilder.h"

#include <cmath>

#include "System/QORGetEnv.h"
#include "System/QORNewOrThrow.h"
#include "exchange/QORStrovJSONReaderHelper.h"
#include "format/SceneGraphRecords.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORDistinctChildren.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DLightSourceRep.h"
#include "surfacic/QORSetOwnLooks.h"
#include "surfacic/QORSurfacicRep.h"

using namespace strov;
using Builder = QORStrovSceneGraphBuilder;
using Operations = QORMaterialApplicationOperations;

namespace {

// The header's unit is the index, so it must be 0, 1 or 2 before a builder is made. With the last
// one, a point at 2 ends up at 50.8.
constexpr float millimetres[] = {1, 1000, 25.4f};  // by unit
// Taken for each drawing group and again for each primitive, so that a great many tiny ones use up
// the budget too.
constexpr uint64_t PrimitiveCharge = 256;
constexpr uint64_t SharedPrimitiveCharge = 64;  // its place and its look in a further rep

// From strov::Edge on.
constexpr QORGeomType edgeTypes[] = {QORBoundaryEdge, QORBoundaryEdge, QORInternalSharpeEdge,
                                     QORInternalSmoothEdge, QORWireEdge};

// Writers give radius 0 to a sphere that they don't know.
bool HasSphere(const QORStrovBounds& bounds) {
  // One sum tests four values, since a NaN or an infinity in any of them carries through to it.
  const auto& [x, y, z] = bounds.m_Center;
  return bounds.m_HasBoundingSphere && bounds.m_Radius > 0 && std::isfinite(bounds.m_Radius + x + y + z);
}

VisMaterialEnum::LightMapMode GetLightMapMode() {
  const char* text = QORGetEnv("STROV_LightMapMode");
  if (!text) text = QORGetEnv("Strov_LightMapMode");
  // Unset means on. Text that isn't a number reads as 0, so "off" turns the mode off just as "0"
  // does, and "2" leaves it on.
  return !text || std::atoi(text) ? VisMaterialEnum::eLightMapModeOn : VisMaterialEnum::eLightMapModeOff;
}

// A node that does nothing to what is in it.
bool IsPlainGroup(const QORStrovNodeRecord* node) {
  return node && !node->m_IsMesh && node->m_IsIdentity && node->m_Material < 0;
}

// Equal for geometries that differ at most in their materials.
std::string KeyOfShape(const StrovMesh& mesh, size_t place, const QORStrovGeometryRecord& geometry) {
  // The key is the raw bytes of the values. The address of the mesh can stand for it because an
  // unordered_map doesn't move its elements when it grows. The place belongs to it since each
  // place in a mesh has its own vertices. Material indices stay out: AddGeometry applies those for
  // each use.
  std::string key;
  const auto add = [&](const auto&... values) {
    (key.append(reinterpret_cast<const char*>(&values), sizeof values), ...);
  };
  add(&mesh, place, geometry.m_IndexBuffer, geometry.m_HasBoundingSphere, geometry.m_Center,
      geometry.m_Radius, geometry.m_HasBoundingBox, geometry.m_BoxMin, geometry.m_BoxMax);
  for (const QORStrovDrawingGroupRecord& group : geometry.m_DrawingGroups)
    add(group.m_Start, group.m_Count, group.m_Primitives, group.m_Mode, group.m_GeometricType);
  return key;
}

}  // namespace

// A mesh takes two reps when it has hidden primitives, since only whole reps hide.
struct Builder::MeshReps {
  QORSurfacicRep& Get(bool isHidden) {
    // A reference to the slot in the map, so that the rep made on first demand is stored there and
    // found by the next call.
    QORSurfacicRep*& rep = reps[isHidden];
    if (!rep) {
      rep = builder.Keep(QORSurfacicRep::CreateRep());
      rep->SetVertexBuffer(buffer);
    }
    return *rep;
  }
  void AddLine(bool isHidden, QORGeomType type, QORGraphicPrimitive* line,
               const QORGraphicAttributeSet& look) {
    Get(isHidden).AddGeomElt(type, line, QORAllocateAttributes(look));
    // Collected in the order of the lines, for BuildMesh to hand to QORSetOwnLooks by rep and type
    // once the geometries are in. Free wires aren't part of that.
    if (type != QORWireEdge) looks[{isHidden, type}].push_back(look);
  }
  Builder& builder;
  QORVizVertexBuffer* buffer;
  std::map<bool, QORSurfacicRep*> reps;
  std::map<std::pair<bool, QORGeomType>, std::vector<QORGraphicAttributeSet>> looks;
};

Builder::QORStrovSceneGraphBuilder(QORStrovTemplate& document)
    : _document(document),
      _unitScale(millimetres[document.m_Header.m_Unit]),
      _budget(document.GetPackageSize()) {}

Builder::~QORStrovSceneGraphBuilder() {
  // No parent holds this bag, so it goes here. After a failure DestroyAll has already destroyed it
  // and cleared the pointer.
  if (_surplus) _surplus->Destroy();
  // Inserting and copying the problems allocates, and an exception that left a destructor would
  // end the program.
  try {
    if (_budget.IsSpent()) _problems.insert("What is far larger than its package is left out");
    PrintStrovProblems({_problems.begin(), _problems.end()});
  } catch (const std::bad_alloc&) {  // the package is refused, which is told
  }
}

bool Builder::BuildScene(QOR3DBagRep*& root, QORVisAmbiance*& ambiance, QOR3DViewpoint*& viewpoint,
                         QORVisPostEffects*& effects) {
  try {
    root = BuildRoot();
    if (const int active = _document.m_ActiveRenderFrame; active >= 0) {
      // With frame 2 active, a camera of 0 in its record gives camera 0, and one of -1 gives
      // camera 2. A frame beyond the list also falls back to its own number.
      const int named =
          active < _document.GetRenderFrameCount() ? _document.m_RenderFrames[active].m_Camera : -1;
      const int camera = named >= 0 ? named : active;  // usually frame i shows camera i
      viewpoint = Build3DViewpoint(camera);
      effects = BuildPostEffects(camera);
    }
    return BuildAmbiance(ambiance);
  } catch (...) {
    // A later step can throw when root is already set, so it is cleared once its rep is gone and
    // the caller gets no dangling pointer.
    DestroyAll();
    root = nullptr;
    throw;
  }
}

void Builder::DestroyAll() {
  _surplus = nullptr;
  // Reps with a parent are left to that parent. They are sorted out before the first Destroy,
  // because destroying a bag changes the parent counts of its children and may end reps further on
  // in the list.
  std::erase_if(_made, [](const QORRep* rep) { return rep->GetNbParents() != 0; });
  for (QORRep* const rep : _made) rep->Destroy();
}

template <class Rep>
Rep* Builder::Keep(Rep* made) {
  // The holder owns the rep until it is listed: if push_back throws, the rep is let go instead of
  // lost. Only then is it released to the caller.
  QORHolder<Rep> rep(QOROrThrow(made));
  _made.push_back(made);
  return rep.release();
}

QOR3DBagRep* Builder::BuildRoot() {
  QOR3DBagRep* root = Keep(QOR3DBagRep::CreateRep());
  const double s = _unitScale;
  const double scaling[] = {s, 0, 0, 0, 0, s, 0, 0, 0, 0, s, 0, 0, 0, 0, 1};
  root->SetMatrix(QOR4x4Matrix(scaling));
  for (const QORStrovLightInstanceRecord& instance : _document.m_LightInstances) {
    // The scale is 1 because the root's matrix already enlarges what is below it. Environment and
    // sky lights give null here and are left to the ambiance.
    if (QOR3DLightSourceRep* light = CreateLightRep(instance, 1)) {
      QOR3DBagRep* bag = Keep(QOR3DBagRep::CreateRep());
      bag->AddChild(*light);
      root->AddChild(*bag);
    }
  }

  // Sized once and for all: BuildNode and BuildGroup hold references into it while they recurse,
  // and growing it would break them.
  _nodes.resize(_document.GetNodeCount());
  int index = std::max(_document.m_Root, 0);
  const QORStrovNodeRecord* node = _document.GetNode(index);
  // Writers put a root above theirs, so a scene that goes to and fro would get ever more levels.
  if (IsPlainGroup(node) && node->m_Entries.size() == 1 &&
      IsPlainGroup(_document.GetNode(node->m_Entries[0])))
    node = _document.GetNode(index = node->m_Entries[0]);
  // Its entries can go straight into the root bag. A node with a matrix can't, since BuildGroup
  // would put that matrix in place of the scaling. BuildNode is bypassed, so the state is set by
  // hand; otherwise a descendant that names this node would start it again.
  if (node && !node->m_IsMesh && node->m_IsIdentity) {
    _nodes[index].state = BuiltNode::Begun;
    BuildGroup(*node, *root, 0, _nodes[index]);
  } else if (BuiltNode* content = BuildNode(index, 0)) {
    root->AddChild(*content->rep);
  }
  return root;
}

Builder::BuiltNode* Builder::BuildNode(int index, int depth) {
  const QORStrovNodeRecord* node = _document.GetNode(index);
  if (!node) return nullptr;
  BuiltNode& built = _nodes[index];
  // The height is 0 until a node is built, so at first only the depth counts. Later its finished
  // content counts too: one with a height of 10 may be reused at depth 989 but not at 990. One
  // refused while still waiting can be built from a parent higher up.
  if (built.state == BuiltNode::Begun || depth + built.height >= MaxDepth) {
    _problems.insert(built.state == BuiltNode::Begun ? "A node that contains itself is left out there"
                                                     : "Nodes that are nested too deeply are left out");
    return nullptr;
  }
  // Further parents get the same rep. A mesh without entries is also done, with a null rep, and
  // isn't tried again.
  if (built.state == BuiltNode::Waiting) {
    built.state = BuiltNode::Begun;
    if (const QORStrovNodeRecord* const mesh = FindMesh(*node)) {
      built.rep = BuildMesh(*node, *mesh);
    } else {
      QOR3DBagRep* bag = Keep(QOR3DBagRep::CreateRep());
      BuildGroup(*node, *bag, depth, built);
      // It stands for a part that shows nothing, or nothing that packages hold, and still takes up its place.
      if (node->m_Entries.empty() && HasSphere(*node))
        bag->SetBoundingElement({QORMathPointf(node->m_Center.data()), node->m_Radius});
      built.rep = bag;
    }
    built.state = BuiltNode::Done;
  }
  return built.rep ? &built : nullptr;
}

void Builder::BuildGroup(const QORStrovNodeRecord& node, QOR3DBagRep& bag, int depth, BuiltNode& built) {
  if (!node.m_IsIdentity) bag.SetMatrix(QOR4x4Matrix(node.m_Matrix.data()));
  ApplyMaterial(node.m_Material, bag);
  // All are built first: that may put some of them into other bags, too, and change `lastParent`.
  std::vector<BuiltNode*> children;
  for (const int index : node.m_Entries)
    if (BuiltNode* const child = BuildNode(index, depth + 1)) children.push_back(child);
  for (BuiltNode* const child : children) {
    // Occurrences count a shared node once for each path to it, so they can double per level: a
    // leaf is 1, a node that names it twice 3, one that names that twice 7. Comparing with what is
    // left, instead of adding first, keeps the sum from wrapping around.
    if (child->occurrences > SceneGraphRecords::MaxOccurrences - built.occurrences) {
      _problems.insert("Nodes that are shared too often are left out");
      if (!_surplus) _surplus = Keep(QOR3DBagRep::CreateRep());
      _surplus->AddChild(*child->rep);
      continue;
    }
    // Entries 4, 7, 4 put two children into the bag: the second time, node 4 already has this bag
    // as its last parent. The repeat still adds to the occurrences.
    if (std::exchange(child->lastParent, &bag) != &bag) {
      const QORDistinctChildren distinct;
      bag.AddChild(*child->rep);
    }
    built.height = std::max(built.height, child->height + 1);
    built.occurrences += child->occurrences;
  }
}

const QORStrovNodeRecord* Builder::FindMesh(const QORStrovNodeRecord& node) const {
  if (node.m_IsMesh) return &node;
  // Such a pair becomes one rep, since the colour goes into its graphic attributes and the
  // material into its application. The mesh inside must have no matrix of its own, because
  // BuildMesh uses only that of the outer node.
  if (node.m_Entries.size() != 1 || !_document.MaterialAt(node.m_Material) ||
      GetMaterialApplication(node.m_Material))
    return nullptr;
  const QORStrovNodeRecord* const only = _document.GetNode(node.m_Entries[0]);
  return only && only->m_IsMesh && only->m_IsIdentity && GetMaterialApplication(only->m_Material) ? only
                                                                                                  : nullptr;
}

QOR3DRep* Builder::BuildMesh(const QORStrovNodeRecord& node, const QORStrovNodeRecord& record) {
  if (record.m_Entries.empty()) return nullptr;
  // Records with the same key share one StrovMesh; the arguments after the key are used only when
  // it is new.
  const StrovMesh& mesh =
      _meshes.try_emplace(StrovMesh::KeyOf(_document, record), _document, record, _budget).first->second;
  MeshReps all{*this, mesh.GetBuffer(), {}, {}};
  // Made even if nothing follows, so that a mesh without readable geometry still has a visible rep
  // to return.
  all.Get(false);
  if (mesh.HasVertices()) {
    // A missing geometry is skipped but keeps its place, by which the vertices are looked up.
    for (size_t place = 0; place < record.m_Entries.size(); ++place)
      if (_document.GeometryAt(record.m_Entries[place]))
        AddGeometry(mesh, place, record.m_Entries[place], all);
  } else {
    _problems.insert("A mesh without readable vertices is left empty");
  }
  for (const auto& [key, looks] : all.looks) QORSetOwnLooks(*all.reps[key.first], key.second, looks);
  const QORStrovBounds& bounds = HasSphere(record) ? record : node;
  for (const auto& [isHidden, rep] : all.reps) {
    ApplyMaterial(record.m_Material, *rep);
    if (&node != &record) ApplyMaterial(node.m_Material, *rep);
    if (HasSphere(bounds)) rep->SetBoundingElement(mesh.GetSphere(bounds));
    // Needs the material to be on the rep already, as ApplyLightMap extends a copy of it.
    if (rep->GeomNumberOfFaces() > 0) ApplyLightMap(record, *rep);
    // Comes after ApplyMaterial, which sets the show mode from the material and would undo this.
    if (isHidden) {
      QORGraphicAttributeSet look = rep->GetRepGAS();
      look.SetShowMode(isHidden);
      rep->SetGraphicAttributeSet(look);
    }
  }
  if (node.m_IsIdentity && all.reps.size() == 1) return all.reps.begin()->second;

  QOR3DBagRep* bag = Keep(QOR3DBagRep::CreateRep());
  if (!node.m_IsIdentity) bag->SetMatrix(QOR4x4Matrix(node.m_Matrix.data()));
  for (const auto& [isHidden, rep] : all.reps) bag->AddChild(*rep);
  return bag;
}

void Builder::ApplyMaterial(int index, QOR3DRep& rep) const {
  if (index < 0) return;
  if (const QORMaterialApplication* application = GetMaterialApplication(index)) {
    rep.AddMaterialApplication(*application);
    rep.SetMaterialInheritance(Inherit);
    return;
  }
  QORGraphicAttributeSet attributes = rep.GetRepGAS();
  SetAttributesFromMaterial(attributes, index);
  rep.SetGraphicAttributeSet(attributes);
  // An index without a record still sets the default attributes, but takes nothing from above.
  if (_document.MaterialAt(index)) rep.SetInheritanceMode(QORInheritColor | QORInheritAlpha);
}

void Builder::ApplyLightMap(const QORStrovNodeRecord& node, QORSurfacicRep& rep) {
  if (node.m_Lightmaps.empty()) return;
  const QORStrovTextureRecord* const record = _document.TextureAt(node.m_Lightmaps.front());
  const IVisTexturePtr texture = record ? _document.GetTexture(record->m_Image, false) : IVisTexturePtr();
  if (!texture) return;

  // The rep's own application is copied before it is removed, then put back with the light map
  // added. Adding to the rep without the removal would leave it with two.
  QORMaterialApplication application;
  if (const QORMaterialApplication* own = rep.GetMaterialApplication()) application = *own;
  rep.RemoveAllMaterialApplication();
  constexpr auto slot = VisMaterialEnum::eUVSlot_Lightmap;
  Operations::SetExplicitMapping(&application, slot, QORVisTextureCoordinateSet::s_ExternalTCSet0, nullptr);
  Operations::SetChannelTexture(&application, slot, texture);
  static const VisMaterialEnum::LightMapMode mode = GetLightMapMode();
  Operations::SetPropertyValue(&application, VisMaterialEnum::ePropertyLightMapMode, mode);
  rep.AddMaterialApplication(application);
}

void Builder::AddGeometry(const StrovMesh& mesh, size_t place, int index, MeshReps& reps) {
  const QORStrovGeometryRecord& geometry = *_document.GeometryAt(index);
  // Only the first geometry of a shape is built. One that differs just in its materials finds the
  // list and adds the same primitives with looks of its own.
  const auto [known, isNew] = _geometries.try_emplace(KeyOfShape(mesh, place, geometry));
  if (isNew) BuildGeometry(mesh, place, geometry, known->second);
  static const bool forcesSkins = QORGetEnv("_PLQ_STROV_FORCE_FACETYPE2") != nullptr;
  for (const auto& [gp, number, type, isWholeGroup] : known->second) {
    if (!_budget.Take(SharedPrimitiveCharge)) return;
    const QORStrovDrawingGroupRecord& group = geometry.m_DrawingGroups[number];
    QORGraphicAttributeSet look;
    SetAttributesFromMaterial(look, group.m_GraphicAttributes);
    if (type != Face) look.SetType(QORTypeEdge);
    const bool isHidden = look.GetShowMode();
    // The show mode is taken off the primitive, since it decides which of the two reps the
    // primitive goes into.
    look.SetShowMode(0);
    if (type == Face && isWholeGroup && forcesSkins) look.SetType(QORTypeSkin);
    QORGraphicPrimitive* const shared = QORHold(gp.get()).release();
    if (type != Face) {
      reps.AddLine(isHidden, edgeTypes[type - Edge], shared, look);
    } else if (QORMaterialApplication* application = GetMaterialApplication(group.m_Material)) {
      list<QORMaterialApplication> applications;
      applications.AppendItem(application);
      reps.Get(isHidden).AddGeomFace(shared, QORAllocateAttributes(look), applications, nullptr);
    } else {
      reps.Get(isHidden).AddGeomFace(shared, QORAllocateAttributes(look));
    }
  }
}

void Builder::BuildGeometry(const StrovMesh& mesh, size_t place, const QORStrovGeometryRecord& geometry,
                            BuiltGeometry& built) {
  std::vector<QORStrovPrimitiveRecord> primitives;
  for (size_t number = 0; number < geometry.m_DrawingGroups.size(); ++number) {
    const QORStrovDrawingGroupRecord& group = geometry.m_DrawingGroups[number];
    // The bytes of the primitive records are paid for before they are read. Once the budget is
    // spent, the remaining groups are dropped as well.
    if (!_budget.Take(PrimitiveCharge + _document.GetBufferBytes(group.m_Primitives).size())) return;
    const int type = StrovMesh::GetType(_document, group);
    if (type < Face || type > WireEdge || group.m_Mode == Points) continue;

    const auto build = [&](uint32_t id, int64_t start, int64_t count, const QORStrovBounds* bounds) {
      if (!mesh.GetOffsets(place, geometry, start, count, type == Face ? 3 : 2, _offsets))
        _problems.insert("Triangles or lines whose indices or vertices are missing are left out");
      if (_offsets.empty() || !_budget.Take(PrimitiveCharge)) return;
      QORHolder<QORGraphicPrimitive> gp(type == Face ? MakeFace(mesh, bounds)
                                                     : MakeLine(mesh.GetPositions(place)));
      if (!gp) return;
      gp->SetZRWId(id);
      built.push_back({std::move(gp), number, type, bounds != nullptr});
    };
    primitives.clear();
    _document.ReadPrimitiveRecords(group.m_Primitives, primitives);
    // If only empty records remain, the group is built as a whole instead, with id 0 and the
    // bounds of the geometry.
    std::erase_if(primitives, [](const auto& primitive) { return primitive.m_Count == 0; });
    for (const QORStrovPrimitiveRecord& primitive : primitives)
      build(primitive.m_Id, primitive.m_Start, primitive.m_Count, nullptr);
    if (primitives.empty()) build(0, std::max<int64_t>(group.m_Start, 0), group.m_Count, &geometry);
  }
}

// The bounds are those of the geometry, for a face that is a whole group.
QOR3DFaceGP* Builder::MakeFace(const StrovMesh& mesh, const QORStrovBounds* bounds) const {
  auto* face =
      QOROrThrow(new QOR3DFaceGP(mesh.GetBuffer(), _offsets.data(), static_cast<int>(_offsets.size() / 3),
                                 nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr));
  if (bounds && bounds->m_HasBoundingBox) {
    Float3 center, half;
    for (int axis = 0; axis < 3; ++axis) {
      // A box from -1 to 3 has its centre at 1 and a half size of 2.
      center[axis] = (bounds->m_BoxMin[axis] + bounds->m_BoxMax[axis]) / 2;
      half[axis] = (bounds->m_BoxMax[axis] - bounds->m_BoxMin[axis]) / 2;
    }
    face->SetBoxCenter(center.data());
    face->SetBoxDimensions(half.data());
  }
  if (bounds && HasSphere(*bounds)) {
    face->SetSphereCenter(bounds->m_Center.data());
    face->SetSphereRadius(bounds->m_Radius);
  }
  return face;
}

QORGraphicPrimitive* Builder::MakeLine(const float* positions) {
  // Unlike a face, which uses the mesh's buffer, a line copies its points, so they are charged:
  // two segments have 4 offsets and cost 48 bytes. An offset counts floats, not vertices.
  if (!_budget.Take(_offsets.size() * sizeof(Float3))) return nullptr;
  std::vector<float> points;
  points.reserve(3 * _offsets.size());
  for (const int offset : _offsets) points.insert(points.end(), positions + offset, positions + offset + 3);
  return QORNewOrThrow<QOR3DLineGP>(points.data(), static_cast<int>(_offsets.size()), QORCopyPoints,
                                    QORLineSegments);
}
