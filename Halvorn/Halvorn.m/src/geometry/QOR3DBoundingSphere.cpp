/*
 * Maintains spheres around 3D content, each with an optional box kept as six bytes, in parts of
 * the radius from the centre. Because of that, whatever changes centre or radius must read the box
 * first and set it again last; AddVolume and MoveWithBox follow this order, while SetExtent and
 * UnStream drop the box. Extents that tell no place turn infinite through QORCheckExtent. A few
 * numeric rules depend on whether a session is being captured or replayed, so that a replay works
 * out the same numbers.
 */
#include "geometry/QOR3DBoundingSphere.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

#include "Math/QORMathBox.h"
#include "Math/QORTolerance.h"
#include "System/QORRecord.h"
#include "geometry/CreateBoundingSphere.h"
#include "geometry/QOR2DBoundingBox.h"
#include "geometry/QOR4x4Matrix.h"
#include "geometry/QORPlace.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DBoundingSphere, QORBoundingElement);

namespace {

// Sessions recorded before a rule existed are replayed without it.
int RecordedLevel(const char* key, int levelWithoutReplay) {
  QORRecord* const record = QORRecord::GetMain();
  // Starts at 0, so a key for which the lookup fills in nothing counts as a rule that didn't exist
  // yet.
  int level = 0;
  if (!record || !record->IsReplay()) return levelWithoutReplay;
  record->GetSoftwareRecordLevel(key, level);
  return level;
}

bool HasPreciseRadiusFor2DBox() {
  static const bool precise = [] {
    QORRecord* const record = QORRecord::GetMain();
    // A capture notes the level, so that its replay finds the rule in force. This happens once, at
    // the first call, and the answer then holds for the whole process.
    if (record && record->IsCapture()) record->SetSoftwareRecordLevel("SGPreciseRadiusFor2DBox", 1);
    return RecordedLevel("SGPreciseRadiusFor2DBox", 1) >= 1;
  }();
  return precise;
}

// Off during both capture and replay, so that the two agree on every radius. Like the rule above,
// it is settled at the first call.
bool RoundsRadiusUp() {
  static const bool roundsUp = [] {
    const QORRecord* const record = QORRecord::GetMain();
    return !record || !(record->IsCapture() || record->IsReplay());
  }();
  return roundsUp;
}

// Compares exactly, since even a slight turn or scale changes the box. The elements 12 to 14 hold
// the shift and may be anything.
bool OnlyMoves(const QOR4x4Matrix& matrix) {
  const double* const m = matrix.GetElements();
  return m[0] == 1 && m[5] == 1 && m[10] == 1 && m[1] == 0 && m[2] == 0 && m[4] == 0 && m[6] == 0 &&
         m[8] == 0 && m[9] == 0;
}

// Turns a box into the one around it.
void TurnBox(const QOR4x4Matrix& matrix, QORMathPoint& min, QORMathPoint& max) {
  // Half the size goes through the absolute values of the matrix, which gives the same box as
  // moving eight corners. Turned by 45 degrees about z, halves of 1, 1 and 0 reach 0.707 + 0.707 =
  // 1.414 along x and y.
  const QORMathVector half = (max - min) * 0.5;
  const QORMathPoint middle = matrix * (min + half);
  const double* const m = matrix.GetElements();
  QORMathVector reach;
  for (int axis = 0; axis < 3; ++axis)
    reach[axis] =
        std::fabs(m[axis]) * half.x + std::fabs(m[4 + axis]) * half.y + std::fabs(m[8 + axis]) * half.z;
  min = middle - reach, max = middle + reach;
}

// Up to three orthogonal directions that clipping planes follow.
class ClippingFrame {
 public:
  // Needs at least one normal, because the first is taken unseen.
  ClippingFrame(const float* normals, int count) {
    _axes[0] = QORMathDirection(normals);
    int found = 1;
    for (int i = 1; i < count && found < 3; ++i) {
      const QORMathDirection normal(normals + 3 * i);
      bool isNew = true;
      // Only a normal square to all found axes becomes an axis. Parallel and oblique ones are both
      // passed over here; FindAxis tells them apart later.
      for (int a = 0; a < found; ++a) isNew = isNew && std::fabs(normal * _axes[a]) <= Tolerance();
      if (isNew) _axes[found++] = normal;
    }
    if (found == 1) {
      const QORMathVector& first = _axes[0];
      // Either choice is square to the first axis: (-y, x, 0) in general, and the x axis when the
      // first has no x part, where (-y, x, 0) could be null.
      const QORMathVector start = first.x != 0 ? QORMathVector(-first.y, first.x, 0) : QORMathVector(1, 0, 0);
      _axes[1] = QORMathDirection(start - first * (start * first));
    }
    if (found < 3) _axes[2] = _axes[0] ^ _axes[1];
  }

