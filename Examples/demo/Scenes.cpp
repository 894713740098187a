/*
 * Builds a gear train from prisms, boxes and revolved profiles, draws it in perspective and as a
 * sheet of four views, and writes it to a file that DrawFile can draw again. Makers return new
 * reps, Place hangs them into bags with a matrix, and MakeGearTrain joins the whole. Draw turns a
 * list of View records into viewpoints on one canvas, frames them alike and saves the picture.
 * Sizes in the makers, the framing and the label depend on one another, so a change to one calls
 * for a look at the rest.
 */
#include "Scenes.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "Canvas.h"
#include "Solid.h"
#include "format/QORReadWriteQmv.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR4x4Matrix.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "reps/QOR3DBagRep.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// The lowest byte is the opacity: Glass has 0x38, 56 of 255, so the gears show through the
// housing.
constexpr uint32_t Steel = 0xD8DEE8FF, Brass = 0xE8BC58FF, Paint = 0x48B878FF, Cast = 0x98A4B4FF,
                   Glass = 0xB0DCFF38;

QOR4x4Matrix Move(float x, float y, float z) {
  return QOR4x4Matrix(QORMathVectorf(x, y, z));
}
QOR4x4Matrix Turn(float x, float y, float z) {
  return QOR4x4Matrix(QORMathVectorf(x, y, z), QORMathPointf());
}

// Takes over the reference on the part.
void Place(QOR3DBagRep& bag, const QOR4x4Matrix& placement, QOR3DRep* part) {
  // The extra bag carries the placement, so that a part with a matrix of its own, such as an axle,
  // keeps it.
  QOR3DBagRep* const holder = QOR3DBagRep::CreateRep();
  holder->SetMatrix(placement);
  holder->AddChild(*part);
  bag.AddChild(*holder);
}

QOR3DCustomRep* MakeGear(int teeth, float radius, float bore, uint32_t color) {
  constexpr float Tooth = 0.35f, Width = 1;
  constexpr float Levels[] = {-1, -1, 1, 1};  // foot, foot, tip, tip
  Solid::Curve outline, hole;
  // Four points make a tooth. The tip points move a quarter step towards each other, to 2.25 and
  // 2.75, which slopes the flanks. With 12 teeth there are 48 points, 7.5 degrees apart.
  for (int i = 0; i < 4 * teeth; ++i) {
    const float angle = static_cast<float>(2 * M_PI *
                                           (i + (i % 4 == 2   ? 0.25
                                                 : i % 4 == 3 ? -0.25
                                                              : 0)) /
                                           (4 * teeth));
    const float distance = radius + Levels[i % 4] * Tooth;
    outline.push_back({distance * std::cos(angle), distance * std::sin(angle)});
    // The hole gets its points at the angles of the outline, so both curves have the same number.
    hole.push_back({bore * std::cos(angle), bore * std::sin(angle)});
  }
  Solid gear;
  gear.AddPrism(outline, hole, -Width / 2, Width);
  return gear.CreateRep(color);
}

QOR3DCustomRep* MakeShaft(float radius, float length) {
  const float end = length / 2, chamfer = 0.1f;
  Solid shaft;
  // Points are radius and height. The profile starts and ends on the axis, which closes the solid;
  // the chamfer has to stay smaller than the radius and half the length.
  shaft.AddRevolved({{{0, -end}, {radius - chamfer, -end}},
                     {{radius - chamfer, -end}, {radius, -end + chamfer}},
                     {{radius, -end + chamfer}, {radius, end - chamfer}},
                     {{radius, end - chamfer}, {radius - chamfer, end}},
                     {{radius - chamfer, end}, {0, end}}});
  return shaft.CreateRep(Steel);
}

QOR3DCustomRep* MakeRing(float inner, float outer, float width, uint32_t color) {
  const float end = width / 2;
  Solid ring;
  // Unlike the shaft this profile stays off the axis, so a fourth piece leads back along the bore.
  ring.AddRevolved({{{inner, -end}, {outer, -end}},
                    {{outer, -end}, {outer, end}},
                    {{outer, end}, {inner, end}},
                    {{inner, end}, {inner, -end}}});
  return ring.CreateRep(color);
}

// A hexagonal head on a washer, standing on z = 0.
QOR3DBagRep* MakeBolt() {
  constexpr float Washer = 0.1f, Head = 0.42f;
  Solid::Curve hexagon;
  for (int i = 0; i < 6; ++i) {
    const float angle = static_cast<float>(M_PI * i / 3);
    hexagon.push_back({Head * std::cos(angle), Head * std::sin(angle)});
  }
  Solid head;
  head.AddPrism(hexagon, {}, Washer, 0.35f);
  QOR3DBagRep* const bolt = QOR3DBagRep::CreateRep();
  bolt->AddChild(*head.CreateRep(Steel));
  // The ring is centred on its own middle, so half its width lifts it onto z = 0; the head begins
  // where it ends, at 0.1.
  Place(*bolt, Move(0, 0, Washer / 2), MakeRing(0.2f, 0.58f, Washer, Brass));
  return bolt;
}

