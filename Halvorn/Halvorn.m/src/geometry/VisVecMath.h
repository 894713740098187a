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

struct vec4 {
  float x, y, z, w;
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

// The images of the axes are the elements 0 to 2, 4 to 6 and 8 to 10; the translation is 12 to 14.
struct mat4 {
  float m[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
};

QOR_EXPORT vec3& cross(vec3& out, const vec3& a, const vec3& b);
// A vector without length becomes 0.
QOR_EXPORT vec3& normalize(vec3& v);

// A vector goes through a first, then through b.
QOR_EXPORT mat4& mult(mat4& out, const mat4& a, const mat4& b);
QOR_EXPORT vec4& mult(vec4& out, const mat4& m, const vec4& v);
// A singular matrix gives the identity.
QOR_EXPORT mat4& invert(mat4& out, const mat4& m);
// For a matrix that only turns and moves.
QOR_EXPORT mat4& invert_rot_trans(mat4& out, const mat4& m);
QOR_EXPORT mat3& transpose(mat3& m);
QOR_EXPORT mat4& transpose(mat4& m);

// Tangent, binormal and normal of a triangle with texture coordinates; where these say nothing, the tangent
// and the binormal that the basis holds. Only the normal is turned towards n.
QOR_EXPORT mat3& tangent_basis(mat3& basis, const vec3& p0, const vec3& p1, const vec3& p2, const vec2& t0,
                               const vec2& t1, const vec2& t2, const vec3& n);
// Some basis with this normal.
QOR_EXPORT mat3& tangent_basis_simple(mat3& basis, const vec3& n);