  // The axis along a normal, or -1.
  int FindAxis(const QORMathDirection& normal) const {
    for (int a = 0; a < 3; ++a) {
      // The cross product vanishes for opposite directions too, so the caller must still look at
      // the sign.
      if ((normal ^ _axes[a]).Norm() <= Tolerance()) return a;
    }
    return -1;
  }
  const QORMathVector& operator[](int axis) const { return _axes[axis]; }

 private:
  static double Tolerance() { return 100 * QORGetDefaultTolerance().GetEpsilon(); }

  QORMathVector _axes[3];
};

}  // namespace

bool QORHasPlace(const QOR3DBoundingSphere& sphere) {
  const QORMathPointf& centre = sphere.GetCenter();
  const float size[] = {sphere.GetRadius(), sphere.GetRadiusMM(), 0};
  // Sums let one test stand for five numbers. They may fail although each number passes alone, so
  // the slower test below looks at them separately.
  const float all[] = {std::fabs(centre.x) + std::fabs(centre.y), std::fabs(centre.z), size[0] + size[1]};
  return QORIsPlace(all) ||  // as nearly always
         !sphere.HasVolume() || (QORIsPlace(&centre.x) && QORIsPlace(size));
}

// Answers whether the sphere had to become infinite. Its numbers stay as they were, since
// operator+= takes none from a sphere without volume.
bool QORCheckExtent(QOR3DBoundingSphere& sphere) {
  if (QORHasPlace(sphere)) return false;
  const bool isInvalid = sphere.IsInvalid();
  sphere.SetInfinite();
  if (isInvalid) sphere.SetInvalid();
  return true;
}

QOR3DBoundingSphere::QOR3DBoundingSphere(const QOR2DBoundingBox& box)
    : QORBoundingElement(box),
      _centre((box.xmin + box.xmax) / 2, (box.ymin + box.ymax) / 2, 0),
      _radiusMM(box.sizeMM) {
  // Half the diagonal holds the corners tightly: a box of 3 by 4 gets 2.5. The older rule, kept
  // for replays, takes the longer side, here 4.
  const float dx = box.xmax - box.xmin, dy = box.ymax - box.ymin;
  _radius = HasPreciseRadiusFor2DBox() ? 0.5f * std::sqrt(dx * dx + dy * dy) : std::max(dx, dy);
}

void QOR3DBoundingSphere::SetExtent(const QORMathPointf& centre, float radius, float radiusMM) {
  // The bytes are parts of the old radius around the old centre, and would describe a wrong box
  // with the new ones.
  _centre = centre, _radius = radius, _radiusMM = radiusMM, _reach = NoBox;
  QORCheckExtent(*this);
}

// Measures from the present centre and radius, so both must be final before the call. With a
// radius of 10, a reach of 4 is 102 parts; 4.01 is 102.255 parts and becomes 103, about 4.04. A
// box that ends short of the centre is stretched to it, as a reach below 0 counts as 0.
void QOR3DBoundingSphere::SetBox(const QORMathPoint& min, const QORMathPoint& max) {
  // Many reach just a whole number of parts, whichever way they were worked out.
  constexpr double Rounding = 1e-4;
  const QORMathPoint centre(_centre);
  const double toPart = Whole / double{_radius};
  const auto round = [=](double reach) -> uint8_t {
    const double part = std::max(reach * toPart - Rounding, 0.);
    // Written as a negation so that NaN, from a zero reach with a zero radius, gives Whole as
    // well. A reach beyond the sphere is cut to Whole, and six of these mean that there is no box.
    if (!(part < Whole)) return Whole;
    const int below = static_cast<int>(part);
    return below + (below < part);
  };
  for (int axis = 0; axis < 3; ++axis) {
    _reach[axis] = round(centre[axis] - min[axis]);
    _reach[3 + axis] = round(max[axis] - centre[axis]);
  }
}

// Leaves the sphere itself alone, so the points should already lie in it: what sticks out is cut
// off by SetBox. If the points yield no limits, nothing changes.
void QOR3DBoundingSphere::WidenBox(const float* points, int count) {
  QORMathPoint min, max, low, high;
  if (FAILED(QORGetBoxAround(points, count).GetLimits(low, high))) return;
  GetBox(min, max);
  for (int axis = 0; axis < 3; ++axis)
    min[axis] = std::min(min[axis], low[axis]), max[axis] = std::max(max[axis], high[axis]);
  SetBox(min, max);
}

