/*
 * Writes 2D primitives into a stream, reads them back and draws them, then checks curves and lines
 * against values known beforehand. GetKinds gives both stream tests a filled and an empty object
 * of each listed type, and Write turns a primitive into bytes, so that two of them can be compared
 * as strings. LineProbe stands in for a renderer and gathers points, which lets a curve be
 * measured without a picture.
 */
#include <functional>
#include <gtest/gtest.h>
#include <memory>
#include <string>
#include <vector>

#include "Image/QORPixelImage.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"
#include "support/QORFallbackSupport.h"
#include "twod/QOR2DAnnotationTextGP.h"
#include "twod/QOR2DArcEllipseGP.h"
#include "twod/QOR2DFixedArrowGP.h"
#include "twod/QOR2DLineGP.h"
#include "twod/QOR2DMarkerGP.h"
#include "twod/QOR2DNurbsGP.h"
#include "twod/QOR2DPolyBezierGP.h"
#include "twod/QOR2DPolyPolygonGP.h"
#include "twod/QOR2DPolygonGP.h"
#include "twod/QOR2DQuadStripGP.h"
#include "twod/QOR2DRectangleGP.h"
#include "twod/QOR2DSymbolGP.h"

namespace {

struct Release {
  void operator()(QORGraphicPrimitive* gp) const { gp->Release(); }
};
using GP = std::unique_ptr<QORGraphicPrimitive, Release>;

// The length is passed along because the bytes may hold zeros, at which a plain C string would
// end.
std::string Write(QORGraphicPrimitive& gp) {
  QORStreamer writer;
  gp.Stream(writer, 0);
  return std::string(writer.GetBuffer(), writer.GetLength());
}

// Keeps the points of the lines that reach it.
class LineProbe : public QORRender {
 public:
  LineProbe() : QORRender(QORFallbackSupport::GetInstance()) {}
  // Sends the primitive back to draw itself, so that it breaks into lines which arrive in
  // ImmediateDraw2DLine. It gets neither viewpoint nor viewport and has to cope with null for
  // both.
  void DrawDynamicGP(QORDynamicGP& gp) override { gp.ImmediateDraw(*this, nullptr, nullptr); }
  void ImmediateDraw2DLine(const float* points, int count, int, TessFlag) override {
    for (int i = 0; i < count; ++i) line.push_back(QORMathPoint2Df(points[2 * i], points[2 * i + 1]));
  }

  std::vector<QORMathPoint2Df> line;
};

constexpr float Points[] = {0, 0, 4, 0, 4, 3, 0, 3, 1, 1, 2, 2, 5, 5};
constexpr int Kinds[] = {4}, Lengths[] = {3}, Indices[] = {1, 2, 3}, Contours[] = {4, 3};

struct Kind {
  const char* name;
  std::function<QORGraphicPrimitive*()> makeEmpty, make;
};
template <class T>
Kind Make(const char* name, std::function<T*()> make) {
  return {name, [] { return new T; }, make};
}

const std::vector<Kind>& GetKinds() {
  // Built at the first call and shared by both stream tests. An entry should use arguments that
  // differ from the defaults, or a field that is not read back would go unnoticed.
  static const std::vector<Kind> kinds{
      Make<QOR2DLineGP>("line", [] { return new QOR2DLineGP(Points, 4, 1, 2); }),
      Make<QOR2DLineGeometryGP>("curve", [] { return new QOR2DLineGeometryGP(Points, 3, Points, 1, 1); }),
      Make<QOR2DMarkerGP>("marker", [] { return new QOR2DMarkerGP(Points, 5, STAR, 1); }),
      Make<QOR2DRectangleGP>("rectangle", [] { return new QOR2DRectangleGP(1, 1, 2, 3, 4); }),
      Make<QOR2DPolygonGP>("polygon",
                           [] { return new QOR2DPolygonGP(Points, 4, 1, 1, Kinds, Lengths, Indices); }),
      Make<QOR2DQuadStripGP>("strip", [] { return new QOR2DQuadStripGP(Points, 4, Points, 200); }),
      Make<QOR2DArcEllipseGP>("ellipse", [] { return new QOR2DArcEllipseGP(1, 2, 3, 4, 0.5, 6, 0.7, 1); }),
      Make<QOR2DArcCircleGP>("circle", [] { return new QOR2DArcCircleGP(1, 2, 3, 0.5, 6, 0); }),
      Make<QOR2DAnnotationTextGP>(
          "annotation",
          [] { return new QOR2DAnnotationTextGP(QORMathPoint2Df(1, 2), "Größe", TOPRIGHT, 3, 4); }),
      Make<QOR2DTextGP>("text", [] { return new QOR2DTextGP(QORMathPoint2Df(1, 2), "text"); }),
      Make<QOR2DFixedArrowGP>(
          "arrow",
          [] { return new QOR2DFixedArrowGP(QORMathPoint2Df(1, 2), QORMathDirection2Df(0, 1), 10, 3, 2); }),
      Make<QOR2DSymbolGP>("symbol", [] { return new QOR2DSymbolGP(QORMathPoint2Df(1, 2), Points, 3); }),
      Make<QOR2DNurbsGP>("spline",
                         [] { return new QOR2DNurbsGP(1, Points, 4, Points, 2, 0, 4, Points + 2, 1); }),
      Make<QOR2DPolyBezierGP>("arcs", [] { return new QOR2DPolyBezierGP(Points, 4); }),
      Make<QOR2DPolyPolygonGP>("contours", [] { return new QOR2DPolyPolygonGP(Points, Contours, 2, 1); })};
  return kinds;
}

}  // namespace

