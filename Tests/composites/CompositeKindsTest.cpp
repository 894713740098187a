// What the kinds of composites do beyond keeping values.
#include <gtest/gtest.h>

#include "composites/QORCompBoundingElement.h"
#include "composites/QORCompClassicRep.h"
#include "composites/QORCompConnectivity.h"
#include "composites/QORCompDrawInformations.h"
#include "composites/QORCompHierarchy.h"
#include "composites/QORCompModelIdentification.h"
#include "composites/QORCompTransform.h"
#include "composites/QORCompVizPrimitiveCache.h"
#include "composites/QORSGCompositeRingDefaultImpl.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "composites/QORSGContext.h"
#include "composites/QORSGManager.h"
#include "drawinfo/vDrawInformation.h"
#include "drawinfo/vDrawableData.h"
#include "graph/QORRepDrawInfoServices.h"
#include "mesh/QORViz3DFace.h"
#include "reps/QOR3DCustomRep.h"

namespace {

using Numbers = std::vector<unsigned>;

QORCompositeTPtr<QORCompMesh> MakeMesh(const Numbers& corners) {
  const QORCompositeTPtr<QORCompMesh> mesh(new QORCompMeshDefaultImpl);
  mesh->SetIndicesFromUInt32(corners.data(), static_cast<int>(corners.size()));
  return mesh;
}

// Counts its destructions, so that a test can tell whether an owner has deleted it yet. The tests
// share the counter and therefore set it to 0 first.
struct Info : vDrawInformation {
  ~Info() override { ++ended; }
  static inline int ended = 0;
};
struct Data : vDrawableData {
  using vDrawableData::vDrawableData;
  ~Data() override { ++ended; }
  static inline int ended = 0;
};

}  // namespace

TEST(QORCompMesh, KeepsWhatItWasGivenWhole) {
  const auto mesh = MakeMesh({0, 1, 2, 3, 4, 5});
  const unsigned next[] = {7, 8, 9};
  EXPECT_EQ(mesh->SetIndicesFromUInt32(next, 3), S_OK);
  EXPECT_EQ(mesh->SetIndicesFromUInt32(next, 0), E_INVALIDARG);
  unsigned out[3] = {}, *target = out;
  // The count has to match the three indices. A wrong one is refused before anything is written,
  // so out[0] is still 0.
  EXPECT_EQ(mesh->GetIndicesAsUInt32(target, 2), E_INVALIDARG);
  EXPECT_EQ(out[0], 0u);
  EXPECT_EQ(mesh->GetIndicesAsUInt32(target, 3), S_OK);
  EXPECT_EQ(out[2], 9u);
  float* none = nullptr;
  EXPECT_EQ(mesh->GetVerticesAsFloats(none, 0), S_OK);
  EXPECT_EQ(mesh->SetPrimitiveType(QORSGMeshTriangles), S_OK);
  EXPECT_EQ(mesh->SetPrimitiveType(QORSGMeshSegments), E_UNEXPECTED);
}

TEST(QORCompConnectivity, FindsTrianglesAndNeighbors) {
  // Four vertices and ten indices make three triangles: 0 1 2, 2 1 3 and 3 3 99. The tenth index
  // is left over, and 99 lies beyond the vertices; neither may spoil the answers below.
  const QORCompositeTPtr<QORCompConnectivity> connectivity(
      new QORCompConnectivityDefaultImpl(4, MakeMesh({0, 1, 2, 2, 1, 3, 3, 3, 99, 0})));
  EXPECT_EQ(connectivity->GetNbTriangles(), 3u);
  Numbers numbers;
  EXPECT_EQ(connectivity->GetTrianglesOfVertex(1, numbers), S_OK);
  EXPECT_EQ(numbers, (Numbers{0, 1}));
  EXPECT_EQ(connectivity->GetTrianglesOfVertex(3, numbers), S_OK);
  // Vertex 3 is in triangle 1 once and in triangle 2 twice, and the list has one entry per corner.
  EXPECT_EQ(numbers, (Numbers{1, 2, 2}));
  EXPECT_EQ(connectivity->GetNeighborVerticesOfVertex(1, numbers), S_OK);
  EXPECT_EQ(numbers, (Numbers{0, 2, 3}));
  unsigned valence = 0, corners[3];
  EXPECT_EQ(connectivity->GetVertexValence(0, valence), S_OK);
  // Counts neighbours, not triangles: vertex 0 is in one triangle and has the neighbours 1 and 2.
  EXPECT_EQ(valence, 2u);
  EXPECT_EQ(connectivity->GetVertexValence(4, valence), E_FAIL);
  EXPECT_EQ(connectivity->GetVerticesOfTriangle(3, corners), E_FAIL);
}

