/*
 * Builds a ruled, numbered grid once, in the constructor, and places it anew before the eye
 * whenever it is drawn. InitializeReps has one Ruler for each direction put its lines into a
 * common custom rep and collect its numbers, which AddLabels then hands to that rep. Sizes and
 * spaces stay in the units of the numbers; only the geometry is multiplied by the inverse scale.
 * DrawShading and DrawPath both go through DrawFacingViewer, which pushes a matrix made from the
 * viewpoint, draws, and pops it again.
 */
#include "reps/QOR3DScalePlaneRep.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <vector>

#include "base/HalvornToVisuFConnectTool.h"
#include "base/QORVisBaseEnv.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "render/QORRender.h"
#include "reps/QOR3DCustomRep.h"
#include "stream/QORStreamer.h"
#include "viewpoint/QOR3DViewpoint.h"
#include "viewpoint/QORVizAssymTarget.h"

QORImplementClass(QOR3DScalePlaneRep, QOR3DBagRep);

namespace {

// 10,000 lines enclose 9,999 steps, so the number of steps stays below MaxLines.
constexpr int MaxLines = 10000, MajorEvery = 5;
constexpr uint32_t FillingColor = 0x42665580;
constexpr unsigned MinorLineType = 6;

QORGraphicAttributeSet GetLineLook(unsigned thickness, unsigned lineType) {
  QORGraphicAttributeSet look;
  look.SetType(QORTypeEdge), look.SetThickness(thickness), look.SetLineType(lineType), look.SetPickMode(1);
  return look;
}

QOR3DCustomRep* CreateFilling(const float half[2]) {
  const QORMathPointf corners[] = {
      {-half[0], -half[1], 0}, {half[0], -half[1], 0}, {half[0], half[1], 0}, {-half[0], half[1], 0}};
  const float normal[] = {0, 0, 1};
  // The fan counts in floats, not in corners: corner 2 starts at float 6 of the 12.
  const int fan[] = {0, 3, 6, 9}, length = 4;
  QORGraphicAttributeSet look = QORGraphicAttributeSet::FromRGBA(FillingColor, QORTypeSkin);
  look.SetTransparentMode(1), look.SetPickMode(1);
  return QOR3DCustomRep::CreateRep(
      new QOR3DPlanarFaceGP(&corners[0].x, 12, normal, nullptr, 0, nullptr, 0, nullptr, fan, 1, &length,
                            nullptr, 3, QORCopyArrays, nullptr, nullptr),
      look);
}

// The lines that cross one direction of the plane, and their numbers.
class Ruler {
 public:
  Ruler(int direction, const float half[2], float size, float space)
      : _direction(direction), _half(half[direction]), _across(half[1 - direction]) {
    // Tested before the cast, since a quotient too large for an int, or infinite, has no defined
    // result there. A size of 200 with a space of 10 gives 20 steps; with a space of 0.01 it would
    // give about 20,000, and gets 9,999 steps of about 0.02 instead.
    const bool isTooFine = !(size / space < MaxLines);
    _steps = isTooFine ? MaxLines - 1 : static_cast<int>(size / space);
    _step = isTooFine ? size / static_cast<float>(_steps) : space;
  }

  void AddLines(QOR3DCustomRep& rep, bool major) const {
    std::vector<QORMathPointf> points;
    // Twenty steps have 21 lines: 0, 5, 10, 15 and 20 are major, the other 16 minor. A size
    // smaller than its space has no steps, and then At, which divides by their number, isn't
    // called.
    for (int i = 0; _steps > 0 && i <= _steps; ++i) {
      if ((i % MajorEvery == 0) == major) points.insert(points.end(), {At(i, -_across), At(i, _across)});
    }
    // The address of points[0] needs at least one point.
    if (points.empty()) return;
    rep.AddGP(new QOR3DLineGP(&points[0].x, static_cast<int>(points.size()), QORCopyPoints, QORLineSegments),
              major ? GetLineLook(2, QORSolidLine) : GetLineLook(1, MinorLineType));
  }

