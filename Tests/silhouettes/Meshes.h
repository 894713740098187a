/*
 * Supplies the triangle meshes that the outline tests run on: a sphere or a torus computed from
 * angles, and a model read from disk. Each comes back by value as a Mesh whose triangles are
 * indices into its points, so a caller can move points without touching the triangles. The
 * computed ones are wound alike throughout, and code that finds neighbours by directed sides
 * depends on that.
 */
#pragma once

#include <array>
#include <cmath>
#include <fstream>
#include <numbers>
#include <string>
#include <vector>

#include "Math/QORMathPoint.h"

struct Mesh {
  using Triangle = std::array<int, 3>;

  void AddQuad(int a, int b, int c, int d) { triangles.insert(triangles.end(), {{a, b, c}, {a, c, d}}); }

  std::vector<QORMathPointf> points;
  std::vector<Triangle> triangles;  // of points, counter-clockwise seen from outside
};

// A grid that closes in both directions, or only in the first one, with a point at each end.
inline Mesh MakeRound(int around, int along, bool isTorus) {
  constexpr double Pi = std::numbers::pi;
  Mesh mesh;
  // A sphere starts at 1 because its ring 0 would be copies of one pole; along = 12 thus gives 11
  // rings.
  for (int i = isTorus ? 0 : 1; i < along; ++i) {
    for (int j = 0; j < around; ++j) {
      const double u = 2 * Pi * j / around, v = isTorus ? 2 * Pi * i / along : Pi * i / along;
      const double radius = isTorus ? 1 - 0.4 * std::cos(v) : std::sin(v);
      mesh.points.emplace_back(radius * std::cos(u), radius * std::sin(u),
                               isTorus ? 0.4 * std::sin(v) : -std::cos(v));
    }
  }
  const int rings = static_cast<int>(mesh.points.size()) / around;
  // Both indices wrap, so the last column joins the first. Only a torus makes use of the wrap in
  // ring.
  const auto at = [&](int ring, int j) { return ring % rings * around + j % around; };
  for (int ring = 0; ring < (isTorus ? rings : rings - 1); ++ring) {
    for (int j = 0; j < around; ++j)
      mesh.AddQuad(at(ring, j), at(ring, j + 1), at(ring + 1, j + 1), at(ring + 1, j));
  }
  if (isTorus) return mesh;
  const int bottom = rings * around;
  mesh.points.insert(mesh.points.end(), {{0, 0, -1}, {0, 0, 1}});
  for (int j = 0; j < around; ++j) {
    mesh.triangles.push_back({bottom, at(0, j + 1), at(0, j)});
    mesh.triangles.push_back({bottom + 1, at(rings - 1, j), at(rings - 1, j + 1)});
  }
  return mesh;
}

// One that others have made, with free edges and triangles without area.
inline Mesh ReadWuson() {
  std::ifstream file("/usr/share/assimp/models/OFF/Wuson.off");
  std::string word;
  int pointCount = 0, faceCount = 0, count;
  // If the file can't be opened, both counts stay 0 and the mesh comes back empty.
  file >> word >> pointCount >> faceCount >> count;
  Mesh mesh;
  mesh.points.resize(pointCount);
  for (QORMathPointf& point : mesh.points) file >> point.x >> point.y >> point.z;
  for (int i = 0; i < faceCount; ++i) {
    Mesh::Triangle triangle{};
    file >> count >> triangle[0] >> triangle[1] >> triangle[2];
    if (count == 3) mesh.triangles.push_back(triangle);
  }
  return mesh;
}
