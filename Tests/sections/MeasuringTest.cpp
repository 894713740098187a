/*
 * Checks how a measurable shape is stored as decoration bytes on a face and read back, and how a
 * face is split into simple triangles. The fixture pairs a small face with the wrapper that writes
 * to it, and Use selects the byte layout by version. Tests either go through the setters and
 * getters or place raw bytes on the face to see what is refused. The version is a shared setting,
 * so the fixture puts it back after each test.
 */
#include <gmock/gmock.h>

#include "Math/QORMathPlane.h"
#include "primitives/QOR3DFaceGP.h"
#include "sections/QORSGDecorationOptions.h"
#include "sections/QORVisMeasurableGP.h"
#include "sections/QORVisMeshServices.h"
#include "support/Held.h"
#include "support/OwnProcess.h"

namespace {

using namespace std::string_literals;

// A triangle, a strip of four, a strip of two and a fan of four; all normals are +z.
Held<QOR3DFaceGP> MakeFace() {
  // Four corners of a unit square at z = 2.
  const float vertices[] = {0, 0, 2, 1, 0, 2, 0, 1, 2, 1, 1, 2},
              normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1};
  // Indices count floats, not vertices: 3, 9, 6 means vertices 1, 3 and 2. The second strip has
  // only two vertices and therefore yields no triangle.
  const int triangle[] = {3, 9, 6}, strips[] = {0, 3, 6, 9, 0, 3}, stripLengths[] = {4, 2},
            fan[] = {0, 3, 9, 6}, fanLength = 4;
  return Held<QOR3DFaceGP>(new QOR3DFaceGP(vertices, 12, normals, 12, triangle, 1, strips, 2, stripLengths,
                                           fan, 1, &fanLength, nullptr, 0, 5, nullptr, nullptr));
}

class Measurable : public testing::Test {
 protected:
  // Without this, the version chosen by one test would carry over to the next.
  ~Measurable() override { Use(QORSGDecorationOptions::Doubles); }
  static void Use(int version) { QORSGDecorationOptions::SetDecorationVersion(version); }

  std::string Bytes() const {
    char* bytes;
    int length;
    face->GetDecoration(bytes, length);
    // Copied by length, since the bytes contain zeros, and then freed because the caller owns the
    // buffer.
    const std::string copy(bytes, bytes + length);
    std::free(bytes);
    return copy;
  }
  void SetBytes(const std::string& bytes) {
    face->SetDecoration(bytes.data(), static_cast<int>(bytes.size()));
  }

  // Must stay before shape, whose initializer takes a pointer to this face.
  Held<QOR3DFaceGP> face = MakeFace();
  QORVisMeasurableGP shape{&*face};
  QORVisMeasurableType type{};
  QORMathPoint point, second;
  QORMathVector axis;
  double size = 0, minor = 0;
};

// Version 3 is left out because it stores floats, which cannot hold these values exactly.
TEST_F(Measurable, DoublesComeBackToTheBit) {
  const QORMathPoint p(0.1, -2e9, 1. / 3), q(7, 8, 9.1);
  const QORMathVector v(0.3, 0, -2);
  for (const int version : {1, 2, 4}) {
    Use(version);
    const auto expect = [&](HRESULT result, QORVisMeasurableType kind, size_t doubles) {
      EXPECT_EQ(result, S_OK);
      EXPECT_EQ(shape.GetType(type), S_OK);
      EXPECT_EQ(type, kind);
      // The header takes 2 bytes in version 4 and 8 in versions 1 and 2. A torus has 8 doubles, so
      // 66 or 72 bytes.
      EXPECT_EQ(Bytes().size(), (version == 4 ? 2 : 8) + 8 * doubles);
      // Cleared so that a getter cannot pass on leftovers; size is not cleared, but differs from
      // one shape to the next.
      point = {}, axis = {};
    };
    expect(shape.SetLine(p, q), QORVisMeasurableLine, 6);
    EXPECT_TRUE(shape.GetLine(point, second) == S_OK && point == p && second == q);
    expect(shape.SetCircle(p, v, 0.1), QORVisMeasurableCircle, 7);
    EXPECT_TRUE(shape.GetCircle(point, axis, size) == S_OK && point == p && axis == v && size == 0.1);
    expect(shape.SetSphere(p, 0.2), QORVisMeasurableSphere, 4);
    EXPECT_TRUE(shape.GetSphere(point, size) == S_OK && point == p && size == 0.2);
    expect(shape.SetCylinder(p, v, 0.3), QORVisMeasurableCylinder, 7);
    EXPECT_TRUE(shape.GetCylinder(point, axis, size) == S_OK && point == p && axis == v && size == 0.3);
    expect(shape.SetCone(p, v, 0.4), QORVisMeasurableCone, 7);
    EXPECT_TRUE(shape.GetCone(point, axis, size) == S_OK && point == p && axis == v && size == 0.4);
    expect(shape.SetTorus(p, v, 0.7, 0.6), QORVisMeasurableTorus, 8);
    EXPECT_TRUE(shape.GetTorus(point, axis, size, minor) == S_OK && point == p && axis == v && size == 0.7 &&
                minor == 0.6);
    // Asking a torus for a sphere returns S_OK but writes nothing: second still holds q from the
    // line, and size the 0.7 from the torus.
    EXPECT_TRUE(shape.GetSphere(second, size) == S_OK && second == q && size == 0.7);
  }
}