TEST(QORCompHierarchy, ChildrenForgetAParentThatGoes) {
  struct Node {
    Node() { ring->AddComposite(hierarchy, QORRingAnnounce); }
    QORSGCompositeRing::Ptr ring{new QORSGCompositeRingDefaultImpl(QORSGContext::Get(0))};
    QORCompositeTPtr<QORCompHierarchy> hierarchy{new QORCompHierarchyDefaultImpl};
  } child;
  QORSGCompositeRing* remaining;
  const auto other = std::make_unique<Node>();
  {
    const Node parent;
    for (const Node* const node : {&parent, static_cast<const Node*>(other.get())}) {
      node->hierarchy->AddChild(child.ring);
      // The child gets a plain pointer to the parent's ring. The parent can thus die at the end of
      // its scope, and the child must then drop the pointer.
      child.hierarchy->AddParent(node->ring.Get());
    }
    EXPECT_EQ(child.hierarchy->GetParent(), parent.ring.Get());
    remaining = other->ring.Get();
  }
  EXPECT_EQ(child.hierarchy->GetParent(), remaining);
  EXPECT_EQ(child.hierarchy->GetParents(), std::vector{remaining});
  EXPECT_EQ(other->hierarchy->RemoveChild(child.ring), S_OK);
  EXPECT_EQ(other->hierarchy->RemoveChild(child.ring), E_FAIL);
}

TEST(QORCompDrawInformations, OwnsWhatItDraws) {
  Info::ended = Data::ended = 0;
  const QORCompositeTPtr<QORCompDrawInformations> single(new QORCompDrawInformationSingle);
  const QOR3DBoundingSphere sphere(QORMathPointf(1, 2, 3), 4);
  single->AddVDrawInformation(new Info, {}, sphere);
  // A single one has room for one information, so the second add destroys the first.
  single->AddVDrawInformation(new Info, {}, sphere);
  EXPECT_EQ(Info::ended, 1);
  vDrawInformation* kept = nullptr;
  EXPECT_EQ(single->GetVDrawInformation(0, kept), S_OK);
  EXPECT_EQ(single->SetVDrawInformation(0, new Info), S_OK);  // the caller keeps the other one
  single->SetIDrawableData(new Data(vDrawableData::SurvivesClear));
  single->SetIDrawableData(single->GetIDrawableData());
  // Destroys the third Info, which brings the count to 2; kept isn't touched, and the data stay
  // because they were made with SurvivesClear.
  single->ClearVDrawInformations();
  EXPECT_EQ(Info::ended, 2);
  EXPECT_EQ(Data::ended, 0);
  kept->Destroy();

  {
    const QORCompositeTPtr<QORCompDrawInformations> assembly(new QORCompDrawInformationsImpl);
    EXPECT_EQ(assembly->GetMatrixList(), nullptr);
    assembly->AddVDrawInformation(nullptr, {}, sphere);
    assembly->AddVDrawInformation(new Info, {}, sphere);
    EXPECT_EQ(assembly->GetNumSubGeom(), 2u);
    EXPECT_EQ(assembly->GetBatchingParameters()->m_MaxBufferSize, 0x2000000);
    assembly->SetIDrawableData(new Data(vDrawableData::SurvivesClear));
  }
  // One each came from the second add, the clearing, kept->Destroy() and the end of the assembly.
  // The data of single are still alive, so just one Data has ended.
  EXPECT_EQ(Info::ended, 4);
  EXPECT_EQ(Data::ended, 1);
}