bool QOR3DBoundingSphere::Holds(const float* points, int count) const {
  if (!HasVolume()) return false;
  constexpr float Rounding = 1e-5f, Epsilon = std::numeric_limits<float>::epsilon();
  // The second term covers the floats' coarseness far from the origin: a centre 1,000,000 away
  // adds about 0.24.
  const float margin = Rounding * _radius + 2 * Epsilon * QORMathVectorf(_centre).Norm(),
              reach = _radius + margin;
  QORMathPoint min, max;
  GetBox(min, max);
  const QORMathVectorf low(min - QORMathPoint(_centre)), high(max - QORMathPoint(_centre));
  const auto isHeld = [&](const float* point) {
    const float x = point[0] - _centre.x, y = point[1] - _centre.y, z = point[2] - _centre.z;
    return x * x + y * y + z * z <= reach * reach && x >= low.x - margin && y >= low.y - margin &&
           z >= low.z - margin && x <= high.x + margin && y <= high.y + margin && z <= high.z + margin;
  };
  // A point that tells no place doesn't count against the sphere. It is only looked for after the
  // cheaper test failed. With no points the answer is true.
  for (const float* point = points; point != points + 3 * ptrdiff_t{count}; point += 3)
    if (!isHeld(point) && QORIsPlace(point)) return false;
  return true;
}

void QOR3DBoundingSphere::AddVolume(const QOR3DBoundingSphere& other) {
  // One box is enough to keep one, as GetBox gives the cube around the sphere for the other. Both
  // are read before AddBall changes the centre and radius on which their bytes depend.
  const bool hasBox = HasBox() || other.HasBox();
  QORMathPoint min, max;
  if (hasBox) {
    QORMathPoint otherMin, otherMax;
    GetBox(min, max);
    other.GetBox(otherMin, otherMax);
    for (int axis = 0; axis < 3; ++axis)
      min[axis] = std::min(min[axis], otherMin[axis]), max[axis] = std::max(max[axis], otherMax[axis]);
  }
  AddBall(other._centre, other._radius);
  AddKind(other);
  if (hasBox) SetBox(min, max);
}

// Works only if neither ball holds the other, which AddBall checks; the distance is then above
// zero. Radius 1 at 0 and radius 3 at 6 give a centre at 6 * (0.5 + 2 / 6 * 0.5) = 4 and a radius
// of (1 + 6 + 3) / 2 = 5, from -1 to 9.
void QOR3DBoundingSphere::GrowAround(const QORMathPointf& centre, float radius, double squareDistance) {
  const QORMathPoint from(_centre), to(centre);
  const double distance = std::sqrt(squareDistance), difference = double{radius} - _radius;
  const QORMathPoint middle = from + (to - from) * (0.5 + difference / distance * 0.5);
  _centre = QORMathPointf(middle);
  // Far from the origin, a rounded centre lies beside the middle.
  const double error = middle.DistanceTo(QORMathPoint(_centre));
  _radius = QORRoundUp((double{_radius} + distance + radius) * 0.5 + error);
}

QOR3DBoundingSphere& QOR3DBoundingSphere::operator*=(const QOR4x4Matrix& matrix) {
  if (HasVolume()) HasBox() ? MoveWithBox(matrix) : static_cast<void>(MoveBall(matrix));
  return *this;
}

// Leaves the bytes of the box alone, so the box moves and scales along with the ball but doesn't
// turn.
double QOR3DBoundingSphere::MoveBall(const QOR4x4Matrix& matrix) {
  const QORMathPoint centre = matrix * QORMathPoint(_centre);
  _centre = QORMathPointf(centre);
  const float scale = static_cast<float>(matrix.GetScaling());
  // A scale from 0.999 to 1 counts as 1, so repeated turns with slightly inexact matrices don't
  // wear the radius down.
  if (scale < 0.999f || scale > 1) _radius *= scale;
  // The sphere must still hold everything after its centre was rounded. Most are moved by round numbers, and
  // don't wait for a root.
  const double square = centre.SquareDistanceTo(QORMathPoint(_centre));
  double error = 0;
  if (square != 0) [[unlikely]]
    error = std::sqrt(square);
  // The cast may round down, so outside of recordings the next larger float is taken. A radius of
  // zero stays zero there.
  if (!RoundsRadiusUp())
    _radius = static_cast<float>(_radius + error);
  else if (_radius != 0)
    _radius = QORGetNext(static_cast<float>(_radius + error));
  QORCheckExtent(*this);
  return error;
}

