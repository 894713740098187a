#pragma once

#include "System/QORExport.h"

// Small single-precision vectors and matrices. The functions write into their first argument and answer it.

struct vec2 {
  float x = 1, y = 1;
};

struct vec3 {
  float x = 1, y = 1, z = 1;
  friend constexpr vec3 operator-(const vec3& a, const vec3& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
};

// Vector i is made of the elements i, i + 3 and i + 6.
struct mat3 {
  float m[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
  constexpr vec3 operator[](int i) const { return {m[i], m[i + 3], m[i + 6]}; }
  constexpr void set_row(int i, const vec3& v) {
    m[i] = v.x;
    m[i + 3] = v.y;
    m[i + 6] = v.z;
  }
};

QOR_EXPORT vec3& cross(vec3& out, const vec3& a, const vec3& b);
// A vector without length becomes 0.
QOR_EXPORT vec3& normalize(vec3& v);

// Tangent, binormal and normal of a triangle with texture coordinates; where these say nothing, the tangent
// and the binormal that the basis holds. Only the normal is turned towards n.
QOR_EXPORT mat3& tangent_basis(mat3& basis, const vec3& p0, const vec3& p1, const vec3& p2, const vec2& t0,
                               const vec2& t1, const vec2& t2, const vec3& n);
// Some basis with this normal.
QOR_EXPORT mat3& tangent_basis_simple(mat3& basis, const vec3& n);
