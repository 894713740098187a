/*
 * Builds the interleaved vertices and the triangle indices of a swept mesh. The setters only keep
 * pointers; Build checks them, then WriteVertices carries one ring from path point to path point,
 * while WriteIndices works from the counts alone. These two and ReplicateData share one layout:
 * rings in path order, the start cap, the end cap. Change it in one and the others must follow.
 */
#include "builders/VisStreamlineTubeBuilder.h"

#include <algorithm>
#include <vector>

#include "Math/QORMathTransformation.h"
#include "System/QORCheck.h"

namespace {

constexpr double Coincident = 1e-24;

struct Vertex {
  QORMathPoint point;
  QORMathVector normal;
};
using Ring = std::vector<Vertex>;

// How the tube goes on from each point. Points that are repeated have no say, and the last one ends as it is
// reached.
std::vector<QORMathVector> GetDirections(const float* path, size_t count) {
  std::vector<QORMathVector> directions(count);
  // Running backwards lets a repeated point take the direction of the next real step: in A, A, B,
  // B entries 0 and 1 both get A to B.
  for (size_t i = count - 1; i-- > 0;) {
    QORMathVector along = QORMathPoint(path + 3 * (i + 1)) - QORMathPoint(path + 3 * i);
    if (along.SquareNorm() >= Coincident) along.Normalize();
    directions[i] = along.SquareNorm() >= Coincident ? along : directions[i + 1];
  }
  // What is still zero lies at the end, entries 2 and 3 in that example, unless all points
  // coincide; then everything stays zero.
  for (size_t i = 1; i < count; ++i)
    if (directions[i].SquareNorm() == 0) directions[i] = directions[i - 1];
  return directions;
}

// Each point gets the mean of the normals of the two walls that start at it.
void SetNormals(Ring& ring, const QORMathVector& along, const QORMathPoint& centre, bool isClosed) {
  QORMathVector previous;
  for (size_t j = 0; j + 1 < ring.size(); ++j) {
    const QORMathPoint& point = ring[j].point;
    // For a ring that turns left about the path this points outwards: edge (-1, 1, 0) and along
    // (0, 0, 1) give (1, 1, 0).
    QORMathVector wall = along.SquareNorm() > 0 ? (ring[j + 1].point - point) ^ along : point - centre;
    wall.Normalize();
    ring[j].normal = j == 0 ? wall : (wall + previous) / 2;
    previous = wall;
  }
  ring.back().normal = previous;
  // Both ends of a closed ring are one place, so they share a normal; two different ones would
  // show as a seam.
  if (isClosed) ring.front().normal = ring.back().normal = (ring.front().normal + previous) / 2;
}

// At a bend the ring lies halfway between what comes in and what goes out, so that both keep their width. But
// for the sharpest ones, where it would reach far out.
Ring Mitre(Ring ring, const QORMathPoint& centre, const QORMathVector& in, const QORMathVector& out) {
  constexpr double Sharpest = 0.25;  // the cosine of half the bend
  const QORMathVector between = in + out;
  // For unit vectors, slope divided by the length of between is the cosine of half the bend: a
  // right angle gives 1 / 1.41 = 0.71 and is mitred. A path that doubles back makes between zero
  // and returns before the division.
  const double slope = out * between;
  if (!(slope > Sharpest * between.Norm())) return ring;
  // Sliding along the outgoing direction keeps the width; the points end in the plane through the
  // centre square to between.
  for (Vertex& vertex : ring) vertex.point = vertex.point - out * ((vertex.point - centre) * between / slope);
  return ring;
}

// The ring as a flat face that looks along the tube (1) or back (-1).
Ring MakeCap(Ring ring, double direction) {
  QORMathVector normal = ((ring[1].point - ring[0].point) ^ (ring[2].point - ring[0].point)) * direction;
  normal.Normalize();
  for (Vertex& vertex : ring) vertex.normal = normal;
  return ring;
}

float* Write(const Ring& ring, float* out) {
  for (const Vertex& vertex : ring) {
    for (int c = 0; c < 3; ++c) *out++ = static_cast<float>(vertex.point[c]);
    for (int c = 0; c < 3; ++c) *out++ = static_cast<float>(vertex.normal[c]);
  }
  return out;
}

}  // namespace

void VisStreamlineTubeBuilder::SetProfilePoints(const float* ipProfilePts) {
  if (!QORCheckPointer(ipProfilePts)) return;
  if (m_WithCaps && m_NbProfilePts > 0) {
    // Caps and joined normals need a closed ring. A refused profile leaves the earlier pointer,
    // and Build stops if that is null.
    const QORMathVectorf gap =
        QORMathPointf(ipProfilePts + 3 * (m_NbProfilePts - 1)) - QORMathPointf(ipProfilePts);
    if (!(std::fabs(gap.x) + std::fabs(gap.y) + std::fabs(gap.z) < Coincident)) {
      Check_TRUE_Failed__("ptStart.DistanceL1To(ptEnd) < 1e-24", __FILE__, __LINE__);
      return;
    }
  }
  m_pProfilePts = ipProfilePts;
}

