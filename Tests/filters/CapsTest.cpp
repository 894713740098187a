// A solid that is cut looks closed, in its own look.

#include <gtest/gtest.h>
#include <numbers>
#include <tuple>

#include "base/HalvornToVisuFConnectTool.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisClippingSectionsFilter.h"
#include "filters/VisClipPlaneDesc.h"
#include "graph/QORRepPath.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialFactory.h"
#include "primitives/QOR3DFaceGP.h"
#include "quality/VisQualityData.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QORVizBasePathElementRep.h"
#include "sections/QORVisClippingProfile.h"
#include "support/Held.h"
#include "support/Roads.h"
#include "support/l_QORSupport.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

// Colours are packed as red, green, blue and alpha from the highest byte down, so Black is opaque
// and not zero. It also stands for pixels on which nothing was drawn.
constexpr uint32_t Black = 0x000000FF, Red = 0xFF0000FF, Green = 0x00FF00FF, Blue = 0x0000FFFF;
constexpr Road Roads[] = {DisplayLists, DrawInformation, Engine};

using Looks = std::array<QORGraphicAttributeSet, 6>;

// The lower side of each axis comes first.
template <class Rep>
Rep* MakeBox(const QORMathVectorf& half, const Looks& looks) {
  // The order of the faces matters to callers, who pick looks and materials by index: side / 2
  // gives the axis and side % 2 the direction. Side 3, for example, is the upper face along y,
  // with u = z and v = x.
  Rep* const rep = Rep::CreateRep();
  for (int side = 0; side < 6; ++side) {
    const int axis = side / 2, u = (axis + 1) % 3, v = (axis + 2) % 3;
    const float sign = side % 2 ? 1.f : -1.f;
    float corners[12], normal[3] = {};
    for (int i = 0; i < 4; ++i) {
      corners[3 * i + axis] = sign * half[axis];
      // Multiplying u by the sign turns the winding around on lower sides, so that the corners of
      // each face run counterclockwise seen from outside and agree with the normal set below.
      corners[3 * i + u] = (i == 1 || i == 2 ? sign : -sign) * half[u];
      corners[3 * i + v] = (i >= 2 ? 1 : -1) * half[v];
    }
    normal[axis] = sign;
    QOR3DFaceGP* const face = MakeFlatFace(corners, normal);
    // The choice has to be made at compile time, because each kind of rep has its own function for
    // adding a face and the other call would not compile for it.
    if constexpr (std::is_same_v<Rep, QORSurfacicRep>)
      rep->AddGeomFace(face, QORAllocateAttributes(looks[side]));
    else
      rep->AddGP(face, looks[side]);
  }
  // Half the diagonal is the smallest radius around the centre that holds all corners, about 1.73
  // for a cube of half size 1.
  rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), half.Norm(), 0));
  return rep;
}

Looks Alike(uint32_t color) {
  Looks looks;
  looks.fill(FaceLook(color));
  return looks;
}

// Of the solid it keeps what lies below the plane of the view, so that the eye sees the cap.
QOR3DRep* Cut(QOR3DRep* solid) {
  // The normal points to the side that is kept, here towards negative z.
  const float point[] = {0, 0, 0}, normal[] = {0, 0, -1};
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  // The temporary Held gives up the reference from Create at the end of the statement, after the
  // bag has been handed the filter.
  bag->AddFilter(Held<QORVisFilter>(QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr,
                                                                 VisClipPlaneDesc::Capped))
                     .get());
  bag->AddChild(*solid);
  return bag;
}

// The pixel lies a little off the middle, on neither a centre line nor a diagonal of the view. It
// is near enough to the middle to fall within narrow parts too.
uint32_t AtMiddle(const Stage& stage) {
  return stage.At(Stage::Width / 2 + 3, Stage::Height / 2 + 5);
}

