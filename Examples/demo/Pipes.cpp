/*
 * Draws a run of pipes with a valve, flanges, a bypass and supports, put together from many kinds
 * of shape. The constructor builds them under one root, from positions in radii of the pipe that
 * are turned into millimetres on the way. The pieces fit by their numbers alone: the flanges sit
 * at x = -5 and x = 3, where pipes and valve end, so moving one means moving its neighbours.
 * DrawPipes then gives the root and a highlight of the wheel to a viewpoint, which goes on a
 * canvas.
 */
#include "Pipes.h"

#include <cmath>
#include <numbers>

#include "Canvas.h"
#include "Math/QORMathTransformation.h"
#include "System/QORHolder.h"
#include "graph/QORRepPath.h"
#include "mesh/QORVizOptimizedVertexBuffer.h"
#include "mesh/QORVizSimplePrimitiveSet.h"
#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QORVizBasePathElementRep.h"
#include "shapes/QOR3DCanonicalRepConverter.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCuboidRep.h"
#include "shapes/QOR3DCylinderRep.h"
#include "shapes/QOR3DSimpleShapeReps.h"
#include "shapes/QOR3DTorusRep.h"
#include "support/QORSupport.h"
#include "surfacic/QORMonoWireRep.h"
#include "surfacic/QORSurfacicRep.h"
#include "surfacic/QORVizSurfacicRepProxy.h"
#include "surfacic/QORVizUV3DRep.h"
#include "surfacic/QORVizUVShapePrimitives.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

constexpr double Pi = std::numbers::pi;
constexpr uint32_t Steel = 0xA8B4C4FF, Brass = 0xD8A848FF, Red = 0xC84838FF, Green = 0x5C9C78FF,
                   Blue = 0x5880B8FF, Dark = 0x505868FF, Concrete = 0xB8B4A8FF;
// In millimetres; all other lengths are in radii of the pipe.
constexpr double Radius = 50;

QORMathPoint At(double x, double y, double z) {
  return {x * Radius, y * Radius, z * Radius};
}
QORMathPointf Atf(double x, double y, double z) {
  return QORMathPointf(At(x, y, z));
}
QORMathVector Along(double x, double y, double z) {
  return At(x, y, z) - QORMathPoint();
}

// The root is made before the constructor's body runs, as the methods add to it at once. There is
// no destructor, so the tree has to go to an owner, here the viewpoint.
class PipeRun {
 public:
  PipeRun() {
    AddPipes();
    AddValve();
    AddBypass();
    AddSupports();
    AddCenterLine();
    for (const double x : {-5., 3.}) AddFlanges(x);
  }

  QOR3DBagRep* GetRoot() const { return _root; }
  // Shown once more, in the colour of a highlight.
  QOR3DRep* MakeHighlight() const {
    // The path leads from the root to the wheel, so AddValve has to have run, and the wheel has to
    // stay a direct child of the root.
    const QORHolder<QORRepPath> path(new QORRepPath);
    path->AddRep(*_root, 0);
    path->AddRep(*_wheel, 0);
    auto* const highlight = new QORVizBasePathElementRep(path.get(), 1);
    highlight->SetForMultiColorHighlight(1);
    return highlight;
  }

 private:
  template <class Rep>
  Rep* Add(Rep* rep, uint32_t color) {
    rep->SetGraphicAttributeSet(QORGraphicAttributeSet::FromRGBA(color, QORTypeVolume));
    _root->AddChild(*rep);
    return rep;
  }
  // The ends come scaled already, from At, but the radius is still in radii of the pipe: 0.12
  // becomes 6 mm.
  void AddCylinder(const QORMathPoint& from, const QORMathPoint& to, double radius, uint32_t color) {
    Add(QOR3DCanonicalCylinderRep::CreateRep(from, to, radius * Radius), color);
  }

  void AddPipes();
  void AddFlanges(double x);
  void AddValve();
  void AddBypass();
  void AddSupports();
  void AddCenterLine();

