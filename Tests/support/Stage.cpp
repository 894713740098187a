/*
 * Renders small scenes into a picture of 200 by 150 pixels and builds the shapes that go into
 * them. The constructor makes the support and its viewpoint, Add puts reps into that viewpoint,
 * and Draw renders a frame and then has Grab copy it into _pixels, which At and GetPixels read. Of
 * the free functions, MakeFlatFace makes a primitive and MakeRep wraps one in a wide bounding
 * sphere, which MakeSquare and MakeBall replace with a closer one. MeasureBox leaves the picture
 * alone and sends a rep through a render that measures.
 */
#include "support/Stage.h"

#include <cmath>

#include "Image/QORPixelImage.h"
#include "Math/QORMathTransformation.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "drawing/QORGraphicsDriver.h"
#include "geometry/CreateBoundingSphere.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR4x4Matrix.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"

Stage::Stage(QORProjectionType projection, float unit) {
  QORSupport* const description = new QORSupport(Width, Height, nullptr);
  _support = createSupport(description, nullptr, nullptr);
  description->Release();

  // Half the picture is 150 / (2 * 50) = 1.5 units high, which at distance 10 gives atan(0.15),
  // about 8.5 degrees. So both projections show 50 pixels per unit at z = 0. The unit scales the
  // distances but not the angle: with a unit of 2, it takes a length of 2 to fill 50 pixels.
  constexpr float Distance = 10, HalfHeight = float{Height} / (2 * PixelsPerUnit);
  _viewpoint =
      new QOR3DViewpoint(QORMathPointf(0, 0, Distance * unit), QORMathDirectionf(0, 0, -1),
                         QORMathDirectionf(0, 1, 0), 0.1f * unit, 100 * unit, projection, Distance * unit);
  _viewpoint->SetAngle(static_cast<float>(std::atan(HalfHeight / Distance) * 180 / M_PI));
  _support->AddViewpoint(_viewpoint, 0);
  _support->SetBackgroundColor(0, 0, 0);
  _support->SetCullingPrecision(0);
}

Stage::~Stage() {
  _support->Release();
}

HRESULT Stage::MeasureBox(QORRep& rep, QORMathPoint& low, QORMathPoint& high) {
  QOR3DBoundingBoxRender render(*_support, QORMathTransformation(), QOR3DBoundingBoxRender::BoxOnly, false);
  render.SetFiltersApply(1);
  rep.Draw(render, 0);
  return render.GetBoundingBox(low, high);
}

void Stage::Add(QOR3DRep* rep) {
  _viewpoint->AddRep(rep);
}

void Stage::Draw() {
  _support->Draw();
  Grab();
}

void Stage::Grab() {
  QORPixelImage* const image = _support->GrabPixelImage(0, 0, Width, Height, nullptr, 0);
  const unsigned char* const bytes = image->GetPixelsToRead();
  // There are no pixels before the first grab, so At needs a Draw or Grab ahead of it.
  _pixels.resize(Width * Height);
  for (int y = 0; y < Height; ++y)
    for (int x = 0; x < Width; ++x) {
      // The image has its lowest row first, so row 0 of _pixels comes from row 149 of the image.
      // The first byte is widened to unsigned, as a shift by 24 could overflow an int.
      const unsigned char* const pixel = bytes + 4 * ((Height - 1 - y) * Width + x);
      _pixels[y * Width + x] = uint32_t{pixel[0]} << 24 | pixel[1] << 16 | pixel[2] << 8 | pixel[3];
    }
  image->Release();
}

QOR3DFaceGP* MakeFlatFace(std::span<const float> corners, const float* normal, const float* places) {
  const int floats = static_cast<int>(corners.size());
  std::vector<int> triangles;
  // A fan around the first corner, which is why the face must be convex. Indices count floats, not
  // corners: 4 corners are 12 floats and give (0, 3, 6) and (0, 6, 9), which are 12 / 3 - 2 = 2
  // triangles.
  for (int corner = 3; corner + 3 < floats; corner += 3)
    triangles.insert(triangles.end(), {0, corner, corner + 3});
  return new QOR3DFaceGP(corners.data(), floats, normal, normal ? 3 : 0, triangles.data(), floats / 3 - 2,
                         nullptr, 0, nullptr, nullptr, 0, nullptr, places, places ? 2 : 0, QORCopyArrays,
                         nullptr, nullptr);
}

QOR3DCustomRep* MakeRep(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& look) {
  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep(gp, look);
  rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(0, 0, 0), 5, 0));
  return rep;
}

QOR3DCustomRep* MakeSquare(float x, float y, float z, float size, uint32_t color) {
  const float points[] = {x - size, y - size, z, x + size, y - size, z,
                          x + size, y + size, z, x - size, y + size, z};
  const float normal[] = {0, 0, 1};
  QOR3DCustomRep* const rep = MakeRep(MakeFlatFace(points, normal), FaceLook(color));
  rep->SetBoundingElement(QORGetSphereAround(points, 4));
  return rep;
}

QOR3DCustomRep* MakeBall(float x, float y, float z, float radius, uint32_t color) {
  constexpr int Rings = 12, Sectors = 24;
  std::vector<float> points, normals;
  std::vector<int> triangles;
  // A grid of 13 by 25 vertices. The last column repeats the place of the first, so that no
  // triangle has to wrap around.
  for (int i = 0; i <= Rings; ++i)
    for (int j = 0; j <= Sectors; ++j) {
      const double latitude = M_PI * i / Rings, longitude = 2 * M_PI * j / Sectors;
      const float normal[3] = {static_cast<float>(std::sin(latitude) * std::cos(longitude)),
                               static_cast<float>(std::sin(latitude) * std::sin(longitude)),
                               static_cast<float>(std::cos(latitude))};
      const float center[3] = {x, y, z};
      for (int k = 0; k < 3; ++k) {
        normals.push_back(normal[k]);
        points.push_back(center[k] + radius * normal[k]);
      }
      if (i == Rings || j == Sectors) continue;
      // Offsets in floats again: for i = 1 and j = 2, first is 3 * 27 = 81 and below, one ring
      // further, is 81 + 75 = 156. The last ring and column start no quad, as they have no
      // neighbour to reach.
      const int first = 3 * (i * (Sectors + 1) + j), below = first + 3 * (Sectors + 1);
      for (const int index : {first, below, below + 3, first, below + 3, first + 3})
        triangles.push_back(index);
    }
  QOR3DCustomRep* const rep =
      MakeRep(new QOR3DFaceGP(points.data(), static_cast<int>(points.size()), normals.data(),
                              static_cast<int>(normals.size()), triangles.data(),
                              static_cast<int>(triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0,
                              nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr),
              FaceLook(color));
  rep->SetBoundingElement(QORGetSphereAround(points.data(), static_cast<int>(points.size() / 3)));
  return rep;
}

QOR3DBagRep* MakeBag(const QOR4x4Matrix& placement, QOR3DRep* child) {
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  bag->SetMatrix(placement);
  bag->AddChild(*child);
  return bag;
}