// Five faces are green and one differs, and the cap has to be green whichever of the six that is.
// Each change is tried on each side, along each road and with both kinds of rep.
TEST(Caps, WhateverOneFaceLooksLikeTheyLookLikeMost) {
  for (const char* const change : {"painted", "transparent", "highlighted", "a skin beside a clear one"}) {
    for (int side = 0; side < 6; ++side) {
      Looks looks = Alike(Green);
      // The first letter of the description selects the change, so a new description needs a first
      // letter of its own. The fourth case shares the clear face with the second and differs by
      // the look set on the whole rep below.
      if (*change == 'p') looks[side].SetColorRGBA(255, 0, 0, 255);
      if (*change == 't' || *change == 'a') looks[side].SetTransparentMode(1);
      if (*change == 'h') looks[side].SetHighlightMode(1);
      for (const Road road : Roads) {
        for (const bool isBody : {true, false}) {
          // A new stage for each combination keeps earlier scenes out of the picture. The road is
          // taken after the part has been added and before the drawing, as in the other tests that
          // use one.
          Stage stage;
          // The cast gives both arms of the conditional a common type, as pointers to two
          // different reps have none by themselves.
          QOR3DRep* const solid = isBody ? static_cast<QOR3DRep*>(MakeBox<QORSurfacicRep>({1, 1, 1}, looks))
                                         : MakeBox<QOR3DCustomRep>({1, 1, 1}, looks);
          if (*change == 'a') solid->SetGraphicAttributeSet(FaceLook(Green));
          stage.Add(Cut(solid));
          Take(stage, road);
          stage.Draw();
          EXPECT_EQ(Green, AtMiddle(stage)) << "side " << side << " is " << change << ", "
                                            << (isBody ? "body, " : "custom rep, ") << roadNames[road];
        }
      }
    }
  }
}

// Whichever came first, and in whichever way it comes.
TEST(Caps, ThatOfAPartWithinAnotherOneShowsOverIt) {
  // The second ground is green with an alpha of 0x80, about one half. The pipe has to show over an
  // opaque cap as well as over a clear one.
  for (const uint32_t ground : {Green, 0x00FF0080u}) {
    for (const Road road : Roads) {
      for (const bool isPipeFirst : {true, false}) {
        for (const bool isBody : {true, false}) {
          Looks earth = Alike(ground);
          for (auto& look : earth) look.SetTransparentMode(ground != Green);
          Stage stage;
          const auto addPipe = [&] {  // it sticks out at both ends
            // The pipe is cut by the same plane as the earth, so both caps lie at z = 0 and depth
            // alone cannot tell which is in front. That is why both orders of adding them are
            // tried.
            const Looks looks = Alike(Red);
            stage.Add(Cut(isBody ? static_cast<QOR3DRep*>(MakeBox<QORSurfacicRep>({1.8f, 0.2f, 0.2f}, looks))
                                 : MakeBox<QOR3DCustomRep>({1.8f, 0.2f, 0.2f}, looks)));
          };
          if (isPipeFirst) addPipe();
          // The earth is of the other kind than the pipe, so each scene mixes a body with a custom
          // rep, and isBody only swaps their parts.
          stage.Add(Cut(isBody ? static_cast<QOR3DRep*>(MakeBox<QOR3DCustomRep>({1, 1, 1}, earth))
                               : MakeBox<QORSurfacicRep>({1, 1, 1}, earth)));
          if (!isPipeFirst) addPipe();
          Take(stage, road);
          stage.Draw();
          EXPECT_EQ(Red, AtMiddle(stage)) << std::hex << ground << ", " << roadNames[road];
        }
      }
    }
  }
}

// Corners are given in order around the face. No normal is passed, so their order is all that
// tells which way the face looks.
void AddFace(QOR3DCustomRep& part, std::initializer_list<std::array<float, 3>> corners) {
  std::vector<float> floats;
  for (const auto& corner : corners) floats.insert(floats.end(), corner.begin(), corner.end());
  part.AddGP(MakeFlatFace(floats, nullptr), FaceLook(Green));
}