  void AddLabels(std::vector<QORGraphicPrimitive*>& labels) const {
    for (int i = 1; i <= _steps; ++i) {
      char text[32] = {};
      // to_chars writes no terminating zero. It comes from the zeroed array, whose last byte is
      // kept out of reach.
      std::to_chars(text, text + sizeof text - 1, static_cast<float>(i) * _step, std::chars_format::general,
                    6);
      // The numbers stand outside the edge: where _across is 50, they are at -60.
      labels.push_back(new QOR3DAnnotationTextGP(At(i, -_across - _across / 5), text, BASECENTER, 0, 0, 0));
    }
  }

 private:
  QORMathPointf At(int line, float across) const {
    QORMathPointf point;
    point[_direction] = -_half + static_cast<float>(line) * 2 * _half / static_cast<float>(_steps);
    point[1 - _direction] = across;
    return point;
  }

  int _direction;
  float _half, _across;
  int _steps;
  float _step;
};

// Each label gets a look of its own from malloc. If the rep accepts the list, labels and looks are
// its own; if not, both are still owned here and are released.
void AddLabels(QOR3DCustomRep& rep, std::vector<QORGraphicPrimitive*>& labels) {
  const QORGraphicAttributeSet look(GetLineLook(1, QORSolidLine).GetFirstWord(), FillingColor);
  std::vector<QORGraphicAttributeSet*> looks(labels.size());
  for (QORGraphicAttributeSet*& own : looks) {
    own = static_cast<QORGraphicAttributeSet*>(std::malloc(sizeof look));
    if (own) *own = look;
  }
  if (SUCCEEDED(rep.AddListOfGPs(labels.data(), looks.data(), static_cast<int>(labels.size())))) return;
  for (QORGraphicPrimitive* const label : labels) QORGraphicPrimitive::Destroy(label);
  for (QORGraphicAttributeSet* const own : looks) std::free(own);
}

}  // namespace

QOR3DScalePlaneRep::QOR3DScalePlaneRep(float scale, float width, float height, float spaceX, float spaceY) {
  // NaN fails the comparison and infinity the second test, so the field keeps its default. A scale
  // of 0 gives an infinite inverse and thus ends as an inverse scale of 1.
  const auto take = [](float& field, float value) {
    if (value > 0 && std::isfinite(value)) field = value;
  };
  take(_inverseScale, 1 / scale);
  take(_size[0], width), take(_size[1], height);
  take(_space[0], spaceX), take(_space[1], spaceY);
  InitializeReps();
}

QOR3DScalePlaneRep::~QOR3DScalePlaneRep() = default;

QOR3DScalePlaneRep* QOR3DScalePlaneRep::CreateRep(float scale, float width, float height, float spaceX,
                                                  float spaceY) {
  return new QOR3DScalePlaneRep(scale, width, height, spaceX, spaceY);
}

void QOR3DScalePlaneRep::InitializeReps() {
  // With a scale of 2 and a width of 200 the geometry reaches from -50 to 50, while the numbers
  // still run up to 200.
  const float half[] = {_size[0] * _inverseScale / 2, _size[1] * _inverseScale / 2};
  QOR3DCustomRep* const grid = QOR3DCustomRep::CreateRep();
  if (!grid) return;
  std::vector<QORGraphicPrimitive*> labels;
  for (const int direction : {0, 1}) {
    const Ruler ruler(direction, half, _size[direction], _space[direction]);
    for (const bool major : {false, true}) ruler.AddLines(*grid, major);
    ruler.AddLabels(labels);
  }
  AddLabels(*grid, labels);
  // The filling must go in first, because DrawShading knows it by its index 0. If it can't be
  // added, the grid must not take its place; it has no parent yet and so is destroyed here.
  if (FAILED(AddChild(CreateFilling(half)))) return grid->Destroy();
  AddChild(grid);
}

