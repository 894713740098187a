// Clipping volumes: their sides, their octrees and the data that they export.

#include <bit>
#include <cstring>
#include <ctime>
#include <gtest/gtest.h>
#include <random>
#include <thread>

#include "Engine/VisSGFilterVisitor.h"
#include "base/QORVisualizationScheduler.h"
#include "filters/QORVisClipVolFullScreenDataComputer.h"
#include "filters/QORVisClipVolOctreeDataComputer.h"
#include "filters/QORVisClippingVolume.h"
#include "filters/QORVisDataBlock.h"
#include "filters/QORVisTriangleVoxelizer.h"
#include "filters/l_QORVisClippingVolume.h"
#include "filters/l_QORVisClippingVolumesFilter.h"
#include "geometry/QOR4x4Matrix.h"
#include "support/Held.h"
#include "support/OwnProcess.h"
#include "support/Stage.h"

namespace {

using Filter = QORVisClippingVolumesFilter;
using Octrees = QORVisClipVolOctreeDataComputer;
using Prepared = QORVisClippingVolumeAdditionalData;
using Point = VKL::vTPoint3<float>;
using Bytes = std::vector<unsigned char>;
using Volume = Held<QORVisClippingVolume>;
constexpr double Turn = 2 * std::numbers::pi;

struct Mesh {
  std::vector<QORMathPoint> points;
  std::vector<QORVisClippingVolume::TriangleIndices> triangles;

  void AddQuad(unsigned a, unsigned b, unsigned c, unsigned d) {
    triangles.insert(triangles.end(), {{{a, b, c}}, {{a, c, d}}});
  }
  // Moves the stored points themselves, so a second call would start from the moved ones. The
  // result can be empty: the tests below expect that for collinear points and for NaN.
  Volume Make(const QOR4x4Matrix& place = {}) {
    for (QORMathPoint& point : points) point = place * point;
    return Volume(
        QORVisClippingVolume::Create(points.data(), points.size(), triangles.data(), triangles.size()));
  }
};

// Over a counter-clockwise outline that is seen whole from the origin.
Mesh Prism(const std::vector<QORMathPoint2D>& outline) {
  Mesh mesh;
  const unsigned n = outline.size();
  // Outline point i gives the indices 2i at height 0 and 2i + 1 at height 2; the centres of the
  // caps follow as 2n and 2n + 1.
  for (const QORMathPoint2D& p : outline)
    mesh.points.insert(mesh.points.end(), {{p.x, p.y, 0}, {p.x, p.y, 2}});
  mesh.points.insert(mesh.points.end(), {{0, 0, 0}, {0, 0, 2}});
  for (unsigned i = 0; i < n; ++i) {
    const unsigned a = 2 * i, b = 2 * ((i + 1) % n);
    mesh.AddQuad(a, b, b + 1, a + 1);
    // The caps are fans around their centres. The lower one takes b before a to face down, as
    // Surrounds needs each triangle counter-clockwise from outside.
    mesh.triangles.insert(mesh.triangles.end(), {{{2 * n, b, a}}, {{2 * n + 1, a + 1, b + 1}}});
  }
  return mesh;
}

Volume Box() {
  return Prism({{-1, -2}, {3, -2}, {3, 1}, {-1, 1}}).Make();
}

Volume Wedge() {
  return Prism({{-1, -0.3}, {9, 0}, {-1, 0.3}})
      .Make(QOR4x4Matrix(QORMathVectorf(0.4f, 0.7f, 0.5f), QORMathPointf()));
}

// Seven tips of radius 5 with notches of radius 1 between them. Near x = 1000, neighbouring floats
// are about 6e-5 apart.
Volume Star() {
  std::vector<QORMathPoint2D> outline;
  for (int i = 0; i < 14; ++i)
    outline.emplace_back((i % 2 ? 1 : 5) * std::cos(i * Turn / 14),
                         (i % 2 ? 1 : 5) * std::sin(i * Turn / 14));
  return Prism(outline).Make(QOR4x4Matrix(QORMathVectorf(1000, 0, -300)));
}

Volume Torus(unsigned n, unsigned m) {
  Mesh mesh;
  for (unsigned i = 0; i < n; ++i) {
    for (unsigned j = 0; j < m; ++j) {
      const double radius = 30 + 10 * std::cos(j * Turn / m);
      mesh.points.emplace_back(radius * std::cos(i * Turn / n), radius * std::sin(i * Turn / n),
                               10 * std::sin(j * Turn / m));
      // Wraps in both directions, which closes the surface without doubled points: with n = 16 and
      // m = 8, at(1, 1) of the point (15, 7) is 0.
      const auto at = [&](unsigned di, unsigned dj) { return (i + di) % n * m + (j + dj) % m; };
      mesh.AddQuad(at(0, 0), at(1, 0), at(1, 1), at(0, 1));
    }
  }
  return mesh.Make();
}

// Adds up the signed solid angles of the triangles as seen from the point; the formula needs the
// unit vectors that QORMathDirection gives. A closed surface gives 4 pi from inside and 0 from
// outside, so the threshold of 2 pi leaves the widest margin for rounding.
bool Surrounds(const QORVisClippingVolume& volume, const Point& point) {
  double angle = 0;
  for (const auto& triangle : std::span(volume.GetTriangles(), volume.GetTrianglesCount())) {
    const auto to = [&](int i) {
      return QORMathDirection(QORMathPoint(point.x, point.y, point.z),
                              volume.GetVertices()[triangle.indices[i]]);
    };
    const QORMathVector a = to(0), b = to(1), c = to(2);
    angle += 2 * std::atan2(a * (b ^ c), 1 + a * b + b * c + c * a);
  }
  return angle > Turn;
}

// The seed is fixed, so failures repeat. Reaching 5% beyond the box on each side puts about a
// quarter of the points outside: 1 - (1 / 1.1)^3.
std::vector<Point> PointsAround(const Prepared& volume, int count) {
  std::mt19937 random(1);
  std::uniform_real_distribution<float> unit(-0.05f, 1.05f);
  std::vector<Point> points;
  while (count--)
    points.push_back(Point{unit(random), unit(random), unit(random)} * volume.GetBox().GetTransform());
  return points;
}

// Reads the records as a shader would.
struct Records {
  std::vector<QORVisClippingVolumeData> volumes;
  std::vector<QORVisOctreeNodeData> nodes;
  std::vector<uint32_t> indices;
  std::vector<QORVisTriangleData> triangles;
  std::vector<QORVisVertexData> vertices;

