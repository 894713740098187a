/*
 * Checks that an assembly drawn in batches shows the same as its parts drawn one by one, and that
 * an edit inside it ends the batching. Assembly builds the parts and their bags and puts the
 * batching parameters on the inner bag. The tests ask the drawable of that bag for its geometries
 * first and then for the draw information of each, and Shown adds up what the draws contain.
 * Further tests cover the occurrences an observer counts, the use of factories, equal materials
 * and the clustering of numbers.
 */
#include <functional>

#include "BuiltInfo.h"
#include "base/QORVizStaticCodeExtension.h"
#include "batching/KMeans1D.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "reps/QOR3DBagRep.h"
#include "support/BoxBodies.h"
#include "support/Stage.h"

namespace {

using namespace BoxBodies;
using Parameters = QORCompDrawInformations::BatchingParameters;

constexpr int Parts = 12, Colors = 3;

// A quarter turn that sends x to y and y to minus x, with z doubled, so the determinant is 2. The
// last four numbers are the translation: part 3 lands at 15, 1, 0.
QOR4x4Matrix Place(int part) {
  const double turned[] = {0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 2, 0, 5.0 * part, 1, 0, 1};
  return QOR4x4Matrix(turned);
}

uint32_t ColorOf(int part) {
  // The remainder is taken before the shift, so colours repeat every three parts: part 4 gives
  // 0x200 | 0xFF = 0x2FF, the same as part 1.
  return 0x100u << part % Colors | 0xFF;
}

QORSurfacicRep* MakePart(int part) {
  QORSurfacicRep* const body = MakeSurfacicBody();
  // Face and wire get one colour, so wires can later be looked up by ColorOf.
  body->SetGeomFaceAttribut(0, FaceLook(ColorOf(part)));
  body->SetGeomEltAttribut(QORWireEdge, 0, LineLook(ColorOf(part)));
  return body;
}

// An assembly that may be batched, of parts in bags that place them. The first part occurs twice.
struct Assembly {
  explicit Assembly(const Parameters& parameters = {})
      : root(QOR3DBagRep::CreateRep()), bag(QOR3DBagRep::CreateRep()) {
    for (int i = 0; i < Parts; ++i) {
      parts.push_back(MakePart(i));
      bags.push_back(MakeBag(Place(i), parts.back()));
      bag->AddChild(*bags.back());
    }
    // Makes 13 occurrences of 12 parts, so expected totals use Parts + 1.
    bag->AddChild(*MakeBag(Place(Parts), parts[0]));
    auto* const informations = new QORCompDrawInformationsImpl;
    // The parameters are filled in before the ring takes the composite, so they are in place when
    // the bag is first asked for its draws.
    informations->GetBatchingParameters() = parameters;
    QORSGGetRenderRing(bag, true)->AddComposite(QORSGCompositeRing::CompositePtr(informations),
                                                QORRingAnnounce);
    root->AddChild(*bag);
  }

