// A whole frame of the software driver over many small parts, and the same without the drawing pass.
#include <benchmark/benchmark.h>
#include <cmath>
#include <vector>

#include "System/QORHolder.h"
#include "System/list.h"
#include "base/QORVisualizationScheduler.h"
#include "drawing/QORGraphicsDriver.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisClippingSectionsFilter.h"
#include "filters/QORVisClippingSphereFilter.h"
#include "filters/QORVisClippingVolume.h"
#include "filters/QORVisClippingVolumesFilter.h"
#include "filters/VisClipPlaneDesc.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR4x4Matrix.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DFilterBagRep.h"
#include "sections/QORVisClippingProfile.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// Times frames of a scene made of many small discs: drawn whole, only culled, or cut by one of
// several clipping filters. Scene owns the support and hangs all parts below one filter bag, so a
// filter added there later applies to the whole cube. It draws once while being built, which keeps
// the work of a first frame out of the loops. DrawFrame and CullFrame take the same arguments, so
// their difference shows the share of drawing, and DrawCutFrame has an uncut case to compare its
// cuts with.
constexpr int FacesPerPart = 10, TrianglesPerFace = 8;

// A faceted disc; its faces are rings of triangles.
QOR3DCustomRep* MakePart(uint32_t color, bool withEdges, QORAttributeType type) {
  QOR3DCustomRep* const part = QOR3DCustomRep::CreateRep();
  QORGraphicAttributeSet faceLook(0xFF040420, color), edgeLook(0xFF041410, 0x000000FF);
  faceLook.SetType(type);
  for (int face = 0; face < FacesPerPart; ++face) {
    std::vector<float> points, normals;
    std::vector<int> strip;
    for (int i = 0; i < TrianglesPerFace + 2; ++i) {
      // The integer division gives two successive points the same angle, one at the bottom and one
      // at the top. Points 0 and 1 lie at 0 degrees, 2 and 3 at 90, and 8 and 9 at 360, which
      // closes the ring. Face 3 reaches from height 0.3 to 0.4.
      const double angle = 2 * M_PI * (i / 2) / (TrianglesPerFace / 2), height = 0.1 * (face + i % 2);
      for (const double value : {0.4 * std::cos(angle), 0.4 * std::sin(angle), height})
        points.push_back(static_cast<float>(value));
      for (const double value : {std::cos(angle), std::sin(angle), 0.0})
        normals.push_back(static_cast<float>(value));
      // Offsets in floats. Ten points in one strip make the eight triangles.
      strip.push_back(3 * i);
    }
    const int floats = static_cast<int>(points.size()), length = static_cast<int>(strip.size());
    QOR3DFaceGP* const gp =
        new QOR3DFaceGP(points.data(), floats, normals.data(), floats, nullptr, 0, strip.data(), 1, &length,
                        nullptr, 0, nullptr, nullptr, 0, 0x15, nullptr, nullptr);
    part->AddGP(gp, faceLook);
    // The edge is given the face and the offsets of its strip instead of points of its own.
    if (withEdges) part->AddGP(new QOR3DEdgeGP(gp, nullptr, strip.data(), length), edgeLook);
  }
  // The farthest points are about 0.64 from this centre, from 0.4 across and 0.5 along the axis,
  // so a radius of 0.7 encloses the part.
  part->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(0, 0, 0.5f), 0.7f, 0));
  return part;
}

