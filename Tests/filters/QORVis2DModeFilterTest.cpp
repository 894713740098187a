/*
 * Draws red shapes on a stage and checks, by pixel and by pick, what each 2D mode does to those
 * that do not count as lying in the mode's plane, z = 0.5. The fixture lays out the shapes, one to
 * a row, and sets the plane; a test then sets a mode and draws. See reads the drawn picture and so
 * needs a Draw after a change of mode, whereas IsPicked runs a render of its own.
 */
#include <gtest/gtest.h>

#include "Math/QORMathPlane.h"
#include "geometry/QOR4x4Matrix.h"
#include "picking/QORPickPath.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DArcEllipseRep.h"
#include "reps/QOR3DBagRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "support/EnginePrimitives.h"
#include "support/Stage.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DRectangleGP.h"
#include "twod/QOR2DTo3DRep.h"

namespace {

constexpr uint32_t Red = 0xCC3311FF;
constexpr float PlaneZ = 0.5f;

// All things are red, and each covers the middle of the picture in a row of its own.
class Mode2D : public testing::Test {
 protected:
  struct Thing {
    const char* name;
    // The verdict expected of the filter, not bare geometry: the faces lie at PlaneZ too, yet they
    // count as off the plane.
    bool inPlane;
    int row;
  };

  Mode2D() {
    stage.GetViewpoint().SetMain3DViewpoint(1);
    // An end 0.004 off the plane still counts as in it, while 0.006 in the next case does not, so
    // the tolerance must lie between the two.
    Add("a line within the tolerance", true, Line(PlaneZ + 0.004f, PlaneZ));
    Add("a line that leaves the plane", false, Line(PlaneZ, PlaneZ + 0.006f));
    // Depth is judged after the bag's matrix: 0 + 0.5 lands in the plane, while 0.5 + 1 = 1.5 in
    // the next case leaves it.
    Add("a line that its bag moves into the plane", true, MakeBag(Lift(PlaneZ), Line(0, 0)));
    Add("a line that its bag moves out of it", false, MakeBag(Lift(1), Line(PlaneZ, PlaneZ)));
    Add("a face", false, MakeSquare(0, 0, PlaneZ, 0.08f, Red));
    Add("a sheet in the plane", true, Sheet(PlaneZ));
    Add("a sheet beside it", false, Sheet(0));
    Add("a text in the plane", true, Text(PlaneZ));
    Add("a text beside it", false, Text(0));
    Add("an engine's line in the plane", true, Group(VisDrawType_LineStrip));
    Add("an engine's face", false, Group(VisDrawType_TriangleStrip));
    Add("an ellipse in the plane", true, Ellipse(PlaneZ));
    Add("an ellipse beside it", false, Ellipse(0));
    stage.GetSupport().Set2DModePlane(QORMathPlane(QORMathPoint(3, 4, PlaneZ), QORMathVector(0, 0, 1)));
  }

