/*
 * Draws one field of 64 small assemblies by four rendering paths, so that the pictures can be
 * compared. DrawRoads runs Draw once per path; Draw builds a fresh scene, changes the quality and
 * the engine switch on the support of its own canvas, and saves. Nothing is shared between two
 * runs but the constants.
 */
#include "Roads.h"

#include <cmath>

#include "Canvas.h"
#include "composites/QORCompDrawInformations.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "environment/QORVisRenderingQualityManager.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORSupportTypes.h"
#include "reps/QOR3DBagRep.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// The order matters: the values index fileNames, and road >= Engine in Draw takes in Batches too.
enum Road { DisplayLists, DrawInformation, Engine, Batches };
constexpr const char* fileNames[] = {"road-lists.png", "road-information.png", "road-engine.png",
                                     "road-batches.png"};

// A pillar between two slabs, with a ball on top.
QOR3DBagRep* MakePiece(int column, int row) {
  const uint32_t colors[] = {0x7C9CC8FF, 0xE0A840FF, 0xD06858FF, 0x70B070FF};
  QOR3DCanonicalRep* const parts[] = {
      QOR3DCanonicalCuboidRep::CreateRep({-0.4, -0.4, 0}, {0.8, 0, 0}, {0, 0.8, 0}, {0, 0, 0.2}),
      QOR3DCanonicalCylinderRep::CreateRep({0, 0, 0.2}, {0, 0, 1.2}, 0.2),
      QOR3DCanonicalCuboidRep::CreateRep({-0.3, -0.3, 1.2}, {0.6, 0, 0}, {0, 0.6, 0}, {0, 0, 0.1}),
      QOR3DCanonicalSphereRep::CreateRep({0, 0, 1.6}, 0.3)};
  QOR3DBagRep* const piece = QOR3DBagRep::CreateRep();
  // The colour moves on with each part: in column 1, row 2 the four parts take colours 3, 0, 1, 2.
  for (int i = 0; QOR3DCanonicalRep* const part : parts) {
    part->SetGeomSag(0.003f);
    part->SetGraphicAttributeSet(
        QORGraphicAttributeSet::FromRGBA(colors[(column + row + i++) % 4], QORTypeVolume));
    piece->AddChild(*part);
  }
  // The shift stands in the last four numbers: column 2, row 3 turns by 1 radian and moves to
  // (2.4, 3.6).
  const double angle = 0.2 * (column + row);
  const double matrix[] = {
      std::cos(angle), std::sin(angle), 0, 0, -std::sin(angle), std::cos(angle), 0, 0, 0, 0, 1, 0,
      1.2 * column,    1.2 * row,       0, 1};
  piece->SetMatrix(QOR4x4Matrix(matrix));
  return piece;
}

QOR3DBagRep* MakeScene(bool withBatches) {
  constexpr int Side = 8;
  QOR3DBagRep* const scene = QOR3DBagRep::CreateRep();
  // Pieces stand from 0 to 7 * 1.2 = 8.4, so their middle is the 4.2 that Draw looks at.
  for (int i = 0; i < Side * Side; ++i) scene->AddChild(*MakePiece(i % Side, i / Side));
  if (withBatches)
    QORSGGetRenderRing(scene, true)
        ->AddComposite(QORSGCompositeRing::CompositePtr(new QORCompDrawInformationsImpl), QORRingAnnounce);
  return scene;
}

bool Draw(Road road, const std::string& path) {
  constexpr int Width = 800, Height = 500;
  QOR3DViewpoint* const viewpoint = LookAt({4.2f, 4.2f, 0}, {-4, -9, 9}, 17, 1, 50, 18);
  viewpoint->AddRep(MakeScene(road == Batches));
  Canvas canvas(2 * Width, 2 * Height);
  canvas.Add(viewpoint, 0, 0, 2 * Width, 2 * Height);
  if (QORSupport* const support = canvas.GetSupport()) {
    VisQualityData quality = support->GetLetter().GetCurrentQuality(true);
    quality.ForceCompiledPath = road == DrawInformation;
    // The quality is a copy until it is handed back here.
    support->GetLetter().ModifyQuality(VisQuality::Static, quality);
    QORVisRenderingQualityManager::ForceActivateOptimizedRendering(*support, road >= Engine);
  }
  return canvas.Save(path, 2);
}

}  // namespace

bool DrawRoads(const std::string& folder) {
  bool areDrawn = true;
  // The &= does not stop at a failure, so the other pictures are still drawn.
  for (const Road road : {DisplayLists, DrawInformation, Engine, Batches})
    areDrawn &= Draw(road, folder + "/" + fileNames[road]);
  return areDrawn;
}