// Parts side by side in a cube, each in a bag of its own. The order in which they come is the best one for
// the view, or the worst.
class Scene {
 public:
  Scene(int partCount, bool withEdges, bool nearFirst, int width, int height,
        QORAttributeType type = QORTypeSkin) {
    QORVisualizationScheduler::CreateInstance();
    QORSupport* const description = new QORSupport(width, height, nullptr);
    _support = createSupport(description, nullptr, nullptr, 1);
    description->Release();
    _support->SetCullingPrecision(0);

    // Rounded up so that all parts find a place: 100,000 parts need a side of 47, and the last
    // layers may stay partly empty.
    const int side = static_cast<int>(std::ceil(std::cbrt(partCount)));
    QOR3DBagRep* const all = QOR3DBagRep::CreateRep();
    for (int i = 0; i < partCount; ++i) {
      QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
      // Fills rows, then layers, which go down along z. With a side of 47, part 2,500 lies at (9,
      // 6, -1).
      const QORMathVectorf place(static_cast<float>(i % side), static_cast<float>(i / side % side),
                                 -static_cast<float>(i / side / side));
      // The eye stands at negative x and y and positive z, so later parts lie farther away.
      // Mirroring the places brings later parts nearer instead and turns the order round.
      bag->SetMatrix(QOR4x4Matrix(nearFirst ? place : place * -1.0f));
      // Only the leading hex digit varies, from 4 to F, so the sum does not overflow and the
      // opacity byte is untouched.
      bag->AddChild(*MakePart(0x406080FFu + 0x10000000u * (i % 12), withEdges, type));
      all->AddChild(*bag);
    }
    QOR3DViewpoint* const viewpoint =
        new QOR3DViewpoint(QORMathPointf(-50, -70, 50), QORMathDirectionf(0.5f, 0.7f, -0.5f),
                           QORMathDirectionf(0, 0, 1), 0.1f, 1000, QORProjectionPerspective, 100);
    _root->AddChild(*all);
    viewpoint->AddRep(_root);
    // Follows AddRep, so that the parts are already in the viewpoint when it is reframed.
    viewpoint->Reframe(static_cast<float>(width), static_cast<float>(height), _support->GetMMInSupportUnit(),
                       1);
    _support->AddViewpoint(viewpoint, 0);
    _support->Draw();
  }
  ~Scene() { _support->Release(); }

  QORSupport& GetSupport() { return *_support; }
  // Takes it over.
  void AddFilter(QORVisFilter* filter) { _root->AddFilter(QORHolder<QORVisFilter>(filter).get()); }

 private:
  QORSupport* _support;
  QOR3DFilterBagRep* _root = QOR3DFilterBagRep::CreateRep();
};

void DrawFrame(benchmark::State& state) {
  Scene scene(static_cast<int>(state.range(0)), state.range(1), state.range(2), 800, 600);
  for (auto _ : state) scene.GetSupport().Draw();
  // Items are faces: 1,000 parts count as 10,000 a frame.
  state.SetItemsProcessed(state.iterations() * state.range(0) * FacesPerPart);
}

void CullFrame(benchmark::State& state) {
  Scene scene(static_cast<int>(state.range(0)), state.range(1), state.range(2), 800, 600);
  for (auto _ : state) {
    list<QORViewpoint> viewpoints = scene.GetSupport().Culling(scene.GetSupport().GetListOfViewpoint());
    // Resets the display lists after each culling, since no drawing pass follows and the next
    // iteration culls again.
    scene.GetSupport().ResetDL(viewpoints);
  }
  state.SetItemsProcessed(state.iterations() * state.range(0) * FacesPerPart);
}

// Cuts through the middle of the cube of parts.

QORVisFilter* MakePlane(const QORMathPointf& middle, unsigned flags) {
  const float normal[] = {0.3f, 1, -0.2f};
  // One point is passed by the address of its x, which relies on y and z following directly in
  // memory.
  return QORVisClippingFilter::Create(1, &middle.x, normal, nullptr, nullptr, flags);
}

QORVisFilter* MakeSphere(const QORMathPointf& middle, float side) {
  QORVisClippingSphereFilter* const filter = QORVisClippingSphereFilter::Create(0);
  filter->AddClippingSphere(middle, side / 2);
  return filter;
}

// A ring of 1,000 triangles, of which the inside stays.
QORVisFilter* MakeVolume(const QORMathPointf& middle, float side) {
  constexpr unsigned Around = 25, Across = 20;
  std::vector<QORMathPoint> points;
  std::vector<QORVisClippingVolume::TriangleIndices> triangles;
  // Wraps both indices, so the ring closes on itself: at(24, 19) is 499, while at(25, 0) and at(0,
  // 20) are 0.
  const auto at = [](unsigned i, unsigned j) { return i % Around * Across + j % Across; };
  for (unsigned i = 0; i < Around; ++i) {
    for (unsigned j = 0; j < Across; ++j) {
      // The distance from the axis runs from 0.1 to 0.6 of the side, so the ring has a hole in the
      // middle and reaches past the faces of the cube.
      const double a = 2 * M_PI * i / Around, b = 2 * M_PI * j / Across, radius = 0.35 + 0.25 * std::cos(b);
      points.push_back(QORMathPoint(middle) +
                       QORMathVector(radius * std::cos(a), radius * std::sin(a), 0.25 * std::sin(b)) * side);
      triangles.insert(triangles.end(), {{at(i, j), at(i + 1, j), at(i + 1, j + 1)},
                                         {at(i, j), at(i + 1, j + 1), at(i, j + 1)}});
    }
  }
  auto* const filter = QORVisClippingVolumesFilter::Create(QORVisClippingVolumesFilter::PlainMethod, 0);
  // The temporary holder lives until the end of this statement. After that the volume depends on
  // the filter's own hold.
  filter->AddVolume(
      QORHolder<QORVisClippingVolume>(
          QORVisClippingVolume::Create(points.data(), points.size(), triangles.data(), triangles.size()))
          .get());
  filter->SetClippingDirectionMode(QORVisClippingVolumesFilter::KeepsInside);
  return filter;
}

