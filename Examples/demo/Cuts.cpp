/*
 * Draws one assembly nine times, under different filters, into a single picture of three by three
 * labelled views. The assembly is built once from revolved outlines and shared by the views; each
 * view wraps it in a filter bag of its own, so a cut in one leaves the others alone. Annotations
 * reach single parts through paths of components, which a strategy translates into paths of reps.
 */
#include "Cuts.h"

#include <cmath>

#include "Canvas.h"
#include "Engine/QORPathElement.h"
#include "Solid.h"
#include "System/QORHolder.h"
#include "filters/QORVisAnnotation.h"
#include "filters/QORVisCircularScissorFilter.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisClippingSectionsFilter.h"
#include "filters/QORVisClippingSphereFilter.h"
#include "filters/QORVisClippingVolume.h"
#include "filters/QORVisClippingVolumesFilter.h"
#include "filters/QORVisCurveClippingFilter.h"
#include "filters/VisClipPlaneDesc.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORRepPath.h"
#include "reps/QOR3DFilterBagRep.h"
#include "sections/QORVisClippingProfile.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

constexpr QORMathDirectionf X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

// The outline is one of (radius, height), counter-clockwise.
QOR3DRep* Revolve(const Solid::Curve& outline, uint32_t color) {
  std::vector<Solid::Curve> sides;
  // Each side is a curve of its own, and the last one closes the outline: four points give the
  // sides 0-1, 1-2, 2-3 and 3-0.
  for (size_t i = 0; i < outline.size(); ++i)
    sides.push_back({outline[i], outline[(i + 1) % outline.size()]});
  Solid solid;
  solid.AddRevolved(sides);
  return solid.CreateRep(color, QORTypeVolume);
}

// The object of an application that a path names.
struct Component : QORBaseUnknown {
  explicit Component(QORRep* rep) : rep(rep) {}
  // Only borrowed: the rep has to outlive the component.
  QORRep* rep;
};

struct Strategy : QORVisAnnotationStrategy {
  HRESULT BuildRepPath(QORRepPath& reps, const QORPathElement& path) override {
    // The path remembers how far it was read, so it is rewound before each reading. The cast below
    // holds because Annotate puts nothing but components into its paths.
    path.InitToTopElement();
    while (const auto* const component = static_cast<Component*>(path.NextChildElement()))
      reps.AddRep(*component->rep, 1);
    return S_OK;
  }
};

// A housing with a bush and a hollow shaft in it, and six placements of one pin.
struct Assembly {
  Assembly() {
    // The members declared below are initialised before this body runs, so root and shaft already
    // exist. The shaft is a member because one of the views annotates it.
    root->AddChild(*Revolve({{2, -2}, {5, -2}, {5, -1}, {3, -1}, {3, 2}, {2, 2}}, 0x7C9CC8FF));
    root->AddChild(*Revolve({{1.3f, -1.5f}, {1.95f, -1.5f}, {1.95f, 2.3f}, {1.3f, 2.3f}}, 0xE0A840FF));
    root->AddChild(*shaft);
    QOR3DRep* const pin =
        Revolve({{0, -2.4f}, {0.3f, -2.4f}, {0.3f, -1}, {0.55f, -1}, {0.55f, -0.4f}, {0, -0.4f}}, 0x70B070FF);
    for (int i = 0; i < 6; ++i) {
      // The same pin hangs in six bags. After the loop lastPin is the sixth, at 300 degrees and so
      // at about (2, -3.46); a path to this bag means one placement, while a path to the pin's rep
      // couldn't tell the six apart.
      lastPin = QOR3DBagRep::CreateRep();
      lastPin->SetMatrix(
          QOR4x4Matrix(QORMathVectorf(QORMathVector(std::cos(i * M_PI / 3), std::sin(i * M_PI / 3), 0) * 4)));
      lastPin->AddChild(*pin);
      root->AddChild(*lastPin);
    }
  }

  QOR3DBagRep* root = QOR3DBagRep::CreateRep();
  QOR3DRep* shaft = Revolve({{0.5f, -2.6f}, {1.25f, -2.6f}, {1.25f, 3.2f}, {0.5f, 3.2f}}, 0xD06858FF);
  QOR3DBagRep* lastPin = nullptr;
};

QORVisFilter* Annotate(QORRep* rep, const QORVisAnnotationValue& value) {
  QORVisAnnotation* annotation = nullptr;
  QORVisAnnotation::Create(annotation, QORHolder<Strategy>(new Strategy).get(), QORVisAnnotation::Plain);
  const QORHolder<Component> component(new Component(rep));
  QORPathElement path;
  // One component is enough, as the strategy turns it straight into the rep it names.
  path.AddChildElement(component.get());
  annotation->AddPath(&path, value);
  return annotation;
}

QORVisFilter* MakePlane() {
  const float point[] = {0, 0.05f, 0}, normal[] = {0, 1, 0};
  // SparesUncut goes with the uncut property: the view of the whole shaft combines this plane with
  // such an annotation.
  return QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr,
                                      VisClipPlaneDesc::Capped | VisClipPlaneDesc::SparesUncut);
}