TEST(QOR2DPrimitives, StreamsBringThemBack) {
  for (const Kind& kind : GetKinds()) {
    const GP written(kind.make()), read(kind.makeEmpty());
    const std::string bytes = Write(*written);
    QORStreamer reader(bytes.data(), static_cast<unsigned>(bytes.size()), QORStreamer().GetCurrentVersion());
    read->UnStream(reader);
    EXPECT_FALSE(reader.IsCorrupted()) << kind.name;
    EXPECT_EQ(reader.GetRemaining(), 0u) << kind.name;
    EXPECT_EQ(Write(*read), bytes) << kind.name;
  }
}

// Cut off at any place, or with a byte changed to the largest value, which makes counts huge.
TEST(QOR2DPrimitives, DamagedStreamsDoNoHarm) {
  LineProbe probe;
  for (const Kind& kind : GetKinds()) {
    const std::string bytes = Write(*GP(kind.make()));
    for (size_t i = 0; i < bytes.size(); ++i) {
      QORStreamer cut(bytes.data(), static_cast<unsigned>(i), QORStreamer().GetCurrentVersion());
      const GP read(kind.makeEmpty()), changed(kind.makeEmpty());
      read->UnStream(cut);
      EXPECT_TRUE(cut.IsCorrupted()) << kind.name << " " << i;
      // A failed read may leave the object half filled; drawing it shows that its counts and
      // arrays still fit together.
      read->Draw(probe);

      std::string damaged = bytes;
      damaged[i] = '\xFF';
      QORStreamer reader(damaged.data(), static_cast<unsigned>(damaged.size()),
                         QORStreamer().GetCurrentVersion());
      // Whether this stream counts as corrupted is not asked: the changed byte may lie in a
      // coordinate, and then the stream can still be read.
      changed->UnStream(reader);
      changed->Draw(probe);
    }
  }
}