  // Walks from the root towards the leaf that holds the point. The way may end early at a missing
  // child, whose flag answers at once; otherwise the leaf decides, by its field or its triangles.
  bool IsInside(int volume, const Point& global) const {
    const Point point = global * volumes[volume].toUnitBox;
    if (std::min({point.x, point.y, point.z}) < 0 || std::max({point.x, point.y, point.z}) >= 1) return false;
    Point inCell = point;
    const QORVisOctreeNodeData* node = &nodes[volumes[volume].firstNode];
    for (unsigned level = 0; level < volumes[volume].depth; ++level) {
      // One bit per axis chooses the half: x is bit 0, y bit 1, z bit 2. The point (0.7, 0.2, 0.6)
      // goes to child 5 and becomes (0.4, 0.4, 0.2) within it.
      unsigned child = 0;
      for (int axis = 0; axis < 3; ++axis) {
        const bool isHigh = inCell[axis] >= 0.5f;
        child |= isHigh << axis;
        inCell[axis] = 2 * inCell[axis] - isHigh;
      }
      // The low byte of second tells which children exist. For a missing child, the bit eight
      // places higher is set if its whole cell lies outside.
      if (!(node->second >> child & 1)) return !(node->second >> (8 + child) & 1);
      // first counts from the node itself to its first child, and only existing children are
      // stored. With the mask 00100101, child 5 comes after children 0 and 2, so 2 is added.
      node += node->first + std::popcount(node->second & ((1u << child) - 1));
    }
    // No triangles means that the buffers hold a distance field. The two words of a leaf are then
    // corner values instead of a range in indices.
    return triangles.empty() ? Interpolate(*node, inCell) <= 0 : IsBehindNearest(*node, point);
  }

