/*
 * Walks one small scene with a visitor under each kind of filter and compares which lines come
 * through, once for seeing and once for picking. Collector turns each visited line into a digit,
 * its rounded global x, and Walk returns the digits sorted. The filter sits on a bag that holds
 * three of the four lines; it is tried on one thread, then on several, and removed before the
 * next. The 9 stands outside the bag and must show up in each result.
 */
#include <algorithm>
#include <atomic>
#include <cmath>
#include <gtest/gtest.h>
#include <thread>

#include "Math/QORMathPlane.h"
#include "filters/QORVis2DModeFilter.h"
#include "filters/QORVisCircularScissorFilter.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisClippingSectionsFilter.h"
#include "filters/QORVisClippingSphereFilter.h"
#include "filters/QORVisClippingVolumesFilter.h"
#include "filters/QORVisContextFilter.h"
#include "filters/QORVisLayerFilter.h"
#include "graph/QORRepPath.h"
#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DFilterBagRep.h"
#include "sections/QORVisClippingProfile.h"
#include "support/Held.h"
#include "support/Stage.h"
#include "visit/VisSGVisitor.h"

namespace {

// Notes the global x of each line that it gets.
struct Collector : VisSGOperatingVisitor {
  HRESULT VisitLine(_VisDataType, void* first, void*) override {
    QOR4x4Matrix matrix;
    visitor->GetVisitorContext().GetLocalToGlobalMatrix(matrix);
    // Takes the line's first end, which the test puts at the local origin, so the digit comes from
    // the matrices alone.
    seen += std::to_string(std::lround((matrix * QORMathPoint(static_cast<float*>(first))).x));
    return S_OK;
  }
  std::string Walk(QORRep& root, bool picks) {
    GetVisitor(visitor);
    const Held<VisSGVisitor> held(visitor);
    VisSGVisitorStrategyDefine strategy;
    strategy.SetFilterApply(VisSGVisitorStrategy_GeomRemoval_Unpickable, picks);
    visitor->SetStrategy(strategy);
    visitor->VisitSG(*root.GetIVisSGNode());
    visitor->SetOperatingVisitor(nullptr);
    // Makes the result independent of the order of the visit.
    std::ranges::sort(seen);
    return seen;
  }

  VisSGVisitor* visitor = nullptr;
  std::string seen;
};

// The application's objects are the reps themselves.
struct Strategy : QORVisContextFilterStrategy {
  HRESULT BuildRepPath(QORRepPath& reps, const QORPathElement& path) override {
    path.InitToTopElement();
    while (QORBaseUnknown* const rep = path.NextChildElement()) reps.AddRep(*static_cast<QORRep*>(rep), 1);
    return S_OK;
  }
};

// One short line is placed at x = 2, 3 and 4 below the filter, the middle one above the plane z = 0, and at 9
// beside it.
TEST(VisitedFilters, EachKindTakesItsShareAndNothingBesideItsBag) {
  const float ends[] = {0, 0, 0, 0, 0.1f, 0};
  // The four places share this one line, so a filter can tell them apart only by the way that
  // leads to it.
  QOR3DRep* const line = MakeRep(new QOR3DLineGP(ends, 2, QORCopyPoints, QORLineOpen), LineLook(0));
  const auto at = [&](float x, float z) { return MakeBag(QOR4x4Matrix(QORMathVectorf(x, 0, z)), line); };
  QOR3DBagRep* const places[] = {at(1, 0), at(2, 1), at(3, 0)};
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  // Shifts the filter's own space by 1: a limit given as 1.5 cuts at global 2.5 and so drops the
  // line at 2.
  bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(1, 0, 0)));
  for (QOR3DBagRep* const place : places) bag->AddChild(*place);
  // The layer filter below gets a mask of zeros, so this number costs the line at 2 its place,
  // while the others have none set here and stay.
  places[0]->SetLayerNumber(5);
  QOR3DBagRep* const root = MakeBag(QOR4x4Matrix(), bag);
  root->AddChild(*at(9, 1));
  Stage stage;
  stage.Add(root);

  const auto context = [&](unsigned negative, const QORVisContextFilterValue& value) {
    QORVisContextFilter* const filter =
        QORVisContextFilter::Create(Held<Strategy>(new Strategy).get(), negative);
    QORPathElement path;
    path.AddChildElement(places[1]);
    path.AddChildElement(line);
    filter->AddPath(&path, value);
    filter->Initialize();
    return filter;
  };
  const float point[] = {1.5f, 0, 0}, normal[] = {1, 0, 0}, center[] = {3, 0};
  const float wall[] = {1.5f, 0, 0, 1.5f, 1, 0};
  const Held<QORVisClippingProfile> profile(QORVisClippingProfile::Create({}, {0, 0, 1}, 1));
  profile->SetPolygon(2, wall);
  QORVisClippingSectionsFilter* const sections = QORVisClippingSectionsFilter::Create();
  sections->AddClippingGeom(profile.get());
  const unsigned char noLayers[1024] = {};
  const struct {
    const char* name;
    QORVisFilter* filter;
    // The digits expected without and with the removal of unpickable geometry. The scissor's
    // centre 3 is global 4, so the 4 is left beside the 9. Spheres and volumes are given none and
    // remove nothing. The 2D mode and the first context hide nothing but take the 3 from picking;
    // the negative context keeps just its path, the 3.
    const char *seen, *pickable;
  } cases[] = {{"planes", QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, 0), "349", "349"},
               {"scissor", QORVisCircularScissorFilter::Create(center, 0.5f, {}, {1, 0, 0}, {0, 1, 0}, {}),
                "49", "49"},
               {"spheres", QORVisClippingSphereFilter::Create(0), "2349", "2349"},
               {"volumes", QORVisClippingVolumesFilter::Create({}, 0), "2349", "2349"},
               {"sections", sections, "349", "349"},
               {"layers", QORVisLayerFilter::Create(noLayers, QORVisFilterReplace), "349", "349"},
               {"2D mode", QORVis2DModeFilter::Create(QORMathPlane(), QORVis2DModeNoPick), "2349", "249"},
               {"context", context(0, {0, 1, 0}), "2349", "249"},
               {"negative context", context(1, {}), "39", "39"}};
  for (const auto& [name, filter, seen, pickable] : cases) {
    bag->AddFilter(Held<QORVisFilter>(filter).get());
    EXPECT_EQ(seen, Held<Collector>(new Collector)->Walk(*root, false)) << name;
    EXPECT_EQ(pickable, Held<Collector>(new Collector)->Walk(*root, true)) << name;
    std::atomic<int> wrong = 0;
    {
      // Each walk has a collector of its own but shares the bag and its filter. The end of the
      // block joins the threads, so wrong is final when it is checked and no walk is left when
      // EmptyFilters runs.
      std::vector<std::jthread> others;
      for (int thread = 0; thread < 3; ++thread)
        others.emplace_back([&] {
          for (int i = 0; i < 50; ++i) wrong += Held<Collector>(new Collector)->Walk(*root, true) != pickable;
        });
    }
    EXPECT_EQ(wrong, 0) << name << " on several threads";
    bag->EmptyFilters();
  }
}

}  // namespace