TEST(QOR2DPrimitives, CurvesRunWhereTheyShould) {
  const auto draw = [](QORDynamicGP* gp) {
    LineProbe probe;
    gp->ImmediateDraw(probe, nullptr, nullptr);
    gp->Release();
    return probe.line;
  };
  const float hull[] = {0, 0, 0, 4, 4, 4, 4, 0};
  // A cubic spline with 4 points needs 4 + 3 + 1 = 8 knots. With each end repeated four times it
  // equals the Bezier arc of the same points.
  const float knots[] = {0, 0, 0, 0, 1, 1, 1, 1};
  // One Bezier arc, and the same as a spline.
  const auto arc = draw(new QOR2DPolyBezierGP(hull, 4));
  const auto spline = draw(new QOR2DNurbsGP(3, knots, 8, hull, 4, 0, 1, nullptr, 1));
  ASSERT_EQ(arc.size(), spline.size());
  // At t = 0.5 the points weigh 1, 3, 3 and 1 eighths: x = (3 * 4 + 4) / 8 = 2 and y = (3 * 4 + 3
  // * 4) / 8 = 3. The middle element is that point only if the number of steps is even.
  EXPECT_EQ(arc[arc.size() / 2], QORMathPoint2Df(2, 3));
  for (size_t i = 0; i < arc.size(); ++i) EXPECT_NEAR(arc[i].y, spline[i].y, 1e-5);

  std::vector<float> large;
  for (const float value : hull) large.push_back(100 * value);
  for (QORDynamicGP* const gp : std::initializer_list<QORDynamicGP*>{
           new QOR2DPolyBezierGP(large.data(), 4),
           new QOR2DNurbsGP(3, knots, 8, large.data(), 4, 0, 1, nullptr, 1)}) {
    const auto line = draw(gp);
    for (size_t i = 1; i < line.size(); ++i) {
      // The parameter halfway along segment i, given equal steps: with 5 points the first segment
      // has t = 0.5 / 4 = 0.125.
      const double t = (static_cast<double>(i) - 0.5) / static_cast<double>(line.size() - 1);
      const QORMathPoint2Df middle((line[i].x + line[i - 1].x) / 2, (line[i].y + line[i - 1].y) / 2);
      EXPECT_NEAR(middle.x, 400 * t * t * (3 - 2 * t), 0.3) << "lines that nobody sees";
      EXPECT_NEAR(middle.y, 1200 * t * (1 - t), 0.3);
    }
  }

  // With these weights a quarter of a circle.
  const float corner[] = {1, 0, 1, 1, 0, 1}, flat[] = {0, 0, 0, 1, 1, 1}, weights[] = {1, std::sqrt(0.5f), 1};
  // The middle weight is the cosine of 45 degrees. At t = 0.5 both x and y are (0.25 + 0.5 *
  // 0.7071) / (0.5 + 0.5 * 0.7071) = 0.7071, so the radius is 1.
  for (const QORMathPoint2Df& point : draw(new QOR2DNurbsGP(2, flat, 6, corner, 3, 0, 1, weights, 1)))
    EXPECT_NEAR(std::hypot(point.x, point.y), 1, 1e-5);
  EXPECT_TRUE(draw(new QOR2DNurbsGP(3, flat, 6, corner, 3, 0, 1, weights, 1)).empty()) << "too few points";

  const auto circle = draw(new QOR2DArcCircleGP(5, 0, 100, 0, 2 * M_PI, 0));
  ASSERT_GT(circle.size(), 10u);
  EXPECT_NEAR(circle.front().x, circle.back().x, 1e-3);
  for (size_t i = 1; i < circle.size(); ++i) {
    // The middle of a chord is its farthest place from the circle. With n segments the gap is 100
    // * (1 - cos(pi / n)), so staying within 0.5 takes at least 32. Subtracting 5 moves the centre
    // to zero.
    const QORMathPoint2Df middle((circle[i].x + circle[i - 1].x) / 2 - 5,
                                 (circle[i].y + circle[i - 1].y) / 2);
    EXPECT_NEAR(std::hypot(middle.x, middle.y), 100, 0.5) << "no more than half a pixel off";
  }
}

TEST(QOR2DArcEllipseGP, FollowsTheToleranceScale) {
  QOR2DArcCircleGP* const circle = new QOR2DArcCircleGP(0, 0, 10, 0, M_PI, 0);
  std::vector<QORMathPoint2Df> fine, coarse;
  QORMathVector2Df tangents[2];
  ASSERT_EQ(circle->Tessellate(1, fine, tangents), S_OK);
  EXPECT_NEAR(tangents[0].y, 1, 1e-6);
  EXPECT_NEAR(tangents[1].y, -1, 1e-6);
  ASSERT_EQ(circle->Tessellate(10, coarse, tangents), S_OK);
  // The gap of a chord grows with the square of its length, so ten times the tolerance needs only
  // about a third as many segments.
  EXPECT_GT(fine.size(), 2 * coarse.size());
  EXPECT_NEAR(coarse.back().x, -10, 1e-4);
  EXPECT_EQ(circle->Tessellate(1e6, coarse, tangents), E_FAIL) << "smaller than the resolution";
  circle->Release();
}

TEST(QOR2DLineGP, FarPointsStandForAnEndlessLine) {
  const float points[] = {0, 0, 2e6f, 0};
  QOR2DLineGP* const line = new QOR2DLineGP(points, 2, 0, 1);
  // The limit depends on the argument: two million units pass it by default, but not with 10.
  EXPECT_EQ(line->GetTessStatus(), TessInfinite);
  EXPECT_EQ(line->GetTessStatus(10), TessNone);
  line->Release();
}
