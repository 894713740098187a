// Who reads the triangles of a scene, whatever its classes are, gets all faces that are seen.

#include <algorithm>
#include <cmath>

#include "Question.h"
#include "support/PlacedVisitor.h"

namespace {

// In pixels. How far a point lies beyond the line through two corners, seen from the third one.
double GetDistanceBeyond(const QORMathPoint2D& a, const QORMathPoint2D& b, const QORMathPoint2D& third,
                         double x, double y) {
  // Twice the signed area of the triangle from a over b to the point; the sign tells the side of
  // the line, and dividing by the length gives pixels.
  const auto getSide = [&](double u, double v) { return (b.x - a.x) * (v - a.y) - (b.y - a.y) * (u - a.x); };
  const double length = std::hypot(b.x - a.x, b.y - a.y), side = getSide(x, y);
  // The sign is turned so that the third corner's side is negative, whichever way the triangle
  // winds. With a at 0, 0, b at 10, 0 and the third at 0, 5, the point 3, -2 gives 2. Corners that
  // coincide give 0, which shuts out no pixel.
  return length > 0 ? (getSide(third.x, third.y) < 0 ? side : -side) / length : 0;
}

// Lights the pixels of all triangles, and those around them.
class Painter : public PlacedVisitor {
 public:
  explicit Painter(Stage& stage) : _stage(stage) { VisitTriangles(1); }
  bool IsLit(int x, int y) const { return picture[y * Stage::Width + x] != 0; }

  void VisitTriangle(QORVizMeshIterator::QORVizMeshItem& triangle) override {
    constexpr double Rim = 2;
    QORMathPoint2D at[3];
    for (int i = 0; i < 3; ++i) at[i] = GetPixel(GetPlace() * QORMathPoint(triangle.vertices[i]));
    const auto [left, right] = std::minmax({at[0].x, at[1].x, at[2].x});
    const auto [top, bottom] = std::minmax({at[0].y, at[1].y, at[2].y});
    // Clamped before the cast, because a corner far outside the picture may not fit an int.
    const auto begin = [](double low) { return static_cast<int>(std::clamp(low - Rim, 0., 1e3)); };
    const auto end = [](double high, int size) {
      return static_cast<int>(std::clamp<double>(high + Rim, 0, size));
    };
    for (int y = begin(top); y < end(bottom, Stage::Height); ++y)
      for (int x = begin(left); x < end(right, Stage::Width); ++x) {
        // A pixel counts if its centre lies less than the rim beyond each of the three sides, so
        // thin triangles light something too.
        bool isInside = true;
        for (int i = 0; i < 3; ++i)
          isInside &= GetDistanceBeyond(at[i], at[(i + 1) % 3], at[(i + 2) % 3], x + 0.5, y + 0.5) < Rim;
        if (isInside) picture[y * Stage::Width + x] = 0xFFFFFFFF;
      }
  }

  Picture picture = Picture(Stage::Width * Stage::Height);

 private:
  QORMathPoint2D GetPixel(const QORMathPoint& point) const {
    QORMathPoint2D pixel;
    QORSupport& support = _stage.GetSupport();
    _stage.GetViewpoint().ComputePixelFromModel(point, pixel, Stage::Width, Stage::Height,
                                                support.GetMMInSupportUnit(), support.GetRatioWH());
    return pixel;
  }

  Stage& _stage;
};

const Question geometry("geometry", [](const Calls& calls) {
  Scene scene(calls);
  scene.ColorParts();
  ShowAs(scene.stage, QORViewFaces | QORViewWithoutWires | QORViewWithoutPoints);
  scene.stage.Draw();
  const Picture shown = scene.stage.GetPixels();
  // Reads the viewpoint as the stage has it now, so it must run before anything moves the camera.
  Painter painter(scene.stage);
  painter.Visit(scene.GetRoot());
  std::vector<int> missing;  // pixels
  for (int y = 2; y < Stage::Height - 2; ++y)
    for (int x = 2; x < Stage::Width - 2; ++x)
      if (scene.FindPart(GetPlainColor(scene.stage, x, y, 1)) && !painter.IsLit(x, y))
        missing.push_back(y * Stage::Width + x);
  // No part can miss more pixels than all parts together, so the second picture is needed only
  // above this limit.
  if (missing.size() <= StrangeAtMost) return Answer();
  // Lines, sheets and symbols have no triangles. They show without faces, too.
  ShowAs(scene.stage, QORViewWithoutWires | QORViewWithoutPoints);
  scene.stage.Draw();
  const Picture others = scene.stage.GetPixels();
  std::map<int, int> counts;  // by part
  // A pixel that looks the same without faces shows something else, such as a line, and needs no
  // triangle. Only pixels that change count against their part.
  for (const int pixel : missing)
    if (others[pixel] != shown[pixel]) ++counts[scene.FindPart(shown[pixel])];
  for (const auto& [part, count] : counts)
    if (count > StrangeAtMost)
      return Answer{std::to_string(count) + " pixels of part " + std::to_string(part) + " have no triangle",
                    {{"picture", shown}, {"triangles", painter.picture}}};
  return Answer();
});

}  // namespace