// Solids that lie beside the view have none, but this one has its sides all around it.
TEST(Caps, ShowWhereAllFacesAreOutOfView) {
  // At 9 units from the middle the walls are far outside the picture, and only what closes the
  // space between them can colour it.
  constexpr float Far = 9;
  const std::array<float, 2> corners[] = {{-Far, -Far}, {Far, -Far}, {Far, Far}, {-Far, Far}};
  for (const Road road : Roads) {
    QOR3DCustomRep* const tube = QOR3DCustomRep::CreateRep();
    for (int i = 0; i < 4; ++i) {
      const auto [x, y] = corners[i];
      // The modulo joins the last wall to the first one. Without it the tube would be open at one
      // side and not enclose anything.
      const auto [nextX, nextY] = corners[(i + 1) % 4];
      // A wall runs along z from -1 to 1, so the plane crosses all four halfway up. The tube has
      // neither floor nor lid, which leaves the cap as the only face across the view.
      AddFace(*tube, {{x, y, -1}, {nextX, nextY, -1}, {nextX, nextY, 1}, {x, y, 1}});
    }
    // The corners are about 12.8 from the middle, so a radius of 18 holds them with room to spare.
    tube->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 2 * Far, 0));
    QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
    // The tube stands between two small parts that are in view, so a decision made for a neighbour
    // on either side would show if it were carried over to the tube.
    for (QOR3DRep* const part :
         std::initializer_list<QOR3DRep*>{MakeBox<QOR3DCustomRep>({0.1f, 0.1f, 1}, Alike(Red)), tube,
                                          MakeBox<QOR3DCustomRep>({0.1f, 0.1f, 1}, Alike(Red))})
      bag->AddChild(*part);
    Stage stage;
    stage.Add(Cut(bag));
    Take(stage, road);
    stage.Draw();
    // This pixel is close to a corner of the picture. The red boxes reach only 0.1 from the
    // middle, so green here can come from the tube alone.
    EXPECT_EQ(Green, stage.At(5, 5)) << roadNames[road];
  }
}

// A turned part as its host makes it: its seam has two rows of corners, a rounding error apart.
TEST(Caps, CloseAPartWhoseSeamLiesInThePlane) {
  constexpr int Count = 12;
  QOR3DCustomRep* const part = QOR3DCustomRep::CreateRep();
  const auto at = [](int i, float y) {
    // The index is not wrapped around. For i = 12 the sine of two pi comes out as about -2.4e-16
    // and not 0, which gives the second row of corners at the seam, just beside the plane.
    const double angle = 2 * std::numbers::pi * i / Count;
    return std::array{static_cast<float>(std::cos(angle)), y, static_cast<float>(std::sin(angle))};
  };
  for (int i = 0; i < Count; ++i) {
    // Each step adds one strip of the mantle and a triangle at either end, all running to at(i +
    // 1), so the last strip ends on the second row and not on the corners of the first.
    AddFace(*part, {at(i, -1), at(i, 1), at(i + 1, 1), at(i + 1, -1)});
    for (const float end : {-1.f, 1.f}) AddFace(*part, {{0, end, 0}, at(i, end), at(i + 1, end)});
  }
  part->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 1.5f, 0));
  Stage stage;
  stage.Add(Cut(part));
  stage.Draw();
  EXPECT_EQ(Green, AtMiddle(stage));
}

