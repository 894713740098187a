/*
 * Gathers contacts between a ball and the triangles drawn into it, then answers with one mean
 * force. The Draw methods end in EvaluateIntersection, which takes corners through _matrix into
 * device space and stores a force weighted by the area inside the ball. Mesh faces go through a
 * box tree where one is found; other surfaces give all their triangles. Matrix, position and range
 * must be set before drawing, and contacts add up over draws.
 */
#include "picking/QORCollisionRender.h"

#include <algorithm>
#include <cmath>

#include "bounds/QORMeasuredSurface.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "graph/QORSupportTypes.h"
#include "mesh/QORVizFaceTree.h"
#include "mesh/QORVizVertexBuffer.h"
#include "picking/QORBoxReach.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "primitives/VisPrimitiveRuns.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"

QORImplementClass(QORCollisionRender, QORRender);

namespace {

// How much of a disc around the origin lies between the directions to two points, and on this side of the
// line through them; negative when they follow one another clockwise.
double GetSector(const QORMathVector2D& from, const QORMathVector2D& to, double radius) {
  const QORMathVector2D way = to - from;
  const double square = way.SquareNorm();
  if (square == 0) return 0;
  // Solves |from + way * t| = radius: middle is where the line comes closest to the origin, half
  // the step in t to either crossing. For a line that misses the disc the term under the root is
  // negative, and max turns it into half = 0.
  const double middle = -(from * way) / square, across = from ^ way,
               half = std::sqrt(std::max(0., radius * radius * square - across * across)) / square;
  // Clamping keeps to the segment. From (1, -1) to (1, 1) with radius 0.5 both are 0.5, so the
  // triangle between them is empty and the two round parts make a quarter disc; with radius 2 they
  // are 0 and 1, and the triangle's area of 1 is all.
  const double enter = std::clamp(middle - half, 0., 1.), leave = std::clamp(middle + half, 0., 1.);
  const QORMathVector2D inner = from + way * enter, outer = from + way * leave;
  const auto round = [radius](const QORMathVector2D& a, const QORMathVector2D& b) {
    return a.AngleTo(b) * radius * radius / 2;
  };
  return round(from, inner) + (inner ^ outer) / 2 + round(outer, to);
}

}  // namespace

QORCollisionRender::QORCollisionRender(const QORSupport& support) : QORRender(support) {
  SetViewMode(QORViewFaces, 1);
  SetViewMode(QORViewOutlines | QORViewHiddenLines, 0);
}

QORCollisionRender::QORCollisionRender(const QORCollisionRender& source)
    : QORRender(source), _position(source._position), _range(source._range), _contacts(source._contacts) {}

void QORCollisionRender::SetPositionDevice(const QOR4x4Matrix& matrix) {
  QORVizFaceTree::BeginPick();
  QORMathVector translation;
  matrix.GetTranslation(translation);
  _position = QORMathPoint(translation);
}

int QORCollisionRender::GetResultRendering(float divisor, QORMathVectorf& force) const {
  if (_contacts.empty()) {
    force = QORMathVectorf();
    return 0;
  }
  double sum = 0;
  QORMathVector mean;
  for (const Contact& contact : _contacts) {
    sum += contact.weight;
    mean += contact.force * contact.weight;
  }
  // Weighted by area: lengths 2 and 6 along one direction with weights 3 and 1 give (6 + 6) / 4 =
  // 3.
  if (sum > 0) force += QORMathVectorf(mean / sum);
  force /= divisor;
  return static_cast<int>(_contacts.size());
}

// What is in reach.

bool QORCollisionRender::IsInReach(const QORMathPoint& center, double radius) const {
  return (_matrix * center).DistanceTo(_position) <= radius * _matrix.GetScaling() + _range;
}

int QORCollisionRender::IsDrawable(const QORGraphicAttributeSet&, const QOR3DBoundingSphere& sphere,
                                   const QORRep&, QORGraphicMaterial*) {
  if (sphere.IsEmpty()) return 0;
  // What has a fixed size on the screen has none here.
  if (sphere.IsInfinite() || sphere.IsContain() || sphere.GetRadiusMM() > 0) return 1;
  return IsInReach(sphere.GetCenter(), sphere.GetRadius());
}

int QORCollisionRender::IsDrawable(const QORGraphicAttributeSet&, const float* center, float radius, int) {
  return IsInReach(QORMathPoint(center), radius);
}

QORRender* QORCollisionRender::PushMatrix(QOR3x3Matrix&) {
  // A 3x3 matrix changes nothing here but is stacked all the same, as PopMatrix takes one entry
  // off for either kind.
  _outerMatrices.push_back(_matrix);
  return this;
}

QORRender* QORCollisionRender::PushMatrix(QOR4x4Matrix& matrix) {
  _outerMatrices.push_back(_matrix);
  *this *= matrix;
  return this;
}

void QORCollisionRender::PopMatrix(QORRender*) {
  if (_outerMatrices.empty()) return;
  _matrix = _outerMatrices.back();
  _outerMatrices.pop_back();
}

QORRender& QORCollisionRender::operator*=(const QOR4x4Matrix& matrix) {
  _matrix = matrix * _matrix;
  return *this;
}

