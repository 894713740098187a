/*
 * Imports a city, fits a camera around it and saves one picture. The camera starts at the origin
 * with only its direction settled; the bounding box of the model then decides where it stands. The
 * canvas takes the camera over and draws when it saves.
 */
#include "City.h"

#include <cstdio>

#include "Canvas.h"
#include "Math/QORMathTransformation.h"
#include "System/QORUnicodeString.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "reps/QOR3DRep.h"
#include "scenegraph/QORSceneGraph.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

bool DrawCity(const std::string& file, const std::string& picture) {
  constexpr int Width = 1200, Height = 900;
  Canvas canvas(Width, Height);
  QORSupport* const support = canvas.GetSupport();
  QORSceneGraph city;
  if (!support || FAILED(city.ImportFromFile(file.c_str()))) {
    std::fprintf(stderr, "demo: cannot draw %s\n", file.c_str());
    return false;
  }
  support->SetViewMode(QORViewMaterials, 1);
  support->SetCullingPrecisionf(0);  // in a picture of a whole city, houses are small
  QORRep* const root = city.GetRootRep();
  auto* const viewpoint = new QOR3DViewpoint({0, 0, 0}, {0.5f, 0.75f, -0.4f}, {0, 0, 1}, 0.1f, 1000,
                                             QORProjectionPerspective, 50);
  viewpoint->AddRep(static_cast<QOR3DRep*>(root));
  QOR3DBoundingBoxRender box(*support, QORMathTransformation(), QOR3DBoundingBoxRender::BoxOnly, false);
  root->Draw(box, 0);
  QORMathPoint min, max;
  if (SUCCEEDED(box.GetBoundingBox(min, max))) {
    // The sphere encloses the box: its centre is the middle of the box and its radius half the
    // diagonal. A flat box of 300 by 400 gives 250. Without a box the camera stays as it was made.
    const QOR3DBoundingSphere sphere(QORMathPointf(min + (max - min) * 0.5),
                                     static_cast<float>((max - min).Norm() / 2));
    viewpoint->Reframe(Width, Height, support->GetMMInSupportUnit(), support->GetRatioWH(), sphere);
  }
  canvas.Add(viewpoint, 0, 0, Width, Height);
  return canvas.Save(picture);
}