// All but the first corner of its base lie in the plane, as far as floats can tell.
TEST(Caps, AreNoneOfAPartThatOnlyTouchesThePlane) {
  // The pyramid stands on the side that is cut away, with its base this far above the plane. Near
  // 1.2 neighbouring floats are about 1.2e-7 apart, so the distance is lost once it is added to
  // such a number.
  constexpr float Base = 1e-7f;
  const std::array<float, 3> corners[] = {{0, 0, Base}, {1.2f, 0, Base}, {1.2f, 1.2f, Base}, {0, 1.2f, Base}};
  for (const Road road : Roads) {
    QOR3DCustomRep* const part = QOR3DCustomRep::CreateRep();
    // The base is listed backwards so that it looks down, away from the tip, while the sides below
    // run the other way and look outwards.
    AddFace(*part, {corners[3], corners[2], corners[1], corners[0]});
    for (int i = 0; i < 4; ++i) AddFace(*part, {corners[i], corners[(i + 1) % 4], {0.6f, 0.6f, 1}});
    part->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 2, 0));
    Stage stage;
    stage.Add(Cut(part));
    Take(stage, road);
    stage.Draw();
    // All pixels are checked, not just the middle one, because a wrong cap could show as a thin
    // sliver anywhere along the base.
    EXPECT_TRUE(std::ranges::all_of(stage.GetPixels(), [](uint32_t color) { return color == Black; }))
        << roadNames[road];
  }
}

TEST(Caps, ShowPhysicallyBasedMaterials) {
  const VisMaterialFactory factory;
  const Held<VisMaterial> material(factory.CreateMaterial(factory.GetKVPBRModel_Latest()));
  const float color[] = {0.2f, 0.7f, 0.3f};
  material->SetParameterValuesf(material->GetParameterIndex("albedo"), color, 3);
  material->SetParameterValue1f(material->GetParameterIndex("roughness"), 1);
  const Held<QORGraphicMaterial> holder(factory.CreateGraphicMaterialWrapper(material.get()));
  for (const Road road : Roads) {
    // A slab only 0.001 high, left whole, has its top almost where the cap of the cut box lies. It
    // is seen from the same side and serves as the measure of how the cap should look.
    const auto draw = [&](float height, bool isCut) {
      auto* const body = MakeBox<QORSurfacicRep>({1, 1, height}, Alike(Blue));
      // The material is set face by face, over a look that is blue, so a cap that took only the
      // plain colour would be blue and stand out.
      for (int side = 0; side < 6; ++side) body->SetGeomFaceMaterial(side, holder.get(), 1);
      Stage stage;
      stage.GetSupport().SetViewMode(QORViewMaterials, 1);
      stage.Add(isCut ? Cut(body) : body);
      Take(stage, road);
      stage.Draw();
      return AtMiddle(stage);
    };
    const uint32_t uncut = draw(1e-3f, false);
    // Green is the second byte from the top and blue the third. The check makes sure that the
    // material is in effect at all, as otherwise two plain blue pictures would agree below.
    EXPECT_GT(uncut >> 16 & 255, uncut >> 8 & 255) << "greener than blue";
    EXPECT_TRUE(LooksAs(uncut, draw(1, true))) << roadNames[road];
  }
}

// By default a square, cut by a profile in its plane.
QOR3DFilterBagRep* MakeProfileCut(const std::vector<float>& points,
                                  const QORMathDirectionf& direction = {0, 0, 1}, QOR3DRep* part = nullptr) {
  // The profile and the filter are held only until the function returns. After that they live on
  // through the filter and the bag they were added to.
  const Held<QORVisClippingProfile> profile(QORVisClippingProfile::Create({}, direction, 1));
  // Points come as x, y and z in turn, so their number is a third of that of the floats.
  profile->SetPolygon(static_cast<int>(points.size() / 3), points.data());
  const Held<QORVisClippingSectionsFilter> filter(QORVisClippingSectionsFilter::Create());
  filter->AddClippingGeom(profile.get());
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  bag->AddFilter(filter.get());
  bag->AddChild(part ? *part : *MakeSquare(0, 0, 0, 1.4f, Red));
  return bag;
}