TEST(QORCompDrawInformations, GoWhenTheGeometryOfTheirRepChanges) {
  Info::ended = 0;
  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
  QOROnStackBorrowPtr<QORCompDrawInformations> informations;
  const QORCompositeTPtr<QORCompDrawInformations> own(new QORCompDrawInformationSingle);
  QORSGGetRenderRing(rep, true)->AddComposite(own, QORRingAnnounce);
  EXPECT_TRUE(QORRepDrawInfoServices::GetCompDrawInformationsBorrow(*rep, informations));
  informations->AddVDrawInformation(new Info, {}, {});
  // The pointer own still holds the composite, so the Info ends through the clearing and not along
  // with its composite.
  rep->ClearDrawInformation();
  EXPECT_EQ(Info::ended, 1);
  rep->Destroy();
}

TEST(QORCompClassicRep, CountsItsRep) {
  QOR3DCustomRep *const a = QOR3DCustomRep::CreateRep(), *const b = QOR3DCustomRep::CreateRep();
  a->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 5));
  {
    const QORCompositeTPtr<QORCompClassicRep> composite(new QORCompClassicRepDefaultImpl);
    QOR3DBoundingSphere sphere;
    EXPECT_EQ(composite->GetBoundingSphere(sphere), E_FAIL);
    composite->SetRep(a, 1);
    // The same rep again adds no reference: one from CreateRep and one from the composite make 2.
    composite->SetRep(a, 1);
    EXPECT_EQ(a->GetRefCount(), 2u);
    EXPECT_EQ(composite->GetBoundingSphere(sphere), S_OK);
    EXPECT_EQ(sphere.GetRadius(), 5);
    composite->SetRep(b, 0);  // its reference on the former rep is ours now
    EXPECT_EQ(a->GetRefCount(), 2u);
    a->Release();
  }
  // A rep set with 0 isn't counted, so the end of the composite leaves b's single reference alone.
  EXPECT_EQ(b->GetRefCount(), 1u);
  a->Destroy();
  b->Destroy();
}

TEST(QORCompVizPrimitiveCache, CountsItsPrimitives) {
  auto* const face =
      new QORViz3DFace(nullptr, 0, nullptr, 0, nullptr, nullptr, 0, nullptr, 0, nullptr, 1, 0, nullptr);
  {
    const QORCompositeTPtr<QORCompVizPrimitiveCache> cache(new QORCompVizPrimitiveCacheDefaultImpl);
    EXPECT_EQ(cache->Insert(1, face), E_FAIL);
    EXPECT_EQ(cache->Insert(0, face), S_OK);
    EXPECT_EQ(cache->PushBack(face), S_OK);
    EXPECT_EQ(face->GetRefCount(), 3u);
    // Removes one of the two entries for the face, so the cache keeps one reference until it dies.
    EXPECT_EQ(cache->Erase(face), S_OK);
    EXPECT_EQ(cache->Size(), 1u);
    QORVizPrimitive* other = nullptr;
    size_t i = 5;
    EXPECT_EQ(cache->Find(other, i), E_FAIL);
    EXPECT_EQ(i, 5u);
  }
  EXPECT_EQ(face->GetRefCount(), 1u);
  face->Release();
}

