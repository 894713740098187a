/*
 * Lightens a scene graph in place: it takes out bags without content, then replaces surfaces by
 * ones in which faces of the same look are a single face. OptimizeSceneGraph removes the bags
 * first, collects weak references to all surfaces, and only then begins to replace. For each
 * surface, Merge groups the faces with GroupFaces, and a MergedFace joins each group's triangles
 * and vertices. The new reps enter the graph in batches; when something throws, those that have no
 * parent yet are destroyed and the exception goes on to the caller. RecursiveSetEditMode is a
 * separate walk over the same kind of graph.
 */
#include "meshtools/OptimizeSceneGraph.h"

#include <algorithm>
#include <memory>
#include <tuple>
#include <unordered_set>
#include <vector>

#include "Math/QORMathPoint.h"
#include "System/QORHolder.h"
#include "System/QORNewOrThrow.h"
#include "base/QORVisProtocolComputeLODs.h"
#include "composites/QORSGCompositeRing.h"
#include "format/QORQMVRep.h"
#include "graph/QORRepWeakRef.h"
#include "graph/QORSceneWalk.h"
#include "io/QORCompOutOfCore.h"
#include "materials/QORKeyOfMaterialLook.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterialApplication.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizFaceVertices.h"
#include "mesh/QORVizRenumbering.h"
#include "mesh/QORVizVertexBuffer.h"
#include "mesh/l_QORVizVertexBufferEditHelper.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DLodBagRep.h"
#include "reps/QORReplaceReps.h"
#include "surfacic/QORGeomGPSet.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

// Bags.

bool LoadsOnDemand(QORRep& bag) {
  struct Finder final : QORSGTraverse<QORSGCompositeRing::Ptr> {
    bool operator()(QORSGCompositeRing::Ptr& ring) override {
      // Once found stays found, even if a later element of the ring lacks the view.
      isFound |= static_cast<bool>(ring->GetView(QORCompOutOfCore::Trait()));
      return !isFound;
    }
    bool isFound = false;
  } finder;
  if (QORSysDynamicCast<QORQMVRep>(&bag)) return true;
  if (const QORSGCompositeRing::Ptr ring(bag.GetCompositeRing()); ring) ring->TraverseChain(finder);
  return finder.isFound;
}

// Having no children isn't enough for a bag to be empty: levels of detail and content that loads
// on demand don't count as children. A rep that is no bag, or has no list of children, is never
// empty here.
bool IsEmptyBag(QORRep& rep) {
  const auto* const children = QORSysDynamicCast<QOR3DBagRep>(&rep) ? rep.GetChildren() : nullptr;
  if (!children || children->Size() != 0) return false;
  const auto* const withLevels = QORSysDynamicCast<QOR3DLodBagRep>(&rep);
  return !(withLevels && withLevels->GetLodRepCount() != 0) && !LoadsOnDemand(rep);
}

// Works upwards from the empty bags. With root, A and B in a chain and B empty, B goes first,
// which leaves A without children, so A follows; the root always stays.
void RemoveEmptyBagReps(QORRep& root) {
  std::unordered_set<const QORRep*> below;
  std::vector<QORRep*> empty;
  QORVisitEachRepOnce(&root, [&](QORRep& rep) {
    if (&rep == &root) return true;
    below.insert(&rep);
    if (IsEmptyBag(rep)) empty.push_back(&rep);
    return true;
  });
  while (!empty.empty()) {
    QORRep* const bag = empty.back();
    empty.pop_back();
    // The parents must be noted before Destroy, as the bag can't be asked afterwards.
    std::vector<QORRep*> parents;
    for (int i = 0; QORRep* const parent = bag->GetRepParents(i); ++i) parents.push_back(parent);
    bag->Destroy();
    // Parents outside this graph aren't in `below` and stay, even when they are now empty. The
    // root isn't in it either.
    std::ranges::copy_if(parents, std::back_inserter(empty),
                         [&](QORRep* parent) { return below.contains(parent) && IsEmptyBag(*parent); });
  }
}

// Faces.

using Applications = list<QORMaterialApplication>;

