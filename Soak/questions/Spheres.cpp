// Whatever is edited, the bounds of all bags above a part hold its vertices.

#include "Question.h"
#include "geometry/QOR4x4Matrix.h"
#include "primitives/QOR3DBoundingGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QORRepGeometry.h"

namespace {

using Points = std::vector<QORMathPoint>;

void AddPoints(const QORGraphicPrimitive& gp, Points& points) {
  const float* own = nullptr;
  int count = 0, kind, isCopy = 0;
  QORSymbolType symbol;
  const auto* const surface = QORSysDynamicCast<QOR3DBoundingGP>(&gp);
  if (surface) {
    surface->GetVerticesReadOnly(&isCopy, &own, &count);
    count /= 3;
  } else if (const auto* const line = QORSysDynamicCast<QOR3DLineGP>(&gp)) {
    line->GetReadOnly(&own, &count, &kind);
  } else if (const auto* const marker = QORSysDynamicCast<QOR3DMarkerGP>(&gp)) {
    marker->GetReadOnly(&own, &count, &symbol);
  }
  for (int i = 0; own && i < count; ++i) points.emplace_back(own + 3 * i);
  if (surface && isCopy) QOR3DBoundingGP::ClearVertices(&isCopy, &own, &(count *= 3));
}

// What lies below a rep, in the frame that its bounds have. Names the first one that holds too little.
Points Measure(QOR3DRep& rep, std::string& wrong) {
  Points points;
  if (const list<QORRep>* const children = rep.GetChildren()) {
    for (QORRep* const child : *children) {
      auto* const below = QORSysDynamicCast<QOR3DRep>(child);
      for (const QORMathPoint& point : below ? Measure(*below, wrong) : Points())
        points.push_back(rep.GetPlacement() ? *rep.GetPlacement() * point : point);
    }
  } else {
    const QORRepGeometry geometry(rep);
    for (size_t i = 0; i < geometry.GetCount(); ++i)
      if (const auto gp = geometry.GetPrimitive(i)) AddPoints(*gp, points);
  }
  const QOR3DBoundingSphere& bounds = rep.GetBoundsOf(QORContent::Whole);
  // Rounding gives a point no size, and so bags that lie far away may just miss it.
  if (bounds.GetRadius() == 0) return {};
  if (bounds.IsInfinite() || bounds.IsContain() || !wrong.empty()) return points;
  std::vector<float> floats;
  for (const QORMathPoint& point : points)
    for (const double coordinate : {point.x, point.y, point.z})
      floats.push_back(static_cast<float>(coordinate));
  if (!points.empty() && !bounds.Holds(floats.data(), static_cast<int>(points.size()))) wrong = rep.IsA();
  return points;
}

const Question spheres("spheres", [](const Calls& calls) {
  Scene scene({});
  for (const Call& call : calls) {
    scene.Play(call);
    std::string wrong;
    Measure(scene.GetRoot(), wrong);
    if (!wrong.empty())
      return Answer{
          "after " + std::to_string(call.place) + " the bounds of a " + wrong + " don't hold what is in it",
          {}};
  }
  return Answer();
});

}  // namespace