TEST(QORCompModelIdentification, KeepsItsObjects) {
  struct Id : QORPLMIDHolder {
    // Counts in a variable of the test, which is declared outside the block and so outlives the
    // composite that deletes the holders.
    explicit Id(int& ended) : ended(ended) {}
    ~Id() override { ++ended; }
    int& ended;
  };
  int ended = 0;
  QOR3DCustomRep* const model = QOR3DCustomRep::CreateRep();
  {
    const QORCompositeTPtr<QORCompModelIdentification> composite(new QORCompModelIdentificationDefaultImpl);
    EXPECT_TRUE(composite->GetUuid().IsNull());
    QORPLMIDHolder* const id = new Id(ended);
    EXPECT_EQ(composite->SetPLMID(id), S_OK);
    // The same object again is no change; deleting the old one here would destroy the new one too.
    EXPECT_EQ(composite->SetPLMID(id), S_FALSE);
    EXPECT_EQ(composite->SetPLMID(new Id(ended)), S_OK);
    EXPECT_EQ(ended, 1);
    EXPECT_EQ(composite->SetModelIdentificator(model), S_OK);
    EXPECT_EQ(composite->SetModelIdentificator(QORModelIdentificator(model)), S_FALSE);
    EXPECT_EQ(model->GetRefCount(), 2u);
  }
  EXPECT_EQ(ended, 2);
  EXPECT_EQ(model->GetRefCount(), 1u);
  model->Destroy();
}

TEST(QORCompBoundingElement, TurnsSpheresIntoBoxes) {
  const QORCompositeTPtr<QORCompBoundingElement> element(new QORCompBoundingElementDefaultImpl);
  // A negative radius means half the edge of a cube: -2 gives half sizes of 2, and the sphere
  // around that cube has the radius 2 * sqrt(3) = 3.464.
  EXPECT_EQ(element->SetBoundingElement(QORMathVectorf(1, 2, 3), -2), S_OK);
  EXPECT_EQ(element->GetBoundingBox().GetHalfSize(), QORMathVectorf(2, 2, 2));
  EXPECT_FLOAT_EQ(element->GetBoundingElement().GetRadius(), 2 * std::sqrt(3.0f));
  EXPECT_EQ(element->SetBoundingElement(QORMathVectorf(), NAN), E_INVALIDARG);
  EXPECT_EQ(element->GetCenter(), QORMathVectorf(1, 2, 3));
  // Near 1e9 floats are 64 apart, so 1e9 - 2 and 1e9 + 2 both round to 1e9 and the box has no
  // width in x.
  EXPECT_EQ(element->SetBoundingElement(QORMathVectorf(1e9f, 0, 0), -2),
            S_OK);  // too small for the first axis
}

TEST(QORSGManager, ConvertsBetweenSpheresAndBoxes) {
  QORMathPoint min, max;
  const QOR3DBoundingSphere unit(QORMathPointf(), 1);
  EXPECT_EQ(QORSGManager::ConvertBE(unit, min, max, 0), S_OK);
  EXPECT_EQ(max, QORMathPoint(1, 1, 1));
  // Mode 1 takes the mean of the cube around the sphere, half size 1, and the cube inside it, 1 /
  // sqrt(3) = 0.5774: (1 + 0.5774) / 2 = 0.7887.
  QORSGManager::ConvertBE(unit, min, max, 1);
  EXPECT_NEAR(min.x, -0.7887, 1e-4);
  QOR3DBoundingSphere infinite = unit;
  infinite.SetInfinite();
  QORSGManager::ConvertBE(infinite, min, max, 0);
  // An infinite sphere has no box: both corners come out equal, in place of the values from the
  // call before.
  EXPECT_EQ(min, max);

  QOR3DBoundingSphere sphere;
  // The box has half sizes of 1. Mode 0 gives the sphere through its corners, sqrt(3); mode 1
  // gives the mean of that and the sphere that fits inside, (1.732 + 1) / 2 = 1.366.
  for (const auto& [mode, radius] :
       {std::pair(0, std::sqrt(3.0f)), std::pair(1, (std::sqrt(3.0f) + 1) / 2)}) {
    QORSGManager::ConvertBE(QORMathPoint(), QORMathPoint(2, 2, 2), sphere, mode);
    EXPECT_EQ(sphere.GetCenter(), QORMathPointf(1, 1, 1));
    EXPECT_FLOAT_EQ(sphere.GetRadius(), radius);
  }
}