// The last point of a circle may miss the first one by a rounding.
TEST(Sections, ProfilesThatNearlyCloseCutAHole) {
  std::vector<float> points;
  for (int i = 0; i <= 24; ++i) {
    // Taking i modulo 24 makes point 24 exactly equal to point 0, so that the gap set below is the
    // only difference between them.
    const float angle = static_cast<float>(2 * std::numbers::pi * (i % 24) / 24);
    points.insert(points.end(), {0.1f + 0.5f * std::cos(angle), 0.5f * std::sin(angle), 0});
  }
  std::vector<uint32_t> whole;
  for (const float gap : {0.f, 1e-5f, -1e-5f}) {
    // The second float from the end is the y of the last point. It is set from the first point
    // each time, so the gaps do not add up.
    points[points.size() - 2] = points[1] + gap;
    Stage stage;
    stage.Add(MakeProfileCut(points));
    stage.Draw();
    if (whole.empty()) whole = stage.GetPixels();
    // The square covers 2.8 by 2.8 units, about 19600 pixels at 50 to a unit, and the circle about
    // 1960. More than 10000 red ones therefore mean that the outside was kept and the circle cut
    // out, not the reverse.
    EXPECT_GT(std::ranges::count(stage.GetPixels(), Red), 10000);
    EXPECT_EQ(stage.GetPixels(), whole) << gap;
  }
}

// Walls reach far beyond what they cut, and are as narrow as the segments of their profile.
TEST(Caps, OfFineProfilesAreTheSameInPerspective) {
  std::vector<float> points;
  for (int i = 0; i <= 48; ++i) {
    // The wave has 48 segments, each a sixteenth of a unit wide, and crosses the square from side
    // to side, as x runs from -1.5 to 1.5 and the square only to 1.4.
    const float x = -1.5f + i / 16.f;
    points.insert(points.end(), {x, 0.3f * std::sin(3 * x), 0});
  }
  const auto draw = [&](QORProjectionType projection) {
    Stage stage(projection);
    stage.GetSupport().SetViewMode(QORViewEdges, 0);
    stage.Add(MakeProfileCut(points));
    stage.Draw();
    // Two empty pictures would be equal too, so each one has to show something before they are
    // compared.
    EXPECT_LT(std::ranges::count(stage.GetPixels(), Black), Stage::Width * Stage::Height);
    return stage.GetPixels();
  };
  EXPECT_LE(CountDifferences(draw(QORProjectionParallel), draw(QORProjectionPerspective)), 4);
}

TEST(Caps, HaveAWholeBorderWhereEachWallIsNarrowerThanAPixel) {
  std::vector<float> points;
  // Steps of 0.01 give about 400 points, and each wall is half a pixel wide at 50 pixels to a
  // unit.
  for (float x = 2; x > -2; x -= 0.01f) points.insert(points.end(), {x, 0, 0.1f * std::sin(3 * x)});
  Stage stage;
  stage.Add(MakeProfileCut(points, {0, 1, 0}, MakeBox<QOR3DCustomRep>({1, 0.5f, 1}, Alike(Red))));
  stage.Draw();
  // The cap is 2 by 1 units, so its border is 6 units long, which makes 300 pixels. A gap at each
  // joint between walls would lose far more than the 5 allowed.
  EXPECT_NEAR(std::ranges::count(stage.GetPixels(), 0xFFFFFFFF), 300, 5);
}