  QOR3DBagRep* const _root = QOR3DBagRep::CreateRep();
  QORRep* _wheel = nullptr;
};

// As the tessellated body that a modeller would have made of it.
QORSurfacicRep* MakeBody(QOR3DCanonicalRep* shape, uint32_t color) {
  QORSurfacicRep* body = nullptr;
  shape->SetGraphicAttributeSet(QORGraphicAttributeSet::FromRGBA(color, QORTypeVolume));
  QOR3DCanonicalRepConverter::ConvertToSurfacicRepWithTopology(*shape, body, true);
  shape->Destroy();
  return body;
}

// Eight-sided until the eye comes near. It lies along x.
QORVizUV3DRep* MakeRefinedPipe(double from, double to, uint32_t color) {
  constexpr unsigned Sides = 8;
  std::vector<float> points, normals;
  std::vector<unsigned> strip;
  for (unsigned i = 0; i <= Sides; ++i) {
    const double angle = 2 * Pi * i / Sides;
    // Point 2i lies at one end of the pipe and 2i + 1 at the other. At i = 8 the remainder leads
    // back to points 0 and 1, which closes the strip with 18 indices.
    strip.insert(strip.end(), {2 * (i % Sides), 2 * (i % Sides) + 1});
    for (const double x : {from, to}) {
      const QORMathPointf point = Atf(x, std::cos(angle), std::sin(angle));
      points.insert(points.end(), {point.x, point.y, point.z});
      normals.insert(normals.end(),
                     {0, static_cast<float>(std::cos(angle)), static_cast<float>(std::sin(angle))});
    }
  }
  const auto length = static_cast<unsigned>(strip.size());
  const QORHolder<QORUVGeometry> shape(new QORUVCylinder({}, {1, 0, 0}, Radius));
  const QORHolder<QORVizPrimitive> side(new QORVizUV3DCanonicalFace(
      nullptr, 0, strip.data(), 1, &length, nullptr, 0, nullptr, 2, nullptr, 1, 0, nullptr, shape.get()));
  auto** const faces = static_cast<QORVizPrimitive**>(std::malloc(sizeof(QORVizPrimitive*)));
  faces[0] = side.get();
  const auto look = QORGraphicAttributeSet::FromRGBA(color, QORTypeVolume);
  QORVizPrimitiveSet* const set = new QORVizSimplePrimitiveSet(1, faces, &look, QORVizFace, 0);
  // The loop wrote a ninth pair of points that repeats the first; the count of 16 leaves it out.
  const QORHolder<QORVizVertexBuffer> buffer(new QORVizOptimizedMutableVertexBuffer(
      2 * Sides, 2 * Sides, points.data(), normals.data(), nullptr, 0, nullptr, nullptr));
  QORVizUV3DRep* const rep = QORVizUV3DRep::CreateRep();
  rep->SetVertexBuffer(buffer.get());
  rep->SetSets(1, &set);
  // The sphere's radius is the whole length, 250 mm for a pipe from 3 to 8. That covers the ends
  // as long as the pipe is longer than about 1.2 radii.
  rep->SetBoundingElement({Atf((from + to) / 2, 0, 0), static_cast<float>((to - from) * Radius)});
  // How far the eight sides fall short of the circle at their middles: 50 * (1 - cos(22.5
  // degrees)), about 3.8 mm.
  rep->SetMesh0Quality(static_cast<float>(Radius * (1 - std::cos(Pi / Sides))));
  return rep;
}