// In what their keys leave out.
bool AreEqual(const Applications& a, const Applications& b) {
  // What counts beside the keys, gathered in a tuple so that one comparison covers it all.
  const auto describe = [](const QORMaterialApplication* application) {
    const VisMaterialApplication& own = *application->GetVisuImpl();
    return std::tuple(own.GetLayer(), own.GetInheritance(), application->GetMappingOperator(),
                      own.GetDecalProjector(), own.IsDecalApplied(), own.IsDecalAttached(),
                      own.GetIBLParameters(), own.GetLightMapTexture(), own.GetLightMapMode());
  };
  // Length and order count: the same applications in another order make the lists unequal.
  return std::ranges::equal(a, b, {}, describe, describe);
}

// Faces that look alike.
struct FaceGroup {
  QORGraphicAttributeSet attributes;
  Applications applications;  // of the rep
  // Strung together in the order of the applications.
  std::string looks;          // their keys
  // Compared by address, so two operators with equal values still keep their faces apart.
  QORMappingOperator* mapping = nullptr;
  std::vector<QOR3DFaceGP*> faces;
};

// By rising attributes.
std::vector<FaceGroup> GroupFaces(const QORSurfacicRep& rep) {
  std::vector<FaceGroup> groups;
  for (int i = 0; i < rep.GeomNumberOfFaces(); ++i) {
    FaceGroup face;
    rep.GetGeomFaceAttribut(i, face.attributes);
    rep.GetGeomFaceListOfMaterialApplication(i, face.applications);
    rep.GetGeomFaceMappingOperator(i, face.mapping);
    for (const QORMaterialApplication* const application : face.applications)
      face.looks += QORKeyOfMaterialLook(*application->GetVisuImpl(), false);
    auto group = std::ranges::find_if(groups, [&](const FaceGroup& other) {
      // Cheap comparisons stand first; AreEqual runs only when all of them hold.
      return face.attributes == other.attributes && face.mapping == other.mapping &&
             face.looks == other.looks && AreEqual(face.applications, other.applications);
    });
    // Adding to the vector can move its groups, so the iterator must be taken anew from insert.
    if (group == groups.end()) group = groups.insert(group, std::move(face));
    group->faces.push_back(rep.GeomFace(i));
  }
  // Stable, so groups with equal attributes but different materials keep the order in which their
  // first faces came. The second word decides only where the first ones are equal.
  std::ranges::stable_sort(groups, {}, [](const FaceGroup& group) {
    return std::pair(group.attributes.GetFirstWord(), group.attributes.GetSecondWord());
  });
  return groups;
}