// Walls reach so far that rounding moves their ends. So it is with what a marked face adds, which is a line.
TEST(Caps, HaveAWholeBorderWhereTheyEndWithTheirWall) {
  for (const float side : {1.f, -1.f}) {
    for (float angle = 0; angle < 6; angle += 0.1f) {
      // Box, profile and direction are all turned by the same matrix. Nothing changes between them
      // but the rounding, which differs with each angle.
      QOR4x4Matrix turn({0.3f, 0.2f, angle}, QORMathPointf());
      if (side < 0)
        turn = turn * QOR4x4Matrix(QORMathVectorf(-1, 0, 0), QORMathVectorf(0, 1, 0), QORMathVectorf(0, 0, 1),
                                   QORMathVectorf());
      // The wall ends at the given x. With 1 it ends exactly at the side of the box, with 1.001 a
      // twentieth of a pixel beyond it, so both should give nearly the same border.
      const auto draw = [&](float end, bool isMarked) {
        std::vector<float> points;
        for (const QORMathPoint& point :
             {QORMathPoint(3, 0, -2), QORMathPoint(end, 0, 0), QORMathPoint(-3, 0, 0)}) {
          const QORMathPointf turned(turn * point);
          points.insert(points.end(), {turned.x, turned.y, turned.z});
        }
        Stage stage;
        QOR3DRep* const box = MakeBox<QOR3DCustomRep>({1, 0.5f, 1}, Alike(Red));
        QOR3DRep* const placed = MakeBag(turn, box);
        // A mirrored matrix reverses the sense of the profile, so its direction is reversed as
        // well and the same side is kept.
        const QORMathDirectionf along(QORMathVectorf(turn * QORMathVector(0, side, 0)));
        QOR3DRep* const cut = MakeProfileCut(points, along, placed);
        stage.Add(cut);
        const Held<QORRepPath> path(new QORRepPath);
        // The path has to name the reps from the top of the scene down to the box, as they are
        // nested in each other.
        for (QORRep* const rep : {cut, placed, box}) path->AddRep(*rep, 0);
        list<int> elements;
        int face = 1;
        elements.AppendItem(&face);
        path->SetSubElementList(elements);
        auto* const mark = new QORVizBasePathElementRep(path.get(), 1);
        mark->SetHighlightMode(1, 0);
        if (isMarked) stage.GetViewpoint().AddRepForHighlight(mark);
        stage.Draw();
        // The mark goes only after the drawing, as the viewpoint may have been given it for
        // highlighting.
        mark->Destroy();
        return std::ranges::count(stage.GetPixels(), 0xFFFFFFFF);
      };
      // Marked is compared with marked and unmarked with unmarked, so the line that a mark adds
      // counts on both sides.
      for (const bool isMarked : {false, true})
        EXPECT_NEAR(draw(1, isMarked), draw(1.001f, isMarked), 2) << angle << ' ' << side << ' ' << isMarked;
    }
  }
}

TEST(Caps, HaveNoBorderWhereAMovingViewDoesWithoutOutlines) {
  struct Host : HalvornToVisuFConnectTool {
    // The comma operator stores 1 in dynamic and then yields true, so the tool reports a moving
    // view to whoever asks.
    bool IsDynamicModeImpl(const l_QORSupport*, int& dynamic) override { return dynamic = 1, true; }
  } host;
  Stage stage;
  stage.GetSupport().SetViewMode(QORViewEdges, 0);
  stage.GetSupport().SetViewMode(QORViewOutlines, 1);
  stage.Add(Cut(MakeBox<QOR3DCustomRep>({1, 0.5f, 1}, Alike(Red))));
  l_QORSupport& letter = stage.GetSupport().GetLetter();
  for (const bool isAllowed : {true, false}) {
    // Only the permission for outlines is changed in a copy of the current quality, which then
    // becomes the one for moving views. The same stage is drawn twice, so the second pass also
    // shows that a later change is heeded.
    VisQualityData quality = letter.GetCurrentQuality(false);
    quality.AllowOutline = isAllowed;
    letter.ModifyQuality(VisQuality::Dynamic, quality);
    stage.Draw();
    EXPECT_EQ(std::ranges::count(stage.GetPixels(), 0xFFFFFFFF) != 0, isAllowed);
  }
}