QOR3DCustomRep* MakeBall(float radius) {
  constexpr int Steps = 24;
  Solid::Curve arc;
  // Both ends count, so 24 steps give 25 points from pole to pole.
  for (int i = 0; i <= Steps; ++i) {
    const float angle = static_cast<float>(M_PI * i / Steps - M_PI / 2);
    // At the poles the rounded angle can give a cosine just below zero, which would put the point
    // across the axis.
    arc.push_back({std::max(radius * std::cos(angle), 0.0f), radius * std::sin(angle)});
  }
  Solid ball;
  ball.AddRevolved({arc});
  return ball.CreateRep(Steel);
}

// Balls between two rings, about the z axis.
QOR3DBagRep* MakeBearing() {
  constexpr int Balls = 10;
  QOR3DBagRep* const bearing = QOR3DBagRep::CreateRep();
  bearing->AddChild(*MakeRing(0.6f, 0.82f, 0.6f, Brass));
  bearing->AddChild(*MakeRing(1.3f, 1.52f, 0.6f, Brass));
  // The gap between the rings runs from 0.82 to 1.3: its middle is 1.06 and its half width the
  // 0.24 of a ball. The left factor acts first, so a ball moves out and is then swung round the
  // axis.
  for (int i = 0; i < Balls; ++i)
    Place(*bearing, Move(1.06f, 0, 0) * Turn(0, 0, static_cast<float>(2 * M_PI * i / Balls)),
          MakeBall(0.24f));
  return bearing;
}

// A shaft along the y axis with a gear in the middle and a bearing in both walls of the housing.
QOR3DBagRep* MakeAxle(int teeth, float turn, uint32_t color, bool highlighted) {
  // The same 0.15 per tooth for both gears gives them teeth of equal pitch: 24 teeth make 3.6 and
  // 12 make 1.8.
  const float radius = static_cast<float>(teeth) * 0.15f;
  QOR3DBagRep* const axle = QOR3DBagRep::CreateRep();
  // First the spin about the axle's own z axis, then the tilt that lays it along y. The other way
  // round the spin would swing the axle out of its bearings.
  axle->SetMatrix(Turn(0, 0, turn) * Turn(static_cast<float>(M_PI / 2), 0, 0));
  axle->AddChild(*MakeShaft(0.6f, 6));
  QOR3DCustomRep* const gear = MakeGear(teeth, radius, 0.6f, color);
  if (highlighted) gear->SetHighlightMode(1, 0);
  axle->AddChild(*gear);
  for (const float side : {-2.1f, 2.1f}) Place(*axle, Move(0, 0, side), MakeBearing());
  return axle;
}

QOR3DBagRep* MakeGearTrain() {
  QOR3DBagRep* const train = QOR3DBagRep::CreateRep();
  // The axles are 5.4 apart, the sum of the radii 3.6 and 1.8. For 24 teeth M_PI / 48 is one step
  // of the outline, and 2.5 steps are the middle of a tip; for 12 teeth it is half a step, the
  // middle of a gap.
  Place(*train, Move(-3, 0, 0), MakeAxle(24, static_cast<float>(M_PI / 48 * 2.5), Paint, false));
  Place(*train, Move(2.4f, 0, 0), MakeAxle(12, static_cast<float>(M_PI / 48), Brass, true));

  Solid plate;
  plate.AddBox(14, 8, 0.6f);
  // The top of the plate is at -4.7 + 0.3 = -4.4, the height at which the bolts stand.
  Place(*train, Move(-1.3f, 0, -4.7f), plate.CreateRep(Cast));
  for (const float x : {-7.2f, 4.6f})
    for (const float y : {-3.1f, 3.1f}) Place(*train, Move(x, y, -4.4f), MakeBolt());

  Solid housing;
  housing.AddBox(12.4f, 4, 8.8f);
  Place(*train, Move(-1.3f, 0, 0.02f), housing.CreateRep(Glass));  // two faces in one plane would flicker
  return train;
}