void QOR3DScalePlaneRep::ComputeScaleInCylindric(QORVizViewer* viewer) {
  if (!QORVisBaseEnv::IsQORVisNoGraphicalAPI())
    HalvornToVisuFConnectTool::ComputeScaleInCylindric(this, viewer);
}

// `draw` gets the render for the children, and whether the view is in perspective. The plane is placed before
// the eye, whatever scales the bags above it have.
void QOR3DScalePlaneRep::DrawFacingViewer(QORRender& render, auto draw) const {
  QOR3DViewpoint* const viewpoint = render.Get3DViewpoint();
  if (!viewpoint) return;
  const bool isPerspective = viewpoint->GetProjectionType() == QORProjectionPerspective;
  QORMathVector way(0, 0, -1);
  double distance = viewpoint->GetFocusDistance();
  // The way runs from the eye to the target in the axes of the eye, where depth counts along
  // negative z. In a parallel view it stays straight ahead.
  if (isPerspective) {
    QORMathPointf target;
    GetVizAssymTarget(*viewpoint, target);
    way = viewpoint->GetInverseMatrix() * (QORMathPoint(target) - viewpoint->GetEyePosition());
    way.Normalize();
    float width, height;
    render.GetWidthAndHeight(width, height);
    const float pixelsPerMM = render.GetMMInSupportUnit();
    distance = _inverseScale / pixelsPerMM /
               viewpoint->GetScaleFactor(width, height, pixelsPerMM, render.GetPixelRatioWH());
  }
  // Near and far planes would cut it away. Just between them it looks the same.
  const double nearPlane = viewpoint->GetNearPlane(), farPlane = viewpoint->GetFarPlane(),
               margin = (farPlane - nearPlane) / 100, depth = -way.z * distance;
  // Held a hundredth of the range away from both planes. With planes at 1 and 101 the margin is 1,
  // and a depth of 200 becomes 100.
  const double shown = std::max(std::min(depth, farPlane - margin), nearPlane + margin);
  // In perspective half the size at half the depth covers the same part of the screen, so 100
  // instead of 200 gives a size of 0.5. In a parallel view depth doesn't change the size.
  const double size = isPerspective ? shown / depth : 1;
  QOR4x4Matrix frame = QOR4x4Matrix(QORMathVector(size, 0, 0), QORMathVector(0, size, 0),
                                    QORMathVector(0, 0, size), way * (shown / -way.z)) *
                       viewpoint->GetMatrix();
  QORRender* const target = render.PushMatrix(frame);
  if (!target) return;
  draw(*target, isPerspective);
  render.PopMatrix(target);
}

void QOR3DScalePlaneRep::DrawShading(QORRender& render, int inside) {
  // OkToDraw may change this copy, which then holds for the children. The render gets the caller's
  // value back at the end.
  int wholeInside = inside;
  if (!OkToDraw(render, &wholeInside)) return;
  render.SetInside(wholeInside);
  DrawFacingViewer(render, [&](QORRender& target, bool isPerspective) {
    target.PushReference();
    for (int i = isPerspective ? 0 : 1; i < 2 && i < _children.Size(); ++i)
      _children[i]->Draw(target, wholeInside);
    target.PopReference();
  });
  render.SetInside(inside);
}

// Uses the same placement as DrawShading, so that a path is drawn where the plane itself appears.
void QOR3DScalePlaneRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  DrawFacingViewer(render, [&](QORRender& target, bool) { QOR3DBagRep::DrawPath(target, inside, path); });
}

void QOR3DScalePlaneRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DBagRep::Stream(streamer, writeTag);
  streamer.WriteFloat(_inverseScale);
  streamer.WriteFloat(_size, 2);
  streamer.WriteFloat(_space, 2);
}

// Reads in the order in which Stream writes. The children come with the bag, so nothing is built
// from the three fields here.
void QOR3DScalePlaneRep::UnStream(QORStreamer& streamer) {
  QOR3DBagRep::UnStream(streamer);
  streamer.ReadFloat(_inverseScale);
  streamer.ReadFloat(_size, 2);
  streamer.ReadFloat(_space, 2);
}