// Makes one face of many, with the vertices that their triangles use.
class MergedFace {
 public:
  // Two passes: the widest texture coordinates and the presence of parameters must be known before
  // the first vertex is added, because AddVertex fills up each vertex to that width. Faces with 2
  // and 3 coordinates give 3 for all.
  explicit MergedFace(const std::vector<QOR3DFaceGP*>& faces) {
    for (const QOR3DFaceGP* const face : faces) {
      const QORVizVertexBuffer* const buffer = face->GetVertexBuffer();
      if (!buffer) continue;
      _textureDimension = std::max(_textureDimension, buffer->GetNumberOfTextureCoordinates());
      _hasParameters |= buffer->HasUV() != 0;
    }
    for (const QOR3DFaceGP* const face : faces) Add(*face);
  }
  // Null without triangles.
  QOR3DFaceGP* Make() const {
    if (_triangles.empty()) return nullptr;
    // The face counts floats here, not vertices: 4 vertices are 12.
    const int floats = static_cast<int>(3 * _positions.size());
    // The points and normals are handed over as plain floats, which needs them to lie in a row
    // without gaps. The arrays are copied, so the face may outlive this object.
    QORHolder<QOR3DFaceGP> face(QORNewOrThrow<QOR3DFaceGP>(
        &_positions[0].x, floats, &_normals[0].x, floats, _triangles.data(),
        static_cast<int>(_triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0, nullptr,
        _textures.empty() ? nullptr : _textures.data(), static_cast<int>(_textureDimension), QORCopyArrays,
        nullptr, _hasParameters ? _parameters.data() : nullptr));
    // The constructor takes only the unnamed coordinates and the parameters, so the named sets
    // follow once the buffer exists.
    AddNamedTextures(*QOROrThrow(face->GetVertexBuffer()));
    return face.release();
  }

 private:
  void Add(const QOR3DFaceGP& face);
  void AddVertex(const QORVizVertexBuffer& buffer, size_t vertex, const float* normal);
  void ComputeNormals(size_t firstVertex, size_t firstIndex);
  void AddNamedTextures(QORVizVertexBuffer& buffer) const;
  std::unique_ptr<QORVisTextureCoordinateSet> MergeTextures(const QORVisTextureCoordinateSet& first) const;

  // The vertices taken from one buffer, rising, in the order in which they stand in the merged
  // arrays. MergeTextures depends on this order.
  struct Source {
    const QORVizVertexBuffer* buffer;
    std::vector<unsigned> vertices;
  };
  std::vector<Source> _sources;
  unsigned _textureDimension = 0;
  bool _hasParameters = false;
  std::vector<QORMathPointf> _positions;
  std::vector<QORMathVectorf> _normals;
  std::vector<float> _textures, _parameters;  // the second ones of the surface
  std::vector<int> _triangles;                // float offsets
};

void MergedFace::AddVertex(const QORVizVertexBuffer& buffer, size_t vertex, const float* normal) {
  _positions.emplace_back(buffer.GetVerticesReadOnly() + 3 * vertex);
  // Without a normal it starts at zero, which is what ComputeNormals adds to.
  _normals.push_back(normal ? QORMathVectorf(normal) : QORMathVectorf());
  const size_t dimension = buffer.GetTexturesReadOnly() ? buffer.GetNumberOfTextureCoordinates() : 0;
  // The end is fixed before anything is inserted. At width 3, a vertex with 2 coordinates that
  // starts at 30 fills up to 32, and the resize adds a 0 to reach 33. A vertex without coordinates
  // gets the value of `Nowhere` in all places.
  const size_t end = _textures.size() + _textureDimension;
  if (dimension != 0)
    _textures.insert(_textures.end(), buffer.GetTexturesReadOnly() + dimension * vertex,
                     buffer.GetTexturesReadOnly() + dimension * (vertex + 1));
  _textures.resize(end, dimension != 0 ? 0 : *QORVisTextureCoordinateSet::Nowhere);
  if (!_hasParameters) return;
  const float* const parameters = buffer.GetUVReadOnly();
  // Vertices without parameters get zeros, so that there are always two for each vertex.
  for (const size_t i : {2 * vertex, 2 * vertex + 1}) _parameters.push_back(parameters ? parameters[i] : 0);
}

// The mean of the triangles around each vertex, by their areas.
void MergedFace::ComputeNormals(size_t firstVertex, size_t firstIndex) {
  for (size_t i = firstIndex; i < _triangles.size(); i += 3) {
    // The indices are float offsets; divided by 3 they are vertex numbers again.
    const int a = _triangles[i] / 3, b = _triangles[i + 1] / 3, c = _triangles[i + 2] / 3;
    // The length of the cross product is twice the area, so adding it without normalizing gives
    // the weights. A right triangle with legs 2 and 3 contributes a length of 6.
    const QORMathVectorf normal = (_positions[b] - _positions[a]) ^ (_positions[c] - _positions[a]);
    for (const int corner : {a, b, c}) _normals[corner] += normal;
  }
  for (size_t i = firstVertex; i < _normals.size(); ++i) {
    // A vertex with only degenerate triangles keeps its zero normal instead of being divided by 0.
    if (const float length = _normals[i].Norm(); length > 0) _normals[i] /= length;
  }
}

void MergedFace::Add(const QOR3DFaceGP& face) {
  const QORViz3DFace* const indices = QORVizRenumbering::GetIndices(face);
  const QORVizVertexBuffer* const buffer = face.GetVertexBuffer();
  QORViz3DFaceView view;
  // A face that lacks indices, vertices or a view of its triangles adds nothing.
  if (!indices || !buffer || !indices->GetView(view)) return;
  const QORVizFaceVertices own(view, buffer);
  std::vector<unsigned> used;
  view.ForEachTriangle([&](unsigned a, unsigned b, unsigned c) {
    // One corner beyond the vertices drops the whole triangle, so no later step reads past the
    // buffer.
    if (std::max({a, b, c}) < own.GetCount()) used.insert(used.end(), {a, b, c});
  });
  std::vector<unsigned> vertices = used;
  // Sorted and without repeats, each used vertex is copied once, and its place can be found by
  // binary search.
  std::ranges::sort(vertices);
  vertices.erase(std::unique(vertices.begin(), vertices.end()), vertices.end());

  // Both sizes must be taken before this face adds anything; they mark where its own vertices and
  // triangles begin.
  const size_t firstVertex = _positions.size(), firstIndex = _triangles.size();
  for (const size_t vertex : vertices) AddVertex(*buffer, vertex, own.GetNormal(vertex));
  for (const unsigned vertex : used) {
    // For triangles 7, 2, 9 and 9, 2, 4 the list is 2, 4, 7, 9. If 10 vertices stood before,
    // vertex 7 has place 2 and becomes the offset 3 * 12 = 36.
    const size_t place = std::ranges::lower_bound(vertices, vertex) - vertices.begin();
    _triangles.push_back(static_cast<int>(3 * (firstVertex + place)));
  }
  // Computed for this face alone. Faces share no vertices in the merged arrays, so the edges
  // between them stay sharp.
  if (!own.HasNormals()) ComputeNormals(firstVertex, firstIndex);
  _sources.push_back({buffer, std::move(vertices)});
}

void MergedFace::AddNamedTextures(QORVizVertexBuffer& buffer) const {
  // Marks the buffer as in edition until the function ends, also when something throws.
  l_QORVizVertexBufferEditHelper edit(&buffer);
  for (const Source& source : _sources) {
    for (unsigned i = 0; i < source.buffer->GetNumberOfExtraTextureCoordinateSets(); ++i) {
      const QORVisTextureCoordinateSet& set = *source.buffer->GetExtraTextureCoordinateSetConst(i);
      // The first set of a name brings in those of all sources, so later ones with that name find
      // it done.
      if (!set.HasCoordinates() || buffer.GetTextureCoordinateSetConst(set.GetIdentifier())) continue;
      auto merged = MergeTextures(set);
      // On success the set is left to the buffer; otherwise it is deleted here.
      if (SUCCEEDED(edit.AddTextureCoordinateSet(merged.get()))) merged.release();
    }
  }
}

// All that have the name of this one.
std::unique_ptr<QORVisTextureCoordinateSet> MergedFace::MergeTextures(
    const QORVisTextureCoordinateSet& first) const {
  using Set = QORVisTextureCoordinateSet;
  // The first set found decides the dimension for all with its name.
  const unsigned dimension = first.GetDimension();
  auto merged = std::make_unique<Set>(first.GetIdentifier());
  merged->SetStreamable(first.GetStreamable());
  merged->Allocate(static_cast<unsigned>(_positions.size()), dimension, 1);
  float* place = QOROrThrow(merged->GetCoordinates());
  for (const auto& [buffer, vertices] : _sources) {
    // Each source is asked again by name, as it may hold the set at another place or not at all.
    const Set* const own = Set::FindShown(*buffer, first.GetIdentifier().ComputeHashKey());
    for (const size_t vertex : vertices) {
      // A set with 3 coordinates loses its third when the merged one has 2. Vertices without a
      // set, or beyond its end, get `Nowhere`, so that they don't seem to lie at a real place in
      // the texture.
      if (own && vertex < own->GetNumberOfVertices())
        std::copy_n(own->GetCoordinates() + own->GetDimension() * vertex,
                    std::min(own->GetDimension(), dimension), place);
      else
        std::copy_n(Set::Nowhere, dimension, place);
      // Moves on by the merged dimension, whatever was copied, which keeps the coordinates in step
      // with `_positions`.
      place += dimension;
    }
  }
  return merged;
}

// Surfaces.

// Wires and points, which lie on no face.
void ShareFreeElements(const QORSurfacicRep& from, QORSurfacicRep& to) {
  // Runs through the kinds by their values, both ends included, so it depends on their order in
  // the enumeration.
  for (int i = QORBoundaryEdge; i <= QOROtherElement; ++i) {
    const auto type = static_cast<QORGeomType>(i);
    for (int k = 0; k < from.GeomNumberOfElt(type); ++k) {
      QORGraphicPrimitive* const gp = from.GeomElt(type, k);
      if (!QORSysDynamicCast<QOR3DLineGP>(gp) && !QORSysDynamicCast<QOR3DMarkerGP>(gp)) continue;
      QORGraphicAttributeSet attributes;
      const bool hasOwn = SUCCEEDED(from.GetGeomEltAttribut(type, k, attributes));
      // The primitive is shared by both reps, not copied: QORHold takes one more reference and
      // release leaves it to the new rep. Elements without attributes of their own are passed on
      // with null.
      to.AddGeomElt(type, QORHold(gp).release(), hasOwn ? QORAllocateAttributes(attributes) : nullptr);
    }
  }
}

// Null for a body without triangles.
QORSurfacicRep* Merge(QORSurfacicRep& rep) {
  double ratios[] = {0.5, 0.75, 0.875, 0.937, 0.968, 0.984, 0.992};
  // The levels are computed on the source, before its faces are merged; the loop further down
  // brings them over.
  QORVisProtocolComputeLODs::sDoComputeLODs(&rep, std::size(ratios), ratios);

  QORHolder<QORSurfacicRep> merged(QORSurfacicRep::CreateRep());
  if (!merged) return nullptr;
  rep.TakeHostTexturesBack();
  for (const FaceGroup& group : GroupFaces(rep)) {
    // A group whose faces have no usable triangles gives null and leaves no face behind.
    QOR3DFaceGP* const face = MergedFace(group.faces).Make();
    if (face)
      merged->AddGeomFace(face, QORAllocateAttributes(group.attributes), group.applications, group.mapping);
  }
  // Tested before wires and points are shared, so a body made only of those is left as it is.
  if (merged->GeomNumberOfFaces() == 0) return nullptr;
  ShareFreeElements(rep, *merged);
  for (int i = 0; i < rep.NumberOfLODs(); ++i) {
    QORGraphicAttributeSet attributes;
    rep.GetLODFaceAttribut(i, attributes);
    // Each level is a single face, so this merges nothing but drops vertices that no triangle
    // uses. A level without triangles is left out, and those after it move up.
    if (QOR3DFaceGP* const level = rep.LODFace(i) ? MergedFace({rep.LODFace(i)}).Make() : nullptr)
      merged->AddLOD(level, QORAllocateAttributes(attributes), rep.LODSag(i));
  }
  merged->SetGeomSag(rep.GeomSag());
  merged->SetGeomAngle(rep.GeomAngle());
  merged->SetGeomStep(rep.GeomStep());
  merged->SetGeomScale(rep.GeomScale());
  merged->SetEditMode(0);
  return merged.release();
}

}  // namespace