TEST_F(Measurable, TheBytesOfEachVersion) {
  // Big-endian doubles: center 1, 0, 0, axis 0, 0, -2, then the radii 5 and 0.5. The s suffix
  // keeps the zero bytes, at which a plain literal would end.
  const std::string doubles = "\x3F\xF0"s + std::string(38, 0) + "\xC0\0\0\0\0\0\0\0"s +
                              "\x40\x14\0\0\0\0\0\0"s + "\x3F\xE0\0\0\0\0\0\0"s;
  // Version 1 writes two integers, the second being the type plus one: 9 for a torus, type 8.
  // Later versions start with two digits, version and type. Version 3 scales the unit axis by the
  // major radius, giving (0, 0, -5) and saving one number; version 5 writes only the digits.
  const std::string expected[] = {"\0\0\0\1\0\0\0\x09"s + doubles, "28\0\0\0\0\0\0"s + doubles,
                                  "38\x3F\x80\0\0"s + std::string(16, 0) + "\xC0\xA0\0\0\x3F\0\0\0"s,
                                  "48" + doubles, "58"};
  for (int version = 1; version <= 5; ++version) {
    Use(version);
    shape.SetTorus({1, 0, 0}, {0, 0, -2}, 5, 0.5);
    EXPECT_EQ(Bytes(), expected[version - 1]) << version;
  }
  // The axis comes back with length 1, as its original length of 2 is not stored; the major radius
  // is read from the length instead.
  SetBytes(expected[2]);
  EXPECT_TRUE(shape.GetTorus(point, axis, size, minor) == S_OK && axis == QORMathVector(0, 0, -1) &&
              size == 5);
  // An unsupported version makes the setters fail and leaves the stored bytes alone.
  Use(7);
  EXPECT_EQ(shape.SetSphere({}, 1), E_FAIL);
  EXPECT_EQ(shape.SetUnknown(), E_FAIL);
  EXPECT_EQ(Bytes(), expected[2]);

  for (int version = 1; version <= 4; ++version) {
    // Each shortened form, down to no bytes at all, must be refused and not read past its end.
    for (size_t length = 0; length < expected[version - 1].size(); ++length) {
      SetBytes(expected[version - 1].substr(0, length));
      EXPECT_EQ(shape.GetTorus(point, axis, size, minor), E_FAIL);
    }
  }
  // The length is right, but eight 0xFF bytes form a NaN, so the values themselves are refused.
  SetBytes("48" + std::string(64, '\xFF'));
  EXPECT_EQ(shape.GetTorus(point, axis, size, minor), E_FAIL);
  // Type codes that no shape uses.
  for (const std::string& bytes : {"39"s, "\0\0\0\1\0\0\0\6"s}) {
    SetBytes(bytes);
    EXPECT_EQ(shape.GetType(type), E_FAIL);
  }
}

TEST_F(Measurable, APlaneFacesLikeItsFacets) {
  for (int version = 1; version <= 5; ++version) {
    Use(version);
    // The given normal points against the facets, whose normals are +z, and has to come back
    // reversed. Only z of the origin is compared, as any point at z = 2 lies on the plane.
    shape.SetPlane(QORMathPlane({5, 5, 2}, QORMathVector(0, 0, -1)));
    QORMathPlane plane;
    ASSERT_EQ(shape.GetPlane(plane), S_OK);
    EXPECT_EQ(plane.GetNormal(), QORMathVector(0, 0, 1));
    EXPECT_EQ(plane.GetOrigin().z, 2);
  }
}

TEST_F(Measurable, UnknownShapes) {
  EXPECT_EQ(shape.GetType(type), E_FAIL);
  EXPECT_EQ(QORVisMeasurableGP(nullptr).SetUnknown(), E_FAIL);
  Use(1);
  shape.SetUnknown();
  EXPECT_EQ(Bytes(), "\0\0\0\1\0\0\0\1"s);
  Use(4);
  // With decorations deactivated the setter still reports S_OK, but the shape then reads as
  // unknown and has no cone to give.
  ExpectWith("DecorationsDeactivated", "", [&] {
    return shape.SetCone({}, {0, 0, 1}, 30) == S_OK && shape.GetType(type) == S_OK &&
           type == QORVisMeasurableUnknown && shape.GetCone(point, axis, size) == E_FAIL;
  });
}

TEST(MeshServices, ListsTrianglesThenFansThenStrips) {
  unsigned count = 0, *triangles = nullptr;
  EXPECT_EQ(QORVisMeshServices::TransformFaceIntoSimpleTriangles(&*Held<QOR3DFaceGP>(new QOR3DFaceGP), count,
                                                                 triangles),
            E_FAIL);
  ASSERT_EQ(QORVisMeshServices::TransformFaceIntoSimpleTriangles(&*MakeFace(), count, triangles), S_OK);
  // The fan 0, 3, 9, 6 gives (0, 3, 9) and (0, 9, 6). The strip 0, 3, 6, 9 gives (0, 3, 6) and (6,
  // 3, 9), the second with its first two swapped so that it still faces +z.
  EXPECT_THAT(std::vector(triangles, triangles + 3 * count),
              testing::ElementsAre(3, 9, 6, 0, 3, 9, 0, 9, 6, 0, 3, 6, 6, 3, 9));
  // The outputs still hold the first result, and the call refuses them instead of overwriting a
  // pointer that has to be freed.
  EXPECT_EQ(QORVisMeshServices::TransformFaceIntoSimpleTriangles(&*MakeFace(), count, triangles),
            E_INVALIDARG);
  std::free(triangles);
}

}  // namespace