void QOR3DBoundingSphere::MoveWithBox(const QOR4x4Matrix& matrix) {
  QORMathPoint min, max;
  // Read before MoveBall, because afterwards the same bytes would be measured from the moved
  // centre.
  GetBox(min, max);
  constexpr double Negligible = 1e-6;
  // Keeping the bytes matters for more than speed: SetBox rounds outwards, so setting the box anew
  // at every small move would let it grow step by step.
  const double mayBeBeside = Negligible * _radius;
  // A box that is only moved keeps its shape.
  if (MoveBall(matrix) <= mayBeBeside && OnlyMoves(matrix)) return;
  TurnBox(matrix, min, max);
  SetBox(min, max);
}

void QOR3DBoundingSphere::GetClippedBoundingSphere(QOR3DBoundingSphere& clipped, const float* planePoints,
                                                   const float* planeNormals, int planeCount) const {
  // Comes first so that each early return below, also the one at a plane that follows no axis,
  // leaves a plain copy.
  clipped = *this;
  if (planeCount <= 0 || RecordedLevel("IADRecordLevel", 8) < 8) return;

  const ClippingFrame frame(planeNormals, planeCount);
  const double radius = _radius;
  double centre[3], min[3], max[3];
  for (int a = 0; a < 3; ++a) {
    // From here on all limits are coordinates along the axes of the frame, not x, y and z.
    centre[a] = static_cast<float>(QORMathVector(_centre) * frame[a]);
    min[a] = centre[a] - radius;
    max[a] = centre[a] + radius;
  }
  for (int i = 0; i < planeCount; ++i) {
    const QORMathDirection normal(planeNormals + 3 * i);
    const int axis = frame.FindAxis(normal);
    if (axis < 0) return;
    const double offset = QORMathVector(planePoints + 3 * i) * frame[axis];
    // An axis may point against the normal; then the plane bounds the box from above instead of
    // from below.
    const bool keepsAbove = normal * frame[axis] > 0;
    double& limit = keepsAbove ? min[axis] : max[axis];
    limit = keepsAbove ? std::max(limit, offset) : std::min(limit, offset);
    // Beyond the centre only a smaller disc of the sphere is left.
    if (keepsAbove ? offset <= centre[axis] : offset >= centre[axis]) continue;
    // For radius 5 around 0 and a plane that keeps what lies above 4, the disc has a half width of
    // sqrt(25 - 16) = 3. The box is 1 by 6 by 6, and its sphere has a radius of about 4.27.
    const double distance = offset - centre[axis];
    const double half = std::sqrt(std::max(radius * radius - distance * distance, 0.0));
    for (const int other : {(axis + 1) % 3, (axis + 2) % 3}) {
      min[other] = std::max(min[other], centre[other] - half);
      max[other] = std::min(max[other], centre[other] + half);
    }
  }

  QORMathVector middle, diagonal;
  for (int a = 0; a < 3; ++a) {
    // Leads the middle back to model coordinates. The diagonal can stay in the frame, as
    // orthogonal unit axes don't change its length.
    middle += frame[a] * ((min[a] + max[a]) / 2);
    diagonal[a] = max[a] - min[a];
  }
  clipped.SetExtent(QORMathPointf(QORMathPoint(middle)), static_cast<float>(diagonal.Norm() / 2), _radiusMM);
}

void QOR3DBoundingSphere::Stream(QORStreamer& streamer, int) {
  QORBoundingElement::Stream(streamer, 0);
  const float values[5] = {_radius, _radiusMM, _centre.x, _centre.y, _centre.z};
  streamer.WriteFloat(values, 5);
}

void QOR3DBoundingSphere::UnStream(QORStreamer& streamer) {
  QORBoundingElement::UnStream(streamer);
  for (float* value : {&_radius, &_radiusMM, &_centre.x, &_centre.y, &_centre.z}) streamer.ReadFloat(*value);
  // The box comes separately, so UnStreamBox has to run after this, or its bytes would be lost.
  _reach = NoBox;
  QORCheckExtent(*this);
}

void QOR3DBoundingSphere::StreamBox(QORStreamer& streamer) const {
  // UnStreamBox makes the same test, which keeps both sides in step. For older versions nothing is
  // read, and the sphere stays as it is.
  if (streamer.GetCurrentVersion() >= BoxVersion) streamer.WriteUChar(_reach.data(), _reach.size());
}

void QOR3DBoundingSphere::UnStreamBox(QORStreamer& streamer) {
  if (streamer.GetCurrentVersion() >= BoxVersion) streamer.ReadUChar(_reach.data(), _reach.size());
}