  // Only the root is held for destruction. The bag, parts and bags are plain pointers to be used
  // while the root lives.
  const Own<QOR3DBagRep> root;
  QOR3DBagRep* const bag;
  std::vector<QORSurfacicRep*> parts;
  std::vector<QOR3DBagRep*> bags;
};

TEST(Batching, FewDrawsShowWhatAllPartsShow) {
  const Own<QORRep> part(MakePart(0));
  std::shared_ptr<vIDrawable> drawable;
  RetrievevIDrawable(drawable, part.get());
  vDrawInformation* alone = nullptr;
  ASSERT_EQ(drawable->ComputeDrawInfo(*part, 0, alone), S_OK);
  // The sums of a single part, by which the assembly's totals are measured.
  const Shown one(*alone, Shaded);

  for (const Parameters& parameters : {Parameters{}, Parameters{4, 0, true, false},
                                       Parameters{2, 0, true, true}, Parameters{1, 0, false, false}}) {
    const Assembly assembly(parameters);
    RetrievevIDrawable(drawable, static_cast<QORRep*>(assembly.bag));
    unsigned count = 0;
    const QOR4x4Matrix* matrices = nullptr;
    const QOR3DBoundingSphere* spheres = nullptr;
    vDrawableData* data = nullptr;
    ASSERT_EQ(
        drawable->GetNumberOfGeometries(*assembly.bag, vIDrawable::KeptByRep, count, matrices, spheres, data),
        S_OK);
    // With baked matrices the whole assembly is one geometry; otherwise there is one for each
    // occurrence.
    EXPECT_EQ(count, parameters.m_BakeOccurrenceMatrices ? 1u : Parts + 1u);
    double volume = 0, wires = 0;
    int triangles = 0, points = 0, draws = 0;
    for (unsigned i = 0; i < count; ++i) {
      vDrawInformation* info = nullptr;
      ASSERT_EQ(drawable->ComputeDrawInfo(*assembly.bag, i, info), S_OK);
      const Shown shown(*info, Shaded);
      // A baked volume already includes the factor 2 of Place, and an unbaked one gets it here
      // from the determinant. Both ways the total is 2 * Volume * 13.
      volume += shown.volume * matrices[i].GetDeterminant();
      triangles += shown.triangles;
      points += shown.points;
      draws += shown.draws;
      for (int color = 0; color < Colors; ++color) {
        const auto found = shown.lengths.find(ColorOf(color));
        // A colour may be missing from a geometry that holds a single part, so it is looked up
        // without adding it. Lines of other colours do not count.
        wires += found != shown.lengths.end() ? found->second : 0;
      }
      // The 13 placements run from x = 0 to 60, so a sphere around all of them needs a radius of
      // at least 5 * 12 / 2 = 30.
      EXPECT_GE(spheres[i].GetRadius(), count == 1 ? 5 * Parts / 2 : 1);
    }
    EXPECT_EQ(triangles, one.triangles * (Parts + 1));
    EXPECT_EQ(points, Parts + 1);
    EXPECT_NEAR(volume, 2 * Volume * (Parts + 1), 1e-3);
    EXPECT_NEAR(wires, Parts + 1, 1e-3);
    if (count == 1) {
      // For three colours that is at most 8 draws for each level of detail, however many parts
      // there are.
      EXPECT_LE(draws, parameters.m_LODCount * (2 * Colors + 2))
          << "a colour each for faces and wires, edges, points";
    }
  }
}

TEST(Batching, AnEditedAssemblyIsDrawnPartByPart) {
  using Edit = std::function<void(Assembly&)>;
  // Made once for all edits, because the material edit captures it by reference.
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  const std::pair<const char*, Edit> edits[] = {
      {"moved", [](Assembly& all) { all.bags[3]->SetMatrix(Place(20)); }},
      {"recoloured", [](Assembly& all) { all.parts[3]->SetGeomFaceAttribut(0, FaceLook(0xFFFFFFFF)); }},
      {"hidden", [](Assembly& all) { all.bags[3]->SetShowMode(1, 0); }},
      {"changed",
       [](Assembly& all) { all.parts[3]->AddGeomFace(MakeFaceGP(MakeBoxFace<uint8_t>(true)), nullptr); }},
      {"added", [](Assembly& all) { all.bag->AddChild(*MakePart(1)); }},
      {"removed", [](Assembly& all) { all.bags[3]->Destroy(); }},
      {"material", [&](Assembly& all) {
         all.parts[3]->AddMaterialApplication(QORMaterialApplication(material.get(), 1, 1));
       }}};
  for (const auto& [what, edit] : edits) {
    Assembly assembly;
    // Declared after the assembly, so it is destroyed before the reps it observes.
    const Held<VisSGOccurrenceObserver> observer(VisSGOccurrenceObserver::CreateObserver(nullptr, false));
    observer->ListenToMatrixFeature(false);
    observer->RegisterRootRep(*assembly.root);
    const auto count = [&] {
      // The counters are read only after the post process has taken in the last change.
      observer->UpdatePostProcess();
      return observer->GetNotificationCounters().alive;
    };
    EXPECT_EQ(count(), 1u) << "the bag is drawn as a unit";
    assembly.bag->SetMatrix(Place(1));
    EXPECT_EQ(count(), 1u) << "and moves as one";
    edit(assembly);
    // Hiding or removing the bag of part 3 leaves 12 of the 13 occurrences, so the bound is Parts
    // rather than Parts + 1.
    EXPECT_GE(count(), static_cast<unsigned>(Parts)) << what;
    EXPECT_EQ(assembly.root->GetChildren()->Size(), 1);
  }
}

// The first request builds all, so streams that batches share are of one factory.
TEST(Batching, OneFactoryMakesAllBatches) {
  const Assembly assembly({1, 0, false, false});
  std::shared_ptr<vIDrawable> drawable;
  RetrievevIDrawable(drawable, static_cast<QORRep*>(assembly.bag));
  unsigned count = 0;
  const QOR4x4Matrix* matrices;
  const QOR3DBoundingSphere* spheres;
  vDrawableData* data = nullptr;
  drawable->GetNumberOfGeometries(*assembly.bag, vIDrawable::KeptByRep, count, matrices, spheres, data);
  ASSERT_GT(count, 1u);
  // The second factory refuses its very first request. The later geometries can thus succeed only
  // if everything they need was made with the first one.
  Factory first, refusing({}, 0);
  for (unsigned i = 0; i < count; ++i) {
    vDrawInformation* info = nullptr;
    drawable->ComputeDrawInfoWithFactory(*assembly.bag, i, info, i == 0 ? first : refusing,
                                         vIDrawable::KeptByCaller, data);
    // KeptByCaller leaves each information to the test, and the temporary owner destroys it at the
    // end of the statement.
    EXPECT_TRUE(Own<vDrawInformation>(info)) << i;
  }
}

TEST(Batching, EqualMaterialsShareADrawWhoeverAppliesThem) {
  const Held<QORGraphicMaterial> materials[] = {Held<QORGraphicMaterial>(new QORGraphicMaterial),
                                                Held<QORGraphicMaterial>(new QORGraphicMaterial)};
  const Assembly assembly;
  for (int i = 0; i < Parts; ++i) {
    // Equal face colours leave the material as the one thing that could split the draws. The two
    // materials are separate objects with the same content.
    assembly.parts[i]->SetGeomFaceAttribut(0, FaceLook(0xFF));
    assembly.parts[i]->AddMaterialApplication(QORMaterialApplication(materials[i % 2].get(), 1, 1));
  }
  std::shared_ptr<vIDrawable> drawable;
  RetrievevIDrawable(drawable, static_cast<QORRep*>(assembly.bag));
  unsigned count = 0;
  const QOR4x4Matrix* matrices;
  const QOR3DBoundingSphere* spheres;
  vDrawableData* data = nullptr;
  vDrawInformation* info = nullptr;
  drawable->GetNumberOfGeometries(*assembly.bag, vIDrawable::KeptByRep, count, matrices, spheres, data);
  ASSERT_EQ(drawable->ComputeDrawInfo(*assembly.bag, 0, info), S_OK);
  // At most 6 draws for 12 parts, so a draw for each application would fail.
  EXPECT_LE(Shown(*info, QORViewFaces | QORViewMaterials).draws, Parts / 2);
}

TEST(Batching, ClustersHoldNeighbours) {
  // Sorted, the pairs are 1 and 1.5, 5 and 5.5, 100 and 104. The first centre is (1 + 1.5) / 2 =
  // 1.25, and the NaN shows up in no cluster.
  const float values[] = {5, 1, 100, 1.5f, 104, 5.5f, NAN};
  const auto clusters = KMeans1D(values, 3);
  ASSERT_EQ(clusters.size(), 3u);
  EXPECT_FLOAT_EQ(clusters[0].center, 1.25f);
  EXPECT_EQ(clusters[1].largest, 5.5f);
  EXPECT_EQ(clusters[2].largest, 104);
  // Fewer clusters than asked for come back when the values do not differ.
  EXPECT_EQ(KMeans1D(std::vector<float>(9, 2.f), 4).size(), 1u);
  EXPECT_TRUE(KMeans1D({}, 4).empty());
}

}  // namespace
