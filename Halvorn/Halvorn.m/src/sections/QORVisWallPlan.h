#pragma once

#include <array>
#include <cstdint>
#include <random>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "sections/QORVisPolyhedronVertex.h"

// Walls as they are seen along their common direction: a square from -1 to 1, divided into triangles that no
// wall passes through. Where walls cross they get a vertex. Places are whole numbers, so it is never in doubt
// on which side of a line one lies. The time grows about with the number of walls.
class QORVisWallPlan {
 public:
  struct Vertex {
    // Whether it lies on this side of the square: 1 for x or y = 1, -1 for the opposite one, else 0.
    int GetSide(int axis) const { return (place[axis] == Border) - (place[axis] == -Border); }
    double operator[](int axis) const { return static_cast<double>(place[axis]) / Border; }

    std::array<int64_t, 2> place;
    QORVisSectionIds walls;
    int next;  // along some edge
  };
  struct Triangle {
    std::array<int, 3> vertices;
    std::vector<int> earlierNeighbours;
  };

  // Places that lie no farther apart than `near` are one.
  explicit QORVisWallPlan(double near);

  // One wall between each joint and the next. The first and the last go on to the border, unless they meet.
  void AddWalls(std::span<const QORMathPoint2D> joints, std::span<const QORVisSectionId> walls);
  // After all have been added. False when they cross too often.
  bool Divide();
  const std::vector<Vertex>& GetVertices() const { return _vertices; }
  std::vector<Triangle> GetTriangles() const;

 private:
  static constexpr int64_t Border = int64_t{1} << 60;
  static constexpr int None = -1;

  using Place = std::array<int64_t, 2>;
  struct Edge {
    int from, to;
  };
  using Edges = std::vector<Edge>;
  struct Line {
    Edge ends;
    QORVisSectionId wall;
  };

  static uint64_t KeyOf(Edge edge) { return uint64_t{static_cast<uint32_t>(edge.from)} << 32 | edge.to; }
  static int Turn(const Place& a, const Place& b, const Place& c);
  int Turn(int a, int b, int c) const {
    return Turn(_vertices[a].place, _vertices[b].place, _vertices[c].place);
  }
  bool Cross(Edge a, Edge b) const;
  bool IsNear(const Place& place, int vertex) const;
  bool IsOnWay(Edge way, int vertex) const;
  bool IsInCircle(Edge edge, int apex, int vertex) const;

  // Of the triangle to the left of the edge.
  int GetApex(Edge edge) const;
  bool IsWall(Edge edge) const { return _walls.contains(KeyOf(edge)); }
  void SetWall(Edge edge);
  void AddTriangle(Edge edge, int apex);
  void RemoveTriangle(Edge edge);

  int AddVertex(const Place& place, int start);
  std::array<int, 3> FindTriangle(const Place& place, int start);
  void FanOut(int vertex, const Edges& outline);
  void Flip(Edge edge);
  void Improve(Edges edges);
  bool Connect(const Line& line);
  int Advance(Edge way, Edges& made);
  int CutWall(Edge wall, Edge way, Edges& made);
  bool BendWall(Edge wall);
  void LeadWallOver(Edge wall, int vertex);
  void AddToWall(int vertex, QORVisSectionId wall);
  bool ClearWay(Edge way, const Edges& crossed, Edges& made);

  const double _near;
  std::vector<Vertex> _vertices;
  std::unordered_map<uint64_t, int> _apexes;
  std::unordered_set<uint64_t> _walls;  // both ways
  std::vector<Line> _lines;
  size_t _bentCount = 0;
  std::minstd_rand _random;
};