// From the left through the valve, up, and to a dome.
void PipeRun::AddPipes() {
  const float sag = 0.2f;
  Add(QOR3DCylinderRep::CreateRep(Atf(-12, 0, 0), Atf(-5, 0, 0), Radius, &sag), Steel);
  // The way of the flow.
  AddCylinder(At(-10.5, 0, 1.8), At(-8.9, 0, 1.8), 0.12, Brass);
  Add(QOR3DSimpleConeRep::CreateRep(Atf(-9, 0, 1.8), Atf(-7.9, 0, 1.8), 0.4f * Radius, 24), Brass);
  Add(MakeRefinedPipe(3, 8, Steel), Steel);
  // The first direction points down and the second to the right, so the quarter turn leads from
  // (8, 0, 0), the end of the pipe, to (11, 0, 3), where the upright one starts.
  const QORMathAxis bend(At(8, 0, 3), QORMathDirection(0, 0, -1), QORMathDirection(1, 0, 0),
                         QORMathDirection(0, 1, 0));
  Add(QOR3DTorusRep::CreateRep(bend, 3 * Radius, Radius, 0, Pi / 2, 0.2), Steel);
  AddCylinder(At(11, 0, 3), At(11, 0, 6), 1, Steel);
  Add(QOR3DCanonicalTorusRep::CreateRep(At(11, 0, 6), {0, 0, 1}, 0.2 * Radius, 1.1 * Radius), Dark);
  const QORMathAxis upright(At(11, 0, 6), QORMathDirection(1, 0, 0), QORMathDirection(0, 1, 0),
                            QORMathDirection(0, 0, 1));
  Add(QOR3DCanonicalPartialSphereRep::CreateRep(upright, 1.1 * Radius, 0, 2 * Pi, 0, Pi / 2), Green);
}

// Two discs, of which one is a proxy, with eight bolts.
void PipeRun::AddFlanges(double x) {
  const auto makeDisc = [&](double from, double to) {
    return MakeBody(QOR3DCanonicalCylinderRep::CreateRep(At(from, 0, 0), At(to, 0, 0), 2 * Radius), Blue);
  };
  Add(makeDisc(x - 0.5, x - 0.05), Blue);
  // The proxy is built from this body, which does not enter the scene itself and is let go at the
  // end.
  const QORHolder<QORSurfacicRep> disc(makeDisc(x + 0.05, x + 0.5));
  QORVizSurfacicRepProxy* const proxy = QORVizSurfacicRepProxy::CreateRep();
  proxy->BuildFrom(disc.get(), 1);
  Add(proxy, Blue);
  for (int i = 0; i < 8; ++i) {
    // The half step keeps the bolts off the vertical and the horizontal: the first sits at 22.5
    // degrees. Their circle of 1.55 lies between the pipe at 1 and the rim at 2.
    const double angle = Pi * (i + 0.5) / 4, y = 1.55 * std::cos(angle), z = 1.55 * std::sin(angle);
    AddCylinder(At(x - 0.8, y, z), At(x + 0.8, y, z), 0.16, Dark);
    Add(QOR3DSimpleSphereRep::CreateRep(Atf(x - 0.7, y, z), 0.26 * Radius, 16), Dark);
  }
}

void PipeRun::AddValve() {
  Add(MakeBody(QOR3DCanonicalSphereRep::CreateRep(At(-1, 0, 0), 2.2 * Radius), Red), Red);
  for (const double side : {-1., 1.})
    Add(QOR3DCanonicalConeRep::CreateRep(At(-1 + side, 0, 0), At(-1 + 4 * side, 0, 0), 1.9 * Radius, Radius),
        Red);
  Add(QOR3DCanonicalConeRep::CreateRep(At(-1, 0, 1.5), At(-1, 0, 3.6), 1.5 * Radius, 0.8 * Radius), Red);
  AddCylinder(At(-1, 0, 3.6), At(-1, 0, 5.6), 0.25, Steel);
  const QORMathAxis level(At(-1, 0, 5.3), QORMathDirection(1, 0, 0), QORMathDirection(0, 1, 0),
                          QORMathDirection(0, 0, 1));
  // Kept for the highlight, which thus covers the ring without its spokes.
  _wheel = Add(QOR3DTorusRep::CreateRep(level, 2 * Radius, 0.22 * Radius, 0, 2 * Pi, 0.2), Brass);
  for (int i = 0; i < 3; ++i) {
    // Each cylinder spans the full diameter, so three make six spokes.
    const double x = 2 * std::cos(Pi * i / 3), y = 2 * std::sin(Pi * i / 3);
    AddCylinder(At(-1 - x, -y, 5.3), At(-1 + x, y, 5.3), 0.13, Brass);
  }
}

