/*
 * Checks that a uniform lattice, one motif repeated at integer cells of a grid, draws like the
 * same motifs placed singly in a bag, with instancing and without. It also sends lattices through
 * a streamer and compares the copy's picture with a fresh one's, reads the colour back through
 * QORRepGeometry, and picks a cell that a clipping plane exposes. The helpers return newly made
 * reps; GetCoverage hands its rep to a stage of its own, so a rep is made anew for each picture.
 */
#include <gtest/gtest.h>

#include "Math/QORMathTransformation.h"
#include "clouds/QOR3DUniformLatticeRep.h"
#include "io/QORKdopImpostorRepManager.h"
#include "materials/QORGraphicMaterial.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QORRepGeometry.h"
#include "stream/QORStreamer.h"
#include "support/Held.h"
#include "support/Stage.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

using Lattice = QOR3DUniformLatticeRep;

QOR3DRep* MakeCube() {
  QORRep* cube = nullptr;
  QORKdopImpostorRepManager::CreateCuboid({0, 0, 0}, {0.3f, 0.3f, 0.3f}, 1, 0, 0, 1, cube);
  return static_cast<QOR3DRep*>(cube);
}

// Of a cross with an arm that points forward.
const std::vector<int> Cells = {0, 0, 0, 1, 0, 0, 2, 0, 0, 1, 1, 0, 1, -1, 0, 1, 0, 1, 1, 0, 2, 1, 0, 0};

// The axes of the grid are turned and stretched, those of the motifs aren't.
const QORMathTransformation Grid(QORMathVector(0.4, 0.1, 0), QORMathVector(-0.1, 0.5, 0),
                                 QORMathVector(0, 0.1, 0.4), QORMathVector(-0.6, 0.1, 0));

// The eight triples name seven cells, as 1, 0, 0 occurs twice; the bag of motifs repeats it too.
// The motif is held here just for the call.
Lattice* MakeLattice(bool instancing) {
  const Held<QOR3DRep> motif(MakeCube());
  return Lattice::CreateRep(static_cast<QORSurfacicRep*>(motif.get()), &Grid,
                            static_cast<unsigned>(Cells.size() / 3), Cells.data(), instancing);
}

// So many cells deep that one sees only the outer ones from outside.
Lattice* MakeDeepLattice(const QORMathTransformation& grid, bool instancing) {
  constexpr int Side = 11;
  std::vector<int> cells;
  // Counts in base 11 with the first index running fastest: i = 135 gives the cell 3, 1, 1.
  for (int i = 0; i < Side * Side * Side; ++i)
    cells.insert(cells.end(), {i % Side, i / Side % Side, i / Side / Side});
  const Held<QOR3DRep> motif(MakeCube());
  return Lattice::CreateRep(static_cast<QORSurfacicRep*>(motif.get()), &grid,
                            static_cast<unsigned>(cells.size() / 3), cells.data(), instancing);
}

QOR3DRep* MakeBagOfMotifs() {
  QOR3DBagRep* const all = QOR3DBagRep::CreateRep();
  for (size_t i = 0; i < Cells.size(); i += 3) {
    // Just the origin of a cell goes through the grid, and the motif is then shifted there, so it
    // keeps its own axes. Cell 1, 1, 0 lands at (-0.3, 0.7, 0).
    const QORMathPoint place = Grid * QORMathPoint(Cells[i], Cells[i + 1], Cells[i + 2]);
    all->AddChild(*MakeBag(QOR4x4Matrix(QORMathVectorf(QORMathVector(place))), MakeCube()));
  }
  return all;
}

std::vector<bool> GetCoverage(QOR3DRep* rep, QORProjectionType projection, const QOR4x4Matrix& placement) {
  Stage stage(projection);
  stage.Add(MakeBag(placement, rep));
  stage.Draw();
  std::vector<bool> covered;
  // Reduces a pixel to lit or not, without its lowest byte, so that shades may differ between two
  // ways of drawing.
  for (const uint32_t pixel : stage.GetPixels()) covered.push_back(pixel >> 8 != 0);
  return covered;
}

Held<Lattice> Copy(Lattice& lattice) {
  QORStreamer writer;
  lattice.Stream(writer, 0);
  QORStreamer reader(writer.GetBuffer(), writer.GetLength(), writer.GetCurrentVersion());
  Held<Lattice> copy(Lattice::CreateRep());
  copy->UnStream(reader);
  EXPECT_FALSE(reader.IsCorrupted());
  return copy;
}

}  // namespace

