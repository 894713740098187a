/*
 * Draws the wire cube around a bounding sphere as a child rep that holds markers and polylines.
 * Constructors work out centre and side and leave the drawing to CreateBox; the one with a path
 * then sets the matrix that places the cube. The centre and sides last drawn are remembered, and
 * copying or assigning builds a new drawing from them.
 */
#include "bounds/QOR3DBoundingBoxRep.h"

#include <numbers>

#include "geometry/QOR4x4Matrix.h"
#include "graph/QORRepPath.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DCustomRep.h"

QORImplementClass(QOR3DBoundingBoxRep, QOR3DFinalBagRep);

namespace {

constexpr int MarkerColor = 20, LineColor = 100;
constexpr unsigned Unpickable = 1;

QORGraphicAttributeSet Look(int color) {
  QORGraphicAttributeSet look;
  look.SetColor(color);
  look.SetThickness(3);
  look.SetPickMode(Unpickable);
  return look;
}

}  // namespace

QOR3DBoundingBoxRep::QOR3DBoundingBoxRep(const QOR3DBoundingSphere* sphere) {
  if (!sphere) return;
  // A sphere without volume is taken over as it is. The box stays empty, by which the constructor
  // with a path knows that there is nothing to place.
  if (!sphere->HasVolume()) {
    SetBoundingElement(*sphere);
    return;
  }
  // A radius of 2 gives sides of 4. The corners lie 2 * sqrt(3), about 3.46, from the centre, so
  // the bounds of this rep must be wider than the sphere it shows.
  const float side = 2 * sphere->GetRadius();
  CreateBox(sphere->GetCenter(), side, side, side);
  SetBoundingElement({sphere->GetCenter(), sphere->GetRadius() * std::numbers::sqrt3_v<float>});
}

QOR3DBoundingBoxRep::QOR3DBoundingBoxRep(QOR3DRep* rep, QORRepPath* path)
    : QOR3DBoundingBoxRep(rep ? &rep->GetBoundingElement() : nullptr) {
  if (!_box || !path) return;
  // The sphere of the leaf holds its own matrix.
  path->InitToLeafRep();
  // Steps over the leaf, whose matrix must not count twice. For a path of top, A and leaf the loop
  // multiplies the matrix of A by that of top.
  if (!path->NextElement()) return;
  QOR4x4Matrix placement;
  while (const QORRep* const parent = path->NextElement()) {
    if (const QOR4x4Matrix* const matrix = parent->GetPlacement()) placement *= *matrix;
  }
  SetMatrix(placement);
}

QOR3DBoundingBoxRep::QOR3DBoundingBoxRep(const QOR3DBoundingBoxRep& source) : QOR3DFinalBagRep(source) {
  CopyBox(source);
}

QOR3DBoundingBoxRep& QOR3DBoundingBoxRep::operator=(const QOR3DBoundingBoxRep& source) {
  // Assigned to itself, the rep would lose its drawing, and CopyBox would reset the very box it is
  // to read.
  if (this == &source) return *this;
  // CreateBox only adds a child, so the old drawings have to go first.
  while (QORRep* const drawing = _children[0]) {
    RemoveChild(*drawing);
    drawing->Destroy();
  }
  QOR3DFinalBagRep::operator=(source);
  CopyBox(source);
  return *this;
}

QOR3DBoundingBoxRep::~QOR3DBoundingBoxRep() = default;

QOR3DBoundingBoxRep* QOR3DBoundingBoxRep::CreateRep() {
  return new QOR3DBoundingBoxRep;
}

QOR3DBoundingBoxRep* QOR3DBoundingBoxRep::CreateRep(const QOR3DBoundingSphere* sphere) {
  return new QOR3DBoundingBoxRep(sphere);
}

QOR3DBoundingBoxRep* QOR3DBoundingBoxRep::CreateRep(QOR3DRep* rep, QORRepPath* path) {
  return new QOR3DBoundingBoxRep(rep, path);
}

void QOR3DBoundingBoxRep::CopyBox(const QOR3DBoundingBoxRep& source) {
  _box.reset();
  if (const auto& box = source._box) CreateBox(box->centre, box->sides.x, box->sides.y, box->sides.z);
}

void QOR3DBoundingBoxRep::CreateBox(const QORMathPointf& centre, float dx, float dy, float dz) {
  QOR3DCustomRep* const drawing = QOR3DCustomRep::CreateRep();
  if (!drawing) return;
  // Set only once there is a drawing, so a failure above leaves the former box as it was.
  _box = Box{centre, {dx, dy, dz}};
  // The bottom and the top, each with its first corner once more.
  QORMathPointf rings[2][5];
  for (int z = 0; z < 2; ++z) {
    // The signs of x and y run --, +-, ++, -+ and -- again. The sides are halved: around 0 a dx of
    // 4 puts the corners at -2 and 2.
    for (int i = 0; i < 5; ++i)
      rings[z][i] =
          centre + QORMathVectorf(i == 1 || i == 2 ? dx : -dx, i == 2 || i == 3 ? dy : -dy, z ? dz : -dz) / 2;
    for (int i = 0; i < 4; ++i)
      drawing->AddGP(new QOR3DMarkerGP(&rings[z][i].x, 1, FULLSQUARE, QORCopyPoints), Look(MarkerColor));
  }
  // Points are copied, since the arrays they come from end with this call or sooner.
  const auto addLine = [&](const QORMathPointf* points, int count) {
    drawing->AddGP(new QOR3DPolylineGP(&points->x, count, QORCopyPoints), Look(LineColor));
  };
  // Five points close a ring of four edges; with four uprights and the upper ring that makes the
  // twelve edges.
  addLine(rings[0], 5);
  for (int i = 0; i < 4; ++i) {
    const QORMathPointf upright[] = {rings[0][i], rings[1][i]};
    addLine(upright, 2);
  }
  addLine(rings[1], 5);
  drawing->SetBoundingElement({centre, _box->sides.Norm() / 2});
  drawing->SetPickMode(Unpickable);
  AddChild(drawing);
  SetPickMode(Unpickable);
}
