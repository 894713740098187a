/*
 * Works out a tangent frame for each corner of a face's triangles and writes its first two vectors
 * to the caller's arrays at the number of the vertex. Triangles come first, then strips, then
 * fans, and a later corner overwrites an earlier one at the same vertex, so this order shapes the
 * result. One Frames object serves the whole face, so its last frame carries over from section to
 * section.
 */
#include "mesh/QORVizTangents.h"

#include <cmath>
#include <cstddef>

#include "geometry/VisVecMath.h"
#include "mesh/QORVizFaceVertices.h"

namespace {

using View = QORViz3DFaceView;

struct Arrays {
  const QORVizFaceVertices& vertices;
  const float* textures;
  float* tangents;
  float* binormals;
};

vec3 Read3(const float* array, unsigned vertex) {
  const float* const v = array + size_t{3} * vertex;
  return {v[0], v[1], v[2]};
}
// Texture coordinates take 3 floats a vertex too; the third is skipped.
vec2 ReadUV(const float* array, unsigned vertex) {
  const float* const v = array + size_t{3} * vertex;
  return {v[0], v[1]};
}
void Write3(float* array, unsigned vertex, const vec3& v) {
  float* const target = array + size_t{3} * vertex;
  target[0] = v.x, target[1] = v.y, target[2] = v.z;
}

// Or no direction at all, as where the face has no coordinates.
bool IsTiny(const vec3& v) {
  constexpr double tiny = 1e-5;
  // Negated as a whole so that NaN, for which every comparison is false, counts as tiny too.
  return !(std::fabs(v.x) >= tiny || std::fabs(v.y) >= tiny || std::fabs(v.z) >= tiny);
}

// What a triangle without extent in its texture leaves open comes from the one before.
class Frames {
 public:
  explicit Frames(const Arrays& arrays) : _arrays(arrays) {}

  // Turning the corners in a cycle keeps the winding, so a normal from the cross product points to
  // the same side for all three.
  void AddTriangle(unsigned a, unsigned b, unsigned c) {
    AddCorner(a, b, c);
    AddCorner(b, c, a);
    AddCorner(c, a, b);
  }

  void AddCorner(unsigned a, unsigned b, unsigned c) {
    const float* const points = _arrays.vertices.GetPositions().data();
    const vec3 p0 = Read3(points, a), p1 = Read3(points, b), p2 = Read3(points, c);
    vec3 normal;
    if (const float* const own = _arrays.vertices.GetNormal(a))
      normal = Read3(own, 0);
    else
      cross(normal, p1 - p0, p2 - p0);
    const float* const uv = _arrays.textures;
    tangent_basis(_frame, p0, p1, p2, ReadUV(uv, a), ReadUV(uv, b), ReadUV(uv, c), normal);
    // Only the normal is left to build a frame from.
    if (IsTiny(_frame[0])) tangent_basis_simple(_frame, normal);
    Write3(_arrays.tangents, a, _frame[0]);
    Write3(_arrays.binormals, a, _frame[1]);
  }

 private:
  const Arrays& _arrays;
  mat3 _frame;
};

}  // namespace

void QORVizComputeTangents(const View& face, const QORVizFaceVertices& vertices, const float* textures,
                           float* tangents, float* binormals) {
  const Arrays arrays = {vertices, textures, tangents, binormals};
  Frames frames(arrays);
  const auto at = [&](View::Section section, unsigned i) { return face.At(section, i); };
  for (unsigned i = 0; i < 3 * face.count[View::Triangles]; i += 3) {
    frames.AddTriangle(at(View::Triangles, i), at(View::Triangles, i + 1), at(View::Triangles, i + 2));
  }
  // Every second triangle of a strip reaches all of its vertices, but for the last one of an even number.
  for (unsigned strip = 0, start = 0; strip < face.count[View::Strips]; ++strip) {
    const unsigned end = start + face.lengths[View::Strips][strip];
    // Five vertices give 0 1 2 and 2 3 4. With six, vertex 5 is still without a frame.
    for (unsigned i = start; i + 2 < end; i += 2) {
      frames.AddTriangle(at(View::Strips, i), at(View::Strips, i + 1), at(View::Strips, i + 2));
    }
    if (end - start > 2 && (end - start) % 2 == 0) {
      // For six vertices this is the corner 5 4 3: backwards, because every other triangle of a
      // strip has its winding reversed.
      frames.AddCorner(at(View::Strips, end - 1), at(View::Strips, end - 2), at(View::Strips, end - 3));
    }
    start = end;
  }
  for (unsigned fan = 0, start = 0; fan < face.count[View::Fans]; ++fan) {
    const unsigned end = start + face.lengths[View::Fans][fan];
    // Five vertices give 0 1 2, 0 2 3 and 0 3 4; the hub keeps the frame of the last.
    for (unsigned i = start + 1; i + 1 < end; ++i) {
      frames.AddTriangle(at(View::Fans, start), at(View::Fans, i), at(View::Fans, i + 1));
    }
    start = end;
  }
}