// A thin pipe around the valve.
void PipeRun::AddBypass() {
  std::vector<QORMathPoint> curve = {At(-8, -0.5, 0)};
  for (const double side : {-1., 1.}) {
    for (int i = 0; i <= 8; ++i) {
      // The left corner goes from (-8, -3.2) to (-7, -4.2) as the angle grows, the right one from
      // (6, -4.2) to (7, -3.2) as it falls, so that the points follow on from each other.
      const double angle = Pi / 2 * (side < 0 ? i : 8 - i) / 8;
      curve.push_back(At(-0.5 + side * (6.5 + std::cos(angle)), -3.2 - std::sin(angle), 0));
    }
  }
  curve.push_back(At(7, -0.5, 0));
  Add(QOR3DCanonicalCurvedPipeRep::CreateRep(curve, 0.4 * Radius, {0, 1, 0}, {0, 1, 0}), Green);
}

void PipeRun::AddSupports() {
  for (const double x : {-10., 6.}) {
    // The top, at -3 + 2.4 = -0.6, reaches into the pipe: at y = 0.8 the pipe's surface is at z =
    // -0.6 too, so the long edges just touch it.
    Add(QOR3DCanonicalCuboidRep::CreateRep(At(x - 0.4, -0.8, -3), Along(0.8, 0, 0), Along(0, 1.6, 0),
                                           Along(0, 0, 2.4)),
        Dark);
    const auto edge = [](double dx, double dy, double dz) { return QORMathVectorf(Along(dx, dy, dz)); };
    QOR3DCuboidRep* const foot = QOR3DCuboidRep::CreateRep(Atf(x - 1.2, -1.6, -3.6), edge(2.4, 0, 0),
                                                           edge(0, 3.2, 0), edge(0, 0, 0.6), 1);
    foot->SetColorRGBA(Concrete >> 24, Concrete >> 16 & 255, Concrete >> 8 & 255, 255);
    _root->AddChild(*foot);
  }
}

void PipeRun::AddCenterLine() {
  QORMonoWireRep* const line = QORMonoWireRep::CreateRep();
  const QORMathPointf ends[] = {Atf(-14, 0, 0), Atf(13, 0, 0)};
  QORGraphicAttributeSet look = QORGraphicAttributeSet::FromRGBA(Dark, QORTypeEdge);
  constexpr unsigned DashDotted = 4;
  look.SetLineType(DashDotted);
  // Reads both points as six floats in a row, and copies them, as the array is a local.
  line->AddGeomElt(QORWireEdge, new QOR3DLineGP(&ends[0].x, 2, QORCopyPoints, QORLineOpen),
                   QORAllocateAttributes(look));
  _root->AddChild(*line);
}

}  // namespace

bool DrawPipes(const std::string& folder) {
  const PipeRun run;
  QOR3DViewpoint* const viewpoint = LookAt(Atf(-0.5, 0, 1), Atf(-16, -40, 24), 9.5f, 500, 6000, 2400);
  viewpoint->AddRep(run.GetRoot());
  viewpoint->AddRep(run.MakeHighlight());
  // Drawn at 2000 by 1200; Save gets the same factor to bring the picture down to 1000 by 600.
  constexpr int Width = 1000, Height = 600, Reduction = 2;
  Canvas canvas(Reduction * Width, Reduction * Height);
  if (QORSupport* const support = canvas.GetSupport()) support->SetViewMode(QORViewOutlines, 1);
  canvas.Add(viewpoint, 0, 0, Reduction * Width, Reduction * Height);
  return canvas.Save(folder + "/pipes.png", Reduction);
}