QORVisFilter* MakeSixPlanes() {
  // Points and normals go together in threes, one plane each, in pairs that face each other. The
  // normals point into the box, which spans x -4 to 4.1, y -0.9 to 4 and z -1.8 to 1.2.
  const float points[] = {-4, 0, 0, 4.1f, 0, 0, 0, -0.9f, 0, 0, 4, 0, 0, 0, -1.8f, 0, 0, 1.2f};
  const float normals[] = {1, 0, 0, -1, 0, 0, 0, 1, 0, 0, -1, 0, 0, 0, 1, 0, 0, -1};
  return QORVisClippingFilter::Create(6, points, normals, nullptr, nullptr, VisClipPlaneDesc::Capped);
}

QORVisFilter* MakeStep() {
  // The line follows y = -1.6 up to x = -0.1, steps to y = 0.1 and goes on. Its ends at x = -6 and
  // 6 lie beyond the housing, whose radius is 5, so the section crosses all of it.
  const float points[] = {-6, -1.6f, 0, -0.1f, -1.6f, 0, -0.1f, 0.1f, 0, 6, 0.1f, 0};
  const QORHolder<QORVisClippingProfile> profile(QORVisClippingProfile::Create({}, Z, -1));
  profile->SetPolygon(4, points);
  QORVisClippingSectionsFilter* const filter = QORVisClippingSectionsFilter::Create();
  filter->AddClippingGeom(profile.get());
  return filter;
}

QORVisFilter* MakeVolume() {
  const QORMathPoint corners[] = {{0, 1, -1.5}, {-5, -9, -1.5}, {9, -5, -1.5}, {0, 0, 9}};
  // A tetrahedron. Seen from outside, the corners of each triangle run counter-clockwise; keep
  // this when changing corners, so that all the faces agree on where the outside is.
  const QORVisClippingVolume::TriangleIndices triangles[] = {{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {2, 0, 3}};
  auto* const filter = QORVisClippingVolumesFilter::Create(QORVisClippingVolumesFilter::PlainMethod, 0);
  filter->AddVolume(
      QORHolder<QORVisClippingVolume>(QORVisClippingVolume::Create(corners, 4, triangles, 4)).get());
  return filter;
}

QORVisFilter* MakeSphere() {
  QORVisClippingSphereFilter* const filter = QORVisClippingSphereFilter::Create(0);
  filter->AddClippingSphere({-1, 2, -1}, 4.5f);
  return filter;
}

QORVisFilter* MakeCurve() {
  constexpr unsigned Count = 100;
  std::vector<QORMathPointf> points;
  for (unsigned i = 0; i < Count; ++i) {
    // Five lobes: the radius swings between 4.8, at angle 0, and 2.4, at 36 degrees. The first
    // point isn't repeated at the end.
    const double angle = 2 * M_PI * i / Count, radius = 3.6 + 1.2 * std::cos(5 * angle);
    points.emplace_back(QORMathPoint(radius * std::cos(angle), radius * std::sin(angle), 0));
  }
  // The points are handed over as a plain run of floats that starts at the x of the first one.
  return QORVisCurveClippingFilter::Create(1, &Count, &points[0].x, &Z.x, true, 0);
}

QORVisFilter* MakeScissor() {
  // The centre has two coordinates, measured along the X and Z directions passed below.
  const float center[] = {1, 0};
  auto* const filter = QORVisCircularScissorFilter::Create(
      center, 3, {}, X, Z, QORGraphicAttributeSet::FromRGBA(0x203050FF, QORTypeOverlay));
  filter->SetBoundariesVisible(1);
  return filter;
}

// Takes over the filters.
QOR3DViewpoint* MakeView(const char* label, const Assembly& assembly,
                         std::initializer_list<QORVisFilter*> filters) {
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  // The holder gives up this function's reference once the bag has the filter.
  for (QORVisFilter* const filter : filters) bag->AddFilter(QORHolder<QORVisFilter>(filter).get());
  bag->AddChild(*assembly.root);
  return MakeStudio(label, bag);
}

}  // namespace

bool DrawCuts(const std::string& folder) {
  using Value = QORVisAnnotationValue;
  Value uncut, red;
  uncut.OverloadProperty(Value::PropUncut);
  uncut.SetPropertyValue(Value::ValueUncut, 1);
  red.OverloadProperty(Value::PropRGB);
  red.SetPropertyValue(Value::ValueRGB, 0xE02080FF);
  const Assembly assembly;
  QOR3DViewpoint* const views[] = {
      MakeView("A capped plane", assembly, {MakePlane()}),
      MakeView("A box of six", assembly, {MakeSixPlanes()}),
      MakeView("A stepped section", assembly, {MakeStep()}),
      MakeView("A volume", assembly, {MakeVolume()}),
      MakeView("A sphere", assembly, {MakeSphere()}),
      MakeView("A curve", assembly, {MakeCurve()}),
      MakeView("A round scissor", assembly, {MakePlane(), MakeScissor()}),
      MakeView("The shaft uncut", assembly, {MakePlane(), Annotate(assembly.shaft, uncut)}),
      MakeView("One pin of six recoloured", assembly, {Annotate(assembly.lastPin, red)})};
  constexpr int Width = 400, Height = 360;
  Canvas canvas(3 * Width, 3 * Height);
  // The views fill rows from the top, but the canvas counts from the lower left, so the row is
  // turned round: view 0 goes to (0, 720), view 4 to (400, 360) and view 8 to (800, 0).
  for (int i = 0; i < 9; ++i) canvas.Add(views[i], i % 3 * Width, (2 - i / 3) * Height, Width, Height);
  return canvas.Save(folder + "/cuts.png");
}
