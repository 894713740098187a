// Areas of drawings: what lies on them in space, and how large ones become triangles.

#include <algorithm>
#include <cmath>
#include <ctime>
#include <functional>
#include <gtest/gtest.h>
#include <numbers>

#include "Image/QORPixelImage.h"
#include "System/QORHolder.h"
#include "drawing/QORGraphicsDriver.h"
#include "geometry/QOR3x3Matrix.h"
#include "materials/QORGraphicMaterial.h"
#include "primitives/QORGPTypes.h"
#include "reps/QOR3DBagRep.h"
#include "support/Stage.h"
#include "support/l_QORSupport.h"
#include "twod/QOR2DAnnotationTextGP.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DImagePixelGP.h"
#include "twod/QOR2DLineGP.h"
#include "twod/QOR2DMarkerGP.h"
#include "twod/QOR2DRectangleGP.h"
#include "twod/QOR2DTo3DRep.h"

namespace {

constexpr uint32_t Blue = 0x0040C0FF, Yellow = 0xFFFF00FF;

// Wraps a primitive in a rep and hands it to the bag. The bounding box is given by hand and has to
// hold all that is drawn; the floor of the first test, from -2 to 2, fills it exactly.
QOR2DCustomRep* Add(QOR2DBagRep& bag, QORGraphicPrimitive* gp, uint32_t color) {
  QORGraphicAttributeSet look = FaceLook(color);
  look.SetThickness(5);
  QOR2DCustomRep* const rep = QOR2DCustomRep::CreateRep(gp, look);
  rep->SetBoundingElement(QOR2DBoundingBox(-2, 2, -2, 2));
  bag.AddChild(*rep);
  return rep;
}

// Turned, so that nothing lies along an axis.
struct Outline {
  void Add(std::initializer_list<std::pair<double, double>> corners) {
    // 0.8 * 0.8 + 0.6 * 0.6 = 1, so the turn keeps lengths and areas, and the expected areas can
    // be worked out from the corners as they are passed in.
    constexpr double Cos = 0.8, Sin = 0.6;
    for (const auto& [x, y] : corners)
      points.push_back(static_cast<float>(x * Cos - y * Sin)),
          points.push_back(static_cast<float>(x * Sin + y * Cos));
  }
  // Ends a polygon of its own by noting four corners. Add alone notes none, so a caller can build
  // one polygon from many calls and push its count at the end, as comb and gear do.
  void AddBox(double left, double bottom, double right, double top) {
    Add({{left, bottom}, {right, bottom}, {right, top}, {left, top}});
    counts.push_back(4);
  }

  std::vector<float> points;
  std::vector<int> counts;
};

struct Triangles {
  explicit Triangles(const Outline& outline) {
    float* const given = const_cast<float*>(outline.points.data());
    // The pointer goes in with the given points and may come back with another array, which then
    // has to be freed below.
    float* all = given;
    int count, *sizes, *kinds, *indices;
    TesselationOpt(&all, static_cast<int>(outline.counts.size()), outline.counts.data(), &count, &sizes,
                   &kinds, &indices, 0, &pointCount);
    const int* next = indices;
    // Reads kind 4 as separate triangles of three corners; kind 6 as a fan around corner 0;
    // anything else as a strip, in which a new corner closes a triangle with the two before it.
    // The corners of all pieces follow each other in one array, so next moves on by the size of
    // the piece just read.
    for (int i = 0; i < count; next += sizes[i++])
      for (int last = 2; last < sizes[i]; last += kinds[i] == 4 ? 3 : 1) {
        // Indices count from 1 and a point has two floats: index 3 on axis 1 reads all[5].
        const auto get = [&](int corner, int axis) { return double{all[2 * (next[corner] - 1) + axis]}; };
        const int first = kinds[i] == 6 ? 0 : last - 2;
        // Half the cross product, without its sign because the triangles of a strip alternate in
        // direction. Triangles that overlap therefore add up and make the sum too large.
        area += std::abs((get(last - 1, 0) - get(first, 0)) * (get(last, 1) - get(first, 1)) -
                         (get(last, 0) - get(first, 0)) * (get(last - 1, 1) - get(first, 1))) /
                2;
      }
    if (all != given) std::free(all);
    for (int* const array : {sizes, kinds, indices}) std::free(array);
  }

  double area = 0;
  long long pointCount = 0;
};

}  // namespace