// Faces.

void QORCollisionRender::Draw3DFace(QOR3DFaceGP& gp) {
  int isOwned;
  const QORViz3DFace* const face = gp.GetVizPrimitive(isOwned);
  // An edited face drops its tree before CalculateFFB asks for one, so that no boxes of old
  // vertices are used.
  if (face && gp.IsInEdition()) QORVizFaceTree::Forget(*face);
  CalculateFFB(face, gp.GetVertexBuffer());
}

void QORCollisionRender::Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) {
  Draw3DFace(gp);
}

void QORCollisionRender::Draw3DCylinder(QOR3DCylinderGP& gp, int) {
  CalculateFFB(QORMeasuredSurface(gp));
}

void QORCollisionRender::Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) {
  CalculateFFB(QORMeasuredSurface(gp));
}

void QORCollisionRender::DrawQORViz3DFace(QORViz3DFace* face) {
  CalculateFFB(face, GetCurrentVertexBuffer());
}

void QORCollisionRender::DrawVisPrimitive(VisPrimitive& primitive) {
  ForEachRun(primitive, VisDrawTypeMask_Triangles, [this](unsigned type, const float* points, int count) {
    ForEachTriangleOfRun(type, points, count, [this](auto... corners) { EvaluateIntersection(corners...); });
  });
}

void QORCollisionRender::CalculateFFB(const QORMeasuredSurface& surface) {
  surface.ForEachTriangle([this](auto... corners) { EvaluateIntersection(corners...); });
}

void QORCollisionRender::CalculateFFB(const QORViz3DFace* face, const QORVizVertexBuffer* buffer) {
  QORViz3DFaceView view;
  const auto tree = face && buffer && face->GetView(view) ? QORVizFaceTree::Find(view, *buffer) : nullptr;
  // Without a face, buffer, view or tree there are no boxes to search, and each triangle gets the
  // exact test.
  if (!tree) return CalculateFFB(QORMeasuredSurface(face, buffer));
  const QORBallReach ball(_matrix, _position, _range);
  std::vector<unsigned> found;
  tree->GetBoxes().Find([&](const QORBoxTree::Box& box) { return ball.MayTouch(box); }, found);
  for (const unsigned number : found) {
    const auto [section, element, first, last] = tree->Locate(number);
    const auto corner = [&, section = section](unsigned i) {
      return buffer->GetVerticesReadOnly() + size_t{3} * view.At(section, i);
    };
    // As the view turns them.
    const unsigned odd = section == view.Strips ? (last - first) % 2 : 0;
    // In a strip every second triangle swaps its last two corners to keep its turn: from 10, last
    // = 12 gives 10, 11, 12 and last = 13 gives 11, 13, 12. A fan keeps its first corner: last =
    // 13 gives 10, 12, 13.
    EvaluateIntersection(corner(section == view.Fans ? first : last - 2), corner(last - 1 + odd),
                         corner(last - odd));
  }
}

void QORCollisionRender::EvaluateIntersection(const float* a, const float* b, const float* c) {
  const QORMathPoint corners[] = {_matrix * QORMathPoint(a), _matrix * QORMathPoint(b),
                                  _matrix * QORMathPoint(c)};
  QORMathVector normal = (corners[1] - corners[0]) ^ (corners[2] - corners[0]);
  // Written so that NaN is turned away along with triangles without area.
  if (!(normal.SquareNorm() > 0)) return;
  normal.Normalize();
  const double height = (_position - corners[0]) * normal;
  if (!(std::abs(height) < _range)) return;

  // The ball cuts a disc out of the plane.
  const QORMathPoint middle = _position - normal * height;
  // Range 5 and height 3 give 4; the test of the height above keeps the root real.
  const double radius = std::sqrt(_range * double{_range} - height * height);
  QORMathVector u = corners[1] - corners[0];
  u.Normalize();
  // u, v and normal are right-handed, so the corners run counterclockwise in (u, v) and the area
  // comes out positive.
  const QORMathVector v = normal ^ u;
  const auto flatten = [&](int i) {
    const QORMathVector way = corners[i % 3] - middle;
    return QORMathVector2D(way * u, way * v);
  };
  double area = 0;
  // The signed sectors of the three sides add up to the part of the triangle in the disc; when
  // middle lies outside the triangle, the negative ones cancel what lies beyond it.
  for (int i = 0; i < 3; ++i) area += GetSector(flatten(i), flatten(i + 1), radius);
  constexpr double Rounding = 1e-12;  // what the sectors of a triangle beside the disc may leave
  if (!(area > Rounding * radius * radius)) return;
  // Turned towards the ball's centre: at range 5 and height -3 the force is -normal * 2.
  const Contact contact{(height < 0 ? -normal : normal) * (_range - std::abs(height)), area};
  if (_contacts.size() < MaxContacts) return _contacts.push_back(contact);
  // When full, a new contact must outweigh the lightest; on a tie the old one stays.
  Contact& lightest = *std::ranges::min_element(_contacts, {}, &Contact::weight);
  if (lightest.weight < area) lightest = contact;
}