void OptimizeSceneGraph(QORRep* root) {
  constexpr size_t MostAtOnce = 4096;  // both forms of a body are in memory meanwhile
  if (!QORSysDynamicCast<QOR3DBagRep>(root)) return;
  RemoveEmptyBagReps(*root);
  // Weak references, since a surface may be gone when its turn comes.
  std::vector<QORRep_WR> surfaces;
  // The surfaces are only collected here; replacing them during the walk would change the graph
  // under it.
  QORVisitEachRepOnce(root, [&surfaces](QORRep& rep) {
    if (QORSysDynamicCast<QORSurfacicRep>(&rep)) surfaces.emplace_back(&rep);
    return true;
  });
  std::vector<QORReplacement> replacements;
  // With room for a full batch, push_back doesn't need to allocate, which could throw and lose the
  // rep just merged. Clearing keeps that room.
  replacements.reserve(std::min(surfaces.size(), MostAtOnce));
  const auto replace = [&] {
    QORReplaceReps(replacements);
    replacements.clear();
  };
  try {
    for (const QORRep_WR& surface : surfaces) {
      // The cast needs no test, as only surfaces were collected. One that has gone gives null and
      // is passed over.
      auto* const rep = static_cast<QORSurfacicRep*>(surface.GiveRep());
      if (QORSurfacicRep* const merged = rep ? Merge(*rep) : nullptr) replacements.push_back({rep, merged});
      // If all of 10000 surfaces can be merged, this runs twice with 4096, and the call after the
      // loop takes the remaining 1808.
      if (replacements.size() == MostAtOnce) replace();
    }
    replace();
  } catch (...) {  // the others stay
    // A merged rep with a parent is already in the graph and must live. Those without one are
    // known only to this list and would be lost.
    for (const auto& [rep, merged] : replacements)
      if (merged->GetNbParents() == 0) merged->Destroy();
    throw;
  }
}

// Reaches the root too if it is a surface, and a surface used in several places only once.
void RecursiveSetEditMode(QORRep* root, int on) {
  QORVisitEachRepOnce(root, [on](QORRep& rep) {
    if (auto* const surface = QORSysDynamicCast<QORSurfacicRep>(&rep)) surface->SetEditMode(on);
    return true;
  });
}