// Floor and group lie in one plane, so their order has to tell which is on top. Pixels are counted
// by red, which the blue floor lacks and the yellow or white parts have in full; the count must be
// the same with the floor shown or hidden.
TEST(Areas, OfASheetInSpaceHideNothingThatCameLater) {
  const float corner[] = {-0.8f, -0.8f}, line[] = {-0.8f, -0.5f, 0.7f, 0.6f, 0.8f, -0.7f};
  const QORHolder<QORPixelImage> image(new QORPixelImage(20, 20, RGB));
  std::fill_n(image->GetPixelsToModify(), 20 * 20 * 3, static_cast<unsigned char>(255));
  const std::function<QORGraphicPrimitive*()> kinds[] = {
      [] { return new QOR2DRectangleGP(QORFilled, -1, -1, 1, 1); },
      [&] { return new QOR2DLineGP(line, 3, QORCopyPoints, QORLineOpen); },
      [&] { return new QOR2DMarkerGP(corner, 1, FILLED_CIRCLE, 1); },
      [] {
        return new QOR2DAnnotationTextGP({0, 0}, "Halle", BASECENTER, 0, 0);
      },
      [&] {
        return new QOR2DImagePixelGP({0, 0}, image.get(), 0, 0, 0);
      }};
  for (const auto& make : kinds)
    for (const auto projection : {QORProjectionParallel, QORProjectionPerspective})
      for (const bool hasEngine : {false, true}) {
        Stage stage(projection);
        stage.GetSupport().GetLetter().ForceActivateOptimizedRendering(hasEngine);
        QOR2DBagRep *const plan = QOR2DBagRep::CreateRep(), *const group = QOR2DBagRep::CreateRep();
        // Both vectors are 0.5 long, so the group is drawn at half size, turned by about 53
        // degrees.
        group->SetMatrix(QOR3x3Matrix(QORMathVector2Df(0.3f, 0.4f), QORMathVector2Df(-0.4f, 0.3f),
                                      QORMathPoint2Df(0.2f, 0)));
        QOR2DCustomRep* const floor = Add(*plan, new QOR2DRectangleGP(QORFilled, -2, -2, 2, 2), Blue);
        Add(*group, make(), Yellow);
        plan->AddChild(*group);
        stage.Add(QOR2DTo3DRep::CreateRep(plan, {0.1f, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0));
        for (const QORMathDirectionf& sight :
             {QORMathDirectionf(0.3f, 0.5f, -0.8f), QORMathDirectionf(-0.7f, 0.2f, -0.5f),
              QORMathDirectionf(0.1f, 0.9f, -0.4f)}) {
          stage.GetViewpoint().Set(QORMathPoint() - QORMathVector(sight) * 10, sight, {0, 0, 1});
          const auto count = [&](int isFloorHidden) {
            floor->SetShowMode(isFloorHidden, 0);
            stage.Draw();
            return std::ranges::count_if(stage.GetPixels(), [](uint32_t color) { return color >> 24 > 100; });
          };
          const auto alone = count(1);
          // Without this, a part that isn't drawn at all would pass, with 0 pixels in both counts.
          EXPECT_GT(alone, 20);
          EXPECT_EQ(count(0), alone) << &make - kinds << ' ' << sight.x << ' ' << hasEngine;
        }
      }
}

TEST(Areas, LetPartsBehindThemShowBelowAnyMaterial) {
  const auto draw = [](bool hasMaterial) {
    QOR2DBagRep* const plan = QOR2DBagRep::CreateRep();
    // The second look replaces the opaque one: yellow with an alpha of 0x80, about half, over a
    // blue square one unit behind it.
    Add(*plan, new QOR2DRectangleGP(QORFilled, -1, -1, 1, 1), Yellow)
        ->SetAttribut(0, {0xFF0404B0, 0xFFFF0080});
    QOR3DBagRep* const sheet =
        MakeBag(QOR4x4Matrix(), QOR2DTo3DRep::CreateRep(plan, {}, {1, 0, 0}, {0, 1, 0}, 0));
    const QORHolder<QORGraphicMaterial> material(new QORGraphicMaterial);
    material->SetMaterialPropertiesActivation(1);
    sheet->SetMaterialInheritance(1);
    if (hasMaterial) sheet->SetGraphicMaterial(material.get());
    Stage stage;
    stage.GetSupport().GetLetter().ForceActivateOptimizedRendering(false);
    stage.GetSupport().SetViewMode(QORViewMaterials, 1);
    stage.Add(sheet);
    stage.Add(MakeSquare(0, 0, -1, 0.5f, Blue));
    stage.Draw();
    return stage.At(Stage::Width / 2, Stage::Height / 2);
  };
  EXPECT_EQ(draw(true), draw(false));
}

TEST(Areas, WithThousandsOfCornersBecomeTrianglesInAMoment) {
  constexpr int Count = 20000;
  constexpr double Size = 1000, Step = Size / Count;
  constexpr double Pi = std::numbers::pi;
  Outline slots, comb, gear;
  slots.AddBox(0, 0, Size, Size);
  for (int i = 0; i < Count; ++i) {
    const double x = i * Step;
    // A slot is half a step wide and 800 high: 20000 * 0.025 * 800 = 400000 of the million are cut
    // out, which leaves 0.6. The slots turn the same way as the sheet around them and still have
    // to count as holes.
    slots.AddBox(x + Step / 4, 100, x + Step * 3 / 4, 900);
    comb.Add({{x, 100}, {x, 900}, {x + Step / 2, 900}, {x + Step / 2, 100}});
    for (int corner = 0; corner < 4; ++corner) {
      // Corners 0 and 3 lie at radius 200, corners 1 and 2 at 500. The products of neighbouring
      // radii add up to 490000 = 700 * 700 for one tooth, and half of that times the full angle
      // gives the expected Pi / 4 * 700 * 700.
      const double angle = Pi / 2 * (4 * i + corner) / Count, radius = corner % 3 == 0 ? 200 : 500;
      gear.Add({{radius * std::cos(angle), radius * std::sin(angle)}});
    }
  }
  gear.counts.push_back(4 * Count);
  // The back of the comb closes the outline: 1000 * 50 for the back and 400000 for the teeth make
  // Size * 450.
  comb.Add({{Size, 100}, {Size, 50}, {0, 50}});
  comb.counts.push_back(static_cast<int>(comb.points.size() / 2));
  for (const auto& [outline, area] :
       {std::pair(&slots, Size * Size * 0.6), {&comb, Size * 450}, {&gear, Pi / 4 * 700 * 700}}) {
    const std::clock_t start = std::clock();
    const Triangles triangles(*outline);
    // With an integer clock_t the division drops the fraction, so 1.9 seconds count as 1 and still
    // pass.
    EXPECT_LT((std::clock() - start) / CLOCKS_PER_SEC, 2);
    EXPECT_NEAR(triangles.area / area, 1, 1e-3);
    // The size counts floats, two for a corner, so the limit is two points for each corner given.
    EXPECT_LT(triangles.pointCount, static_cast<long long>(outline->points.size()));
  }
}