TEST(QOR3DUniformLatticeRep, CoversWhatABagOfMotifsDoes) {
  // The third one mirrors: its determinant is -1.3 * 0.8 * 1 = -1.04, which reverses the winding
  // of the faces. It also stretches and skews.
  const QOR4x4Matrix placements[] = {
      QOR4x4Matrix(), QOR4x4Matrix(QORMathVectorf(0.5f, 0.7f, 0.2f), QORMathPointf()),
      QOR4x4Matrix(QORMathVector(-1.3, 0, 0), {0, 0.8, 0}, {0, 0.3, 1}, {0.1, 0, 0.2})};
  for (const auto projection : {QORProjectionParallel, QORProjectionPerspective}) {
    for (const QOR4x4Matrix& placement : placements) {
      const auto expected = GetCoverage(MakeBagOfMotifs(), projection, placement);
      EXPECT_GT(std::ranges::count(expected, true), 1000);
      EXPECT_EQ(GetCoverage(MakeLattice(false), projection, placement), expected);
      EXPECT_EQ(GetCoverage(MakeLattice(true), projection, placement), expected);
      EXPECT_EQ(GetCoverage(Copy(*Held<Lattice>(MakeLattice(false))).release(), projection, placement),
                expected);
    }
  }
}

TEST(QOR3DUniformLatticeRep, ShowsAlikeFromAFile) {
  const Held<QORGraphicMaterial> green(new QORGraphicMaterial);
  green->SetColor(QORDiffuseColor, 0, 1, 0);
  const auto draw = [&](QOR3DRep* lattice) {
    Stage stage;
    stage.GetSupport().SetViewMode(QORViewMaterials, 1);
    QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(), lattice);
    bag->SetGraphicMaterial(green.get());
    bag->SetMaterialInheritance(1);
    stage.Add(bag);
    stage.Draw();
    return stage.GetPixels();
  };
  for (const bool instancing : {false, true}) {
    const Held<Lattice> lattice(MakeLattice(instancing));
    EXPECT_TRUE(draw(Copy(*lattice).release()) == draw(MakeLattice(instancing))) << instancing;
  }
}

TEST(QOR3DUniformLatticeRep, ReadersFindTheColourThatItShows) {
  Lattice* const lattice = MakeLattice(true);
  const uint32_t color = QORRepGeometry(*lattice).GetLook(0).GetSecondWord();
  Stage stage;
  stage.Add(lattice);
  stage.Draw();
  EXPECT_GT(std::ranges::count(stage.GetPixels(), color), 100);
}

TEST(QOR3DUniformLatticeRep, AnEyeInItsMiddleSeesAllCells) {
  // The middle layer, number 5, gets to z = 5 + 20 - 15.5 = 9.5 and the next one to 10.5, so the
  // eye at 10 sits between two layers. Leaving out inner cells, which can't be seen from outside,
  // would show here.
  const QORMathTransformation grid({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {20, 20, 20});
  // The eye of a stage looks down from z = 10.
  const QOR4x4Matrix placement(QORMathVectorf(-25.2f, -25.2f, -15.5f));
  const auto draw = [&](bool instancing) {
    return GetCoverage(MakeDeepLattice(grid, instancing), QORProjectionPerspective, placement);
  };
  EXPECT_EQ(draw(false), draw(true));
}

TEST(QOR3DUniformLatticeRep, ClicksFindTheDeepCellsThatAPlaneLaysOpen) {
  Stage stage;
  stage.Add(MakeDeepLattice({{0.5, 0, 0}, {0, 0.5, 0}, {0, 0, 0.5}, {-2.5, -2.5, -2.5}}, true));
  stage.GetViewpoint().SetMain3DViewpoint(1);
  float middle[] = {0, 0, 0}, kept[] = {0, 0, -1};
  // The plane passes through z = 0, where layer 5 of 0 to 10 lies: -2.5 + 5 * 0.5 = 0.
  stage.GetSupport().AddClippingPlane(1, middle, kept, 0);
  QORPickPathList hits;
  QORPickingRender pick(stage.GetSupport(), 100, 75, 0, 0, hits);
  pick.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
  hits.SortGraphicAttributeSet(QORPickNearest);
  // Without a hit the test has to stop here, since the next line reads the first path, which after
  // the sorting is the nearest.
  ASSERT_GT(hits.GetPathCount(), 0);
  EXPECT_GT(hits.GetPickPathList()[0]->GetGlobalIntersectionPoint().z, -0.25f);
}