  static QOR4x4Matrix Lift(float z) { return QOR4x4Matrix(QORMathVectorf(0, 0, z)); }
  static QOR3DRep* Line(float z1, float z2) {
    const float points[] = {-1, 0, z1, 1, 0, z2};
    return MakeRep(new QOR3DLineGP(points, 2, 1, 1), {0xFF043410, Red});
  }
  static QOR3DRep* Ellipse(float z) {
    QOR3DRep* const rep = QOR3DArcEllipseRep::CreateRep({0, 0, z}, {0, 0, 1}, 1, 0.01f, {1, 0, 0}, 0, 6, 0);
    rep->SetGraphicAttributeSet({0xFF043410, Red});
    return rep;
  }
  // The same three vertices, at PlaneZ, serve for both draw types, so the type alone decides the
  // verdict.
  static QOR3DRep* Group(unsigned drawType) {
    VisPrimitive* const strip =
        MakeVisPrimitive({-1, -0.03f, PlaneZ, 1, -0.03f, PlaneZ, 0, 0.06f, PlaneZ}, drawType).release();
    VisPrimitiveGroupRep* const group =
        VisPrimitiveGroupRep::CreateRep(strip, *MakeAttribute({0xFF043430, Red}));
    group->SetBoundingElement({{0, 0, PlaneZ}, 1.1f});
    return group;
  }
  static QOR3DRep* Text(float z) {
    return MakeRep(new QOR3DAnnotationTextGP({0, -0.04f, z}, "HHH", QORAnchorPoint{4}, 0.2f, 0, 0),
                   LineLook(Red));
  }
  static QOR3DRep* Sheet(float z) {
    QOR2DBagRep* const bag = QOR2DBagRep::CreateRep();
    bag->AddChild(
        *QOR2DCustomRep::CreateRep(new QOR2DRectangleGP(1, -1, -0.05f, 1, 0.05f), {0xFF041400, Red}));
    return QOR2DTo3DRep::CreateRep(bag, {0, 0, z}, {1, 0, 0}, {0, 1, 0}, 0);
  }
  void Add(const char* name, bool inPlane, QOR3DRep* rep) {
    // Rows run from 11 for the first thing to 143 for the thirteenth. See scans 3 pixels to each
    // side, 8 to 14 and then 19 to 25, so thin neighbours do not mix.
    const int row = 11 * (static_cast<int>(things.size()) + 1);
    const float y = float(Stage::Height / 2 - row) / Stage::PixelsPerUnit;
    stage.Add(MakeBag(QOR4x4Matrix(QORMathVectorf(0, y, 0)), rep));
    things.push_back({name, inPlane, row});
  }

  // The order matters, because See raises its result with std::max.
  enum Look { Hidden, Lowlighted, AsItIs };
  Look See(const Thing& thing) const {
    Look look = Hidden;
    for (int y = thing.row - 3; y <= thing.row + 3; ++y)
      for (int x = 90; x < 110; ++x) {
        const uint32_t red = stage.At(x, y) >> 24, green = stage.At(x, y) >> 16 & 255;
        if (green > red) look = std::max(look, Lowlighted);  // a greyish green
        // Red passes this, as 0xCC = 204 is more than twice 0x33 = 51. One such pixel settles the
        // result, and later greenish ones cannot lower it; if neither test holds anywhere, the
        // thing is Hidden.
        if (red > 2 * green) look = AsItIs;
      }
    return look;
  }
  bool IsPicked(const Thing& thing) {
    QORPickPathList hits;
    QORPickingRender render(stage.GetSupport(), Stage::Width / 2, static_cast<float>(thing.row), 2, 2, hits);
    render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    return hits.GetPathCount() > 0;
  }

  Stage stage;
  std::vector<Thing> things;
};

TEST_F(Mode2D, TheModeTellsWhatBecomesOfThingsOffThePlane) {
  // What is expected of things off the plane. Off has to come last, because the check after the
  // loop wants no plane once the mode is off.
  const struct {
    QORVis2DModeType mode;
    Look look;
    bool picked;
  } cases[] = {{QORVis2DModeHide, Hidden, false},
               {QORVis2DModeLowlight, Lowlighted, true},
               {QORVis2DModeNoPick, AsItIs, false},
               {QORVis2DModeLowlightNoPick, Lowlighted, false},
               {QORVis2DModeOff, AsItIs, true}};
  for (const auto& [mode, look, picked] : cases) {
    stage.GetSupport().Set2DMode(mode);
    stage.Draw();
    for (const Thing& thing : things) {
      EXPECT_EQ(See(thing), thing.inPlane ? AsItIs : look) << thing.name << " in mode " << mode;
      EXPECT_EQ(IsPicked(thing), thing.inPlane || picked) << thing.name << " in mode " << mode;
    }
  }
  EXPECT_EQ(stage.GetSupport().Get2DModePlane(), nullptr);
}

TEST_F(Mode2D, LeavesOtherViewpointsAlone) {
  // Takes back what the constructor set; without it even Hide must have no effect.
  stage.GetViewpoint().SetMain3DViewpoint(0);
  stage.GetSupport().Set2DMode(QORVis2DModeHide);
  stage.Draw();
  for (const Thing& thing : things) EXPECT_EQ(See(thing), AsItIs) << thing.name;
}

}  // namespace