// Lines behind the border would come and go as the view moves, and so would the border, seen from behind.
TEST(Caps, HaveABorderWhereEdgesOrOutlinesAreShown) {
  for (const auto& [mode, isClear, side] : {std::tuple(QORViewEdges, false, 1),
                                            {QORViewEdges, true, 1},
                                            {QORViewEdges, false, -1},
                                            {QORViewOutlines, false, 1}}) {
    SCOPED_TRACE(testing::Message() << mode << ' ' << isClear << ' ' << side);
    Looks looks = Alike(Red);
    for (auto& look : looks) look.SetTransparentMode(isClear);
    Stage stage;
    // Edges are turned off first, so that the case for outlines has no help from them. In the
    // other cases the next line turns them on again, and the order must stay.
    stage.GetSupport().SetViewMode(QORViewEdges, 0);
    stage.GetSupport().SetViewMode(mode, 1);
    QOR3DCustomRep* const box = MakeBox<QOR3DCustomRep>({1, 0.5f, 1}, looks);
    // With side -1 both x and z are negated, which is half a turn about y and not a mirroring. The
    // eye then sees the cut solid from behind.
    stage.Add(
        MakeBag(QOR4x4Matrix({1. * side, 0, 0}, {0, 1, 0}, {0, 0, 1. * side}, QORMathVector()), Cut(box)));
    const QORMathPoint eye = stage.GetViewpoint().GetEyePosition();
    for (int tenth = 0; tenth < 10; ++tenth) {
      // The eye moves by tenths of a pixel in x and y, from its first position each time. Lines
      // that win or lose against the cap by rounding would change the count along the way.
      const double way = tenth / 10. / Stage::PixelsPerUnit;
      stage.GetViewpoint().SetEyePosition(eye + QORMathVector(way, way, 0));
      stage.Draw();
      EXPECT_NEAR(std::ranges::count(stage.GetPixels(), 0xFFFFFFFF), 300, 5) << tenth;
    }
    box->SetHighlightMode(1, 0);
    stage.Draw();
    EXPECT_EQ(std::ranges::count(stage.GetPixels(), 0xFFFFFFFF), 0);
  }
}

// The outline of the part goes on where the section has cut it away, also by another profile.
TEST(Caps, BordersEndWithWallsThatAreSeenEdgeOn) {
  // The first profile has a step: it runs at z = 0.5 up to x = 0, drops to -0.5 there and goes on.
  // The second lies in the plane y = 0.
  const float steps[] = {-9, 0, 0.5f, 0, 0, 0.5f, 0, 0, -0.5f, 9, 0, -0.5f}, front[] = {0, 0, 9, 0, 0, -9};
  const Held<QORVisClippingProfile> profile(QORVisClippingProfile::Create({}, {0, 1, 0}, -1)),
      across(QORVisClippingProfile::Create({}, {1, 0, 0}, -1));
  profile->SetPolygon(4, steps);
  across->SetPolygon(2, front);
  const Held<QORVisClippingSectionsFilter> filter(QORVisClippingSectionsFilter::Create());
  filter->AddClippingGeom(profile.get());
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  bag->AddFilter(filter.get());
  bag->AddChild(*MakeBox<QOR3DCustomRep>({1, 0.5f, 1}, Alike(Red)));
  Stage stage;
  stage.Add(bag);
  // The wall of the step lies at x = 0, and a sight with only 0.022 along x meets it about one
  // degree from edge-on.
  const QORMathVector sight(0.022, -0.6, -1);
  stage.GetViewpoint().Set(QORMathPoint() - sight * 5., QORMathDirectionf(QORMathVectorf(sight)), {0, 1, 0});
  const auto countRows = [&](int hasEdges) {
    stage.GetSupport().SetViewMode(QORViewEdges, hasEdges);
    stage.Draw();
    const std::vector<uint32_t>& pixels = stage.GetPixels();
    const auto isShown = [](uint32_t color) { return color != Black; };
    // Pixels are stored row by row, so the distance from the first shown one to just after the
    // last, divided by the width, gives the rows between them. Borders that ran on past their
    // walls would make it grow when edges are turned on.
    return (std::find_if(pixels.rbegin(), pixels.rend(), isShown).base() -
            std::ranges::find_if(pixels, isShown)) /
           Stage::Width;
  };
  EXPECT_LE(countRows(1), countRows(0) + 2);
  // The filter is already in the scene and drawn, so the second profile also has to take effect
  // there.
  filter->AddClippingGeom(across.get());
  EXPECT_LE(countRows(1), countRows(0) + 2);
}

}  // namespace