void VisStreamlineTubeBuilder::SetPathPoints(const float* ipPathPts) {
  if (QORCheckPointer(ipPathPts)) m_pPathPts = ipPathPts;
}

bool VisStreamlineTubeBuilder::IsValidData() const {
  return m_NbProfilePts != 0 && m_NbPathPts != 0 && (m_NbProfilePts >= 2 || m_NbPathPts >= 2) &&
         (!m_WithCaps || m_NbProfilePts >= 3);
}

size_t VisStreamlineTubeBuilder::NumTriangles() const {
  if (!IsValidData()) return 0;
  // A closed square of 5 points on 3 path points has 2 * 8 = 16 wall triangles and 2 * 5 - 6 = 4
  // in the caps.
  return (m_NbPathPts - 1) * (2 * m_NbProfilePts - 2) + (m_WithCaps ? 2 * m_NbProfilePts - 6 : 0);
}

void VisStreamlineTubeBuilder::Build(float* opTubeVertices, uint32_t* opTubeIndices) const {
  if (!QORCheckPointer(opTubeVertices) || !QORCheckPointer(opTubeIndices) ||
      !QORCheckPointer(m_pProfilePts) || !QORCheckPointer(m_pPathPts) || !QORCheckTrue(IsValidData()))
    return;
  if (m_NbProfilePts < 2 || m_NbPathPts < 2) return;
  WriteVertices(opTubeVertices);
  WriteIndices(opTubeIndices);
}

void VisStreamlineTubeBuilder::WriteVertices(float* vertices) const {
  Ring first(m_NbProfilePts);
  for (size_t j = 0; j < first.size(); ++j) first[j].point = QORMathPoint(m_pProfilePts + 3 * j);
  const std::vector<QORMathVector> directions = GetDirections(m_pPathPts, m_NbPathPts);
  SetNormals(first, directions[0], QORMathPoint(m_pPathPts), m_WithCaps);
  vertices = Write(first, vertices);
  // ring is carried on without mitres, as later steps turn it further; written goes into the mesh.
  Ring ring = first, written = first;
  for (size_t i = 1; i < m_NbPathPts; ++i) {
    const QORMathPoint before(m_pPathPts + 3 * (i - 1)), centre(m_pPathPts + 3 * i);
    const QORMathVector &in = directions[i - 1], &out = directions[i], along = centre - before;
    QORMathTransformation step(along);
    if (!in.IsParallel(out))
      step = step * QORMathTransformation(before, QORMathDirection(in ^ out), in.GetAngleTo(out));
    for (Vertex& vertex : ring) vertex = {step * vertex.point, step * vertex.normal};
    // A repeated point writes the last ring again. In A, B, B, C the first B gets the mitre; at
    // the second both directions agree, so a new ring would lose it.
    if (along.SquareNorm() >= Coincident) written = Mitre(ring, centre, in, out);
    vertices = Write(written, vertices);
  }
  if (m_WithCaps) Write(MakeCap(ring, 1), Write(MakeCap(first, -1), vertices));
}

void VisStreamlineTubeBuilder::WriteIndices(uint32_t* indices) const {
  const auto add = [&](auto... corners) { ((*indices++ = static_cast<uint32_t>(corners)), ...); };
  for (size_t i = 1; i < m_NbPathPts; ++i) {
    const size_t a = (i - 1) * m_NbProfilePts, b = a + m_NbProfilePts;
    for (size_t j = 1; j < m_NbProfilePts; ++j) {
      add(a + j - 1, a + j, b + j - 1);
      add(b + j - 1, a + j, b + j);
    }
  }
  const size_t start = m_NbProfilePts * m_NbPathPts, end = start + m_NbProfilePts;
  for (size_t k = 0; m_WithCaps && k + 3 < m_NbProfilePts; ++k) {
    // Each cap is a fan that leaves out the repeated last point: 5 points give 2 triangles. The
    // start cap runs the other way round, as it looks back.
    add(start, start + k + 2, start + k + 1);
    add(end, end + k + 1, end + k + 2);
  }
}

void VisStreamlineTubeBuilder::ReplicateData(const void* ipPathData, size_t iBytesToCopy,
                                             void* opTubeData) const {
  if (!ipPathData || !QORCheckPointer(opTubeData) || !QORCheckTrue(iBytesToCopy > 0) ||
      !QORCheckTrue(IsValidData()))
    return;
  char* out = static_cast<char*>(opTubeData);
  const auto fillRing = [&](size_t i) {
    for (size_t j = 0; j < m_NbProfilePts; ++j)
      out = std::copy_n(static_cast<const char*>(ipPathData) + i * iBytesToCopy, iBytesToCopy, out);
  };
  for (size_t i = 0; i < m_NbPathPts; ++i) fillRing(i);
  if (!m_WithCaps) return;
  fillRing(0);
  fillRing(m_NbPathPts - 1);
}
