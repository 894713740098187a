/*
 * Computes products, inverses, transposes and tangent bases for the small vector and matrix types,
 * leaving 4x4 products, the general inverse and the 4x4 transpose to VKL. Both tangent bases are
 * built from cross products and stored through set_row.
 */
#include "geometry/VisVecMath.h"

#include <algorithm>
#include <cmath>

#include "Engine/VKLMath.h"

namespace {

// Bounds lengths as well as the texture determinant: what doesn't exceed it is not divided by.
constexpr double Tiny = 1e-5;

vec3 Combine(float a, const vec3& v, float b, const vec3& w) {
  return {a * v.x + b * w.x, a * v.y + b * w.y, a * v.z + b * w.z};
}

float Length(const vec3& v) {
  return static_cast<float>(std::sqrt(static_cast<double>(v.x * v.x + v.y * v.y + v.z * v.z)));
}

// Leaves a vector without length as it is.
vec3 ToUnit(const vec3& v) {
  const float length = Length(v);
  return length > Tiny ? Combine(1 / length, v, 0, v) : v;
}

}  // namespace

vec3& cross(vec3& out, const vec3& a, const vec3& b) {
  return out = {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

vec3& normalize(vec3& v) {
  const float length = Length(v);
  const float factor = length > Tiny ? 1 / length : 0;
  return v = {v.x * factor, v.y * factor, v.z * factor};
}

mat4& mult(mat4& out, const mat4& a, const mat4& b) {
  // The matrix that is applied first is passed last.
  VKL::MatrixMultiplyAB(out.m, b.m, a.m);
  return out;
}

vec4& mult(vec4& out, const mat4& m, const vec4& v) {
  const auto product = VKL::vTVec4<float>(v.x, v.y, v.z, v.w) * VKL::vTMatrix44<float>(m.m);
  return out = {product.x, product.y, product.z, product.w};
}

mat4& invert(mat4& out, const mat4& m) {
  // In double, where the determinant of a matrix that merely shrinks is not lost.
  double elements[16];
  std::ranges::copy(m.m, elements);
  if (!VKL::MatrixInverse(elements, elements, 0.0)) return out = {};
  std::ranges::transform(elements, out.m, [](double element) { return static_cast<float>(element); });
  return out;
}

mat4& invert_rot_trans(mat4& out, const mat4& m) {
  mat4 inverse = m;
  // Transposing inverts only a rotation; a scale of 2 would stay 2. The new translation is the old
  // one measured along each axis and negated.
  for (int row = 0; row < 3; ++row) {
    const float* const axis = m.m + 4 * row;
    for (int column = 0; column < 3; ++column) inverse.m[4 * column + row] = axis[column];
    inverse.m[12 + row] = -(m.m[12] * axis[0] + m.m[13] * axis[1] + m.m[14] * axis[2]);
  }
  return out = inverse;
}

mat3& transpose(mat3& m) {
  std::swap(m.m[1], m.m[3]), std::swap(m.m[2], m.m[6]), std::swap(m.m[5], m.m[7]);
  return m;
}

mat4& transpose(mat4& m) {
  VKL::MatrixTranspose(m.m, m.m);
  return m;
}

mat3& tangent_basis(mat3& basis, const vec3& p0, const vec3& p1, const vec3& p2, const vec2& t0,
                    const vec2& t1, const vec2& t2, const vec3& n) {
  const float du1 = t1.x - t0.x, dv1 = t1.y - t0.y, du2 = t2.x - t0.x, dv2 = t2.y - t0.y;
  // Solves edge1 = du1 T + dv1 B and edge2 = du2 T + dv2 B for T and B. Texture edges (1, 0) and
  // (0, 1) give a determinant of 1, with T = edge1 and B = edge2.
  const float determinant = du1 * dv2 - du2 * dv1;
  vec3 tangent = basis[0], binormal = basis[1];
  if (std::fabs(double{determinant}) > Tiny) {
    const vec3 edge1 = p1 - p0, edge2 = p2 - p0;
    tangent = Combine(dv2 / determinant, edge1, -dv1 / determinant, edge2);
    binormal = Combine(du1 / determinant, edge2, -du2 / determinant, edge1);
  }
  tangent = ToUnit(tangent);
  binormal = ToUnit(binormal);
  vec3 normal;
  normal = ToUnit(cross(normal, tangent, binormal));
  // Mirrored texture coordinates can point the cross product away from n. As tangent and binormal
  // stay, the basis is then left-handed.
  if (normal.x * n.x + normal.y * n.y + normal.z * n.z < 0) normal = {-normal.x, -normal.y, -normal.z};
  basis.set_row(0, tangent);
  basis.set_row(1, binormal);
  basis.set_row(2, normal);
  return basis;
}

mat3& tangent_basis_simple(mat3& basis, const vec3& n) {
  const float x = std::fabs(n.x), y = std::fabs(n.y), z = std::fabs(n.z);
  // The axis of the smallest component can't be parallel to n unless n is 0, which yields three
  // zero vectors. For (0, 0, 1) it is y, giving (-1, 0, 0) and (0, -1, 0).
  const vec3 axis = z < std::fmin(x, y) ? vec3{0, 0, 1} : y <= x ? vec3{0, 1, 0} : vec3{1, 0, 0};
  vec3 normal = n, first, second;
  normalize(normal);
  normalize(cross(first, normal, axis));
  normalize(cross(second, normal, first));
  basis.set_row(0, first);
  basis.set_row(1, second);
  basis.set_row(2, normal);
  return basis;
}