// Keeps its size in every view.
QOR3DCustomRep* MakeLabel(const QORMathPointf& position, const char* text) {
  const auto ink = QORGraphicAttributeSet::FromRGBA(0x203050FF, QORTypeOverlay);
  QOR3DCustomRep* const label = QOR3DCustomRep::CreateRep(
      new QOR3DAnnotationTextGP(position, QORUnicodeString(text), BASECENTER, 0, 0, 0), ink);
  label->SetBoundingElement(QOR3DBoundingSphere(position, 0.1f, 0));
  return label;
}

struct View {
  const char* name;
  QORMathDirectionf sight, up;
  QORProjectionType projection;
  int x, y, width, height;  // from the lower left corner
};

// Without a scene the gear train.
bool Draw(const std::string& path, int width, int height, const std::vector<View>& views,
          QOR3DRep* scene = nullptr) {
  Canvas canvas(width, height);
  for (const View& view : views) {
    constexpr float FocusDistance = 40;
    // The eye stands back along the sight, so that it looks at the origin: the front view has it
    // at (0, -40, 0).
    const QORMathPointf eye(-view.sight.x * FocusDistance, -view.sight.y * FocusDistance,
                            -view.sight.z * FocusDistance);
    QOR3DViewpoint* const viewpoint =
        new QOR3DViewpoint(eye, view.sight, view.up, 0.1f, 1000, view.projection, FocusDistance);
    // Without a given scene each view gets a train of its own.
    viewpoint->AddRep(scene ? scene : MakeGearTrain());
    // The middle of housing and plate together, which reach from -5 to 4.42 in height.
    const QORMathPointf center(-1.3f, 0, -0.3f);
    viewpoint->AddRep(MakeLabel(center - view.up * 5.8f, view.name));
    // Closer than the spheres of all the bags would have it.
    const bool isDeep = view.projection == QORProjectionPerspective;
    // The sphere sits below the middle to leave room for the label at 5.8: it reaches 0.3 + 6.4 =
    // 6.7 down in a parallel view.
    const QOR3DBoundingSphere train(center - view.up * (isDeep ? 1.1f : 0.3f), isDeep ? 8.3f : 6.4f, 0);
    if (const QORSupport* const support = canvas.GetSupport())
      viewpoint->Reframe(static_cast<float>(view.width), static_cast<float>(view.height),
                         support->GetMMInSupportUnit(), support->GetRatioWH(), train);
    canvas.Add(viewpoint, view.x, view.y, view.width, view.height);
  }
  return canvas.Save(path);
}

constexpr int Width = 1000, Height = 750, Half = Width / 2, HalfHeight = Height / 2;

View GetPerspective(int x, int width, int height) {
  return {"", {0.5f, 0.7f, -0.5f}, {0, 0, 1}, QORProjectionPerspective, x, 0, width, height};
}

bool SaveGears(const std::string& path) {
  QOR3DBagRep* const gears = MakeGearTrain();
  const bool isSaved = QORWriteQmv(gears, path.c_str(), 0, nullptr, 0) == QORQmvSuccess;
  // No viewpoint takes this train over, so it is released here, whether the writing worked or not.
  gears->Destroy();
  std::fprintf(isSaved ? stdout : stderr, isSaved ? "%s\n" : "demo: cannot write %s\n", path.c_str());
  return isSaved;
}

}  // namespace

bool DrawScenes(const std::string& folder) {
  const QORMathDirectionf up(0, 0, 1);
  // Heights count from below, so HalfHeight is the upper row. The top view looks along z and
  // therefore needs y as its upward direction.
  const std::vector<View> drawing{
      {"Front", {0, 1, 0}, up, QORProjectionParallel, 0, HalfHeight, Half, HalfHeight},
      {"Right", {-1, 0, 0}, up, QORProjectionParallel, Half, HalfHeight, Half, HalfHeight},
      {"Top", {0, 0, -1}, {0, 1, 0}, QORProjectionParallel, 0, 0, Half, HalfHeight},
      GetPerspective(Half, Half, HalfHeight)};
  // A single & evaluates all three, so one failure does not keep the other files from being
  // written.
  return Draw(folder + "/gears.png", Width, Height, {GetPerspective(0, Width, Height)}) &
         Draw(folder + "/views.png", Width, Height, drawing) & SaveGears(folder + "/gears.qmv");
}

bool DrawFile(const std::string& file, const std::string& picture) {
  QORRep* const scene = QORReadQmv(file.c_str(), 0, QORQMVCompoundStorage);
  if (!scene) {
    std::fprintf(stderr, "demo: cannot read %s\n", file.c_str());
    return false;
  }
  // The root in the file has to be a 3D rep. Draw frames it with the fixed sphere made to the
  // measure of the gear train.
  return Draw(picture, Width, Height, {GetPerspective(0, Width, Height)}, static_cast<QOR3DRep*>(scene));
}