  // Weighs the distances at the eight corners by the point's place in the cell. Corners are
  // numbered like children, one byte each; bit_cast compiles only if the record has exactly eight
  // bytes.
  static float Interpolate(const QORVisOctreeNodeData& leaf, const Point& inCell) {
    float sum = 0;
    for (int corner = 0; corner < 8; ++corner) {
      float value = std::bit_cast<std::array<int8_t, 8>>(leaf)[corner];
      for (int axis = 0; axis < 3; ++axis) value *= corner >> axis & 1 ? inCell[axis] : 1 - inCell[axis];
      sum += value;
    }
    return sum;
  }

  // Undoes the octahedral packing, with x in the low half and y in the high half. A negative z
  // means that the lower pyramid was folded outwards: 0x7FFF7FFF gives x = y = 1, z = -1 and so
  // (0, 0, -1). The result isn't normalized; the caller only uses the sign of a product.
  static Prepared::Vector Unpack(uint32_t word) {
    const float x = int16_t(word) / 32767.f, y = int16_t(word >> 16) / 32767.f,
                z = 1 - std::abs(x) - std::abs(y);
    if (z >= 0) return {x, y, z};
    return {std::copysign(1 - std::abs(y), x), std::copysign(1 - std::abs(x), y), z};
  }

  // Finds the surface point nearest to the given one among the triangles of the leaf and takes the
  // side from the normal there. The normals point into the volume, so a positive product means
  // inside.
  bool IsBehindNearest(const QORVisOctreeNodeData& leaf, const Point& point) const {
    float nearest = 10;
    bool isInside = false;
    const auto offer = [&](const Prepared::Vector& away, const Prepared::Vector& normal) {
      if (away.Length() < nearest) nearest = away.Length(), isInside = away.Dot(normal) > 0;
    };
    for (uint32_t i = leaf.first; i < leaf.second; ++i) {
      const QORVisTriangleData& triangle = triangles[indices[i]];
      const auto corner = [&](int k) { return vertices[triangle.indices[k % 3]]; };
      const auto e1 = corner(1).position - corner(0).position, e2 = corner(2).position - corner(0).position;
      const auto w = point - corner(0).position;
      // s and r place the point's foot along e1 and e2. The numerators have the reverse of the
      // usual sign, so inverseGram has to be negative: -1 for perpendicular edges of length 1.
      const float s = (w.Dot(e2) * e1.Dot(e2) - w.Dot(e1) * e2.Dot(e2)) * triangle.inverseGram;
      const float r = (w.Dot(e1) * e1.Dot(e2) - w.Dot(e2) * e1.Dot(e1)) * triangle.inverseGram;
      if (s >= 0 && r >= 0 && s + r <= 1) {
        offer(w - e1 * s - e2 * r, Unpack(triangle.faceNormal));
        continue;
      }
      const uint32_t normals[] = {triangle.edgeNormal01, triangle.edgeNormal12, triangle.edgeNormal02};
      for (int k = 0; k < 3; ++k) {
        const auto edge = corner(k + 1).position - corner(k).position, away = point - corner(k).position;
        // clamp returns the bounds themselves, so the exact comparisons below are reliable. At
        // corners and edges the normal of one face could give the wrong side, hence they have
        // normals of their own.
        const float t = std::clamp(away.Dot(edge) / edge.Dot(edge), 0.f, 1.f);
        offer(away - edge * t, t == 0   ? corner(k).normal
                               : t == 1 ? corner(k + 1).normal
                                        : Unpack(normals[k]));
      }
    }
    return isInside;
  }
};

TEST(ClippingVolumes, SidesAreThoseOfTheWindingNumber) {
  const Volume volumes[] = {Box(), Wedge(), Star(), Torus(16, 8)};
  std::vector<Prepared> prepared;
  for (const Volume& volume : volumes) prepared.emplace_back(*volume);
  for (const unsigned depth : {1, 3, 6}) {
    const Octrees lists(prepared, depth, false, false), fields(prepared, depth, true, false);
    Records byList, byField;
    ASSERT_FALSE(lists.GenerateDistanceFieldBuffers(byField.volumes, byField.nodes));
    ASSERT_TRUE(fields.GenerateDistanceFieldBuffers(byField.volumes, byField.nodes));
    ASSERT_TRUE(lists.GenerateTriangleListBuffers(byList.volumes, byList.nodes, byList.indices,
                                                  byList.triangles, byList.vertices));
    for (int i = 0; i < 4; ++i) {
      // Counts for the full search, the octree in memory and both kinds of buffers. The field is
      // only judged beyond 0.87 of a cell's edge, just over half its diagonal; at depth 3 that is
      // a distance of 0.109.
      int wrongBySearch = 0, wrongByOctree = 0, wrongByList = 0, wrongByField = 0;
      for (const Point& point : PointsAround(prepared[i], 20000)) {
        const bool isInside = Surrounds(*volumes[i], point);
        const float distance = prepared[i].ComputeSignedDistance(prepared[i].GetBox().ToUnitBox(point), 0);
        if (std::abs(distance) < 2e-5f) continue;  // as fine as floats are at 1000
        wrongBySearch += (distance < 0) != isInside;
        wrongByOctree += lists.GetOctrees()[i].IsInside(prepared[i], point) != isInside;
        wrongByList += byList.IsInside(i, point) != isInside;
        // A field is only as fine as its cells.
        if (std::abs(distance) * (1 << depth) > 0.87f) wrongByField += byField.IsInside(i, point) != isInside;
      }
      EXPECT_EQ(std::tuple(wrongBySearch, wrongByOctree, wrongByList, wrongByField), std::tuple(0, 0, 0, 0))
          << "volume " << i << ", depth " << depth;
    }
  }
}

// For the data-race checks: a filter that goes while somebody draws ends with that frame, on its thread.
TEST(ClippingVolumes, OutliveFiltersThatEndOnAnotherThread) {
  const Volume volume = Box();
  std::atomic<bool> isOver = false;
  // Declared after volume and isOver, so it's joined before they go. The join would wait forever
  // if isOver weren't set at the end.
  const std::jthread frames([&] {
    while (!isOver) const QORFrameScope frame;
  });
  for (int i = 0; i < 5000; ++i) {
    const Held<Filter> filter(Filter::Create({}, 0));
    filter->AddVolume(volume.get());
  }
  isOver = true;
}

TEST(ClippingVolumes, AnOctreeSparesTheSearch) {
  const Octrees octrees({Prepared(*Torus(500, 100))}, 6, false, false);
  const Prepared& torus = octrees.GetVolumes()[0];
  // Returns clock ticks of processor time per point; the unit cancels out in the ratio. The points
  // are made before the clock starts, so they don't count.
  const auto secondsPerPoint = [&](int count, auto isInside) {
    const std::vector<Point> points = PointsAround(torus, count);
    const std::clock_t start = std::clock();
    EXPECT_GT(std::ranges::count_if(points, isInside), 0);
    return double(std::clock() - start) / count;
  };
  const double ratio =
      secondsPerPoint(
          50, [&](Point p) { return torus.ComputeSignedDistance(torus.GetBox().ToUnitBox(p), 0) < 0; }) /
      secondsPerPoint(50000, [&](Point p) { return octrees.GetOctrees()[0].IsInside(torus, p); });
  RecordProperty("ratio", static_cast<int>(ratio));
  EXPECT_GT(ratio, 300);
}

TEST(ClippingVolumes, TrianglesTouchTheCellsThatTheyOverlap) {
  std::mt19937 random(2);
  std::uniform_real_distribution<float> unit(0, 1);
  for (int round = 0; round < 300; ++round) {
    // Also within a slab, and within a row.
    const auto corner = [&] {
      // A ninth is less than a cell's edge of 1/8: if round is divisible by 7 the triangle keeps
      // to one layer in y, if by 3 to one in z, and if by 21 to one row.
      return Point{unit(random), unit(random) / (round % 7 ? 1 : 9), unit(random) / (round % 3 ? 1 : 9)};
    };
    const Point a = corner(), b = corner(), c = corner();
    const auto normal = (c - a).Cross(b - a).Normalize();
    std::vector<MortonKey> found, expected;
    QORVisTriangleVoxelizer(a, b, c, normal, 3, 1e-7f).CollectCells(found);
    // At depth 3 a code is a leading 1 followed by three bits per level, so the 512 cells have the
    // codes 512 to 1023.
    for (uint64_t code = 512; code < 1024; ++code) {
      const MortonKey cell(code, 3);
      const QORVisClippingVolumeBoundingBoxf box{cell.GetCornerPosition(0), cell.GetCornerPosition(7)};
      if (box.IntersectsTriangle(a, b, c, normal, 1e-7f)) expected.push_back(cell);
    }
    std::ranges::sort(found);
    ASSERT_EQ(found, expected) << round;
  }
}

TEST(ClippingVolumes, StoredWordsKeepTheirLayout) {
  EXPECT_EQ(MortonKey().GetValue(), 1024u);
  EXPECT_EQ(MortonKey(0u, 0u, 0u, 1).GetValue(), 8u << 10 | 3 << 4 | 1);
  // Each octal digit is one level. Both x and z go down by one: 32767 becomes 32766, fourteen ones
  // and a zero, and z = 1 becomes 0.
  EXPECT_EQ(MortonKey(32767u, 0u, 1u, 15).GetNeighbour(1 | 4).GetCode(),
            uint64_t{1} << 45 | 0111111111111110);
  // A corner cell has 7 of the 26 possible neighbours.
  EXPECT_EQ(std::ranges::count(MortonKey(0u, 0u, 0u, 2).EnumerateNeighbours(), MortonKey::InvalidKey), 19);
  // 0.5 * 32767 is rounded to 0x4000 in the low half; -7 is clamped to -1, stored as -32767 or
  // 0x8001.
  EXPECT_EQ(PackSnorm16x2({0.5f, -7}), 0x80014000u);
  EXPECT_EQ(PackSnorm16x2(EncodeNormalOctahedral({0, 0, -1})), 0x7FFF7FFFu);
  const Octrees box({Prepared(*Box())}, 1, false, false);
  EXPECT_EQ(box.GetOctrees()[0].GetNodes().back().childFlags, 0xFFFF);
  // The normal (0, 0, -1), the corners 0, 1, 2, and two coordinates of 1.
  const Volume triangle = Mesh{{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{{0, 1, 2}}}}.Make();
  // 0x3FF00000 and 0xBFF00000 are the upper halves of the doubles 1 and -1, whose lower halves are
  // 0. The sum wraps at 32 bits.
  EXPECT_EQ(triangle->ComputeCheckValue(0), 0xBFF00000u + 3 + 2 * 0x3FF00000u);
}

// Visiting the filter makes it compute its data where it can, and the visitor catches the pointer
// on the way. It stays null where the filter gives none.
const QORVisClippingVolumesDataComputer* DataOf(const Filter& filter) {
  struct : VisSGFilterVisitor {
    const QORVisClippingVolumesDataComputer* data = nullptr;
    void BeginClippingVolumes(const void*, unsigned, unsigned,
                              const QORVisClippingVolumesDataComputer* given) override {
      data = given;
    }
  } visitor;
  filter.Visit(visitor);
  return visitor.data;
}

Held<Filter> MakeFilter(const Volume& volume, unsigned depth,
                        Filter::EClippingMethod method = Filter::TriangleListMethod) {
  Held<Filter> filter(Filter::Create(method, 0));
  EXPECT_EQ(filter->AddVolume(volume.get()), S_OK);
  EXPECT_EQ(filter->SetOctreeDepth(depth), S_OK);
  return filter;
}

Bytes Export(const Filter& filter) {
  DataOf(filter);
  Bytes bytes(filter.GetDataSize());
  EXPECT_EQ(filter.ExportData(bytes.data()), S_OK);
  return bytes;
}

TEST(ClippingVolumes, ExportedDataServesAnotherProcess) {
  constexpr char Variable[] = "HALVORN_TEST_VOLUME";
  std::string letters;
  // A process that runs this test anew finds the variable set and uses the bytes of the first one
  // instead of exporting its own.
  if (!std::getenv(Variable)) {
    // Two letters per byte, since an environment variable can't hold zeros: 0x3F becomes "dp".
    for (const unsigned char byte : Export(*MakeFilter(Wedge(), 3, Filter::DistanceFieldMethod)))
      letters += {char('a' + byte / 16), char('a' + byte % 16)};
    setenv(Variable, letters.c_str(), 1);
  }
  ExpectInOwnProcess([&] {
    Bytes bytes;
    for (const char* c = std::getenv(Variable); *c; c += 2) bytes.push_back((c[0] - 'a') * 16 + c[1] - 'a');
    const Volume wedge = Wedge();
    const Held<Filter> filter = MakeFilter(wedge, 3, Filter::DistanceFieldMethod);
    filter->AllowDataComputation(0);
    if (DataOf(*filter) || FAILED(filter->ImportData(bytes.data(), bytes.size()))) return false;
    const Octrees& data = *DataOf(*filter)->GetOctree();
    const Prepared& mesh = data.GetVolumes()[0];
    return data.IsSignedDistances() && filter->GetDataSize() == bytes.size() &&
           std::ranges::all_of(PointsAround(mesh, 2000), [&](const Point& point) {
             return data.GetOctrees()[0].IsInside(mesh, point) == Surrounds(*wedge, point);
           });
  });
  unsetenv(Variable);
}

TEST(ClippingVolumes, ForeignAndDamagedDataIsRefused) {
  const Held<Filter> filter = MakeFilter(Wedge(), 2);
  EXPECT_EQ(filter->GetDataSize(), 0u) << "nothing was computed yet";
  const Bytes bytes = Export(*filter);
  for (const auto& other :
       {MakeFilter(Box(), 2), MakeFilter(Wedge(), 3), MakeFilter(Wedge(), 2, Filter::PlainMethod)})
    EXPECT_EQ(other->ImportData(bytes.data(), bytes.size()), E_FAIL);
  // Each length gets a buffer of its own size, so a read beyond it leaves the allocation, where
  // memory checkers notice it.
  for (size_t size = 0; size < bytes.size() - 4; ++size)
    ASSERT_EQ(filter->ImportData(Bytes(bytes.begin(), bytes.begin() + size).data(), size), E_FAIL) << size;

  const auto word = [&](size_t offset) { return bytes[offset] | bytes[offset + 1] << 8; };
  const size_t mesh = 60, meshSize = word(mesh - 4), octree = mesh + meshSize + 4,
               octreeSize = word(octree - 4);
  // Replaces one word and seals both blocks again, so that the import can't refuse the data for
  // its seal but has to check the value itself.
  const auto importsWith = [&](size_t offset, uint32_t value) {
    Bytes forged = bytes;
    std::memcpy(&forged[offset], &value, sizeof value);
    for (const auto& [begin, size] : {std::pair(mesh, meshSize), std::pair(octree, octreeSize)}) {
      QORVisBlockWriter writer(&forged[begin]);
      writer.Skip(size);
      writer.Seal();
    }
    return SUCCEEDED(filter->ImportData(forged.data(), forged.size()));
  };
  // Shows that resealed data is accepted; without this, the refusals below would prove nothing.
  ASSERT_TRUE(importsWith(mesh, 0));
  Bytes old(bytes.begin() + 8, bytes.end());  // without method and depth
  QORVisBlockWriter(old.data()).WriteWords(0, 1, Wedge()->ComputeCheckValue(0));
  EXPECT_EQ(filter->ImportData(old.data(), old.size()), S_OK);
  const size_t firstCorner = mesh + 44 + 8 * 24 + 12, firstLeaf = octree + 24 + 2 * 8;
  for (const size_t offset :
       {mesh + 8, firstCorner, octree + 8, octree + 24, firstLeaf, firstLeaf + 4, firstLeaf + 28})
    EXPECT_FALSE(importsWith(offset, 1000)) << offset;
  // Whatever passes is safe to use.
  for (size_t offset = 0; offset < bytes.size(); offset += 4) {
    for (const uint32_t value : {0u, 7u, UINT32_MAX}) {
      // Nothing is expected of the answers: the loop passes if data that was accepted can be used
      // without a crash.
      if (!importsWith(offset, value)) continue;
      const Octrees& data = *DataOf(*filter)->GetOctree();
      Records records;
      data.GenerateTriangleListBuffers(records.volumes, records.nodes, records.indices, records.triangles,
                                       records.vertices);
      for (const Point& point : PointsAround(data.GetVolumes()[0], 5))
        data.GetOctrees()[0].IsInside(data.GetVolumes()[0], point);
    }
  }
}

TEST(ClippingVolumes, WhatCannotBePreparedGivesNoData) {
  const Held<Filter> filter = MakeFilter(Box(), 15);
  EXPECT_EQ(DataOf(*filter), nullptr);
  EXPECT_EQ(filter->SetOctreeDepth(16), E_FAIL);
  filter->SetOctreeDepth(4);
  EXPECT_NE(DataOf(*filter), nullptr);
  filter->RemoveVolume(filter->GetVolume(0));
  EXPECT_EQ(DataOf(*filter), nullptr);

  EXPECT_FALSE((Mesh{{{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}, {{{0, 1, 2}}}}.Make()));
  EXPECT_FALSE((Mesh{{{0, 0, 0}, {1, 0, 0}, {0, NAN, 0}}, {{{0, 1, 2}}}}.Make()));
  // A single triangle encloses nothing and its box has no thickness, so even a point on it isn't
  // inside.
  const Octrees flat({Prepared(*Mesh{{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{{0, 1, 2}}}}.Make())}, 6, true,
                     false);
  EXPECT_FALSE(flat.GetOctrees()[0].IsInside(flat.GetVolumes()[0], {0.1f, 0.1f, 0}));
}

TEST(ClippingVolumes, ImportedViewsServeBothWaysAlongTheirAxis) {
  const Volume box = Box();
  const Held<l_QORVisClippingVolumesFilter> letter(
      l_QORVisClippingVolumesFilter::Create(Filter::FullScreenMethod));
  letter->AddVolume(box.get());
  const QORVisClipVolFullScreenDataComputer data({{0, 0}, {1, 0}, {0, 1}}, {{{0, 1, 2}, 0}},
                                                 {{{0, 0, 1, 2}}});
  // Builds a view as the export writes it, which a later check compares byte by byte: 52 bytes in
  // front, then the data.
  const auto block = [&](const QORMathDirectionf& axis) {
    const QORMathDirectionf both[] = {axis, {0, 1, 0}};
    const uint32_t size = data.GetRequiredBufferSizeForSave();
    Bytes bytes(52 + size);
    QORVisBlockWriter writer(bytes.data());
    writer.WriteWords(1, 1, box->ComputeCheckValue(1), 3,
                      l_QORVisClippingVolume::BinarySum32(both, sizeof both));
    writer.Write(both, size);
    data.SaveToBuffer(writer.GetPosition());
    return bytes;
  };
  const auto import = [&](const QORMathDirectionf& axis) {
    return letter->ImportCylindricViewData(axis, block(axis).data(), block(axis).size());
  };
  const QORMathDirectionf x(1, 0, 0), z(0, 0, 1), slanted(1, 0, 1);
  EXPECT_FALSE(letter->ImportCylindricViewData(x, block(z).data(), block(z).size()));
  letter->SetSavedCylindricViewsCount(2);
  ASSERT_TRUE(import(z) && import(x));
  Bytes exported(letter->GetCylindricViewDataSize(-z));
  ASSERT_TRUE(letter->ExportCylindricViewData(-z, exported.data()));
  EXPECT_EQ(exported, block(z));

  Stage stage, perspective(QORProjectionPerspective);
  QOR4x4Matrix matrix;
  bool isSet = false;
  EXPECT_FALSE(letter->GetData(&perspective.GetViewpoint(), &perspective.GetSupport(), {}, &matrix, &isSet) ||
               isSet);
  const auto* const found = letter->GetData(&stage.GetViewpoint(), &stage.GetSupport(), {}, &matrix, &isSet);
  ASSERT_TRUE(found && isSet);
  EXPECT_EQ(found->GetFullScreen()->GetTotalPlanesCount(), 1u);
  EXPECT_EQ(matrix.GetElement(2, 2), -1);
  // There is room for two views. z was the one last asked for, so this third import displaces x.
  ASSERT_TRUE(import(slanted));
  EXPECT_EQ(letter->GetCylindricViewDataSize(x), 0u) << "the view that was not asked for gives way";
  EXPECT_NE(letter->GetCylindricViewDataSize(z), 0u);
}

}  // namespace