// A zigzag of 20 walls.
QORVisFilter* MakeProfile(const QORMathPointf& middle, float side) {
  std::vector<QORMathPointf> points;
  // 21 points make 20 walls. They run from -10/19 to 10/19 of the side, a little beyond the cube
  // at both ends, and odd points step aside by 0.03 of it. For negative odd i the remainder is -1,
  // which also counts as true.
  for (int i = -10; i <= 10; ++i)
    points.push_back(middle + QORMathVectorf(i / 19.f, i % 2 ? 0.03f : 0, 0) * side);
  const QORHolder<QORVisClippingProfile> profile(
      QORVisClippingProfile::Create({}, QORMathDirectionf(0, 0, 1), -1));
  profile->SetPolygon(static_cast<int>(points.size()), &points[0].x);
  QORVisClippingSectionsFilter* const filter = QORVisClippingSectionsFilter::Create();
  filter->AddClippingGeom(profile.get());
  return filter;
}

// Uncut matches none of the branches in DrawCutFrame, so that case runs without a filter.
enum Cut { Uncut, Plane, CappedPlane, Sphere, Volume, Profile };

void DrawCutFrame(benchmark::State& state, Cut cut) {
  Scene scene(static_cast<int>(state.range(0)), false, true, 800, 600, QORTypeVolume);
  // Must follow the side that Scene computes, or the cuts would miss the middle. For 100,000 parts
  // the middle is (23.5, 23.5, -23.5), with z negative because the layers go down.
  const float side = std::ceil(std::cbrt(static_cast<float>(state.range(0))));
  const QORMathPointf middle(side / 2, side / 2, -side / 2);
  if (cut == Plane || cut == CappedPlane)
    scene.AddFilter(MakePlane(middle, cut == Plane ? 0 : VisClipPlaneDesc::Capped));
  if (cut == Sphere) scene.AddFilter(MakeSphere(middle, side));
  if (cut == Volume) scene.AddFilter(MakeVolume(middle, side));
  if (cut == Profile) scene.AddFilter(MakeProfile(middle, side));
  // One frame with the filter in place before the loop, as the frame drawn by the constructor had
  // none yet.
  scene.GetSupport().Draw();
  for (auto _ : state) scene.GetSupport().Draw();
}

void CutParts(benchmark::internal::Benchmark* benchmark) {
  benchmark->ArgName("parts")->Arg(1000)->Arg(100000)->Unit(benchmark::kMillisecond);
}

void Parts(benchmark::internal::Benchmark* benchmark) {
  // All combinations of the three arguments, eight runs for each benchmark. Their order must match
  // the ranges read in DrawFrame and CullFrame.
  benchmark->ArgNames({"parts", "edges", "nearFirst"})->ArgsProduct({{1000, 100000}, {0, 1}, {0, 1}});
  benchmark->Unit(benchmark::kMillisecond);
}

}  // namespace

BENCHMARK(DrawFrame)->Apply(Parts);
BENCHMARK(CullFrame)->Apply(Parts);
BENCHMARK_CAPTURE(DrawCutFrame, uncut, Uncut)->Apply(CutParts);
BENCHMARK_CAPTURE(DrawCutFrame, plane, Plane)->Apply(CutParts);
BENCHMARK_CAPTURE(DrawCutFrame, cappedPlane, CappedPlane)->Apply(CutParts);
BENCHMARK_CAPTURE(DrawCutFrame, sphere, Sphere)->Apply(CutParts);
BENCHMARK_CAPTURE(DrawCutFrame, volume, Volume)->Apply(CutParts);
BENCHMARK_CAPTURE(DrawCutFrame, profile, Profile)->Apply(CutParts);
BENCHMARK_MAIN();
