#include "geometry/VisVecMath.h"

#include <cmath>

namespace {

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

mat3& tangent_basis(mat3& basis, const vec3& p0, const vec3& p1, const vec3& p2, const vec2& t0,
                    const vec2& t1, const vec2& t2, const vec3& n) {
  const float du1 = t1.x - t0.x, dv1 = t1.y - t0.y, du2 = t2.x - t0.x, dv2 = t2.y - t0.y;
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
  if (normal.x * n.x + normal.y * n.y + normal.z * n.z < 0) normal = {-normal.x, -normal.y, -normal.z};
  basis.set_row(0, tangent);
  basis.set_row(1, binormal);
  basis.set_row(2, normal);
  return basis;
}

mat3& tangent_basis_simple(mat3& basis, const vec3& n) {
  const float x = std::fabs(n.x), y = std::fabs(n.y), z = std::fabs(n.z);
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
