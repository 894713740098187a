/*
 * Sends one small body down several roads, such as edit mode, the stripper, a proxy or a file, and
 * demands the same picture from each of them. A second test picks a grid of pixels in a turned bag
 * and checks that highlighting the picked element lights those pixels. Draw makes the pictures,
 * OnPath wraps a rep in a path so that it is shown highlighted, and the tables of roads and looks
 * drive the loops. Since a road may alter its body, each comparison starts with a new one.
 */
#include <functional>
#include <gtest/gtest.h>
#include <map>

#include "Bodies.h"
#include "format/QORReadWriteQmv.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORRepPath.h"
#include "mesh/QORVizGeometryStripper.h"
#include "picking/QORPickPath.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "primitives/QOR3DLineGP.h"
#include "quality/VisQualityData.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QORVizBasePathElementRep.h"
#include "shapes/QOR3DCanonicalRepConverter.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCylinderRep.h"
#include "shapes/QOR3DTorusRep.h"
#include "support/UVCylinder.h"
#include "support/l_QORSupport.h"
#include "surfacic/QORVizSurfacicRepProxy.h"

namespace {

using Picture = std::vector<uint32_t>;
// The background: red, green and blue are zero and the alpha in the lowest byte is full.
constexpr uint32_t Black = 0xFF;

// A leaning cylinder with a red side, a green and a blue end, two white circles, and a wire beside it.
Held<QORSurfacicRep> MakeLeaningBody() {
  QORSurfacicRep* made = nullptr;
  const Held<QOR3DCanonicalRep> shape(
      QOR3DCanonicalCylinderRep::CreateRep({-0.7, -0.2, -0.6}, {0.7, 0.3, 0.5}, 0.7));
  QOR3DCanonicalRepConverter::ConvertToSurfacicRepWithTopology(*shape, made, true);
  Held<QORSurfacicRep> body(made);
  for (int i = 0; const uint32_t color : {Red, Green, Blue}) body->SetGeomFaceAttribut(i++, FaceLook(color));
  body->SetGeomEdgesAttribut({0xFF043410, White});
  const float wire[] = {-1.4f, -1.2f, 0.5f, 1.4f, -1.2f, 0.5f};
  body->AddGeomElt(QORWireEdge, new QOR3DLineGP(wire, 2, QORCopyPoints, QORLineOpen),
                   QORAllocateAttributes(LineLook(Green)));
  return body;
}

// Builds the highlighted form of the last rep on the path; an empty `numbers` means the whole rep.
Held<QOR3DRep> OnPath(const std::vector<QORRep*>& reps, const std::vector<int>& numbers) {
  const Held<QORRepPath> path(new QORRepPath);
  for (QORRep* const rep : reps) path->AddRep(*rep, 0);
  list<int> elements;
  // The list takes addresses of the caller's integers, not copies. Both callers keep the vector
  // alive until Draw has returned.
  for (const int& number : numbers) elements.AppendItem(const_cast<int*>(&number));
  path->SetSubElementList(elements);
  return Held<QOR3DRep>(new QORVizBasePathElementRep(path.get(), 0));
}

Picture Draw(QOR3DRep& rep, int viewMode, bool isCompiled = false) {
  constexpr int All = QORViewFaces | QORViewEdges | QORViewOutlines | QORViewHiddenEdges | QORViewMaterials;
  Stage stage;
  VisQualityData quality = stage.GetSupport().GetLetter().GetCurrentQuality(true);
  quality.ForceCompiledPath = isCompiled;
  stage.GetSupport().GetLetter().ModifyQuality(VisQuality::Static, quality);
  // Hidden edges and outlines are among the bits that are cleared, so a look shows only what its
  // entry names.
  stage.GetSupport().SetViewMode(All & ~viewMode, 0);
  stage.GetSupport().SetViewMode(viewMode, 1);
  stage.Add(&rep);
  stage.Draw();
  stage.GetViewpoint().RemoveRep(&rep);
  return stage.GetPixels();
}

// Takes a body and returns the rep to draw. Roads that work in place return another hold on the
// same body, while the proxy and the file return a new rep. The order matters: the test of
// highlighting uses roads[0], edit mode, and roads[3], the proxy.
const struct Road {
  const char* name;
  std::function<Held<QOR3DRep>(QORSurfacicRep&)> take;
} roads[] = {{"edit mode", [](auto& body) { return body.SetEditMode(1), QORHold<QOR3DRep>(&body); }},
             {"edit mode and back",
              [](auto& body) { return body.SetEditMode(1), body.SetEditMode(0), QORHold<QOR3DRep>(&body); }},
             {"stripper",
              [](auto& body) {
                body.SetEditMode(1);
                QORVizGeometryStripper stripper;
                for (int i = 0; i < body.GeomNumberOfFaces(); ++i) {
                  // One group per face: the face and the edges that use its vertex buffer, since
                  // the indices of a group only make sense in one buffer.
                  QORVizGeometryStripperPrimitiveGroup group;
                  group.vertexBuffer = body.GeomFace(i)->GetVertexBuffer();
                  group.primitives.Append({body.GeomFace(i), 0});
                  // Faces have the first numbers, so the search for edges begins right after them
                  // and ends at the first null.
                  for (int k = body.GeomNumberOfFaces();
                       QORGraphicPrimitive* const gp = body.GetGeomElement(k); ++k) {
                    // Null for the wire, which is a line and not an edge on a face.
                    auto* const edge = QORSysDynamicCast<QOR3DEdgeGP>(gp);
                    if (edge && edge->GetVertexBuffer() == group.vertexBuffer)
                      group.primitives.Append({edge, 0});
                  }
                  stripper.Queue(group);
                }
                EXPECT_EQ(stripper.Size(), 3);
                // The stripper moves the vertices of all three groups into one buffer, which the
                // body needs for its rewritten indices.
                body.SetVertexBuffer(Held<QORVizVertexBuffer>(stripper.Process()).get());
                return QORHold<QOR3DRep>(&body);
              }},
             {"proxy",
              [](auto& body) {
                Held<QORVizSurfacicRepProxy> proxy(QORVizSurfacicRepProxy::CreateRep());
                proxy->BuildFrom(&body, 1);
                // Hands the reference over to a hold of the base type, without an extra count.
                return Held<QOR3DRep>(proxy.release());
              }},
             {"merged",
              [](auto& body) {
                Stage stage;
                QORPickPathList hits;
                QORPickingRender render(stage.GetSupport(), 0, 0, 1, 1, hits);
                EXPECT_EQ(body.RenderVBO_UpdateFaces(render), S_OK);
                EXPECT_EQ(body.RenderVBO_UpdateDMUEdge(), S_OK);
                return QORHold<QOR3DRep>(&body);
              }},
             {"file", [](auto& body) {
                char* bytes = nullptr;
                int size = 0;
                EXPECT_EQ(QORWriteQmv(&body, bytes, size, {}, nullptr, 0), 0);
                Held<QOR3DRep> copy(static_cast<QOR3DRep*>(QORReadQmv(bytes, size)));
                // The buffer comes from QORWriteQmv and is freed here, after reading. The copy is
                // drawn later, so it must not point into these bytes.
                std::free(bytes);
                return copy;
              }}};

// An empty list highlights the whole body. The three faces are numbers 0 to 2, so 1 is the green
// end, and 4 is an edge behind them.
const struct Look {
  const char* name;
  int viewMode;
  bool isHighlighted = false;
  std::vector<int> numbers = {};
} looks[] = {{"shaded", QORViewFaces},
             {"with edges", QORViewFaces | QORViewEdges},
             {"with hidden edges", QORViewFaces | QORViewEdges | QORViewHiddenEdges},
             {"wire frame", QORViewEdges},
             {"with outlines", QORViewFaces | QORViewOutlines},
             {"outlines alone", QORViewOutlines},
             {"highlighted", QORViewFaces | QORViewEdges, true},
             {"with a highlighted face", QORViewFaces | QORViewEdges, true, {1}},
             {"with a highlighted edge", QORViewFaces | QORViewEdges, true, {4}}};

// Two render paths, nine looks and six roads make 108 comparisons, none of which may differ in a
// single pixel.
TEST(SurfacicRep, LooksTheSameOnEveryRoad) {
  for (const bool isCompiled : {false, true}) {
    for (const Look& look : looks) {
      const auto draw = [&](QOR3DRep& rep) {
        // What OnPath returns is a temporary that lasts until the end of the full expression, so
        // it outlives the call of Draw.
        return Draw(look.isHighlighted ? *OnPath({&rep}, look.numbers) : rep, look.viewMode, isCompiled);
      };
      const Picture wanted = draw(*MakeLeaningBody());
      // The reference must show something, or an empty picture would match an equally empty one.
      EXPECT_GT(std::ssize(wanted) - std::ranges::count(wanted, Black), 50) << look.name;
      for (const Road& road : roads) {
        const Picture picture = draw(*road.take(*MakeLeaningBody()));
        int differences = 0;
        // Counts the pixels that differ, so a failure tells a stray pixel from a wrong picture.
        for (size_t i = 0; i < picture.size(); ++i) differences += picture[i] != wanted[i];
        EXPECT_EQ(differences, 0) << road.name << ", " << look.name << (isCompiled ? ", compiled" : "");
      }
    }
  }
}

TEST(Bodies, HighlightWhereTheyArePickedUnderAnyBag) {
  // With a number only its border may show, or lines in place of a surface.
  const struct {
    const char* name;
    // Tells whether highlighting fills the surface of an element, which decides how strictly a
    // pixel is judged below.
    bool isFilled;
    // Returns a rep with one reference that passes to the caller. The body behind the proxy is a
    // temporary, so that proxy is already on its own when it is shown.
    std::function<QOR3DRep*()> make;
  } kinds[] = {{"surfacic", true, [] { return MakeLeaningBody().release(); }},
               {"surfacic in edit mode", true, [] { return roads[0].take(*MakeLeaningBody()).release(); }},
               {"proxy", true, [] { return roads[3].take(*MakeLeaningBody()).release(); }},
               {"UV body", false, [] { return UVCylinder::MakeCylinder(); }},
               {"canonical cylinder", true,
                [] {
                  return QOR3DCanonicalCylinderRep::CreateRep({-0.7, -0.2, -0.6}, {0.7, 0.3, 0.5}, 0.7);
                }},
               {"canonical cuboid", true,
                [] {
                  return QOR3DCanonicalCuboidRep::CreateRep({-1, -1, -1}, {1, 0, 0}, {0, 2, 0}, {0, 0, 1.5});
                }},
               {"cylinder", false,
                [] {
                  return QOR3DCylinderRep::CreateRep({-0.7f, 0, 0}, {0.7f, 0, 1}, 0.6f, nullptr);
                }},
               {"torus", false, [] { return QOR3DTorusRep::CreateRep({}, 0.8, 0.3, 0, 5, 0.01); }}};
  // Skewed on purpose in all three axes: a path that dropped the matrix of the bag would light
  // other pixels than those picked.
  const QOR4x4Matrix turned(QORMathVectorf(0.8f, 0.7f, 0.3f), QORMathVectorf(0.5f, -0.9f, 0.4f),
                            QORMathVectorf(-0.2f, 0.3f, 0.9f), QORMathVectorf(0.1f, 0, 0));
  for (const auto& [name, isFilled, make] : kinds) {
    SCOPED_TRACE(name);
    Stage stage;
    QOR3DRep* const rep = make();
    if (!isFilled) rep->SetColorRGBA(255, 0, 0, 255);
    QOR3DBagRep* const bag = MakeBag(turned, rep);
    stage.Add(bag);
    std::map<int, std::vector<int>> picked;
    // Samples every sixth pixel in both directions, starting at 3. The extra 0.5 below aims at the
    // middle of the pixel.
    for (int y = 3; y < Stage::Height; y += 6) {
      for (int x = 3; x < Stage::Width; x += 6) {
        QORPickPathList hits;
        QORPickingRender(stage.GetSupport(), x + 0.5f, y + 0.5f, 0.3f, 0.3f, hits)
            .Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
        if (hits.GetPathCount() == 0) continue;
        // Several elements may lie under one pixel; the one with the least depth is in front and
        // is what a user would pick.
        const QORPickPath& best =
            **std::ranges::min_element(hits.GetPickPathList(), {}, &QORPickPath::GetDeep);
        // Pixels are stored by their index in the picture, collected under the number of the
        // element.
        picked[best.GetCurrentSubElement()].push_back(y * Stage::Width + x);
      }
    }
    EXPECT_FALSE(picked.empty());
    for (const auto& [number, pixels] : picked) {
      // A negative number stands for a hit on the rep as a whole, so the path then gets no
      // element.
      const Picture picture =
          Draw(*OnPath({bag, rep}, number < 0 ? std::vector<int>() : std::vector{number}), QORViewFaces);
      // Whether something is lit on both sides of the pixel in its row.
      const auto isMissed = [&](int pixel) {
        // Integer division gives the row, so `row` points to its first pixel and `here` to the
        // sampled one.
        const auto row = picture.begin() + pixel / Stage::Width * Stage::Width,
                   here = picture.begin() + pixel;
        const auto isBlack = [](uint32_t color) { return color == Black; };
        // A filled element must light the pixel itself. Otherwise a line on each side will do: the
        // pixel is missed if all is black from the start of the row up to it, or from it to the
        // end of the row. A pixel that is lit itself is never missed.
        return isFilled
                   ? isBlack(*here)
                   : std::all_of(row, here + 1, isBlack) || std::all_of(here, row + Stage::Width, isBlack);
      };
      // One pixel in twenty may miss, as at borders. The division rounds down: 45 pixels allow two
      // misses, fewer than 20 allow none.
      EXPECT_LE(std::ranges::count_if(pixels, isMissed), std::ssize(pixels) / 20)
          << "of " << pixels.size() << " in element " << number;
    }
  }
}

}  // namespace
